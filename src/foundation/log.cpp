/*
 * Decides which log records are kept and writes them out. The filter is never changed in place:
 * setting one builds a new object and swaps the pointer, so a reader keeps a whole one while it
 * looks. `log_write` doesn't ask the filter; its callers do that first through `log_enabled`.
 */
#include "foundation/log.h"

#include <atomic>
#include <cstdio>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "foundation/split.h"

namespace foundation {
namespace {

struct Filter {
  LogLevel level = LogLevel::Warn;
  std::vector<std::pair<std::string, LogLevel>> targets;
};

// Never destroyed: other threads still log while the program ends.
auto& filter = *new std::atomic<std::shared_ptr<const Filter>>(std::make_shared<const Filter>());
auto& sink_mutex = *new std::mutex;
auto& sink = *new std::function<void(const LogRecord&)>;

// In the order of LogLevel: positions are cast to levels and back.
constexpr std::string_view level_names[] = {"error", "warn", "info", "debug", "trace", "off"};

std::optional<LogLevel> read_level(std::string_view name) {
  for (size_t i = 0; i < std::size(level_names); ++i)
    if (level_names[i] == name) return static_cast<LogLevel>(i);
  return std::nullopt;
}

// Module "tools" covers "tools" and "tools::ocr", but not "toolset".
bool covers(std::string_view target, std::string_view module) {
  return target.starts_with(module) &&
         (target.size() == module.size() || target.substr(module.size()).starts_with("::"));
}

/// A message may hold what a file says: that must not look like lines of our own, nor steer the
/// terminal.
std::string on_one_line(std::string_view message) {
  std::string line;
  for (size_t i = 0; i < message.size(); ++i) {
    auto byte = static_cast<unsigned char>(message[i]);
    // C2 80 to C2 9F are control characters, too.
    bool steers =
        byte == 0xc2 && i + 1 < message.size() && static_cast<unsigned char>(message[i + 1]) < 0xa0;
    // Byte 1B becomes the text \x1b. The pair C2 9B becomes \x9b, and the `++i` below skips its
    // second byte. Other bytes from 80 up pass unchanged.
    if (byte >= 0x20 && byte != 0x7f && !steers)
      line += message[i];
    else if (byte == '\n')
      line += "\\n";
    else
      line += fmt::format("\\x{:02x}", steers ? static_cast<unsigned char>(message[++i]) : byte);
  }
  return line;
}

}  // namespace

void set_log_sink(std::function<void(const LogRecord&)> new_sink) {
  std::lock_guard lock(sink_mutex);
  sink = std::move(new_sink);
}

void set_log_filter(std::string_view text) {
  // Starts from the defaults, not from the filter in force: "tools=debug" alone leaves everything
  // else at Warn.
  auto next = std::make_shared<Filter>();
  for (std::string_view part : split(text, ',')) {
    size_t equals = part.find('=');
    if (equals == std::string_view::npos) {
      if (auto level = read_level(part)) next->level = *level;
    } else if (auto level = read_level(part.substr(equals + 1))) {
      next->targets.emplace_back(part.substr(0, equals), *level);
    }
  }
  filter.store(std::move(next));
}

bool log_enabled(LogLevel level, std::string_view target) {
  auto current = filter.load();
  LogLevel limit = current->level;
  size_t longest = 0;
  for (auto& [module, module_level] : current->targets) {
    // With "a=info,a::b=debug", target "a::b::c" gets Debug. Of two equal modules the later one
    // wins, hence `>=`.
    if (module.size() >= longest && covers(target, module)) {
      longest = module.size();
      limit = module_level;
    }
  }
  // Off is the highest value, so the comparison alone would let everything through.
  return limit != LogLevel::Off && level <= limit;
}

void log_write(LogLevel level, std::string_view target, std::string_view text) {
  std::string message = on_one_line(text);
  // Held during the sink's call too: records arrive one at a time, and a sink that logs or sets a
  // sink itself would deadlock.
  std::lock_guard lock(sink_mutex);
  // The record only views `message` and `target`; a sink that keeps them must copy.
  if (sink) return sink({level, target, message});
  fmt::print(stderr, "{} {}: {}\n", level_names[static_cast<int>(level)], target, message);
}

}  // namespace foundation
