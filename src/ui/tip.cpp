#include "ui/tip.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/tooltip.h"
#include "ui/palette.h"
#include "ui_component/theme/theme.h"

namespace ui {

using namespace framework;

namespace {

constexpr float kWidest = 300;
constexpr float kPadding = 11;

float width_of(const SharedString& text, float size, float weight, const Window& window) {
  if (text.empty()) return 0;
  Font font = window.text_style().font;
  font.weight = weight;
  TextRun run{.length = text.size(), .font = font};
  return app().text_system().shape_line(text, size, std::span(&run, 1)).width();
}

SharedString text_of(const KeyBinding* binding) {
  if (!binding) return {};
  std::string keys;
  for (const KeyStroke& stroke : binding->strokes) {
    if (!keys.empty()) keys += " ";
    keys += stroke.display();
  }
  return keys;
}

}  // namespace

SharedString keys_of(const AnyAction& action, const Window& window) {
  return text_of(action ? window.binding_for(action) : nullptr);
}

SharedString keys_of(const AnyAction& action, const Window& window, const FocusHandle& from) {
  return text_of(action ? window.binding_from(from, action) : nullptr);
}

Element Kbd::render(Window&) const {
  const Palette& colors = palette();
  return row()
      .no_shrink()
      .height(18)
      .padding_x(5)
      .radius(4)
      .background(color ? color->faded(0.2f) : colors.control_background)
      .text(12, 18)
      .font_weight(500)
      .text_color(color.value_or(colors.text_secondary))
      .no_wrap()
      .child(keys);
}

namespace {

/// The tooltip that a window shows, or showed last.
struct LastTip {
  SharedString title;
  Size size, from;
  Instant begins, seen;
};

}  // namespace

Element Tip::render(Window& window) const {
  return card(window);
}

Element Tip::operator()(Window& window) const {
  constexpr Duration kSlide = 200ms, kPause = 100ms;
  Element measured = card(window);
  Size size = measured.layout_as_root({}, window);
  auto& last = window.value<LastTip>();
  Instant now = window.frame_time();
  bool goes_on = now - last.seen < kPause;
  if (!goes_on || last.title != title)
    last = {.title = title, .size = {}, .from = goes_on ? last.size : size, .begins = now};
  float time =
      std::chrono::duration<float>(now - last.begins) / std::chrono::duration<float>(kSlide);
  float part = app().reduced_motion() ? 1 : ease_in_out(std::clamp(time, 0.f, 1.f));
  last.seen = now;
  last.size = {last.from.width + (size.width - last.from.width) * part,
               last.from.height + (size.height - last.from.height) * part};
  if (part >= 1 || last.from == size) return card(window);
  return card(window).width(last.size.width).height(last.size.height).clip();
}

Container Tip::card(Window& window) const {
  const Palette& colors = palette();
  SharedString keys = shortcut.empty() ? keys_of(action, window) : shortcut;
  SharedString other =
      also_called.empty() ? SharedString() : tr("tip.also_called", {{"name", also_called}});

  float width = width_of(title, 13, 600, window);
  if (!keys.empty()) width += 8 + 10 + width_of(keys, 12, 500, window);
  width = std::max({width, width_of(detail, 12, 400, window), width_of(other, 12, 400, window)});
  width = std::min(std::ceil(width) + 1 + 2 * kPadding, kWidest);

  auto inside = div().width(width).no_shrink().padding(9, kPadding).text_color(colors.text);
  auto head =
      row().gap(8).child(div().flex().min_width(0).text(13, 18).font_weight(600).child(title));
  if (!keys.empty()) head.child(Kbd{keys});
  inside.child(head);
  if (!detail.empty())
    inside.child(div().margin_top(3).text(12, 16).text_color(colors.text_secondary).child(detail));
  if (!other.empty())
    inside.child(div().margin_top(4).text(12, 16).text_color(colors.text_muted).child(other));

  auto card = div()
                  .radius(8)
                  .background(colors.field_background)
                  .shadow(ui_component::theme::Theme::global().popover_shadow());
  if (const auto& on_way = window.value<TooltipSize>().on_way)
    card.size(on_way->width, on_way->height).clip();
  return card.child(inside);
}

}  // namespace ui
