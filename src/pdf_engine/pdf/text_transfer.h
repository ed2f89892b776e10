#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace pdf_editor::pdf {

/// The file as it was before a program sent or stored it as if it was text: with a carriage return
/// before each line feed, or with each byte as a character in UTF-8. Nothing for any other file.
std::optional<std::string> undo_text_transfer(std::string_view file);

}  // namespace pdf_editor::pdf
