#include "ui_component/button.h"

#include "framework/elements.h"
#include "ui_component/theme/theme.h"

namespace ui_component::button {

using namespace framework;

namespace {

struct Look {
  Fill background, hover, pressed;
  Hsla text;
  std::vector<BoxShadow> line;
};

Look look_of(Variant variant) {
  const auto& theme = theme::Theme::global();
  const auto& colors = theme.colors;
  bool dark = theme.is_dark();
  switch (variant) {
    case Variant::Primary:
      return {colors.primary_background, colors.primary_hover_background,
              colors.primary_active_background, colors.primary_foreground};
    case Variant::Danger:
      return {colors.button_danger_background, colors.button_danger_hover_background,
              colors.button_danger_active_background, colors.button_danger_foreground};
    case Variant::Ghost:
      return {transparent(), theme.hover(), theme.pressed(), colors.foreground};
    case Variant::Secondary:
      break;
  }
  Hsla raised = dark ? rgb(0x3a3a3f) : white();
  BoxShadow line{.spread = 1, .color = dark ? white(0.12f) : black(0.17f)};
  return {raised,
          blend(raised, theme.hover()),
          blend(raised, theme.pressed()),
          colors.foreground,
          {line}};
}

struct Measures {
  float height, padding, text, line, weight;
};
constexpr Measures kMeasures[] = {
    {28, 10, 12, 16, 400}, {32, 12, 13, 18, 500}, {40, 16, 13, 18, 500}};

}  // namespace

std::vector<BoxShadow> focus_ring() {
  const auto& colors = theme::Theme::global().colors;
  return {{.spread = 2, .color = colors.background.color},
          {.spread = 4, .color = colors.primary_background.color.with_alpha(0.65f)}};
}

Element Button::render(Window&) const {
  Look look = look_of(variant);
  const Measures& measures = kMeasures[static_cast<size_t>(size)];

  auto ring = focus_ring();
  ring.insert(ring.begin(), look.line.begin(), look.line.end());
  auto box = row()
                 .id(id)
                 .no_shrink()
                 .height(measures.height)
                 .padding_x(measures.padding)
                 .center()
                 .gap(6)
                 .radius(6)
                 .background(look.background)
                 .text_color(look.text)
                 .text(measures.text, measures.line)
                 .shadow(look.line)
                 .role(Role::Button)
                 .label(name.empty() ? label : name)
                 .disabled(disabled);
  if (!icon.empty()) box.child(svg(icon).size(16).no_shrink());
  if (!label.empty()) {
    auto text = div().font_weight(500).no_wrap().child(label);
    if (full_width) text.width(full()).min_width(0).truncate().text_align(TextAlign::Center);
    box.child(text);
  }
  if (full_width) box.width(full());
  if (tooltip) box.tooltip(tooltip);
  if (disabled) return box.opacity(0.4f);

  if (focus)
    box.track_focus(focus);
  else
    box.focusable();
  return box.focused(style().shadow(std::move(ring)))
      .hover(style().background(look.hover))
      .pressed(style().background(look.pressed))
      .cursor(Cursor::PointingHand)
      .on_click(on_click);
}

}  // namespace ui_component::button
