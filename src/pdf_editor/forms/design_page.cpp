#include <algorithm>
#include <cmath>

#include "framework/elements.h"
#include "pdf_editor/forms/design_tool.h"
#include "pdf_editor/forms/page_colors.h"
#include "pdf_engine/engine/boxes.h"

// Fields and links over the page while a form is designed.

namespace pdf_editor::forms::design {

using namespace framework;
using engine::Rect;
using viewer::PagePlace;

namespace {

constexpr float text_height = 14;

Element name_inside(const std::string& name, Hsla color) {
  return row().fill().padding_x(6).child(
      div().min_width(0).truncate().text(11, text_height).text_color(color).child(name));
}

/// Boxes without room for their name show it while the pointer is over them.
Element name_above(const std::string& name, Hsla color) {
  return div()
      .absolute()
      .left(-1)
      .top(-text_height - 5)
      .padding(1, 5)
      .radius(3)
      .no_wrap()
      .background(color)
      .text(11, text_height)
      .text_color(white())
      .child(name);
}

Element corner_handle(Corner corner, Hsla color) {
  constexpr float size = 8, outside = -5;
  auto square = div().absolute().size(size).background(color).border(1).border_color(white());
  const bool is_left = corner == Corner::TopLeft || corner == Corner::BottomLeft;
  const bool is_high = corner == Corner::TopLeft || corner == Corner::TopRight;
  is_left ? square.left(outside) : square.right(outside);
  is_high ? square.top(outside) : square.bottom(outside);
  return square;
}

}  // namespace

Element DesignTool::show(const Item& item, const PagePlace& place) const {
  const bool is_selected = selected_ == item.id, is_hovered = hovered_ == item.id;
  const Hsla color = is_selected ? page_colors::active
                     : item.link ? page_colors::link
                                 : page_colors::field;
  const Rect box = shown_box(item);
  const std::string name =
      item.field ? item.field->name.substr(item.field->name.rfind('.') + 1) : std::string();
  auto area = place.area(box)
                  .id(fmt::format("design-{}-{}", item.id.number, item.id.generation))
                  .ignore_pointer()
                  .role(Role::Group)
                  .label(name)
                  .selected(is_selected)
                  .background(color.with_alpha(is_hovered ? 0.16f : 0.07f))
                  .border(is_selected ? 2 : 1)
                  .border_dashed(item.link != nullptr)
                  .border_color(color);
  const bool is_empty = item.field && item.field->value.empty() && !item.field->is_signed;
  const bool has_room =
      is_empty && box.height * place.zoom >= text_height + 2 && box.width * place.zoom >= 40;
  if (!name.empty() && has_room) area.child(name_inside(name, color));
  if (!name.empty() && !has_room && is_hovered) area.child(name_above(name, color));
  using enum Corner;
  if (is_selected && pen_ == Pen::Select)
    for (Corner corner : {TopLeft, TopRight, BottomLeft, BottomRight})
      area.child(corner_handle(corner, color));
  return area;
}

Element DesignTool::over_page(const PagePlace& place, Window&) {
  auto page = div().fill();
  for (const Item& item : items_on(place.page)) page.child(show(item, place));
  if (stroke_ && stroke_->kind == Stroke::Kind::Draw && stroke_->page == place.page) {
    page.child(place.area(engine::box_between(stroke_->from, stroke_->to))
                   .ignore_pointer()
                   .background(page_colors::field.with_alpha(0.12f))
                   .border(1)
                   .border_color(page_colors::field));
  }
  return page;
}

}  // namespace pdf_editor::forms::design
