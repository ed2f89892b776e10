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

struct Measure {
  std::vector<std::optional<float>> widths;
  std::optional<float> room;
};
using MeasurePtr = std::shared_ptr<Measure>;

/// An element of no looks that tells how wide its parent is.
Element probe(std::function<void(float width, Window&)> tell) {
  return canvas([tell = std::move(tell)](const Bounds& bounds,
                                         Window& window) { tell(bounds.size.width, window); },
                [](const Bounds&, Window&) {})
      .absolute()
      .inset(0);
}

void store(std::optional<float>& known, float width, Window& window) {
  if (known && std::abs(*known - width) <= kSame) return;
  known = width;
  window.refresh();
}

}  // namespace

std::vector<bool> hidden_items(const std::vector<std::optional<float>>& widths,
                               const std::vector<bool>& may_hide, float gap, float room,
                               bool from_end, bool has_button) {
  size_t count = widths.size();
  std::vector<bool> hidden(count);
  auto needed = [&] {
    float sum = 0;
    size_t shown = 0;
    for (size_t i = 0; i < count; ++i) {
      if (hidden[i]) continue;
      sum += widths[i].value_or(0);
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

Element OverflowRow::render(Window& window) {
  auto measure = window.with_state<MeasurePtr>(id, [](MeasurePtr& kept) {
    if (!kept) kept = std::make_shared<Measure>();
    return kept;
  });
  measure->widths.resize(items.size());
  std::vector<bool> may_hide;
  for (const OverflowItem& item : items) may_hide.push_back(!item.entries.empty());
  bool has_button = !more.empty();
  std::vector<bool> hidden(items.size());
  if (measure->room)
    hidden = hidden_items(measure->widths, may_hide, gap, *measure->room - reserved, start_aligned,
                          has_button);

  auto group = row().gap(gap).no_shrink().block_pointer();
  auto outer = row()
                   .id(id)
                   .relative()
                   .flex()
                   .min_width(kMoreButton)
                   .height(full())
                   .justify(start_aligned ? Justify::Start : Justify::End);
  std::vector<MenuItem> entries;
  for (size_t i = 0; i < items.size(); ++i) {
    auto tell = [measure, i](float width, Window& window) {
      if (i < measure->widths.size()) store(measure->widths[i], width, window);
    };
    auto box = row().relative().no_shrink().child(items[i].element).child(probe(tell));
    if (!hidden[i]) {
      group.child(box);
      continue;
    }
    // It goes on being measured, so that it can come back.
    outer.child(box.absolute().top(0).left(0).hidden());
    entries.insert(entries.end(), items[i].entries.begin(), items[i].entries.end());
  }
  if (!more.empty()) {
    if (!entries.empty()) entries.push_back({});
    entries.insert(entries.end(), more.begin(), more.end());
  }
  if (!entries.empty())
    group.child(ui_component::menu::DropdownMenu{
        .id = id.child("more"),
        .trigger =
            [](const ui_component::menu::DropdownMenu::Trigger& it) {
              return widgets::IconButton{.id = "more-button",
                                         .icon = "icons/ellipsis.svg",
                                         .tip = Tip{tr("chrome.more")},
                                         .selected = it.is_open,
                                         .on_click = it.on_click};
            },
        .menu = [entries = std::move(entries)](ui_component::menu::PopupMenu& menu,
                                               Window& window) { menu.items(entries, window); }});
  return outer.child(group).child(
      probe([measure](float width, Window& window) { store(measure->room, width, window); }));
}

}  // namespace ui::components::overflow
