#include "framework/list.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "framework/container_node.h"

// Items of different heights. The place is kept as "this item, so far into it", so that it stays
// when heights above turn out different. Heights of items that were never shown are guessed.

namespace framework {

namespace {
constexpr float kUnknown = -1;
}

struct ListState::Items final : ScrollState {
  std::vector<float> heights;  ///< kUnknown until the item is shown
  Anchor anchor = Anchor::Start;
  float overdraw = 0;
  /// None: at the start, or at the end of a list that is anchored there and follows what is added.
  std::optional<Place> place;
  std::optional<std::pair<size_t, size_t>> wanted;  ///< first and last to show in the next frame
  Bounds view;                                      ///< without padding
  float width = -1;                                 ///< of the items measured so far
  int changes = 0;  ///< of the whole height, in frames that followed one another

  float guess() const {
    float sum = 0, known = 0;
    for (float height : heights)
      if (height != kUnknown) sum += height, ++known;
    return known > 0 ? sum / known : 20;
  }
  /// From the top of the first item to the top of `end`.
  float height_before(size_t end) const {
    float sum = 0, guessed = guess();
    for (size_t i = 0; i < std::min(end, heights.size()); ++i)
      sum += heights[i] == kUnknown ? guessed : heights[i];
    return sum;
  }
  float limit() const { return std::max(0.0f, height_before(heights.size()) - view.size.height); }
  /// The place that is `distance` below the start.
  Place place_at(float distance) const {
    float guessed = guess();
    for (size_t i = 0; i < heights.size(); ++i) {
      float height = heights[i] == kUnknown ? guessed : heights[i];
      if (distance < height) return {i, distance};
      distance -= height;
    }
    return {heights.size(), 0};
  }

  Point offset() const override {
    if (!place) return {0, anchor == Anchor::End ? -limit() : 0.0f};
    return {0, -std::min(height_before(place->item) + place->offset, limit())};
  }
  void set_offset(Point offset) override {
    float distance = std::clamp(-offset.y, 0.0f, limit());
    bool at_end = distance >= limit() - 0.5f;
    if (at_end && anchor == Anchor::End)
      place.reset();  // follows it again
    else if (at_end && distance > 0)
      place = {heights.size(), 0};  // the end, wherever the guessed heights put it
    else
      place = place_at(distance);
  }
  Point max_offset() const override { return {0, limit()}; }
  Bounds viewport() const override { return view; }
};

ListState::ListState(size_t count, Anchor anchor, float overdraw)
    : items_(std::make_shared<Items>()) {
  items_->heights.assign(count, kUnknown);
  items_->anchor = anchor;
  items_->overdraw = overdraw;
}

size_t ListState::count() const {
  return items_->heights.size();
}

void ListState::splice(size_t start, size_t end, size_t count) {
  auto& heights = items_->heights;
  end = std::min(end, heights.size()), start = std::min(start, end);
  auto at = heights.erase(heights.begin() + static_cast<ptrdiff_t>(start),
                          heights.begin() + static_cast<ptrdiff_t>(end));
  heights.insert(at, count, kUnknown);
  if (auto& place = items_->place; place && place->item >= start) {
    if (place->item >= end)
      place->item += count - (end - start);
    else
      *place = {start, 0};
  }
}

void ListState::reset(size_t count) {
  items_->heights.assign(count, kUnknown);
  if (items_->place && items_->place->item >= count) items_->place.reset();
}

void ListState::show_items(size_t first, size_t last) {
  items_->wanted = {first, last};
}

ListState::operator ScrollHandle() const {
  return ScrollHandle(items_);
}

// --- The element ---------------------------------------------------------------------------------

struct List::Node final : BoxNode {
  Node(ListState state, std::function<Element(size_t, Window&)> build)
      : items(state.items()), build(std::move(build)) {
    scroller.y = true;
    scroller.handle = state;
    style.overflow_y = Overflow::Scroll;
    style.mark(Style::Property::overflow_y);
  }

  LayoutId request_content(Window& window) override {
    return window.request_measured_layout(style,
                                          [this](std::optional<float> width, std::optional<float>,
                                                 AvailableSize room, Window&) -> Size {
                                            return {
                                                width.value_or(room.width.definite().value_or(0)),
                                                items->height_before(items->heights.size())};
                                          });
  }

