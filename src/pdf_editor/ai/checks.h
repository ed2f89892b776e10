#pragma once

#include "pdf_editor/ai/arguments.h"
#include "pdf_editor/ai/tool_run.h"
#include "pdf_engine/content/marks/mark.h"

// What tools check before they do anything, and the words for pages.

namespace pdf_editor::ai {

template <class T>
using Checked = Result<T, ToolError>;

ToolError invalid(std::string message);
/// Without a full stop. Assistants hear the names of files, not where they are.
std::string reason_of(const engine::EngineError& error);

/// The id by which assistants name a document.
uint64_t number_of(const DocumentPtr& document);
/// The open document of this id; without one, that in view.
Checked<DocumentPtr> find_document(const ToolRun& run, DocumentNumber number);
/// The owner of a protected document may not let others take text and pictures out.
Checked<void> allow_copying(const DocumentPtr& document);

struct PagePick {
  std::vector<uint32_t> places;  ///< from 0, ascending, each once
  engine::PageIds ids;           ///< of the same pages
};
Checked<PagePick> pick_pages(const DocumentPtr& document, const PageNumbers& numbers);
/// The page's place.
Checked<uint32_t> pick_page(const DocumentPtr& document, uint32_t number);
PagePick all_pages(const DocumentPtr& document);

/// Without white space at its ends. `what` is its name in messages: "search text".
Checked<std::string> require_text(const std::string& text, std::string_view what);
Checked<float> require_finite(float number, std::string_view what);
/// "#ff8800"
Checked<content::marks::Colour> read_colour(const std::optional<std::string>& text,
                                            content::marks::Colour standard);

/// "pages 1-3, 5" in the user's language; `places` count from 0.
SharedString describe_pages(const std::vector<uint32_t>& places, size_t page_count);
/// "pages 1, 2, 3, 5" for the assistant.
std::string list_pages(const std::vector<uint32_t>& places);

}  // namespace pdf_editor::ai
