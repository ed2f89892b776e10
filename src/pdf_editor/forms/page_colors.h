#pragma once

#include "framework/color.h"

// Pages stay white in a dark window, and so does what lies on them.

namespace pdf_editor::forms::page_colors {

inline const framework::Hsla field = framework::rgb(0x245ad6);   ///< can be clicked
inline const framework::Hsla active = framework::rgb(0xd70a0f);  ///< selected, or being edited
inline const framework::Hsla link = framework::rgb(0x8a3ba8);
inline const framework::Hsla cell = framework::rgb(0xc9ced8);  ///< between letters
inline const framework::Hsla sign = framework::rgb(0x3f3f46);  ///< small signs in a field

}  // namespace pdf_editor::forms::page_colors
