#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace platform {

/// Who tells the user when a library is missing that only rare tasks need, by the name of the
/// Debian package that has it. Called on any thread, once for each package.
void on_missing_package(std::function<void(std::string package)> tell);

/// False when there is nobody to tell.
bool tell_missing_package(std::string_view package);

}  // namespace platform
