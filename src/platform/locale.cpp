#include "platform/locale.h"

#include <cstdlib>
#include <string_view>

namespace platform {

std::vector<std::string> preferred_languages() {
  auto read = [](const char* name) -> std::string_view {
    const char* value = std::getenv(name);
    return value ? value : "";
  };
  std::string_view locale;
  for (auto name : {"LC_ALL", "LC_MESSAGES", "LANG"})
    if (locale.empty()) locale = read(name);
  // "C" asks for the untranslated program, whatever LANGUAGE says.
  if (locale.empty() || locale == "C" || locale == "POSIX") return {};

  std::vector<std::string> languages;
  for (std::string_view list = read("LANGUAGE"); !list.empty();) {
    size_t end = std::min(list.find(':'), list.size());
    if (end > 0) languages.emplace_back(list.substr(0, end));
    list.remove_prefix(std::min(end + 1, list.size()));
  }
  languages.emplace_back(locale);
  return languages;
}

}  // namespace platform
