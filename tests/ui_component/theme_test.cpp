/*
 * Follows a theme from text to the colours in use: parsing single colours and gradients, deriving
 * the full set from a few given ones, then switching and replacing themes in a running
 * application. The parsing tests are tables of input and expected result or error. The later tests
 * work on global state, so they create a test application and initialise the components before
 * they touch a theme. A last check loads the icons that the components name.
 */
#include "ui_component/theme/theme.h"

#include <gmock/gmock.h>

#include <set>

#include "framework/testing.h"
#include "ui_component/icon.h"
#include "ui_component/init.h"
#include "ui_component/theme/color.h"

using namespace framework;
using namespace ui_component::theme;

namespace {

TEST(ThemeColor, ReadsColors) {
  // Opacity is a percentage scaled to a byte: 60 gives 153, or 99 in hex, and 50 gives 127.5,
  // rounded up to 80. A negative one is clamped to zero and an unreadable one ignored, but 101 is
  // an error. A shade that does not exist, such as 550, falls back to 500. Trailing space is
  // accepted, leading space before a name is not.
  struct {
    const char *text, *color;  ///< or the error
  } cases[] = {
      {"neutral-200/60", "#e5e5e599"},
      {"Red-500", "#ef4444ff"},
      {"red", "#ef4444ff"},
      {"red-550", "#ef4444ff"},
      {"red-500-600", "#ef4444ff"},
      {"red/x", "#ef4444ff"},
      {"red-500/-20", "#ef444400"},
      {"white/50", "#ffffff80"},
      {"black-300", "#000000ff"},
      {"#3b82f640", "#3b82f640"},
      {"#abc ", "#aabbccff"},
      {"", "Empty color name"},
      {"-500", "Empty color name"},
      {"slate-500", "Invalid color name"},
      {" red", "Invalid color name"},
      {"red-500/101", "Invalid color opacity"},
  };
  for (auto& it : cases) {
    auto color = try_parse_color(it.text);
    EXPECT_EQ(color ? color_text(*color) : color.error(), it.color) << it.text;
  }
  EXPECT_FALSE(try_parse_color("#12345"));
}

TEST(ThemeColor, ReadsGradients) {
  // Without a direction the angle is 180, and -90 degrees is turned into 270. Stop positions are
  // clamped to the range 0 to 1 but not sorted, so 150% and -10% give 1 and 0 in that order.
  struct {
    const char* text;
    float angle, from, to;
  } cases[] = {
      {"linear-gradient(#000, #fff)", 180, 0, 1},
      {"LINEAR-GRADIENT(-90DEG, #000, #FFF)", 270, 0, 1},
      {"linear-gradient(to left top, #000 150%, #fff -10%)", 315, 1, 0},
      {" linear-gradient(to top right, red-500 10%, blue 90%) ", 45, 0.1f, 0.9f},
  };
  for (auto& it : cases) {
    auto fill = parse_fill(it.text);
    ASSERT_TRUE(fill) << it.text << ": " << fill.error();
    EXPECT_EQ(fill->angle, it.angle) << it.text;
    EXPECT_FLOAT_EQ(fill->stops[0].position, it.from) << it.text;
    EXPECT_FLOAT_EQ(fill->stops[1].position, it.to) << it.text;
    // Code that can show only a plain colour uses this one, so it has to match the first stop.
    EXPECT_EQ(fill->color, fill->stops[0].color) << it.text;
  }
  // Only the start of each message is compared. An angle needs its unit, so a bare 45 is refused.
  for (auto [text, error] : std::initializer_list<std::pair<const char*, const char*>>{
           {"radial-gradient(#000, #fff)", "Unsupported background value"},
           {"linear-gradient(#000", "Unsupported background value"},
           {"linear-gradient(#000)", "Expected linear-gradient with two color stops"},
           {"linear-gradient(45, #000, #fff)", "Unsupported linear-gradient angle: 45"},
           {"linear-gradient(to top bottom, #000, #fff)",
            "Unsupported linear-gradient direction: top bottom"},
           {"linear-gradient(#000, 50%)", "Expected color in linear-gradient color stop"},
       }) {
    auto fill = parse_fill(text);
    EXPECT_THAT(fill ? "" : fill.error(), testing::StartsWith(error)) << text;
  }
}

TEST(ThemeColors, FollowFromTheGivenOnes) {
  ThemeConfig config;
  config.colors = {{"primary.background", "linear-gradient(#ff0000, #0000ff)"},
                   {"border", "#00ff00"},
                   {"link", "linear-gradient(#000, #fff)"},  // takes no gradient
                   {"selection.background", "#123456"}};
  // The slider takes over the primary gradient whole. The caret can hold only one colour and takes
  // the first stop, red. The link is given a gradient it cannot hold, so it ends up with that red
  // too, not with the black of its own first stop.
  ThemeColors colors = derive_colors(config);
  EXPECT_TRUE(colors.slider_background.is_gradient);
  EXPECT_EQ(colors.caret, rgb(0xff0000));
  EXPECT_EQ(colors.link, rgb(0xff0000));
  EXPECT_EQ(colors.status_bar_border, rgb(0x00ff00));
  // The selection was given as an opaque colour and is made translucent, since text has to stay
  // readable through it.
  EXPECT_FLOAT_EQ(colors.selection_background.color.a, 0.3f);
  EXPECT_EQ(colors.background.color, white());
}

TEST(Theme, FollowsTheDesktopUntilTheUserChooses) {
  TestApp desktop;
  ui_component::init();
  set_appearance(AppearanceSetting::FollowSystem);
  EXPECT_FALSE(Theme::global().is_dark());
  EXPECT_EQ(ThemeRegistry::global().by_name().size(), 2u);

  desktop.set_appearance(Appearance::Dark);
  // The test tells the theme about the new desktop appearance itself. Both the component theme and
  // the one of the base layer must turn dark.
  follow_system_appearance();
  EXPECT_TRUE(Theme::global().is_dark());
  EXPECT_TRUE(ui_base::theme::Theme::current().is_dark);
  set_appearance(AppearanceSetting::Light);
  // The desktop is still dark here, so this call would bring the dark theme back if the user's
  // choice did not come first.
  follow_system_appearance();
  EXPECT_FALSE(Theme::global().is_dark());
}

TEST(Theme, TakesOverAChangedDefinition) {
  TestApp desktop;
  ui_component::init();
  // A copy keeps the name, so adding it replaces the definition in use instead of adding another
  // theme. The active theme must then change without being chosen again.
  ThemeConfig config = *Theme::global().light;
  config.radius = 3;
  config.colors["border"] = "#123456";
  update_global<ThemeRegistry>([&](ThemeRegistry& registry) { registry.add(config); });
  EXPECT_EQ(Theme::global().radius, 3);
  EXPECT_EQ(Theme::global().colors.border, rgb(0x123456));
}

TEST(Icons, AreAllThere) {
// Expands to one check for each icon in the list, so a missing file is reported by its name. The
// path is joined from string literals at compile time.
#define X(name, file) EXPECT_TRUE(load_icon("icons/" file ".svg")) << file;
  KELVO_KIT_ICONS(X)
#undef X
  EXPECT_EQ(ui_component::icon::path(ui_component::IconName::Undo2), "icons/undo-2.svg");
}

}  // namespace
