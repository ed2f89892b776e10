#pragma once

#include <cstdint>
#include <pugixml.hpp>
#include <string>
#include <string_view>

// What Word files show without letters that other programs know.

namespace pdf_editor::convert {

/// The sign that a font of symbols has at a code: "α" for "a" in Symbol, "☑" in Wingdings. "•"
/// where nothing is known.
std::string sign_of(std::string_view font, uint32_t code);

/// A formula on one line: "(a+b)/2", "x²", "√2".
std::string formula_text(pugi::xml_node formula);

}  // namespace pdf_editor::convert
