#include <gtest/gtest.h>

#include <algorithm>

#include "framework/testing.h"
#include "ui_base/auto_scroll.h"
#include "ui_base/init.h"
#include "ui_base/overscroll.h"
#include "ui_base/scroll_bounce.h"
#include "ui_base/scrollbar.h"

using namespace framework;
using ui_base::auto_scroll::AutoScroll;
using ui_base::overscroll::Overscroll;

namespace {

TEST(Scrollbar, ThumbAndContentAgree) {
  using ui_base::scrollbar::thumb_metrics;
  auto some = thumb_metrics(10, 100, 100, 400, 20);
  EXPECT_EQ(some.thumb_start(0), 14);
  EXPECT_EQ(some.offset_for(some.thumb_start(-150)), -150);
  EXPECT_EQ(some.offset_for(500), -300);
  EXPECT_EQ(thumb_metrics(0, 100, 100, 1e6f, 48).length, 40) << "never too small to grab";
  auto tiny = thumb_metrics(0, 6, 6, 100, 48);
  EXPECT_EQ(tiny.length, 0);
  EXPECT_EQ(tiny.offset_for(3), std::nullopt);
}

struct ScrollbarTest : testing::Test {
  ScrollbarTest() {
    ui_base::init();
    window.emplace(desktop.show(
        [this](Window&) {
          return div()
              .relative()
              .size(200, 100)
              .child(div().id("list").fill().scroll_y().track_scroll(scroll).child(
                  div().id("row").height(400).on_click([this] { ++clicks; })))
              .child(ui_base::scrollbar::Scrollbar{.id = "bar", .scroll = scroll});
        },
        {300, 200}));
  }
  float place() { return -scroll.offset().y; }

  TestApp desktop;
  ScrollHandle scroll;
  int clicks = 0;
  std::optional<TestWindow> window;
};

TEST_F(ScrollbarTest, DragsAndJumps) {
  window->move_to({195, 10});
  desktop.advance(200ms);
  window->press_at({195, 10});
  window->move_to({195, 36});
  EXPECT_NEAR(place(), 150, 1);  // half of the way that a thumb of 48 has
  window->move_to({20, 500});
  EXPECT_EQ(place(), 300) << "goes on beside the bar, and ends with it";
  window->release_at({20, 190});
  window->move_to({195, 20});
  EXPECT_EQ(place(), 300);
  window->press_at({195, 20}).release_at({195, 20});
  EXPECT_LT(place(), 50) << "a press beside the thumb brings it there";
  EXPECT_EQ(clicks, 0);
}

TEST_F(ScrollbarTest, ShowsWhileScrollingAndThenRests) {
  auto scroll_to = [&](float y) {
    scroll.set_offset({0, -y});
    window->update([](Window& it) { it.refresh(); });
  };
  scroll_to(10);
  desktop.advance(5s);
  ImagePtr hidden = window->picture();
  auto has_bar = [&] { return !std::ranges::equal(window->picture()->pixels(), hidden->pixels()); };
  scroll_to(11);
  desktop.advance(200ms);
  EXPECT_TRUE(has_bar());
  desktop.advance(5s);
  EXPECT_FALSE(has_bar());
  auto frames = window->frames();
  desktop.advance(5s);
  EXPECT_EQ(window->frames(), frames);
}

/// Scrolls by itself up to 50.
struct Scrolled : Model {
  bool scroll(float by) {
    place += by;
    ++steps;
    return place < 50;
  }
  void drag(float speed) {
    auto_scroll.run(speed, weak(this), [](Scrolled& it, float by) { return it.scroll(by); });
  }
  AutoScroll auto_scroll;
  float place = 0;
  int steps = 0;
};

TEST(AutoScroll, GoesOnUntilItIsStopped) {
  TestApp desktop;
  auto view = make_entity<Scrolled>();
  auto drag = [&](float speed) { view.update([&](Scrolled& it) { it.drag(speed); }); };
  drag(1);
  drag(3);
  desktop.advance(48ms);
  EXPECT_EQ(view->steps, 3);
  EXPECT_EQ(view->place, 9) << "one task, with the latest speed";
  view.update([](Scrolled& it) { it.auto_scroll.stop(); });
  desktop.advance(100ms);
  EXPECT_EQ(view->steps, 3);
  drag(45);
  desktop.advance(100ms);
  EXPECT_EQ(view->steps, 4) << "the end of the text ends it";
  drag(-10);
  desktop.advance(16ms);
  EXPECT_EQ(view->place, 44) << "and it can begin again";
  view = {};
  desktop.advance(100ms);
}

TEST(Overscroll, PullsLikeARubberBandAndSpringsBack) {
  TestApp desktop;
  ScrollHandle scroll;  // nothing to scroll: all pulls
  Overscroll it;
  Instant now{};
  EXPECT_TRUE(it.on_wheel(GesturePhase::Began, 100, 600, now, scroll));
  EXPECT_NEAR(it.displayed(), 7.30f, 0.01f);
  it.begin_stretch(600);
  EXPECT_NEAR(it.displayed(), 7.30f, 0.01f) << "taking hold of it moves nothing";
  for (int i = 0; i < 100; ++i) it.on_wheel(GesturePhase::Moved, 1000, 600, now += 8ms, scroll);
  EXPECT_LE(it.displayed(), 36);
  it.on_wheel(GesturePhase::Ended, 0, 600, now += 8ms, scroll);
  float furthest = 0;
  int steps = 0;
  for (; it.step(now += 16ms); ++steps) furthest = std::max(furthest, it.displayed());
  EXPECT_LE(furthest, 36.1f);
  EXPECT_GT(steps, 10);
  EXPECT_EQ(it.displayed(), 0);
}

TEST(ScrollBounce, GivesWayAtTheEndOnlyWhereItIsOn) {
  TestApp desktop;
  ui_base::init();
  ScrollHandle scroll;
  bool enabled = true;
  TestWindow window = desktop.show([&](Window&) {
    auto rows = div().id("list").height(100).scroll_y().track_scroll(scroll).child(
        div().id("row").height(300));
    return ui_base::scroll_bounce::ScrollBounce{
        .id = "bounce", .scroll = scroll, .content = rows, .enabled = enabled};
  });
  auto shift = [&] { return window.bounds("row").top() - scroll.offset().y; };
  for (bool on : {true, false}) {
    enabled = on;
    window.update([](Window& it) { it.refresh(); });
    window.wheel("list", {0, -150});
    EXPECT_EQ(scroll.offset().y, -150);
    window.wheel("list", {0, -150});
    EXPECT_EQ(scroll.offset().y, -200);
    desktop.advance(50ms);
    EXPECT_EQ(shift() < 0, on);
    desktop.advance(1s);
    EXPECT_EQ(shift(), 0);
    scroll.scroll_to_top();
  }
}

TEST(Overscroll, KnowsTheSpeed) {
  Overscroll it;
  Instant now{};
  EXPECT_EQ(it.record_delta(5, now), 300);
  EXPECT_EQ(it.record_delta(0, now), 0);
  EXPECT_NEAR(it.record_delta(10, now + 20ms), 500, 1);
  EXPECT_NEAR(it.record_delta(10, now + 40ms), 500, 1);
  EXPECT_EQ(it.record_delta(-2, now + 60ms), -120) << "turning back begins anew";
}

}  // namespace
