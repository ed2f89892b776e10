#include "pdf_engine/text_edit/text_change.h"

#include <unicode/uchar.h>

#include <algorithm>

namespace pdf_editor::text_edit {
namespace {

using Kind = EngineError::Kind;

/// A line with other characters in it, as words again.
class RowEditor {
 public:
  RowEditor(const PageText& page, const Line& line, LetterCase& letters)
      : page_(page), line_(line), letters_(letters) {}

  std::vector<size_t> dropped;

  std::optional<Row> run(Replacement change) {
    widen_to_glyphs(change);
    Row old = read_row(page_, line_);
    for (size_t i = change.start; i < change.end; ++i)
      if (size_t glyph = line_.sources[i];
          glyph != nothing && (dropped.empty() || dropped.back() != glyph))
        dropped.push_back(glyph);
    style_ = style_of(change);

    row_ = {.left = old.left, .right = old.right, .base = old.base};
    old_ = &old;
    for (size_t i = 0; i < change.start; ++i) add_old(i);
    if (!add_new(change)) return std::nullopt;
    for (size_t i = change.end; i < line_.text.size(); ++i) add_old(i);
    if (change.text.empty() && !row_.words.empty()) {
      // What follows moves up; when nothing does, the end has changed.
      size_t next = std::min(words_before_, row_.words.size() - 1);
      row_.words[next].is_new = true;
    }
    return std::move(row_);
  }

 private:
  /// A ligature goes as a whole.
  void widen_to_glyphs(Replacement& change) const {
    const auto& sources = line_.sources;
    auto divides = [&](size_t at) {
      return at > 0 && at < sources.size() && sources[at] != nothing &&
             sources[at] == sources[at - 1];
    };
    while (divides(change.start)) change.text.insert(0, 1, line_.text[--change.start]);
    while (divides(change.end)) change.text += line_.text[change.end++];
  }

  size_t neighbour(const Replacement& change, bool before) const {
    if (before) return change.start > 0 ? line_.sources[change.start - 1] : nothing;
    return change.end < line_.sources.size() ? line_.sources[change.end] : nothing;
  }

  struct StyleSource {
    size_t shown = 0, anchor = nothing;
    bool behind = false;
  };
  StyleSource style_of(const Replacement& change) const {
    if (!dropped.empty()) return {page_.glyphs[dropped[0]].shown, dropped[0], false};
    for (bool before : {true, false})
      if (size_t glyph = neighbour(change, before); glyph != nothing)
        return {page_.glyphs[glyph].shown, glyph, before};
    size_t glyph = line_.glyphs.back();
    for (size_t i = change.start; i-- > 0;)
      if (line_.sources[i] != nothing)
        return {page_.glyphs[line_.sources[i]].shown, line_.sources[i], true};
    return {page_.glyphs[glyph].shown, glyph, true};
  }

  /// The gap that stood in front of a letter of the page.
  void open_word(size_t glyph) {
    Word& word = row_.words.emplace_back();
    opens_word_ = false;
    if (row_.words.size() == 1) return;
    word.gap = gap_ > 0 ? gap_ : letters_.blank(style_.shown, {});
    word.tab = tab_, word.leader = leader_;
    if (glyph != nothing) word.left = left_of(page_, line_, glyph);
  }

  void add_blank(size_t i) {
    opens_word_ = true;
    gap_ = 0, tab_ = leader_ = false;
    // A blank of the page keeps its width.
    size_t next = i + 1 < line_.sources.size() ? line_.sources[i + 1] : nothing;
    for (const Word& word : old_->words)
      if (next != nothing && word.letters.front().glyph == next)
        gap_ = word.gap, tab_ = word.tab, leader_ = word.leader;
  }

  void add_old(size_t i) {
    size_t glyph = line_.sources[i];
    if (glyph == nothing) return add_blank(i);
    if (i > 0 && line_.sources[i - 1] == glyph) return;
    double left = left_of(page_, line_, glyph);
    if (row_.words.empty() || opens_word_) {
      open_word(glyph);
      row_.words.back().left = left;
    }
    Word& word = row_.words.back();
    Letter letter{.glyph = glyph,
                  .lift = line_.y(page_.glyphs[glyph].origin) - line_.base,
                  .width = page_.glyphs[glyph].width};
    if (!word.letters.empty()) {
      const Letter& before = word.letters.back();
      letter.x = word.width;
      if (before.glyph != nothing && !changed_inside_)
        letter.x = before.x + left - left_of(page_, line_, before.glyph);
      else if (before.fresh)
        letter.x += before.fresh->spacing;
      else
        letter.x +=
            page_.glyphs[before.glyph].spacing * page_.shown[page_.glyphs[before.glyph].shown].unit;
      if (changed_inside_) word.is_new = true;
    }
    changed_inside_ = false;
    word.text += page_.glyphs[glyph].text;
    word.width = std::max(word.width, letter.x + letter.width);
    word.letters.push_back(std::move(letter));
  }

