#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "foundation/result.h"
#include "pdf_engine/engine/error.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::save {

/// 0, 1, 2 ... for every page of a document with `pages` pages.
bool is_file_order(const std::vector<uint32_t>& order, uint32_t pages);

/// The file with exactly these of its pages, in this order; each may come once. Pages keep their
/// objects, so that bookmarks, links and fields still find them. Nothing of the other pages is
/// left. (PDFium's own way of moving pages loses what they inherit from the page tree.)
Result<pdf::SourceBytes, engine::EngineError> apply_page_order(
    const pdf::SourceBytes& file, const std::optional<std::string>& password,
    const std::vector<uint32_t>& order, const std::map<uint32_t, uint32_t>& stand_ins = {});

}  // namespace pdf_editor::save
