#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/letter_shape.h"

namespace pdf_editor::pdf::fonts {

using DrawnLetters = std::map<char32_t, LetterShape>;

/// A font that stands in for another one.
struct StandIn {
  FontLook look;
  double scale = 1;        ///< of the size, for letters of the same height
  double high_scale = 1;   ///< the same for capitals, digits and what is as high
  double stretch = 1;      ///< of the widths, besides
  double difference = 1;   ///< as a part of the ink
  std::string name = {};   ///< of an installed font; empty: a built-in one
  bool is_unlike = false;  ///< anybody sees that its letters come from another font

  /// By the shapes of letters, not only guessed.
  bool is_measured() const { return difference < 1; }
};
/// How surprising a font of this look would be, as a part of the ink; nothing if it cannot be one.
using Surprise = std::function<std::optional<double>(const FontLook&)>;
/// The fonts that draw these letters most alike: a few installed ones, if they come nearer, and a
/// built-in one. None when there are too few letters to tell.
std::vector<StandIn> stand_ins(const DrawnLetters& letters, const Surprise& surprise);

/// How an installed font would do; nothing if it is not there, or there are too few letters to
/// tell.
std::optional<StandIn> likeness(const DrawnLetters& letters, std::string_view name,
                                const FontLook& look);

/// How much people see of the difference between letters and those that stand in for others of the
/// same font: nothing of how thin strokes lie beside each other, more of weight and slant. 0 when
/// there are no letters to tell.
double seen_difference(const DrawnLetters& letters, const StandIn& other);

/// How thick the lying strokes of East Asian letters are beside the standing ones: about 1 where
/// the letters have no serifs, clearly less where they do. Nothing when there are too few to tell.
std::optional<double> evenness_of_strokes(const DrawnLetters& letters);

}  // namespace pdf_editor::pdf::fonts
