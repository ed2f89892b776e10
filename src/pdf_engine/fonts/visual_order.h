#pragma once

#include <span>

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

/// Gives the lines of a paragraph its order: they may begin with a word that is read the other way.
void read_as_part_of(std::string_view paragraph, std::span<std::string> lines);

}  // namespace pdf_editor::pdf::fonts
