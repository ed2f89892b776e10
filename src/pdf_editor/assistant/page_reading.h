#pragma once

#include <functional>

#include "pdf_editor/assistant/question.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::assistant {

struct PageText {
  uint32_t number = 0;  ///< counted from 1
  std::string text;
};

/// Words with single blanks between them, lines, and an empty line where there were some.
std::string tidy_text(std::string_view text);

/// The pages that have text, and the numbers of the others.
struct DocumentText {
  std::vector<PageText> pages;
  PageNumbers skipped;
  PageNumbers numbers() const;
};
DocumentText read_document(const engine::Engine& engine, engine::DocumentId document,
                           uint32_t page_count, const std::function<void(float)>& on_progress,
                           const JobControl& job);

/// Some pages of a long document, as the model reads them at once.
struct Part {
  std::string text;
  uint32_t first = 0, last = 0;
};
/// `room`: how many tokens a part may have; `count` counts them. Long pages are cut where a
/// paragraph, a line, a sentence or at least a word ends.
std::vector<Part> parts_of(const std::vector<PageText>& pages, size_t room,
                           const std::function<size_t(std::string_view)>& count);

}  // namespace pdf_editor::assistant
