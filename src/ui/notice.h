#pragma once

#include <functional>
#include <optional>

#include "foundation/shared_string.h"
#include "framework/window.h"

namespace ui {

/// A short message that needs no answer. It stands at the lower edge of the windows, above dialogs,
/// and leaves by itself; the time stops while somebody points at it.
///   Notice::show({.text = tr("export.done"), .tone = Notice::Tone::Done, .window = window()});
struct Notice {
  enum class Kind : uint8_t { Ordinary, Lasting };  ///< gone after a while, or only when replaced
  enum class Tone : uint8_t { Failure, Done, Hint, Warning };
  /// Of the window's edge. Each place has a pile of its own.
  enum class Place : uint8_t {
    Bottom,
    BottomLeft,
    BottomRight,
    Left,
    Right,
    Top,
    TopLeft,
    TopRight,
  };
  struct Action {
    SharedString label;
    std::function<void()> run;
  };

  SharedString text = {};
  /// In place of `text`, for a lasting one: asked each time, so that it follows the language.
  std::function<SharedString()> text_now = {};
  std::optional<Action> action = {};
  Kind kind = Kind::Ordinary;
  Tone tone = Tone::Hint;
  /// The only one that shows it; else all do. A window has one notice of its own, and the program
  /// one for all: the next replaces it.
  framework::WindowHandle window = {};
  SharedString title = {};
  std::function<void()> on_click = {};  ///< anywhere on it; it is gone then
  Place place = Place::Bottom;
  bool on_desktop = false;  ///< also as a notification of the desktop; what ends one ends both

  /// Below what scrolls at a window's lower edge: its end can then be moved out from under a
  /// notice.
  static constexpr float kRoom = 88;

  static void show(Notice notice);
  /// The newest one that is shown, or null.
  static const Notice* current();
  /// Takes the newest one away.
  static void dismiss();
};

}  // namespace ui
