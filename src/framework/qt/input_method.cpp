#include "framework/qt/input_method.h"

#include <QGuiApplication>
#include <QInputMethod>

namespace framework::qt {
namespace {

/// Input methods are told this much text around the caret, in UTF-16 units on each side.
constexpr size_t context_length = 1000;

QRect rect_around(const Bounds& b) {
  return QRectF(b.left(), b.top(), b.size.width, b.size.height).toAlignedRect();
}

Qt::InputMethodHints hints_of(InputPurpose purpose) {
  switch (purpose) {
    case InputPurpose::Text:
      return Qt::ImhNone;
    case InputPurpose::Multiline:
      return Qt::ImhMultiLine;
    case InputPurpose::Number:
      return Qt::ImhFormattedNumbersOnly;
    case InputPurpose::Email:
      return Qt::ImhEmailCharactersOnly | Qt::ImhNoAutoUppercase;
    case InputPurpose::Url:
      return Qt::ImhUrlCharactersOnly | Qt::ImhNoAutoUppercase;
    case InputPurpose::Password:
      return Qt::ImhHiddenText | Qt::ImhSensitiveData | Qt::ImhNoPredictiveText |
             Qt::ImhNoAutoUppercase;
  }
  return Qt::ImhNone;
}

/// Where candidates belong: beside the text, or at the field's edge when it has scrolled away.
QRectF place_of(Utf16Range range, TextInputHandler& handler) {
  const Bounds field = handler.element_bounds();
  Bounds at = handler.bounds_for(range).value_or(field);
  auto keep_inside = [](float& start, float length, float from, float to) {
    start = std::clamp(start, from, std::max(from, to - length));
  };
  keep_inside(at.origin.x, at.size.width, field.left(), field.right());
  keep_inside(at.origin.y, at.size.height, field.top(), field.bottom());
  return rect_around(at);
}

/// The text around the selection as input methods count it: without what they compose themselves.
struct Surroundings {
  QString text;
  size_t start = 0;  ///< where it begins in the element's text
  int cursor = 0, anchor = 0;
};

Surroundings surroundings_of(TextInputHandler& handler) {
  auto [range, reversed] = handler.selected_range();
  auto marked = handler.marked_range();
  if (marked) range = {marked->start, marked->start};
  Utf16Range before{range.start > context_length ? range.start - context_length : 0, range.start};
  Utf16Range after{marked ? marked->end : range.start, 0};
  after.end = std::max(after.start, range.end) + context_length;

  auto [head, served_head] = handler.text_for(before);
  auto [tail, served_tail] = handler.text_for(after);
  Surroundings found{QString::fromStdString(head), served_head.start};
  int start = static_cast<int>(found.text.size());
  int end = start + static_cast<int>(range.end - range.start);
  found.text += QString::fromStdString(tail);
  found.cursor = reversed ? start : end;
  found.anchor = reversed ? end : start;
  return found;
}

}  // namespace

void InputMethod::answer(QInputMethodQueryEvent& event) {
  TextInputHandler* handler = client_->text_input();
  for (uint32_t bit = 1; bit; bit <<= 1) {
    auto query = static_cast<Qt::InputMethodQuery>(bit);
    if (!(event.queries() & query)) continue;
    if (query == Qt::ImEnabled)
      event.setValue(query, handler != nullptr);
    else if (handler)
      event.setValue(query, answer(query, *handler));
  }
  event.accept();
}

QVariant InputMethod::answer(Qt::InputMethodQuery query, TextInputHandler& handler) {
  switch (query) {
    case Qt::ImCursorRectangle: {
      auto range = handler.marked_range().value_or(handler.selected_range().range);
      return place_of({range.start, range.start}, handler);
    }
    case Qt::ImAnchorRectangle: {
      size_t end = handler.selected_range().range.end;
      return place_of({end, end}, handler);
    }
    case Qt::ImInputItemClipRectangle:
      return QRectF(rect_around(handler.element_bounds()));
    case Qt::ImHints:
      return static_cast<int>(hints_of(handler.purpose()));
    case Qt::ImSurroundingText:
      // Passwords are nobody's business, however well an input method means it.
      if (handler.purpose() == InputPurpose::Password) return QString();
      return surroundings_of(handler).text;
    case Qt::ImCursorPosition:
      return surroundings_of(handler).cursor;
    case Qt::ImAnchorPosition:
      return surroundings_of(handler).anchor;
    case Qt::ImAbsolutePosition: {
      auto found = surroundings_of(handler);
      return static_cast<int>(found.start) + found.cursor;
    }
    case Qt::ImCurrentSelection:
      if (handler.purpose() == InputPurpose::Password) return QString();
      return QString::fromStdString(handler.text_for(handler.selected_range().range).first);
    default:
      return {};
  }
}

void InputMethod::receive(const QInputMethodEvent& event) {
  TextInputHandler* handler = client_->text_input();
  if (!handler) return;
  if (!event.preeditString().isEmpty()) ended_.clear();
  if (!ended_.isEmpty() && ended_ == event.commitString()) {
    ended_.clear();
    if (foundation::monotonic_now() - ended_at_ < 500ms) return;
  }

  if (!event.commitString().isEmpty() || event.replacementLength() > 0) {
    std::optional<Utf16Range> range;
    if (event.replacementLength() > 0) {
      // Counted from the caret, as if there were no composed text.
      if (handler->marked_range()) handler->replace_and_mark({}, "", {});
      auto caret = static_cast<int64_t>(handler->selected_range().range.start);
      int64_t start = std::max<int64_t>(0, caret + event.replacementStart());
      range = {static_cast<size_t>(start), static_cast<size_t>(start + event.replacementLength())};
    }
    std::string text = event.commitString().toStdString();
    if (range)
      handler->replace(range, text);
    else
      client_->commit_text(text);
    composed_.clear();
    handler = client_->text_input();
    if (!handler) return;
  }

  const QString& composed = event.preeditString();
  if (!composed.isEmpty() || !composed_.isEmpty()) {
    std::optional<Utf16Range> selection;
    for (const auto& attribute : event.attributes())
      if (attribute.type == QInputMethodEvent::Cursor && attribute.start >= 0)
        selection = {static_cast<size_t>(attribute.start), static_cast<size_t>(attribute.start)};
    handler->replace_and_mark({}, composed.toStdString(), selection);
    composed_ = composed;
  }
}

void InputMethod::catch_up() {
  TextInputHandler* handler = client_->text_input();
  // Escape, undo, a new text or another focus took it away.
  if (!composed_.isEmpty() && (!handler || !handler->marked_range()))
    end_composition(&QInputMethod::reset);
  Qt::InputMethodQueries changed;
  if (std::exchange(takes_text_, handler != nullptr) != takes_text_) changed |= Qt::ImQueryAll;
  if (handler) {
    auto selection = handler->selected_range().range;
    if (std::exchange(told_selection_, selection) != selection)
      changed |= Qt::ImCursorPosition | Qt::ImAnchorPosition | Qt::ImSurroundingText |
                 Qt::ImCurrentSelection;
    QRect cursor = answer(Qt::ImCursorRectangle, *handler).toRectF().toRect();
    if (std::exchange(told_cursor_, cursor) != cursor) changed |= Qt::ImCursorRectangle;
  }
  if (changed) QGuiApplication::inputMethod()->update(changed);
}

void InputMethod::commit() {
  if (!composed_.isEmpty()) end_composition(&QInputMethod::commit);
}

void InputMethod::end_composition(void (QInputMethod::*end)()) {
  QString text = composed_;
  (QGuiApplication::inputMethod()->*end)();
  composed_.clear();
  ended_ = text;
  ended_at_ = foundation::monotonic_now();
}

}  // namespace framework::qt
