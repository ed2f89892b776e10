#pragma once

#include <memory>
#include <vector>

#include "framework/container.h"
#include "framework/scroller.h"
#include "framework/window.h"

namespace framework {

/// The look of a box around `content`, which it clips if its style says so.
void paint_box(const Style& style, const Bounds& bounds, Window& window,
               FunctionRef<void()> content);
/// What a box leaves for its content: the area inside its border, with the corners that are left.
ContentMask inner_mask(const Style& style, const Bounds& bounds);

struct ContainerNode : ElementNode {
  Style style;
  ElementId own_id;
  std::vector<Element> children;
  std::unique_ptr<detail::Interactivity> reactions;
  std::function<void(const Bounds&, Window&)> on_layout;
  Scroller scroller;

  detail::Interactivity& on() {
    if (!reactions) reactions = std::make_unique<detail::Interactivity>();
    return *reactions;
  }

  LayoutId request_layout(Window& window) override;
  void prepaint(const Bounds& bounds, Window& window) override;
  void paint(const Bounds& bounds, Window& window) override;

 private:
  void prepaint_content(const Bounds& bounds, Window& window);

  ElementPlace place_;
  bool is_known_ = false;  ///< the window keeps track of it
  LayoutId box_;
  std::vector<LayoutId> child_boxes_;  ///< only while it scrolls
};

template <class F>
void with_text_style_of(const Style& style, Window& window, const F& f) {
  if (style.has_text_properties())
    window.with_text_style(style, f);
  else
    f();
}

}  // namespace framework
