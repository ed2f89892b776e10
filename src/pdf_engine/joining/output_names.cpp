/*
 * Makes names for output files: shortens a source name, finds a path in a folder where nothing
 * stands yet, and builds a row of such paths for single pages. It only looks at the folder and
 * creates nothing there.
 */
#include "pdf_engine/joining/output_names.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/utf8.h"

namespace pdf_editor::joining {

namespace fs = std::filesystem;

std::string without_ending(const std::string& file_name) {
  const bool has_ending = file_name.ends_with(".pdf") || file_name.ends_with(".PDF");
  constexpr size_t longest = 200;  // file systems take 255 bytes
  const size_t size = file_name.size() - (has_ending ? 4 : 0);
  // A long name is cut where a character starts, so that no UTF-8 character is split.
  return file_name.substr(0,
                          size > longest ? foundation::character_start(file_name, longest) : size);
}

fs::path free_path(const fs::path& folder, const std::string& name, Numbers numbers) {
  const auto is_taken = [](const fs::path& path) {
    std::error_code unknown;
    // Links are not followed, so one that leads nowhere still counts as taken. A look-up that
    // fails counts as free, which also ends the loop below.
    return fs::exists(fs::symlink_status(path, unknown));
  };
  fs::path path = folder / (name + ".pdf");
  for (int number = 2; is_taken(path); ++number)
    path =
        folder / fmt::format(fmt::runtime(numbers == Numbers::Plain ? "{} {}.pdf" : "{} ({}).pdf"),
                             name, number);
  return path;
}

std::vector<fs::path> page_paths(const fs::path& folder, const std::string& name, size_t pages) {
  // At least two digits, and as many as the last page needs: 7 pages give "01", 120 pages give
  // "001".
  const size_t digits = std::max<size_t>(2, std::to_string(pages).size());
  std::vector<fs::path> paths;
  for (size_t page = 1; page <= pages; ++page)
    paths.push_back(
        free_path(folder, fmt::format("{} {:0{}}", name, page, digits), Numbers::InBrackets));
  return paths;
}

}  // namespace pdf_editor::joining
