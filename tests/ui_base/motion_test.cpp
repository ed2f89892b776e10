#include <gmock/gmock.h>

#include <vector>

#include "framework/testing.h"
#include "ui_base/motion/timing.h"
#include "ui_base/motion/transition.h"

using namespace framework;
using namespace ui_base::motion;

namespace {

using ui_base::motion::Easing;

TEST(Easing, FollowsItsCurve) {
  using enum StepPosition;
  Easing overshooting = Easing::cubic_bezier(0.3f, -0.5f, 0.7f, 1.5f);
  Easing lines = Easing::piecewise_linear({{0.2f, 1}, {0.5f, 3}, {0.5f, 5}, {1, 6}});
  struct {
    const char* name;
    Easing easing;
    float progress, expected;
  } cases[] = {
      {"linear", {}, 0.3f, 0.3f},
      {"beyond the end", Easing::ease(), 7, 1},
      {"ease", Easing::ease(), 0.5f, 0.8024f},
      {"ease in and out", Easing::ease_in_out(), 0.5f, 0.5f},
      {"too flat for Newton", Easing::cubic_bezier(1, 0, 0, 1), 0.5f, 0.5f},
      {"steps, jump at the end", Easing::steps(4, JumpEnd), 0.3f, 0.25f},
      {"steps, jump at the start", Easing::steps(4, JumpStart), 0, 0.25f},
      {"steps, jumps at both", Easing::steps(2, JumpBoth), 0.6f, 2 / 3.f},
      {"steps without a level", Easing::steps(1, JumpNone), 0.4f, 0.4f},
      {"no steps", Easing::steps(0, JumpNone), 0.4f, 0.4f},
      {"before the first point", lines, 0.1f, 1},
      {"between points", lines, 0.35f, 2},
      {"on a jump", lines, 0.5f, 5},
      {"no points", Easing::piecewise_linear({}), 0.4f, 0.4f},
  };
  for (auto& it : cases) EXPECT_NEAR(it.easing(it.progress), it.expected, 1e-3f) << it.name;
  EXPECT_LT(overshooting(0.1f), 0);
  EXPECT_GT(overshooting(0.9f), 1);
}

TEST(Timing, RepeatsAndTurnsBack) {
  Timing there_and_back{
      .duration = 100ms, .iterations = 3, .direction = PlaybackDirection::Alternate};
  auto at = [&](Duration elapsed) { return there_and_back.sample(elapsed); };
  EXPECT_NEAR(at(130ms).value, 0.7f, 1e-5f);
  EXPECT_EQ(at(130ms).iteration, 1u);
  EXPECT_NEAR(at(230ms).value, 0.3f, 1e-5f);
  EXPECT_TRUE(at(300ms).is_finished());
  EXPECT_EQ(at(300ms).value, 1);

  EXPECT_EQ((Timing{.delay = 200ms, .duration = 1s}.sample(150ms).phase), TimingPhase::Before);
  EXPECT_NEAR((Timing{.delay = -200ms, .duration = 1s}.sample(0ns).value), 0.2f, 1e-5f);
  EXPECT_TRUE((Timing{.repeats_forever = true}.sample(0ns).is_finished()));
}

/// Draws a window in which one value is animated, and notes what it was in each frame.
template <class Animate>
struct Watched {
  explicit Watched(Animate animate)
      : window(desktop.show([this, animate](Window& window) {
          values.push_back(animate(target, window));
          return Element("x");
        })) {}

  void go(float to) {
    target = to;
    window.update([](Window& it) { it.refresh(); });
  }

  TestApp desktop;
  float target = 0;
  std::vector<float> values;
  TestWindow window;
};

TEST(Spring, ArrivesWithoutOvershootingAndRests) {
  Watched watched([](float target, Window& window) {
    return SpringTransition::animate("box", "x", target, {250ms, 1, 0.1f}, window);
  });
  EXPECT_EQ(watched.values, std::vector<float>{0});
  watched.go(100);
  watched.desktop.advance(1s);
  EXPECT_EQ(watched.values.back(), 100);
  EXPECT_LE(std::ranges::max(watched.values), 100);
  EXPECT_TRUE(std::ranges::is_sorted(watched.values));
  EXPECT_NEAR(watched.values.size(), 26, 2);  // it rests after 0.4 s and draws no more

  watched.desktop.set_reduced_motion(true);
  watched.go(0);
  EXPECT_EQ(watched.values.back(), 0);
}

// Wanted to move and back within one frame, it must not remember where it never went.
TEST(Spring, ForgetsATargetThatDidNotLast) {
  float target = 0;
  std::vector<float> values;
  TestApp desktop;
  auto window = desktop.show([&](Window& it) {
    values.push_back(SpringTransition::animate("box", "x", target, {250ms, 1, 0.1f}, it));
    return Element("x");
  });
  for (float next : {100.f, 0.f}) {
    target = next;
    window.update([](Window& it) { it.refresh(); });
  }
  desktop.advance(10s);
  target = 10;
  window.update([](Window& it) { it.refresh(); });
  EXPECT_EQ(values.back(), 0);
}

TEST(ValueTransition, TakesItsTimeAndIsShorterOnTheWayBack) {
  Watched watched([](float target, Window& window) {
    return ValueTransition::animate("box", "x", target, {.duration = 320ms}, window);
  });
  watched.go(100);
  watched.desktop.advance(160ms);
  EXPECT_NEAR(watched.values.back(), 50, 1);
  watched.go(0);
  watched.desktop.advance(80ms);
  EXPECT_NEAR(watched.values.back(), 25, 1);
  watched.desktop.advance(96ms);
  EXPECT_EQ(watched.values.back(), 0);
}

TEST(Presence, EntersAndLeaves) {
  std::vector<Presence> seen;
  Watched watched([&](float target, Window& window) {
    seen.push_back(use_presence({.id = "dialog", .present = target > 0}, window));
    return seen.back().value;
  });
  EXPECT_EQ(seen.back().phase, PresencePhase::Hidden);
  watched.go(1);
  EXPECT_EQ(seen.back().phase, PresencePhase::Entering);
  watched.desktop.advance(300ms);
  EXPECT_EQ(seen.back().phase, PresencePhase::Shown);
  EXPECT_EQ(seen.back().value, 1);
  watched.go(0);
  EXPECT_EQ(seen.back().phase, PresencePhase::Exiting);
  EXPECT_EQ(seen.back().value, 1);
  watched.desktop.advance(300ms);
  EXPECT_EQ(seen.back().phase, PresencePhase::Hidden);
}

}  // namespace
