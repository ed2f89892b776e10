#include "platform/file_error.h"

#include <fmt/format.h>

#include <system_error>

namespace platform {

std::string FileError::message() const {
  return fmt::format("{} {}: {}", action, path.native(), std::generic_category().message(code));
}

}  // namespace platform
