#include "ui/segmented.h"

#include <algorithm>

#include "framework/elements.h"
#include "framework/window.h"
#include "ui/choice_keys.h"
#include "ui/palette.h"
#include "ui_component/control.h"

namespace ui::components::segmented {

using namespace framework;

Element SegmentedControl::render(Window& window) const {
  const Palette& colors = palette();
  float padding = !compact ? 12 : full_width ? 4 : 9;  // full width shares out what is left
  float widest = 0, all = 0;
  for (const SegmentOption& option : options) {
    float width = (option.icon.empty() ? 0 : 16) + (option.label.empty() ? 0 : 24) + 2 * padding;
    if (!option.icon.empty() && !option.label.empty()) width += 6;
    widest = std::max(widest, width);
    all += width + 2;
  }

  FocusHandle focus = ui_component::focus_of(id, window);
  auto track = row()
                   .id(id)
                   .min_width(wrap ? widest + 4 : all + 2)
                   .padding(2)
                   .gap(2)
                   .radius(8)
                   .background(colors.control_background)
                   .focusable()
                   .track_focus(focus)
                   .focused(style().shadow(ui_component::focus_ring()))
                   .role(Role::TabList)
                   .label(name)
                   .on_key_down([selected = selected, count = options.size(), change = on_change](
                                    const KeyDownEvent& event, Window& window) {
                     auto next = choice_by_key(event.stroke, selected, count);
                     if (!next || *next == selected) return;
                     change(*next, window);
                     window.stop_propagation();
                   });
  if (wrap) track.wrap();
  if (stacked) track.flex_column().align_items(Align::Stretch).min_width(0);
  if (full_width) track.width(full());

  for (size_t i = 0; i < options.size(); ++i) {
    const SegmentOption& option = options[i];
    bool is_selected = i == selected;
    auto segment =
        row()
            .id({"segment", i})
            .padding(4, padding)
            .gap(6)
            .justify(Justify::Center)
            .radius(6)
            .text(compact ? 12 : 13, compact ? 16 : 18)
            .font_weight(500)
            .no_wrap()
            .text_color(is_selected ? colors.text : colors.text_secondary)
            .role(Role::Tab)
            .label(!option.label.empty() ? option.label
                   : option.tooltip      ? option.tooltip->title
                                         : SharedString())
            .selected(is_selected)
            .position_in_set(static_cast<uint32_t>(i + 1), static_cast<uint32_t>(options.size()));
    if (full_width && !stacked) segment.grow();
    if (stacked) segment.justify(Justify::Start).padding(6, 7).gap(8);
    if (is_selected) {
      segment.background(colors.segment_selected_background);
      if (!colors.is_dark)
        segment.shadow({{.spread = 1, .color = black(0.05f)},
                        {.offset = {0, 1}, .blur = 2, .color = black(0.06f)}});
    } else {
      segment.cursor(Cursor::PointingHand).hover(style().text_color(colors.text));
    }
    if (!option.icon.empty()) segment.child(svg(option.icon).size(16));
    if (!option.label.empty()) segment.child(div().min_width(0).child(option.label));
    if (option.tooltip) segment.tooltip(*option.tooltip);
    segment.on_press(
        [i, is_selected, focus, change = on_change](const PressEvent&, Window& window) {
          focus.focus(window);
          window.prevent_default();
          if (!is_selected) change(i, window);
        });
    segment.on_click([i, is_selected, change = on_change](const ClickEvent& event, Window& window) {
      // A press has chosen it already; a screen reader only clicks.
      if (event.source == ClickEvent::Source::Accessibility && !is_selected) change(i, window);
    });
    track.child(segment);
  }
  return track;
}

}  // namespace ui::components::segmented
