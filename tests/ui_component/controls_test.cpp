/*
 * Drives buttons, switches, checkboxes, progress bars and sliders on a simulated desktop, as a
 * user or a screen reader would. A builder lambda draws the controls from variables or a state
 * entity; handlers change these or add a word to `told`, and the assertions read the accessibility
 * data, the state and the order in `told`. The last two tests do without a window and call the
 * slider state and the word search directly.
 */
#include <gmock/gmock.h>

#include "framework/testing.h"
#include "ui_component/button.h"
#include "ui_component/checkbox.h"
#include "ui_component/init.h"
#include "ui_component/label.h"
#include "ui_component/progress.h"
#include "ui_component/slider.h"
#include "ui_component/switch.h"

using namespace framework;
using namespace ui_component;

namespace {

class Controls : public testing::Test {
 protected:
  Controls() { ui_component::init(); }

  TestApp desktop;
  std::vector<std::string> told;
};

TEST_F(Controls, WorkByKeysAloneAndTellTheirState) {
  // Both live outside the builder, which reads them anew at a redraw; without `refresh` a
  // handler's change would not show.
  bool is_on = false;
  auto box = checkbox::CheckboxState::Indeterminate;
  auto window = desktop.show([&](Window&) {
    return column()
        .child(button::Button{
            .id = "save", .label = "Save", .on_click = [&] { told.push_back("save"); }})
        .child(button::Button{.id = "gone", .label = "Gone", .disabled = true})
        .child(
            switches::Switch{.id = "menus",
                             .checked = is_on,
                             .label = "Menus",
                             .on_change = [&](bool on, Window& it) { is_on = on, it.refresh(); }})
        .child(checkbox::Checkbox{
            .id = "cover", .state = box, .label = "Cover", .on_change = [&](bool on, Window& it) {
              box = checkbox::checked(on), it.refresh();
            }});
  });
  EXPECT_EQ(window.find(Role::CheckBox, "Cover")->access.toggled, Toggled::Mixed);
  // Tab passes over the disabled "Gone", so the stops are Save, Menus and Cover. The mixed box
  // becomes On.
  window.press("tab enter tab space tab space");
  EXPECT_THAT(told, testing::ElementsAre("save"));
  EXPECT_EQ(window.find(Role::Switch, "Menus")->access.toggled, Toggled::On);
  EXPECT_EQ(window.find(Role::CheckBox, "Cover")->access.toggled, Toggled::On);
  // Cover is On here: two separate toggles would end at On again, so Off proves that the pair
  // counted once.
  window.click("cover", 2).request(Role::Switch, "Menus");  // a double click means it once
  EXPECT_EQ(window.find(Role::Switch, "Menus")->access.toggled, Toggled::Off);
  EXPECT_EQ(window.find(Role::CheckBox, "Cover")->access.toggled, Toggled::Off);
}

TEST_F(Controls, DisabledOnesKeepTheirFocusAndShieldWhatLiesBehind) {
  bool disabled = false;
  auto window = desktop.show([&](Window&) {
    auto tell = [this](const char* what) { return [this, what] { told.push_back(what); }; };
    return column()
        .id("behind")
        .on_click(tell("behind"))
        .child(button::Button{
            .id = "one", .label = "One", .disabled = disabled, .on_click = tell("one")})
        .child(switches::Switch{
            .id = "two", .name = "Two", .disabled = disabled, .on_change = tell("two")})
        .child(button::Button{.id = "three", .label = "Three", .on_click = tell("three")});
  });
  window.press("tab");
  // The focus is taken while "one" is still enabled, because Tab would skip it afterwards.
  disabled = true;
  window.update([](Window& it) { it.refresh(); });
  // A click that fell through would reach the column and tell "behind"; Enter goes to a disabled
  // button that still has the focus.
  window.click("one").click("two").press("enter");
  EXPECT_THAT(told, testing::IsEmpty());
  EXPECT_TRUE(window.element("one").access.focused);
  window.press("tab enter");  // goes on from there
  EXPECT_THAT(told, testing::ElementsAre("three"));
}

TEST_F(Controls, ProgressTellsWhatItKnows) {
  auto window = desktop.show([](Window&) {
    return column()
        .child(progress::Progress{.id = "copy", .value = 150, .name = "Copying"})
        .child(progress::Progress{.id = "work", .name = "Working"});
  });
  // 150 is cut to 100, and a bar without a value has no number, not 0.
  EXPECT_EQ(window.find(Role::ProgressIndicator, "Copying")->access.number, 100);
  EXPECT_FALSE(window.find(Role::ProgressIndicator, "Working")->access.number);
  desktop.set_reduced_motion(true);
  window.update([](Window& it) { it.refresh(); });
  // Read after the refresh, so that the frame drawn for it is not counted.
  auto frames = window.frames();
  desktop.advance(1s);
  EXPECT_EQ(window.frames(), frames);
}

class SliderTest : public Controls {
 protected:
  /// A slider from x = 0 to 200, and what it tells.
  TestWindow show(slider::SliderOptions options) {
    state = make_entity<slider::SliderState>(std::move(options));
    events = subscribe<slider::SliderEvent>(state, [this](const slider::SliderEvent& event) {
      bool commits = event.kind == slider::SliderEvent::Kind::Commit;
      told.push_back(fmt::format("{}{}", event.value.value, commits ? "!" : ""));
    });
    return desktop.show(
        [this](Window&) {
          return row().width(200).child(slider::Slider{.state = state, .name = "Size"});
        },
        {300, 100});
  }
  float value() { return state->value().value; }

