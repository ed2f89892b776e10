#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/job_control.h"
#include "foundation/result.h"

// Scanners and cameras are asked through the system's own programs: drivers come from many hands
// and may hang or crash, and there they cannot take ours along.

namespace platform {

struct DeviceError {
  enum class Kind : uint8_t { NotInstalled, FeederEmpty, Cancelled, Failed };
  Kind kind = Kind::Failed;
  std::string message;  ///< for the log
};

/// Runs the program, whose words come in English, and calls `line` for each line that it writes.
/// When it is stopped it may bring the device to rest first.
Result<void, DeviceError> run_device(std::vector<std::string> command,
                                     const std::function<void(const std::string&)>& line,
                                     const foundation::JobControl& job);
/// All that it writes, in a minute at most.
Result<std::string, DeviceError> ask_device(std::vector<std::string> command,
                                            const foundation::JobControl& job);

/// For options whose file names are patterns: "100%" becomes "100%%".
std::string as_pattern(const std::filesystem::path& file);

}  // namespace platform
