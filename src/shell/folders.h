#pragma once

#include <filesystem>

namespace shell {

// None of these is created by asking for it.

/// Preferences, recent files, recovery copies, the log: everything that is the program's own.
std::filesystem::path app_data_dir();
std::filesystem::path logs_dir();
/// Language models, shared by programs of the same maker: a neighbour of the data folder.
std::filesystem::path models_dir();

}  // namespace shell
