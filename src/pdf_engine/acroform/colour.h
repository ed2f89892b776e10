#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace pdf_editor::pdf::acroform {

/// A colour as the file has it: one part is grey, three are red, green and blue, four are inks.
struct Colour {
  std::array<float, 4> parts{};  ///< from 0 to 1
  uint8_t count = 1;

  /// Nothing for another number of parts, which is how files say "none".
  static std::optional<Colour> of(std::span<const float> parts);
  static Colour rgb(const std::array<float, 3>& parts) { return *of(parts); }

  std::array<float, 3> to_rgb() const;
  std::string fill() const;    ///< the operator that fills with it: "0 0 1 rg"
  std::string stroke() const;  ///< "0 0 1 RG"
  bool operator==(const Colour&) const = default;
};

}  // namespace pdf_editor::pdf::acroform
