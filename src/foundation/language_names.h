#pragma once

#include "foundation/texts.h"

namespace foundation {

/// Each language by its own name, in the order of Language.
inline constexpr const char* language_names[] = {"English", "Deutsch",    "Français", "Español",
                                                 "Magyar",  "Slovenčina", "Română"};
static_assert(std::size(language_names) == language_count);

}  // namespace foundation
