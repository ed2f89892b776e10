/*
 * Opens a new message with a file attached by starting another program. `attach_to_new_mail` asks
 * for the handler of mailto addresses and reads its desktop file, which tells whether it is a
 * browser and how it is started. Thunderbird is then called directly, others through xdg-email,
 * and `start` turns the exit code into the outcome.
 */
#include "platform/mail.h"

#include <cstdlib>
#include <fstream>
#include <optional>
#include <sstream>
#include <vector>

#include "foundation/lower_case.h"
#include "platform/default_app.h"
#include "platform/folders.h"
#include "platform/start_program.h"

namespace platform {

namespace fs = std::filesystem;

std::string escape_for_address(std::string_view text) {
  constexpr char digits[] = "0123456789ABCDEF";
  std::string escaped;
  for (const char c : text) {
    // Works on bytes, so a letter beyond ASCII becomes several groups: "ü" in UTF-8 gives
    // "%C3%BC". A plain `char` may be negative, which would make the index into the digits
    // negative too.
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
  // The user's own folder comes first and the first file found ends the search, so a user's
  // desktop file hides the system's of the same name.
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
      // Further parts, such as those for extra actions, may have Exec lines of their own, which
      // must not be added to the command.
      if (line.starts_with("[")) is_main_part = line.starts_with("[Desktop Entry]");
      if (!is_main_part) continue;
      if (line.starts_with("Categories=")) program.categories = line.substr(11);
      if (!line.starts_with("Exec=")) continue;
      std::stringstream words(line.substr(5));
      // "Exec=thunderbird %u" leaves just "thunderbird"; the caller appends its own arguments.
      for (std::string word; words >> word;)
        if (!word.starts_with("%") && !word.starts_with("@@")) program.command.push_back(word);
    }
    return program;
  }
  return std::nullopt;
}

MailOutcome start(const std::vector<std::string>& command) {
  constexpr int no_program_found = 3;  // of xdg-email
  const auto code = start_and_watch(command);
  if (code == 0) return MailOutcome::Handled;
  return code == no_program_found ? MailOutcome::NoMailProgram : MailOutcome::Failed;
}

}  // namespace

MailOutcome attach_to_new_mail(const fs::path& file) {
  const std::string handler = default_app("x-scheme-handler/mailto");
  const auto program = handler.empty() ? std::nullopt : read_desktop_file(handler);
  if (!program || program->categories.contains("WebBrowser")) return MailOutcome::NoMailProgram;

  const std::string subject = file.filename();
  // xdg-email makes one name of several, or none, when it hands commas and quotes to this one.
  const std::string lower = foundation::lower_case(handler);
  if (lower.contains("thunderbird") && !program->command.empty()) {
    auto command = program->command;
    // Everything after "-compose" is one argument in which commas separate the fields and quotes
    // enclose a value. Escaping keeps those of the file name apart from them: "a,b.pdf" becomes
    // "a%2Cb.pdf".
    command.insert(command.end(),
                   {"-compose", "subject=" + escape_for_address(subject) + ",attachment='file://" +
                                    escape_for_address(file.string()) + "'"});
    return start(command);
  }
  return start({"xdg-email", "--utf8", "--subject", subject, "--attach", file.string()});
}

}  // namespace platform
