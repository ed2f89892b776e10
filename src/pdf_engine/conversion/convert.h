#pragma once

#include <filesystem>

#include "foundation/result.h"
#include "pdf_engine/conversion/document.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::convert {

enum class InputKind : uint8_t { PlainText, SourceCode, Word, Html, Rtf, Picture };
/// By the ending of its name; nothing for a file that cannot be converted.
std::optional<InputKind> input_kind(const std::filesystem::path& path);

/// A PDF document made of a text, a web page or an office document. It blocks. For pictures see
/// joining/file_as_pdf.h.
Result<pdf::SourceBytes, Failure> convert_to_pdf(const std::filesystem::path& path);

// The steps.
Result<Document, Failure> read_converted(const std::filesystem::path& path, InputKind kind);
Result<pdf::SourceBytes, Failure> write_converted(const Document& document);

}  // namespace pdf_editor::convert
