#pragma once

#include <bitset>

#include "pdf_engine/text_edit/room.h"
#include "pdf_engine/text_edit/rows.h"

namespace pdf_editor::text_edit {

/// Sets the words of a text into its rows, one way after another.
class Flow {
 public:
  using Rows = std::bitset<64>;  ///< those behind have no way of their own

  /// Ways to set rows.
  struct Way {
    double least_gap;
    double margin;               ///< how far a line by itself may grow
    bool pulls = true;           ///< words up into holes
    bool close = false;          ///< what follows may be nearer than the lines are to each other
    size_t still_row = nothing;  ///< from it on, none gives words to the one above
    Rows loose = {};             ///< rows whose last word goes on below, although it has room
    Rows tight = {};             ///< those that take a word more than others would
    Rows whole = {};             ///< those that divide no word at their ends
    bool still_front = false;    ///< words in front of new ones, even if the gaps behind differ
    size_t squeezed = nothing;   ///< a row with gaps a little narrower than any
  };
  Flow(std::vector<Row>& rows, const Setting& setting, const Room& room, Way way);

  std::vector<size_t> dropped;
  static bool has(const Rows& rows, size_t row);
  double unevenness() const;
  Result<void, LayoutError> run();

 private:
  void remember_bases();
  void find_widest_gaps();
  void find_gap_of_scripts();
  void find_usual_gaps();
  bool has_blank(const Word& word) const;
  void place(size_t i);
  bool has_touching_words(const Row& row) const;
  bool has_uneven_gaps(const Row& row) const;
  bool ends_like_last(size_t i) const;
  bool flows_in_column() const;
  bool has_room_below() const;
  bool covers_others() const;
  bool is_where_it_was(const Word& word, const Row& row) const;
  bool grows_into_words(const Row& row) const;
  bool leaves_others_behind() const;

  // Words that go on in other rows: flow_rows.cpp
  bool is_empty_line(size_t i) const;
  double width_of_carried() const;
  bool is_as_before(const Row& row) const;
  Result<void, LayoutError> set_edited(size_t i);
  bool divide_word(const Row& row, size_t first, size_t end, std::vector<Word>& words, size_t at,
                   double width, bool ends_text) const;
  bool ends_divided(long number) const;
  static void divide(std::vector<Word>& words, size_t at, size_t last, size_t place);
  bool may_go_on_below(const Row& row, size_t first, double width) const;
  bool takes_carried(const Row& row) const;
  void insert_row(size_t above, size_t first);
  void take_carried(Row& row);
  void adapt_gaps(std::vector<Word>& words, const std::vector<Word>& others, bool is_last) const;
  bool fills_like_others(const Row& row, size_t first, double width) const;
  double stretch_in(const Row& row, size_t first) const;
  void pull_up(size_t i, size_t first, double width);
  void join_word(Word& first, Row& row);
  void drop_leader(Row& row, size_t next);
  void shorten_leader(Row& row, size_t next);
  bool is_beside_something(const Row& row, double end) const;
  bool is_cut_short(double end) const;

  // Gaps, and where rows end: flow_gaps.cpp
  bool has_tabs(size_t i) const;
  bool has_cells(size_t i) const;
  double usual_gap(const Row& row, const Word& word, const Word& neighbour,
                   const Word* before = nullptr) const;
  std::vector<Part> edited_parts(size_t number) const;
  static std::optional<double> edge_of(const Row& row, const Part& part);
  double start_of(const Row& row, const Part& part) const;
  bool keeps_margin() const;
  double end_of(const Row& row, const Part& part, double left) const;
  double push_next_column(Row& row, const Part& part, double left) const;
  bool are_one(const Word& word, const Word& next) const;

  /// Of a gap, unless all are as wide.
  static constexpr double widest_stretch = 0.6;
  static bool is_square(const Word& word);
  double stretch_of(const Word& word) const;
  double least_gap(const Word& word) const;
  bool keeps_pitch() const;
  double tightest_gap(double loose) const;
  double squeezed_gap() const;
  size_t count_fitting(const Row& row, const Part& part, double width, bool is_tight) const;
  void close_gaps(Row& row, const Part& part) const;

  /// Of a part, or of its end.
  struct Widths {
    double words = 0, gaps = 0;  ///< `gaps`: what of them can grow and shrink
    double factor_for(double full) const { return gaps > 0 ? (full - words) / gaps : 1; }
  };
  /// The words from `first` on begin at `x`, and their gaps grow by `factor`.
  struct Spread {
    size_t first;
    double x, factor;
  };
  Widths widths_of(const Row& row, const Part& part) const;
  double full_right(const Row& row) const;
  double widest_gaps(const Row& row, const Part& part) const;
  double factor_of_gaps(const Row& row, const Part& part, double full, bool fills) const;
  std::optional<Spread> behind_old_words(const Row& row, const Part& part, double left,
                                         double full) const;
  double spread_words(Row& row, const Part& part, const Spread& spread, bool fills) const;
  void set_words(Row& row, const Part& part, double left, double end) const;
  bool was_full_at_end(const Row& row) const;
  bool has_usual_gaps(const Row& row) const;
  static bool goes_on(const Row& row);
  bool ends_at(const Word& word, double right) const;
  void align(Row& row, double end) const;
  bool keeps_rest(Row& row, const Part& part, double room) const;

  std::vector<Row>& rows_;
  const Setting& setting_;
  const Room& room_;
  Way way_;
  std::vector<double> old_bases_;
  double widest_hole_ = 0;      // at the end of a full line
  double widest_gap_ = 0;       // between the words of one
  double stretched_ = 0;        // most of those in one are as wide
  double tightest_ = INFINITY;  // usual gap of one
  double blank_;                // between words that nothing stretched
  double gap_of_scripts_ = 0;   // between "前に" and "preseed"
  bool has_doubt_ = false;      // whether words are written as they should be
  std::vector<Word> carried_;
};

}  // namespace pdf_editor::text_edit
