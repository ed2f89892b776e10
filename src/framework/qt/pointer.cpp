#include "framework/qt/pointer.h"

#include <QGuiApplication>
#include <QStyleHints>
#include <QWindow>

#include "framework/platform.h"
#include "framework/qt/keyboard.h"

namespace framework::qt {
namespace {

constexpr float finger_slack = 10;  ///< a finger that moved less still taps
constexpr auto hold_time = 500ms;

PointerButton button_of(Qt::MouseButton button) {
  switch (button) {
    case Qt::LeftButton:
      return PointerButton::Left;
    case Qt::RightButton:
      return PointerButton::Right;
    case Qt::MiddleButton:
      return PointerButton::Middle;
    case Qt::BackButton:
      return PointerButton::Back;
    case Qt::ForwardButton:
      return PointerButton::Forward;
    default:
      return PointerButton::None;
  }
}

PointerButton first_of(Qt::MouseButtons buttons) {
  for (auto button :
       {Qt::LeftButton, Qt::RightButton, Qt::MiddleButton, Qt::BackButton, Qt::ForwardButton})
    if (buttons & button) return button_of(button);
  return PointerButton::None;
}

GesturePhase phase_of(Qt::ScrollPhase phase) {
  switch (phase) {
    case Qt::ScrollBegin:
      return GesturePhase::Began;
    case Qt::ScrollEnd:
      return GesturePhase::Ended;
    default:
      return GesturePhase::Moved;
  }
}

}  // namespace

Point point_of(QPointF point) {
  return {static_cast<float>(point.x()), static_cast<float>(point.y())};
}

void Pointer::mouse(const QMouseEvent& event, Size window) {
  Point position = point_of(event.position());
  Modifiers modifiers = modifiers_of(event.modifiers());
  PointerButton button = button_of(event.button());

  switch (event.type()) {
    case QEvent::MouseButtonPress: {
      if (button == PointerButton::None) return;
      pressed_ = event.buttons();
      if (held_ == PointerButton::None) held_ = button;
      client_->press({position, button, modifiers});
      return;
    }
    case QEvent::MouseButtonRelease: {
      if (button == PointerButton::None || !(pressed_ & event.button())) return;
      pressed_ = event.buttons();
      if (held_ == button) held_ = first_of(pressed_);
      client_->release({position, button, modifiers});
      if (held_ == PointerButton::None && !Bounds{{}, window}.contains(position)) {
        inside_ = true;
        left();
      }
      return;
    }
    case QEvent::MouseMove:
      if (!event.buttons() && pressed_) taken_over();
      inside_ = true;
      client_->move({position, held_, modifiers});
      return;
    default:
      return;
  }
}

void Pointer::entered(Point position, Modifiers modifiers) {
  inside_ = true;
  client_->move({position, held_, modifiers});
}

void Pointer::left() {
  if (held_ != PointerButton::None || !std::exchange(inside_, false)) return;
  client_->leave();
}

void Pointer::taken_over() {
  pressed_ = {};
  held_ = PointerButton::None;
}

void Pointer::wheel(const QWheelEvent& event) {
  WheelEvent wheel{.position = point_of(event.position()),
                   .phase = phase_of(event.phase()),
                   .modifiers = modifiers_of(event.modifiers())};
  // Only gestures with phases come from a touchpad whose pixels can be trusted.
  if (!event.pixelDelta().isNull() && event.phase() != Qt::NoScrollPhase) {
    wheel.delta = point_of(event.pixelDelta());
  } else {
    constexpr float notch = 120;
    auto lines = static_cast<float>(QGuiApplication::styleHints()->wheelScrollLines());
    wheel.delta = point_of(event.angleDelta()) * (lines / notch);
    wheel.in_lines = true;
    // Qt turns the wheel sideways while Alt is held; here Alt is a modifier like the others.
    if (wheel.modifiers.alt && wheel.delta.y == 0) std::swap(wheel.delta.x, wheel.delta.y);
  }
  if (wheel.delta == Point() && wheel.phase == GesturePhase::Moved) return;
  client_->wheel(wheel);
}

void Pointer::pinch(const QNativeGestureEvent& event) {
  PinchEvent pinch{.position = point_of(event.position())};
  switch (event.gestureType()) {
    case Qt::BeginNativeGesture:
      pinch.phase = GesturePhase::Began;
      break;
    case Qt::EndNativeGesture:
      pinch.phase = GesturePhase::Ended;
      break;
    case Qt::ZoomNativeGesture:
      pinch.delta = static_cast<float>(event.value());
      break;
    default:
      return;
  }
  client_->pinch(pinch);
}

// A finger that goes away quickly taps, one that moves pans, one that rests holds. A pan that
// nobody claims scrolls what lies beneath; two fingers pinch.
void Pointer::touch(const QTouchEvent& event, QWindow& window) {
  const auto& points = event.points();
  auto place = [&](const QEventPoint& finger) {
    return point_of(window.mapFromGlobal(finger.globalPosition()));
  };
  if (event.type() == QEvent::TouchCancel || points.isEmpty()) {
    hold_timer_.stop();
    if (std::exchange(finger_, Finger::None) > Finger::Resting)
      move_finger(finger_at_, GesturePhase::Cancelled);
    return;
  }

  Point position = place(points[0]);
  if (points.size() >= 2) {
    Point other = place(points[1]);
    float spread = std::max((other - position).length(), 1.f);
    Point middle = (position + other) * 0.5f;
    hold_timer_.stop();
    if (finger_ != Finger::Pinching) {
      Finger before = std::exchange(finger_, Finger::Pinching);
      if (before == Finger::Panning || before == Finger::Holding) {
        finger_ = before;
        move_finger(finger_at_, GesturePhase::Cancelled);
        finger_ = Finger::Pinching;
      }
      client_->pinch({middle, 0, GesturePhase::Began});
    } else {
      client_->pinch({middle, spread / spread_ - 1, GesturePhase::Moved});
    }
    spread_ = spread;
    finger_at_ = middle;
    return;
  }

  bool is_up = event.type() == QEvent::TouchEnd;
  switch (finger_) {
    case Finger::Pinching:
      if (!is_up) return;  // the finger that stayed does nothing more
      finger_ = Finger::None;
      client_->pinch({finger_at_, 0, GesturePhase::Ended});
      return;
    case Finger::None:
      if (event.type() != QEvent::TouchBegin) return;
      finger_ = Finger::Resting;
      finger_start_ = finger_at_ = position;
      hold_timer_.start(static_cast<int>(hold_time / 1ms), &window);
      return;
    case Finger::Resting:
      if (is_up) {
        hold_timer_.stop();
        finger_ = Finger::None;
        Modifiers modifiers = modifiers_of(event.modifiers());
        client_->press({position, PointerButton::Left, modifiers, 1, /*is_touch=*/true});
        client_->release({position, PointerButton::Left, modifiers, 1, /*is_touch=*/true});
      } else if ((position - finger_start_).length() > finger_slack) {
        hold_timer_.stop();
        finger_ = Finger::Panning;
        move_finger(finger_start_, GesturePhase::Began);
        move_finger(position, GesturePhase::Moved);
      }
      return;
    default:
      move_finger(position, is_up ? GesturePhase::Ended : GesturePhase::Moved);
      if (is_up) finger_ = Finger::None;
  }
}

bool Pointer::timer(int id) {
  if (id != hold_timer_.timerId()) return false;
  hold_timer_.stop();
  if (finger_ == Finger::Resting) {
    finger_ = Finger::Holding;
    move_finger(finger_start_, GesturePhase::Began);
  }
  return true;
}

void Pointer::move_finger(Point position, GesturePhase phase) {
  Point moved = position - finger_at_;
  finger_at_ = position;
  TouchEvent touch{finger_start_, position, phase, finger_ == Finger::Holding};
  if (phase == GesturePhase::Began) {
    bool taken = client_->touch(touch);
    pan_scrolls_ = !taken && finger_ == Finger::Panning;
    if (!taken && finger_ == Finger::Holding) {
      // What a long press means where nobody drags: the context menu.
      client_->press({position, PointerButton::Right, {}, 1, /*is_touch=*/true});
      client_->release({position, PointerButton::Right, {}, 1, /*is_touch=*/true});
    }
  } else if (!pan_scrolls_) {
    client_->touch(touch);
  }
  if (pan_scrolls_) client_->wheel({.position = finger_start_, .delta = moved, .phase = phase});
}

}  // namespace framework::qt
