#pragma once

#include <string>
#include <vector>

#include "pdf_engine/engine/document_edit.h"
#include "pdf_engine/engine/requests.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/redaction/words.h"

namespace pdf_editor::redact {

/// A place of a page, as it is shown, that is to be blacked out.
struct RedactionMark {
  uint64_t page_id = 0;
  engine::Rect area;
  /// That was found there, and is to go alone: the box around slanted text reaches into the lines
  /// beside it. Empty: all that lies there goes.
  std::string text = {};
};

/// Takes what lies under the marks out of the document, its text, shapes, pixels and notes, and
/// paints the marks black. Saving writes the file anew afterwards, so that no earlier state stays
/// in it.
struct Redact {
  std::vector<RedactionMark> marks;
  /// Taken out of the whole document: its pages, notes, values and names of form fields, texts for
  /// screen readers. Bookmarks and properties stay.
  std::vector<std::string> words = {};
  WordRules rules = {};

  engine::EditTraits traits() const {
    return {engine::EditKind::Redact, engine::Right::Change, engine::SaveLevel::Pages};
  }
  engine::EditResult apply(engine::EngineState& state, engine::EngineDocument& document) const;
};

/// Some programs draw such a document from its form alone; its pages only ask for them.
bool is_drawn_from_form(const pdf::Reader& reader);

}  // namespace pdf_editor::redact
