#include "platform/default_app.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <optional>
#include <vector>

#include "platform/file_descriptor.h"

namespace platform {
namespace {

/// What the program writes, if it ends well.
std::optional<std::string> output_of(std::vector<std::string> command) {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return std::nullopt;
  FileDescriptor output(ends[0]), input(ends[1]);

  std::vector<char*> arguments;
  for (std::string& part : command) arguments.push_back(part.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, input.get(), STDOUT_FILENO);
  pid_t process = 0;
  int failure = posix_spawnp(&process, arguments[0], &actions, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  if (failure != 0) return std::nullopt;

  input = {};
  std::string text;
  char buffer[512];
  for (;;) {
    ssize_t count = read(output.get(), buffer, sizeof buffer);
    if (count > 0) text.append(buffer, static_cast<size_t>(count));
    if (count == 0 || (count < 0 && errno != EINTR)) break;
  }
  int status = 0;
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  if (!WIFEXITED(status) || WEXITSTATUS(status) != 0) return std::nullopt;
  return text;
}

}  // namespace

bool make_default_app(const std::string& desktop_file, const std::string& mime_type) {
  if (!output_of({"xdg-mime", "default", desktop_file, mime_type})) return false;
  // It also ends well when it could not find the desktop file.
  return output_of({"xdg-mime", "query", "default", mime_type}) == desktop_file + "\n";
}

}  // namespace platform
