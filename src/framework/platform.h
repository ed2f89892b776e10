#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/result.h"
#include "foundation/shared_string.h"
#include "foundation/task.h"
#include "framework/accessibility.h"
#include "framework/geometry.h"
#include "framework/input.h"
#include "framework/renderer.h"
#include "framework/window_options.h"

// What the framework needs of the desktop. There are two: Qt's, and one in memory for tests.

namespace framework {

struct PromptOptions;
class TextInputHandler;

struct OpenDialogOptions {
  std::string title;
  bool files = true;
  bool folders = false;
  bool several = false;
  struct Filter {
    std::string name;
    std::vector<std::string> patterns;  ///< "*.pdf"
  };
  std::vector<Filter> filters;
  std::filesystem::path folder;
};
struct SaveDialogOptions {
  std::string title;
  std::filesystem::path folder;
  std::string name;
  std::vector<OpenDialogOptions::Filter> filters;
};

struct ClipboardItem {
  std::string text;
  std::string html;
  std::vector<std::filesystem::path> files;
  /// The text, or the paths one below the other.
  std::string as_text() const;
};

struct DisplayInfo {
  SharedString name;
  Bounds bounds;
  Bounds work_area;
  float scale = 1;
  bool primary = false;
};

/// How a platform window speaks to the framework. Calls come on the UI thread, between updates.
class PlatformWindowClient {
 public:
  virtual ~PlatformWindowClient() = default;
  /// Time to draw, after `request_frame`.
  virtual void frame() = 0;
  virtual void resized(Size size, float scale) = 0;
  virtual void moved() = 0;
  virtual void activated(bool active) = 0;
  virtual void state_changed() = 0;  ///< maximised, minimised
  virtual void appearance_changed() = 0;
  virtual bool should_close() = 0;
  virtual void closed() = 0;

  // Input; true if somebody took it.
  virtual bool press(const PressEvent& event) = 0;  ///< the window counts the clicks
  virtual bool release(const ReleaseEvent& event) = 0;
  virtual bool move(const MoveEvent& event) = 0;
  virtual bool leave() = 0;
  virtual bool wheel(const WheelEvent& event) = 0;
  virtual bool pinch(const PinchEvent& event) = 0;
  virtual bool touch(const TouchEvent& event) = 0;
  /// False: the stroke goes on to the input method and comes back as text.
  virtual bool key_down(const KeyDownEvent& event) = 0;
  virtual bool key_up(const KeyUpEvent& event) = 0;
  virtual bool modifiers(const ModifiersEvent& event) = 0;
  virtual bool files_dragged(const DraggedFiles& files, Point position) = 0;
  virtual void files_left() = 0;
  virtual bool files_dropped(const DraggedFiles& files, Point position) = 0;

  /// None while no element that takes text has the focus.
  virtual TextInputHandler* text_input() = 0;
  virtual void commit_text(std::string_view text) = 0;

  virtual AccessTree access_tree() = 0;
  virtual void access_request(uint64_t node, const AccessRequest& request) = 0;
  /// Somebody began to listen, or nobody does any longer: elements describe themselves from the
  /// next frame on.
  virtual void accessibility_changed() = 0;
};

class PlatformWindow {
 public:
  virtual ~PlatformWindow() = default;
  virtual Size size() const = 0;
  virtual Bounds bounds() const = 0;  ///< while maximised, the normal bounds
  virtual float scale() const = 0;
  virtual bool is_active() const = 0;
  virtual bool is_maximized() const = 0;
  virtual void show() = 0;
  virtual void set_title(const std::string& title) = 0;
  virtual void set_edited(bool edited) = 0;
  virtual void activate() = 0;
  virtual void minimize() = 0;
  virtual void toggle_maximized() = 0;
  virtual void start_move() = 0;
  virtual void start_resize(ResizeEdge edge) = 0;
  virtual void set_cursor(Cursor cursor) = 0;
  /// One call of `frame()` soon, at the display's pace.
  virtual void request_frame() = 0;
  /// The pixels to draw into; they keep what the last frame left. `present` shows the damage.
  virtual RenderTarget target() = 0;
  virtual void present(std::span<const Bounds> damage) = 0;
  /// The input method asks again for caret, selection and text.
  virtual void text_input_changed() = 0;
  virtual void access_tree_changed() = 0;
  virtual bool is_accessibility_active() const = 0;

  virtual Task<std::optional<size_t>> prompt(PromptOptions options) = 0;
  virtual Task<std::optional<std::vector<std::filesystem::path>>> open_dialog(
      OpenDialogOptions options) = 0;
  virtual Task<std::optional<std::filesystem::path>> save_dialog(SaveDialogOptions options) = 0;
};

class Platform {
 public:
  virtual ~Platform() = default;

  /// Runs the event loop until `stop`. `launch` is called when the desktop is ready.
  virtual void run(std::function<void()> launch) = 0;
  virtual void stop() = 0;
  virtual const std::shared_ptr<foundation::Executor>& executor() const = 0;

  virtual std::unique_ptr<PlatformWindow> open_window(const WindowOptions& options,
                                                      PlatformWindowClient& client) = 0;
  virtual std::vector<DisplayInfo> displays() const = 0;

  virtual Appearance appearance() const = 0;
  virtual bool reduced_motion() const = 0;
  virtual bool hides_scrollbars() const = 0;
  /// How soon a press must follow to count as one more click.
  virtual Duration double_click_time() const { return 400ms; }
  /// `f()` when one of the three changes.
  virtual void on_settings_changed(std::function<void()> f) = 0;

  /// May wait for the program that owns the clipboard, and the windows with it.
  virtual std::optional<ClipboardItem> read_clipboard() = 0;
  /// The same for everybody who can wait. A task that has finished already means that
  /// `read_clipboard` has it at hand.
  virtual Task<std::optional<ClipboardItem>> fetch_clipboard() {
    return Task<std::optional<ClipboardItem>>::ready(read_clipboard());
  }
  virtual void write_clipboard(ClipboardItem item) = 0;
  /// The text that was selected last, in any program: the middle button pastes it. Desktops without
  /// that have none.
  virtual Task<std::string> fetch_selection() { return Task<std::string>::ready(std::string()); }
  virtual void write_selection(std::string) {}
  /// Only http, https, mailto and file addresses.
  virtual void open_address(const std::string& address) = 0;
  virtual void reveal_file(const std::filesystem::path& path) = 0;
  /// `f(address)` when the desktop has no program that opens an address, or a folder with its path.
  virtual void on_nothing_opens(std::function<void(const std::string&)>) {}
  virtual void add_recent_document(const std::filesystem::path& path) = 0;
  /// A notification of the desktop; `on_press` runs when the user presses it.
  virtual void notify(const std::string& tag, const std::string& title, const std::string& body,
                      std::function<void()> on_press) = 0;
  virtual void dismiss_notification(const std::string& tag) = 0;

  /// The right to come to the front that another program handed over, as the environment of a
  /// start names it (XDG_ACTIVATION_TOKEN, else DESKTOP_STARTUP_ID). The next `activate` uses it.
  virtual void set_activation_token(const std::string&) {}
};

struct AppOptions;
/// The desktop that the program was started on; the error says why there is none. One at a time.
Result<std::unique_ptr<Platform>, std::string> make_desktop_platform(const AppOptions& options);

}  // namespace framework
