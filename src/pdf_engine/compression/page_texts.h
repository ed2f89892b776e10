#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::compression {

/// A number for each page that stands for its text, as our own reader finds it: twenty times as
/// fast as drawing pages, and on all cores.
Result<std::vector<uint64_t>, pdf::ReadError> page_texts(const pdf::SourceBytes& file,
                                                         const std::string& password);

}  // namespace pdf_editor::compression
