#pragma once

#include <map>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/redaction/cut_page.h"
#include "pdf_engine/redaction/redact.h"

namespace pdf_editor::redact {

/// A mark in the page's own space.
struct PageMark {
  pdf::Rect box;
  std::string text;  ///< see RedactionMark
};

/// By engine page. Marks of less than a point are slips of the hand.
Result<std::map<uint32_t, std::vector<PageMark>>, engine::EngineError> marks_by_page(
    const engine::EngineDocument& document, const std::vector<pdf::PageEntry>& pages,
    const std::vector<RedactionMark>& marks);
/// What the marks of a page cover.
Areas areas_of(const text_edit::PageText& page, const std::vector<PageMark>& marks);

}  // namespace pdf_editor::redact