  bool add_new(const Replacement& change) {
    const std::u32string& text = change.text;
    for (size_t start = 0; start < text.size();) {
      if (is_blank(text[start])) {
        opens_word_ = true, gap_ = 0, tab_ = leader_ = false;
        ++start;
        continue;
      }
      size_t end = start;
      while (end < text.size() && !is_blank(text[end])) ++end;
      if (!add_word(text.substr(start, end - start), end < text.size())) return false;
      start = end;
    }
    words_before_ = row_.words.size();
    changed_inside_ = true;
    return true;
  }

  bool add_word(const std::u32string& text, bool blank_follows) {
    auto fresh = letters_.word(text, style_.shown, {});
    if (!fresh) return false;
    if (blank_follows)
      if (auto blank = letters_.word(U" ", style_.shown, {});
          blank && blank->front().font == SIZE_MAX)
        fresh->push_back(blank->front());
    bool starts_row = row_.words.empty();
    if (starts_row || opens_word_) {
      open_word(nothing);
      size_t before = row_.words.size() - 1;
      Word& word = row_.words.back();
      if (!dropped.empty())
        word.left = left_of(page_, line_, dropped[0]);
      else if (starts_row)
        word.left = line_.left;
      else
        word.left = row_.words[before - 1].left + row_.words[before - 1].width + word.gap;
    }
    Word& word = row_.words.back();
    word.is_new = true;
    double lift = 0;
    if (style_.anchor != nothing) lift = line_.y(page_.glyphs[style_.anchor].origin) - line_.base;
    for (NewLetter& letter : *fresh) {
      double x = word.width;
      if (!word.letters.empty()) {
        const Letter& before = word.letters.back();
        x += before.fresh ? before.fresh->spacing : letter.spacing;
      }
      bool blank = is_blank(letter.character);
      word.letters.push_back({.fresh = letter,
                              .anchor = style_.anchor,
                              .behind = style_.behind,
                              .x = x,
                              .lift = lift,
                              .width = letter.width});
      if (!blank) word.width = x + letter.width, word.text += letter.character;
    }
    return true;
  }

  const PageText& page_;
  const Line& line_;
  LetterCase& letters_;
  const Row* old_ = nullptr;
  Row row_;
  StyleSource style_;
  size_t words_before_ = 0;
  bool opens_word_ = false, tab_ = false, leader_ = false, changed_inside_ = false;
  double gap_ = 0;
};

/// Turns rows into changes of the operators that show them.
class Collector {
 public:
  explicit Collector(const PageModel& model) : model_(model), page_(model.page) {}

  void add_row(const Line& frame, const Row& row) {
    bool moved = false;
    for (const Word& word : row.words) {
      NewText* open = nullptr;
      for (const Letter& letter : word.letters) {
        Place at = frame.place(word.left + letter.x, row.base + letter.lift);
        if (letter.glyph != nothing) {
          open = nullptr;
          moved |= move(letter.glyph, at - page_.glyphs[letter.glyph].origin);
          continue;
        }
        const NewLetter& fresh = *letter.fresh;
        moved = true;
        if (!open || open->font != fresh.font || open->size != fresh.size) {
          open = &insert(letter);
          open->origin = at;
          open->size = fresh.size;
          open->font = fresh.font;
        }
        open->bytes += fresh.bytes;
        open->advance += fresh.advance;
      }
    }
    if (!moved || row.words.empty()) return;
    const Word& last = row.words.back();
    Line box = frame;
    box.left = row.words.front().left, box.right = last.left + last.width, box.base = row.base;
    change.areas.push_back(box.box());
  }

  void drop(size_t glyph) { change.shown[page_.glyphs[glyph].shown].glyphs[glyph].drop = true; }

  PageChange finish() {
    repeat_in_copies();
    for (auto& [shown, entry] : change.shown) complete_blanks(page_.shown[shown], entry);
    return std::move(change);
  }

  PageChange change;

 private:
  bool move(size_t glyph, Place by) {
    if (by.length() < 0.005) return false;
    change.shown[page_.glyphs[glyph].shown].glyphs[glyph].move = by;
    return true;
  }

  NewText& insert(const Letter& letter) {
    const Glyph& anchor = page_.glyphs[letter.anchor];
    const ShownText& shown = page_.shown[anchor.shown];
    ShownChange& entry = change.shown[anchor.shown];
    size_t before = letter.anchor + (letter.behind ? 1 : 0);
    auto& list = before < shown.end ? entry.glyphs[before].before : entry.behind;
    return list.emplace_back();
  }

