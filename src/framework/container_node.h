#pragma once

#include <memory>
#include <vector>

#include "framework/container.h"

namespace framework {

struct ContainerNode : ElementNode {
  Style style;
  ElementId own_id;
  std::vector<Element> children;
  std::unique_ptr<detail::Interactivity> reactions;
  std::function<void(const Bounds&, Window&)> on_layout;

  // Of this frame
  const Style* look = nullptr;  ///< the style with what hover, focus and so on lay over it
  LayoutId box;

  ElementId id() const override { return own_id; }
  LayoutId request_layout(Window& window) override;
  void prepaint(const Bounds& bounds, Window& window) override;
  void paint(const Bounds& bounds, Window& window) override;

 private:
  template <class F>
  void with_text_style(Window& window, const F& f);
};

}  // namespace framework
