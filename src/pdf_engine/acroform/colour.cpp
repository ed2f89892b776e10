/*
 * Takes one, three or four numbers as a colour held to the range 0 to 1, and gives it back as an
 * RGB triple or as operands and operator for fills and strokes.
 */
#include "pdf_engine/acroform/colour.h"

#include <algorithm>

#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf::acroform {
namespace {

std::string operation(const Colour& colour, std::string_view grey, std::string_view rgb,
                      std::string_view inks) {
  std::string text;
  for (size_t i = 0; i < colour.count; ++i) text += write::fmt_number(colour.parts[i]) + " ";
  return text.append(colour.count == 1 ? grey : colour.count == 3 ? rgb : inks);
}

}  // namespace

std::optional<Colour> Colour::of(std::span<const float> parts) {
  if (parts.size() != 1 && parts.size() != 3 && parts.size() != 4) return std::nullopt;
  Colour colour{.count = static_cast<uint8_t>(parts.size())};
  // The comparison with 0 comes first, so that NaN, for which it is false, becomes 0.
  std::ranges::transform(parts, colour.parts.begin(),
                         [](float part) { return part > 0 ? std::min(part, 1.f) : 0.f; });
  return colour;
}

std::array<float, 3> Colour::to_rgb() const {
  if (count == 1) return {parts[0], parts[0], parts[0]};
  if (count == 3) return {parts[0], parts[1], parts[2]};
  // What the fourth ink leaves of the light: inks 0, 1, 1 and 0.5 give 0.5, 0, 0.
  float light = 1 - parts[3];
  return {(1 - parts[0]) * light, (1 - parts[1]) * light, (1 - parts[2]) * light};
}

std::string Colour::fill() const {
  return operation(*this, "g", "rg", "k");
}
std::string Colour::stroke() const {
  return operation(*this, "G", "RG", "K");
}

}  // namespace pdf_editor::pdf::acroform
