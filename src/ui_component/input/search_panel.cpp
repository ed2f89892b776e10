/*
 * Finds and replaces in the text of another input state. The query, matches and modes live in that
 * target, and the panel reads them anew in each render; its own are just the two fields and the
 * number of the last request seen. Typing in the query field searches the target, while a new
 * request on the target fills the query field and focuses it. Whoever shows the panel calls `bind`
 * on each new frame, and `float_below` too if the panel is to hang under it rather than stand in
 * the layout.
 */
#include "ui_component/input/search_panel.h"

#include "ui_base/popup.h"
#include "ui_component/actions.h"
#include "ui_component/button.h"
#include "ui_component/input/input.h"
#include "ui_component/input/small_button.h"
#include "ui_component/popover.h"
#include "ui_component/theme/theme.h"

namespace ui_component::input {

using namespace framework;
using button::Button;

SearchPanel::SearchPanel(Entity<InputBaseState> target)
    : target_(std::move(target)),
      query_(make_entity<InputBaseState>()),
      replacement_(make_entity<InputBaseState>()) {
  subscribe<InputEvent>(query_, [this](const InputEvent& it) {
    // Focus and blur arrive here too, and must not start a search. The target's own case setting
    // is passed back unchanged.
    if (it.kind != InputEvent::Kind::Change) return;
    target_.update([&](InputBaseState& text) {
      text.search_for(query_->value(), text.search().case_insensitive);
    });
  });
}

void SearchPanel::float_below(Container frame) {
  // Measures the frame without taking room or clicks. The bounds are shared with the overlay,
  // which is placed by them and keeps its width of 360 however narrow the field is.
  frame.child(div().absolute().inset(0).ignore_pointer().on_layout(
      [field = field_](const Bounds& now, Window&) { *field = now; }));
  frame.child(ui_base::popup::PlacedOverlay{
      .content = popover::surface(div()).width(360).child(handle(this)),
      .anchor = field_,
      .placement = {.gap = 4}});
}

void SearchPanel::bind(Container frame) {
  // Without handlers the two actions stay free for others while the target is read-only or the
  // replace row is hidden.
  if (!target_->can_edit() || !target_->search().replace_mode) return;
  frame
      .on_action<::input::ReplaceNext>(
          listener([this] { replace(&InputBaseState::replace_match); }))
      .on_action<::input::ReplaceAll>(
          listener([this] { replace(&InputBaseState::replace_all_matches); }));
}

// `change` is one of two methods of the state, for a single match or for all; both get the
// replacement as it stands now, even if empty.
void SearchPanel::replace(Change change) {
  target_.update([&](InputBaseState& it) { (it.*change)(replacement_->value()); });
}

void SearchPanel::follow_requests(Window& window) {
  uint64_t requests = target_->search().requests;
  // Stores the new number and compares the old one in one step. Without this check every render
  // would select the query and pull the focus back, so that each typed character replaced the
  // last. Several requests between two renders count as one.
  if (std::exchange(seen_requests_, requests) == requests) return;
  query_.update([&](InputBaseState& it) {
    it.set_value(target_->search().query);
    it.select_all();
    it.focus(window);
  });
}

void SearchPanel::switch_field(Window& window) {
  // With two fields, forward and backward come to the same, so Tab and Shift+Tab both end here.
  // From anywhere but the query field, or with no replace row, the query gets the focus.
  bool to_replacement = target_->search().replace_mode && query_->is_focused(window);
  (to_replacement ? replacement_ : query_).update([&](InputBaseState& it) { it.focus(window); });
}

void SearchPanel::toggle_replace(Window& window) {
  target_.update([](InputBaseState& it) { it.set_replace_mode(!it.search().replace_mode); });
  // Read after the switch: turning the row on leads to the replacement field, turning it off back
  // to the query, as the other field is no longer drawn.
  const auto& next = target_->search().replace_mode ? replacement_ : query_;
  next.update([&](InputBaseState& it) { it.focus(window); });
}

// The state is told to screen readers and also shown by a fill and a stronger colour, which
// replace those of the plain button. Callers add the click.
Container SearchPanel::toggle(ElementId id, IconName icon, SharedString name, bool is_on) {
  const auto& theme = theme::Theme::global();
  auto made = small_button(std::move(id), icon, std::move(name))
                  .toggled(is_on ? Toggled::On : Toggled::Off);
  if (is_on) made.background(theme.pressed()).text_color(theme.colors.foreground);
  return made;
}

// The button says "match case" while the state keeps the opposite, so it is lit when
// `case_insensitive` is false. A click searches again at once with the flag turned round.
Element SearchPanel::query_field() {
  return Input{.state = query_,
               .placeholder = tr("input.search"),
               .size = Size::Small,
               .suffix = toggle("case-insensitive", IconName::CaseSensitive, tr("input.match_case"),
                                !target_->search().case_insensitive)
                             .on_click(listener([this] {
                               target_.update([&](InputBaseState& it) {
                                 it.search_for(query_->value(), !it.search().case_insensitive);
                               });
                             }))};
}

Container SearchPanel::search_controls() {
  const auto& theme = theme::Theme::global();
  const auto& search = target_->search();
  size_t count = search.matches.size();
  // Makes a click handler for one direction: -1 for the match before, 1 for the next. `by` is
  // copied, as the handler runs long after this call.
  auto step = [this](int by) {
    return [this, by] { target_.update([&](InputBaseState& it) { it.step_match(by); }); };
  };
  // `current_match` counts from 0, so the first of seven reads "1/7". The least width keeps the
  // buttons from moving while short counts change.
  auto line = row().gap(6).child(
      div()
          .grow(1)
          .min_width(44)
          .text_color(count > 0 ? theme.colors.foreground : theme.colors.muted_foreground)
          .child(count > 0 ? fmt::format("{}/{}", search.current_match + 1, count)
                           : std::string("0/0")));
  // A text that can't be edited gets no switch, and so no way to the replace row from here.
  if (target_->can_edit())
    line.child(toggle("replace-mode", IconName::Replace, tr("input.replace"), search.replace_mode)
                   .on_click(listener(
                       [this](const ClickEvent&, Window& window) { toggle_replace(window); })));
  return line
      .child(small_button("prev", IconName::ChevronLeft, tr("find.previous"))
                 .disabled(count == 0)
                 .on_click(listener(step(-1))))
      .child(small_button("next", IconName::ChevronRight, tr("find.next"))
                 .disabled(count == 0)
                 .on_click(listener(step(1))))
      .child(small_button("close", IconName::Close, tr("input.close_search"))
                 .on_click(listener([this](const ClickEvent&, Window& window) {
                   target_.update([&](InputBaseState& it) { it.close_search(window); });
                 })));
}

Container SearchPanel::replace_buttons() {
  bool has_match = !target_->search().matches.empty();
  // Builds the handler for either button. `change` has to be captured by value, since the argument
  // is gone when the click comes.
  auto click = [this](Change change) {
    return [this, change](const ClickEvent&, Window& window) {
      replace(change);
      // The button may have nothing left to do.
      replacement_.update([&](InputBaseState& it) { it.focus(window); });
    };
  };
  return row()
      .gap(6)
      .child(Button{.id = "replace-one",
                    .label = tr("input.replace"),
                    .size = button::Size::Small,
                    .disabled = !has_match,
                    .on_click = listener(click(&InputBaseState::replace_match))})
      .child(Button{.id = "replace-all",
                    .label = tr("input.replace_all"),
                    .size = button::Size::Small,
                    .disabled = !has_match,
                    .on_click = listener(click(&InputBaseState::replace_all_matches))});
}

Element SearchPanel::render(Window& window) {
  // Has to come first, so that the query field below is already drawn with the requested text.
  follow_requests(window);
  const auto& theme = theme::Theme::global();
  // Both fields are equally wide, whatever stands beside them.
  constexpr float kRow = 28;
  auto fields = column().flex().min_width(0).gap(6).child(query_field());
  // The buttons keep their width and the fields take the rest. Rows of 28 match the height of a
  // Small input, and with the same gap of 6 in both columns each row of buttons lines up with its
  // field.
  auto beside = column().no_shrink().gap(6).child(search_controls().height(kRow));
  // The same condition as in `bind`, so the row and the actions for it come and go together.
  if (target_->can_edit() && target_->search().replace_mode) {
    fields.child(
        Input{.state = replacement_, .placeholder = tr("input.replace_with"), .size = Size::Small});
    beside.child(replace_buttons().height(kRow));
  }
  return row()
      .id("search-panel")
      .key_context("SearchPanel")
      .width(full())
      .no_shrink()
      .padding(6, 8)
      .gap(6)
      .text(12, 16)
      .font_family(theme.font_family)  // not that of source text
      .background(theme.colors.popover_background)
      .border_bottom(1)
      .border_color(theme.colors.border)
      .on_action<::input::Enter>(listener([this](const ::input::Enter& key) {
        // Enter in either field moves between matches, backwards with Shift; it replaces nothing,
        // even in the replacement field.
        target_.update([&](InputBaseState& it) { it.step_match(key.shift ? -1 : 1); });
      }))
      .on_action<::input::Escape>(listener([this](const ::input::Escape&, Window& it) {
        // The panel has no flag of its own for being open: Input draws it while the target's
        // search is open, so closing goes through the target.
        target_.update([&](InputBaseState& text) { text.close_search(it); });
      }))
      .on_action<::input::IndentInline>(
          listener([this](const ::input::IndentInline&, Window& it) { switch_field(it); }))
      .on_action<::input::OutdentInline>(
          listener([this](const ::input::OutdentInline&, Window& it) { switch_field(it); }))
      .on_action<::input::Replace>(
          listener([this](const ::input::Replace&, Window& it) { toggle_replace(it); }))
      .child(fields)
      .child(beside);
}

}  // namespace ui_component::input
