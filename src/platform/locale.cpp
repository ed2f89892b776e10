/*
 * Reads the user's languages from the environment.
 */
#include "platform/locale.h"

#include <cstdlib>
#include <string_view>

#include "foundation/split.h"

namespace platform {

std::vector<std::string> preferred_languages() {
  auto read = [](const char* name) -> std::string_view {
    const char* value = std::getenv(name);
    return value ? value : "";
  };
  std::string_view locale;
  // The first that is not empty wins; one that is set but empty counts as unset.
  for (auto name : {"LC_ALL", "LC_MESSAGES", "LANG"})
    if (locale.empty()) locale = read(name);
  // "C" asks for the untranslated program, whatever LANGUAGE says.
  if (locale.empty() || locale == "C" || locale == "POSIX") return {};

  std::vector<std::string> languages;
  for (std::string_view language : foundation::split(read("LANGUAGE"), ':'))
    if (!language.empty()) languages.emplace_back(language);
  // The locale comes last: LANGUAGE "de:en" with LANG "fr_FR.UTF-8" gives "de", "en",
  // "fr_FR.UTF-8".
  languages.emplace_back(locale);
  return languages;
}

}  // namespace platform
