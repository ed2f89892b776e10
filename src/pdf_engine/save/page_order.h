#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "pdf_engine/engine/engine_document.h"

namespace pdf_editor::save {

/// 0, 1, 2 ... for every page of a document with `pages` pages.
bool is_file_order(const std::vector<uint32_t>& order, uint32_t pages);

/// The document with exactly these of its pages, in this order; each may come once. Pages keep
/// their objects, so that bookmarks, links and fields still find them.
Result<std::string, engine::EngineError> apply_page_order(const engine::LoadedPdf& pdf,
                                                          const std::vector<uint32_t>& order);

}  // namespace pdf_editor::save
