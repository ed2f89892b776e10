#pragma once

#include "pdf_engine/conversion/convert.h"

namespace pdf_editor::joining {

/// What a file would be as a PDF document: pictures fill a page, texts, web pages and office
/// documents are set on pages. It blocks.
Result<pdf::SourceBytes, convert::Failure> file_as_pdf(const std::filesystem::path& path);

}  // namespace pdf_editor::joining