  Entity<slider::SliderState> state;
  Subscription events;
};

TEST_F(SliderTest, ByKeysAndScreenReader) {
  auto window = show({.min = 0, .max = 95, .step = 10, .value = {50}});
  // The cases are a chain: each starts where the one before ended. From 95, left leads to 90, the
  // next multiple of the step, not to 85.
  struct {
    const char* key;
    float expected;
  } steps[] = {{"right", 60}, {"down", 50},   {"shift-right", 50}, {"end", 95},
               {"home", 0},   {"pageup", 95}, {"pageup", 95},      {"left", 90}};
  window.press("tab");
  for (auto [key, expected] : steps) {
    window.press(key);
    EXPECT_EQ(value(), expected) << key;
  }
  // The keys have told their values too. From 90 one step down gives 80, and the 31 asked for is
  // rounded to 30.
  told.clear();
  window.request(Role::Slider, "Size", {AccessAction::Decrement});
  window.request(Role::Slider, "Size", {AccessAction::SetValue, 31.0});
  EXPECT_THAT(told, testing::ElementsAre("80", "80!", "30", "30!"));
  EXPECT_EQ(window.find(Role::Slider, "Size")->access.number, 30);
}

TEST_F(SliderTest, ByPointer) {
  auto window = show({.value = {50}});
  float y = window.bounds("knob-1").center().y;
  // The knob for 50 is centred at x = 100 of 200; a press taken as a place would give 52.
  window.press_at({104, y}).release_at({104, y});
  EXPECT_THAT(told, testing::IsEmpty()) << "a press on the knob moves nothing";
  window.press_at({20, y});
  // A held pointer may leave the slider: its height does not matter, x = 400 is cut to 100, and
  // the commit comes with the release.
  window.move_to({60, y + 80}).move_to({400, y}).release_at({400, y});
  EXPECT_THAT(told, testing::ElementsAre("10", "30", "100", "100!"));
  window.move_to({20, y});
  EXPECT_EQ(value(), 100);
}

TEST_F(SliderTest, ThumbsOfARangeDoNotPass) {
  auto window = show({.value = {.value = 80, .start = 20}});
  float y = window.bounds("knob-1").center().y;
  // x = 190 would mean 95, but the start stops at the end's 80.
  window.drag({40, y}, {190, y});
  EXPECT_EQ(state->value(), (slider::SliderValue{.value = 80, .start = 80}));
  window.press("tab home");
  EXPECT_EQ(value(), 80) << "keys move the end, not below the start";
}

TEST(SliderState, MapsValuesToPlaces) {
  TestApp desktop;
  using slider::SliderState;
  using enum SliderState::Thumb;
  // `to` is a place along the track, from 0 to 1, for the end thumb.
  auto drag = [](slider::SliderOptions options, float to) {
    auto state = make_entity<SliderState>(std::move(options));
    state.update([&](SliderState& it) { it.drag_to(to, End); });
    return state;
  };
  using ui_base::slider::SliderMapping;
  // Halfway on this scale is the root of 1 times 1000, about 31.62; step 0 leaves it unrounded.
  auto logarithmic = drag(
      {.min = 1, .max = 1000, .step = 0, .mapping = {.kind = SliderMapping::Kind::Logarithmic}},
      0.5f);
  EXPECT_NEAR(logarithmic->value().value, 31.62f, 0.01f);
  EXPECT_NEAR(logarithmic->fraction(End), 0.5f, 1e-4f);
  // A range without length has no places to tell apart: the value stays 5 and the fraction is 0.
  auto empty = drag({.min = 5, .max = 5, .value = {5}}, 0.7f);
  EXPECT_EQ(empty->value().value, 5);
  EXPECT_EQ(empty->fraction(End), 0);
  auto coarse = drag({.max = 10, .step = 3}, 0);
  // From 0 the steps lead to 3, 6, 9 and then 10, where the remaining ones change nothing.
  coarse.update([](SliderState& it) { it.step_by(10); });
  EXPECT_EQ(coarse->value().value, 10) << "the last step is a shorter one";
}

TEST(Label, MarksWordsInAnyCase) {
  using Places = std::vector<std::pair<size_t, size_t>>;
  // A place is a pair of start and end, counted in bytes, and places may overlap.
  EXPECT_EQ(places_of("aa", "aAaA"), (Places{{0, 2}, {1, 3}, {2, 4}}));
  // "Ä" and "ä" take two bytes, so the three bytes from 1 to 4 are one match of two letters.
  EXPECT_EQ(places_of("ÄR", "Bär, är"), (Places{{1, 4}, {6, 9}}));
  EXPECT_EQ(places_of("b", "ab", true), Places());
  EXPECT_EQ(places_of("", "ab"), Places());
}

}  // namespace
