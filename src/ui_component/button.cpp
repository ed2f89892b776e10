/*
 * Turns a button's settings into an element for the current frame. The variant picks colours from
 * the global theme, the size picks a row of measures, and `control` supplies focus and the
 * blocking of presses when disabled. Icon, label and suffix are then added in that order, and the
 * reactions to the pointer come last, for enabled buttons only.
 */
#include "ui_component/button.h"

#include "framework/elements.h"
#include "ui_component/theme/theme.h"

namespace ui_component::button {

using namespace framework;

namespace {

// A variant that names no `line` gets a transparent one, so its border still takes up its pixel
// and all variants measure the same.
struct Look {
  Fill background, hover, pressed;
  Hsla text;
  Hsla line = transparent();
};

Look look_of(Variant variant) {
  const auto& theme = theme::Theme::global();
  const auto& colors = theme.colors;
  switch (variant) {
    case Variant::Primary:
      return {colors.primary_background, colors.primary_hover_background,
              colors.primary_active_background, colors.primary_foreground};
    case Variant::Danger:
      return {colors.button_danger_background, colors.button_danger_hover_background,
              colors.button_danger_active_background, colors.button_danger_foreground};
    case Variant::Ghost:
      return {transparent(), theme.hover(), theme.pressed(), colors.foreground};
    // Leaves the switch because its colours build on `raised`, which differs between dark and
    // light themes.
    case Variant::Secondary:
      break;
  }
  Hsla raised = theme.is_dark() ? rgb(0x3a3a3f) : white();
  return {raised, blend(raised, theme.hover()), blend(raised, theme.pressed()), colors.foreground,
          theme.is_dark() ? white(0.12f) : black(0.17f)};
}

struct Measures {
  float height, padding, text, line, weight;
};
// Indexed by the value of `Size`, so the rows must keep the order Small, Medium, Large.
constexpr Measures kMeasures[] = {
    {28, 10, 12, 16, 400}, {32, 12, 13, 18, 500}, {40, 16, 13, 18, 500}};
constexpr float kDisabled = 0.4f;

}  // namespace

Element Button::render(Window&) const {
  Look look = look_of(variant);
  const Measures& measures = kMeasures[static_cast<size_t>(size)];
  if (disabled) {
    look.background = faded(look.background, kDisabled);
    look.line = look.line.faded(kDisabled);
    look.text = dimmed(look.text, kDisabled);
  }

  auto box = control(row().id(id), focus, disabled)
                 .no_shrink()
                 .height(measures.height)
                 .padding_x(measures.padding - 1)
                 .border(1)
                 .border_color(look.line)
                 .center()
                 .gap(6)
                 .radius(6)
                 .background(look.background)
                 .text_color(look.text)
                 .text(measures.text, measures.line)
                 .focused(style().shadow(focus_ring()))
                 .role(Role::Button)
                 .label(name.empty() ? label : name);
  if (!icon.empty()) box.child(svg(icon).size(16).no_shrink());
  if (!label.empty()) {
    auto text = div().font_weight(500).no_wrap().child(label);
    // Without a minimum of 0 the text would keep its full width and never be cut.
    if (full_width) text.min_width(0).truncate();
    box.child(text);
  }
  if (suffix) box.child(suffix);
  if (full_width) box.width(full());
  if (focus) box.tab_stop(focus.is_tab_stop());
  if (tooltip) box.tooltip(tooltip);
  // Returns before hover, cursor and `on_click` are attached, so a disabled button cannot run its
  // handler.
  if (disabled) return box;
  return box.hover(style().background(look.hover))
      .pressed(style().background(look.pressed))
      .cursor(Cursor::PointingHand)
      .on_click(on_click);
}

}  // namespace ui_component::button
