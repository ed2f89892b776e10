#pragma once

#include "framework/elements.h"

// The small texts of panels. They stand 8 px further in than cards and rows, in line with what is
// written there; in a column that is further in already they take `padding_x(0)`.

namespace ui::panel {

/// The name of a group; `button` stands at its end.
framework::Container title(SharedString text, framework::Element button = {});
/// Explains, or tells how things stand.
framework::Container note(SharedString text);
/// Something is wrong: an icon and words, since red alone means the brand.
framework::Container problem(SharedString text);
/// Something to think of before going on.
framework::Container warning(SharedString text);

/// The name of a part of a whole page. What is added stands at its end.
framework::Container heading(SharedString text);

}  // namespace ui::panel
