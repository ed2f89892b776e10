/*
 * Builds the round colour spots, plain or as one choice of several. color_choice() adds a role,
 * name, tooltip and focus to swatch(), but no click handler, which the caller attaches to the
 * returned container.
 */
#include "ui/color/swatch.h"

#include "framework/elements.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/control.h"

namespace ui::color {

using namespace framework;

BoxShadow color_edge() {
  // A light line on dark themes and a dark one on light themes, so a colour close to the
  // background still shows its outline.
  return {.spread = 1, .color = palette().is_dark ? white(0.28f) : black(0.2f)};
}

Container swatch(Rgb color, bool is_chosen) {
  const Palette& colors = palette();
  // The border is there even when transparent, so choosing a spot does not shift its contents.
  return row()
      .no_shrink()
      .size(22)
      .center()
      .pill()
      .border(2)
      .border_color(is_chosen ? colors.primary : transparent())
      .child(div().size(14).pill().background(color.fill()).shadow({color_edge()}));
}

Container color_choice(ElementId id, Rgb color, SharedString name, bool is_chosen) {
  return swatch(color, is_chosen)
      .id(std::move(id))
      .role(Role::RadioButton)
      .label(name)
      .toggled(is_chosen ? Toggled::On : Toggled::Off)
      .tooltip(Tip{name})
      .focusable()
      .focused(style().shadow(ui_component::focus_ring()))
      .cursor(Cursor::PointingHand);
}

}  // namespace ui::color
