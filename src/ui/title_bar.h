#pragma once

#include <vector>

#include "framework/container.h"
#include "ui/overflow_row.h"

namespace ui::chrome {

/// Minimise, maximise or restore, and close, at the right end of a title bar.
struct CaptionButtons {
  framework::Element render(framework::Window& window) const;
};

/// The application's menus as a row of buttons, or behind one.
struct MenuStrip {
  bool compact = false;
  framework::Element render(framework::Window& window) const;
};

/// Lets keys open the menus from everywhere inside `content`: F10, Alt, and Alt with a menu's
/// letter, which is underlined while Alt is held.
framework::Container with_menu_keys(framework::Container content);

/// The top of every window: it moves the window, holds the menus and the window's buttons.
struct TitleBar {
  std::vector<framework::Element> leading = {};  ///< after logo and menus
  framework::Element center = {};
  std::vector<components::overflow::OverflowItem> trailing = {};
  enum class Menus : uint8_t { None, Strip, Compact } menus = Menus::None;
  bool transparent = false;
  bool pin_center = false;  ///< the centre never shrinks

  framework::Element render(framework::Window& window);
};

}  // namespace ui::chrome
