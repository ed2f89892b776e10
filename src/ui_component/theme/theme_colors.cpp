/*
 * Works out the full set of theme colours from a definition that may name only a few. For each
 * colour a Derivation takes the definition's text if it parses, and otherwise a fallback, which is
 * computed from other colours or taken from the built-in theme of the same mode. Results are kept
 * as they are found, so colours can ask for each other in any order. The built-in themes go
 * through the same steps once, with nothing beneath them, and then serve as the base for
 * derive_colors.
 */
#include "ui_component/theme/theme_colors.h"

#include <algorithm>
#include <array>
#include <optional>
#include <type_traits>

#include "ui_component/theme/color.h"
#include "ui_component/theme/theme_config.h"

namespace ui_component::theme {

namespace {

using framework::blend;
using framework::Fill;
using framework::Hsla;

// The two overloads let COLOR accept an expression of either type; a gradient gives its first
// stop.
Hsla solid(const Fill& fill) {
  return fill.color;
}
Hsla solid(Hsla color) {
  return color;
}

// Scales the lightness and keeps hue, saturation and opacity. A factor of 1.4 takes 0.5 to 0.7,
// while 0.8 would give 1.12 and stops at 1.
Hsla shade(Hsla color, float lightness) {
  color.l = std::clamp(color.l * lightness, 0.f, 1.f);
  return color;
}

// Limits the opacity without raising it: with a limit of 0.2, 1 becomes 0.2 and 0.1 stays. The
// stops carry opacities of their own, so a gradient needs them limited as well as `color`.
Fill with_alpha_at_most(Fill fill, float most) {
  fill.color.a = std::min(fill.color.a, most);
  for (auto& stop : fill.stops) stop.color.a = std::min(stop.color.a, most);
  return fill;
}

/// Settles each colour when it is first asked for, so their order does not matter. `fallback_NAME`
/// says what a colour is when the definition does not.
class Derivation {
 public:
  // Keeps references, so both arguments must live until run() has returned.
  Derivation(const ThemeConfig& config, const ThemeColors& base)
      : config_(config), base_(base), is_dark_(config.mode == ThemeMode::Dark) {}

  // Asks for each colour of the list once; many are settled by then because an earlier one needed
  // them.
  ThemeColors run() {
    ThemeColors colors;
#define X(type, name, key) colors.name = name();
    KELVO_THEME_COLORS(X)
#undef X
    // These lie over text.
    colors.list_active_background = with_alpha_at_most(colors.list_active_background, 0.2f);
    // The limits come after the derivation and hold for colours from the definition too: an opaque
    // selection colour ends at 0.3. The table's fallback is the list's colour before its limit, so
    // it needs a limit of its own.
    colors.table_active_background = with_alpha_at_most(colors.table_active_background, 0.2f);
    colors.selection_background = with_alpha_at_most(colors.selection_background, 0.3f);
    return colors;
  }

 private:
  // Empty if the key is missing and also if its text does not parse. The parser's message is
  // dropped, and the colour falls back as though it had not been given.
  template <class T>
  std::optional<T> written(std::string_view key) const {
    auto text = config_.colors.find(key);
    if (text == config_.colors.end()) return {};
    // Gradients are understood only for a Fill. Under the key of an Hsla the text has to be a
    // single colour.
    if constexpr (std::is_same_v<T, Fill>) {
      auto fill = parse_fill(text->second);
      return fill ? std::optional(*fill) : std::nullopt;
    } else {
      auto color = try_parse_color(text->second);
      return color ? std::optional(*color) : std::nullopt;
    }
  }

// Makes a getter and its store for each colour. The store is filled only after the fallback has
// returned, so fallbacks must not lead back to themselves: two that ask for each other would
// recurse without end. A chain is fine, as when link_hover asks for link, which asks for
// primary_background. The returned reference stays good as long as the Derivation, since a filled
// store is not changed again.
#define X(type, name, key)                                           \
  const type& name() {                                               \
    if (!name##_) {                                                  \
      auto found = written<type>(key);                               \
      name##_ = found ? std::move(*found) : type(fallback_##name()); \
    }                                                                \
    return *name##_;                                                 \
  }                                                                  \
  std::optional<type> name##_;
  // Expands to one getter per entry, each calling its fallback_NAME, so a colour added to the list
  // does not compile until it has a fallback below.
  KELVO_THEME_COLORS(X)
#undef X

#define FILL(name, ...) \
  Fill fallback_##name() { return __VA_ARGS__; }
#define COLOR(name, ...) \
  Hsla fallback_##name() { return solid(__VA_ARGS__); }

