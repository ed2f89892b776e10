#pragma once

#include "pdf_editor/ai/tool_run.h"
#include "pdf_engine/engine/requests.h"
#include "pdf_engine/redaction/words.h"

namespace pdf_editor::ai {

/// Where a text stands in a document.
struct FoundPlaces {
  std::vector<engine::SearchHit> hits;  ///< all of them
  struct Context {
    uint32_t position = 0;  ///< of the page
    std::string text;       ///< the words around one place
    std::string shown;      ///< fewer of them, which fit on a line
  };
  std::vector<Context> contexts;  ///< of the first 200 hits
};

Task<Result<FoundPlaces, ToolError>> find_places(DocumentPtr document, engine::SearchQuery query);

/// Words in what stands on a page without being its text.
struct WrittenPlace {
  uint32_t position = 0;
  bool is_field = false;  ///< else a comment or a text box
  std::string text;       ///< with some words around them
};
Task<Result<std::vector<WrittenPlace>, ToolError>> find_written(DocumentPtr document,
                                                                redact::Words words);

/// Scans are not searched: where they stand.
Task<std::vector<uint32_t>> unsearched_pages(DocumentPtr document);
/// The same for an assistant, behind another sentence; empty without any.
std::string tell_unsearched(const std::vector<uint32_t>& pages);

/// The text around a hit, with so many characters on each side; `query` if the page's text does not
/// tell.
std::string context_of(const engine::SearchHit& hit, const engine::PageText& text,
                       const std::string& query, size_t width);

}  // namespace pdf_editor::ai
