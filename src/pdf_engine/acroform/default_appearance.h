#pragma once

#include <string>
#include <string_view>

#include "pdf_engine/acroform/colour.h"

namespace pdf_editor::pdf::acroform {

/// How the text of a field looks: "/Helv 12 Tf 0 g".
struct DefaultAppearance {
  std::string font;  ///< the name among the form's fonts, as written; may be empty
  float size = 0;    ///< 0: as large as fits
  Colour colour;

  /// Never fails: what is missing or makes no sense stays at its default.
  static DefaultAppearance parse(std::string_view text);
  std::string write() const;
};

}  // namespace pdf_editor::pdf::acroform
