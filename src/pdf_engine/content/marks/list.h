#pragma once

#include "pdf_engine/content/marks/annotation.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::content::marks {

/// An element of a page's /Annots.
struct Listed {
  std::optional<pdf::Reference> id;  ///< none: it stands in the list itself
  std::string text;                  ///< as it may stand in the page
  std::optional<pdf::Dictionary> annotation;
};
std::vector<Listed> page_annotations(const pdf::Reader& reader, pdf::Reference page);

/// Nothing for links, form fields and the windows of notes, which are no marks.
std::optional<MarkEntry> mark_entry(const pdf::Reader& reader, const Listed& listed,
                                    const ShownPage& page);

/// The marks of an open document, or of one of its pages: comments, drawings and the like.
engine::Ticket<std::vector<MarkEntry>> marks_of(const engine::Engine& engine,
                                                engine::DocumentId document,
                                                std::optional<engine::PageSelector> page = {});

/// The marks of the pages shown, in their order, on each page the lowest first. `pages` are those
/// of the file, by engine page.
std::vector<MarkEntry> list_marks(const pdf::Reader& reader,
                                  const std::vector<pdf::PageEntry>& pages,
                                  const std::vector<engine::PageEntry>& shown,
                                  std::optional<uint32_t> only_position = {});

}  // namespace pdf_editor::content::marks
