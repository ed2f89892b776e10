/*
 * Draws a progress bar as a faded track with a filled part on top. With a value the fill glides
 * towards it; without one a piece runs along the track again and again, or rests in the middle
 * under reduced motion. Each variant goes through `bar`, which takes fractions from 0 to 1.
 */
#include "ui_component/progress.h"

#include <algorithm>

#include "framework/elements.h"
#include "framework/window.h"
#include "ui_base/init.h"
#include "ui_component/theme/theme.h"

namespace ui_component::progress {

using namespace framework;
using ui_base::motion::ValueTransition;

namespace {
// Indexed by `ControlSize`, so it needs one entry for each size, in the order of the enum.
constexpr float kHeights[] = {4, 6, 8, 10};

/// The filled part, from `start` to `end` of the way.
Element bar(float start, float end, const Fill& fill, float radius) {
  bool is_mirrored = ui_base::is_right_to_left();
  // From 0 to 0.3 the insets are 0% left and 70% right; mirrored they are 70% and 0%, so the bar
  // grows from the right.
  return div()
      .absolute()
      .top(0)
      .bottom(0)
      .left(percent(100 * (is_mirrored ? 1 - end : start)))
      .right(percent(100 * (is_mirrored ? start : 1 - end)))
      .radius(radius)
      .background(fill);
}
}  // namespace

Element Progress::render(Window& window) const {
  const auto& theme = theme::Theme::global();
  float height = kHeights[static_cast<size_t>(size)];
  float radius = theme.radius > 0 ? height / 2 : 0;
  Fill fill = color ? Fill(*color) : theme.colors.progress_bar_background;

  auto box = div()
                 .id(id)
                 .relative()
                 .width(full())
                 .height(height)
                 .no_shrink()
                 .radius(radius)
                 .background(faded(fill, 0.2f))
                 .role(Role::ProgressIndicator)
                 .label(name)
                 .describe([&](AccessNode& node) {
                   node.minimum = 0, node.maximum = 100;
                   // Tells the target at once while the drawn bar is still moving. Without a value
                   // the number stays unset.
                   if (value) node.number = std::clamp(*value, 0.f, 100.f);
                 });
  if (value) {
    float shown = ValueTransition::animate(id, "value", *value, theme.motion.value(), window);
    return box.child(bar(0, std::clamp(shown / 100, 0.f, 1.f), fill, radius));
  }
  if (app().reduced_motion()) return box.child(bar(0.325f, 0.675f, fill, radius));
  // The end runs ahead; from the middle on the start catches up.
  return box.child(animated("working", {.duration = 1s, .repeats = true}, [=](float t) {
    // At t = 0 both ends are at 0 and at t = 1 both are at 1, so the bar is empty whenever it
    // repeats and no jump shows.
    return bar(t > 0.5f ? ease_in_out(2 * t - 1) : 0, 1 - ease_in_out(1 - t), fill, radius);
  }));
}

}  // namespace ui_component::progress
