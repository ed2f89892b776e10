/*
 * Draws a switch from the values it is given and keeps only the knob's spring between drawings,
 * under the switch's id. A click hands the opposite value to on_change; the knob moves once the
 * owner draws the switch again with the new `checked`.
 */
#include "ui_component/switch.h"

#include "framework/window.h"
#include "ui_base/init.h"
#include "ui_component/theme/theme.h"

namespace ui_component::switches {

using namespace framework;
using ui_base::motion::SpringTransition;

namespace {
struct Measures {
  float width, height, knob, text;
};
// Indexed by ControlSize, so the rows must stand in the order of its values.
constexpr Measures kMeasures[] = {
    {28, 16, 12, 12}, {28, 16, 12, 13}, {36, 20, 16, 13}, {44, 24, 20, 16}};
}  // namespace

Element Switch::render(Window& window) const {
  const auto& theme = theme::Theme::global();
  const auto& colors = theme.colors;
  const auto [width, height, knob_size, text] = kMeasures[static_cast<size_t>(size)];
  FocusHandle focus = focus_of(id, window);

  Fill fill = checked ? color ? Fill(*color) : colors.primary_background : colors.switch_background;
  // The border stays one wide and only turns transparent, so switching does not change the size.
  Hsla line = checked ? transparent() : control_line();
  Hsla knob = colors.switch_thumb_background.color;
  if (disabled) fill = faded(fill, 0.5f), line = line.faded(0.5f), knob = dimmed(knob);

  // One pixel of border and one of padding on each side.
  float offset = SpringTransition::animate(id, "knob", checked ? width - knob_size - 4 : 0,
                                           theme.motion.spring_bouncy, window);
  // At 36 by 20 with a knob of 16, the full way is 16: the knob then runs from 17 to 33 of the 34
  // inside the border.
  auto thumb = div().absolute().top(1).size(knob_size).pill().background(knob);
  if (ui_base::is_right_to_left())
    thumb.right(1 + offset);
  else
    thumb.left(1 + offset);
  // A theme radius under 4 is used as it is; from 4 up the track is a full pill, with 10 for a
  // height of 20.
  auto track = div()
                   .relative()
                   .no_shrink()
                   .size(width, height)
                   .radius(theme.radius < 4 ? theme.radius : height / 2)
                   .background(fill)
                   .border(1)
                   .border_color(line)
                   .child(thumb);
  if (shows_focus(focus, window)) track.shadow(focus_ring());

  auto box = control(row().id(id), focus, disabled)
                 .no_shrink()
                 .gap(8)
                 .text(text, height)
                 .role(Role::Switch)
                 .toggled(checked ? Toggled::On : Toggled::Off)
                 .label(name.empty() ? label : name);
  auto text_box = [&] {
    return div()
        .min_width(0)
        .text_color(disabled ? colors.muted_foreground : colors.foreground)
        .child(label);
  };
  if (!label.empty() && label_first) box.child(text_box());
  box.child(track);
  if (!label.empty() && !label_first) box.child(text_box());
  if (tooltip) box.tooltip(tooltip);
  if (disabled) return box;
  // `next` is fixed at drawing time, so clicks before a redraw ask for the same value.
  return box.cursor(Cursor::PointingHand)
      .on_click([change = on_change, next = !checked](const ClickEvent& click, Window& window) {
        if (click.click_count == 1) change(next, window);  // a double click means it once
      });
}

}  // namespace ui_component::switches
