/*
 * Answers the calls of a window's client without doing anything: input events return false,
 * notices are ignored and the access tree is empty.
 */
#pragma once

#include "framework/platform.h"

namespace framework::qt {

/// Stands in for the framework once it has let go of a window.
class NoClient : public PlatformWindowClient {
 public:
  void frame() override {}
  void resized(Size, float) override {}
  void moved() override {}
  void activated(bool) override {}
  void state_changed() override {}
  void appearance_changed() override {}
  // The one answer that is true: nobody is left who could object, so the window may close.
  bool should_close() override { return true; }
  void closed() override {}
  bool press(const PressEvent&) override { return false; }
  bool release(const ReleaseEvent&) override { return false; }
  bool move(const MoveEvent&) override { return false; }
  bool leave() override { return false; }
  bool wheel(const WheelEvent&) override { return false; }
  bool pinch(const PinchEvent&) override { return false; }
  bool touch(const TouchEvent&) override { return false; }
  bool key_down(const KeyDownEvent&) override { return false; }
  bool key_up(const KeyUpEvent&) override { return false; }
  bool modifiers(const ModifiersEvent&) override { return false; }
  bool files_dragged(const DraggedFiles&, Point) override { return false; }
  void files_left() override {}
  bool files_dropped(const DraggedFiles&, Point) override { return false; }
  // Null stands for "no element takes text", so code that asks for the handler has to check it
  // before use.
  TextInputHandler* text_input() override { return nullptr; }
  void commit_text(std::string_view) override {}
  AccessTree access_tree() override { return {}; }
  void access_request(uint64_t, const AccessRequest&) override {}
  void accessibility_changed() override {}
};

}  // namespace framework::qt
