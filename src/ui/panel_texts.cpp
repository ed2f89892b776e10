#include "ui/panel_texts.h"

#include "ui/field.h"
#include "ui/palette.h"

namespace ui::panel {

using namespace framework;

Container title(SharedString text, Element button) {
  auto line = row()
                  .padding_x(8)
                  .text(12, 16)
                  .font_weight(500)
                  .text_color(palette().text_muted)
                  .child(div().flex().min_width(0).role(Role::Heading).label(text).child(text));
  if (button) line.min_height(20).child(std::move(button));
  return line;
}

Container heading(SharedString text) {
  return row().height(28).gap(8).child(
      div().flex().text(14, 20).font_weight(600).role(Role::Heading).child(std::move(text)));
}

Container note(SharedString text) {
  return div().padding_x(8).text(12, 16).text_color(palette().text_muted).child(std::move(text));
}

Container problem(SharedString text) {
  return div().padding_x(8).child(ErrorLine{std::move(text)});
}

Container warning(SharedString text) {
  const Palette& colors = palette();
  return row()
      .margin_x(8)
      .padding(8, 10)
      .gap(8)
      .radius(8)
      .align_items(Align::Start)
      .background(colors.warning_tint)
      .text(12, 16)
      .role(Role::Alert)
      .child(svg("icons/triangle-alert.svg").size(14).margin_top(1).text_color(colors.warning))
      .child(div().flex().min_width(0).child(std::move(text)));
}

}  // namespace ui::panel
