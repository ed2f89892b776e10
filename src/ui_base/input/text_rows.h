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
    bool operator==(const Look&) const = default;
  };
  struct Row {
    size_t start = 0, end = 0;
    framework::ShapedLine line;
    float x = 0;
    bool wraps = false;  ///< its line goes on in the next row
  };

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

  /// Only lines that changed are laid out anew. Equal versions stand for equal texts.
  void update(const Text& text, uint64_t version, const Look& look);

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
  /// What a range covers, row by row; text that runs both ways gives several boxes. Line breaks in
  /// it show as a space.
  std::vector<framework::Bounds> boxes(TextRange range) const;

 private:
  struct Line {
    SharedString text;
    framework::TextLayoutPtr layout;
    float indent = 0;  ///< of its alignment: 0 at the left, 1 at the right
  };
  Line make_line(std::string_view text) const;
  framework::ShapedLine spread(SharedString text,
                               const std::vector<BrokenRow::Letter>& letters) const;
  void take_rows(std::string_view text, std::vector<BrokenRow> rows);

  std::vector<Line> lines_;
  std::vector<Row> rows_;
  Look look_;
  std::optional<uint64_t> version_;
  Breaker breaker_;
  std::vector<BrokenRow> broken_;  // what `rows_` were made of
  float space_ = 0;
};

}  // namespace ui_base::input
