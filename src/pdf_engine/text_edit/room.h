#pragma once

#include "pdf_engine/text_edit/paragraphs.h"

namespace pdf_editor::text_edit {

struct Row;

/// Where text may go beside and below a paragraph. Places are those of the frame of its lines.
class Room {
 public:
  /// `own`: lines under and through the text, on the page, which go with it.
  Room(const PageText& page, const std::vector<Line>& lines, const Paragraph& paragraph,
       std::span<const pdf::Rect> own = {});

  /// How far a line at this height may reach to the right of `from`, up to `wanted`.
  double right_end(double base, double from, double wanted) const;
  double left_end(double base, double from, double wanted) const;
  /// Where texts on this page end, or would if its margins were equal.
  double usual_margin(double left) const;
  /// Where a line ends at the latest when it finds no room below: a little behind the column that
  /// other lines fill, else anywhere. Programs may leave it.
  double farthest_margin() const;
  /// Where they begin, for texts that stand elsewhere.
  double usual_beginning() const;
  /// The same in a frame, or on the colour of a menu; infinitely far where it stands in none.
  double margin_in_frame(double left) const;
  /// Where texts begin and end in the cell that it stands in, if that has drawn sides.
  std::optional<std::pair<double, double>> edges_of_cell() const;
  /// In a row without lines, the entries above and below tell where the cell begins and ends.
  std::pair<double, double> ends_of_entries() const;
  /// A line over a column, with the same middle as the text, tells how wide that is.
  std::optional<double> right_below_rule() const;
  /// The same for lines in the middle, which tell nothing about the page's margins.
  double margin_of_titles() const;
  /// Where the first text from the left begins.
  double leftmost_text() const { return text_left_; }
  bool is_free(double left, double right, double bottom, double top) const;
  /// Whether words below a line at `old` are as high as `bottom`.
  bool has_text_below(double left, double right, double old, double bottom) const;
  /// Whether it is the first text of the page, and the next one looks the same and begins at the
  /// same place, close below `last`.
  bool is_header_above(double left, double last, double leading) const;
  /// Whether it stands at the top of the page with several others, and nothing close below them.
  bool is_part_of_header() const;
  /// Whether a text that looks the same begins there close below `last`: both would read as one.
  bool runs_into_next(double left, double last, double leading) const;
  /// Whether a line at `last` would take the blank line that parts the text from the next one.
  /// `ends_short`: it leaves white beside it, which will do for any but a heading.
  bool takes_white(double left, double right, double old, double last, double leading,
                   bool ends_short) const;
  /// Whether words of another text stand between the two.
  bool has_words(double left, double right, double base) const;
  /// Whether other words stand right behind a line that ends there.
  bool is_followed(double base, double right) const;
  /// Whether the lines above and below end exactly there, too, or several near it that begin
  /// elsewhere, or one at the edge that no text of the page passes.
  bool ends_column(double base, double left, double right) const;
  /// Whether the lines right above and below begin elsewhere, and end at one place between the two.
  bool passes_column(double base, double left, double old_right, double right) const;
  /// Whether several lines near it have the same middle, but other ends, as in a column.
  bool shares_middle(double base, double left, double right) const;
  /// Whether they begin there, or `enough` lines on one side do.
  bool begins_column(double base, double left, size_t enough = 0) const;
  /// Whether all that end where it does begin there, too, and nothing follows it.
  bool is_like_others() const;
  /// How far a label may grow at both ends, closer to others than words that flow.
  double free_beside(double base, double left, double right) const;
  /// Whether both ends of a line are equally far from what surrounds it, as in a circle.
  bool is_in_middle(double base, double left, double right) const;
  /// The same for a label between the upper and the lower edge of its box.
  bool is_in_middle_of_box() const;
  /// How far a text in front ends before `left`; far away: infinitely far.
  double gap_before(double base, double left, double farthest = 2.5) const;
  bool is_preceded(double base, double left) const;
  /// Whether the label of a row stands in front of it.
  bool is_labelled(double base, double left) const;
  /// Whether something stands by a letter of the old text, such as the limits of a sum or the root
  /// over a number, that would not go with it.
  bool holds(size_t glyph) const;
  /// Whether another text stands among the letters of a row, as a bracket between two of them.
  bool parts_formula(double left, double right, double base) const;
  /// Whether an arrow or another sign that was read as a text of its own lies over a letter.
  bool has_accent(size_t glyph) const;
  /// Whether the next text begins right where a row ended, as the rest of a formula does.
  bool touches_next(double right, double base) const;
  /// Whether it begins right where another text of the same line ended.
  bool touches_last(double left, double base) const;
  /// Whether an icon among the words, right behind one of them, would stand behind a hole if the
  /// text before it ended at `right`. The words behind it begin at `next`, or are another text.
  bool leaves_icon(double right, double next, double base) const;
  double left_of(size_t glyph) const;
  double right_of(size_t glyph) const;
  double base_of(size_t glyph) const;
  /// A root, a sum or a piece of a large bracket hangs from its place: no letters could stand
  /// there.
  bool is_large_sign(size_t glyph) const;
  /// As a wide arc does, in the place of which no word could stand.
  bool lies_over_letters(size_t glyph) const;
  /// Large brackets are built of pieces, one below the other.
  bool is_piece_of_bracket(size_t glyph) const;
  /// Whether a row would run into a bracket that is as high as several rows of the text, or move
  /// it.
  bool breaks_bracket(const Row& row) const;
  /// Whether a drawing traces the letter: it would stay when the text changes.
  bool is_traced(size_t glyph) const;
  /// Whether a drawn "°" or "…" behind the letter would stand apart from these rows.
  bool leaves_sign(size_t glyph, std::span<const Row> rows) const;
  /// Whether `text` there would lie over other letters, or over a drawing, that the old text did
  /// not touch.
  bool is_taken(double left, double right, double base, std::u32string_view text) const;
  /// Whether letters there would leave the table or the frame that the old text stands in.
  bool is_outside(double left, double right, double base) const;
  /// Whether other text follows on that line inside of the paragraph's own width.
  bool is_beside_text(double right, double base) const;
  /// Whether a letter stands on a line that other texts go on with: they would stay when it went to
  /// the next line.
  bool has_neighbours(size_t glyph) const;
  /// Whether its first line goes on with another text, or with a minus that was drawn as a line.
  bool goes_on() const;

