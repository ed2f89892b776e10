/*
 * Runs an AppImpl against a MemoryPlatform and lets a test act as the desktop around it. Opening a
 * window, switching the appearance or answering a dialog ends by settling: jobs run and windows
 * draw until a whole round finds nothing to do. The platform's clock moves in frame-sized steps
 * through advance, while wait_until polls a condition against real time. Tests get TestWindow
 * values, which hold the shared State and a window id.
 */
#include "framework/testing.h"

#include <fmt/format.h>

#include "framework/memory/test_app_state.h"

// The application on a desktop in memory. What a test does with a window stands in
// test_window.cpp.

namespace framework {

TestApp::State::State() {
  auto memory = std::make_unique<MemoryPlatform>();
  // Taken before the move below, since `memory` is null once the application owns the platform.
  platform = memory.get();
  app = std::make_unique<AppImpl>(
      std::move(memory), [] { return make_text_system(FontSource::Own); }, make_raster_renderer());
}

void TestApp::State::settle() {
  // The condition does the work and the body only counts. A window that asks for another frame in
  // every frame would loop for ever; the 1001st busy round throws instead.
  for (int rounds = 0; step(); ++rounds)
    if (rounds == 1000) throw TestFailure("the windows never come to rest");
}

bool TestApp::State::step() {
  bool ran = platform->clock().run_ready();
  // Read after the jobs and once for the round, so that all windows are compared with the same
  // instant.
  auto now = app->now();
  for (auto handle : app->windows()) {
    auto* window = app->find_window(handle.id());
    auto& shell = window->shell();
    // An animation has nothing new to show while the clock stands still.
    if (!shell.wants_frame || (window->only_animates() && window->frame_time() == now)) continue;
    // Cleared before drawing, so that a frame requested while drawing is kept and brings another
    // round.
    shell.wants_frame = false;
    window->frame();
    ran = true;
  }
  return ran;
}

TestApp::TestApp() : state_(std::make_unique<State>()) {}

TestApp::~TestApp() = default;

TestWindow TestApp::open(std::function<Entity<View>(Window&)> build, Size size) {
  return open(WindowOptions{.size = size}, std::move(build));
}

TestWindow TestApp::open(WindowOptions options, std::function<Entity<View>(Window&)> build) {
  auto handle = state_->app->open_window(std::move(options), std::move(build));
  settle();
  return TestWindow(state_.get(), handle.id());
}

TestWindow TestApp::show(std::function<Element(Window&)> render, Size size) {
  struct Showing : View {
    explicit Showing(std::function<Element(Window&)> render) : make(std::move(render)) {}
    Element render(Window& window) override { return make(window); }
    std::function<Element(Window&)> make;
  };
  // `render` is captured by reference and moved from, so the builder must run once and before this
  // open returns.
  return open([&](Window&) { return make_entity<Showing>(std::move(render)); }, size);
}

TestWindow TestApp::window(size_t index) {
  auto windows = state_->app->windows();
  if (index >= windows.size())
    throw TestFailure(
        fmt::format("there is no window {}, only {} are open", index, windows.size()));
  return TestWindow(state_.get(), windows[index].id());
}

size_t TestApp::window_count() const {
  return state_->app->windows().size();
}

void TestApp::settle() {
  state_->settle();
}

// Moves the clock in steps of at most 16 ms and draws after each: 40 ms stops at 16, 32 and 40.
// The first settle finishes work that is already due before time moves.
void TestApp::advance(Duration time) {
  constexpr Duration kFrame = 16ms;
  settle();
  auto& clock = state_->platform->clock();
  for (Instant now = clock.now(), end = now + time; now < end;) {
    now = clock.advance_to(std::min(now + kFrame, end));
    settle();
  }
}

// For work that finishes in real time. Each check of `done` comes after a settle, so it sees what
// the finished jobs have changed.
void TestApp::wait_until(std::function<bool()> done) {
#ifdef KELVO_SANITIZED
  constexpr auto patience = 100s;
#else
  constexpr auto patience = 20s;
#endif
  auto start = std::chrono::steady_clock::now();
  for (settle(); !done(); settle()) {
    if (std::chrono::steady_clock::now() - start > patience)
      throw TestFailure(fmt::format("waited {} seconds in vain", patience / 1s));
    state_->platform->clock().wait_for(10ms);
  }
}

// --- The desktop ---------------------------------------------------------------------------------

void TestApp::set_clipboard(std::string text) {
  state_->platform->clipboard = ClipboardItem{.text = std::move(text)};
}

void TestApp::slow_down_clipboard(Duration time) {
  state_->platform->clipboard_delay = time;
}

// An empty clipboard and one that holds an empty text look the same here.
std::string TestApp::clipboard() {
  auto& item = state_->platform->clipboard;
  return item ? item->as_text() : "";
}

void TestApp::set_appearance(Appearance appearance) {
  state_->platform->set_appearance(appearance);
  settle();
}

void TestApp::set_reduced_motion(bool reduced) {
  state_->platform->set_reduced_motion(reduced);
  settle();
}

void TestApp::answer_prompt(std::optional<size_t> button) {
  state_->platform->prompts.give(button);
  settle();
}

void TestApp::answer_paths(std::optional<std::vector<std::filesystem::path>> paths) {
  state_->platform->path_dialogs.give(std::move(paths));
  settle();
}

std::vector<PromptOptions> TestApp::open_prompts() const {
  return state_->platform->prompts.open();
}

}  // namespace framework
