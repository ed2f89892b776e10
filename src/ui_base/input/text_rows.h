#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "framework/text_system.h"
#include "ui_base/input/text.h"

namespace ui_base::input {

/// A place for the caret. Where a line wraps, the same offset is the end of one row and the start
/// of the next.
struct CaretPlace {
  size_t offset = 0;
  bool at_row_end = false;
  size_t past_end = 0;  ///< so many columns behind the end of the line
  bool operator==(const CaretPlace&) const = default;
};

/// How a text stands on the screen: row by row, wrapped to a width. Points count from the top left
/// corner of the text.
class TextRows {
 public:
  struct Look {
    framework::TextRun run;  ///< its length does not count
    float size = 13, line_height = 18;
    bool wraps = false;
    float width = 0;  ///< to wrap and to align in
    framework::TextAlign align = framework::TextAlign::Start;
    bool keeps_side = false;
    float tab_width = 0;  ///< 0: eight spaces
    bool hangs = false;   ///< what wraps stands below the line's first letter
    bool operator==(const Look&) const = default;
  };
  struct Row {
    size_t start = 0, end = 0;
    framework::ShapedLine line;
    float x = 0;
    bool wraps = false;      ///< its line goes on in the next row
    size_t line_number = 0;  ///< of the line that it belongs to
    bool is_gap = false;     ///< no text: see `Gap`

    /// Before the space at which it wraps: what is typed there must not join the next row's word.
    CaretPlace caret_at_end() const;
  };

  /// How parts of a line differ from the rest; offsets count from its start.
  using Styler = std::function<std::vector<framework::Highlight>(TextRange line)>;
  void set_styler(Styler styler) { styler_ = std::move(styler); }

  /// A part of the text that gives room to an element of this width.
  struct Inline {
    TextRange range;
    float width = 0;
    bool operator==(const Inline&) const = default;
  };
  /// Sorted. They count from the next update.
  void set_inline_elements(std::vector<Inline> elements);

  /// Lines from `start` to before `end`.
  struct LineRange {
    size_t start = 0, end = 0;
    bool operator==(const LineRange&) const = default;
  };
  /// Empty rows before or after a line.
  struct Gap {
    size_t line = 0, rows = 0;
    bool is_above = false;
    std::optional<framework::Hsla> color = {};
    bool operator==(const Gap&) const = default;
  };
  /// What stands on the screen besides all lines, one after the other. `hidden` is sorted, and its
  /// ranges do not touch. It counts from the next update.
  void arrange(std::vector<LineRange> hidden, std::vector<Gap> gaps);
  bool is_hidden(size_t line) const;
  std::span<const Gap> gaps() const { return gaps_; }

  /// A row that somebody else broke, and where its letters stand.
  struct BrokenRow {
    size_t start = 0, end = 0;
    bool wraps = false;
    float x = 0;  ///< of its first letter, from the text's left edge
    struct Letter {
      size_t offset;  ///< in the row
      float x;        ///< from the first letter
      bool operator==(const Letter&) const = default;
    };
    std::vector<Letter> letters = {};
  };
  /// In place of wrapping: for a text that belongs to a printed page. The rows must cover it.
  using Breaker = std::function<std::vector<BrokenRow>(std::string_view text)>;
  void set_breaker(Breaker breaker);
  bool has_breaker() const { return breaker_ != nullptr; }

  /// Equal versions stand for equal texts, and for equal answers of the styler.
  struct Version {
    uint64_t text = 0, styles = 0;
    bool operator==(const Version&) const = default;
  };
  /// Only lines that changed are laid out anew.
  void update(const Text& text, Version version, const Look& look);
  /// Saves comparing all lines: the next version of the text differs from `text` in this range
  /// only.
  void expect_edit(const Text& text, TextRange range);

  bool is_empty() const { return rows_.empty(); }  ///< nothing was laid out yet
  std::span<const Row> rows() const { return rows_; }
  framework::Size size() const;
  float line_height() const { return look_.line_height; }

  size_t row_of(CaretPlace place) const;
  /// The top of the caret.
  framework::Point position(CaretPlace place) const;
  /// The nearest place. Above the text it is on the first row, below it on the last.
  CaretPlace place_at(framework::Point point) const;
  CaretPlace place_in_row(size_t row, float x) const;
  /// How many columns, each as wide as a space, lie between the end of a line and a place beyond.
  size_t columns_past_end(size_t row, float x) const;
  /// The nearest one, of text or not.
  size_t row_at(float y) const;
  /// What is drawn there; none beside the text.
  std::optional<size_t> character_at(framework::Point point) const;
  /// The row that is `by` rows of text further down, or the last on the way.
  size_t row_beyond(size_t row, int by) const;
  /// What a range covers, row by row; text that runs both ways gives several boxes. Line breaks in
  /// it show as a space.
  std::vector<framework::Bounds> boxes(TextRange range) const;

 private:
  struct Line {
    SharedString text;
    std::vector<framework::TextRun> runs;  ///< none: all as the look says
    std::vector<Inline> elements;          ///< from the start of the line
    std::vector<framework::TextLayout::Row> rows;
    float indent = 0;  ///< of its alignment: 0 at the left, 1 at the right
    float hang = 0;    ///< by so much the rows after the first stand further in
  };
  Line make_line(const Text& text, TextRange range) const;
  void break_rows(Line& line) const;
  std::vector<Inline> elements_in(TextRange line) const;
  std::vector<framework::TextRun> runs_of(TextRange line) const;
  void add_gaps(std::vector<Row>& rows, const Text& text, size_t line, bool above) const;
  /// Of the lines from `first` to before `end`.
  std::vector<Row> rows_of(const Text& text, size_t first, size_t end) const;
  framework::ShapedLine spread(SharedString text,
                               const std::vector<BrokenRow::Letter>& letters) const;
  void take_rows(std::string_view text, std::vector<BrokenRow> rows);

  std::vector<Line> lines_;
  std::vector<Row> rows_;
  float width_ = 0;  ///< of the widest row
  Look look_;
  std::optional<Version> version_;
  /// So many lines at the start and at the end of the text are the same after these edits.
  struct Expected {
    uint64_t edits = 0;
    size_t head = SIZE_MAX, tail = SIZE_MAX;
  };
  Expected expected_;
  bool is_rearranged_ = false;
  Breaker breaker_;
  Styler styler_;
  std::vector<Inline> elements_;
  std::vector<LineRange> hidden_;
  std::vector<Gap> gaps_;
  std::vector<BrokenRow> broken_;  // what `rows_` were made of
  float space_ = 0;
};

}  // namespace ui_base::input