 private:
  struct Box {
    pdf::Rect box;
    double distance;                  // that text keeps from it
    std::optional<double> base = {};  // of a text that runs in the same direction
    bool hangs = false;               // a root or another large sign, below its base
    bool reads_alone = false;         // words of their own
    bool is_root = false;             // or a sign that nobody knows
  };

  struct End {
    double distance;  // from the text's own row
    bool is_ragged;   // begins elsewhere
  };

  struct Drawn {
    pdf::Rect box;
    bool is_area;  // else a line
  };

  // What stands on the page: room.cpp
  class DrawingFinder;
  void add_texts();
  void find_drawn_letters(const pdf::Rect& own);
  void stay_in_table(const pdf::Rect& own);
  void stay_on_line(const pdf::Rect& own);
  void find_borders(const pdf::Rect& own);
  void find_column(double left);
  std::vector<pdf::Rect> large_letters(const Line& line) const;
  [[nodiscard]] bool is_watermark(const Line& line) const;
  [[nodiscard]] bool reads_alone(const Line& line) const;
  void add_text(const Line& line);
  void add_white_between_lines();

  // What stands around the text: room_surroundings.cpp
  class SurroundingsFinder;
  void find_frames();
  void find_surroundings(const pdf::Rect& own);
  bool underlines_text(const pdf::Rect& rule) const;
  void find_backgrounds();
  bool is_on_colour(double x, double y) const;
  void stay_on_block(const pdf::Rect& own);
  void find_ground();
  bool has_background(double at, double base) const;
  void find_fraction(const pdf::Rect& own);
  void stay_in_round(const pdf::Rect& own);
  void find_neighbours(const pdf::Rect& own);

  // Margins and columns: room_margins.cpp
  template <class Use>
  void for_each_beside(double base, Use use) const;
  bool reaches_in(double start, double end, double from) const;
  bool lies_across(const Box& box, double base, double at) const;
  double first_of_column(double base) const;
  std::pair<double, double> sides_around(double left) const;
  bool has_margin() const;
  bool has_page_behind(double base, double right) const;
  size_t rows_around(std::vector<End> ends) const;

  // Signs and drawn letters: room_signs.cpp
  void add_signs_between_letters();
  bool has_limits(size_t glyph) const;
  pdf::Rect core_of(const Line& line, size_t glyph) const;
  bool was_touched(const pdf::Rect& core, double slack = 0) const;
  bool was_crossed(const pdf::Rect& box) const;
  static double height_of(std::u32string_view text);
  bool has_letters() const;
  bool is_underscore(const pdf::Rect& rule) const;
  bool runs_under(const pdf::Rect& rule) const;

  const PageText& page_;
  const std::vector<Line>& lines_;
  const Paragraph& paragraph_;
  Matrix turn_;
  std::vector<Box> boxes_;
  std::vector<pdf::Rect> above_;  // below the last line: large letters that hang down, and a rule
  std::vector<Drawn> drawn_;      // also under the text
  pdf::Rect area_;
  double own_left_ = 0, own_right_ = 0;
  bool has_minus_ = false;                                    // that goes with the text
  double border_left_ = -INFINITY, border_right_ = INFINITY;  // of the column that it stands in
  double next_column_ = INFINITY;                             // begins there
  double size_;
  double edge_;  // of the page: how far text stays from it
  double text_left_ = INFINITY, text_right_ = -INFINITY;
  std::optional<double> column_right_;  // where many of the lines end that begin there
  bool is_justified_column_ = false;
  std::vector<pdf::Rect> traces_;         // what may trace its letters
  std::vector<pdf::Rect> drawn_letters_;  // that a font lacked, right beside others
  std::vector<pdf::Rect> drawn_signs_;    // so were "°" and "…"
  std::vector<pdf::Rect> frames_;         // backgrounds and sides of frames, of single words
  pdf::Rect inside_{-INFINITY, -INFINITY, INFINITY, INFINITY};  // of the frame around all of it
  std::vector<pdf::Rect> backgrounds_;                          // if all of it lies on some
  bool is_white_on_colour_ = false;
  std::vector<double> shared_bases_;  // of its lines with neighbours
};

}  // namespace pdf_editor::text_edit
