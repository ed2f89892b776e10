/*
 * Stacks an icon, a title, a description and, if wanted, a button in the middle of an empty panel.
 * It holds no state; a click on the button goes straight to the owner's action with the window.
 */
#include "ui/empty_state.h"

#include "framework/elements.h"
#include "ui/palette.h"

namespace ui::components::empty {

using namespace framework;

Element EmptyState::render(Window&) const {
  const Palette& colors = palette();
  // The box and both texts take the full width, and the text is centred within it. The description
  // stops at 320, so that long ones wrap into short lines.
  auto box = column()
                 .id(id)
                 .width(full())
                 .align_items(Align::Center)
                 .gap(8)
                 .padding(28, 20)
                 .text_align(TextAlign::Center)
                 .child(row()
                            .size(44)
                            .no_shrink()
                            .margin_bottom(4)
                            .center()
                            .radius(12)
                            .background(colors.control_background)
                            .text_color(colors.text_secondary)
                            .child(svg(icon).size(20)))
                 .child(div()
                            .width(full())
                            .text(15, 20)
                            .font_weight(600)
                            .text_color(colors.text)
                            .child(title))
                 .child(div()
                            .width(full())
                            .max_width(320)
                            .text(13, 18)
                            .text_color(colors.text_secondary)
                            .child(description));
  // The label decides whether there is a button: an action without a label is not offered. The
  // handler holds its own copy of action, as the click comes after this render is over.
  if (!action_label.empty())
    box.child(div().margin_top(6).child(ui_component::button::Button{
        .id = id.child("action"),
        .label = action_label,
        .size = ui_component::button::Size::Small,
        .on_click = [action = action](const ClickEvent&, Window& window) { action(window); }}));
  return box;
}

}  // namespace ui::components::empty
