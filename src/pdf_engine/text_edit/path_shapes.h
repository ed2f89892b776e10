#pragma once

#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::text_edit {

/// Letters with several parts as these.
std::u32string parts_of(const std::u32string& text);

/// All corners of the path are those of its box.
bool is_box(const content::walk::Path& path);

/// Only its corners are round: most of each side is straight.
bool is_rounded_box(const content::walk::Path& path);
bool is_inside(Place at, const std::vector<Place>& outline);

}  // namespace pdf_editor::text_edit
