#pragma once

#include <map>
#include <set>

#include "pdf_engine/text_edit/paragraphs.h"
#include "pdf_engine/text_edit/small_boxes.h"

namespace pdf_editor::text_edit {

/// Decides which lines of a page are one text, where that ends and how it is aligned, by everything
/// that stands around them.
class ParagraphFinder {
 public:
  ParagraphFinder(const PageText& page, const PageLines& found);

  std::vector<Paragraph> run();

 private:
  struct Link {
    size_t line = nothing;
    double gap = 0;
    explicit operator bool() const { return line != nothing; }
  };

  struct Entry {
    const ShownFont* font = nullptr;  // of most letters
    std::map<double, size_t> sizes;   // how many letters have each
    std::set<const ShownFont*> fonts;
    std::string family;
    bool bold = false;
    bool is_typewriter = false;
    bool has_one_width = false;  // all letters of it
    bool is_code = false;
    bool is_spread = false;  // the letters of each word, as far as it needs
    double word_gap = 0;     // see word_gap_of
    Link previous, next;
  };

  /// How many lines around share a place with one, the next ones before all others.
  struct Votes {
    int next = 0, others = 0;
    void add(double distance) {
      constexpr double directly = 2.6, around = 12;
      if (distance <= directly)
        next += 6;
      else
        others = std::min(others + (distance <= around ? 2 : 1), 5);
    }
    int sum() const { return next + others; }
  };

  class SingleLine;
  class EarlyEnd;
  class CommonEdge;
  class ColumnEnd;
  /// Of a drawing. `area` and what is asked about stand in the frame of the line.
  template <class IsWanted>
  bool has_piece(const Line& line, const pdf::Rect& area, IsWanted is_wanted) const {
    const Matrix turn = line.turn(), back{line.along.x, line.along.y, line.up.x, line.up.y, 0, 0};
    return pieces_.any(content::bounds(back, area), [&](const pdf::Rect& piece) {
      return is_wanted(content::bounds(turn, piece));
    });
  }

  /// Of a table without lines between them.
  struct TitledColumns {
    double base, size;  // of their titles
    std::vector<double> borders;
  };

  // From lines to texts: paragraphs.cpp
  std::vector<Paragraph> take_added_texts(std::vector<bool>& taken) const;
  std::vector<std::vector<size_t>> find_chains(std::vector<bool>& taken) const;
  Paragraph text_of(std::span<const size_t> lines) const;
  void add_parts(std::span<const size_t> lines, std::vector<Paragraph>& paragraphs) const;
  std::set<size_t> items_in(const Paragraph& paragraph) const;
  bool begins_part(const Paragraph& whole, size_t at) const;
  void align_like_others(std::vector<Paragraph>& paragraphs) const;
  void finish_single_lines(std::vector<Paragraph>& paragraphs) const;
  bool passes_box(std::span<const size_t> lines, size_t at) const;
  bool are_far_apart(const Paragraph& paragraph, const std::vector<const Paragraph*>& others) const;
  void part_sentences(std::vector<Paragraph>& paragraphs) const;
  void part_entries(std::vector<Paragraph>& paragraphs) const;

