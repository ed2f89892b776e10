/*
 * Tests layout, scrolling, lists, floating elements, animation, pictures and text in a test
 * window. Each test gives a function that builds its elements, acts on the window by wheel, key or
 * click, and compares bounds found by element id. The function usually holds the test's variables
 * by reference, so a test can change one and refresh to see the effect. Expected positions are
 * worked out from the window size, which is 400 by 300 unless a test sets another. The last tests
 * expect the program to stop when an element is used wrongly.
 */
#include "framework/elements.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "framework/testing.h"
#include "support/test_files.h"

namespace framework {
namespace {

/// Shows what a function makes.
class Shown : public View {
 public:
  explicit Shown(std::function<Element(Window&)> build) : build_(std::move(build)) {}
  Element render(Window& window) override { return build_(window); }

 private:
  std::function<Element(Window&)> build_;
};
// The function is kept by the view and called for each render, so what it refers to must live as
// long as the window.
TestWindow show(TestApp& desktop, std::function<Element(Window&)> build, Size size = {400, 300}) {
  return desktop.open([&](Window&) { return make_entity<Shown>(std::move(build)); }, size);
}
// The window cannot know that a captured variable or a scroll handle was changed by the test, so
// the test asks for a new frame.
void refresh(TestWindow& window) {
  window.update([](Window& it) { it.refresh(); });
}

// Makes rows with ids such as line-0. Without no_shrink a column lower than its rows would squeeze
// them, and there would be nothing to scroll.
std::vector<Element> lines(size_t start, size_t end, float height = 30) {
  std::vector<Element> lines;
  for (size_t i = start; i < end; ++i)
    lines.push_back(div().id({"line", i}).height(height).no_shrink().child(std::to_string(i)));
  return lines;
}

// --- Scrolling -----------------------------------------------------------------------------------

TEST(Scrolling, StopsAtTheEndsAndBringsThingsIntoView) {
  TestApp desktop;
  ScrollHandle scroll;
  TestWindow window = show(desktop, [&](Window&) {
    return column().id("area").fill().scroll_y().track_scroll(scroll).children(lines(0, 40));
  });
  window.wheel("area", {0, -100});
  EXPECT_EQ(window.bounds("line-0").top(), -100);
  window.wheel("area", {0, -5000});
  // Forty rows of 30 are 1200 high and the window shows 300, so 900 is the furthest offset.
  // Offsets are negative when scrolled down.
  EXPECT_EQ(scroll.offset(), (Point{0, -900}));
  window.wheel("area", {0, 5000});
  EXPECT_EQ(scroll.offset(), Point());

  scroll.show_child(20);
  refresh(window);
  // Row 20 ends at 21 * 30 = 630, so the offset becomes -330. Row 15 then stands at 120, in full
  // view, and asking for it moves nothing.
  EXPECT_EQ(window.bounds("line-20").bottom(), 300) << "no further than needed";
  scroll.show_child(15);
  refresh(window);
  EXPECT_EQ(window.bounds("line-20").bottom(), 300) << "it was in view already";
}

TEST(Scrolling, WhatJustFitsBetweenPixelsDoesNotScroll) {
  TestApp desktop;
  ScrollHandle scroll;
  TestWindow window = show(desktop, [&](Window&) {
    return column().padding(3).child(
        column().id("area").scroll_y().track_scroll(scroll).child(div().height(101)));
  });
  // At this scale 101 is 126.25 pixels, so the area may come out a little lower than its content,
  // for example 126 pixels or 100.8. That difference must not count as something to scroll.
  window.set_scale(1.25f);
  refresh(window);
  EXPECT_LT(window.bounds("area").size.height, 101);
  EXPECT_EQ(scroll.max_offset(), Point());
}

TEST(Scrolling, AnInnerAreaLeavesTheWheelToTheOuterOneAtItsEnd) {
  TestApp desktop;
  TestWindow window = show(desktop, [](Window&) {
    return column()
        .id("outer")
        .fill()
        .scroll_y()
        .child(column().id("inner").height(200).no_shrink().scroll_y().children(lines(0, 10)))
        .child(div().id("below").height(400).no_shrink());
  });
  // The inner area can move by 300 - 200 = 100. The rest of this turn is not handed on, so the
  // outer area stays where it was.
  window.wheel("inner", {0, -1000});
  EXPECT_EQ(window.bounds("line-9").bottom(), 200);
  EXPECT_EQ(window.bounds("below").top(), 200);
  // After this pause a new turn finds the inner area at its end and moves the outer one by 50,
  // from 200 to 150.
  desktop.advance(1s);
  window.wheel("inner", {0, -50});
  EXPECT_EQ(window.bounds("below").top(), 150);
}

TEST(Scrolling, RevealsTheFocusThroughAllAreasAround) {
  TestApp desktop;
  TestWindow window = show(desktop, [](Window&) {
    std::vector<Element> buttons;
    for (uint64_t i = 0; i < 20; ++i)
      buttons.push_back(div().id({"button", i}).height(40).no_shrink().focusable());
    return column()
        .fill()
        .scroll_y()
        .child(div().height(250).no_shrink())
        .child(
            column().id("inner").height(200).no_shrink().scroll_y().children(std::move(buttons)));
  });
  // The first tab reaches button-0, so ten reach button-9. It lies at 360 in an area that shows
  // 200, and that area begins at 250 in a window of 300, so both have to scroll.
  for (int i = 0; i < 10; ++i) window.press("tab");
  Bounds focused = window.bounds("button-9");
  EXPECT_GE(focused.top(), 0);
  EXPECT_LE(focused.bottom(), 300);
}

// --- Lists ---------------------------------------------------------------------------------------

TEST(UniformList, BuildsOnlyWhatIsInView) {
  TestApp desktop;
  ScrollHandle scroll;
  size_t count = 100'000;
  std::vector<std::pair<size_t, size_t>> built;
  TestWindow window = show(desktop, [&](Window&) {
    return uniform_list("list", count,
                        [&](size_t start, size_t end, Window&) {
                          built.emplace_back(start, end);
                          return lines(start, end);
                        })
        .fill()
        .track_scroll(scroll);
  });
  // Forgets the first frame, so that the checks see only what the next one built.
  built.clear();
  scroll.show_child(50'000);
  refresh(window);
  EXPECT_EQ(window.bounds("line-50000").bottom(), 300);
  ASSERT_EQ(built.size(), 1u);
  // Ten rows of 30 fill the window, and two more are allowed for the edges.
  EXPECT_LE(built[0].second - built[0].first, 12u);

  // The old offset lies far beyond three rows and has to be brought back to the start.
  count = 3;  // what it showed is gone
  refresh(window);
  EXPECT_EQ(window.bounds("line-0").top(), 0);
  count = 0;
  built.clear();
  refresh(window);
  // An empty list still calls the function once, with an empty range.
  EXPECT_EQ(built, (std::vector<std::pair<size_t, size_t>>{{0, 0}}));
}

TEST(UniformList, IsAsHighAsItsRowsWhenNothingElseIsSaid) {
  TestApp desktop;
  TestWindow window = show(desktop, [](Window&) {
    return column().child(
        uniform_list("list", 7,
                     [](size_t start, size_t end, Window&) { return lines(start, end, 20); })
            .columns(2)
            .gap(10)
            .padding(5));
  });
  // Seven items in two columns make four rows: 4 * 20 + 3 * 10 + 2 * 5 = 120.
  EXPECT_EQ(window.bounds("list"), (Bounds{{0, 0}, {400, 120}}));
  // A column is (400 - 2 * 5 - 10) / 2 = 190 wide. Item 3 is in the second row and column, so it
  // stands at 5 + 190 + 10 = 205 and 5 + 20 + 10 = 35.
  EXPECT_EQ(window.bounds("line-3"), (Bounds{{205, 35}, {190, 20}}));
}

TEST(UniformList, ScrollsWithWhatIsAroundIt) {
  TestApp desktop;
  ScrollHandle scroll;
  // The largest range asked for in any frame. The list is 300'000 high and does not scroll itself,
  // so it must work out from the area around it which rows can be seen.
  size_t most = 0;
  TestWindow window = show(desktop, [&](Window&) {
    return column().id("around").fill().scroll_y().track_scroll(scroll).child(
        uniform_list("list", 10'000, [&](size_t start, size_t end, Window&) {
          most = std::max(most, end - start);
          return lines(start, end);
        }).no_shrink());
  });
  scroll.set_offset(-scroll.max_offset());
  refresh(window);
  EXPECT_EQ(window.bounds("line-9999").bottom(), 300);
  EXPECT_LE(most, 20u);
}

TEST(List, KeepsItsPlaceWhileItemsChange) {
  TestApp desktop;
  ListState state(100);
  TestWindow window = show(desktop, [&](Window&) {
    return list(state,
                [](size_t i, Window&) -> Element {
                  // Heights run from 20 to 80 and repeat after seven items, so a list that assumed
                  // equal rows would fail here.
                  return div().id({"item", i}).height(static_cast<float>(20 + i % 7 * 10));
                })
        .fill();
  });
  state.show_item(50);
  refresh(window);
  EXPECT_EQ(window.bounds("item-50").bottom(), 300);
  float top = window.bounds("item-50").top();
  // Item 50 becomes item 43 and keeps its height, since both leave 1 when divided by 7. What is on
  // screen must not move, although everything above became shorter.
  state.splice(0, 7, 0);  // seven items above are gone
  refresh(window);
  EXPECT_EQ(window.bounds("item-43").top(), top);
  window.wheel("item-43", {0, -100'000});
  // Of the 100 items 93 are left, so the last is 92.
  EXPECT_EQ(window.bounds("item-92").bottom(), 300);
  window.wheel("item-92", {0, 100'000});
  EXPECT_EQ(window.bounds("item-0").top(), 0);
}

TEST(List, FollowsItsEndUntilSomebodyScrollsUp) {
  TestApp desktop;
  ListState state(30, ListState::Anchor::End);
  TestWindow window = show(desktop, [&](Window&) {
    return list(state,
                [](size_t i, Window&) -> Element {
                  return div().id({"item", i}).height(40);
                })
        .fill();
  });
  EXPECT_EQ(window.bounds("item-29").bottom(), 300);
  // Adds five items at the end. The view stood at the end and goes along with them.
  state.splice(30, 30, 5);
  refresh(window);
  EXPECT_EQ(window.bounds("item-34").bottom(), 300);
  window.wheel("item-34", {0, 100});
  state.splice(35, 35, 5);
  refresh(window);
  // Scrolling up by 100 moved item 34 from 300 to 400. Having left the end, the view stays there
  // when more items come.
  EXPECT_EQ(window.bounds("item-34").bottom(), 400);
}

// --- Floating, moving, late ----------------------------------------------------------------------

TEST(Anchored, StaysInsideTheWindowAndAboveTheRest) {
  // The menu is 100 by 50, and the margin is 8 if not given. At 350, 280 it is pushed back to 400
  // - 8 - 100 = 292 and 300 - 8 - 50 = 242. With flip it opens to the other side, at 350 - 100 and
  // 280 - 50. By its bottom right corner it stands at 200 - 100 and 200 - 50 - 4.
  struct {
    AnchorOptions options;
    Point expected;
  } cases[] = {
      {{.position = Point{100, 100}}, {100, 100}},
      {{.position = Point{350, 280}}, {292, 242}},
      {{.position = Point{350, 280}, .flip = true}, {250, 230}},
      {{.position = Point{200, 200}, .corner = Corner::BottomRight, .offset = {0, -4}}, {100, 146}},
      {{.position = Point{-50, -50}, .margin = 0}, {0, 0}},
      {{}, {20, 60}},  // where it stands
  };
  for (auto& [options, expected] : cases) {
    TestApp desktop;
    int clicks = 0;
    TestWindow window = show(desktop, [&](Window&) {
      // The small box clips its content and the page covers the whole window later in the order. A
      // click reaches the menu only if it is free of the clip and above the page. Without a
      // position it stands below the 40 high child, at 20 + 40.
      return div()
          .padding(20)
          .child(div()
                     .size(30, 40)
                     .clip()
                     .child(div().height(40))
                     .child(deferred(anchored(
                         options, div().id("menu").size(100, 50).on_click([&] { ++clicks; })))))
          .child(div().id("page").absolute().inset(0).on_click([] {}));
    });
    EXPECT_EQ(window.bounds("menu").origin, expected);
    window.click("menu");
    EXPECT_EQ(clicks, 1);
  }
}

TEST(FreeStanding, IsMeasuredWhileOthersAreMadeAndPlacedLater) {
  TestApp desktop;
  int clicks = 0;
  TestWindow window = desktop.show([&](Window& window) {
    Element badge =
        div().id("badge").padding(3).child(div().size(20, 10)).on_click([&] { ++clicks; });
    // Measured on its own while the row does not exist yet: 20 + 2 * 3 by 10 + 2 * 3 is 26 by 16.
    Size size = badge.layout_as_root({AvailableSpace::max_content(), AvailableSpace::max_content()},
                                     window);
    return row()
        .id("row")
        .size(200, 50)
        .child(div().width(size.width * 2))
        .child(canvas(
                   [badge](const Bounds& bounds, Window& window) mutable {
                     // The spacer is 52 wide and the canvas is centred in the row at (50 - 40) / 2
                     // = 5, so the badge lands at 57, 10. Both callbacks hold a copy, which must
                     // stand for one element, because painting requires this step first.
                     badge.prepaint_at(bounds.origin + Point{5, 5}, window);
                   },
                   [badge](const Bounds&, Window& window) mutable { badge.paint(window); })
                   .size(40));
  });
  EXPECT_EQ(window.bounds("badge"), (Bounds{{57, 10}, {26, 16}}));
  window.click("badge");
  EXPECT_EQ(clicks, 1);
}

TEST(Animated, RunsToItsEndAndRests) {
  TestApp desktop;
  std::vector<float> seen;
  std::string id = "a";
  TestWindow window = show(desktop, [&](Window&) {
    return animated(ElementId(id), {.duration = 100ms}, [&](float progress) -> Element {
      seen.push_back(progress);
      return div();
    });
  });
  desktop.advance(300ms);
  EXPECT_EQ(seen.front(), 0);
  EXPECT_EQ(seen.back(), 1);
  EXPECT_TRUE(std::ranges::is_sorted(seen));
  // Once at rest the animation must ask for no more frames, so the count stays the same over
  // further time.
  auto frames = window.frames();
  desktop.advance(300ms);
  EXPECT_EQ(window.frames(), frames);
  // Progress belongs to the id, so another id begins at 0 in the same place.
  id = "b";
  seen.clear();
  refresh(window);
  EXPECT_EQ(seen.front(), 0) << "a new id starts anew";
}

TEST(Picture, AppearsWhenItsFileHasBeenRead) {
  // Takes any file with content for a picture of 60 by 30, which is why a PDF will do below. Four
  // bytes make a pixel.
  set_image_decoder([](std::span<const uint8_t> file) -> Result<ImagePtr, std::string> {
    if (file.empty()) return Err(std::string("an empty file"));
    return Image::create(60, 30, std::vector<uint8_t>(60 * 30 * 4, 255));
  });
  TestApp desktop;
  TestWindow window = show(desktop, [](Window&) {
    return row()
        .align_items(Align::Start)
        .child(div().id("there").child(Picture(test_file("one-page.pdf")).width(40)))
        .child(div().id("missing").child(Picture(std::filesystem::path("/nowhere.png"))));
  });
  // The file is read in the background, so the size has to be waited for. A width of 40 gives a
  // height of 20, in proportion to 60 by 30.
  desktop.wait_until([&] { return window.bounds("there").size == Size{40, 20}; });
  // A picture that cannot be read takes up no room.
  EXPECT_EQ(window.bounds("missing").size, Size());
}

// --- Text ----------------------------------------------------------------------------------------

TEST(Text, WrapsBetweenItsWordsAndIsCutOnlyWhenAsked) {
  TestApp desktop;
  TestWindow window = show(desktop, [](Window&) {
    auto cell = [](const char* id) { return div().id(ElementId(SharedString(std::string(id)))); };
    // Three cells share 100, which is too narrow for the long texts. At a line height of 20 the
    // first must take two lines or more, and the truncated one exactly one.
    return row()
        .width(100)
        .align_items(Align::Start)
        .line_height(20)
        .child(cell("wraps").child("one two three four five"))
        .child(cell("cut").truncate().child("one two three four five"))
        .child(cell("word").child("Word"));
  });
  EXPECT_GE(window.bounds("wraps").size.height, 40);
  EXPECT_EQ(window.bounds("cut").size.height, 20);
  EXPECT_EQ(window.bounds("word").size.height, 20) << "a word is never broken to save room";
  EXPECT_LE(window.bounds("word").right(), 101);
}

TEST(Text, WrapsInItsBoxAsItWasMeasured) {
  TestApp desktop;
  auto place = std::make_shared<RichText::Placed>();
  TestWindow window = desktop.show([&](Window&) {
    return row()
        .fill()
        .align_items(Align::Start)
        .child(div().flex())
        .child(div().id("text").flex().child(
            text("Columns are a third of the window wide, which is seldom a whole pixel")
                .keep_layout(place)))
        .child(div().flex());
  });
  // Most widths do not divide by three: 400 gives 133.33. If the text were wrapped again at a
  // rounded width it could need another line, and its layout would no longer match the height of
  // its box.
  for (int width = 150; width < 450; ++width) {
    window.resize({static_cast<float>(width), 300});
    EXPECT_NEAR(window.bounds("text").size.height, place->layout->size().height, 1) << width;
  }
}

// --- Mistakes in the program ---------------------------------------------------------------------

using ElementDeathTest = ::testing::Test;

TEST(ElementDeathTest, PhasesHaveAnOrder) {
  // In this style the child starts the test program anew instead of only forking, which matters
  // once there are other threads.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  struct {
    std::function<void(Element&, Window&)> use;
    const char* message;
  } cases[] = {
      {[](Element& it, Window& w) { it.request_layout(w), it.request_layout(w); },
       "must call request_layout only once"},
      {[](Element& it, Window& w) { it.prepaint(w); }, "must call request_layout before prepaint"},
      {[](Element& it, Window& w) { it.request_layout(w), it.paint(w); },
       "must call prepaint before paint"},
  };
  for (auto& [use, message] : cases) {
    // The whole app is made inside the statement, because it runs in the child process. The
    // message is matched against what the child writes to its error output.
    EXPECT_DEATH(
        {
          TestApp desktop;
          show(desktop, [&](Window& window) {
            Element element = div();
            use(element, window);
            return element;
          });
        },
        message);
  }
  EXPECT_DEATH(
      {
        TestApp desktop;
        Element kept;
        TestWindow window = show(desktop, [&](Window&) {
          // Made in the first frame and handed out again in the second, which is the mistake to be
          // caught.
          if (!kept) kept = div();
          return kept;
        });
        refresh(window);
      },
      "an element was used after its frame");
}

}  // namespace
}  // namespace framework
