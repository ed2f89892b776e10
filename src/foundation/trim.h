#pragma once

#include <string_view>

namespace foundation {

/// The text without white space at its ends, whatever script that comes from.
std::string_view trimmed(std::string_view utf8);

}  // namespace foundation