  // What lines say, and what stands around them: line_looks.cpp
  Entry describe(const Line& line) const;
  void find_spread_lines();
  std::vector<double> distances_of_letters(const Line& line) const;
  bool has_equal_letters(const Line& line) const;
  bool has_one_width(const Line& line) const;
  static double overlap(const Line& a, const Line& b);
  static bool same_frame(const Line& a, const Line& b);
  std::span<const size_t> near(double low, double high, double reach) const;
  double usual_leading(const std::vector<const Paragraph*>& paragraphs, const Line& line) const;
  bool stands_apart(const Paragraph& paragraph, size_t i) const;
  bool begins_sentence_apart(size_t above, size_t number) const;
  bool leaves_item(size_t first, std::span<const size_t> lines) const;
  size_t end_of_items(std::span<const size_t> lines) const;
  const ShownFont* font_of(size_t glyph) const;
  bool begins_entry(size_t above, size_t below) const;
  void find_titled_columns();
  bool is_title_of_column(const Line& line) const;
  std::optional<std::pair<double, double>> titled_column(const Line& upper, const Line& lower,
                                                         double start, double end) const;
  std::pair<double, double> cell_around(const Line& upper, const Line& lower) const;
  bool hangs_behind_marker(const Line& upper, const Line& lower) const;
  bool has_divided_word(const Paragraph& paragraph) const;
  double width_of_first_word(const Line& line) const;
  const Line* text_before(const Line& line) const;
  bool is_address(const Paragraph& paragraph) const;
  static bool is_address(std::u32string_view text);
  static std::pair<double, size_t> common_edge(const std::vector<double>& edges, double tolerance);
  bool stands_before_text(const pdf::Rect& sign) const;
  void find_bullets();
  bool has_picture_before(const Line& line) const;
  bool has_colour_before(const Line& line) const;
  bool has_sample_before(const Line& line) const;
  bool stands_outside(const pdf::Rect& picture, const Line& line) const;
  /// `with_equal`: also where others are exactly as long, which say nothing of how they are
  /// aligned.
  bool begins_column(const Line& line, const std::vector<size_t>& own = {},
                     bool with_equal = true) const;
  double word_gap_of(const Line& line, size_t fewest = 3, bool with_digits = false) const;
  std::vector<double> word_gaps(const Line& line, bool with_digits = false) const;
  bool is_middle_of_shape(const Line& line, bool is_round = false) const;
  std::pair<double, double> cell_of(const Line& line) const;

  // Which lines belong together: line_chains.cpp
  bool is_in_column(const Line& line) const;
  bool counts_lines(const Line& line) const;
  static bool is_large_initial(const Line& initial, const Line& line);
  bool is_cell(const Line& line) const;
  static bool run_into_each_other(const Line& upper, const Line& lower);
  static bool lie_over_each_other(const Line& a, const Line& b);
  void link();
  bool goes_on_in_item(const Line& upper, const Line& lower) const;
  bool are_written_together(size_t last, size_t next) const;
  bool ends_as_written(const Line& upper, const Line& lower) const;
  bool are_written_as_cell(const Line& upper, const Line& lower) const;
  bool had_room_in_cell(const Line& upper, const Line& lower) const;
  static bool shares_place(const Line& a, const Line& b);
  bool are_small_words(const Line& upper, const Line& lower) const;
  bool fills_lines_of_cell(const Line& upper, const Line& lower) const;
  bool goes_on_in_cell(const Line& upper, const Line& lower, bool is_prose = false) const;
  static bool is_raised_figure(const Line& line, const Line& other);
  bool is_footnote(const Line& line) const;
  bool ends_full_lines(size_t above, size_t last) const;
  static bool flows_on(const Line& upper, const Line& lower);
  bool have_one_size(size_t a, size_t b) const;
  static bool is_fraction(const Line& upper, const Line& lower, const pdf::Rect& rule);
  bool is_numerator(size_t number) const;
  bool is_formula(size_t number) const;
  bool is_number_of_heading(const Line& line) const;
  bool begins_term(const Line& upper, const Line& lower, size_t u, size_t l) const;
  bool ends_above_text(const Line& upper, const Line& lower) const;
  bool fits_below(const Line& upper, const Line& lower, size_t u, size_t l) const;
  bool has_name_between(const Line& upper, const Line& lower) const;
  bool continues(size_t a, size_t b, double gap) const;
  bool breaks_sentence(size_t above, size_t below, double gap) const;
  void add_chain(size_t start, std::vector<bool>& taken, std::vector<Paragraph>& paragraphs) const;

