/*
 * Puts questions about the text to the callbacks in support_ and keeps the answers: hovers, links,
 * completions, suggestions, code actions, token styles and colours. The questions run as
 * coroutines held in Task members, so storing a new or empty task there gives up the earlier
 * question. An answer may come after the text or the caret has changed, so most of the finders
 * note text_version_ or a Stamp before they wait and drop what no longer fits. Accepted answers go
 * into members that the view reads, then notify() is called; where they change the look of the
 * text, style_version_ goes up too.
 */
#include <algorithm>

#include "ui_base/highlight_theme.h"
#include "ui_base/input/code_editor.h"

// What a code editor asks of tools that know the language.

namespace ui_base::input {

using namespace framework;

// Tools count characters within a line, the editor counts bytes from the start of the text. The
// line is copied into a Text of its own so that counting begins at its start: in "é=1" character 1
// becomes byte 2, because é takes two bytes.
size_t position_to_offset(const Text& text, CodePosition position) {
  TextRange line = text.line(position.line);
  Text inside{std::string(text.slice(line))};
  return line.start + inside.offset_of_code_point(position.character);
}

// An end that lies before the start is raised to it, so the result may be empty but is not
// reversed.
TextRange CodeEditor::to_range(const CodeRange& range) const {
  size_t start = position_to_offset(text_, range.start);
  return {start, std::max(start, position_to_offset(text_, range.end))};
}

TextRange CodeEditor::word_around(size_t offset) const {
  // Made before offset moves back, so that a caller who meets no word gets an empty range at the
  // very offset it asked about.
  const TextRange none{offset, offset};
  // A caret behind a word means that word. Punctuation is none: a completion would take its place.
  if (offset > 0 && !text_.has_letter_at(offset)) offset = text_.previous_character(offset);
  return text_.has_letter_at(offset) ? text_.word_at(offset).value_or(none) : none;
}

void CodeEditor::set_support(LanguageSupport support) {
  support_ = std::move(support);
  ask_about_text();
}

void CodeEditor::set_diagnostics(std::vector<Diagnostic> diagnostics) {
  // Something is missing between two letters: it shows below one of them.
  for (auto& [range, severity, message] : diagnostics) {
    if (!range.empty()) continue;
    // An empty range would leave nothing to underline, so it takes in the character behind it. At
    // the end of a line that has text it takes the one before: in a line from 0 to 2, an empty
    // range at 2 becomes 1 to 2.
    range.start = text_.clip(range.start);
    range.end = text_.next_character(range.start);
    if (const TextRange line = text_.line_around(range.start);
        range.start == line.end && !line.empty())
      range = {text_.previous_character(line.end), line.end};
  }
  diagnostics_ = RangeList(std::move(diagnostics));
  // This is a copy out of the old list, which may have no counterpart in the new one.
  shown_diagnostic_.reset();
  ++style_version_;
  notify();
}

// --- The pointer ---------------------------------------------------------------------------------

void CodeEditor::point_at_gutter(bool inside) {
  if (std::exchange(points_at_gutter_, inside) != inside) notify();
}

void CodeEditor::leave() {
  point_at_gutter(false);
  // What is shown stays while the pointer is on it; what is only asked for comes too late.
  if (!hover_) pointer_task_ = {};
}

void CodeEditor::hold(const Modifiers& modifiers) {
  if (modifiers.alt) hide_hover();
  // pointer_task_ holds either a search for links or a hover that has yet to appear, so both are
  // given up when the modifiers change and Control is not among them.
  if (!modifiers.control) pointer_task_ = {}, drop_links();
  notify();  // the pointer's shape
}

// Runs on ordinary pointer moves, so it returns early when there is nothing to drop and spares a
// repaint.
void CodeEditor::drop_links() {
  if (links_.empty()) return;
  links_.clear();
  ++style_version_;
  notify();
}

// With Control held and definitions at hand it asks where the word leads, otherwise what it means.
// Both questions share pointer_task_, so the newer one replaces the older.
void CodeEditor::move_pointer(const MoveEvent& event) {
  point_at_gutter(gutter_bounds().contains(event.position));
  if (rows_.is_empty() || event.held != PointerButton::None) return;
  const auto letter = rows_.character_at(event.position - text_origin());
  const bool is_on_text = bounds_.contains(event.position) && letter;
  const size_t offset = is_on_text ? from_shown(*letter) : 0;

  std::optional<Diagnostic> under;
  // The lookup reaches one byte further on both sides to meet diagnostics that only touch the
  // offset: at 5 it asks for 4 to 6, then the test keeps those that include 5. At 0 the lower end
  // stays 0 instead of wrapping round.
  if (is_on_text)
    // Both ends count; of several the first.
    diagnostics_.for_each_in({offset - std::min<size_t>(offset, 1), offset + 1},
                             [&](const Diagnostic& it) {
                               if (!under && it.range.start <= offset && offset <= it.range.end)
                                 under = it;
                             });
  bool is_other = under.has_value() != shown_diagnostic_.has_value() ||
                  (under && under->range != shown_diagnostic_->range);
  if (is_other) shown_diagnostic_ = under, notify();

  if (event.modifiers.control && support_.definitions && is_on_text) {
    // Moves within the word whose links are known ask nothing again.
    bool is_known = !links_.empty() && link_range_.start <= offset && offset < link_range_.end;
    if (!is_known) pointer_task_ = spawn(find_links(offset));
    return;
  }
  drop_links();
  bool is_shown = hover_ && hover_->range.start <= offset && offset < hover_->range.end;
  bool is_wanted = support_.hover && is_on_text && !event.modifiers.alt;
  if (is_wanted && !is_shown) pointer_task_ = spawn(find_hover(offset, true));
}

// --- Definitions ---------------------------------------------------------------------------------

Task<void> CodeEditor::find_links(size_t offset) {
  // Only the version counts here: the question belongs to the pointer, so the caret may move
  // meanwhile.
  const uint64_t asked = text_version_;
  auto links = co_await support_.definitions(value(), offset);
  if (asked != text_version_) co_return;
  links_ = std::move(links);
  link_range_ = {};
  if (!links_.empty())
    link_range_ =
        links_.front().origin_range ? to_range(*links_.front().origin_range) : word_around(offset);
  ++style_version_;
  notify();
}

bool CodeEditor::follow_link(const PressEvent& event) {
  const auto letter = rows_.character_at(event.position - text_origin());
  // SIZE_MAX lies behind any link's end, so a press beside the letters follows nothing.
  const size_t offset = letter ? from_shown(*letter) : SIZE_MAX;
  bool follows = event.modifiers.control && !event.modifiers.alt && !links_.empty() &&
                 link_range_.start <= offset && offset < link_range_.end;
  // Passes a copy, because opening runs the owner's callback while links_ still owns the original.
  if (follows) open(DefinitionLink(links_.front()));
  return follows;
}

void CodeEditor::go_to_definition() {
  if (support_.definitions) definition_task_ = spawn(find_definition(caret().offset));
}

Task<void> CodeEditor::find_definition(size_t caret) {
  Stamp asked = now();
  auto links = co_await support_.definitions(value(), caret);
  // The caret must still be where it was and the editor focused, or a late answer would pull the
  // user away from another place.
  if (asked == now() && has_focus_ && !links.empty()) open(links.front());
}

// The owner's callback comes first and ends the matter by returning true. After that web addresses
// go to the platform, and an empty target_uri means a place in this very text, which gets
// selected.
void CodeEditor::open(const DefinitionLink& link) {
  if (support_.open_definition && support_.open_definition(link)) return;
  bool is_web = link.target_uri.starts_with("http://") || link.target_uri.starts_with("https://");
  if (is_web) {
    app().platform().open_address(link.target_uri);
    return;
  }
  // Another file is its owner's affair.
  if (!link.target_uri.empty()) return;
  close_menus();
  hide_hover();
  select(to_range(link.target_range));
}

// --- Hover ---------------------------------------------------------------------------------------

void CodeEditor::show_hover() {
  if (!support_.hover || options_.disabled || composition_) return;
  size_t at = caret().offset;
  // The end counts here, unlike under the pointer, because a caret may stand just behind the word.
  bool is_shown = hover_ && hover_->range.start <= at && at <= hover_->range.end;
  if (!is_shown) hover_task_ = spawn(find_hover(at, false));
}

// Pending questions are dropped before the early return, so that a hover still on its way does not
// appear after it was dismissed.
void CodeEditor::hide_hover() {
  pointer_task_ = {};
  hover_task_ = {};
  if (!hover_ && !shown_diagnostic_) return;
  hover_.reset();
  shown_diagnostic_.reset();
  notify();
}

Task<void> CodeEditor::find_hover(size_t offset, bool at_pointer) {
  // The pointer rests first, unless something is shown already.
  if (at_pointer && !hover_) co_await sleep_for(150ms);
  Stamp asked = now();
  auto answer = co_await support_.hover(value(), offset);
  // For the pointer only a change of the text spoils the answer; for the keyboard a moved caret or
  // lost focus does so as well.
  if (at_pointer ? asked.version != text_version_ : asked != now() || !has_focus_) co_return;
  // An answer without contents also closes the hover that was shown before.
  hover_.reset();
  if (answer)
    hover_ =
        Hover{answer->contents, answer->range ? to_range(*answer->range) : word_around(offset)};
  notify();
}

// --- Completions ---------------------------------------------------------------------------------

void CodeEditor::close_menus() {
  menu_task_ = {};
  if (completions_.empty() && code_actions_.empty()) return;
  completions_.clear();
  code_actions_.clear();
  notify();
}

void CodeEditor::typed(std::string_view text) {
  if (text.empty()) return;
  // Must come before show_completions, which does nothing while a list is open. This way each
  // typed piece asks for a fresh list.
  close_menus();
  hide_hover();
  if (support_.inline_suggestion) suggestion_task_ = spawn(find_suggestion());
  if (!support_.completions) return;
  bool starts = support_.is_completion_trigger
                    ? support_.is_completion_trigger(text)
                    : text_.has_letter_at(text_.previous_character(caret().offset));
  if (starts) show_completions();
}

void CodeEditor::show_completions() {
  if (!support_.completions || !can_edit() || composition_ || !completions_.empty()) return;
  size_t caret = this->caret().offset, start = caret;
  if (caret > 0) {
    TextRange word = word_around(text_.previous_character(caret));
    // Only a word that reaches the caret is being completed. In "foo.ba" with the caret at 6 the
    // word starts at 4 and the query is "ba". Behind "foo." word_around steps back to "foo", which
    // ends at 3 and not at 4, so the query stays empty.
    if (!word.empty() && word.end >= caret) start = word.start;
  }
  close_menus();
  menu_task_ = spawn(find_completions(start));
}

Task<void> CodeEditor::find_completions(size_t start) {
  Stamp asked = now();
  // Copied out of text_, which may change while the tool thinks.
  std::string query(text_.slice({start, asked.caret}));
  auto items = co_await support_.completions(value(), asked.caret, std::move(query));
  if (asked != now() || !has_focus_ || composition_ || !can_edit()) co_return;
  completions_ = std::move(items);
  completed_ = {start, asked.caret};
  menu_at_ = asked;
  ++menu_number_;
  notify();
}

void CodeEditor::take_completion(const CompletionItem& item, Window& window) {
  // The item may live in completions_, which close_menus empties, so everything needed is taken
  // first.
  CompletionItem taken = item;
  TextRange range = completed_;
  std::string text = taken.label.str();
  // A text edit brings its own range. insert_text is only the rest of the word and goes behind it:
  // with "ba" typed, "r" makes "bar". Otherwise the label replaces the typed word.
  if (taken.text_edit) {
    range = to_range(taken.text_edit->range);
    text = taken.text_edit->new_text;
  } else if (taken.insert_text) {
    range.start = range.end;
    text = *taken.insert_text;
  }
  close_menus();
  type(text_.clip(range), text, EditKind::Other);
  focus(window);
}

Task<void> CodeEditor::find_suggestion() {
  Stamp asked = now();
  co_await sleep_for(support_.inline_suggestion_delay);
  // Checked after the delay and again after the answer: an open list of completions takes
  // precedence over a suggestion.
  if (asked != now() || !completions_.empty()) co_return;
  std::string text = co_await support_.inline_suggestion(value(), asked.caret);
  if (asked != now() || !completions_.empty()) co_return;
  suggestion_ = std::move(text);
  suggested_at_ = asked;
  arrange_rows();
  notify();
}

// Returns false when there is nothing to take, which tells handles_tab that the key was not used.
// The suggestion is emptied before type() changes the text.
bool CodeEditor::take_suggestion() {
  if (suggestion_.empty()) return false;
  std::string text = std::exchange(suggestion_, {});
  size_t at = caret().offset;
  type(TextRange{at, at}, text, EditKind::Other);
  return true;
}

bool CodeEditor::drop_suggestion() {
  if (suggestion_.empty()) return false;
  suggestion_.clear();
  arrange_rows();
  notify();
  return true;
}

// --- Code actions --------------------------------------------------------------------------------

void CodeEditor::toggle_code_actions() {
  menu_task_ = spawn(find_code_actions());
}

Task<void> CodeEditor::find_code_actions() {
  // All are asked at once; what they offer keeps their order.
  std::vector<std::pair<SharedString, Task<std::vector<CodeAction>>>> asked;
  for (const CodeActionProvider& it : support_.code_actions)
    asked.emplace_back(it.id, spawn(it.code_actions(value(), selection())));
  std::vector<OfferedAction> offered;
  for (auto& [id, task] : asked)
    for (CodeAction& action : co_await std::move(task)) offered.push_back({std::move(action), id});
  // An empty offer still goes on, to clear the old list; one with actions needs the focus.
  if (!offered.empty() && !has_focus_) co_return;
  // The two lists share menu_at_ and menu_number_, so only one of them is filled at a time.
  completions_.clear();
  code_actions_ = std::move(offered);
  menu_at_ = now();
  ++menu_number_;
  notify();
}

void CodeEditor::perform(const OfferedAction& offered) {
  // Copied because close_menus empties the list that the offer may come from.
  OfferedAction taken = offered;
  close_menus();
  // Found by id, since the support may have been replaced after the offer was made. If the
  // provider is gone, nothing happens.
  auto provider =
      std::ranges::find(support_.code_actions, taken.provider_id, &CodeActionProvider::id);
  // It changes the text through this editor, which is busy until then.
  if (provider != support_.code_actions.end())
    app().defer([perform = provider->perform, taken] { perform(taken.action); });
}

// --- The whole text ------------------------------------------------------------------------------

void CodeEditor::ask_about_text() {
  // Semantic tokens win over the language's own word reader. Both fill tokens_ through one task,
  // so asking again restarts the wait instead of running two side by side.
  if (support_.semantic_tokens)
    tokens_task_ = spawn(find_tokens());
  else if (auto words = language_config(editor_mode().language).words)
    tokens_task_ = spawn(find_words(std::move(words)));
  if (support_.document_colors) colors_task_ = spawn(find_colors());
}

void CodeEditor::add_token(std::vector<StyleDecoration>& to, TextRange range,
                           const SharedString& kind) const {
  // A token_style callback replaces the theme altogether: a kind for which it returns nothing
  // stays plain.
  auto style = support_.token_style ? support_.token_style(kind) : theme::syntax_style(kind);
  if (style && !range.empty()) to.push_back({range, *style});
}

void CodeEditor::show_tokens(std::vector<StyleDecoration> styles) {
  tokens_ = RangeList(std::move(styles));
  ++style_version_;
  notify();
}

Task<void> CodeEditor::find_words(std::function<std::vector<CodeWord>(std::string_view)> read) {
  co_await sleep_for(100ms);
  const uint64_t asked = text_version_;
  // The reader works on its own copies of the function and the text, so typing may go on
  // meanwhile.
  auto words = co_await app().background([read, text = value()] { return read(text); });
  if (asked != text_version_) co_return;
  std::vector<StyleDecoration> styles;
  for (const CodeWord& word : words) add_token(styles, {word.start, word.end}, word.kind);
  show_tokens(std::move(styles));
}

Task<void> CodeEditor::find_tokens() {
  co_await sleep_for(100ms);
  uint64_t asked = text_version_;
  SemanticTokens tokens = co_await support_.semantic_tokens(value());
  if (asked != text_version_) co_return;
  std::vector<StyleDecoration> styles;
  CodePosition at;
  // Each token takes five numbers, and an incomplete group at the end is ignored.
  for (size_t i = 0; i + 5 <= tokens.data.size(); i += 5) {
    const uint32_t* token = &tokens.data[i];
    at = {at.line + token[0], token[0] == 0 ? at.character + token[1] : token[1]};
    // Skipped only after the place has moved on, since the next token counts from this one even if
    // its kind is unknown.
    if (token[3] >= tokens.legend.size()) continue;
    add_token(styles, to_range({at, {at.line, at.character + token[2]}}), tokens.legend[token[3]]);
  }
  show_tokens(std::move(styles));
}

Task<void> CodeEditor::find_colors() {
  constexpr size_t kMostColors = 10'000;
  co_await sleep_for(100ms);
  uint64_t asked = text_version_;
  auto colors = co_await support_.document_colors(value());
  // With too many colours the earlier ones stay as they are.
  if (asked != text_version_ || colors.size() > kMostColors) co_return;
  std::vector<StyleDecoration> styles;
  for (const DocumentColor& it : colors)
    styles.push_back({to_range(it.range), {.underline = Underline{3, it.color}}});
  colors_ = RangeList(std::move(styles));
  ++style_version_;
  notify();
}

}  // namespace ui_base::input
