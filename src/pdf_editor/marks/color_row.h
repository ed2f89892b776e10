#pragma once

#include "framework/window.h"
#include "pdf_editor/marks/mark_tools.h"
#include "ui_component/handler.h"

namespace pdf_editor::marks {

/// A round spot of colour in a ring that tells whether it is the present one.
framework::Container swatch(Rgb color, bool selected);

/// The colours that marks can have, those chosen last among them, and any other.
struct ColorRow {
  SharedString name;  ///< of the row, for its ids: "mark"
  std::optional<Rgb> current = {};
  bool enabled = true;
  ui_component::Handler<Rgb> on_choose = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace pdf_editor::marks