  // Rows of tables: line_rows.cpp
  bool begins_row(const Line& upper, const Line& lower) const;
  bool is_in_gradient(const pdf::Rect& edge, double size) const;
  bool is_in_next_stripe(const Line& upper, const Line& lower) const;
  bool is_remark_at_end(const Line& line, const Line& next) const;
  static bool ends_with_page(std::u32string_view text);
  bool is_in_index(const Line& line) const;
  bool is_entry(const Line& line) const;
  long figures_beside(const Line& line) const;
  bool is_next_row(const Line& upper, const Line& lower) const;
  bool begins_next_row(const Line& upper, const Line& lower) const;
  bool are_drawn_in_rows(const Line& upper, const Line& lower) const;
  bool stands_in_row(const Line& line) const;
  bool are_cut_off(const Line& upper, const Line& lower) const;
  bool are_rows(const Line& upper, const Line& lower) const;
  bool wraps_in_cell(const Line& upper, const Line& lower) const;
  bool fills_drawn_cell(const Line& upper, const Line& lower) const;
  bool has_ruled_row(const Line& upper, const Line& lower) const;
  bool fits_its_cell(const Line& upper, const Line& lower) const;
  bool fills_ruled_cell(const Line& upper, const Line& lower) const;
  static bool shares_edge(const Line& upper, const Line& lower);
  bool hangs_below(const Line& upper, const Line& lower) const;
  bool ends_with_name(size_t above, size_t last) const;
  static bool are_related(const Entry& a, const Entry& b);
  bool begins_heading(const Line& upper, const Line& lower, const Entry& a, const Entry& b) const;
  bool ends_heading(const Line& upper, const Line& lower, const Entry& a, const Entry& b) const;

  // Lists: line_lists.cpp
  bool is_prose(const Paragraph& paragraph) const;
  double share_of_capitals(const Paragraph& paragraph) const;
  bool has_lines_of_its_own(const Paragraph& paragraph) const;
  bool begins_more_rows(const Paragraph& paragraph) const;
  bool are_explanations(const Paragraph& paragraph) const;
  bool end_alike(const Paragraph& paragraph) const;
  bool begin_with_terms(const Paragraph& paragraph) const;
  bool begin_with_signs(const Paragraph& paragraph) const;
  bool has_one_line_twice(const Paragraph& paragraph) const;
  bool are_sentences(const Paragraph& paragraph) const;
  bool has_tab(const Line& line) const;
  bool has_prompt(const Line& line) const;
  bool fills_box(const Paragraph& paragraph) const;
  bool is_list(const Paragraph& paragraph) const;
  bool has_sign_before(const Line& line) const;
  bool begins_inner_item(const Line& above, const Line& line) const;
  static bool are_numbered(const Line& above, const Line& line);
  std::vector<size_t> hanging_entries(const std::vector<size_t>& lines,
                                      const std::vector<double>& lefts) const;
  std::vector<size_t> indented_starts(const std::vector<size_t>& lines,
                                      const std::vector<double>& lefts) const;
  bool is_numbered_like_others(size_t line, const std::vector<size_t>& own) const;
  std::vector<size_t> starts_in(const std::vector<size_t>& lines) const;

  // Where texts begin and end: text_edges.cpp
  double cell_right(const Line& upper, const Line& lower) const;
  bool has_circle_before(const Line& line) const;
  bool hangs_behind_term(const Line& upper, const Line& lower) const;
  void pull_in_stops(const Paragraph& paragraph, std::vector<double>& ends) const;
  bool has_one_stretched_line(const Paragraph& paragraph) const;
  double next_column(const Paragraph& paragraph) const;
  bool is_name_in_shape(const Paragraph& paragraph) const;
  void measure(Paragraph& paragraph) const;
  bool fills_column(const Paragraph& paragraph, double left, double longest) const;
  void keep_on_page(Paragraph& paragraph, double left) const;
  const ShownFont* font_of_term(const Line& line) const;

  // What their lines have in common: paragraph_alignment.cpp
  Alignment alignment_of(const Paragraph& paragraph, double size) const;

  // Entries, labels and terms: text_entries.cpp
  void end_sentences(Paragraph& paragraph) const;
  std::vector<size_t> loose_ends(const Paragraph& paragraph,
                                 const std::set<size_t>& numbered) const;
  bool follows_label(const Line& label) const;
  std::set<size_t> numbered_lines(const Paragraph& paragraph) const;
  std::set<size_t> labelled_lines(const Paragraph& paragraph) const;
  std::set<size_t> bold_terms(const Paragraph& paragraph) const;
  bool begins_named_row(size_t above, size_t number) const;

