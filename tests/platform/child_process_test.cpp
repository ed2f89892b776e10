#include "platform/child_process.h"

#include <gtest/gtest.h>
#include <signal.h>

#include <thread>

namespace platform {
namespace {

using Kind = ChildError::Kind;

Result<std::string, ChildError> ask(const std::string& script, const std::string& request,
                                    ChildLimits limits = {}) {
  ChildProcess child = TRY(ChildProcess::start({"sh", "-c", script}, limits));
  TRY(child.write(request));
  child.close_input();
  return child.read_to_end();
}

TEST(ChildProcess, AnswersWhatItIsAsked) {
  EXPECT_EQ(ask("cat", "hello\n").value(), "hello\n");
  // More than a pipe holds, in both directions at once.
  const std::string much(1 << 20, 'x');
  EXPECT_EQ(ask("cat", much).value(), much);

  auto child = ChildProcess::start({"sh", "-c", "read a; echo 1$a; read a; printf 2$a; exit 3"});
  ASSERT_TRUE(child);
  ASSERT_TRUE(child->write("x\n"));
  EXPECT_EQ(child->read_line().value(), "1x");
  ASSERT_TRUE(child->write("y\n"));
  EXPECT_EQ(child->read(2).value(), "2y");
  EXPECT_EQ(child->read_line().error().kind, Kind::Closed);
  EXPECT_EQ(child->wait().value(), 3);
}

TEST(ChildProcess, GoesDownAlone) {
  EXPECT_EQ(ChildProcess::start({"/no/such/program"}).error().kind, Kind::NotStarted);
  // It ends without reading: that must not end us with a signal.
  EXPECT_EQ(ask("exec 0<&-; exit 1", std::string(1 << 20, 'x')).error().kind, Kind::Closed);
  auto crashed = ChildProcess::start({"sh", "-c", "kill -SEGV $$"});
  EXPECT_EQ(crashed->wait().value(), -SIGSEGV);
}

TEST(ChildProcess, IsNotWaitedForForEver) {
  EXPECT_EQ(ask("yes", "", {.most_bytes = 1000}).error().kind, Kind::TooLong);
  EXPECT_EQ(ask("sleep 60", "", {.time = 50ms}).error().kind, Kind::TimedOut);

  const JobControl job = JobControl::watched();
  std::thread user([&] {
    std::this_thread::sleep_for(50ms);
    job.cancel();
  });
  EXPECT_EQ(ask("sleep 60", "", {.job = job}).error().kind, Kind::Cancelled);
  user.join();
}

}  // namespace
}  // namespace platform
