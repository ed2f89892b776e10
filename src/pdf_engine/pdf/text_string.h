#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace pdf_editor::pdf {

/// The bytes of a PDF text string: one byte for each character where every reader agrees on them,
/// otherwise UTF-16 with a byte-order mark. Written with `hex_string`, encrypted before that.
std::string text_string(std::string_view utf8);

/// One byte for each character, as PDF readers understand them when there is no byte-order mark;
/// nothing when a character has no such byte.
std::optional<std::string> pdf_doc_encoding(std::string_view utf8);

/// The text of a PDF text string in UTF-8. Invalid sequences become U+FFFD.
std::string decode_text_string(std::string_view bytes);

}  // namespace pdf_editor::pdf