  // Justified lines: full_lines.cpp
  void justify_like_others(Paragraph& paragraph, const std::vector<Paragraph>& all) const;
  bool ends_like_no_other(const Paragraph& paragraph, const std::vector<Paragraph>& all) const;
  bool stands_on_grid(const Paragraph& paragraph) const;
  bool runs_over(const Paragraph& paragraph, double edge) const;
  bool ends_letter(const Paragraph& paragraph) const;
  bool ends_there_by_accident(const Paragraph& paragraph) const;
  std::vector<size_t> others_that_end_at(double edge, const Paragraph& paragraph,
                                         double exact) const;
  long others_end_at(double edge, const Paragraph& paragraph, double exact = 0.06) const;
  bool others_fill(double edge, const Paragraph& paragraph, double exact) const;
  bool has_rounded_places(const Line& line) const;
  bool is_stretched(const Paragraph& paragraph, double clearly = 0.025) const;
  [[nodiscard]] bool has_exact_gaps(const Paragraph& paragraph) const;
  bool has_even_gaps(const Paragraph& paragraph) const;
  bool has_stretched_letters(size_t number) const;
  bool has_stretched_letters(const Paragraph& paragraph) const;
  double width_of_letters(size_t number) const;
  bool is_ragged_pair(const Paragraph& paragraph) const;
  double any_gap_of(const Line& line, size_t fewest) const;
  bool has_usual_gaps(const Paragraph& paragraph, double edge) const;
  double blank_in(const Line& line) const;
  bool others_are_ragged(const Paragraph& pair, const std::vector<Paragraph>& all) const;
  bool ends_exactly(const Paragraph& paragraph) const;
  bool have_different_gaps(const Paragraph& paragraph) const;
  double natural_gap(size_t last) const;
  bool has_usual_gap(size_t last) const;
  bool is_inside_column(const Line& line, double right) const;

  // What ends a line: line_ends.cpp
  bool begins_anew(const Line& line, const Line& next, const Paragraph& paragraph) const;
  bool has_typed_columns(const Line& line) const;
  bool begins_code(const Paragraph& paragraph, size_t i) const;
  static bool is_imprint(std::u32string_view text);
  bool is_code_line(const Line& line, const Line& next, const Paragraph& paragraph) const;
  bool has_room_in_column(const Line& line, double room) const;
  bool fills_column_around(const Line& line) const;
  bool ends_justified(const Line& line, const Line& next, const Paragraph& paragraph) const;
  static bool begins_sentence(std::u32string_view text);
  bool hangs_out(const Line& line, const Line& next) const;
  bool is_name_below(const Line& line, const Line& next) const;
  bool is_short_block(const Paragraph& paragraph, double needed) const;
  bool is_imprint_block(const Paragraph& paragraph) const;
  bool stand_in_columns(const Line& line, const Line& next) const;
  bool had_room_in_box(const Paragraph& paragraph) const;
  bool are_two_titles(const Line& line, const Line& next) const;
  bool is_free_to_margin(const Line& line, const Line& next, double needed) const;
  bool begins_example(const Line& line, const Line& next, const Paragraph& paragraph) const;
  bool begins_beside_white(const Line& line, const Line& next, const Paragraph& paragraph,
                           double needed) const;
  bool stand_before_names(const Line& line, const Line& next) const;
  bool goes_on_behind_gap(const Line& line, const Line& next) const;
  bool begins_reference(const Line& line, const Line& next) const;
  bool stand_behind_labels(const Line& line, const Line& next) const;
  bool stand_behind_arrows(const Line& line, const Line& next) const;
  bool differ_in_colour(const Line& a, const Line& b) const;
  static bool ends_openly(std::u32string_view text);
  bool begins_below_room(const Line& line, const Line& next, Alignment alignment,
                         double needed) const;
  bool fills_column_with_squares(const Line& line, const Line& next,
                                 const Paragraph& paragraph) const;

  // Lines that end on purpose: early_ends.cpp
  static bool is_range(std::u32string_view line, std::u32string_view next);
  void find_early_ends(Paragraph& paragraph, double longest) const;
  bool fills_own_column(const Paragraph& paragraph) const;
  bool ends_by_hand(const Line& line, const Line& next, double room) const;
  bool ends_in_typewriter(const Line& line) const;
  bool ends_early(const Line& line, const Line& next, const Paragraph& paragraph) const;

