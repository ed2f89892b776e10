#include "ui/field.h"

#include "framework/elements.h"
#include "ui/palette.h"

namespace ui {

using namespace framework;

Element ErrorLine::render(Window&) const {
  return row()
      .id("error")
      .gap(6)
      .align_items(Align::Start)
      .text(12, 16)
      .text_color(palette().danger)
      .role(Role::Alert)
      .label(text)
      .child(svg("icons/circle-alert.svg").size(14).margin_y(1).no_shrink())
      .child(div().min_width(0).child(text));
}

Element Field::render(Window&) const {
  auto field = column().gap(6).child(label).child(control);
  if (!error.empty()) return field.child(ErrorLine{error});
  if (hint.empty()) return field;
  return field.child(div().text(12, 16).text_color(palette().text_muted).child(hint));
}

}  // namespace ui
