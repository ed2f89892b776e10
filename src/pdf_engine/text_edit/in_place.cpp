/*
 * Sets new letters into the gaps that dropped glyphs left, so that the kept letters of a line stay
 * where they are. set_in_place pairs the rows with the lines of the paragraph and gives each
 * edited row a Slots of its own, which walks letters and glyphs side by side with the cursor
 * next_. Kept letters must meet their own glyph there, and runs of new ones use up the dropped
 * glyphs. A mismatch or a poor fit answers false, when rows may already be altered.
 */
#include "pdf_engine/text_edit/in_place.h"

#include <algorithm>

namespace pdf_editor::text_edit {
namespace {

/// One line of the page and what it says now.
class Slots {
 public:
  Slots(const PageText& page, LetterCase& letters, const Line& line,
        std::span<const size_t> dropped)
      : page_(page), letters_(letters), line_(line), dropped_(dropped) {}

  bool set(Row& row) {
    row.edited = false, row.changed = true;
    for (Word& word : row.words) {
      if (word.front != 0) return false;
      for (size_t first = 0, end = 0; first < word.letters.size(); first = end) {
        // A kept letter is a run of its own, while new neighbours share one gap: old, new, new,
        // old gives runs of 1, 2 and 1.
        for (end = first + 1; end < word.letters.size() && !is_old(word.letters[first]) &&
                              !is_old(word.letters[end]);)
          ++end;
        if (!place(std::span(word.letters).subspan(first, end - first))) return false;
      }
      word.left = word.letters.front().x;
      double right = word.left;
      for (Letter& letter : word.letters) {
        if (!letter.fresh || !is_blank(letter.fresh->character))
          right = std::max(right, letter.x + letter.width);
        // From here on `x` counts from the start of the word again.
        letter.x -= word.left;
      }
      word.width = right - word.left;
    }
    // What has gone without a letter in its place left a hole.
    return next_ == line_.glyphs.size();
  }

 private:
  static bool is_old(const Letter& letter) { return letter.glyph != nothing; }

  /// With what slanted letters reach over, as an exponent may stand behind them.
  double lean(size_t glyph) const {
    const ShownText& shown = page_.shown[page_.glyphs[glyph].shown];
    return shown.size * letters_.lean(*shown.state.font, page_.glyphs[glyph].code.value);
  }
  double lean(const NewLetter& letter) const {
    const ShownText& shown = page_.shown[letter.shown];
    if (letter.font != SIZE_MAX) return 0;
    return shown.size *
           letters_.lean(*shown.state.font, shown.state.font->next_code(letter.bytes).value);
  }

  /// For now, `x` is seen from the page.
  bool place(std::span<Letter> letters) {
    if (is_old(letters[0])) {
      // A dropped glyph that no new letter replaced still stands under the cursor here, and the
      // row fails.
      if (next_ == line_.glyphs.size() || line_.glyphs[next_] != letters[0].glyph) return false;
      letters[0].x = left_of(page_, line_, line_.glyphs[next_++]);
      return true;
    }
    constexpr double most = 0.15, hole = 0.25;
    const size_t first = next_;
    double left = INFINITY, right = -INFINITY;
    for (; next_ < line_.glyphs.size() &&
           std::ranges::find(dropped_, line_.glyphs[next_]) != dropped_.end();
         ++next_) {
      left = std::min(left, left_of(page_, line_, line_.glyphs[next_]));
      right =
          std::max(right, right_of(page_, line_, line_.glyphs[next_]) + lean(line_.glyphs[next_]));
    }
    // Letters put in where nothing was dropped have no gap to fill.
    if (first == next_) return false;
    double width = 0;
    for (const Letter& letter : letters)
      if (!is_blank(letter.fresh->character))
        width = std::max(width, letter.x + letter.width + lean(*letter.fresh) - letters[0].x);
    const double size = page_.shown[page_.glyphs[line_.glyphs[first]].shown].size;
    const double more = width - (right - left);
    // At size 10 the new letters may be 1.5 wider than the gap or 2.5 narrower.
    if (more > most * size || more < -hole * size) return false;
    // Shares the difference between both sides: a gap from 100 to 110 and a width of 11 start the
    // run at 99.5.
    const double by = left - more / 2 - letters[0].x;
    for (Letter& letter : letters) letter.x += by;
    return true;
  }

  const PageText& page_;
  LetterCase& letters_;
  const Line& line_;
  std::span<const size_t> dropped_;
  size_t next_ = 0;  // in line_.glyphs
};

}  // namespace

bool set_in_place(std::vector<Row>& rows, const PageText& page, LetterCase& letters,
                  const std::vector<Line>& lines, const Paragraph& paragraph,
                  std::span<const size_t> dropped) {
  if (rows.size() != paragraph.lines.size()) return false;
  // A row that took over another line's place fails, and unedited rows stay untouched.
  for (size_t i = 0; i < rows.size(); ++i)
    if (rows[i].index != i ||
        (rows[i].edited && !Slots(page, letters, lines[paragraph.lines[i]], dropped).set(rows[i])))
      return false;
  return true;
}

}  // namespace pdf_editor::text_edit
