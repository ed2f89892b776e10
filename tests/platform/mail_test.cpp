#include "platform/mail.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

namespace platform {
namespace {

namespace fs = std::filesystem;

void write(const fs::path& file, std::string_view text) {
  fs::create_directories(file.parent_path());
  std::ofstream(file) << text;
}

/// Tests run in processes of their own, so this one may change its desktop.
TEST(Mail, ProgramsGetNamesWithCommasAndQuotesWhole) {
  std::string name = fs::temp_directory_path() / "mail-test-XXXXXX";
  const fs::path folder = ::mkdtemp(name.data());
  for (const char* it : {"WAYLAND_DISPLAY", "XDG_CURRENT_DESKTOP", "DESKTOP_SESSION",
                         "GNOME_DESKTOP_SESSION_ID", "KDE_FULL_SESSION", "MAILER", "BROWSER"})
    ::unsetenv(it);
  ::setenv("DISPLAY", ":none", 1);  // without one, only browsers are asked
  ::setenv("HOME", folder.c_str(), 1);
  ::setenv("XDG_DATA_HOME", (folder / "data").c_str(), 1);
  ::setenv("XDG_CONFIG_HOME", (folder / "config").c_str(), 1);
  // The computer may have e-mail programs of its own.
  for (const char* it : {"XDG_DATA_DIRS", "XDG_CONFIG_DIRS"})
    ::setenv(it, (folder / "system").c_str(), 1);
  const fs::path letter = folder / "a, b's.pdf", seen = folder / "seen";
  write(letter, "x");
  EXPECT_EQ(attach_to_new_mail(letter), MailOutcome::NoMailProgram);

  const auto set_up = [&](const std::string& program, const std::string& categories) {
    const fs::path script = folder / program;
    write(script, "#!/bin/sh\nprintf '%s\\n' \"$@\" > '" + seen.string() + "'\n");
    fs::permissions(script, fs::perms::owner_all);
    write(folder / "data/applications" / (program + ".desktop"),
          "[Desktop Entry]\nType=Application\nName=Mail\nExec=" + script.string() +
              " %u\nCategories=" + categories + "\nMimeType=x-scheme-handler/mailto;\n");
    write(folder / "config/mimeapps.list",
          "[Default Applications]\nx-scheme-handler/mailto=" + program + ".desktop\n");
    fs::remove(seen);
    const MailOutcome outcome = attach_to_new_mail(letter);
    std::stringstream text;
    text << std::ifstream(seen).rdbuf();
    return std::pair(outcome, text.str());
  };
  const std::string file = folder.string() + "/a%2C%20b%27s.pdf";
  EXPECT_EQ(set_up("thunderbird", "Email;"),
            std::pair(MailOutcome::Handled,
                      "-compose\nsubject=a%2C%20b%27s.pdf,attachment='file://" + file + "'\n"));
  EXPECT_EQ(set_up("browser", "Network;WebBrowser;"),
            std::pair(MailOutcome::NoMailProgram, std::string()));
  const auto [outcome, address] = set_up("letters", "Email;");
  EXPECT_EQ(outcome, MailOutcome::Handled);
  EXPECT_NE(address.find("subject=a%2C%20b%27s.pdf"), address.npos) << address;
  EXPECT_NE(address.find("b%27s.pdf"), address.npos) << address;
  fs::remove_all(folder);
}

}  // namespace
}  // namespace platform
