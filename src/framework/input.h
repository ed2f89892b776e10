#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "foundation/shared_string.h"
#include "framework/geometry.h"
#include "framework/keymap.h"

// What the user does, as elements hear it. Positions are in the window.

namespace framework {

enum class PointerButton : uint8_t { None, Left, Right, Middle, Back, Forward };
/// Capture goes from the root inwards, bubble from the innermost element outwards.
enum class Phase : uint8_t { Capture, Bubble };
enum class GesturePhase : uint8_t { Began, Moved, Ended, Cancelled };

struct PressEvent {
  Point position;
  PointerButton button = PointerButton::Left;
  Modifiers modifiers;
  int click_count = 1;  ///< goes on counting: 3 selects a line
  bool is_touch = false;
};

struct ReleaseEvent {
  Point position;
  PointerButton button = PointerButton::Left;
  Modifiers modifiers;
  int click_count = 1;
  bool is_touch = false;
};

/// Goes on outside the window while a button is held.
struct MoveEvent {
  Point position;
  PointerButton held = PointerButton::None;
  Modifiers modifiers;
};

/// The pointer left the window, and no button is held.
struct LeaveEvent {
  Point position;
};

struct WheelEvent {
  Point position;
  Point delta;            ///< positive y moves the content down
  bool in_lines = false;  ///< delta counts lines, not pixels
  GesturePhase phase = GesturePhase::Moved;
  Modifiers modifiers;
  Point pixels(float line_height) const { return in_lines ? delta * line_height : delta; }
};

struct PinchEvent {
  Point position;
  float delta = 0;  ///< relative: 0.1 is ten per cent larger
  GesturePhase phase = GesturePhase::Moved;
};

/// A finger that pans, or that rested first (a hold). The listener that takes it with
/// `window.claim_gesture()` gets the rest of it.
struct TouchEvent {
  Point start;
  Point position;
  GesturePhase phase = GesturePhase::Began;
  bool is_hold = false;
};

struct KeyDownEvent {
  KeyStroke stroke;
  bool is_repeat = false;
};
struct KeyUpEvent {
  KeyStroke stroke;
};
struct ModifiersEvent {
  Modifiers modifiers;
  bool from_elsewhere = false;  ///< they were pressed or let go while another window had the keys
};

/// A press and release on one element, or its keyboard or accessibility counterpart.
struct ClickEvent {
  enum class Source { Pointer, Keyboard, Accessibility };
  Source source = Source::Pointer;
  Point position;  ///< the element's centre when it was not the pointer
  PointerButton button = PointerButton::Left;
  Modifiers modifiers;
  int click_count = 1;
  Bounds bounds;  ///< of the element
};

/// Files and folders dragged in from outside, in the platform's order. Drag listeners take them
/// as the payload `DraggedFiles`.
struct DraggedFiles {
  std::vector<std::filesystem::path> paths;
};

enum class Cursor : uint8_t {
  Arrow,
  Text,
  PointingHand,
  OpenHand,
  ClosedHand,
  Crosshair,
  NotAllowed,
  ResizeLeftRight,
  ResizeUpDown,
  ResizeUpLeftDownRight,
  ResizeUpRightDownLeft,
  Hidden,
};

}  // namespace framework
