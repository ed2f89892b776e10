#pragma once

#include <filesystem>

namespace platform {

/// Starts a program with windows, on its own, for the user who is logged in. Also from a process
/// that was given no environment to speak of, as the user's service manager knows the desktop.
/// False if there is none.
bool start_on_desktop(const std::filesystem::path& program);

/// The file of this very program.
std::filesystem::path own_program();

}  // namespace platform
