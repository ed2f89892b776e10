#pragma once

#include <array>
#include <optional>

#include "pdf_engine/fonts/letter_shape.h"

namespace pdf_editor::pdf::fonts {

/// A letter stretched to a square, upright: how much ink each part of it has.
struct Sketch {
  static constexpr size_t side = 10;
  std::array<float, side * side> ink{};
  float slimness = 0;  ///< logarithm of its height, as a part of its width
};
/// As it fills its box, and as most of its ink lies: swashes reach far out.
using Sketches = std::array<Sketch, 2>;

/// Nothing when there is no ink.
std::optional<Sketches> sketches_of(const LetterShape& shape);
/// 0 for the same letter; those of another font are below 1, most others above.
float difference_of(const Sketches& one, const Sketches& other);

}  // namespace pdf_editor::pdf::fonts
