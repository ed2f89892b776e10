#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace pdf_editor::pdf::fonts {

/// A Type 1 font in the Compact Font Format: the same letters and hints, but not behind a cipher,
/// which keeps them from being packed. `font` is its whole file. Nothing for fonts that this format
/// cannot hold as they are, or that are written in an unusual way.
std::optional<std::string> compact_type1(std::string_view font);

}  // namespace pdf_editor::pdf::fonts
