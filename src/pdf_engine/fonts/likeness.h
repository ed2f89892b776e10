#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/letter_shape.h"

namespace pdf_editor::pdf::fonts {

using DrawnLetters = std::map<char32_t, LetterShape>;

/// A font that stands in for another one.
struct StandIn {
  FontLook look;
  double scale = 1;       ///< of the size, for letters of the same height
  double high_scale = 1;  ///< the same for capitals, digits and what is as high
  double difference = 1;  ///< as a part of the ink
  std::string name = {};  ///< of an installed font; empty: a built-in one
};
/// The fonts that draw these letters most alike, among those that `may_be`: an installed one, if
/// there is one that comes nearer, and a built-in one. None when there are too few letters to
/// tell.
std::vector<StandIn> stand_ins(const DrawnLetters& letters,
                               const std::function<bool(const FontLook&)>& may_be);

}  // namespace pdf_editor::pdf::fonts
