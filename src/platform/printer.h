#pragma once

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "foundation/result.h"

namespace platform {

/// Hands a PDF file to the system's printers. `settings` are the print system's own: {"copies",
/// "2"}. The error is its message. Blocks.
Result<void, std::string> print_file(
    const std::string& printer, const std::filesystem::path& file, const std::string& title,
    const std::vector<std::pair<std::string, std::string>>& settings);

}  // namespace platform
