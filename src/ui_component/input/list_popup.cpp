/*
 * Offers suggestions below a field and lets keys or pointer choose one. Focus, typing or the Down
 * key makes `Menu` ask `find` for entries; it counts as shown only while it is open and has found
 * some. `attach` has to run in every frame, as it puts the key handlers, the measuring element and
 * the list itself into a frame that is built anew. A choice goes into the field or to the caller's
 * `choose`. The row and `Entries` only draw, and know nothing of the menu.
 */
#include "ui_component/input/list_popup.h"

#include "framework/elements.h"
#include "framework/list.h"
#include "ui_base/actions.h"
#include "ui_base/popup.h"
#include "ui_base/scroll_bounce.h"
#include "ui_component/popover.h"
#include "ui_component/theme/theme.h"

namespace ui_component::input::list_popup {

using namespace framework;
using ui_base::global_state::GlobalState;
using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;

namespace {
// Comes to 176: six rows of 28, as `suggestion_row` makes them, and `kPadding` of 4 above and
// below.
constexpr float kHighest = 6 * 28 + 8;  // six rows
constexpr float kWay = 8;               // from the field, while it opens

// Fast at first, then slowing: 0 gives 0, 0.5 gives 0.875, 1 gives 1.
float ease_out_cubic(float t) {
  return 1 - (1 - t) * (1 - t) * (1 - t);
}
}  // namespace

// `text` stays the label for screen readers even if `shown` is drawn in its place. Positions count
// from 1 there, so index 0 of 3 is 1 of 3.
Container suggestion_row(size_t index, size_t count, const SharedString& text, bool is_selected,
                         Element shown) {
  const auto& theme = theme::Theme::global();
  auto line = row()
                  .id({"suggestion", index})
                  .no_shrink()
                  .height(28)
                  .padding_x(8)
                  .radius(theme.radius)
                  .role(Role::ListItem)
                  .label(text)
                  .selected(is_selected)
                  .position_in_set(static_cast<uint32_t>(index + 1), static_cast<uint32_t>(count))
                  .child(div().min_width(0).truncate().child(shown ? shown : Element(text)));
  if (is_selected)
    line.background(theme.pressed());
  else
    line.hover(style().background(theme.hover()));
  return line;
}

Element Entries::render(Window&) const {
  // The list asks for a range of rows as it scrolls, which works because all have the same height.
  // `make` is copied, since this value does not outlive the render.
  auto rows = uniform_list("rows", count,
                           [make = make](size_t start, size_t end, Window&) {
                             std::vector<Element> made;
                             for (size_t i = start; i < end; ++i) made.push_back(make(i));
                             return made;
                           })
                  .max_height(highest)
                  .padding(kPadding)
                  .track_scroll(scroll);
  return ui_base::scroll_bounce::ScrollBounce{
      .id = "bounce", .scroll = scroll, .content = rows, .enabled = stretches};
}

Menu::Menu(const Entity<InputBaseState>& field) : field_(field) {
  subscribe<InputEvent>(field, [this](const InputEvent& it) { follow(it); });
}

void Menu::follow(const InputEvent& event) {
  using Kind = InputEvent::Kind;
  if (event.kind == Kind::Blur) close();
  // Just evaluated for changes, and forgets `taken_` at the first one. After "foo" is chosen, the
  // change to "foo" opens nothing; typing "x" then compares "foox" with no value and searches.
  if (event.kind == Kind::Focus && suggestions_.open_with_focus) open();
  // The program changes texts too, but offers nothing for them.
  if (event.kind != Kind::Change || std::exchange(taken_, {}) == field_->value()) return;
  window().update([this](Window& it) {
    if (field_->is_focused(it)) open();
  });
}

void Menu::open() {
  found_ = suggestions_.find ? suggestions_.find(field_->value()) : std::vector<SharedString>();
  selected_.reset();
  scroll_.scroll_to_top();
  is_open_ = true;
  // An open list without entries holds no overlay but stays open. The token is kept while a shown
  // list gets new entries, so it is registered once.
  if (found_.empty())
    layer_.reset();
  else if (!layer_)
    layer_ = GlobalState::update([](GlobalState& it) { return it.register_overlay(); });
  notify();
}

void Menu::close() {
  // `attach` calls this in every frame of a field that can't be edited; without the early return
  // each call would notify and cause another frame.
  if (!std::exchange(is_open_, false)) return;
  layer_.reset();
  found_.clear();
  selected_.reset();
  notify();
}

// Needs at least one entry, or it divides by zero. With three entries and none selected, Down
// gives (-1 + 1 + 3) % 3 = 0 and Up (3 - 1 + 3) % 3 = 2. Adding `count` keeps the sum from going
// negative.
void Menu::move(int by) {
  auto count = static_cast<int>(found_.size());
  int now = selected_ ? static_cast<int>(*selected_) : by > 0 ? -1 : count;
  selected_ = static_cast<size_t>((now + by + count) % count);
  scroll_.show_child(*selected_);
  notify();
}

void Menu::choose(size_t index, Window& window) {
  // Copied first, because `close` empties `found_`. `taken_` must be set before the field changes,
  // as `follow` compares the two.
  SharedString text = found_[index];
  taken_ = text.str();
  close();
  if (suggestions_.choose)
    window.defer([choose = suggestions_.choose, text](Window& it) { choose(text, it); });
  else
    field_.update([&](InputBaseState& it) { it.replace_all(text.str()); });
}

void Menu::attach(Container frame, const Suggestions& suggestions, bool stretches, Window& window) {
  suggestions_ = suggestions;
  stretches_ = stretches;
  // Leaves before the keys are captured, so a read-only field keeps its arrows and Enter.
  if (!field_->can_edit()) return close();

  // The list hears the keys first, and leaves the field those that are nothing to it.
  auto keys = [&]<class A>(A, auto act) {
    frame.capture_action<A>(listener([act](const A&, Window& it) {
      if (act(it)) it.stop_propagation();
    }));
  };
  keys(::input::Enter{}, [this](Window& it) {
    // Worked out before `choose` closes the list. Enter with nothing selected closes it and still
    // reaches the field.
    bool takes = is_shown() && selected_;
    takes ? choose(*selected_, it) : close();
    return takes;
  });
  keys(::input::Escape{}, [this](Window&) {
    // The first Escape closes the list, the next one goes to the field, which may clear itself.
    bool was_shown = is_shown();
    if (was_shown) close();
    return was_shown;
  });
  keys(::input::MoveUp{}, [this](Window&) {
    if (is_shown()) move(-1);
    return is_shown();
  });
  keys(::input::MoveDown{}, [this](Window&) {
    // The Down that opens the list selects nothing; the next one takes the first entry. If nothing
    // is found, the field gets the key.
    is_shown() ? move(1) : open();
    return is_shown();
  });

  frame.child(div().absolute().inset(0).ignore_pointer().on_layout(
      [bounds = bounds_](const Bounds& now, Window&) { *bounds = now; }));
  if (!is_shown() || !field_->is_focused(window)) return;
  frame.child(ui_base::popup::PlacedOverlay{
      .content =
          animated({"enter", field_.id()},
                   {.duration = app().reduced_motion() ? 0ms : 150ms, .easing = ease_out_cubic},
                   [this, width = bounds_->size.width](float progress) {
                     // Slides down into place: 8 above at the start, 0 at the end. The width is
                     // that of the last layout of the field.
                     return list(width).relative().top((progress - 1) * kWay).opacity(progress);
                   }),
      .anchor = bounds_,
      .placement = {.gap = 4}});
}

Container Menu::list(float width) {
  auto entry = [this](size_t i) -> Element {
    return suggestion_row(i, found_.size(), found_[i], i == selected_)
        .on_click(listener([this, i](const ClickEvent&, Window& it) { choose(i, it); }));
  };
  return popover::surface(div())
      .id("input-list")
      .width(width)
      .text(13, 18)
      .role(Role::List)
      // The field keeps the focus.
      .capture_press([](const PressEvent&, Window& it) { it.prevent_default(); })
      .on_press_outside(listener([this](const PressEvent& event) {
        // The field lies outside the list, but a press in it just moves the caret and should not
        // close what is offered.
        if (!bounds_->contains(event.position)) close();
      }))
      .child(Entries{.count = found_.size(),
                     .make = entry,
                     .scroll = scroll_,
                     .stretches = stretches_,
                     .highest = kHighest});
}

}  // namespace ui_component::input::list_popup
