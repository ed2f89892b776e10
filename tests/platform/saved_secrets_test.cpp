#include "platform/saved_secrets.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/child_process.h"

namespace platform {
namespace {

/// Runs inside a session with a keyring, which the test below makes.
TEST(SavedSecrets, DISABLED_InAKeyring) {
  const SecretPlace place{"test", "ana@https://example.com"};
  EXPECT_EQ(read_secret(place).value(), std::nullopt);
  ASSERT_TRUE(save_secret(place, "A test", Secret("žluťoučký")));
  EXPECT_EQ(read_secret(place).value()->view(), "žluťoučký");
  EXPECT_EQ(read_secret({"test", "eva@https://example.com"}).value(), std::nullopt);
  EXPECT_TRUE(forget_secret(place));
  EXPECT_TRUE(forget_secret(place));
  EXPECT_EQ(read_secret(place).value(), std::nullopt);
}

TEST(SavedSecrets, LieInTheKeyring) {
  std::string home = testing::TempDir() + "kelvo-XXXXXX";
  ASSERT_TRUE(mkdtemp(home.data()));
  auto session =
      ChildProcess::start({"env", "HOME=" + home, "XDG_RUNTIME_DIR=" + home,
                           "XDG_DATA_HOME=" + home, "dbus-run-session", "--", "sh", "-c",
                           "printf x | gnome-keyring-daemon --unlock --components=secrets >&2 && "
                           "\"$0\" --gtest_also_run_disabled_tests --gtest_filter='*InAKeyring'",
                           std::filesystem::read_symlink("/proc/self/exe")});
  ASSERT_TRUE(session);
  const std::string output = session->read_to_end().value();
  EXPECT_EQ(session->wait().value(), 0) << output;
  std::error_code ignored;  // the keyring may still be tidying up itself
  std::filesystem::remove_all(home, ignored);
}

}  // namespace

}  // namespace platform
