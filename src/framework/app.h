#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/channel.h"
#include "foundation/lanes.h"
#include "foundation/shared_string.h"
#include "foundation/task.h"
#include "framework/action.h"
#include "framework/entity.h"
#include "framework/geometry.h"
#include "framework/keymap.h"
#include "framework/platform.h"
#include "framework/window_options.h"

// The application: one per process, reached by `app()` on the UI thread.
//
//   int main(int argc, char** argv) {
//     return framework::run({.application_id = "app.kelvo.pdf"}, [] {
//       app().open_window({.title = "Hello"}, [](Window&) { return make_entity<Hello>(); });
//     });
//   }

namespace framework {

class TextSystem;
class WindowHandle;
class View;

class App {
 public:
  virtual ~App() = default;

  /// Asks the program to end: quit hooks run once, then `run` returns. Windows closing never
  /// ends it by itself.
  virtual void quit() = 0;
  /// Hooks run in the order in which they were registered and must end at once.
  virtual Subscription on_quit(std::function<void()> hook) = 0;

  // Effects. They run in one queue, first in first out, when the outermost update has ended, and
  // before the next event; drawing comes after them.
  virtual void defer(std::function<void()> f) = 0;
  virtual void refresh_windows() = 0;

  // Windows
  /// Opens a window. `build(Window&)` makes its root view before the first frame. The handle is
  /// empty if the system refuses.
  virtual WindowHandle open_window(WindowOptions options,
                                   std::function<Entity<View>(Window&)> build) = 0;
  virtual std::vector<WindowHandle> windows() const = 0;  ///< in order of opening
  virtual WindowHandle active_window() const = 0;
  /// `f()` after a window has closed; `windows()` no longer lists it.
  virtual Subscription on_window_closed(std::function<void()> f) = 0;

  // Actions and keys
  virtual Keymap& keymap() = 0;  ///< a change refreshes all windows
  /// A handler behind all elements of all windows; it consumes the action unless it propagates.
  virtual Subscription on_action(TypeId type, std::function<void(const AnyAction&)> f) = 0;
  template <class A, class F>
  Subscription on_action(F f) {
    return on_action(type_id<A>(), [f = std::move(f)](const AnyAction& action) mutable {
      detail::call_with(f, action.as<A>());
    });
  }
  /// Sends an action to the active window's focus, or to the handlers above without one.
  virtual void dispatch(const AnyAction& action) = 0;
  /// Lets the action that is being handled go on to the next handler.
  virtual void propagate() = 0;
  /// `f(const KeyStroke&, Window&)` for each key stroke in any window, after its dispatch.
  virtual Subscription on_key_stroke(std::function<void(const KeyStroke&, Window&)> f) = 0;

  // Work
  virtual const std::shared_ptr<foundation::Executor>& executor() const = 0;  ///< the UI thread
  /// Starts a coroutine on the UI thread at its next turn. Each step of it is an update.
  template <class T>
  Task<T> spawn(Task<T> task) {
    return foundation::spawn(executor(), std::move(task));
  }
  /// For a moment's work that may have to wait for a disk; longer work see `lanes`.
  ///   auto picture = co_await app().background([path] {...});
  template <class F>
  auto background(F f) {
    return lanes.run(Lane::Blocking, std::move(f));
  }
  virtual Instant now() const = 0;  ///< one monotonic clock for tasks and animation

  // The desktop
  virtual Platform& platform() = 0;
  virtual TextSystem& text_system() = 0;
  virtual Appearance appearance() const = 0;
  /// Overrides the desktop's light or dark mode for this program's windows; none follows it again.
  virtual void set_appearance(std::optional<Appearance> appearance) = 0;
  /// The user's preference, else the desktop's setting.
  virtual bool reduced_motion() const = 0;
  virtual void set_reduced_motion(std::optional<bool> reduced) = 0;

  /// Values by type, see global.h.
  virtual std::shared_ptr<void>& global_slot(TypeId type) = 0;
  virtual void notify_global(TypeId type) = 0;
  virtual Subscription observe_global(TypeId type, std::function<void()> f) = 0;
};

/// Fatal on other threads, and before or after the application's life.
App& app();
bool has_app();

struct AppOptions {
  std::string application_id = "app.kelvo.pdf";  ///< name of the desktop file
  std::string name = "Kelvo PDF";
  int argc = 0;
  char** argv = nullptr;
};

/// Runs the program: `launch` is called once, as one update, when the platform is ready. It may
/// block and may quit without a window. Returns the exit code after quitting; a platform that
/// cannot start is an error text. Jobs in `lanes` are stopped; those that can't look may go on.
Result<int, std::string> run(AppOptions options, std::function<void()> launch);

}  // namespace framework

using framework::app;
