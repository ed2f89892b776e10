#pragma once

#include "foundation/result.h"
#include "pdf_engine/conversion/document.h"

#include <filesystem>

namespace pdf_editor::convert {

/// The text in UTF-8, whatever it was written in. `label` names an encoding; empty: found out.
std::string decode_text(std::string_view bytes, std::string_view label = "");

Result<Document, Failure> read_text(std::string_view text, ParagraphKind kind);
/// `folder` holds the page: pictures come from there and from nowhere else.
Result<Document, Failure> read_html(std::string_view bytes, const std::filesystem::path& folder);
Result<Document, Failure> read_rtf(std::string_view bytes);
Result<Document, Failure> read_word(std::string_view package);

}  // namespace pdf_editor::convert
