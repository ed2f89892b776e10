/*
 * Compares springs with timed easings by moving knobs along equal tracks. A click flips one flag
 * and asks for a repaint; render() turns the flag into a target, and each animate() call returns
 * the offset at which track() draws the knob. An animation is identified by its track's name, so
 * the names must differ.
 */
#include "ui/gallery/gallery.h"
#include "ui/palette.h"
#include "ui_component/theme/theme.h"

namespace ui::gallery {

using namespace framework;
using namespace ui_base::motion;

namespace {

// The way of a knob, not the length of its rail. The rail is 480 + 20 = 500 wide, so a knob of 20
// at offset 480 ends flush with it.
constexpr float kWay = 480;

/// A press anywhere sends all knobs to the other end.
class MotionPage final : public View {
 public:
  Element render(Window& window) override {
    const auto& motion = ui_component::theme::Theme::global().motion;
    float target = is_right_ ? kWay : 0;
    auto spring = [&](SharedString name, SpringConfig config) {
      // config is a copy, so this threshold does not reach the theme that the other parts of the
      // kit use.
      config.rest_threshold = 0.1f;
      return track(name, SpringTransition::animate(name, "offset", target, config, window));
    };
    auto timed = [&](SharedString name, Duration duration, const Easing& easing) {
      return track(name,
                   ValueTransition::animate(name, "offset", target,
                                            {.duration = duration, .easing = easing}, window));
    };
    return page()
        .id("tracks")
        .on_click(listener([this] {
          is_right_ = !is_right_;
          notify();
        }))
        .child(section(
            "Press to move",
            column()
                .gap(12)
                .child(spring("Smooth spring", motion.spring_smooth))
                .child(spring("Bouncy spring", motion.spring_bouncy))
                .child(timed("Standard", motion.duration_medium, motion.easing_standard))
                .child(timed("Decelerate", motion.duration_long, motion.easing_decelerate))
                .child(timed("Accelerate", motion.duration_long, motion.easing_accelerate))));
  }

 private:
  static Element track(SharedString name, float x) {
    const Palette& colors = palette();
    return row()
        .gap(16)
        .child(div().width(120).no_shrink().child(name))
        .child(
            div()
                .relative()
                .size(kWay + 20, 20)
                .pill()
                .background(colors.slider_rail)
                .child(div().absolute().left(x).top(0).size(20).pill().background(colors.primary)));
  }

  bool is_right_ = false;
};

}  // namespace

Page motion_page() {
  return {"motion", "Motion", [](Window&) { return make_entity<MotionPage>(); }};
}

}  // namespace ui::gallery
