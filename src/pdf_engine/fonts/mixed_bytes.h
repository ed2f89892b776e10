#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "pdf_engine/fonts/shown_font.h"

namespace pdf_editor::pdf::fonts {

/// Ghostscript 10.00 lays the two bytes of a character on top of each other when it says what the
/// letters of a font are: "о" (04 3E) becomes ">", and "’" (20 19) "9". What they really are, by
/// their codes, as the font draws them; U+FFFD for those that nobody can tell. Letters that look
/// like what they are called are not among them.
std::map<uint32_t, std::u32string> unmixed_texts(const Reader& reader, const ShownFont& font);

}  // namespace pdf_editor::pdf::fonts
