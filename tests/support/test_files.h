#pragma once

#include <filesystem>
#include <string_view>

/// The full path of tests/files/<name>.
std::filesystem::path test_file(std::string_view name);
