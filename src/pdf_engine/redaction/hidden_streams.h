#pragma once

#include "pdf_engine/redaction/words.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::redact {

/// The data of a stream that is no picture, font or page, without the words: texts of notes and
/// fields, letters that are drawings, what fonts say that their letters mean, data of other
/// programs. Nothing when the words are not in it.
std::optional<std::string> data_without(const Words& words, content::walk::Walk& walk,
                                        const pdf::FetchedObject& stream);

/// Whether a certificate, or a signature that holds one, has the words in a name.
bool has_name(const Words& words, std::string_view certificate);

}  // namespace pdf_editor::redact
