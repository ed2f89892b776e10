#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace foundation {

/// With "+", "/" and the "=" at the end, on one line.
std::string to_base64(std::string_view bytes);
/// Strict: nothing for any other form, blanks included.
std::optional<std::string> from_base64(std::string_view text);

}  // namespace foundation
