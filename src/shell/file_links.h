#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace shell {

/// The path behind a "file://" link; nothing for any other text.
std::optional<std::filesystem::path> path_of_link(std::string_view link);

/// A path as the text of a JSON file. A name may hold any bytes, such a text only UTF-8: other
/// names are written as links.
std::string path_text(const std::filesystem::path& path);
/// Its inverse.
std::filesystem::path path_of_text(std::string_view text);

/// Those that are files, symbolic links followed. While a drive doesn't answer, its paths count as
/// files: whoever opens them can wait, the program's start cannot.
std::vector<std::filesystem::path> files_among(std::vector<std::filesystem::path> paths);

}  // namespace shell
