#pragma once

#include <functional>
#include <string>

namespace shell {

/// Writes a small file of the data folder ("preferences.json") without holding anybody up. One
/// thread writes them all, each whole or not at all; of quick changes to one file the latest wins.
void save_state_file(std::string name, std::string content);

/// What the file holds on the disk; empty when there is none.
std::string read_state_file(const std::string& name);

/// Waits until everything is written: before the program ends, and in tests.
void flush_state_files();

/// `f(name, reason)` on the writing thread when a file could not be written, once for each reason
/// until a write succeeds again.
void on_state_file_failure(
    std::function<void(const std::string& name, const std::string& reason)> f);

}  // namespace shell
