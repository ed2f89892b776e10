#pragma once

#include "framework/container.h"
#include "framework/window.h"
#include "pdf_engine/text_edit/editable_page.h"
#include "ui_component/handler.h"

namespace pdf_editor::content_edit {

using text_edit::Colour;

framework::Hsla shown_colour(Colour colour);

/// For what is pressed beside a text: that keeps the focus.
void leave_focus(const framework::PressEvent& event, framework::Window& window);

/// The colours that a text can have, and the one that it had.
struct ColourSwatches {
  framework::ElementId id;
  Colour selected;
  std::optional<Colour> original = {};
  bool folded = false;  ///< one swatch that opens the others
  ui_component::Handler<Colour> on_choose = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace pdf_editor::content_edit
