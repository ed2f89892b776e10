#pragma once

#include "pdf_engine/text_edit/paragraphs.h"

namespace pdf_editor::text_edit {

/// Where text may go beside and below a paragraph. Places are those of the frame of its lines.
class Room {
 public:
  Room(const PageText& page, const std::vector<Line>& lines, const Paragraph& paragraph);

  /// How far a line at this height may reach to the right of `from`, up to `wanted`.
  double right_end(double base, double from, double wanted) const;
  double left_end(double base, double from, double wanted) const;
  /// Where texts on this page end, or would if its margins were equal.
  double usual_margin(double left) const;
  /// The same for lines in the middle, which tell nothing about the page's margins.
  double margin_of_titles() const;
  bool is_free(double left, double right, double bottom, double top) const;

 private:
  struct Box {
    pdf::Rect box;
    double distance;                  // that text keeps from it
    std::optional<double> base = {};  // of a text
  };
  bool lies_across(const Box& box, double base, double at) const;
  bool reaches_in(double start, double end, double from) const;
  template <class Use>
  void for_each_beside(double base, Use use) const;

  std::vector<Box> boxes_;
  pdf::Rect area_;
  double size_;
  double text_right_ = -INFINITY;
};

}  // namespace pdf_editor::text_edit
