/*
 * Joins a round swatch, a popover and a ColorPicker into one control. The picker outlives a render
 * and its is_open() alone decides whether the popover is open, so Apply, Cancel and the popover's
 * own requests all take effect through it. A chosen colour comes back through on_change.
 */
#include "ui/color/custom_color.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/control.h"
#include "ui_component/popover.h"

namespace ui::color {

using namespace framework;
using ui_component::popover::Popover;

Element Trigger::render(Window&) const {
  const Palette& colors = palette();
  // Without a colour, a gradient of several hues stands for any colour.
  Fill any = Fill::linear(135, {hsla(0.12f, 0.95f, 0.55f, 1), 0}, {hsla(0.75f, 0.8f, 0.55f, 1), 1});
  SharedString name = color ? SharedString(format_rgb_hex(*color)) : tr("color.custom");
  auto swatch = row()
                    .id(id)
                    .size(22)
                    .center()
                    .pill()
                    .border(2)
                    .border_color(selected ? colors.text : transparent())
                    .child(div()
                               .size(14)
                               .pill()
                               .border(1)
                               .border_color(colors.text_muted.with_alpha(0.35f))
                               .background(color ? Fill(color->fill()) : any));
  if (!selected) swatch.tooltip(Tip{name});
  if (!enabled) return swatch.opacity(0.35f);
  return swatch.cursor(Cursor::PointingHand);
}

Element CustomColor::render(Window& window) const {
  Trigger swatch{.id = id, .color = color, .selected = selected, .enabled = enabled};
  // A disabled control is the bare swatch, with no popover and no click handler.
  if (!enabled) return swatch;
  const std::optional<Rgb> start = first ? first : color;
  // CustomColor is rebuilt for each render, so the picker is kept in the window under a key made
  // from id. That id has to stay the same, or a drag or typed text would be lost.
  auto picker = window.keyed_entity<ColorPicker>(id.child("picker"));
  picker.update([&](ColorPicker& it) {
    // Set at each render, so the picker calls the latest handler.
    it.set_on_apply(on_change);
    // An open_request that stays true must not open it again while it is open, as that would put
    // the colour back to start at each render. After closing, though, it opens it once more.
    if (open_request && !it.is_open()) it.open(start);
  });
  auto trigger = [swatch](const Popover::Trigger& it) {
    return row()
        .id("trigger")
        .pill()
        .focusable()
        .focused(style().shadow(ui_component::focus_ring()))
        .role(Role::Button)
        .label(tr("color.custom"))
        .expanded(it.is_open)
        .on_click(it.on_click)
        .child(swatch);
  };
  return Popover{.id = id.child("popover"),
                 .trigger = trigger,
                 .content = [picker](auto&, Window&) { return Element(picker); },
                 .label = tr("color.custom"),
                 .open = picker->is_open(),
                 .on_open_change =
                     [picker, start](bool open, Window&) {
                       // The popover only asks; the picker's state changes here and comes back as
                       // .open at the next render.
                       picker.update([&](ColorPicker& it) { open ? it.open(start) : it.close(); });
                     }};
}

}  // namespace ui::color
