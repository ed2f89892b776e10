/*
 * Shows choices as rows below one another, where the list and not the row holds the focus. Keys
 * reach choice_column(), which works out the next index with choice_by_key(); clicks come from the
 * single rows. Both end in on_choose with an index, and the mark moves once the owner renders with
 * a new selected.
 */
#include "ui/choice_rows.h"

#include "framework/elements.h"
#include "ui/choice_keys.h"
#include "ui/palette.h"
#include "ui_component/control.h"

namespace ui::widgets {

using namespace framework;

Container choice_column(ElementId id, SharedString name, const FocusHandle& focus,
                        std::optional<size_t> selected, size_t count,
                        ui_component::Handler<size_t, Window&> on_choose) {
  return column()
      .id(std::move(id))
      .radius(6)
      .track_focus(focus)
      .focusable()
      .focused(style().shadow(ui_component::focus_ring()))
      .role(Role::List)
      .label(std::move(name))
      .on_key_down([=](const KeyDownEvent& event, Window& window) {
        // With nothing selected, keys count from 0: Down goes to 1, while Up and Home go to 0.
        const auto next = choice_by_key(event.stroke, selected.value_or(0), count);
        // At either end the index stays the same, so the key is not used up and travels on. With
        // nothing selected, 0 still counts as new.
        if (!next || next == selected) return;
        on_choose(*next, window);
        window.stop_propagation();
      });
}

Element ChoiceRows::render(Window& window) const {
  const Palette& colors = palette();
  FocusHandle focus = ui_component::focus_of(id, window);
  // The margin of -8 undoes the rows' side padding of 8, so their text lines up with what
  // surrounds the list.
  auto list =
      choice_column(id, name, focus, selected, options.size(), on_choose).gap(2).margin_x(-8);
  for (size_t i = 0; i < options.size(); ++i) {
    const Option& option = options[i];
    bool is_selected = i == selected;
    auto line =
        row()
            .id({"choice", i})
            .min_height(44)
            .padding(4, 8)
            .gap(10)
            .radius(6)
            .role(Role::RadioButton)
            .label(option.label)
            .description(option.detail)
            .toggled(is_selected ? Toggled::On : Toggled::Off)
            .position_in_set(static_cast<uint32_t>(i + 1), static_cast<uint32_t>(options.size()))
            .on_press([focus](const PressEvent&, Window& at) {
              // The keys are handled on the list, so a press on a row has to bring the focus there
              // for the arrows to work afterwards.
              focus.focus(at);
              at.prevent_default();
            })
            .on_click([i, choose = on_choose](const ClickEvent&, Window& at) { choose(i, at); });
    if (is_selected)
      line.background(colors.selected_row);
    else
      line.hover(style().background(colors.text.with_alpha(0.04f)));
    if (!option.icon.empty()) line.child(svg(option.icon).size(16).no_shrink());
    auto text = column().flex().min_width(0).child(div().font_weight(500).child(option.label));
    if (!option.detail.empty())
      text.child(div().text(12, 16).text_color(colors.text_muted).child(option.detail));
    line.child(text);
    if (is_selected)
      line.child(svg("icons/check.svg").size(16).no_shrink().text_color(colors.primary_text));
    list.child(line);
  }
  return list;
}

}  // namespace ui::widgets