  // How a line by itself is aligned: single_line_alignment.cpp
  void align_single(Paragraph& paragraph) const;
  bool has_wide_even_gaps(const Line& line) const;

  // What is asked for that: single_lines.cpp
  bool is_pointed_at(const Line& line) const;
  bool is_led_to(const Line& line) const;
  bool has_text_beside(const Line& line) const;
  bool ends_with_page_number(const Line& line) const;
  static bool is_value(const Line& line);
  const std::string& noted_alignment(const Line& line) const;
  bool stands_behind_number(const Line& line) const;
  bool ends_block(const Line& line) const;
  bool ends_names(const Line& line) const;
  bool is_middle_of_page(const Line& line) const;
  bool is_middle_of_texts(const Line& line) const;
  bool begins_at_rule(const Line& line) const;
  bool is_middle_as_its_row(const Line& line) const;
  bool is_indented_code(const Line& line) const;
  bool is_indented(const Line& line) const;
  bool is_indented_from_column(const Line& line) const;
  bool begins_paragraph(const Line& line) const;
  double blank_behind(const Line& line) const;
  std::pair<double, double> equals_around(const Line& line) const;
  bool is_among_numbers_at_right(const Line& line) const;
  bool has_unit_behind(const Line& line) const;
  bool begins_at_edge_of_print(const Line& line) const;
  bool heads_entries(const Line& line) const;
  bool stands_off_head(const Line& line, double highest) const;

  // Middles: single_line_middles.cpp
  bool is_nearly_in_middle(const Line& line) const;
  bool is_middle_of_entries(const Line& line) const;
  bool is_middle_of_picture(const Line& line) const;
  bool is_middle_of_bars(const Line& line) const;
  void find_figures();
  bool is_middle_of_figure(const Line& line) const;
  bool is_below_disc(const Line& line) const;
  bool heads_key(const Line& line) const;
  bool is_between_equal_rules(const Line& line) const;
  bool begins_page(const Line& line) const;
  bool is_page_number(const Line& line) const;
  bool is_number_of_line(const Line& line) const;
  bool has_number_at_right(const Line& line) const;
  bool is_item(const Line& line) const;
  bool is_beside_drawing(const Line& line) const;
  bool is_below_grid(const Line& line) const;
  bool is_at_mark(const Line& line) const;
  bool is_in_even_row(const Line& line, size_t several) const;
  bool is_name_on_axis(const Line& line) const;
  bool is_before_mark(const Line& line) const;
  static bool ends_cell(const Line& line, double left, double right, double times = 4);
  static bool is_middle_of_frame(const Line& line, double left, double right);
  bool is_alone_in_round_shape(const Line& line) const;
  bool is_on_disc(const Line& line) const;
  bool is_in_badge(const Line& line) const;

  // Margins: single_line_margins.cpp
  Alignment alignment_at_rule(const Line& line) const;
  bool is_at_right_margin(const Line& line, const pdf::Rect& area, double tolerance) const;
  bool ends_behind_ragged(const Line& line, const pdf::Rect& area) const;
  bool is_in_even_columns(const Line& line, bool at_left = false) const;
  bool ends_header(const Line& line) const;
  bool ends_opposite_margin(const Line& line) const;
  bool ends_header_of_three(const Line& line) const;
  bool is_before_page_number(const Line& line) const;
  bool ends_row_of_three(const Line& line, const pdf::Rect& area) const;

  static constexpr double least_spread = 0.03;
  const PageText& page_;
  const std::vector<Line>& lines_;
  const bool is_sheet_;
  std::vector<Entry> entries_;
  std::vector<bool> cells_;
  std::vector<TitledColumns> titled_columns_;
  std::vector<bool> values_at_mark_;  // numbers of axes
  std::vector<size_t> by_base_;
  std::vector<pdf::Rect> bullets_;  // what may be some
  SmallBoxes pieces_;               // of drawings
  std::vector<pdf::Rect> figures_;  // and what they make together
};

}  // namespace pdf_editor::text_edit
