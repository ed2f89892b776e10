#pragma once

#include <fmt/format.h>

#include <functional>
#include <string_view>

namespace foundation {

enum class LogLevel { Error, Warn, Info, Debug, Trace, Off };

struct LogRecord {
  LogLevel level;
  std::string_view target;  ///< the module that speaks, "pdf_editor::tools::ocr"
  std::string_view message;
};

/// Where records go. Without a sink they go to standard error.
void set_log_sink(std::function<void(const LogRecord&)> sink);

/// Which records are kept: "info", or "warn,pdf_editor::tools=debug". The longest target wins.
/// Parts that cannot be read are skipped.
void set_log_filter(std::string_view filter);

bool log_enabled(LogLevel level, std::string_view target);
void log_write(LogLevel level, std::string_view target, std::string_view message);

#define KELVO_LOG_FUNCTION(name, level)                                                    \
  template <class... Args>                                                                 \
  void name(std::string_view target, fmt::format_string<Args...> format, Args&&... args) { \
    if (log_enabled(level, target))                                                        \
      log_write(level, target, fmt::format(format, std::forward<Args>(args)...));          \
  }
KELVO_LOG_FUNCTION(log_error, LogLevel::Error)
KELVO_LOG_FUNCTION(log_warn, LogLevel::Warn)
KELVO_LOG_FUNCTION(log_info, LogLevel::Info)
KELVO_LOG_FUNCTION(log_debug, LogLevel::Debug)
KELVO_LOG_FUNCTION(log_trace, LogLevel::Trace)
#undef KELVO_LOG_FUNCTION

}  // namespace foundation

using foundation::log_debug;
using foundation::log_error;
using foundation::log_info;
using foundation::log_trace;
using foundation::log_warn;
