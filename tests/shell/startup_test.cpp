#include "shell/startup.h"

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <stdexcept>
#include <thread>

#include "home.h"
#include "shell/fatal_file.h"
#include "shell/file_links.h"
#include "shell/instance.h"

namespace {

using namespace shell;
using startup::load_start_state;
using Startup = HomeTest;

startup::StartState load() {
  return load_start_state([](std::string_view) { return nullptr; });
}

TEST_F(Startup, RecentFilesComeBackOnceEachWhateverTheirNames) {
  startup::save_recent_files({"/a", "/b\xff.pdf", "/a", "/ő.pdf"});
  flush_state_files();
  EXPECT_EQ(load().recent, (std::vector<std::filesystem::path>{"/a", "/b\xff.pdf", "/ő.pdf"}));
  write("recent.json", "{\"paths\": 3}");
  EXPECT_TRUE(load().recent.empty());
}

TEST_F(Startup, OnlySoundWindowPlacesCount) {
  startup::save_window_placement({{{-20, 80}, {1280, 800}}, true});
  flush_state_files();
  auto window = load().window;
  ASSERT_TRUE(window);
  EXPECT_EQ(window->bounds, (framework::Bounds{{-20, 80}, {1280, 800}}));
  EXPECT_TRUE(window->maximized);
  for (const char* text : {"", "[]", R"({"x": 0, "y": 0, "width": 439, "height": 600})",
                           R"({"x": 0, "y": null, "width": 800, "height": 600})",
                           R"({"x": 0, "y": 0, "width": 800, "height": 20001})"}) {
    write("window.json", text);
    EXPECT_FALSE(load().window) << text;
  }
}

TEST_F(Startup, OfQuickChangesTheLastOneStays) {
  for (int i = 0; i < 10; ++i) save_state_file("preferences.json", std::to_string(i));
  flush_state_files();
  EXPECT_EQ(read("preferences.json"), "9");
}

TEST_F(Startup, ASecondStartHandsItsFilesOver) {
  EXPECT_FALSE(Instance::is_running());
  auto first = Instance::claim({});
  ASSERT_TRUE(first);
  EXPECT_TRUE(Instance::is_running());
  auto inbox = first->listen();
  pid_t second = fork();
  if (second == 0) {
    setenv("XDG_ACTIVATION_TOKEN", "token-7", 1);
    _exit(Instance::claim({"/tmp/ü b.pdf"}) ? 1 : 0);
  }
  auto message = inbox.wait_for(5s);
  ASSERT_TRUE(message);
  EXPECT_EQ(message->files, (std::vector<std::filesystem::path>{"/tmp/ü b.pdf"}));
  EXPECT_EQ(message->activation_token, "token-7");
  int status = 0;
  waitpid(second, &status, 0);
  EXPECT_EQ(status, 0) << "the second program went on";
}

TEST_F(Startup, AHangingInstanceIsNotWaitedForForLong) {
  auto hanging = Instance::claim({});
  ASSERT_TRUE(hanging);
  auto start = foundation::monotonic_now();
  auto own = Instance::claim({"/tmp/a.pdf"});
  EXPECT_TRUE(own);
  EXPECT_LT(foundation::monotonic_now() - start, 4s);
  EXPECT_TRUE(std::filesystem::is_empty(app_data_dir() / "inbox"));
}

TEST_F(Startup, AnInstanceThatEndsIsFollowed) {
  auto ending = Instance::claim({});
  std::thread end([&] {
    std::this_thread::sleep_for(200ms);
    ending.reset();
  });
  auto next = Instance::claim({"/tmp/a.pdf"});
  end.join();
  ASSERT_TRUE(next);
  EXPECT_TRUE(Instance::is_running()) << "later starts find the next one";
  EXPECT_TRUE(std::filesystem::is_empty(app_data_dir() / "inbox"));
}

TEST_F(Startup, FailuresLeaveAFile) {
  struct Case {
    void (*fail)();
    const char* message;
  };
  for (auto [fail, message] : {Case{[] { fatal("no theme for {}", "blue"); }, "no theme for blue"},
                               Case{[] { std::raise(SIGSEGV); }, "signal 11"},
                               Case{[] { throw std::runtime_error("odd"); }, "odd"}}) {
    pid_t child = fork();
    if (child == 0) {
      std::freopen("/dev/null", "w", stderr);
      install_fatal_file();
      std::thread(fail).join();
      _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status));
    std::string text = read("last-panic.txt");
    EXPECT_TRUE(text.starts_with("1.2.3 " + std::to_string(child) + "\n")) << text;
    EXPECT_TRUE(text.ends_with(std::string("\n") + message + "\n")) << text;
  }
}

TEST(FileLinks, AreDecoded) {
  EXPECT_EQ(path_of_link("file:///a%20b.pdf"), "/a b.pdf");
  EXPECT_EQ(path_of_link("file://localhost/a.pdf"), "/a.pdf");
  EXPECT_EQ(path_of_link("file://100%.pdf"), "100%.pdf");
  EXPECT_EQ(path_of_link("file://%zz"), "%zz");
  EXPECT_EQ(path_of_link("FILE:///a"), std::nullopt);
}

}  // namespace
