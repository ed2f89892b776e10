#pragma once

#include <string_view>

#include "pdf_engine/fonts/appearance_font.h"

namespace pdf_editor::pdf::acroform {

enum class TextFlow : uint8_t { Line, Lines, Cells };

/// The room that a widget has for its text.
struct TextRoom {
  float width = 1, height = 1;  ///< of the widget, as its text runs
  float margin = 0;             ///< what its border takes on each side
  TextFlow flow = TextFlow::Line;

  float edge() const { return 2 + margin; }  ///< between the widget's side and the text
  float line_width() const { return std::max(width - 2 * edge(), 1.f); }
};

/// How large the letters of a text are where the form does not say: as high as the widget allows,
/// and smaller until the text fits.
float letter_size(const fonts::AppearanceFont& font, std::string_view text, const TextRoom& room);

/// Whether the widget shows all of a text with letters of this size.
bool has_room(const fonts::AppearanceFont& font, std::string_view text, float size,
              const TextRoom& room);

constexpr float line_spacing = 1.15f;  ///< of several lines, times the size of the letters

}  // namespace pdf_editor::pdf::acroform
