/*
 * Gives a one-line text input that stores UTF-8 and counts caret and selection in bytes, while the
 * input side talks in UTF-16 ranges. Painting ties the two together: it keeps the shaped line and
 * bounds for later hit tests and hands the window a fresh handler. Editing keys come in through
 * the key listener and other text through the handler; both end in the same replace step. Offsets
 * must stay on character boundaries, and each change needs a notify to be shown.
 */
#pragma once

#include <algorithm>
#include <string>

#include "framework/framework.h"
#include "framework/text_input.h"

// The smallest element that takes text. It shows what the framework asks of one; the program's real
// fields are far better.

namespace demo {

using namespace framework;

/// Bytes of UTF-8 for a number of UTF-16 units, and back.
inline size_t to_bytes(std::string_view text, size_t units) {
  size_t i = 0;
  while (i < text.size() && units > 0) {
    auto lead = static_cast<unsigned char>(text[i]);
    size_t length = lead < 0x80 ? 1 : lead < 0xe0 ? 2 : lead < 0xf0 ? 3 : 4;
    // A four-byte character counts as two units. A count that ends between them takes the whole
    // character, and the min keeps `units` from wrapping: in "a😀b", 2 units give 5 bytes, just as
    // 3 do.
    units -= std::min<size_t>(units, length == 4 ? 2 : 1);
    i += length;
  }
  // A character cut short at the end of the text would carry `i` past it.
  return std::min(i, text.size());
}
inline size_t to_units(std::string_view text) {
  size_t units = 0;
  // Continuation bytes add nothing, so a character counts once, at its first byte: "é" gives 1,
  // "😀" gives 2.
  for (unsigned char c : text) units += (c & 0xc0) == 0x80 ? 0 : c >= 0xf0 ? 2 : 1;
  return units;
}

class Field final : public View {
 public:
  Element render(Window& window) override {
    // Carries the shaped line from the first canvas callback, which fills it, to the second, which
    // reads it; shaping has to come before painting.
    auto shared = std::make_shared<std::optional<ShapedLine>>();
    auto text = canvas(
        [this, shared](const Bounds&, Window& w) {
          const TextStyle& style = w.text_style();
          TextRun run = style.run(text_.size());
          *shared = app().text_system().shape_line(text_, style.size, std::span(&run, 1));
        },
        [this, shared](const Bounds& bounds, Window& w) { paint(**shared, bounds, w); });
    return row()
        .id(entity_id())
        .track_focus(focus_)
        .role(Role::TextField)
        .label("Name")
        .value_text(text_)
        .describe([this](AccessNode& node) {
          node.selection = {anchor_, head_};
          node.actions = {AccessAction::SetValue};
        })
        .on_access_request(listener([this](const AccessRequest& request) {
          if (auto* text = std::get_if<std::string>(&request.value)) set_text(*text);
        }))
        .height(30)
        .padding_x(8)
        .background(white())
        .border(1)
        .radius(6)
        .border_color(focus_.is_focused(window) ? rgb(0x3574f0) : black(0.2))
        .cursor(Cursor::Text)
        .on_press(listener([this](const PressEvent& event) { press(event); }))
        .on_move(listener([this](const MoveEvent& event) {
          // Dragging moves only the head; the anchor stays where the press put it.
          if (event.held == PointerButton::Left) move(index_at(event.position), /*select=*/true);
        }))
        .on_key_down(listener([this](const KeyDownEvent& event, Window& w) { key(event, w); }))
        .child(text.fill());
  }

 private:
  struct Handler;

