#pragma once

#include <QBasicTimer>
#include <QMouseEvent>
#include <QNativeGestureEvent>
#include <QTouchEvent>
#include <QWheelEvent>

#include "framework/input.h"

namespace framework {
class PlatformWindowClient;
}

namespace framework::qt {

Point point_of(QPointF point);

/// Turns Qt's mouse, wheel, touchpad and touch screen events of one window into the framework's.
class Pointer {
 public:
  explicit Pointer(PlatformWindowClient*& client) : client_(client) {}

  void mouse(const QMouseEvent& event, Size window);
  void entered(Point position, Modifiers modifiers);
  void left();
  void wheel(const QWheelEvent& event);
  void pinch(const QNativeGestureEvent& event);
  void touch(const QTouchEvent& event, QObject& timer_owner);
  /// The finger has rested long enough to be a hold.
  bool timer(int id);
  /// The window manager took the pointer over: the release will not arrive.
  void taken_over();

  PointerButton held() const { return held_; }
  Point position() const { return position_; }

 private:
  enum class Finger { None, Resting, Panning, Holding, Pinching };

  int count_click(Point position, PointerButton button, uint64_t milliseconds, float slack);
  void move_finger(Point position, GesturePhase phase);

  PlatformWindowClient*& client_;
  PointerButton held_ = PointerButton::None;
  Qt::MouseButtons pressed_;
  Point position_;
  bool inside_ = false;

  // The click that may go on counting
  PointerButton last_button_ = PointerButton::None;
  Point last_press_;
  uint64_t last_time_ = 0;
  int clicks_ = 0;

  Finger finger_ = Finger::None;
  Point finger_start_, finger_at_;
  uint64_t finger_time_ = 0;
  bool pan_scrolls_ = false;  ///< nobody claimed the pan, so it acts as a wheel
  float spread_ = 0;          ///< distance of two fingers
  QBasicTimer hold_timer_;
};

}  // namespace framework::qt
