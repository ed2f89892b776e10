#pragma once

#include <optional>
#include <string>

#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::pdf::fonts {

/// The file with a /BaseFont of its own for each font that shares one with another, added as an
/// update; nothing when there are none, or when the file cannot be changed.
///
/// PDFium tells fonts apart by that name: when it writes a page anew, two embedded subsets of one
/// family become one, and text disappears. So this comes before any change of a page's content.
std::optional<SourceBytes> make_font_names_distinct(const SourceBytes& file,
                                                    const std::string& password = "");

}  // namespace pdf_editor::pdf::fonts
