#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace platform {

/// Starts a program with windows, on its own, for the user who is logged in. Also from a process
/// that was given no environment to speak of, as the user's service manager knows the desktop.
/// False if there is none.
bool start_on_desktop(const std::filesystem::path& program);

/// Starts a program that may outlive this one, and looks for some seconds whether it fails: what it
/// ended with, 0 as long as it runs. Nothing if it could not be started.
std::optional<int> start_and_watch(const std::vector<std::string>& command);

/// Opens the desktop's table of emoji and other signs, from which they are copied. False if it has
/// none; then its input method may offer them.
bool show_character_palette();

/// The file of a running program, by its process number; empty if it can't be told. After an update
/// that is the new one, which has taken the old one's place.
std::filesystem::path program_of(const std::string& process);
/// The same for this very program.
std::filesystem::path own_program();

}  // namespace platform