  Hsla on_background(const Fill& fill, float opacity) {
    // Fades the fill's colour and blends it with the theme's background, so a definition that
    // changes just the background also shifts the colours made here. A gradient on either side
    // counts with its first stop.
    return blend(background().color, fill.color.faded(opacity));
  }
  // For the pressed look: a lightness of 0.5 becomes 0.45 in a light theme and 0.4 in a dark one.
  Hsla active(const Fill& fill) { return shade(fill.color, is_dark_ ? 0.8f : 0.9f); }

  // Fallbacks that read `base_` are the roots: the background, foreground, border, overlay, muted
  // background, the backgrounds of the six roles and the base hues. Nearly everything else follows
  // from these. A definition that gives only "primary.background" thereby also changes the primary
  // hover and active fills, the primary button, the caret, the links and the selection. A change
  // to a root spreads in the same way, so look for its users below before altering it.
  FILL(background, base_.background)
  COLOR(foreground, base_.foreground)
  COLOR(border, base_.border)
  FILL(overlay, base_.overlay)
  FILL(muted_background, base_.muted_background)
  COLOR(muted_foreground, on_background(foreground(), 0.7f))

  // Roles
#define ROLE(role)                                                        \
  FILL(role##_background, base_.role##_background)                        \
  FILL(role##_hover_background, on_background(role##_background(), 0.9f)) \
  FILL(role##_active_background, active(role##_background()))
  ROLE(primary)
  ROLE(secondary)
  ROLE(success)
  ROLE(info)
  ROLE(warning)
  ROLE(danger)
#undef ROLE
  COLOR(primary_foreground, foreground())
  COLOR(secondary_foreground, foreground())
  COLOR(success_foreground, primary_foreground())
  COLOR(info_foreground, primary_foreground())
  COLOR(warning_foreground, primary_foreground())
  COLOR(danger_foreground, primary_foreground())
  FILL(accent_background, secondary_background())
  COLOR(accent_foreground, foreground())

  // Buttons
  FILL(button_background, is_dark_ ? Fill(input_border().faded(0.3f)) : background())
  FILL(button_hover_background, input_border().faded(0.5f))
  FILL(button_active_background, input_border().faded(0.7f))
  COLOR(button_foreground, foreground())
#define STRONG_BUTTON(role)                                           \
  FILL(button_##role##_background, role##_background())               \
  FILL(button_##role##_hover_background, role##_hover_background())   \
  FILL(button_##role##_active_background, role##_active_background()) \
  COLOR(button_##role##_foreground, role##_foreground())
  STRONG_BUTTON(primary)
  STRONG_BUTTON(secondary)
#undef STRONG_BUTTON
#define TINTED_BUTTON(role)                                                      \
  FILL(button_##role##_background, role##_background().color.faded(0.2f))        \
  FILL(button_##role##_hover_background, role##_background().color.faded(0.3f))  \
  FILL(button_##role##_active_background, role##_background().color.faded(0.4f)) \
  COLOR(button_##role##_foreground, role##_background())
  TINTED_BUTTON(success)
  TINTED_BUTTON(info)
  TINTED_BUTTON(warning)
  TINTED_BUTTON(danger)
#undef TINTED_BUTTON

  // Controls
  COLOR(input_border, border())
  COLOR(caret, primary_background())
  COLOR(ring, base_blue())
  COLOR(link, primary_background())
  COLOR(link_active, link())
  COLOR(link_hover, link())
  FILL(selection_background, primary_background().color.faded(0.3f))
  FILL(switch_background, secondary_active_background())
  FILL(switch_thumb_background, background())
  FILL(slider_background, primary_background())
  FILL(slider_thumb_background, framework::white())
  FILL(progress_bar_background, primary_background())
  FILL(scrollbar_background, background())
  FILL(scrollbar_thumb_background, foreground().faded(0.3f))
  FILL(scrollbar_thumb_hover_background, foreground().faded(0.45f))
  FILL(skeleton_background, secondary_background())

  // Surfaces
  FILL(accordion_background, background())
  FILL(popover_background, background())
  COLOR(popover_foreground, foreground())
  FILL(group_box_background, on_background(secondary_background(), is_dark_ ? 0.3f : 0.4f))
  COLOR(group_box_foreground, foreground())
  FILL(description_list_label_background, on_background(border(), 0.2f))
  COLOR(description_list_label_foreground, muted_foreground())
  COLOR(drag_border, primary_background().color.faded(0.65f))
  FILL(drop_target_background, primary_background().color.faded(0.2f))
  FILL(sidebar_background, on_background(border(), 0.15f))
  COLOR(sidebar_foreground, foreground())
  COLOR(sidebar_border, border())
  FILL(sidebar_accent_background, accent_background())
  COLOR(sidebar_accent_foreground, accent_foreground())
  FILL(sidebar_primary_background, primary_background())
  COLOR(sidebar_primary_foreground, primary_foreground())
  FILL(title_bar_background, background())
  COLOR(title_bar_border, border())
  FILL(status_bar_background, title_bar_background())
  COLOR(status_bar_border, title_bar_border())
  COLOR(window_border, border())

  // Tabs, lists and tables
  FILL(tab_bar_background, background())
  FILL(tab_bar_segmented_background, secondary_background())
  FILL(tab_background, background())
  COLOR(tab_foreground, foreground())
  FILL(tab_active_background, background())
  COLOR(tab_active_foreground, foreground())
  FILL(list_background, background())
  FILL(list_even_background, list_background())
  FILL(list_head_background, on_background(border(), 0.15f))
  FILL(list_hover_background, foreground().faded(0.07f))
  FILL(list_active_background, on_background(primary_background(), 0.1f))
  COLOR(list_active_border, primary_background().color.faded(0.6f))
  COLOR(list_highlight_foreground, base_blue())
  FILL(table_background, list_background())
  FILL(table_even_background, list_even_background())
  FILL(table_head_background, list_head_background())
  COLOR(table_head_foreground, muted_foreground())
  FILL(table_foot_background, list_head_background())
  COLOR(table_foot_foreground, muted_foreground())
  FILL(table_hover_background, list_hover_background())
  FILL(table_active_background, list_active_background())
  COLOR(table_active_border, list_active_border())
  COLOR(table_row_border, border())

  // Charts and plain colours
  COLOR(chart_1, shade(base_blue(), 1.4f))
  COLOR(chart_2, shade(base_blue(), 1.2f))
  COLOR(chart_3, base_blue())
  COLOR(chart_4, shade(base_blue(), 0.8f))
  COLOR(chart_5, shade(base_blue(), 0.6f))
  COLOR(chart_bullish, base_green())
  COLOR(chart_bearish, base_red())
  COLOR(chart_grid, border().faded(0.6f))
#define HUE(hue)                      \
  COLOR(base_##hue, base_.base_##hue) \
  COLOR(base_##hue##_light, on_background(base_##hue(), 0.8f))
  HUE(red)
  HUE(green)
  HUE(blue)
  HUE(yellow)
  HUE(magenta)
  HUE(cyan)
#undef HUE
#undef FILL
#undef COLOR

  const ThemeConfig& config_;
  // The finished colours of the built-in theme, or default-made ones while the built-in themes
  // themselves are derived. Those therefore have to write the root colours themselves.
  const ThemeColors& base_;
  bool is_dark_;
};

/// The colours of the built-in theme of a mode.
const ThemeColors& default_colors(ThemeMode mode) {
  // Made on the first call and kept for the rest of the run, so the returned reference stays good.
  // The mode serves as the index, which needs its two values to be 0 and 1.
  static const auto colors = [] {
    // Uses Derivation directly, with an empty base: derive_colors would call default_colors again
    // while this value is still being made. If several built-in themes share a mode, the last one
    // counts.
    std::array<ThemeColors, 2> made;
    for (const ThemeConfig& config : built_in_themes())
      made[static_cast<size_t>(config.mode)] = Derivation(config, {}).run();
    return made;
  }();
  return colors[static_cast<size_t>(mode)];
}

}  // namespace

// Starts afresh on each call, so a changed definition has to be passed in again. The definition's
// mode picks the base: a light one falls back on light colours, even if the dark theme is showing.
ThemeColors derive_colors(const ThemeConfig& config) {
  return Derivation(config, default_colors(config.mode)).run();
}

}  // namespace ui_component::theme
