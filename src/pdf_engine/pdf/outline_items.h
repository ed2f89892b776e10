#pragma once

#include <vector>

#include "pdf_engine/pdf/outline_numbers.h"
#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::pdf::outline {

/// The bookmarks of the file from top to bottom, each before its children. What cannot be read ends
/// its branch; an item met before is left out.
std::vector<StoredItem> read_outline_items(const Reader& reader);

/// True when the file has more bookmarks, or deeper ones, than are read. Written anew, the outline
/// would lose them.
bool has_unread_items(const Reader& reader);

}  // namespace pdf_editor::pdf::outline
