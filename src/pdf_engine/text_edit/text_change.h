#pragma once

#include "pdf_engine/engine/error.h"
#include "pdf_engine/text_edit/layout.h"
#include "pdf_engine/text_edit/rewrite.h"

namespace pdf_editor::text_edit {

using engine::EngineError;

/// The text of a page as it was found, for any number of changes.
struct PageModel {
  PageText page;
  PageLines found;
  std::vector<Paragraph> paragraphs;

  const std::vector<Line>& lines() const { return found.lines; }
  /// The one that the line is in.
  const Paragraph& paragraph_of(size_t line) const;

  static PageModel read(content::walk::Walk& walk, const pdf::PageEntry& page);
};

/// The characters `start` to `end` of a line's text become `text`.
struct Replacement {
  size_t line = 0;
  size_t start = 0, end = 0;
  std::u32string text;
};

/// What has to be written, and where the page may look different then.
struct PageChange {
  std::map<size_t, ShownChange> shown;  ///< by operator
  std::vector<pdf::Rect> areas;
};

/// Changes a word, or a few, and makes room for them.
Result<PageChange, EngineError> replace_text(const PageModel& model, LetterCase& letters,
                                             const Replacement& replacement);

/// Where a text stands: the first whole word or words that are it, else the first place at all.
std::optional<Replacement> find_text(const PageModel& model, std::u32string_view text);

}  // namespace pdf_editor::text_edit
