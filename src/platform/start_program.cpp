#include "platform/start_program.h"

#include <cstdlib>

#include "foundation/log.h"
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

std::optional<int> start_and_watch(const std::vector<std::string>& command) {
  std::vector<std::string> all = {"sh", "-c",
                                  "setsid \"$@\" < /dev/null > /dev/null 2>&1 & wait $!", "sh"};
  all.insert(all.end(), command.begin(), command.end());
  auto program = ChildProcess::start(std::move(all), {.time = std::chrono::seconds(8)});
  if (!program) return std::nullopt;
  const int code = program->wait().value_or(0);
  if (code != 0) log_warn("platform", "{} ended with {}", command.front(), code);
  return code;
}

bool show_character_palette() {
  return run(
      {"sh", "-c",
       "for it in plasma-emojier gnome-characters; do command -v $it > /dev/null || continue;"
       " setsid $it > /dev/null 2>&1 < /dev/null & exit 0; done; exit 1"});
}

std::filesystem::path program_of(const std::string& process) {
  std::error_code error;
  std::string path = std::filesystem::read_symlink("/proc/" + process + "/exe", error);
  // So the system marks a file that was replaced.
  constexpr std::string_view mark = " (deleted)";
  if (path.ends_with(mark)) path.resize(path.size() - mark.size());
  return path;
}

std::filesystem::path own_program() {
  return program_of("self");
}

}  // namespace platform
