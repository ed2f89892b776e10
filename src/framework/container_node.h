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
/// What a box shows of its content: the area inside its border, with the corners that are left.
ContentMask inner_mask(const Style& style, const Bounds& bounds);
/// What padding and border leave for the content.
Bounds content_area(const Style& style, const Bounds& bounds, float rem);

template <class F>
void with_text_style_of(const Style& style, Window& window, const F& f) {
  if (style.has_text_properties())
    window.with_text_style(style, f);
  else
    f();
}

/// A box that can react, scroll and clip. What is in it is up to the classes below.
struct BoxNode : ElementNode {
  Style style;
  ElementId own_id;
  std::unique_ptr<detail::Interactivity> reactions;
  Scroller scroller;

  detail::Interactivity& on() {
    if (!reactions) reactions = std::make_unique<detail::Interactivity>();
    return *reactions;
  }

  LayoutId request_layout(Window& window) final;
  void prepaint(const Bounds& bounds, Window& window) final;
  void paint(const Bounds& bounds, Window& window) final;

 protected:
  // Each runs with the box's id, text style and, in the last two, its mask in force.
  virtual LayoutId request_content(Window& window) = 0;
  /// Also while it is hidden.
  virtual void prepaint_content(const Bounds& bounds, Window& window) = 0;
  virtual void paint_content(Window& window) = 0;

  bool clips() const {
    return style.overflow_x != Overflow::Visible || style.overflow_y != Overflow::Visible;
  }

  LayoutId box_;

 private:
  ElementPlace place_;
  bool is_known_ = false;  ///< the window keeps track of it
};

struct ContainerNode final : BoxNode {
  std::vector<Element> children;
  std::function<void(const Bounds&, Window&)> on_layout;

 protected:
  LayoutId request_content(Window& window) override;
  void prepaint_content(const Bounds& bounds, Window& window) override;
  void paint_content(Window& window) override;

 private:
  std::vector<LayoutId> child_boxes_;  ///< while it scrolls, or has many children
};

}  // namespace framework
