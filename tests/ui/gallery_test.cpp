#include "ui/gallery/gallery.h"

#include <gtest/gtest.h>

#include "framework/testing.h"
#include "ui_component/theme/theme.h"
#include "ui_kit/open_window.h"

using namespace framework;

namespace {

// The gallery has every element of the kit: what holds for its pages holds for the kit.
TEST(Gallery, EveryControlTellsItsNameAndRests) {
  TestApp desktop;
  ui::gallery::init(false);
  for (const auto& page : ui::gallery::pages()) {
    SCOPED_TRACE(page.name);
    ui_kit::open_window({.size = {1180, 1008}}, page.make);
    desktop.settle();
    auto window = desktop.window(desktop.window_count() - 1);
    for (const auto& element : window.elements())
      if (element.access.focusable)
        EXPECT_FALSE(element.access.name.empty() && element.text.empty()) << element.path;

    ui_component::theme::set_appearance(ui_component::theme::AppearanceSetting::Dark);
    desktop.settle();
    window.close();
    ui_component::theme::set_appearance(ui_component::theme::AppearanceSetting::Light);
  }
}

}  // namespace
