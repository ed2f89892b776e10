#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/result.h"
#include "framework/color.h"

// Colours as theme definitions write them: "neutral-200/60", "white", "#3b82f640",
// "linear-gradient(135deg, #000, blue-500 80%)".

namespace ui_component::theme {

/// A colour of the built-in palette: a family's name, in any case, and a step from 50 to 950. An
/// unknown step gives 500; "black" and "white" have none.
std::optional<framework::Hsla> palette_color(std::string_view family, uint32_t step = 500);

/// "name", "name-step", either with "/opacity" in per cent, or hexadecimal.
Result<framework::Hsla, std::string> try_parse_color(std::string_view text);

/// A colour, or a linear gradient of two stops. The fill's `color` is that of the first stop.
Result<framework::Fill, std::string> parse_fill(std::string_view text);

}  // namespace ui_component::theme
