#pragma once

#include <cstdint>
#include <vector>

#include "pdf_engine/engine/engine_document.h"

namespace pdf_editor::save {

/// One number a page, which stands for what it shows: boxes, annotations, objects and text. By
/// these a written file is compared with what it must hold.
using Fingerprints = std::vector<uint64_t>;

/// Of the pages in `order`, or of all in their own.
Result<Fingerprints, engine::EngineError> page_fingerprints(
    const engine::LoadedPdf& pdf, const std::vector<uint32_t>* order = nullptr);

}  // namespace pdf_editor::save
