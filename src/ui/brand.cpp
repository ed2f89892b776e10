#include "ui/brand.h"

#include <vector>

#include "ui/palette.h"
#include "ui_component/theme/theme.h"

namespace ui::brand {

using ui_component::theme::ThemeConfig;
using ui_component::theme::ThemeMode;
using ui_component::theme::ThemeRegistry;

namespace {

constexpr Override kLightAccent[] = {
    {"primary.background", "#d70a0f"},
    {"primary.hover.background", "#c2090d"},
    {"primary.active.background", "#ad080c"},
    {"primary.foreground", "#ffffff"},
    {"ring", "#d70a0f80"},
    {"selection.background", "#d70a0f29"},
};
constexpr Override kDarkAccent[] = {
    {"primary.background", "#cf3236"},
    {"primary.hover.background", "#d93a3e"},
    {"primary.active.background", "#c42d31"},
    {"primary.foreground", "#ffffff"},
    {"ring", "#e0474b99"},
    {"selection.background", "#cf32364d"},
};

constexpr Override kLight[] = {
    {"overlay", "#0000005c"},
    {"border", "#d9d9dc"},
    {"input.border", "#c4c4c9"},
    {"muted.foreground", "#6b6b74"},
    {"title_bar.background", "#f4f4f5"},
    {"title_bar.border", "#d9d9dc"},
    {"status_bar.background", "#f4f4f5"},
    {"status_bar.border", "#d9d9dc"},
    {"sidebar.background", "#f4f4f5"},
    {"sidebar.border", "#d9d9dc"},
    {"sidebar.accent.background", "#e4e4e7"},
    {"window.border", "#c4c4c9"},
    // Readable with white on them, and as icons on white
    {"info.background", "#2457d6"},
    {"success.background", "#16803c"},
    {"warning.background", "#a15c00"},
    {"danger.background", "#c4231b"},
    {"danger.foreground", "#ffffff"},
    {"danger.hover.background", "#b11f18"},
    {"danger.active.background", "#9f1b15"},
    {"button.danger.background", "#c4231b"},
    {"button.danger.foreground", "#ffffff"},
    {"button.danger.hover.background", "#b11f18"},
    {"button.danger.active.background", "#9f1b15"},
    {"switch.background", "#b4b4ba"},
    {"switch.thumb.background", "#ffffff"},
    {"slider.background", "#52525b"},
    {"slider.thumb.background", "#ffffff"},
};
constexpr Override kDark[] = {
    {"overlay", "#0000007a"},
    {"background", "#1e1e20"},
    {"border", "#3a3a3d"},
    {"input.border", "#55555b"},
    {"popover.background", "#28282b"},
    {"muted.background", "#323235"},
    {"muted.foreground", "#a3a3a3"},
    {"accent.background", "#323235"},
    {"secondary.background", "#323235"},
    {"secondary.hover.background", "#3a3a3e"},
    {"secondary.active.background", "#44444a"},
    {"title_bar.background", "#2a2a2d"},
    {"title_bar.border", "#0e0e0f"},
    {"status_bar.background", "#2a2a2d"},
    {"status_bar.border", "#0e0e0f"},
    {"sidebar.background", "#2a2a2d"},
    {"sidebar.border", "#0e0e0f"},
    {"sidebar.accent.background", "#3a3a3e"},
    {"window.border", "#3a3a3d"},
    {"info.background", "#6aa5ff"},
    {"success.background", "#3ecf7a"},
    {"warning.background", "#f0b429"},
    {"danger.background", "#c93a3f"},
    {"danger.foreground", "#ffffff"},
    {"danger.hover.background", "#d4484d"},
    {"danger.active.background", "#b83237"},
    {"button.danger.background", "#c93a3f"},
    {"button.danger.foreground", "#ffffff"},
    {"button.danger.hover.background", "#d4484d"},
    {"button.danger.active.background", "#b83237"},
    {"switch.background", "#55555b"},
    {"switch.thumb.background", "#ffffff"},
    {"slider.background", "#b4b4bc"},
    {"slider.thumb.background", "#ffffff"},
    // The kit's are near black: on this background they look like holes.
    {"accordion.background", "#1e1e20"},
    {"group_box.background", "#252528"},
    {"skeleton.background", "#323235"},
    {"list.background", "#1e1e20"},
    {"list.even.background", "#252528"},
    {"list.head.background", "#2a2a2d"},
    {"table.background", "#1e1e20"},
    {"table.head.foreground", "#a3a3a3"},
    {"table.row.border", "#3a3a3d"},
    {"tab_bar.background", "#2a2a2d"},
    {"tab_bar.segmented.background", "#2a2a2d"},
    {"tab.active.background", "#3a3a3e"},
};

ThemeConfig branded(ThemeMode mode, SharedString name) {
  auto accent = accent_colors(mode);
  std::vector<Override> colors;
  if (mode == ThemeMode::Dark)
    colors.assign(std::begin(kDark), std::end(kDark));
  else
    colors.assign(std::begin(kLight), std::end(kLight));
  colors.insert(colors.end(), accent.begin(), accent.end());
  // A thin line needs more contrast than a filled button.
  colors.push_back({"caret", mode == ThemeMode::Dark ? "#de7073" : "#d70a0f"});
  // One focus ring in the whole program, which can be seen on every surface.
  std::string ring = color_text(make_palette(mode == ThemeMode::Dark, accent).focus_ring_outer);
  colors.push_back({"ring", ring});
  return ThemeRegistry::global().default_config(mode)->with_overrides(colors, std::move(name));
}

}  // namespace

std::span<const Override> accent_colors(ThemeMode mode) {
  if (mode == ThemeMode::Dark) return kDarkAccent;
  return kLightAccent;
}

void install_themes(SharedString name) {
  ui_component::theme::set_theme_configs(branded(ThemeMode::Light, name),
                                         branded(ThemeMode::Dark, name));
}

}  // namespace ui::brand
