#pragma once

#include "pdf_engine/fonts/appearance_font.h"

namespace pdf_editor::pdf::fonts {

/// A line as its characters stand from left to right: fonts draw them in that order. Only text with
/// letters of a script that runs the other way differs.
struct VisualOrder {
  std::string text;
  std::string joined;  ///< the same with Arabic letters in the forms that they take in a word

  const std::string& in(const AppearanceFont& font) const {
    return font.can_show(joined) ? joined : text;
  }
};
VisualOrder visual_order(std::string_view line);

/// A line of a paragraph whose order is that of the paragraph: it may begin with a word that is
/// read the other way.
std::string as_part_of(std::string_view paragraph, std::string line);

}  // namespace pdf_editor::pdf::fonts
