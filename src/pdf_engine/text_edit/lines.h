#pragma once

#include "pdf_engine/text_edit/page_text.h"

// A page has no lines, only letters in places. Here those that are read together are found again.

namespace pdf_editor::text_edit {

inline constexpr size_t nothing = SIZE_MAX;

/// Stands in the text for a letter whose font does not tell what it is.
inline constexpr char32_t unreadable = 0xfffd;

struct Line {
  /// Its frame: x runs along the line, y upwards from it.
  Place along, up;
  /// From the page to this frame.
  Matrix turn() const { return {along.x, up.x, along.y, up.y, 0, 0}; }
  std::vector<size_t> glyphs;  ///< without blanks, in reading order
  double left = 0, right = 0, base = 0;
  double size = 0;  ///< of most of its letters
  /// Programs in letters of different widths may give each word the room that it has in those of
  /// one width: how wide these are. 0: as usual.
  double cell = 0;

  /// What it says, words separated by single blanks, and the glyph that each character is part of;
  /// `nothing` for the blanks.
  std::u32string text;
  std::vector<size_t> sources;

  bool hidden = false;  ///< drawn invisibly, as recognised text under a scan
  bool mirrored = false;
  bool leftwards = false;       ///< most of its letters are read from right to left
  bool has_own_hyphen = false;  ///< at its end, and the next line goes on with the same word
  bool ends_name = false;       ///< with "/" or "_": what follows is set in another font
  bool number_follows = false;  ///< it ends with a page, always as far behind a title
  bool divides_word = false;    ///< its hyphen does, though not as usual: "WITH-" and "OUT"
  std::optional<bool> goes_on;  ///< its last Korean word does so in the next line, if that is known

  double x(Place p) const { return dot(along, p); }
  double y(Place p) const { return dot(up, p); }
  Place place(double x, double y) const { return along * x + up * y; }
  /// On the page, with the room that its letters take above and below.
  pdf::Rect box() const;
};

/// The second letter of "XƎTEX" stands mirrored among the others, and was read as a line by itself.
struct MirroredLetter {
  size_t line = 0, glyph = 0;
  size_t before = 0;  ///< the letter of the text that it follows
};
/// Those among `own`.
std::vector<MirroredLetter> mirrored_letters(const PageText& page, const std::vector<Line>& lines,
                                             std::span<const size_t> own);

/// With one as wide as a letter, half of which is empty: "。"
bool ends_with_square_stop(const Line& line);

struct PageLines {
  std::vector<Line> lines;  ///< from the top down, as far as they run in one direction
  /// For letters that are printed twice, to look bold or to throw a shadow: the other ones.
  std::map<size_t, std::vector<size_t>> copies;
  bool is_sheet = false;  ///< of cells that are drawn each by itself, often without lines
  /// The one on top of them, whose colour is seen.
  size_t seen_copy(size_t glyph) const;
};

PageLines find_lines(const PageText& page);

/// Large brackets and roots do. Their fonts say that they reach far down, or have the name of the
/// first of them. Among signs of all kinds, as bullets and braces, only roots, sums and the like
/// do.
bool hangs_down(const PageText& page, size_t glyph);
/// Sums, integrals and the like do, also in fonts where they do not hang down.
bool takes_limits(const PageText& page, size_t glyph);

/// Type 3 fonts may have letters that stand on their head: the space around them turns them back.
bool is_turned_over(const ShownFont& font);
/// From the base line to the top of letters of size 1, on the page.
Place up_of(const ShownText& shown);

/// Whether they have more in common than `slack`.
bool meet(const pdf::Rect& a, const pdf::Rect& b, double slack = 0.5);

/// Where a letter begins and ends along its line.
double left_of(const PageText& page, const Line& line, size_t glyph);
double right_of(const PageText& page, const Line& line, size_t glyph);

/// How much farther apart than usual the letters of a text were set, as those of many titles are.
/// Some programs write a space and take it back with each letter: that is none.
double spread_of(const PageText& page, const ShownText& shown);

/// Two texts, one at each margin: "Contents      Page 3".
bool runs_across_page(const PageText& page, const Line& line);

/// Whether a rule, in the frame of the line, is a minus in front of it.
bool is_minus(const Line& line, const pdf::Rect& rule);
/// The one that belongs to this line and nothing else, in PageText::rules: charts have them whose
/// fonts lack the sign.
size_t find_minus(const PageText& page, const std::vector<Line>& lines, const Line& line);

/// Whether the side of a box, so many times as high as the letters of the line, stands between two
/// places on it.
bool has_side_between(const PageText& page, const Line& line, double from, double to,
                      double high = 1.2);

/// A gap this wide, in sizes of the font, separates words; a wider one is as good as a tab.
inline constexpr double word_gap = 0.15, tab_gap = 0.9;

/// A page no wider than a few words is a drawing: it has neither margins nor a header.
bool is_drawing(const PageText& page, const Line& line);

}  // namespace pdf_editor::text_edit
