#include "framework/window/window_impl.h"

// What elements add to the scene.

namespace framework {

void WindowImpl::add(Primitive primitive) {
  // A long line of text or a tall list has most of its marks outside.
  if (opacity_ > 0 && painted_area(primitive).intersects(mask_))
    next_.scene.items.push_back({std::move(primitive), scene_mask_, opacity_});
}

void WindowImpl::with_opacity(float opacity, FunctionRef<void()> f) {
  float before = std::exchange(opacity_, opacity_ * opacity);
  f();
  opacity_ = before;
}

void WindowImpl::paint_line(const ShapedLine& line, Point origin, float line_height) {
  remember_text(line.text());
  add_line(line, origin, line_height, next_.scale,
           [&](Primitive primitive) { add(std::move(primitive)); });
}

void WindowImpl::paint_line_background(const ShapedLine& line, Point origin, float line_height) {
  add_line_background(line, origin, line_height, next_.scale,
                      [&](Primitive primitive) { add(std::move(primitive)); });
}

void WindowImpl::paint_text(const TextLayout& layout, Point origin) {
  remember_text(layout.text());
  auto each_row = [&](auto draw) {
    Point at = origin;
    for (auto& row : layout.rows()) {
      draw(row.line, at + Point{row.x, 0}, layout.line_height(), next_.scale,
           [&](Primitive primitive) { add(std::move(primitive)); });
      at.y += layout.line_height();
    }
  };
  each_row(add_line_background);
  each_row(add_line);
}

void WindowImpl::remember_text(const SharedString& text) {
  if (keeps_texts_ && !text.empty()) next_.texts.push_back({context_.node, text});
}

void WindowImpl::add_event_listener(TypeId event,
                                    std::function<void(const void*, Phase, Window&)> f) {
  expect(painting_, "window-wide listeners are registered while painting");
  next_.listeners.push_back({event, std::move(f), context_.node});
}

}  // namespace framework
