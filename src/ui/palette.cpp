#include "ui/palette.h"

#include <algorithm>
#include <optional>

#include "ui/brand.h"
#include "ui_component/theme/theme.h"

namespace ui {

using framework::Hsla;
using Override = ui_component::theme::ThemeConfig::Override;

namespace {

struct Role {
  Hsla Palette::*role;
  const char *dark, *light;
};
constexpr Role kRoles[] = {
    {&Palette::blue, "#4b8dff", "#2f7bf6"},
    {&Palette::surface_sunken, "#141416", "#ececef"},
    {&Palette::surface_raised, "#222225", "#f6f6f7"},
    {&Palette::focus_ring_inner, "#1b1b1e", "#fbfbfc"},
    {&Palette::field_background, "#2a2a2e", "#ffffff"},
    {&Palette::surface_deep, "#111113", "#e4e4e8"},
    {&Palette::control_background, "#00000047", "#0000000d"},
    {&Palette::control_hover_background, "#ffffff12", "#18181b0f"},
    {&Palette::control_active_background, "#ffffff1f", "#18181b1c"},
    {&Palette::separator, "#2e2e33", "#e4e4e7"},
    {&Palette::marker, "#74747c", "#8e8e96"},
    {&Palette::text, "#f4f4f5", "#18181b"},
    {&Palette::text_secondary, "#b4b4bc", "#52525b"},
    {&Palette::text_muted, "#a3a3a3", "#6b6b74"},
    {&Palette::text_disabled, "#5c5c63", "#a1a1aa"},
    {&Palette::success, "#3ecf7a", "#16803c"},
    {&Palette::warning, "#f0b429", "#a15c00"},
    {&Palette::danger, "#ff6b62", "#c4231b"},
    {&Palette::info, "#6aa5ff", "#2457d6"},
    {&Palette::success_tint, "#3ecf7a24", "#16803c1a"},
    {&Palette::warning_tint, "#f0b42924", "#e08c0024"},
    {&Palette::info_tint, "#6aa5ff24", "#2457d61a"},
    {&Palette::scrim, "#0000007a", "#0000005c"},
    {&Palette::inverse_background, "#2f2f33", "#1f1f22"},
    {&Palette::inverse_text, "#f4f4f5", "#f4f4f5"},
    {&Palette::inverse_hover, "#ffffff1a", "#ffffff1a"},
    {&Palette::inverse_active, "#ffffff2e", "#ffffff2e"},
    {&Palette::inverse_danger, "#ff6b62", "#ff6b62"},
    {&Palette::on_danger, "#ffffff", "#ffffff"},
    {&Palette::segment_selected_background, "#ffffff21", "#ffffff"},
    {&Palette::thumb, "#ffffff", "#ffffff"},
    {&Palette::thumb_ring, "#0000002e", "#0000002e"},
    {&Palette::thumb_shadow, "#00000040", "#00000040"},
    {&Palette::control_raised, "#3a3a3f", "#ffffff"},
    {&Palette::surface_alt, "#2c2c30", "#e6e6ea"},
    {&Palette::shadow, "#00000040", "#0000000d"},
    {&Palette::line, "#3a3a3d", "#d9d9dc"},
    {&Palette::selected_row, "#3a3a3e", "#e4e4e7"},
    {&Palette::card, "#2a2a2e", "#ffffff"},
    {&Palette::card_ring, "#ffffff12", "#00000017"},
    {&Palette::field_line, "#55555b", "#c4c4c9"},
    {&Palette::control_line, "#ffffff1f", "#0000002b"},
    {&Palette::danger_button, "#c93a3f", "#c4231b"},
    {&Palette::danger_button_hover, "#d4484d", "#b11f18"},
    {&Palette::danger_button_active, "#b83237", "#9f1b15"},
    {&Palette::switch_track, "#55555b", "#b4b4ba"},
    {&Palette::switch_line, "#74747c", "#8e8e96"},
    {&Palette::slider_rail, "#ffffff24", "#0000001a"},
};

/// Only the long forms count.
std::optional<Hsla> brand_color(std::span<const Override> brand, std::string_view key) {
  for (auto [name, text] : brand)
    if (name == key && (text.size() == 7 || text.size() == 9)) return framework::parse_color(text);
  return {};
}

Hsla lighter(Hsla color, float by) {
  color.l = std::clamp(color.l + by, 0.f, 1.f);
  return color;
}

/// The nearest lightness at which `color` can be read on `background`.
Hsla readable_on(Hsla background, Hsla color) {
  float step = framework::luminance(background) <= 0.18f ? 0.01f : -0.01f;
  for (int i = 0; i < 100 && contrast(color, background) < 4.5f; ++i) color = lighter(color, step);
  return color;
}

}  // namespace

float contrast(Hsla color, Hsla background) {
  float a = framework::luminance(framework::blend(background, color)),
        b = framework::luminance(background);
  return (std::max(a, b) + 0.05f) / (std::min(a, b) + 0.05f);
}

Palette make_palette(bool dark, std::span<const Override> brand) {
  Palette colors;
  colors.is_dark = dark;
  for (const Role& role : kRoles)
    colors.*role.role = *framework::parse_color(dark ? role.dark : role.light);

  Hsla primary =
      brand_color(brand, "primary.background").value_or(framework::rgb(dark ? 0xcf3236 : 0xd70a0f));
  colors.primary = primary;
  colors.primary_hover = brand_color(brand, "primary.hover.background")
                             .value_or(lighter(primary, dark ? 0.04f : -0.06f));
  colors.primary_active = brand_color(brand, "primary.active.background")
                              .value_or(lighter(primary, dark ? -0.03f : -0.12f));

  Hsla near_black = framework::rgb(0x111113);
  float on_white = contrast(framework::white(), primary);
  colors.on_primary = on_white >= 4.5f || on_white >= contrast(near_black, primary)
                          ? framework::white()
                          : near_black;
  colors.primary_text =
      readable_on(colors.field_background, readable_on(colors.focus_ring_inner, primary));
  colors.primary_tint = primary.faded(dark ? 0.24f : 0.12f);

  Hsla& ring = colors.focus_ring_outer = colors.primary_text.faded(0.55f);
  auto stands_out = [&] {
    return std::ranges::all_of(
        std::initializer_list<Hsla>{colors.surface_raised, colors.focus_ring_inner,
                                    colors.field_background},
        [&](Hsla background) { return contrast(ring, background) >= 3; });
  };
  while (ring.a < 1 && !stands_out()) ring.a = std::min(ring.a + 0.05f, 1.f);
  return colors;
}

const Palette& palette(bool dark) {
  using enum ui_component::theme::ThemeMode;
  static const Palette light_colors = make_palette(false, brand::accent_colors(Light));
  static const Palette dark_colors = make_palette(true, brand::accent_colors(Dark));
  return dark ? dark_colors : light_colors;
}

const Palette& palette() {
  return palette(ui_component::theme::Theme::global().is_dark());
}

}  // namespace ui
