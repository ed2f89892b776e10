#pragma once

#include <string>

#include "pdf_engine/pdf/reader.h"

// Printers' files choose colours from spaces of the page's resources: "/Cs1 cs 1 scn" may be black,
// and white in another file.

namespace pdf_editor::text_edit {

/// The operators of a fill, see walk::GraphicsState, behind a plain colour that looks alike:
/// "0 0 0 rg /Cs1 cs 1 scn". Unchanged where they choose a pattern, or name no space.
std::string with_look(const pdf::Reader& reader, const pdf::Dictionary& resources,
                      const std::string& fill);
/// The operators alone, as they are written.
std::string_view without_look(std::string_view fill);

}  // namespace pdf_editor::text_edit
