#include "platform/temporary_folders.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

namespace platform {
namespace {

namespace fs = std::filesystem;

TEST(TemporaryFolders, OldOnesGoAndNothingElse) {
  std::string name = testing::TempDir() + "kelvo-XXXXXX";
  const fs::path folder = mkdtemp(name.data());
  const auto now = fs::file_time_type::clock::now();
  const auto make = [&](const char* name, std::chrono::minutes age) {
    fs::create_directories(folder / name);
    std::ofstream(folder / name / "letter.pdf") << "x";
    fs::last_write_time(folder / name, now - age);
  };
  make("mail-old", std::chrono::minutes(61));
  make("mail-new", std::chrono::minutes(59));
  make("Mail-other", std::chrono::minutes(500));
  const auto make_file = [&](const char* name, std::chrono::hours age) {
    std::ofstream(folder / name) << "x";
    fs::last_write_time(folder / name, now - age);
  };
  make_file("mail-file", std::chrono::hours(25));
  make_file("print-new.pdf", std::chrono::hours(23));
  make_file("translate-old.pdf", std::chrono::hours(25));
  sweep_temporary_folders(folder, OwnFolders::Remove);
  for (const char* name : {"mail-old", "translate-old.pdf"})
    EXPECT_FALSE(fs::exists(folder / name)) << name;
  for (const char* name : {"mail-new", "Mail-other", "mail-file", "print-new.pdf"})
    EXPECT_TRUE(fs::exists(folder / name)) << name;
  fs::remove_all(folder);
}

}  // namespace
}  // namespace platform
