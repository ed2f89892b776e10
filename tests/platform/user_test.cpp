#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <fstream>
#include <map>

#include "platform/file_lock.h"
#include "platform/folders.h"
#include "platform/locale.h"

namespace platform {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

/// A home folder of its own, and an environment that is put back.
struct User : testing::Test {
  User() {
    for (auto name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "LANGUAGE",
                      "LC_ALL", "LC_MESSAGES", "LANG"}) {
      const char* value = std::getenv(name);
      old[name] = value ? std::optional<std::string>(value) : std::nullopt;
      ::unsetenv(name);
    }
    std::string name = testing::TempDir() + "kelvo-XXXXXX";
    home = mkdtemp(name.data());
    ::setenv("HOME", home.c_str(), 1);
  }
  ~User() override {
    for (auto& [name, value] : old)
      value ? ::setenv(name.c_str(), value->c_str(), 1) : ::unsetenv(name.c_str());
    fs::remove_all(home);
  }
  std::map<std::string, std::optional<std::string>> old;
  fs::path home;
};

TEST_F(User, HasFoldersWithAndWithoutAnEnvironment) {
  EXPECT_EQ(data_folder(), home / ".local/share");
  ::setenv("XDG_DATA_HOME", "relative", 1);
  EXPECT_EQ(data_folder(), home / ".local/share");
  ::setenv("XDG_DATA_HOME", "/elsewhere", 1);
  EXPECT_EQ(data_folder(), "/elsewhere");
  ::unsetenv("HOME");
  EXPECT_TRUE(home_folder().is_absolute());
}

TEST_F(User, KeepsDocumentsWhereTheDesktopSays) {
  EXPECT_EQ(documents_folder(), home);
  fs::create_directories(home / ".config");
  fs::create_directories(home / "Meine \"Dokumente\"");
  std::ofstream(home / ".config/user-dirs.dirs")
      << "# comment\nXDG_MUSIC_DIR=\"$HOME/Musik\"\n"
      << R"(XDG_DOCUMENTS_DIR="$HOME/Meine \"Dokumente\"")"
      << "\n";
  EXPECT_EQ(documents_folder(), home / "Meine \"Dokumente\"");
}

TEST_F(User, GetsAPrivateTemporaryFolder) {
  auto folder = temporary_folder("app");
  ASSERT_TRUE(folder);
  ::chmod(folder->c_str(), 0755);
  ASSERT_TRUE(temporary_folder("app"));
  struct stat status;
  ASSERT_EQ(::stat(folder->c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0700u);

  fs::remove(*folder);
  fs::create_symlink(home, *folder);
  EXPECT_FALSE(temporary_folder("app"));
}

TEST_F(User, ReadsTheirLanguagesInOrder) {
  EXPECT_THAT(preferred_languages(), ElementsAre());
  ::setenv("LANG", "de_AT.UTF-8", 1);
  EXPECT_THAT(preferred_languages(), ElementsAre("de_AT.UTF-8"));
  ::setenv("LANGUAGE", "sk::ro", 1);
  EXPECT_THAT(preferred_languages(), ElementsAre("sk", "ro", "de_AT.UTF-8"));
  ::setenv("LC_ALL", "C", 1);
  EXPECT_THAT(preferred_languages(), ElementsAre());
}

TEST_F(User, HoldsALockOnceAtATime) {
  auto first = FileLock::try_take(home / "lock");
  ASSERT_TRUE(first && *first);
  auto second = FileLock::try_take(home / "lock");
  ASSERT_TRUE(second);
  EXPECT_FALSE(*second);
  first->reset();
  second = FileLock::try_take(home / "lock");
  EXPECT_TRUE(second && *second);
  EXPECT_FALSE(FileLock::try_take(home / "none/lock"));
}

}  // namespace
}  // namespace platform
