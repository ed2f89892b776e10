#pragma once

#include <QBasicTimer>
#include <QMouseEvent>
#include <QNativeGestureEvent>
#include <QTouchEvent>
#include <QWheelEvent>

#include "framework/input.h"

class QWindow;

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
  void touch(const QTouchEvent& event, QWindow& window);
  /// The finger has rested long enough to be a hold.
  bool timer(int id);
  /// The window manager took the pointer over: no release will arrive.
  void taken_over();

 private:
  enum class Finger { None, Resting, Panning, Holding, Pinching };

  void move_finger(Point position, GesturePhase phase);

  PlatformWindowClient*& client_;
  PointerButton held_ = PointerButton::None;
  Qt::MouseButtons pressed_;
  bool inside_ = false;

  Finger finger_ = Finger::None;
  Point finger_start_, finger_at_;
  bool pan_scrolls_ = false;  ///< nobody claimed the pan, so it acts as a wheel
  float spread_ = 0;          ///< distance of two fingers
  QBasicTimer hold_timer_;
};

}  // namespace framework::qt
