#include "platform/mail.h"

#include <cstdlib>
#include <fstream>
#include <optional>
#include <sstream>
#include <vector>

#include "foundation/log.h"
#include "foundation/lower_case.h"
#include "platform/child_process.h"
#include "platform/folders.h"

namespace platform {

namespace fs = std::filesystem;

std::string escape_for_address(std::string_view text) {
  constexpr char digits[] = "0123456789ABCDEF";
  std::string escaped;
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    const bool is_plain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                          (c >= '0' && c <= '9') || std::string_view("-._~/").contains(c);
    if (is_plain)
      escaped += c;
    else
      escaped += {'%', digits[byte >> 4], digits[byte & 15]};
  }
  return escaped;
}

namespace {

/// A program of the desktop, as its desktop file describes it.
struct DesktopProgram {
  std::vector<std::string> command;  ///< without what stands for files and addresses
  std::string categories;
};

std::optional<DesktopProgram> read_desktop_file(const std::string& name) {
  std::string folders = data_folder().string();
  const char* shared = std::getenv("XDG_DATA_DIRS");
  folders += ":" + std::string(shared && *shared ? shared : "/usr/local/share:/usr/share");
  std::stringstream list(folders);
  for (std::string folder; std::getline(list, folder, ':');) {
    std::ifstream file(fs::path(folder) / "applications" / name);
    if (!file) continue;
    DesktopProgram program;
    bool is_main_part = false;
    for (std::string line; std::getline(file, line);) {
      if (line.starts_with("[")) is_main_part = line.starts_with("[Desktop Entry]");
      if (!is_main_part) continue;
      if (line.starts_with("Categories=")) program.categories = line.substr(11);
      if (!line.starts_with("Exec=")) continue;
      std::stringstream words(line.substr(5));
      for (std::string word; words >> word;)
        if (!word.starts_with("%") && !word.starts_with("@@")) program.command.push_back(word);
    }
    return program;
  }
  return std::nullopt;
}

/// The desktop file of whatever opens mail addresses; empty if nothing does.
std::string mail_handler() {
  auto query = ChildProcess::start({"xdg-mime", "query", "default", "x-scheme-handler/mailto"},
                                   {.time = std::chrono::seconds(10)});
  if (!query) return "";
  query->close_input();
  return query->read_line().value_or("");
}

/// Starts a program that may outlive this one, and looks for some seconds whether it fails.
MailOutcome start_program(const std::vector<std::string>& command) {
  std::vector<std::string> all = {"sh", "-c",
                                  "setsid \"$@\" < /dev/null > /dev/null 2>&1 & wait $!", "sh"};
  all.insert(all.end(), command.begin(), command.end());
  auto program = ChildProcess::start(std::move(all), {.time = std::chrono::seconds(8)});
  if (!program) return MailOutcome::Failed;
  const auto code = program->wait();
  if (!code || *code == 0) return MailOutcome::Handled;
  log_warn("platform", "{} ended with {}", command.front(), *code);
  constexpr int no_program_found = 3;  // of xdg-email
  return *code == no_program_found ? MailOutcome::NoMailProgram : MailOutcome::Failed;
}

}  // namespace

MailOutcome attach_to_new_mail(const fs::path& file) {
  const std::string handler = mail_handler();
  const auto program = handler.empty() ? std::nullopt : read_desktop_file(handler);
  if (!program || program->categories.contains("WebBrowser")) return MailOutcome::NoMailProgram;

  const std::string subject = file.filename();
  // xdg-email makes one name of several, or none, when it hands commas and quotes to this one.
  const std::string lower = foundation::lower_case(handler);
  if (lower.contains("thunderbird") && !program->command.empty()) {
    auto command = program->command;
    command.insert(command.end(),
                   {"-compose", "subject=" + escape_for_address(subject) + ",attachment='file://" +
                                    escape_for_address(file.string()) + "'"});
    return start_program(command);
  }
  return start_program({"xdg-email", "--utf8", "--subject", subject, "--attach", file.string()});
}

}  // namespace platform
