#pragma once

#include <functional>
#include <optional>

#include "framework/input.h"
#include "framework/window.h"

// What a finger has selected: two handles move its ends, and a small menu offers what can be done.
// Text fields and selectable text say what is selected; ui_component/touch_overlay.h draws it.

namespace ui_base::touch_selection {

enum class Handle : uint8_t { Start, End };
enum class Command : uint8_t { Cut, Copy, Paste, SelectAll };

/// The carets at both ends, in the window. One that has scrolled away is missing.
struct Ends {
  std::optional<framework::Bounds> start, end;
  std::vector<Command> commands;  ///< that make sense now
};

struct Target {
  std::function<std::optional<Ends>(framework::Window&)> ends;  ///< none: it is over
  /// Moves an end to where the middle of its caret should be; the answer is the end that is moved
  /// now, since one may pass the other.
  std::function<Handle(Handle, framework::Point, framework::Window&)> move;
  std::function<void(framework::Window&)> let_go;
  std::function<void(Command, framework::Window&)> run;
};

void show(Target target, framework::Window& window);
void hide(framework::Window& window);
/// Null when no finger has selected anything.
const Target* current(framework::Window& window);

/// While a finger scrolls, the menu is out of the way.
void set_scrolling(bool is_scrolling, framework::Window& window);
bool is_scrolling(framework::Window& window);

}  // namespace ui_base::touch_selection
