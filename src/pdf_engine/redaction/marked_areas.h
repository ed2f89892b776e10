#pragma once

#include <map>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/redaction/redact.h"

namespace pdf_editor::redact {

/// By engine page, in the page's own space. Marks of less than a point are slips of the hand.
Result<std::map<uint32_t, std::vector<pdf::Rect>>, engine::EngineError> areas_by_page(
    const engine::EngineDocument& document, const std::vector<pdf::PageEntry>& pages,
    const std::vector<RedactionMark>& marks);

}  // namespace pdf_editor::redact
