/*
 * Sets the log filter from an environment variable and installs a sink that writes each record to
 * stderr and, with the local time in front, to a file if one could be opened.
 */
#include "shell/log_file.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

#include "foundation/log.h"
#include "foundation/lower_case.h"
#include "foundation/time.h"
#include "platform/folders.h"
#include "shell/folders.h"

namespace shell {
namespace {

constexpr uintmax_t kLargestLog = 1 << 20;

// Upper case is accepted; an unset or unknown word gives "warn". The view returned points to a
// literal, not to the local string.
std::string_view wanted_level() {
  const char* wish = std::getenv("PDF_EDITOR_LOG");
  std::string word = wish ? wish : "";
  word = foundation::lower_case(word);
  for (std::string_view level : {"error", "warn", "info", "debug", "trace"})
    if (word == level) return level;
  return "warn";
}

std::shared_ptr<FILE> open_log() {
  std::error_code error;
  auto folder = logs_dir();
  if (!platform::make_private_folder(app_data_dir()) || !platform::make_private_folder(folder))
    return nullptr;
  auto path = folder / "app.log";
  // A missing file sets the error and skips this. The rename replaces an older app.1.log, and if
  // it fails, the log goes on in the large file.
  if (auto size = std::filesystem::file_size(path, error); !error && size > kLargestLog)
    std::filesystem::rename(path, folder / "app.1.log", error);
  FILE* file = std::fopen(path.c_str(), "ae");
  return file ? std::shared_ptr<FILE>(file, std::fclose) : nullptr;
}

}  // namespace

void start_log_file() {
  foundation::set_log_filter(wanted_level());
  foundation::set_log_sink([file = open_log()](const foundation::LogRecord& record) {
    static constexpr const char* names[] = {"ERROR", "WARN", "INFO", "DEBUG", "TRACE"};
    // The level indexes the names, so their order must follow the enum.
    std::string line = fmt::format("[{} {}] {}\n", names[static_cast<int>(record.level)],
                                   record.target, record.message);
    std::fputs(line.c_str(), stderr);
    if (!file) return;
    auto now = foundation::to_local(foundation::wall_now());
    fmt::print(file.get(), "{:04}-{:02}-{:02} {:02}:{:02}:{:02} {}", now.year, now.month, now.day,
               now.hour, now.minute, now.second, line);
    // Flushed per record, so the last lines survive a crash of the program.
    std::fflush(file.get());
  });
}

}  // namespace shell
