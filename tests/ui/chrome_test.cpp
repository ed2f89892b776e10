#include <gmock/gmock.h>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/testing.h"
#include "ui/fit_label.h"
#include "ui/gallery/gallery.h"
#include "ui/icon_button.h"
#include "ui/segmented.h"
#include "ui/title_bar.h"
#include "ui/tour.h"
#include "ui_kit/open_window.h"

using namespace framework;
using namespace ui;
using components::overflow::MenuItem;

namespace test_chrome {
KELVO_ACTION(test_chrome, Do);
}  // namespace test_chrome

namespace {

/// Renders what a test wants, in a window of the kit.
struct Content : View {
  Element render(Window& window) override { return make(window); }
  std::function<Element(Window&)> make;
};

class Chrome : public testing::Test {
 protected:
  Chrome() { gallery::init(false); }
  TestWindow open(std::function<Element(Window&)> make, Size size = {800, 300}) {
    auto content = ui_kit::open_window<Content>({.size = size},
                                                [](Window&) { return make_entity<Content>(); });
    content.update([&](Content& it) { it.make = std::move(make); });
    content.notify();
    desktop.settle();
    return desktop.window();
  }
  TestApp desktop;
  int done = 0;
};

TEST_F(Chrome, TitleBarMovesTheWindowAndHoldsItsButtons) {
  auto window = open([](Window&) {
    return chrome::TitleBar{.center = div().id("middle").child("Page 2 of 6"),
                            .menus = chrome::TitleBar::Menus::Compact};
  });
  EXPECT_NEAR(window.bounds("middle").center().x, 400, 1);

  auto is_maximized = [&] { return window.find(Role::Button, tr("chrome.restore")).has_value(); };
  Point logo{22, 20};
  window.click(logo, 2);
  EXPECT_FALSE(is_maximized());
  window.click({200, 20}, 2);
  EXPECT_TRUE(is_maximized());
  window.click("maximize");
  EXPECT_FALSE(is_maximized());
  window.request(Role::Button, tr("chrome.maximize"));
  EXPECT_TRUE(is_maximized());
  window.request(Role::Button, tr("chrome.close"));
  EXPECT_FALSE(window.is_open());
}

TEST_F(Chrome, NarrowRowsFoldIntoMoreAndComeBackInTheSameFrame) {
  auto window = open([this](Window&) {
    std::vector<components::overflow::OverflowItem> items;
    for (const char* name : {"one", "two", "three"}) {
      SharedString label{std::string_view(name)};
      items.push_back(
          {widgets::IconButton{.id = label, .icon = "icons/save.svg", .tip = Tip{label}},
           {MenuItem{
               .kind = MenuItem::Kind::Action, .label = label, .action = test_chrome::Do{}}}});
    }
    return row()
        .fill()
        .on_action<test_chrome::Do>([this] { ++done; })
        .child(components::overflow::OverflowRow{
            .id = "tools", .items = std::move(items), .start_aligned = true});
  });
  auto action = app().on_action<test_chrome::Do>([this] { ++done; });
  auto shown = [&] {
    std::vector<std::string> names;
    for (const char* name : {"one", "two", "three", "more-button"})
      if (window.has(name)) names.emplace_back(name);
    return names;
  };
  EXPECT_THAT(shown(), testing::ElementsAre("one", "two", "three"));
  auto frames = window.frames();
  window.resize({91, 300});
  EXPECT_THAT(shown(), testing::ElementsAre("one", "more-button"));
  EXPECT_EQ(window.frames(), frames + 1);

  window.click("more-button");
  window.request(Role::MenuItem, "three");
  EXPECT_EQ(done, 1);
  window.resize({92, 300});
  EXPECT_THAT(shown(), testing::ElementsAre("one", "two", "three"));
}

TEST_F(Chrome, SegmentsByKeysPointerAndScreenReader) {
  size_t chosen = 0;
  auto window = open([&](Window&) {
    return components::segmented::SegmentedControl{
        .id = "side",
        .options = {{"Left"}, {"Centre"}, {"Right"}},
        .selected = chosen,
        .on_change = [&](size_t index, Window& it) { chosen = index, it.refresh(); }};
  });
  std::pair<const char*, size_t> steps[] = {{"right", 1}, {"ctrl-right", 1}, {"end", 2},
                                            {"down", 2},  {"up", 1},         {"home", 0}};
  window.press("tab");
  for (auto [key, expected] : steps) {
    window.press(key);
    EXPECT_EQ(chosen, expected) << key;
  }
  window.click("segment-2");
  EXPECT_EQ(chosen, 2u);
  window.request(Role::Tab, "Centre");
  EXPECT_EQ(chosen, 1u);
}

TEST_F(Chrome, LabelsShortenAndThenDisappear) {
  float width = 200;
  auto window = open([&](Window&) {
    return row().width(width).child(div().id("label").flex().min_width(0).child(
        fit::FitLabel{.id = "fit", .text = "A rather long label", .collapse_below = 60}));
  });
  auto has_tooltip = [&] {
    window.move_to({790, 290}).update([](Window& it) { it.refresh(); }).hover("label");
    desktop.advance(2s);
    auto texts = window.text();
    return texts.find("label", texts.find("label") + 1) != std::string::npos;
  };
  EXPECT_FALSE(has_tooltip());
  width = 80;
  EXPECT_TRUE(has_tooltip());
  width = 50;
  EXPECT_FALSE(has_tooltip()) << window.tree();
  EXPECT_EQ(window.text("label"), "");
}

TEST_F(Chrome, TourGoesFromPartToPart) {
  using namespace components::tour;
  auto tour = make_entity<Tour>();
  std::vector<bool> skipped;
  auto end =
      subscribe<TourFinished>(tour, [&](const TourFinished& it) { skipped.push_back(it.skipped); });
  auto part = [this](const char* name, float x) {
    SharedString id{std::string_view(name)};
    return div()
        .id(id)
        .absolute()
        .left(x)
        .top(20)
        .size(40)
        .focusable()
        .role(Role::Button)
        .on_layout(anchor(id))
        .on_click([this] { ++done; });
  };
  auto window = open([&](Window&) {
    return div().relative().fill().child(part("first", 20)).child(part("last", 740)).child(tour);
  });
  auto start = [&](std::vector<TourStep> steps) {
    window.update(
        [&](Window& it) { tour.update([&](Tour& t) { t.start(std::move(steps), it); }); });
  };
  window.press("tab");
  start({{"first", "One", "..."}, {"last", "Two", "..."}});
  desktop.advance(300ms);
  EXPECT_GT(window.bounds("coach").left(), 60);
  window.press("left right");
  desktop.advance(300ms);
  EXPECT_LT(window.bounds("coach").right(), 740);
  EXPECT_NE(window.text("coach").find(tr("tour.done").str()), std::string::npos);
  window.click({40, 40});
  EXPECT_EQ(done, 0) << "the rest of the window is out of reach";
  window.click({760, 40});
  EXPECT_EQ(done, 1) << "what is explained is not";
  window.click("tour-next");
  EXPECT_TRUE(window.element("first").access.focused);

  start({{"first", "One", "..."}});
  window.press("escape");
  start({{"missing", "One", "..."}});
  EXPECT_FALSE(window.has("coach"));
  EXPECT_THAT(skipped, testing::ElementsAre(false, true));
}

TEST(Tour, PutsItsCardWhereThereIsRoom) {
  using components::tour::place_card;
  struct {
    const char* name;
    Bounds part;
    Point expected;
  } cases[] = {{"right", {{100, 50}, {40, 40}}, {156, 50}},
               {"left", {{700, 50}, {40, 40}}, {384, 50}},
               {"below", {{0, 50}, {800, 40}}, {250, 106}},
               {"above", {{0, 500}, {800, 40}}, {250, 294}},
               {"inside", {{100, 590}, {40, 40}}, {156, 402}}};
  for (auto& it : cases) EXPECT_EQ(place_card(it.part, {800, 600}), it.expected) << it.name;
  EXPECT_EQ(place_card({{0, 0}, {200, 40}}, {250, 600}).x, 8);
}

}  // namespace