  void paint(const ShapedLine& line, const Bounds& bounds, Window& window) {
    // Kept for index_at() and the handler, which need the geometry last shown when they are called
    // between paints.
    line_ = line;
    bounds_ = bounds;
    float height = 18, top = bounds.top() + (bounds.size.height - height) / 2;
    auto x = [&](size_t index) { return bounds.left() + line.x_for_index(index); };
    auto [start, end] = selection();
    if (start != end)
      window.paint(Quad{.bounds = Bounds::from_edges(x(start), top, x(end), top + height),
                        .fill = rgb(0xb5d0ff)});
    window.paint_line(line, {bounds.left(), top}, height);
    if (marked_)
      window.paint(Quad{.bounds = {{x(marked_->first), top + height - 1},
                                   {x(marked_->second) - x(marked_->first), 1}},
                        .fill = black()});
    if (focus_.is_focused(window) && window.is_active())
      window.paint(Quad{.bounds = {{x(head_), top}, {1, height}}, .fill = black()});
    window.handle_text_input(focus_, make_handler());
  }

  std::pair<size_t, size_t> selection() const { return std::minmax({anchor_, head_}); }
  size_t index_at(Point point) const { return line_.closest_index(point.x - bounds_.left()); }
  void press(const PressEvent& event) {
    if (event.click_count >= 2)
      anchor_ = 0, head_ = text_.size();
    else
      anchor_ = head_ = index_at(event.position);
    notify();
  }
  // Without `select` the anchor follows the head, which collapses the selection to a caret.
  void move(size_t to, bool select) {
    head_ = to;
    if (!select) anchor_ = to;
    notify();
  }
  void set_text(std::string text) {
    text_ = std::move(text);
    anchor_ = head_ = text_.size();
    marked_.reset();
    notify();
  }
  std::shared_ptr<TextInputHandler> make_handler();
  // Goes by characters: it steps on while it stands on a continuation byte. From offset 3 in "aé",
  // -1 reaches 2, inside the "é", and then 1. Adding a size_t made from -1 wraps round and so
  // subtracts 1. At the ends the offset comes back unchanged.
  size_t step(size_t from, int direction) const {
    do {
      if (direction < 0 ? from == 0 : from >= text_.size()) break;
      from += static_cast<size_t>(direction);
    } while (from < text_.size() && (text_[from] & 0xc0) == 0x80);
    return from;
  }
  void key(const KeyDownEvent& event, Window& window) {
    const auto& [modifiers, key, typed] = event.stroke;
    if (key == "left" || key == "right") {
      move(step(head_, key == "left" ? -1 : 1), modifiers.shift);
    } else if (key == "home" || key == "end") {
      move(key == "home" ? 0 : text_.size(), modifiers.shift);
    } else if (key == "backspace" || key == "delete") {
      // With nothing selected, the neighbouring character is selected first, so one replace()
      // serves both cases. At the edge of the text the range stays empty.
      if (anchor_ == head_) anchor_ = step(head_, key == "backspace" ? -1 : 1);
      replace(selection(), "");
    } else if (modifiers.control && key == "a") {
      anchor_ = 0, head_ = text_.size();
      notify();
    } else if (modifiers.control && key == "c") {
      auto [start, end] = selection();
      app().platform().write_clipboard({.text = text_.substr(start, end - start)});
    } else if (modifiers.control && key == "v") {
      if (auto item = app().platform().read_clipboard()) replace(selection(), item->as_text());
    } else {
      // Other keys leave before stop_propagation(), so they can still be handled elsewhere,
      // ordinary typing included.
      return;
    }
    window.stop_propagation();
  }
  void replace(std::pair<size_t, size_t> range, std::string_view with) {
    // The range must be ordered and start within the text: std::string::replace throws if it
    // starts past the end.
    text_.replace(range.first, range.second - range.first, with);
    anchor_ = head_ = range.first + with.size();
    marked_.reset();
    notify();
  }

  std::string text_;
  size_t anchor_ = 0, head_ = 0;
  // Bytes that an input method is still composing, underlined by paint(). Both replace() and
  // set_text() end the composition.
  std::optional<std::pair<size_t, size_t>> marked_;
  FocusHandle focus_ = FocusHandle::create().tab_stop(true);
  ShapedLine line_;
  Bounds bounds_;
};

/// What the keyboard and input methods ask of the field; after its release they get empty answers.
struct Field::Handler final : TextInputHandler {
  explicit Handler(WeakEntity<Field> field) : field(std::move(field)) {}
  WeakEntity<Field> field;

