#pragma once

#include <fmt/format.h>

#include <functional>
#include <string_view>

namespace foundation {

/// Stops the program: for our own mistakes, never for what a user, a file or a peer did.
/// The hook runs first and may write the message to a file.
[[noreturn]] void fatal_message(std::string_view message);

template <class... Args>
[[noreturn]] void fatal(fmt::format_string<Args...> format, Args&&... args) {
  fatal_message(fmt::format(format, std::forward<Args>(args)...));
}

/// Stops the program with `message` unless `holds`.
inline void expect(bool holds, std::string_view message) {
  if (!holds) [[unlikely]]
    fatal_message(message);
}

/// `hook` gets every fatal message, on the thread that failed. It replaces the one before.
void set_fatal_hook(std::function<void(std::string_view message)> hook);

}  // namespace foundation

using foundation::expect;
using foundation::fatal;
