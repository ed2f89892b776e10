#pragma once

#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

bool is_near(const pdf::Rect& a, const pdf::Rect& b);

/// `colour`: of a new line under the text; `is_new` if the old ones take it, too. `leaves`: the
/// text goes to another place.
void move_attached(const PageText& page, const SetText::Moved& moved, std::vector<pdf::Rect> boxes,
                   const std::string& colour, bool is_new, const std::set<size_t>& own, bool leaves,
                   PageChange& change);

}  // namespace pdf_editor::text_edit
