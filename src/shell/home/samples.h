#pragma once

#include <filesystem>
#include <string>

#include "foundation/result.h"
#include "shell/home/source.h"

namespace shell::home {

/// Writes a fresh copy of a sample into the program's folder: "Report.pdf", then "Report 2.pdf" and
/// so on. On any thread. The error says what went wrong.
Result<std::filesystem::path, std::string> copy_sample(const Sample& sample);

}  // namespace shell::home
