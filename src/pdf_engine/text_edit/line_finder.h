#pragma once

#include <map>
#include <unordered_map>

#include "pdf_engine/text_edit/lines.h"

namespace pdf_editor::text_edit {

/// Puts the letters of a page together to lines, as somebody sees them who reads it.
class LineFinder {
 public:
  /// Letters that an operator, or several in a row, put side by side.
  struct Piece {
    std::vector<size_t> glyphs;
    double left, right, base, size;
    bool hidden;
    size_t order;  // of drawing
  };

  /// All text that runs in one direction, in the frame of that direction.
  struct Direction {
    Place along, up;
    bool mirrored;
    std::vector<Piece> pieces;
    std::vector<pdf::Rect> rules;     // in the frame
    std::vector<pdf::Rect> uprights;  // of the rules, from left to right

    double x(Place p) const { return dot(along, p); }
    double y(Place p) const { return dot(up, p); }
  };

  explicit LineFinder(const PageText& page);
  PageLines run();

 private:
  void find_cells();
  void find_syllables();
  bool goes_on_in_syllable(size_t before, size_t glyph) const;
  double cell_of(size_t glyph) const;
  void find_copies();
  bool is_same(const Glyph& a, const Glyph& b, const ShownText& shown) const;
  bool have_own_words(size_t a, size_t b) const;
  void find_shadows();
  bool is_shadow(const ShownText& a, const ShownText& b, double reach) const;
  void add_copy(size_t original, size_t copy);
  static Place place_in(const ShownText& shown, Place p);
  double end_of(const Glyph& glyph) const;
  void find_edges();
  bool is_at_edge(size_t last, size_t next) const;
  std::pair<long, long> edges_between(size_t last, size_t next) const;
  void find_blanks();
  Direction& direction_of(const ShownText& shown);
  void collect_pieces();
  bool jumps_to_edge(size_t last, size_t next) const;
  bool are_in_two_fields(size_t last, size_t next, double gap) const;
  bool is_unwritten(size_t last, size_t next, double gap) const;
  bool is_next_cell(size_t last, size_t next, double gap) const;
  bool is_about_a_letter(size_t last, size_t next, double gap) const;
  bool leads_on(size_t last, size_t next) const;
  bool begins_name(size_t last, size_t next) const;
  bool has_no_blank(size_t last, size_t next) const;
  bool have_own_frames(size_t last, size_t next) const;
  bool is_figure(size_t glyph) const;
  bool is_cut_off(const ShownText& shown) const;
  bool looks_like(size_t a, size_t b) const;
  bool can_be_text(const ShownText& shown);
  bool draws_dots(const ShownFont& font) const;
  void add_rules(Direction& direction) const;
  bool are_in_two_cells(const Direction& direction, const Piece& last, size_t next,
                        double size) const;
  static bool is_parted(const Direction& direction, double right, double left, double base,
                        double size);

  // Which pieces are one line: line_gaps.cpp
  void group(Direction& direction);
  void include_figures(const Direction& direction, Piece& piece) const;
  const Piece* next_figure(const Direction& direction, const Piece& piece, double letters,
                           double size) const;
  bool is_large_sign(const Piece& piece) const;

  static constexpr double widest_gap = 4;  // in a line, of the size
  void split_row(const Direction& direction, const std::vector<size_t>& row);
  bool is_number_of_title(const Direction& direction, const std::vector<size_t>& row,
                          const Piece& last, const Piece& piece) const;
  bool is_page(const Piece& piece) const;
  static bool lies_over_next(const Direction& direction, const std::vector<size_t>& row,
                             const Piece& last, const Piece& piece);
  bool begins_next_cell(const Direction& direction, const std::vector<size_t>& row,
                        const Piece& last, const Piece& piece) const;
  bool is_between_cells(size_t last, size_t next, double gap) const;
  bool is_page_number(const Direction& direction, const std::vector<size_t>& line,
                      const Piece& piece) const;
  bool is_stretched(const Direction& direction, const std::vector<size_t>& row, const Piece& last,
                    const Piece& piece) const;
  bool is_stretched_stop(const Direction& direction, const std::vector<size_t>& row,
                         const Piece& last, const Piece& piece) const;
  static bool is_underlined(const Direction& direction, const Piece& first, const Piece& last,
                            const Piece& piece);
  double gap_of_blank(const Piece& last, const Piece& piece) const;
  bool is_widely_stretched(const Direction& direction, const std::vector<size_t>& row,
                           const Piece& last, const Piece& piece) const;
  bool is_full(const Direction& direction, std::span<const size_t> words) const;
  static bool has_rule_between(const Direction& direction, const Piece& last, const Piece& piece,
                               double size);
  bool are_added_together(size_t a, size_t b) const;
  bool goes_on(const Direction& direction, const Piece& last, const Piece& piece,
               double body) const;

