#include "pdf_editor/marks/new_shape.h"

#include <algorithm>
#include <cmath>

#include "foundation/utf8.h"

namespace pdf_editor::marks {

using namespace content::marks;
using framework::Size;

namespace {

constexpr float text_height = 18, half_text_line = 8.4f;

Rect around(Point middle, float width, float height) {
  return {middle.x - width / 2, middle.y - height / 2, width, height};
}

Rect picture_box(const Pull& pull, float ratio, float usual_width) {
  ratio = std::max(ratio, 0.01f);
  const float dx = std::abs(pull.to.x - pull.from.x), dy = std::abs(pull.to.y - pull.from.y);
  if (std::max(dx, dy) < 12) {
    const float width =
        std::min({0.6f * pull.page.height * ratio, 0.6f * pull.page.width, usual_width});
    return kept_on_page(around(pull.from, width, width / ratio), pull.page);
  }
  const float width = std::max(dx, 12.f), height = width / ratio;
  const bool upwards = pull.from.y > pull.to.y;
  return kept_on_page({std::min(pull.from.x, pull.to.x),
                       upwards ? pull.from.y - height : pull.from.y, width, height},
                      pull.page);
}

}  // namespace

Rect box_of(const Pull& pull) {
  return engine::box_between(pull.from, pull.to);
}

Rect new_text_box(const Pull& pull) {
  const Rect drawn = box_of(pull);
  if (drawn.width >= 20)
    return kept_on_page({drawn.x, drawn.y, drawn.width, text_height}, pull.page);
  const float room = std::clamp(pull.page.width - pull.from.x, 40.f, 220.f);
  return kept_on_page({pull.from.x, pull.from.y - half_text_line, room, text_height}, pull.page);
}

Point new_note_place(Point at, Size page) {
  constexpr float inside = 10;
  return {std::max(std::min(at.x, page.width - inside), inside),
          std::max(std::min(at.y, page.height - inside), inside)};
}

std::optional<Shape> new_shape(MarkTool tool, const ToolOption& option, const MarkStyle& style,
                               const Pull& pull) {
  const Rect box = box_of(pull);
  switch (tool) {
    case MarkTool::Rectangle:
    case MarkTool::Ellipse:
      if (box.width < 3 || box.height < 3) return std::nullopt;
      if (tool == MarkTool::Rectangle) return Rectangle{box, style.line_width()};
      return Ellipse{box, style.line_width()};
    case MarkTool::Line:
    case MarkTool::Arrow:
      if (box.width + box.height < 4) return std::nullopt;
      return Line{pull.from, pull.to, style.line_width(), tool == MarkTool::Arrow};
    case MarkTool::Stamp: {
      if (option.stamp_text.empty()) return std::nullopt;
      const float width =
          std::clamp(13 * static_cast<float>(foundation::count_characters(option.stamp_text)) + 30,
                     90.f, 320.f);
      return Stamp{option.stamp_text, kept_on_page(around(pull.from, width, 40), pull.page)};
    }
    case MarkTool::Check: {
      const float drawn = std::max(box.width, box.height);
      if (drawn >= 4) {
        const float side = std::min(drawn, 72.f);
        return Check{kept_on_page({box.x, box.y, side, side}, pull.page), option.check};
      }
      return Check{kept_on_page(around(pull.from, style.check_size, style.check_size), pull.page),
                   option.check};
    }
    case MarkTool::Picture:
      if (!option.picture) return std::nullopt;
      return Picture{option.picture, picture_box(pull, option.picture->ratio(), 220)};
    case MarkTool::Signature: {
      if (!option.signature) return std::nullopt;
      const float ratio = option.signature->width() / std::max(option.signature->height(), 0.001f);
      return Signature{option.signature->look, picture_box(pull, ratio, 150)};
    }
    default:
      return std::nullopt;
  }
}

Rect resized(const Rect& box, size_t corner, Point to, MarkKind kind) {
  constexpr float least = 8;
  const bool is_left = corner == 0 || corner == 3, is_top = corner < 2;
  float left = box.x, top = box.y, right = box.x + box.width, bottom = box.y + box.height;
  if (is_left)
    left = std::min(to.x, right - least);
  else
    right = std::max(to.x, left + least);
  // A text box is as high as its text needs.
  if (kind == MarkKind::TextBox) return {left, top, right - left, box.height};
  if (is_top)
    top = std::min(to.y, bottom - least);
  else
    bottom = std::max(to.y, top + least);
  if (kind >= MarkKind::Stamp && kind <= MarkKind::Check) {
    const float ratio = box.width / std::max(box.height, 0.01f);
    const float width = std::max({right - left, (bottom - top) * ratio, least, least * ratio});
    const float height = width / ratio;
    if (is_left)
      left = right - width;
    else
      right = left + width;
    if (is_top)
      top = bottom - height;
    else
      bottom = top + height;
  }
  return {left, top, right - left, bottom - top};
}

}  // namespace pdf_editor::marks
