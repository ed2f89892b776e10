#pragma once

#include <string>
#include <string_view>

namespace pdf_editor::pdf::fonts {

/// What the glyph of this name shows, as fonts name them: "Aogonek", "uni0104", "f_i", "a.swash".
/// Empty for names that only their font understands.
std::u32string glyph_text(std::string_view name);

}  // namespace pdf_editor::pdf::fonts
