#pragma once

#include <array>
#include <string>
#include <string_view>

namespace pdf_editor::pdf::acroform {

/// How the text of a field looks: "/Helv 12 Tf 0 g".
struct DefaultAppearance {
  std::string font;               ///< the name among the form's fonts, as written; may be empty
  float size = 0;                 ///< 0: as large as fits
  std::array<float, 3> colour{};  ///< red, green, blue, from 0 to 1

  /// Never fails: what is missing or makes no sense stays at its default.
  static DefaultAppearance parse(std::string_view text);
};

}  // namespace pdf_editor::pdf::acroform