  /// An item in its final width; built at most once a frame.
  float height_of(size_t index, Window& window) {
    auto known = std::ranges::find(shown, index, &Shown::index);
    if (known != shown.end()) return items->heights[index];
    Element item = build(index, window);
    float height =
        item.layout_as_root({items->width, AvailableSpace::max_content()}, window, RootSize::Fill)
            .height;
    items->heights[index] = height;
    shown.push_back({index, item});
    return height;
  }

  /// The place at which item `last` ends at the bottom of the view.
  ListState::Place ending_with(size_t last, float room, Window& window) {
    for (size_t i = last + 1; i-- > 0;) {
      room -= height_of(i, window);
      if (room <= 0) return {i, -room};
    }
    return {0, 0};
  }

  void prepaint_content(const Bounds& bounds, Window& window) override {
    Bounds view = content_area(style, bounds, window.rem_size());
    items->view = view;
    if (items->width != view.size.width) {
      items->width = view.size.width;
      std::ranges::fill(items->heights, kUnknown);
    }
    float before = items->height_before(items->heights.size());
    size_t count = items->heights.size();
    if (count == 0) return;

    ListState::Place top = find_top(window);
    // Downwards past the end of the view
    float y = -top.offset;
    size_t end = top.item;
    while (end < count && y < view.size.height + items->overdraw) y += height_of(end++, window);
    // Not enough to fill it: the list ends at its bottom, unless it is short.
    if (end == count && y < view.size.height && (top.item > 0 || top.offset > 0)) {
      top = ending_with(count - 1, view.size.height, window);
      if (items->place) items->place = top;
    }
    // Upwards
    float above = top.offset;
    size_t start = top.item;
    while (start > 0 && above < items->overdraw) above += height_of(--start, window);

    std::ranges::sort(shown, {}, &Shown::index);
    y = view.top() - above;
    scroller.prepaint(window, view, [&] {
      for (Shown& item : shown) {
        if (item.index < start || item.index >= end) continue;
        item.element.prepaint_at({view.left(), y}, window);
        y += items->heights[item.index];
        item.in_view = y > bounds.top() && y - items->heights[item.index] < bounds.bottom();
      }
    });
    // A list that is as high as its content has to be laid out anew.
    bool changed = style.height.is_auto() && before != items->height_before(count);
    items->changes = changed ? items->changes + 1 : 0;
    if (changed && items->changes <= 3) window.refresh();
  }

  ListState::Place find_top(Window& window) {
    size_t count = items->heights.size();
    float room = items->view.size.height;
    if (auto wanted = std::exchange(items->wanted, std::nullopt); wanted && wanted->first < count) {
      const auto [first, last] = *wanted;
      ListState::Place lowest = ending_with(std::min(last, count - 1), room, window);
      ListState::Place highest{first, 0};
      ListState::Place now = items->place.value_or(items->anchor == ListState::Anchor::End
                                                       ? ending_with(count - 1, room, window)
                                                       : ListState::Place());
      auto before = [](const ListState::Place& a, const ListState::Place& b) {
        return a.item != b.item ? a.item < b.item : a.offset < b.offset;
      };
      if (before(now, lowest)) now = lowest;
      if (before(highest, now)) now = highest;
      items->place = now;
    }
    if (!items->place)
      return items->anchor == ListState::Anchor::End ? ending_with(count - 1, room, window)
                                                     : ListState::Place();
    if (items->place->item >= count) items->place = {count - 1, infinite_offset};
    // Heights may have changed since the place was set.
    ListState::Place top = *items->place;
    top.offset = std::clamp(top.offset, 0.0f, height_of(top.item, window));
    return top;
  }
  static constexpr float infinite_offset = 1e9f;

  void paint_content(Window& window) override {
    for (Shown& item : shown)
      if (item.in_view) item.element.paint(window);
  }

  std::shared_ptr<ListState::Items> items;
  std::function<Element(size_t, Window&)> build;
  struct Shown {
    size_t index;
    Element element;
    bool in_view = false;
  };
  std::vector<Shown> shown;
};

List::List(ListState state, std::function<Element(size_t index, Window&)> build)
    : node_(make_node<Node>(std::move(state), std::move(build))) {}
List::operator Element() const {
  return Element(node_);
}
Style& List::style_ref() {
  return node_->style;
}

}  // namespace framework
