#include "platform/start_program.h"

#include <cstdlib>

#include "platform/child_process.h"
#include "platform/folders.h"

namespace platform {

namespace {

/// The command only starts something else and ends.
bool run(std::vector<std::string> command) {
  auto child = ChildProcess::start(std::move(command), {.time = std::chrono::seconds(10)});
  if (!child) return false;
  child->close_input();
  const auto code = child->wait();
  return code && *code == 0;
}

}  // namespace

bool start_on_desktop(const std::filesystem::path& program) {
  if (std::getenv("WAYLAND_DISPLAY") || std::getenv("DISPLAY"))
    return run({"sh", "-c", "setsid \"$0\" > /dev/null 2>&1 < /dev/null &", program.string()});
  const auto runtime = runtime_folder();
  return runtime && run({"env", "XDG_RUNTIME_DIR=" + runtime->string(), "systemd-run", "--user",
                         "--quiet", "--collect", program.string()});
}

std::filesystem::path own_program() {
  std::error_code error;
  return std::filesystem::read_symlink("/proc/self/exe", error);
}

}  // namespace platform
