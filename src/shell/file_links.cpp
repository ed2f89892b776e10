#include "shell/file_links.h"

#include <charconv>
#include <cstdint>

#include "foundation/hash.h"
#include "foundation/json.h"
#include "platform/ask_drive.h"

namespace shell {

std::optional<std::filesystem::path> path_of_link(std::string_view link) {
  constexpr std::string_view scheme = "file://";
  if (!link.starts_with(scheme)) return std::nullopt;
  link.remove_prefix(scheme.size());
  if (link.starts_with("localhost/")) link.remove_prefix(9);
  std::string path;
  for (size_t i = 0; i < link.size(); ++i) {
    uint8_t byte = 0;
    const char* digits = link.data() + i + 1;
    if (link[i] == '%' && i + 2 < link.size() &&
        std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
      path += static_cast<char>(byte);
      i += 2;
    } else {
      path += link[i];
    }
  }
  return path;
}

std::string path_text(const std::filesystem::path& path) {
  try {
    (void)Json(path.string()).dump();
    return path.string();
  } catch (const Json::exception&) {
    std::string link = "file://";
    for (unsigned char byte : path.string())
      if (byte == '%' || byte >= 0x80)
        link += "%" + foundation::to_hex(std::span(&byte, 1));
      else
        link += static_cast<char>(byte);
    return link;
  }
}

std::filesystem::path path_of_text(std::string_view text) {
  return path_of_link(text).value_or(std::filesystem::path(text));
}

std::vector<std::filesystem::path> files_among(std::vector<std::filesystem::path> paths) {
  using std::filesystem::path;
  if (paths.empty()) return paths;
  auto files = platform::ask_drive([files = paths]() mutable {
    std::error_code error;
    std::erase_if(files, [&](const path& it) { return !is_regular_file(it, error); });
    return std::move(files);
  });
  if (files) return *std::move(files);
  std::erase_if(paths, [](const path& it) { return it.native().starts_with('-'); });  // options
  return paths;
}

}  // namespace shell
