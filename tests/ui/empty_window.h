#pragma once

#include "framework/testing.h"
#include "ui/brand.h"
#include "ui_component/init.h"
#include "ui_kit/open_window.h"

/// For sheets and tools that need a window, whatever it shows.
inline framework::TestWindow open_empty_window(framework::TestApp& desktop,
                                               framework::Size size = {800, 600}) {
  struct Nothing : framework::View {
    framework::Element render(framework::Window&) override { return framework::div(); }
  };
  ui_component::init();
  ui::brand::install_themes("Test");
  ui_kit::open_window({.size = size},
                      [](framework::Window&) { return framework::make_entity<Nothing>(); });
  desktop.set_reduced_motion(true);
  return desktop.window();
}
