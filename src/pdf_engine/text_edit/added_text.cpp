/*
 * Sets text that a user adds to a page and turns the result into PDF drawing operators. set_added
 * picks a font for each letter, breaks the text into rows and then aligns them, which has to wait
 * until the widest row is known. content_of takes those rows and writes them as runs of text, with
 * underlines behind. Both clamp the size in the same way, so they must be given the same AddText
 * and their limits must change together.
 */
#include "pdf_engine/text_edit/added_text.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/utf8.h"
#include "pdf_engine/content/marks/drawing.h"
#include "pdf_engine/fonts/composed_text.h"
#include "pdf_engine/fonts/line_breaks.h"
#include "pdf_engine/pdf/security.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/text_edit/edits.h"

namespace pdf_editor::text_edit {
namespace {

using pdf::write::fmt_number;

// Good for one run(), which moves the result out. A box without a width gets a room so large that
// in practice only newlines break rows.
class Setter {
 public:
  Setter(LetterCase& letters, const AddText& text)
      : letters_(letters),
        text_(text),
        size_(std::clamp(text.size, 2.f, 400.f)),
        room_(text.box.width > 0 ? text.box.width : 1e6f) {}

  Result<AddedText, EngineError> run() {
    std::u32string characters;
    std::vector<size_t> bytes;
    for (std::string_view rest = text_.text; !rest.empty();) {
      // Maps each character to its byte offset: "é1" gives 0 and 2. Composing can merge
      // characters, so a letter finds its offset through composed.starts.
      bytes.push_back(text_.text.size() - rest.size());
      characters += take_character(rest);
    }
    const auto composed = pdf::fonts::ComposedText::of(characters);
    std::u32string unlike;
    for (size_t i = 0; i < composed.letters.size(); ++i) {
      const size_t start = bytes[composed.starts[i]];
      const char32_t character = composed.letters[i];
      // Dropped, so that "\r\n" makes one break and not two.
      if (character == U'\r') continue;
      if (character == U'\n') {
        close(line_.size(), start, false);
        // Skips the newline, which belongs to no row: "ab\ncd" gives the byte ranges 0 to 2 and 3
        // to 5.
        next_start_ = start + 1;
        continue;
      }
      auto letter =
          letters_.letter(character == U'\t' ? U' ' : character, text_.look, text_.family);
      if (!letter) return Err(why_not_written({&character, 1}));
      // Collected over the whole text, each character once, so that one error can name them all. A
      // character that cannot be written at all stops at once.
      if (letter->is_unlike && unlike.find(character) == unlike.npos) unlike += character;
      line_.push_back({character, start, 0, static_cast<float>(letter->width) * size_, letter->font,
                       std::move(letter->bytes)});
      used_ += line_.back().width;
      // Blanks never cause a break. They may hang over the edge until the next visible letter
      // moves to a new row.
      if (used_ > room_ && !is_blank(character)) wrap();
    }
    if (!unlike.empty() && !text_.any_font)
      return Err(EngineError(EngineError::Kind::NoLikeFont, foundation::to_utf8(unlike)));
    // Closes a row even when no letters are left, so empty text has one row and a final newline
    // adds an empty one.
    close(line_.size(), text_.text.size(), false);
    align();
    return std::move(result_);
  }

 private:
  /// Behind the last blank that fits, or inside of a word that is too long.
  void wrap() {
    std::u32string text;
    for (const auto& letter : line_) text += letter.character;
    const std::vector<bool> starts = pdf::fonts::word_starts(text);
    // `at` becomes the first letter of the next row. If "ab cd" overflows at the d, it goes back
    // from 4 to 3, which leaves "ab " and carries "cd" over. At 0 there is no place to break, so
    // only the last letter moves on. A single letter wider than the room stays where it is.
    size_t at = line_.size() - 1;
    while (at > 0 && !is_blank(line_[at - 1].character) && !starts[at]) --at;
    if (at == 0) at = line_.size() - 1;
    if (at > 0) close(at, line_[at].start, true);
  }

  // Moves the first `count` letters into a new row and keeps the rest, whose width is summed
  // afresh, as the start of the next one.
  void close(size_t count, size_t end, bool wraps) {
    AddedText::Row& row = result_.rows.emplace_back();
    row.start = next_start_, row.end = next_start_ = end, row.wraps = wraps;
    const auto from = line_.begin(), to = from + static_cast<long>(count);
    row.letters.assign(std::make_move_iterator(from), std::make_move_iterator(to));
    line_.erase(from, to);
    used_ = 0;
    for (const auto& letter : line_) used_ += letter.width;
  }

