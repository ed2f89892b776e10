#pragma once

#include <map>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/letter_shape.h"

namespace pdf_editor::pdf::fonts {

using DrawnLetters = std::map<char32_t, LetterShape>;

/// A font that stands in for another one.
struct StandIn {
  FontLook look;
  double scale = 1;       ///< of the size, for letters of the same height
  double difference = 1;  ///< as a part of the ink
};
/// The built-in font that draws these letters most alike: one of those that `may_be`. Nothing when
/// there are too few letters to tell.
std::optional<StandIn> nearest_built_in(const DrawnLetters& letters, bool (*may_be)(FontLook));

}  // namespace pdf_editor::pdf::fonts
