#include "ui/palette.h"

#include <gtest/gtest.h>

#include "ui/brand.h"

using namespace framework;
using namespace ui;

namespace {

TEST(Palette, CanBeRead) {
  for (bool dark : {false, true}) {
    const Palette& colors = palette(dark);
    for (Hsla background :
         {colors.focus_ring_inner, colors.surface_raised, colors.field_background}) {
      SCOPED_TRACE(dark ? "dark" : "light");
      EXPECT_GE(contrast(colors.text, background), 7);
      EXPECT_GE(contrast(colors.text_muted, background), 4.5f);
      EXPECT_GE(contrast(colors.primary_text, background), 4.3f);
      EXPECT_GE(contrast(colors.focus_ring_outer, background), 3);
    }
    EXPECT_GE(contrast(colors.on_primary, colors.primary), 4.5f);
    EXPECT_GE(contrast(colors.on_danger, colors.danger_button), 4.5f);
  }
  EXPECT_EQ(color_text(palette(true).primary_text), "#de7073ff");
}

TEST(Palette, MakesWhatABrandLeavesOut) {
  brand::Override yellow[] = {{"primary.background", "#FFEE00"},
                              {"primary.hover.background", "#fe0"}};
  Palette colors = make_palette(false, yellow);
  EXPECT_LT(colors.on_primary.l, 0.1f);
  EXPECT_NEAR(colors.primary_hover.l, colors.primary.l - 0.06f, 1e-5f);
  EXPECT_GE(contrast(colors.primary_text, white()), 4.5f);
  EXPECT_EQ(color_text(make_palette(true, {}).primary), "#cf3236ff");
}

}  // namespace
