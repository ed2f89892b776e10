#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/forms/design.h"

// What widgets and links have in common as annotations of a page.

namespace pdf_editor::forms {

/// "[10 20 30 40]"
std::string box_text(const pdf::Box& box);

/// The place on the page `engine_page` in its own space; `NotApplicable` when it is too small.
Result<pdf::Box, engine::EngineError> page_box(const engine::ObjectEdits& objects,
                                               uint32_t engine_page, const engine::Rect& shown);

/// The /Dest or the /A of a link; `PageChanged` when there is no such page.
struct LinkEntry {
  std::string key;
  pdf::ObjectText value;
};
Result<LinkEntry, engine::EngineError> link_entry(const engine::ObjectEdits& objects,
                                                  const engine::EngineDocument& document,
                                                  const LinkTarget& target);

struct FoundAnnotation {
  uint32_t engine_page = 0;
  size_t index = 0;
  std::vector<content::marks::Listed> list;  ///< all of the page
};
/// `PageChanged` when no page lists it.
Result<FoundAnnotation, engine::EngineError> find_annotation(const engine::ObjectEdits& objects,
                                                             pdf::Reference id);
/// Gives the page these annotations, each as it may stand in the page.
void set_annotations(engine::ObjectEdits& objects, uint32_t engine_page,
                     const std::vector<std::string>& texts);

}  // namespace pdf_editor::forms
