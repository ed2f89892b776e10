#pragma once

#include "pdf_engine/text_edit/new_letters.h"
#include "pdf_engine/text_edit/paragraphs.h"

// Words on lines, old ones that keep their letters and new ones, and how they make room for each
// other.

namespace pdf_editor::text_edit {

/// A letter of the page, or a new one.
struct Letter {
  size_t glyph = nothing;
  std::optional<NewLetter> fresh;
  size_t anchor = nothing;  ///< fresh: it is written in front of this letter of the page,
  bool behind = false;      ///< or right behind it
  double x = 0;             ///< from the left end of its word
  double lift = 0;          ///< above the base line
  double width = 0;
};

struct Word {
  std::vector<Letter> letters;
  double gap = 0;   ///< in front of it
  double left = 0;  ///< where it stands, once the row is set
  double width = 0;
  bool tab = false;     ///< the gap is a tab: it stays where it is, whatever comes before
  bool leader = false;  ///< dots that lead over to a page number: some may go
  bool is_new = false;
  std::u32string text;
};

struct Row {
  std::vector<Word> words;
  double left = 0, right = 0;  ///< what it took before
  double base = 0;
  size_t line = nothing;  ///< of the page; none: it is new
  bool ends_early = true;
  bool changed = false;
};

/// The words of a line as they stand.
Row read_row(const PageText& page, const Line& line);

/// Where text may go beside and below a paragraph.
class Room {
 public:
  Room(const PageText& page, const std::vector<Line>& lines, const Paragraph& paragraph);

  /// How far a row at this height may go to the right, or to the left, of where it is.
  double right_end(double base, double from, double wanted) const;
  double left_end(double base, double from, double wanted) const;
  /// Where texts on this page end, or would if its margins were equal.
  double usual_margin(double left) const;
  bool is_free(double left, double right, double bottom, double top) const;

 private:
  struct Box {
    pdf::Rect box;  // in the paragraph's frame
    Obstacle::Kind kind;
    bool is_text;
  };
  std::vector<Box> boxes_;
  pdf::Rect area_;
  double size_;
  double text_right_ = -INFINITY;
};

enum class LayoutError : uint8_t { NoRoom, OffPage };

/// Sets the row `changed` of a paragraph again, and those that its words push on. What fits stays
/// on its line.
///
/// Letters that fall away, hyphens of words that are whole again, are added to `dropped`.
Result<void, LayoutError> reflow(std::vector<Row>& rows, size_t changed, const Paragraph& paragraph,
                                 double size, const Room& room, std::vector<size_t>& dropped);

}  // namespace pdf_editor::text_edit