  // The first pass places letters from 0 and finds where the visible part of each row ends, so
  // blanks at the end do not affect alignment. The second moves the rows into the box.
  void align() {
    float widest = 0;
    for (AddedText::Row& row : result_.rows) {
      float x = 0;
      for (auto& letter : row.letters) {
        letter.x = x, x += letter.width;
        if (!is_blank(letter.character)) row.right = x;
      }
      widest = std::max(widest, row.right);
    }
    const float width = text_.box.width > 0 ? text_.box.width : widest;
    const float leading = 1.2f * size_;
    float y = text_.box.y;
    for (AddedText::Row& row : result_.rows) {
      const float free = width - row.right;
      float shift = text_.box.x, gap = 0;
      if (text_.alignment == Alignment::Center) shift += free / 2;
      if (text_.alignment == Alignment::Right) shift += free;
      // Rows that end at a newline or at the end of the text stay unstretched. With a width of
      // 100, a visible end at 88 and three blanks inside, each blank gains 4.
      if (text_.alignment == Alignment::Justify && row.wraps) {
        const auto gaps = std::ranges::count_if(row.letters, [&](const auto& it) {
          return is_blank(it.character) && it.x < row.right;
        });
        if (gaps > 0) gap = free / static_cast<float>(gaps);
      }
      row.left = shift;
      const float right = row.right;
      for (auto& letter : row.letters) {
        // Has to be tested before x is shifted, because `right` is still measured from 0.
        const bool widens = is_blank(letter.character) && letter.x < right;
        letter.x += shift;
        if (widens) shift += gap;
      }
      // By now `shift` includes all the gaps: 88 + 10 + 12 ends at 110, the right edge of a box
      // that starts at 10 and is 100 wide.
      row.right += shift;
      row.baseline = y + 0.9f * size_;
      y += leading;
    }
    result_.box = {text_.box.x, text_.box.y, width, y - text_.box.y};
  }

  LetterCase& letters_;
  const AddText& text_;
  float size_, room_, used_ = 0;
  size_t next_start_ = 0;
  std::vector<AddedText::Letter> line_;
  AddedText result_;
};

}  // namespace

Result<AddedText, EngineError> set_added(LetterCase& letters, const AddText& text) {
  return Setter(letters, text).run();
}

namespace {

bool is_empty(const AddedText::Row& row) {
  return row.right <= row.left;
}

/// How many rows each line takes: none, if it is empty.
std::vector<size_t> rows_of_lines(std::span<const AddedText::Row> rows) {
  std::vector<size_t> counts;
  bool goes_on = false;
  for (const AddedText::Row& row : rows) {
    // A row starts a new line unless the one before it wrapped. The first row therefore always
    // adds a count, and back() is valid. A wrapped pair, an empty row and a single row give 2, 0,
    // 1.
    if (!std::exchange(goes_on, row.wraps)) counts.push_back(0);
    if (!is_empty(row)) ++counts.back();
  }
  return counts;
}

}  // namespace

AddedContent content_of(const AddedText& set, const AddText& text) {
  const float size = std::clamp(text.size, 2.f, 400.f);
  AddedContent content;
  content.text = content::marks::colour_numbers(text.colour) + " rg BT\n" +
                 added_text_mark(text.alignment, rows_of_lines(set.rows));
  std::string underlines;
  for (const AddedText::Row& row : set.rows) {
    for (size_t i = 0; i < row.letters.size();) {
      const AddedText::Letter& first = row.letters[i];
      std::string bytes;
      float end = first.x;
      // Joins letters of one font that touch into a single run. A gap from justifying breaks the
      // run, so the next one gets its own position. The first letter always passes, which keeps
      // the outer loop moving.
      while (i < row.letters.size() && row.letters[i].font == first.font &&
             std::abs(row.letters[i].x - end) < 0.01f) {
        bytes += row.letters[i].bytes;
        end += row.letters[i++].width;
      }
      // One font is added for each "/%" written below, in the same order. The two must stay in
      // step.
      content.fonts.push_back(first.font);
      // y grows downwards here, so the -1 turns the letters upright again.
      content.text += fmt::format("/% {} Tf 1 0 0 -1 {} {} Tm {} Tj\n", fmt_number(size),
                                  fmt_number(first.x, 3), fmt_number(row.baseline, 3),
                                  security::hex_string(bytes));
    }
    // Collected apart, because a path may not be drawn inside a text object. They follow ET and
    // still use the fill colour set at the start.
    if (text.underline && row.right > row.left)
      underlines += fmt::format("{} {} {} {} re f\n", fmt_number(row.left),
                                fmt_number(row.baseline + 0.09f * size),
                                fmt_number(row.right - row.left), fmt_number(0.06f * size));
  }
  content.text += "EMC\nET\n" + underlines;
  return content;
}

}  // namespace pdf_editor::text_edit
