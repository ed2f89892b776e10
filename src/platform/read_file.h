#pragma once

#include <filesystem>
#include <string>

#include "foundation/result.h"
#include "platform/file_error.h"

namespace platform {

/// The whole file. One of more than `largest` bytes is an error (EFBIG) and is not read.
Result<std::string, FileError> read_file(const std::filesystem::path& path,
                                         size_t largest = 64 << 20);

}  // namespace platform
