#include "pdf_engine/text_edit/path_shapes.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>

#include "foundation/utf8.h"
#include "pdf_engine/text_edit/look.h"
#include "pdf_engine/text_edit/page_reader.h"
#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::text_edit {

std::u32string parts_of(const std::u32string& text) {
  UErrorCode error = U_ZERO_ERROR;
  const icu::Normalizer2* normalizer = icu::Normalizer2::getNFKDInstance(error);
  if (U_FAILURE(error)) return text;
  std::string parts;
  normalizer->normalize(icu::UnicodeString::fromUTF8(foundation::to_utf8(text)), error)
      .toUTF8String(parts);
  return foundation::to_utf32(parts);
}

bool is_box(const content::walk::Path& path) {
  constexpr double near = 0.01;
  const pdf::Rect box = path.box();
  const auto is_edge = [&](double value, double low, double high) {
    return std::min(std::abs(value - low), std::abs(value - high)) < near;
  };
  return std::ranges::all_of(path.parts, [&](const content::walk::PathPart& part) {
    return part.operation != 'c' &&
           (part.operation == 'h' || (is_edge(part.points[0].x, box.left, box.right) &&
                                      is_edge(part.points[0].y, box.bottom, box.top)));
  });
}

bool is_rounded_box(const content::walk::Path& path) {
  constexpr double near = 0.01, most = 0.6;
  constexpr size_t most_parts = 30;
  if (path.parts.size() > most_parts) return false;
  const pdf::Rect box = path.box();
  double left = 0, right = 0, bottom = 0, top = 0;
  Place last, start;
  for (const content::walk::PathPart& part : path.parts) {
    const Place to = part.operation == 'h' ? start : part.points[part.operation == 'c' ? 2 : 0];
    const auto lies_on = [&](double Place::*at, double edge) {
      return std::abs(last.*at - edge) < near && std::abs(to.*at - edge) < near;
    };
    const double length = part.operation == 'l' || part.operation == 'h' ? (to - last).length() : 0;
    if (lies_on(&Place::x, box.left)) left += length;
    if (lies_on(&Place::x, box.right)) right += length;
    if (lies_on(&Place::y, box.bottom)) bottom += length;
    if (lies_on(&Place::y, box.top)) top += length;
    if (part.operation == 'm') start = to;
    last = to;
  }
  return std::min(left, right) > most * box.height() && std::min(bottom, top) > most * box.width();
}

bool is_inside(Place at, const std::vector<Place>& outline) {
  bool inside = outline.empty();
  for (size_t i = 0, k = outline.size() - 1; i < outline.size(); k = i++) {
    const Place a = outline[i], b = outline[k];
    if ((a.y > at.y) != (b.y > at.y) && at.x < a.x + (b.x - a.x) * (at.y - a.y) / (b.y - a.y))
      inside = !inside;
  }
  return inside;
}

}  // namespace pdf_editor::text_edit
