/*
 * Adds code editing to the base input: paired brackets and quotes, indentation of new lines, and
 * folds, marks and blocks that are tied to lines. Typing and backspace are first offered to the
 * pair handlers, which return true when they have dealt with the key. When text is replaced, what
 * is tied to places in it is shifted or dropped. Folds, blocks and a suggestion of several lines
 * then come together in `arrange_rows`, which has to run after a change to them.
 */
#include "ui_base/input/code_editor.h"

#include <algorithm>

#include "foundation/utf8.h"

namespace ui_base::input {

using namespace framework;

namespace {

bool is_blank(char c) {
  return c == ' ' || c == '\t';
}

// Looks at the byte before `end`. Bytes from 0x80 up belong to characters outside ASCII in UTF-8
// and count as letters; the unsigned cast also keeps `isalnum` within its allowed range.
bool continues_word(std::string_view text, size_t end) {
  if (end == 0) return false;
  auto c = static_cast<uint8_t>(text[end - 1]);
  return c == '_' || c >= 0x80 || std::isalnum(c) != 0;
}

}  // namespace

CodeEditor::CodeEditor(EditorMode mode, std::string_view text) : InputBaseState(std::move(mode)) {
  set_value(text);
}

// --- Typing --------------------------------------------------------------------------------------

std::string CodeEditor::indent_unit() const {
  const TextareaMode& area = editor_mode().area;
  return area.indent_with_tabs ? "\t" : std::string(area.indent_size, ' ');
}

// An odd run of backslashes before `offset` escapes it; in an even run they escape each other.
// After `\\` a quote is therefore a real one.
bool CodeEditor::is_escaped(size_t offset) const {
  size_t start = offset;
  while (start > 0 && value()[start - 1] == '\\') --start;
  return (offset - start) % 2 == 1;
}

// `caret` is an offset into the text after the insertion. The first selection's id is carried
// over.
void CodeEditor::insert_with_caret(size_t at, std::string text, size_t caret) {
  Selections after{Selection::caret(selections_.front().id, caret)};
  apply({{{at, at}, std::move(text)}}, EditKind::Other, std::move(after));
}

bool CodeEditor::types_over(size_t caret, std::string_view text) {
  std::string_view before = std::string_view(value()).substr(0, caret),
                   after = std::string_view(value()).substr(caret);
  for (const auto& pair : language_config(editor_mode().language).auto_close_pairs)
    // Of a closing text such as "*/" a part may stand before the caret.
    for (size_t i = pair.close.find(text); i != std::string::npos;
         i = pair.close.find(text, i + 1)) {
      std::string_view close = pair.close;
      if (!before.ends_with(close.substr(0, i)) || !after.starts_with(close.substr(i)) ||
          is_escaped(caret - i))
        continue;
      move_to(caret + text.size(), Select::No);
      return true;
    }
  return false;
}

bool CodeEditor::closes_pair(size_t caret, std::string_view text) {
  const LanguageConfig& language = language_config(editor_mode().language);
  std::string_view rest = std::string_view(value()).substr(caret);
  // Closing text is added only at the end of the text, before blanks and line breaks, or before
  // characters that the language allows. Typing "(" right before a word thus leaves the word
  // alone.
  bool has_room = rest.empty() || is_blank(rest[0]) || rest[0] == '\n' || rest[0] == '\r' ||
                  language.auto_close_before.find(rest[0]) != std::string_view::npos;
  if (!has_room) return false;
  for (const auto& pair : language.auto_close_pairs) {
    if (!pair.open.ends_with(text)) continue;
    size_t typed = pair.open.size() - text.size();  // before
    if (!std::string_view(value()).substr(0, caret).ends_with(pair.open.substr(0, typed))) continue;
    // A quote behind a letter is an apostrophe, or ends something.
    size_t start = caret - typed;
    bool is_quote = pair.open == pair.close;
    if (is_quote && (is_escaped(start) || continues_word(value(), start))) continue;
    insert_with_caret(caret, std::string(text) + std::string(pair.close), caret + text.size());
    return true;
  }
  return false;
}

// Returns false when the character should be inserted as usual. Stepping over is tried before
// closing, since a quote both opens and closes: the second one typed has to leave the pair, not
// start another.
bool CodeEditor::handles_typing(std::string_view text) {
  const Selection& only = selections_.front();
  bool is_character = !text.empty() && foundation::count_characters(text) == 1;
  return editor_mode().auto_pairs && is_character && selections_.size() == 1 && only.empty() &&
         only.past_end == 0 && (types_over(only.start, text) || closes_pair(only.start, text));
}

bool CodeEditor::handles_backspace() {
  const Selection& only = selections_.front();
  if (!editor_mode().auto_pairs || selections_.size() != 1 || !only.empty() || !can_edit())
    return false;
  size_t caret = only.start;
  std::string_view before = std::string_view(value()).substr(0, caret),
                   after = std::string_view(value()).substr(caret);
  for (const auto& pair : language_config(editor_mode().language).auto_close_pairs) {
    if (!before.ends_with(pair.open) || !after.starts_with(pair.close)) continue;
    // The range covers both halves: with the caret at 5 inside "()", 4 to 6 is removed. An escaped
    // opening text did not start a pair, so it is left to the ordinary backspace.
    size_t start = caret - pair.open.size();
    if (is_escaped(start)) continue;
    apply({{{start, caret + pair.close.size()}, ""}}, EditKind::Other);
    return true;
  }
  return false;
}

std::string CodeEditor::indent_for_newline(size_t offset) const {
  TextRange line = text_.line_around(offset);
  std::string_view text = text_.slice(line);
  size_t blank = 0;
  while (blank < text.size() && is_blank(text[blank])) ++blank;
  // Copies no more of the indent than stands before the caret, so a break inside the indent does
  // not add blanks.
  std::string indent(text.substr(0, std::min(blank, offset - line.start)));
  if (!editor_mode().auto_indent) return indent;

  const LanguageConfig& language = language_config(editor_mode().language);
  std::string_view before = text.substr(0, offset - line.start), after = text.substr(before.size());
  // Trailing blanks and a carriage return would hide an opening bracket from the tests below.
  while (!before.empty() && (is_blank(before.back()) || before.back() == '\r'))
    before.remove_suffix(1);
  bool goes_in = language.increases_indent
                     ? language.increases_indent(before)
                     : std::ranges::any_of(language.brackets, [&](const auto& pair) {
                         return before.ends_with(pair.open);
                       });
  // Going in wins over going out when both would apply.
  if (goes_in) return indent + indent_unit();
  if (!language.decreases_indent || !language.decreases_indent(after)) return indent;
  if (indent.ends_with('\t')) {
    indent.pop_back();
  } else {
    // Takes off one level at most, and stops early where fewer spaces are left: six spaces with an
    // indent size of 4 become two.
    for (size_t i = editor_mode().area.indent_size; i > 0 && indent.ends_with(' '); --i)
      indent.pop_back();
  }
  return indent;
}

void CodeEditor::break_line() {
  normalize(selections_);
  const Selection& only = selections_.front();
  if (selections_.size() == 1 && only.empty() && editor_mode().auto_indent) {
    // Between brackets: the closing one gets a line of its own.
    std::string_view before = std::string_view(value()).substr(0, only.start),
                     after = std::string_view(value()).substr(only.start);
    for (const auto& pair : language_config(editor_mode().language).brackets) {
      if (pair.open == pair.close || !before.ends_with(pair.open) || !after.starts_with(pair.close))
        continue;
      TextRange line = text_.line_around(only.start);
      std::string_view text = text_.slice(line);
      std::string outer(text.substr(0, std::min(text.find_first_not_of(" \t"), text.size())));
      std::string inner = "\n" + outer + indent_unit();
      // The caret lands at the end of the inner line. Between "{" and "}" without outer indent and
      // with a unit of four spaces, "\n    \n" is inserted and the caret moves on by 5.
      size_t caret = only.start + inner.size();
      return insert_with_caret(only.start, inner + "\n" + outer, caret);
    }
  }
  // Indents are worked out from the text as it was before any of these edits, which are then
  // applied together.
  Edits edits;
  for (const Selection& it : selections_)
    edits.push_back({it.range(), "\n" + indent_for_newline(it.start)});
  apply(std::move(edits), EditKind::Other);
}

// --- Folds and what stands between lines ---------------------------------------------------------

void CodeEditor::text_set() {
  // Everything that refers to places in the old text goes, before questions are asked about the
  // new one.
  folds_.clear();
  blocks_.clear();
  line_marks_.clear();
  line_column_.spans.clear();
  scrollbar_marks_.clear();
  diagnostics_ = {};
  tokens_ = colors_ = {};
  hover_.reset();
  suggestion_.clear();
  links_.clear();
  close_menus();
  ask_about_text();
}

void CodeEditor::locked() {
  close_menus();
  hide_hover();
  drop_suggestion();
}

void CodeEditor::text_replaced(const TextShift& shift, std::string_view with) {
  size_t first = text_.line_at(shift.start), last = text_.line_at(shift.old_end);
  auto added = static_cast<size_t>(std::ranges::count(with, '\n'));
  auto moved = [&](size_t line) { return line + added - (last - first); };
  // Opens folds that the change touches. `end_row` is exclusive, so a fold that ends right above
  // the first changed line is opened too.
  std::erase_if(folds_, [&](const FoldRange& fold) {
    return fold.start_row <= last && fold.end_row >= first;
  });
  for (FoldRange& fold : folds_)
    if (fold.start_row > last) fold = {moved(fold.start_row), moved(fold.end_row)};
  for (LineMark& mark : line_marks_)
    if (mark.line > last) mark.line = moved(mark.line);
  for (TextRows::Gap& block : blocks_)
    if (block.line > last) block.line = moved(block.line);
  diagnostics_.follow(shift);
  tokens_.follow(shift);
  colors_.follow(shift);
  for (LineColumn::Span& span : line_column_.spans) {
    if (span.first_line > last) span.first_line = moved(span.first_line);
    if (span.last_line >= last) span.last_line = moved(span.last_line);
  }
  scrollbar_marks_.clear();
  suggestion_.clear();
  drop_links();
  close_menus();
  ask_about_text();
}

const std::vector<CodeEditor::FoldRange>& CodeEditor::foldable_ranges() const {
  // The result is kept per text version. The returned reference shows new contents once a later
  // call rebuilds it.
  if (std::exchange(foldable_version_, text_version_) == text_version_) return foldable_;
  foldable_.clear();
  // A line folds what stands further in below it.
  struct Open {
    size_t line, indent;
  };
  std::vector<Open> open;
  size_t last_text = 0;
  // Ends the lines that are indented at least this far. One becomes foldable only if a line with
  // text followed it, and its range stops after the last such line, so blank lines at the end stay
  // visible.
  auto close_from = [&](size_t indent) {
    while (!open.empty() && open.back().indent >= indent) {
      if (last_text > open.back().line) foldable_.push_back({open.back().line, last_text + 1});
      open.pop_back();
    }
  };
  for (size_t i = 0; i < text_.line_count(); ++i) {
    std::string_view line = text_.slice(text_.line(i));
    size_t indent = 0, at = 0;
    // A tab goes on to the next multiple of 8: from 3 to 8, from 8 to 16.
    for (; at < line.size() && is_blank(line[at]); ++at)
      indent = line[at] == '\t' ? (indent / 8 + 1) * 8 : indent + 1;
    // Blank lines neither end a block nor start one.
    if (at == line.size() || line[at] == '\r') continue;
    close_from(indent);
    open.push_back({i, indent});
    // Set only after `close_from`, which needs the last line with text above this one.
    last_text = i;
  }
  close_from(0);
  // Inner ranges are closed before outer ones, so they arrive out of order.
  std::ranges::sort(foldable_, {}, &FoldRange::start_row);
  return foldable_;
}

bool CodeEditor::is_folded(size_t line) const {
  return std::ranges::find(folds_, line, &FoldRange::start_row) != folds_.end();
}

void CodeEditor::set_folded(size_t line, bool folded) {
  if (folded == is_folded(line)) return;
  if (folded) {
    const auto& foldable = foldable_ranges();
    auto range = std::ranges::find(foldable, line, &FoldRange::start_row);
    if (range == foldable.end()) return;
    // Keeps `folds_` sorted by first row, which the merging in `arrange_rows` relies on.
    folds_.insert(std::ranges::upper_bound(folds_, line, {}, &FoldRange::start_row), *range);
    // Nobody writes where nothing shows.
    for (Selection& it : selections_)
      if (size_t at = text_.line_at(it.head()); at > line && at < range->end_row)
        it = Selection::caret(it.id, text_.line(line).end);
    // Several selections may have been moved to the same line end.
    normalize(selections_);
  } else {
    std::erase_if(folds_, [&](const FoldRange& fold) { return fold.start_row == line; });
  }
  arrange_rows();
  notify();
}

void CodeEditor::set_blocks(std::vector<TextRows::Gap> blocks) {
  if (blocks == blocks_) return;
  blocks_ = std::move(blocks);
  arrange_rows();
  notify();
}

void CodeEditor::set_line_marks(std::vector<LineMark> marks) {
  line_marks_ = std::move(marks);
  notify();
}

void CodeEditor::set_line_column(LineColumn column) {
  line_column_ = std::move(column);
  notify();
}

void CodeEditor::set_scrollbar_marks(std::vector<ScrollbarMark> marks) {
  scrollbar_marks_ = std::move(marks);
  notify();
}

void CodeEditor::caret_placed() {
  // What was offered for one place means nothing at another.
  if (menu_at_ != now()) close_menus();
  if (suggested_at_ != now()) suggestion_.clear();
  size_t line = text_.line_at(selections_.front().head());
  // Opens folds that would hide the first selection's head. The first row of a fold and the row at
  // `end_row` are visible, so a caret there leaves it closed.
  std::erase_if(
      folds_, [&](const FoldRange& fold) { return fold.start_row < line && line < fold.end_row; });
  arrange_rows();
}

void CodeEditor::arrange_rows() {
  std::vector<TextRows::LineRange> hidden;
  for (const FoldRange& fold : folds_) {
    // The first line of a fold stays visible; only those after it are hidden.
    TextRows::LineRange lines{fold.start_row + 1, fold.end_row};
    if (lines.start >= lines.end) continue;
    // Nested and adjoining ranges become one: folds from 2 to 10 and from 4 to 7 hide 3 to 10
    // once.
    if (!hidden.empty() && lines.start <= hidden.back().end)
      hidden.back().end = std::max(hidden.back().end, lines.end);
    else
      hidden.push_back(lines);
  }
  std::vector<TextRows::Gap> gaps = blocks_;
  // A suggestion of several lines makes room for itself.
  auto more = static_cast<size_t>(std::ranges::count(suggestion_, '\n'));
  // One extra row for each line break, at the caret's line. It goes into the copy, so `blocks_`
  // keeps only what `set_blocks` was given.
  if (more > 0) gaps.push_back({text_.line_at(caret().offset), more});
  rows_.arrange(std::move(hidden), std::move(gaps));
}

}  // namespace ui_base::input
