#pragma once

#include "pdf_engine/redaction/words.h"
#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::redact {

/// Takes words out of what the content says beside the letters that it draws: comments, and texts
/// for screen readers such as "/Figure << /Alt (Miller) >> BDC". The rest stays in its place.
/// Answers which streams have changed.
std::set<size_t> clear_asides(text_edit::PageText& text, const Words& words);

}  // namespace pdf_editor::redact
