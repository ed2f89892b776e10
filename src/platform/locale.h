#pragma once

#include <string>
#include <vector>

namespace platform {

/// The languages that the user wants to read, best first, as LANGUAGE, LC_ALL, LC_MESSAGES and LANG
/// name them: "de_AT.UTF-8", "en". Empty when the user asks for none.
std::vector<std::string> preferred_languages();

}  // namespace platform
