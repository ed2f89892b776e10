#include "ui/overflow_row.h"

#include <algorithm>
#include <cmath>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/window.h"
#include "ui/icon_button.h"
#include "ui_component/menu/dropdown_menu.h"

namespace ui::components::overflow {

using namespace framework;

namespace {

constexpr float kMoreButton = 28;
/// Below this, a change of width is rounding.
constexpr float kSame = 0.5f;

/// The row measures its items while it is placed, and then decides: what does not fit is never
/// seen, and what fits again is there at once.
class RowNode final : public ElementNode {
 public:
  explicit RowNode(OverflowRow row) : row_(std::move(row)) {
    // Something around them, for their margins.
    for (OverflowItem& item : row_.items) item.element = framework::row().child(item.element);
  }

  LayoutId request_layout(Window& window) override {
    return window.request_measured_layout(
        style().flex(),
        [this](std::optional<float> width, std::optional<float> height, AvailableSize,
               Window& window) -> Size {
          float highest = 0;
          for (OverflowItem& item : row_.items)
            highest = std::max(highest, measure(item.element, window).height);
          return {width.value_or(0), height.value_or(highest)};
        });
  }

  void prepaint(const Bounds& bounds, Window& window) override {
    std::vector<float> widths;
    std::vector<bool> may_hide;
    for (OverflowItem& item : row_.items) {
      widths.push_back(measure(item.element, window).width);
      may_hide.push_back(!item.entries.empty());
    }
    float room = bounds.size.width - row_.reserved;
    auto hidden =
        hidden_items(widths, may_hide, row_.gap, room, row_.start_aligned, !row_.more.empty());

    std::vector<MenuItem> entries;
    for (size_t i = 0; i < hidden.size(); ++i) {
      auto& own = row_.items[i].entries;
      if (hidden[i])
        entries.insert(entries.end(), own.begin(), own.end());
      else
        shown_.push_back(row_.items[i].element);
    }
    if (!entries.empty() && !row_.more.empty()) entries.push_back({});
    entries.insert(entries.end(), row_.more.begin(), row_.more.end());
    if (!entries.empty()) shown_.push_back(more_button(std::move(entries)));
    place(bounds, room, window);
  }

  void paint(const Bounds&, Window& window) override {
    for (Element& element : shown_) element.paint(window);
  }

 private:
  static Size measure(Element& element, Window& window, AvailableSpace width = {}) {
    return element.layout_as_root({width, {}}, window);
  }

  Element more_button(std::vector<MenuItem> entries) const {
    using ui_component::menu::DropdownMenu;
    return DropdownMenu{
        .id = row_.id.child("more"),
        .trigger =
            [](const DropdownMenu::Trigger& it) {
              return widgets::IconButton{.id = "more-button",
                                         .icon = "icons/ellipsis.svg",
                                         .tip = Tip{tr("chrome.more")},
                                         .selected = it.is_open,
                                         .on_click = it.on_click};
            },
        .menu = [entries = std::move(entries)](ui_component::menu::PopupMenu& menu,
                                               Window& window) { menu.items(entries, window); }};
  }

  void place(const Bounds& bounds, float room, Window& window) {
    std::vector<Size> sizes;
    float width = -row_.gap;
    for (Element& element : shown_) {
      sizes.push_back(measure(element, window));
      width += sizes.back().width + row_.gap;
    }
    if (shown_.empty()) return;
    // What cannot hide gets narrower, if it can.
    for (size_t i = shown_.size(); i-- > 0 && width > room + kSame;) {
      float before = sizes[i].width;
      sizes[i] = measure(shown_[i], window, std::max(before - (width - room), 0.f));
      width += sizes[i].width - before;
    }
    float x = row_.start_aligned ? bounds.left() : bounds.right() - width;
    // The window must not move when somebody presses between two buttons.
    window.insert_hitbox({{x, bounds.top()}, {width, bounds.size.height}},
                         Window::HitboxKind::BlocksPointer);
    for (size_t i = 0; i < shown_.size(); ++i) {
      float y = bounds.top() + (bounds.size.height - sizes[i].height) / 2;
      shown_[i].prepaint_at({x, std::round(y)}, window);
      x += sizes[i].width + row_.gap;
    }
  }

  OverflowRow row_;
  std::vector<Element> shown_;
};

}  // namespace

std::vector<bool> hidden_items(const std::vector<float>& widths, const std::vector<bool>& may_hide,
                               float gap, float room, bool from_end, bool has_button) {
  size_t count = widths.size();
  std::vector<bool> hidden(count);
  auto needed = [&] {
    float sum = 0;
    size_t shown = 0;
    for (size_t i = 0; i < count; ++i) {
      if (hidden[i]) continue;
      sum += widths[i];
      ++shown;
    }
    if (shown) sum += gap * static_cast<float>(shown - 1);
    if (has_button || shown < count) sum += (shown ? gap : 0) + kMoreButton;
    return sum;
  };
  for (size_t step = 0; step < count && needed() > room + kSame; ++step) {
    size_t i = from_end ? count - 1 - step : step;
    if (may_hide[i]) hidden[i] = true;
  }
  return hidden;
}

Element OverflowRow::render(Window&) {
  bool may_fold =
      !more.empty() || std::ranges::any_of(items, [](auto& it) { return !it.entries.empty(); });
  return row()
      .id(id)
      .flex()
      .min_width(may_fold ? kMoreButton : 0)
      .height(full())
      .align_items(Align::Stretch)
      .child(Element(make_node<RowNode>(std::move(*this))));
}

}  // namespace ui::components::overflow
