/*
 * Holds the light and the dark default theme as one table of colour texts and builds a ThemeConfig
 * from each column. The first call of built_in_themes runs built_in once per mode, and later calls
 * hand out the same two configs. Colours stay text here: nothing in this code parses them, so a
 * misspelled one still compiles and is built into the config.
 */
#include <array>

#include "ui_component/theme/theme_config.h"

namespace ui_component::theme {

namespace {

// One colour in both modes. Keeping the two texts side by side means that a new key is given its
// light and dark value in one place.
struct Row {
  const char *key, *light, *dark;  ///< an empty text leaves the colour to be derived from others
};
// The texts follow the notation of try_parse_color: a name such as "white", a palette family with
// a step, or hex digits after "#". A part after "/" is opacity in per cent, so "neutral-200/60" is
// that step at 60 %; in eight hex digits the last two are the opacity, so "40" is 64 of 255, about
// a quarter. Keys should be unique, as built_in lets a later row replace an earlier one.
constexpr Row kColors[] = {
    {"accent.background", "neutral-100", "neutral-800"},
    {"accent.foreground", "neutral-900", "neutral-50"},
    {"accordion.background", "white", "#0a0a0a"},
    {"background", "white", "neutral-950"},
    {"border", "neutral-200", "neutral-800"},
    {"group_box.background", "#f5f5f5", "neutral-950"},
    {"group_box.foreground", "#171717", "neutral-50"},
    {"caret", "#0a0a0a", "#fafafa"},
    {"chart.1", "#93c5fd", "#93c5fd"},
    {"chart.2", "#3b82f6", "#3b82f6"},
    {"chart.3", "#2563eb", "#2563eb"},
    {"chart.4", "#1d4ed8", "#1d4ed8"},
    {"chart.5", "#1e40af", "#1e40af"},
    {"chart.bullish", "green-600", "green-600"},
    {"chart.bearish", "red-600", "red-600"},
    {"chart.grid", "neutral-200/60", "neutral-800/60"},
    {"danger.background", "red-500", "red-400"},
    {"danger.foreground", "neutral-50", "red-600"},
    {"drop_target.background", "#3b82f640", "#3b82f619"},
    {"foreground", "neutral-950", "neutral-50"},
    {"info.background", "cyan-500", "cyan-400"},
    {"info.foreground", "neutral-50", "cyan-600"},
    {"input.border", "neutral-200", "#2f2f2f"},
    {"link", "#0a0a0a", "#fafafa"},
    {"link.active", "#0a0a0a", "#d4d4d4"},
    {"link.hover", "#404040", "#ffffff"},
    {"list.background", "white", "#0a0a0a"},
    {"list.active.background", "#bfdbfe33", "#1e40af33"},
    {"list.active.border", "#60a5fa", "#1d4ed8"},
    {"list.even.background", "#fafafa", "#17171766"},
    {"list.head.background", "#fafafa", "#17171766"},
    {"list.hover.background", "#f5f5f5", ""},
    {"list.highlight.foreground", "blue-600", "blue-400"},
    {"muted.background", "neutral-100", "neutral-800"},
    {"muted.foreground", "neutral-500", "neutral-400"},
    {"popover.background", "white", "neutral-950"},
    {"popover.foreground", "neutral-950", "neutral-50"},
    {"primary.background", "neutral-900", "neutral-50"},
    {"primary.active.background", "neutral-950", "neutral-200"},
    {"primary.foreground", "neutral-50", "neutral-900"},
    {"primary.hover.background", "neutral-800", "neutral-100"},
    {"ring", "neutral-400", "neutral-500"},
    {"scrollbar.background", "#fafafa00", "#17171700"},
    {"scrollbar.thumb.background", "#a3a3a3e6", "#525252e6"},
    {"scrollbar.thumb.hover.background", "#a3a3a3", "#525252"},
    {"secondary.background", "neutral-200", "neutral-800"},
    {"secondary.active.background", "neutral-300", "#212121"},
    {"secondary.foreground", "neutral-900", "neutral-50"},
    {"secondary.hover.background", "neutral-200", "#292929"},
    {"selection.background", "#55a0fc", "#1d4ed8"},
    {"sidebar.background", "#fafafa", "#0a0a0a"},
    {"sidebar.accent.background", "#e5e5e5", "#262626"},
    {"sidebar.accent.foreground", "#171717", "#f5f5f5"},
    {"sidebar.border", "#e5e5e5", "#262626"},
    {"sidebar.foreground", "#171717", "#f5f5f5"},
    {"sidebar.primary.background", "#171717", "#f5f5f5"},
    {"sidebar.primary.foreground", "#fafafa", "#0a0a0a"},
    {"skeleton.background", "#f5f5f5", "#171717"},
    {"slider.thumb.background", "white", "#0a0a0a"},
    {"success.background", "green-500", "green-400"},
    {"success.foreground", "neutral-50", "green-600"},
    {"switch.background", "#d4d4d4", "#404040"},
    {"tab.background", "#00000000", "#00000000"},
    {"tab.active.background", "white", "#0a0a0a"},
    {"tab.active.foreground", "#171717", "#fafafa"},
    {"tab_bar.background", "#f5f5f5", "#171717"},
    {"tab_bar.segmented.background", "#f5f5f5", "#171717"},
    {"tab.foreground", "#404040", "#d4d4d4"},
    {"table.background", "white", "#0a0a0a"},
    {"table.active.background", "#bfdbfe33", ""},
    {"table.active.border", "#60a5fa", ""},
    {"table.even.background", "#fafafa", ""},
    {"table.head.background", "#fafafa", ""},
    {"table.head.foreground", "#737373", "#525252"},
    {"table.hover.background", "#f5f5f5", ""},
    {"table.row.border", "#e5e5e5b3", "#262626b3"},
    {"title_bar.background", "#F8F8F8", "#171717"},
    {"title_bar.border", "#e5e5e5", "#262626"},
    {"status_bar.background", "#F8F8F8", "#171717"},
    {"status_bar.border", "#e5e5e5", "#262626"},
    {"warning.background", "yellow-500", "yellow-400"},
    {"warning.foreground", "neutral-50", "yellow-600"},
    {"overlay", "#0000000d", "#00000033"},
    {"window.border", "#e5e5e5", "#262626"},
    {"base.blue", "blue-600", "blue-400"},
    {"base.blue.light", "blue-400", "blue-300"},
    {"base.cyan", "cyan-600", "cyan-400"},
    {"base.cyan.light", "cyan-400", "cyan-300"},
    {"base.green", "green-600", "green-400"},
    {"base.green.light", "green-400", "green-300"},
    {"base.magenta", "purple-600", "purple-400"},
    {"base.magenta.light", "purple-400", "purple-300"},
    {"base.red", "red-600", "red-400"},
    {"base.red.light", "red-400", "red-300"},
    {"base.yellow", "yellow-600", "yellow-400"},
    {"base.yellow.light", "yellow-400", "yellow-300"},
};

// Copies one column into a config marked as default. For the row "border", the light config gets
// "neutral-200" and the dark one "neutral-800" under the same key.
ThemeConfig built_in(SharedString name, ThemeMode mode) {
  ThemeConfig config{.is_default = true, .name = std::move(name), .mode = mode};
  for (const Row& row : kColors) {
    // Any mode but Dark takes the light column.
    std::string_view color = mode == ThemeMode::Dark ? row.dark : row.light;
    // A skipped row leaves its key out of the map altogether, so a reader can tell "not given"
    // from a colour. from_static suits these texts because string literals live as long as the
    // program; a text built at run time would not do here.
    if (!color.empty()) config.colors[row.key] = SharedString::from_static(color);
  }
  return config;
}

}  // namespace

// The span points into storage that lasts until the program ends, so callers may keep it, and its
// elements are const because all callers share them.
std::span<const ThemeConfig> built_in_themes() {
  // Light comes first, then dark. A static local is built on the first call, and the language
  // makes that happen once even when several threads call together.
  static const std::array<ThemeConfig, 2> themes = {built_in("Default Light", ThemeMode::Light),
                                                    built_in("Default Dark", ThemeMode::Dark)};
  return themes;
}

}  // namespace ui_component::theme
