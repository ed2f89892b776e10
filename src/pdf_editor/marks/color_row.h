#pragma once

#include "framework/window.h"
#include "pdf_editor/marks/mark_tools.h"
#include "ui_component/handler.h"
#include "ui_component/menu/popup_menu.h"

namespace pdf_editor::marks {

/// The colours that marks can have, those chosen last among them, and any other.
struct ColorRow {
  SharedString name;  ///< of the row, for its ids: "mark"
  std::optional<Rgb> current = {};
  bool enabled = true;
  bool opens_picker = false;  ///< for any other colour, now
  ui_component::Handler<Rgb> on_choose = {};

  framework::Element render(framework::Window& window) const;
};

/// The same colours as entries of a menu. `choose(color)` makes what each of them does; `any` leads
/// to all others.
using ChooseColor = std::function<std::function<void(framework::Window&)>(Rgb)>;
void add_colors(ui_component::menu::PopupMenu& menu, std::optional<Rgb> current,
                const ChooseColor& choose, std::function<void(framework::Window&)> any = {});

}  // namespace pdf_editor::marks
