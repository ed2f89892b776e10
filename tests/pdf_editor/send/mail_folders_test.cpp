#include "pdf_editor/send/mail_folders.h"

#include <gtest/gtest.h>

#include <fstream>

#include "pdf_engine/engine/sample.h"

namespace pdf_editor::send {
namespace {

namespace fs = std::filesystem;

TEST(Send, OldCopiesGoAndNothingElse) {
  const engine::TestFolder folder;
  const auto now = fs::file_time_type::clock::now();
  const auto make = [&](const char* name, std::chrono::minutes age) {
    fs::create_directories(folder / name);
    std::ofstream(folder / name / "letter.pdf") << "x";
    fs::last_write_time(folder / name, now - age);
  };
  make("mail-old", std::chrono::minutes(61));
  make("mail-new", std::chrono::minutes(59));
  make("Mail-other", std::chrono::minutes(500));
  std::ofstream(folder / "mail-file") << "x";
  fs::last_write_time(folder / "mail-file", now - std::chrono::hours(5));
  sweep_mail_folders(folder.path(), OwnFolders::Remove);
  EXPECT_FALSE(fs::exists(folder / "mail-old"));
  for (const char* name : {"mail-new", "Mail-other", "mail-file"})
    EXPECT_TRUE(fs::exists(folder / name)) << name;
}

}  // namespace
}  // namespace pdf_editor::send