  template <class F>
  auto ask(F f) const {
    // The upgraded entity is held during the call. Once the field is gone, the answer is a default
    // value of the type that `f` returns, such as 0 or an empty optional.
    Entity<Field> it = field.upgrade();
    return it ? f(it.read()) : std::invoke_result_t<F, const Field&>();
  }
  static Utf16Range to_utf16(const Field& it, size_t start, size_t end) {
    std::string_view text = it.text_;
    return {to_units(text.substr(0, start)), to_units(text.substr(0, end))};
  }
  static std::pair<size_t, size_t> to_utf8(const Field& it, Utf16Range range) {
    size_t start = to_bytes(it.text_, range.start);
    // The max keeps a reversed range from making `end - start` wrap.
    return {start, std::max(start, to_bytes(it.text_, range.end))};
  }
  // An edit goes to the range asked for, else to the text being composed, else to the selection.
  static std::pair<size_t, size_t> target(const Field& it, std::optional<Utf16Range> range) {
    if (range) return to_utf8(it, *range);
    return it.marked_ ? *it.marked_ : it.selection();
  }

  Selection selected_range() override {
    return ask([](const Field& it) {
      auto [start, end] = it.selection();
      return Selection{to_utf16(it, start, end), it.head_ < it.anchor_};
    });
  }
  std::optional<Utf16Range> marked_range() override {
    return ask([](const Field& it) {
      return it.marked_ ? std::optional(to_utf16(it, it.marked_->first, it.marked_->second))
                        : std::nullopt;
    });
  }
  std::pair<std::string, Utf16Range> text_for(Utf16Range range) override {
    return ask([&](const Field& it) {
      auto [start, end] = to_utf8(it, range);
      // The range is worked out again from the bytes, as a request that splits a surrogate pair or
      // runs past the end is answered with a different one.
      return std::pair(it.text_.substr(start, end - start), to_utf16(it, start, end));
    });
  }
  void replace(std::optional<Utf16Range> range, std::string_view text) override {
    field.update([&](Field& it) { it.replace(target(it, range), text); });
  }
  void replace_and_mark(std::optional<Utf16Range> range, std::string_view text,
                        std::optional<Utf16Range> selection) override {
    field.update([&](Field& it) {
      auto [start, end] = target(it, range);
      it.replace({start, end}, text);
      // Empty text ends the composition; replace() has cleared the mark already.
      if (text.empty()) return;
      it.marked_ = {start, start + text.size()};
      // `selection` counts from the start of the new text, not of the field. Only its end is used,
      // which gives a caret.
      if (selection) it.anchor_ = it.head_ = start + to_bytes(text, selection->end);
    });
  }
  void unmark() override {
    field.update([](Field& it) { it.marked_.reset(), it.notify(); });
  }
  std::optional<Bounds> bounds_for(Utf16Range range) override {
    return ask([&](const Field& it) {
      float x = it.line_.x_for_index(to_bytes(it.text_, range.start));
      return std::optional(Bounds{it.bounds_.origin + Point{x, 0}, {1, it.bounds_.size.height}});
    });
  }
  std::optional<size_t> index_for(Point position) override {
    return ask([&](const Field& it) -> std::optional<size_t> {
      if (!it.bounds_.contains(position)) return std::nullopt;
      return to_units(std::string_view(it.text_).substr(0, it.index_at(position)));
    });
  }
  void select(Utf16Range range) override {
    field.update([&](Field& it) {
      std::tie(it.anchor_, it.head_) = to_utf8(it, range);
      it.notify();
    });
  }
  size_t text_length() override {
    return ask([](const Field& it) { return to_units(it.text_); });
  }
  Bounds element_bounds() override {
    return ask([](const Field& it) { return it.bounds_; });
  }
};

// Defined down here because make_shared needs the complete Handler.
inline std::shared_ptr<TextInputHandler> Field::make_handler() {
  return std::make_shared<Handler>(weak(this));
}

}  // namespace demo
