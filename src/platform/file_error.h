#pragma once

#include <filesystem>
#include <string>

namespace platform {

/// What could not be done with a file, and why.
struct FileError {
  std::string action;          ///< "writing", "creating a file in"
  std::filesystem::path path;  ///< what the action was done to
  int code = 0;                ///< errno

  /// "writing /home/ana/a.pdf: No space left on device"
  std::string message() const;
};

}  // namespace platform
