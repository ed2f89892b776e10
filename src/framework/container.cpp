#include "framework/container.h"

#include "framework/container_node.h"
#include "framework/window.h"

namespace framework {

// --- Building ------------------------------------------------------------------------------------

Container::Container() : node_(make_node<ContainerNode>()) {}
Container::operator Element() const {
  return Element(node_);
}
Style& Container::style_ref() {
  return node_->style;
}
detail::Interactivity& Container::interactivity() {
  if (!node_->reactions) node_->reactions = std::make_unique<detail::Interactivity>();
  return *node_->reactions;
}
void Container::set_id(ElementId id) {
  node_->own_id = std::move(id);
}

Container Container::child(Element child) {
  if (child) node_->children.push_back(child);
  return *this;
}
Container Container::children(std::vector<Element> children) {
  for (Element child : children)
    if (child) node_->children.push_back(child);
  return *this;
}

Container Container::on_layout(std::function<void(const Bounds&, Window&)> f) {
  node_->on_layout = std::move(f);
  return *this;
}

Container div() {
  return Container();
}
Container row() {
  return Container().flex_row().align_items(Align::Center);
}
Container column() {
  return Container().flex_column();
}

// --- Phases --------------------------------------------------------------------------------------

template <class F>
void ContainerNode::with_text_style(Window& window, const F& f) {
  if (look->has_text_properties())
    window.with_text_style(*look, std::cref(f));
  else
    f();
}

LayoutId ContainerNode::request_layout(Window& window) {
  look = &style;
  with_text_style(window, [&] {
    LayoutId few[16];
    std::vector<LayoutId> many;
    LayoutId* boxes = few;
    if (children.size() > std::size(few)) many.resize(children.size()), boxes = many.data();
    for (size_t i = 0; i < children.size(); ++i) boxes[i] = children[i].request_layout(window);
    box = window.request_layout(*look, {boxes, children.size()});
  });
  return box;
}

void ContainerNode::prepaint(const Bounds& bounds, Window& window) {
  if (on_layout) on_layout(bounds, window);
  with_text_style(window, [&] {
    for (Element& child : children) child.prepaint(window);
  });
}

void ContainerNode::paint(const Bounds& bounds, Window& window) {
  if (look->hidden) return;
  for (auto shadow = look->shadows.rbegin(); shadow != look->shadows.rend(); ++shadow)
    window.paint(
        Shadow{bounds, look->radii, shadow->offset, shadow->blur, shadow->spread, shadow->color});
  Edges<float> borders{look->border_top, look->border_right, look->border_bottom,
                       look->border_left};
  bool has_border = borders != Edges<float>() && !look->border_color.is_transparent();
  if (has_border || !look->background.is_transparent())
    window.paint(Quad{bounds, look->background, look->radii, borders, look->border_color,
                      look->border_dashed});
  with_text_style(window, [&] {
    for (Element& child : children) child.paint(window);
  });
}

}  // namespace framework
