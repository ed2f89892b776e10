#include "platform/start_program.h"

#include <gtest/gtest.h>

#include "platform/child_process.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

TEST(StartProgram, FindsAProgramThatWasReplaced) {
  std::string name = testing::TempDir() + "kelvo-XXXXXX";
  const fs::path folder = mkdtemp(name.data()), program = folder / "program";
  fs::copy_file("/bin/sh", program);
  auto running = ChildProcess::start({program.string(), "-c", "echo $$; read line"});
  ASSERT_TRUE(running);
  const std::string process = running->read_line().value();
  EXPECT_EQ(program_of(process), program);
  fs::remove_all(folder);
  EXPECT_EQ(program_of(process), program);
}

}  // namespace
}  // namespace platform
