#pragma once

#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "framework/framework.h"

// A window without a screen, for tests:
//
//   TEST(Counter, CountsPresses) {
//     TestApp desktop;
//     TestWindow window = desktop.open([](Window&) { return make_entity<Counter>(); });
//     window.click("add").click("add");
//     EXPECT_EQ(window.text("total"), "2");
//     window.press("ctrl-z");
//     EXPECT_EQ(window.text("total"), "1");
//   }
//
// Elements are named by their id, or by the end of their path: "toolbar/save". What is not there,
// or there twice, fails the test with a list of what is. The clock stands still until the test
// moves it.

namespace framework {

class TestWindow;
class WindowImpl;

/// Thrown when a test asks for what is not there, which fails the test.
class TestFailure : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

/// The whole application on a desktop in memory. One at a time.
class TestApp {
 public:
  TestApp();
  ~TestApp();
  TestApp(const TestApp&) = delete;

  TestWindow open(std::function<Entity<View>(Window&)> build, Size size = {800, 600});
  TestWindow open(WindowOptions options, std::function<Entity<View>(Window&)> build);
  /// A window that shows what `render` makes in each frame, for elements without a view of theirs.
  TestWindow show(std::function<Element(Window&)> render, Size size = {800, 600});
  TestWindow window(size_t index = 0);  ///< of those open, for windows that the program opened
  size_t window_count() const;

  /// Runs everything that waits, draws, and repeats until nothing is left to do.
  void settle();
  /// Settles, and lets time pass in steps of one frame.
  void advance(Duration time);
  /// Settles until `done()`, waiting for real background work; fails the test after 20 s.
  void wait_until(std::function<bool()> done);

  // The desktop
  void set_clipboard(std::string text);
  /// As if another program owned it that takes its time to answer.
  void slow_down_clipboard(Duration time);
  std::string clipboard();
  void set_appearance(Appearance appearance);
  void set_reduced_motion(bool reduced);
  /// The answers of the next dialogs, in order; without one a dialog stays open.
  void answer_prompt(std::optional<size_t> button);
  void answer_paths(std::optional<std::vector<std::filesystem::path>> paths);
  std::vector<PromptOptions> open_prompts() const;

  struct State;

 private:
  std::unique_ptr<State> state_;
};

/// What the last frame showed of one element.
struct TestElement {
  std::string path;
  Bounds bounds;
  std::string text;  ///< all text inside, joined by spaces
  AccessNode access;
};

class TestWindow {
 public:
  // Pointer: an element's centre, or a point in the window
  TestWindow& click(std::string_view id, int count = 1);
  TestWindow& click(Point at, int count = 1, PointerButton button = PointerButton::Left);
  TestWindow& right_click(std::string_view id);
  TestWindow& hover(std::string_view id);
  TestWindow& move_to(Point at);
  TestWindow& press_at(Point at, PointerButton button = PointerButton::Left);
  TestWindow& release_at(Point at, PointerButton button = PointerButton::Left);
  TestWindow& drag(std::string_view from, std::string_view to);
  TestWindow& drag(Point from, Point to);
  TestWindow& wheel(std::string_view id, Point pixels);
  TestWindow& pinch(Point at, float delta);
  /// A finger that moves at once, or rests first.
  enum class Finger : bool { Pans, Holds };
  /// `meanwhile` runs before it goes away.
  TestWindow& touch(Point from, Point to, Finger finger = Finger::Pans,
                    const std::function<void()>& meanwhile = {});
  TestWindow& tap(Point at, int count = 1);
  TestWindow& drop_files(std::string_view id, std::vector<std::filesystem::path> files);

  // Keyboard
  /// "ctrl-s", "down down enter"; a key that is held repeats.
  TestWindow& press(std::string_view strokes, int repeats = 0);
  TestWindow& type(std::string_view text);
  /// Text that an input method is still composing; `type` commits.
  TestWindow& compose(std::string_view text);
  TestWindow& hold(Modifiers modifiers);

  TestWindow& resize(Size size);
  TestWindow& set_scale(float scale);
  /// `held`: what is pressed when the window gets the keys.
  TestWindow& set_active(bool active, Modifiers held = {});
  /// As the user does: the guard is asked. True if it closed.
  bool close();
  bool is_open() const;

  // What is shown
  bool has(std::string_view id) const;
  TestElement element(std::string_view id) const;
  Bounds bounds(std::string_view id) const { return element(id).bounds; }
  std::string text(std::string_view id) const { return element(id).text; }
  std::string text() const;  ///< everything
  std::vector<TestElement> elements() const;
  /// Elements by what a screen reader is told: `find(Role::Button, "Save")`.
  std::optional<TestElement> find(Role role, std::string_view name) const;
  /// Does what the screen reader asks for.
  TestWindow& request(Role role, std::string_view name, AccessRequest request = {});
  std::string tree() const;   ///< readable, for messages
  std::string title() const;  ///< as the desktop shows it, with a star when edited
  Cursor cursor() const;
  uint64_t frames() const;  ///< drawn so far

  /// The window's pixels. `matches` compares with tests/pictures/NAME.png and leaves what it saw
  /// beside it as NAME.seen.png when they differ; KELVO_ACCEPT_PICTURES=1 writes the picture.
  ImagePtr picture() const;
  void save_picture(const std::string& file) const;
  bool matches(std::string_view name) const;

  WindowHandle handle() const;
  /// Runs `f(Window&)` and settles.
  TestWindow& update(std::function<void(Window&)> f);

  /// Where the last frame that changed something was painted, in device pixels.
  std::vector<Bounds> damage() const;

 private:
  friend class TestApp;
  TestWindow(TestApp::State* app, WindowId id) : app_(app), id_(id) {}
  WindowImpl& impl() const;
  TestWindow& settled();
  Point visible_center(std::string_view id) const;
  void press_key(const KeyStroke& stroke, int repeats = 0);

  TestApp::State* app_;
  WindowId id_;
  PointerButton held_ = PointerButton::None;
};

}  // namespace framework
