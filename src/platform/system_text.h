#pragma once

#include <string>

namespace platform {

/// What the system's error code means, for the user: in the language of the program, which may not
/// be that of the system, and may be one that the system has no texts in.
std::string system_text(int code);

}  // namespace platform
