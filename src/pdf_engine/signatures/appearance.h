#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "pdf_engine/content/marks/drawing.h"

namespace pdf_editor::sign {

/// What the box of a visible signature shows.
struct SignatureLook {
  using Hand = decltype(content::marks::Signature::look);

  std::vector<std::string> lines;  ///< the signer's name first
  std::optional<Hand> hand;        ///< drawn, or a picture; it takes the place of the large name
};

/// False when the picture cannot be read. `font` gets what it has to show.
bool draw_signature(const SignatureLook& look, const engine::Rect& box,
                    content::marks::Drawing& drawing, pdf::fonts::AppearanceFont& font,
                    pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::sign