  /// Letters that are printed twice change twice.
  void repeat_in_copies() {
    auto original = change.shown;
    for (const auto& [shown, entry] : original)
      for (const auto& [glyph, glyph_change] : entry.glyphs) {
        auto copies = model_.found.copies.find(glyph);
        if (copies == model_.found.copies.end()) continue;
        for (size_t copy : copies->second) {
          Place offset = page_.glyphs[copy].origin - page_.glyphs[glyph].origin;
          GlyphChange& target = change.shown[page_.glyphs[copy].shown].glyphs[copy];
          target.drop = glyph_change.drop;
          target.move = glyph_change.move;
          if (page_.glyphs[copy].shown == shown) continue;
          for (NewText text : glyph_change.before) {
            text.origin = text.origin + offset;
            target.before.push_back(std::move(text));
          }
        }
      }
  }

  /// A blank goes with the letter in front of it.
  void complete_blanks(const ShownText& shown, ShownChange& entry) {
    for (size_t i = shown.first + 1; i < shown.end; ++i) {
      if (!page_.glyphs[i].is_blank()) continue;
      auto before = entry.glyphs.find(i - 1);
      if (before == entry.glyphs.end()) continue;
      Place move = before->second.move;
      if (before->second.drop) {
        auto after = entry.glyphs.find(i + 1);
        move = after == entry.glyphs.end() ? Place() : after->second.move;
      }
      entry.glyphs[i].move = move;
    }
  }

  const PageModel& model_;
  const PageText& page_;
};

bool is_word_character(char32_t c) {
  return u_isalnum(static_cast<UChar32>(c)) != 0;
}

}  // namespace

PageModel PageModel::read(content::walk::Walk& walk, const pdf::PageEntry& page) {
  PageModel model;
  model.page = read_page_text(walk, page);
  model.found = find_lines(model.page);
  model.paragraphs = find_paragraphs(model.page, model.found.lines);
  return model;
}

const Paragraph& PageModel::paragraph_of(size_t line) const {
  return *std::ranges::find_if(paragraphs, [&](const Paragraph& paragraph) {
    return std::ranges::find(paragraph.lines, line) != paragraph.lines.end();
  });
}

Result<PageChange, EngineError> replace_text(const PageModel& model, LetterCase& letters,
                                             const Replacement& replacement) {
  const PageText& page = model.page;
  const Line& line = model.lines()[replacement.line];
  if (line.hidden || line.mirrored) return Err(EngineError(Kind::TextNotEditable));
  const Paragraph& paragraph = model.paragraph_of(replacement.line);

  std::vector<Row> rows;
  size_t edited = 0;
  RowEditor editor(page, line, letters);
  for (size_t i = 0; i < paragraph.lines.size(); ++i) {
    size_t index = paragraph.lines[i];
    if (index == replacement.line) {
      edited = i;
      auto row = editor.run(replacement);
      if (!row) return Err(EngineError(Kind::TextNotEditable));
      rows.push_back(std::move(*row));
    } else {
      rows.push_back(read_row(page, model.lines()[index]));
    }
    rows.back().line = index;
    rows.back().ends_early = paragraph.ends_early[i];
  }

  Collector collector(model);
  collector.change.areas.push_back(line.box());
  std::vector<size_t> dropped = editor.dropped;
  if (!rows[edited].words.empty()) {
    Room room(page, model.lines(), paragraph);
    if (auto set = reflow(rows, edited, paragraph, line.size, room, dropped); !set)
      return Err(EngineError(Kind::TextWouldMoveOthers));
  }
  for (size_t glyph : dropped) collector.drop(glyph);
  for (const Row& row : rows) {
    if (!row.changed) continue;
    if (row.line != nothing) collector.change.areas.push_back(model.lines()[row.line].box());
    collector.add_row(line, row);
  }
  PageChange change = collector.finish();
  for (const auto& [shown, entry] : change.shown)
    if (!can_rewrite(page.shown[shown])) return Err(EngineError(Kind::TextNotEditable));
  return change;
}

std::optional<Replacement> find_text(const PageModel& model, std::u32string_view text) {
  std::optional<Replacement> inside;
  for (size_t i = 0; i < model.lines().size(); ++i) {
    const std::u32string& line = model.lines()[i].text;
    for (size_t at = line.find(text); at != line.npos && !text.empty();
         at = line.find(text, at + 1)) {
      size_t end = at + text.size();
      Replacement place{i, at, end, {}};
      bool whole =
          (at == 0 || !is_word_character(line[at - 1]) || !is_word_character(text.front())) &&
          (end == line.size() || !is_word_character(line[end]) || !is_word_character(text.back()));
      if (whole && !model.lines()[i].hidden) return place;
      if (!inside || (model.lines()[inside->line].hidden && !model.lines()[i].hidden))
        inside = place;
    }
  }
  return inside;
}

}  // namespace pdf_editor::text_edit
