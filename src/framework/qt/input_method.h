#pragma once

#include <QInputMethod>
#include <QInputMethodEvent>
#include <QInputMethodQueryEvent>
#include <QRect>

#include "framework/platform.h"
#include "framework/text_input.h"

namespace framework::qt {

/// Stands between Qt's input methods (dead keys, compose, IBus) and the element that takes text.
class InputMethod {
 public:
  explicit InputMethod(PlatformWindowClient*& client) : client_(client) {}

  void answer(QInputMethodQueryEvent& query);
  void receive(const QInputMethodEvent& event);

  /// After each event and frame: tells the input method what has changed since.
  void catch_up();
  /// Before a press, which may go elsewhere: what is being composed becomes text.
  void commit();

 private:
  /// `end` tells the input method to commit or to forget what is being composed.
  void end_composition(void (QInputMethod::*end)());
  QVariant answer(Qt::InputMethodQuery query, TextInputHandler& handler);

  PlatformWindowClient*& client_;
  bool takes_text_ = false;
  QString composed_;  ///< what is being composed
  /// Ended by us. Some engines then commit it on their own, perhaps into another element.
  QString ended_;
  Instant ended_at_;
  Utf16Range told_selection_;
  QRect told_cursor_;
};

}  // namespace framework::qt