  // What stands in columns and cells: line_columns.cpp
  bool are_in_two_columns(const Direction& direction, const Piece& last, const Piece& piece) const;
  static bool are_labels(const Piece& last, const Piece& piece);
  bool is_beside_number(const Piece& last, const Piece& piece) const;
  bool fills_column(const Direction& direction, const Piece& last, long several = 3) const;
  bool is_stacked(const Direction& direction, const Piece& last, const Piece& piece) const;
  bool is_marker(const Piece& piece) const;
  bool is_number(const Piece& piece) const;
  static bool has_mark(const Direction& direction, const Piece& number);
  bool is_number_of_appendix(const Piece& piece) const;
  bool is_next_number(const Piece& last, const Piece& piece) const;
  bool stand_in_two_columns(const Direction& direction, double start, const Piece& last,
                            const Piece& piece) const;
  bool begins_cell(const Direction& direction, double start, const Piece& last, const Piece& piece,
                   double body) const;
  bool is_name(const Direction& direction, double start, const Piece& last,
               const Piece& piece) const;
  bool has_equal_widths(const Piece& piece) const;
  bool fills_cell(const Direction& direction, double start, const Piece& last,
                  const Piece& piece) const;
  bool stand_over_cells(const Direction& direction, const Piece& last, const Piece& piece) const;
  bool is_amount(const Direction& direction, const Piece& last, const Piece& piece) const;
  bool is_typewriter_blank(const Piece& last, const Piece& piece) const;
  bool has_blank_in_cells(const Piece& last, const Piece& piece) const;
  bool has_blank_in_middle(const Piece& last, const Piece& piece) const;
  bool has_stretched_blank(const Direction& direction, const Piece& last, const Piece& piece) const;
  bool is_typed_gap(const Piece& last, const Piece& piece) const;
  bool begins_typed_sentence(const Piece& last, const Piece& piece) const;
  bool has_two_blanks(const Piece& last, const Piece& piece) const;
  bool is_typed_twice(const Direction& direction, const std::vector<size_t>& line,
                      const Piece& piece) const;
  static bool is_typewriter_blank(const Glyph& before, const Glyph& next, double gap);
  bool is_label(const Direction& direction, const Piece& last, const Piece& piece) const;
  bool is_line_number(const Direction& direction, const Piece& last, const Piece& piece) const;
  bool begins_column(const Direction& direction, const Piece& piece, int many = 0) const;
  bool ends_column(const Direction& direction, const Piece& piece, bool inside) const;
  bool has_white_before(const Direction& direction, const Piece& piece) const;
  std::span<const size_t> near(const Direction& direction, double base, double reach) const;
  bool is_crossed(const Direction& direction, const Piece& last, const Piece& piece) const;
  bool is_dot(const Piece& piece) const;
  bool is_gutter(const Direction& direction, const Piece& last, const Piece& piece) const;

  // Small lines that belong to others, and what a line says: line_letters.cpp
  bool is_sign(const std::vector<size_t>& glyphs) const;
  bool is_half_empty(size_t glyph) const;
  bool is_accent(size_t glyph) const;

  struct Extent {
    double left, right, base, size;
  };
  Extent extent_of(const Direction& direction, const std::vector<size_t>& glyphs) const;
  void attach_small_lines(const Direction& direction, size_t start);
  void attach_figures(const Direction& direction, size_t start, size_t i);
  static bool is_below_rule(const Direction& direction, double left, double right, double base,
                            double line);
  bool stands_in_text(const std::vector<size_t>& line, const std::vector<size_t>& figure) const;
  double size_before(const Direction& direction, const std::vector<size_t>& glyphs,
                     double left) const;
  bool attach(const Direction& direction, size_t start, size_t of, std::vector<size_t>& figure,
              bool in_text);
  bool is_stop(size_t glyph) const;
  bool is_low_quote(size_t glyph) const;
  bool attach_low_quote(size_t start, const std::vector<size_t>& figure);
  double state_size(size_t glyph) const;
  bool are_stacked(const Direction& direction, const std::vector<size_t>& figure) const;
  bool attach_stacked(size_t start, size_t of, const std::vector<size_t>& figure);
  bool has_more_figures(const Line& line, double size, size_t count, size_t figures) const;
  void measure(Line& line) const;
  static char32_t joined_accent(std::u32string_view text);
  bool lies_over(const Line& line, size_t accent, size_t letter) const;
  bool has_letters_apart(const Line& line) const;
  void read_text(Line& line) const;
  std::vector<bool> leaders_of(const Line& line) const;
  double narrowest_blank(const Line& line) const;
  bool is_new_word(const Line& line, size_t accented, size_t before, size_t glyph,
                   double narrowest) const;

  const PageText& page_;
  std::vector<pdf::Rect> clips_;              // what each leaves, with those around it
  std::vector<double> spreads_;               // of the letters of each text
  std::map<const ShownFont*, double> cells_;  // of fonts in programs, in sizes of the font
  std::map<const ShownFont*, bool> draws_;    // lines, not letters
  std::vector<bool> is_copy_;
  /// Where a syllable ends that goes on with this letter, as far as it was drawn; else no number.
  std::vector<double> syllable_ends_;
  std::vector<Place> starts_, ends_;  // of texts, by x
  bool writes_blanks_ = false;
  std::vector<Direction> directions_;
  std::vector<size_t> by_base_, by_left_;
  PageLines result_;
};

}  // namespace pdf_editor::text_edit
