#include "pdf_engine/content/appearance_matrix.h"

#include <algorithm>

namespace pdf_editor::content {

std::optional<Matrix> appearance_matrix(const pdf::Reader& reader, const pdf::Dictionary& form,
                                        const pdf::Dictionary& annotation) {
  auto rect = pdf::read_box(reader, reader.resolve(annotation, "Rect"));
  auto box = pdf::read_box(reader, reader.resolve(form, "BBox"));
  if (!rect || !box) return std::nullopt;
  const pdf::Rect from = bounds(form_matrix(reader, form),
                                {std::min((*box)[0], (*box)[2]), std::min((*box)[1], (*box)[3]),
                                 std::max((*box)[0], (*box)[2]), std::max((*box)[1], (*box)[3])});
  const double left = std::min((*rect)[0], (*rect)[2]), bottom = std::min((*rect)[1], (*rect)[3]);
  const double width = std::abs((*rect)[2] - (*rect)[0]);
  const double height = std::abs((*rect)[3] - (*rect)[1]);
  if (!(from.width() > 0 && from.height() > 0)) return std::nullopt;
  const double x = width / from.width(), y = height / from.height();
  return Matrix{x, 0, 0, y, left - x * from.left, bottom - y * from.bottom};
}

}  // namespace pdf_editor::content
