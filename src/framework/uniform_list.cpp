#include "framework/container_node.h"
#include "framework/list.h"

// Rows of one height. The height is that of the first row that was shown, and kept with the
// element's id: while it is right, only rows in view are ever built.

namespace framework {

struct UniformList::Node final : BoxNode {
  Node(ElementId id, size_t count, Build build) : count(count), build(std::move(build)) {
    own_id = std::move(id);
    scroller.y = true;
    style.overflow_y = Overflow::Scroll;
    style.mark(Style::Property::overflow_y);
  }

  struct Measured {
    Size cell;
    float width = -1;  ///< of the row it was measured for
    int changes = 0;   ///< in frames that followed one another
  };

  /// Where equal cells lie.
  struct Cells {
    Bounds first;  ///< in the window
    Size step;
    size_t columns = 1;
    Bounds at(size_t index) const {
      return first.moved({static_cast<float>(index % columns) * step.width,
                          static_cast<float>(index / columns) * step.height});
    }
  };

  size_t row_count() const { return (count + columns - 1) / columns; }

  LayoutId request_content(Window& window) override {
    gap_x = style.gap_x.resolve({}, window.rem_size()).value_or(0);
    gap_y = style.gap_y.resolve({}, window.rem_size()).value_or(0);
    measured = window.with_state<std::shared_ptr<Measured>>("row", [](auto& kept) {
      if (!kept) kept = std::make_shared<Measured>();
      return kept;
    });
    if (count > 0 && measured->width < 0) {
      if (auto cells = build(0, 1, window); !cells.empty()) first = cells[0];
      first.request_layout(window);
    }
    return window.request_measured_layout(
        style,
        [this](std::optional<float> width, std::optional<float>, AvailableSize room,
               Window& window) -> Size {
          if (!width) width = room.width.definite();
          measure_first(width ? AvailableSpace(cell_width(*width)) : room.width, window);
          float rows = static_cast<float>(row_count());
          return {width.value_or(measured->cell.width * static_cast<float>(columns)),
                  std::max(0.0f, rows * (measured->cell.height + gap_y) - gap_y)};
        });
  }

  float cell_width(float width) const {
    float n = static_cast<float>(columns);
    return std::max(0.0f, (width - gap_x * (n - 1)) / n);
  }

  void measure_first(AvailableSpace width, Window& window) {
    if (!first) return;
    Size size =
        first.layout_as_root({width, AvailableSpace::max_content()}, window, RootSize::Fill);
    measured->cell = size, measured->width = width.definite().value_or(0);
  }

  void prepaint_content(const Bounds& bounds, Window& window) override {
    Bounds view = inner_mask(style, bounds).bounds;
    Bounds area = content_area(style, bounds, window.rem_size());
    float width = cell_width(area.size.width);
    if (measured->width != width) measure_first(width, window);
    ContainerScroll* kept = scroller.own_state();
    auto wanted = kept ? kept->wanted_child : std::nullopt;
    size_t start = build_visible(view, area, window);

    // Another theme or text size makes other rows.
    AvailableSize room{width, AvailableSpace::max_content()};
    float height = measured->cell.height;
    if (!visible.empty()) height = visible[0].layout_as_root(room, window, RootSize::Fill).height;
    bool changed = height != measured->cell.height;
    if (changed) {
      measured->cell.height = height;
      if (kept) kept->wanted_child = wanted;
      start = build_visible(view, area, window);
    }
    // The list itself may get another size. Rows that are not of one height after all must not draw
    // for ever.
    measured->changes = changed ? measured->changes + 1 : 0;
    if (changed && style.height.is_auto() && measured->changes <= 3) window.refresh();

    scroller.prepaint(window, view, [&] {
      for (size_t i = 0; i < visible.size(); ++i) {
        visible[i].layout_as_root(room, window, RootSize::Fill);
        visible[i].prepaint_at(cells.at(start + i).origin, window);
      }
    });
  }

  /// Builds the cells in view and returns the index of the first.
  size_t build_visible(const Bounds& view, const Bounds& area, Window& window) {
    float width = cell_width(area.size.width), rows = static_cast<float>(row_count());
    cells = {{area.origin, {width, measured->cell.height}},
             {width + gap_x, std::max(1.0f, measured->cell.height + gap_y)},
             columns};
    float padding = view.size.height - area.size.height;
    Size content{view.size.width, padding + std::max(0.0f, rows * cells.step.height - gap_y)};
    cells.first.origin += scroller.update(
        window, view, content, [&](size_t cell) { return cells.at(cell).moved(-view.origin); });

    auto row_at = [&](float y) {
      float row = std::floor((y - cells.first.top()) / cells.step.height);
      return static_cast<size_t>(std::clamp(row, 0.0f, rows));
    };
    // A list that shows all its rows scrolls with what is around it. Tab must find the next ones.
    Bounds seen = view.intersect(window.content_mask().expand(2 * cells.step.height));
    size_t start = std::min(count, row_at(seen.top()) * columns);
    size_t end = seen.is_empty() ? start : std::min(count, (row_at(seen.bottom()) + 1) * columns);
    visible = build(start, end, window);
    return start;
  }

  void paint_content(Window& window) override {
    for (Element& cell : visible) cell.paint(window);
  }

  size_t count;
  Build build;
  size_t columns = 1;
  float gap_x = 0, gap_y = 0;
  std::shared_ptr<Measured> measured;
  Cells cells;
  Element first;  ///< only to be measured, when nothing is known yet
  std::vector<Element> visible;
};

UniformList::UniformList(ElementId id, size_t count, Build build)
    : node_(make_node<Node>(std::move(id), count, std::move(build))) {}
UniformList UniformList::track_scroll(const ScrollHandle& handle) {
  node_->scroller.handle = handle;
  return *this;
}
UniformList UniformList::columns(size_t columns) {
  node_->columns = std::max<size_t>(columns, 1);
  return *this;
}
UniformList::operator Element() const {
  return Element(node_);
}
Style& UniformList::style_ref() {
  return node_->style;
}
detail::Interactivity& UniformList::interactivity() {
  return node_->on();
}
void UniformList::set_id(ElementId id) {
  node_->own_id = std::move(id);
}

}  // namespace framework
