#include "platform/read_file.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>

namespace platform {
namespace {

TEST(ReadFile, TakesWhatTheLimitAllows) {
  std::string name = testing::TempDir() + "kelvo-XXXXXX";
  ::close(mkstemp(name.data()));
  const std::string content(10'000, 'x');
  std::ofstream(name) << content;
  EXPECT_EQ(read_file(name), content);
  EXPECT_EQ(read_file(name, content.size()), content);
  EXPECT_EQ(read_file(name, content.size() - 1).error().code, EFBIG);
  std::filesystem::remove(name);
  EXPECT_EQ(read_file(name).error().code, ENOENT);
  EXPECT_EQ(read_file(testing::TempDir()).error().code, EISDIR);

  // The system says that this one is empty.
  EXPECT_FALSE(read_file("/proc/self/status")->empty());
  EXPECT_EQ(read_file("/proc/self/status", 10).error().code, EFBIG);
}

}  // namespace
}  // namespace platform
