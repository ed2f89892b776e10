#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/channel.h"
#include "platform/file_lock.h"

// One program for all windows: a second start hands its files to the one that runs and ends.

namespace shell {

/// What a later start asks the running program to do: open these files and come to the front.
struct HandedOver {
  std::vector<std::filesystem::path> files;
  std::string activation_token;  ///< the desktop's permission to take the focus
};

class Instance {
 public:
  /// Nothing when a running program has taken the files: this one ends then. If no lock can be had,
  /// or the running program does not answer within 3 seconds, this one works on its own.
  static std::optional<Instance> claim(const std::vector<std::filesystem::path>& files);
  /// Whether a second start would only bring the window to the front.
  static bool is_running();

  /// What later starts hand over, in their order. Never a value in a program that works on its own.
  Receiver<HandedOver> listen();

 private:
  Instance() = default;
  std::optional<platform::FileLock> lock_;
};

/// The arguments that name files, as paths or as links; see `files_among`.
std::vector<std::filesystem::path> file_arguments(int argc, char** argv);

}  // namespace shell
