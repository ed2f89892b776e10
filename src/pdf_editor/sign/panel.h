#pragma once

#include <functional>

#include "framework/elements.h"

// What the panels for signing and checking are made of. Their text stands 16 px from the panel's
// edge, cards and rows 8 px.

namespace pdf_editor::sign {

/// A titled group; `button` stands at the end of its title.
framework::Container section(SharedString title, framework::Element button = {});
/// Work that has no measure.
framework::Element busy(SharedString text);
/// Rows with lines between them, on white.
framework::Container card();

/// "2031-04-07" and "2031-04-07 10:42", by the user's clock; `unix_seconds` since 1970.
SharedString date_text(int64_t unix_seconds);
SharedString time_text(int64_t unix_seconds);

}  // namespace pdf_editor::sign
