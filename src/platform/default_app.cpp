#include "platform/default_app.h"

#include <optional>
#include <vector>

#include "platform/child_process.h"

namespace platform {
namespace {

/// What the program writes, if it ends well.
std::optional<std::string> output_of(std::vector<std::string> command) {
  auto child = ChildProcess::start(std::move(command), {.time = std::chrono::seconds(10)});
  if (!child) return std::nullopt;
  child->close_input();
  auto text = child->read_to_end();
  return text && child->wait() == 0 ? std::optional(std::move(*text)) : std::nullopt;
}

}  // namespace

bool make_default_app(const std::string& desktop_file, const std::string& mime_type) {
  if (!output_of({"xdg-mime", "default", desktop_file, mime_type})) return false;
  // It also ends well when it could not find the desktop file.
  return default_app(mime_type) == desktop_file;
}

std::string default_app(const std::string& mime_type) {
  const auto answer = output_of({"xdg-mime", "query", "default", mime_type}).value_or("");
  return answer.substr(0, answer.find('\n'));
}

}  // namespace platform
