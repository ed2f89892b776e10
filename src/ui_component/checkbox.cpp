/*
 * Draws a box with an animated mark and, beside it, an optional label with further content below.
 * The state comes from the caller and is not changed here: a click only reports the wanted value
 * through `on_change`, and the box looks different once it is rendered with a new state. What is
 * kept between frames, under the control's id, is the focus handle, the last icon and the progress
 * of the fade.
 */
#include "ui_component/checkbox.h"

#include <algorithm>

#include "framework/elements.h"
#include "framework/window.h"
#include "ui_component/theme/theme.h"

namespace ui_component::checkbox {

using namespace framework;
using ui_base::motion::SpringTransition;

namespace {

struct Measures {
  float box, mark, text, line;
};
// Indexed by the value of `ControlSize`, from XSmall to Large, so both must keep the same order.
constexpr Measures kMeasures[] = {
    {12, 8, 12, 16}, {14, 10, 13, 18}, {16, 12, 13, 18}, {18, 14, 16, 20}};

/// It fades in and out; while it fades out it stays what it was.
Element mark(const ElementId& id, CheckboxState state, float size, Hsla color, Window& window) {
  // The icon is remembered because Unchecked has none of its own: going from Indeterminate to
  // Unchecked, the minus stays while it fades. A box that starts unchecked stores the tick, but at
  // opacity 0 it is not drawn.
  SharedString icon = window.with_state<SharedString>(id.child("mark"), [&](SharedString& last) {
    if (state != CheckboxState::Unchecked || last.empty())
      last =
          state == CheckboxState::Indeterminate ? "icons/minus-bold.svg" : "icons/check-bold.svg";
    return last;
  });
  float opacity = SpringTransition::animate(id, "mark", state == CheckboxState::Unchecked ? 0 : 1,
                                            theme::Theme::global().motion.spring_smooth, window);
  if (opacity <= 0) return {};
  // A spring can overshoot its target, so the opacity is capped at 1.
  return svg(icon).size(size).text_color(color.faded(std::min(opacity, 1.f)));
}

}  // namespace

Element Checkbox::render(Window& window) const {
  const auto& theme = theme::Theme::global();
  const auto& colors = theme.colors;
  const Measures& measures = kMeasures[static_cast<size_t>(size)];
  FocusHandle focus = focus_of(id, window);
  bool is_marked = state != CheckboxState::Unchecked;
  bool has_content = !label.empty() || !children.empty();

  Fill fill = is_marked         ? colors.primary_background
              : theme.is_dark() ? Fill(white(0.05f))
                                : Fill(white());
  Hsla line = is_marked ? transparent() : control_line();
  Hsla mark_color = colors.primary_foreground;
  if (disabled) fill = faded(fill, 0.5f), line = line.faded(0.5f), mark_color = dimmed(mark_color);

  auto box = row()
                 .no_shrink()
                 .size(measures.box)
                 .center()
                 .radius(std::min(theme.radius, 4.f))
                 .background(fill)
                 .border(1)
                 .border_color(line)
                 .child(mark(id, state, measures.mark, mark_color, window));
  // Centres the box on the first line of the label, since the row aligns at the top: a box of 12
  // beside a line of 16 moves down by 2.
  if (has_content) box.margin_top((measures.line - measures.box) / 2);
  if (shows_focus(focus, window)) box.shadow(focus_ring());

  auto all = control(row().id(id), focus, disabled)
                 .align_items(Align::Start)
                 .gap(8)
                 .text(measures.text, measures.line)
                 .text_color(disabled ? colors.muted_foreground : colors.foreground)
                 .role(Role::CheckBox)
                 .toggled(static_cast<Toggled>(state))
                 .label(name.empty() ? label : name)
                 .child(box);
  if (has_content) {
    auto content = column().min_width(0).gap(4);
    if (!label.empty()) content.child(label);
    all.child(content.children(children));
  }
  if (tooltip) all.tooltip(tooltip);
  if (disabled) return all;
  return all.cursor(Cursor::PointingHand)
      .on_click([change = on_change, next = state != CheckboxState::Checked](
                    const ClickEvent& click, Window& window) {
        if (click.click_count == 1) change(next, window);  // a double click means it once
      });
}

}  // namespace ui_component::checkbox
