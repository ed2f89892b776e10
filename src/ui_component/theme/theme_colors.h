/*
 * Names the colours of a theme in a single macro list and builds the ThemeColors struct from it.
 * The list takes another macro as its argument and applies it to each entry, so one list yields
 * the fields here and, in the derivation, the getters, their stores and the loop that fills the
 * struct. That keeps type, field and key together in one line per colour. A new colour needs its
 * line in the list and a fallback in the derivation, which says what it is when a definition
 * leaves it out.
 */
#pragma once

#include "framework/color.h"

namespace ui_component::theme {

// Declared without its contents, which is enough for the reference derive_colors takes. Code that
// builds a definition or reads its members has to include theme_config.h itself.
struct ThemeConfig;

// Every colour of a theme once: type, name in the code, key in theme definitions. A Fill may be a
// gradient; its `color` is then that of its first stop.
#define KELVO_THEME_COLORS(X)                                                       \
  X(Fill, accent_background, "accent.background")                                   \
  X(Hsla, accent_foreground, "accent.foreground")                                   \
  X(Fill, accordion_background, "accordion.background")                             \
  X(Fill, background, "background")                                                 \
  X(Hsla, border, "border")                                                         \
  X(Fill, button_background, "button.background")                                   \
  X(Fill, button_active_background, "button.active.background")                     \
  X(Hsla, button_foreground, "button.foreground")                                   \
  X(Fill, button_hover_background, "button.hover.background")                       \
  X(Fill, button_danger_background, "button.danger.background")                     \
  X(Fill, button_danger_active_background, "button.danger.active.background")       \
  X(Hsla, button_danger_foreground, "button.danger.foreground")                     \
  X(Fill, button_danger_hover_background, "button.danger.hover.background")         \
  X(Fill, button_info_background, "button.info.background")                         \
  X(Fill, button_info_active_background, "button.info.active.background")           \
  X(Hsla, button_info_foreground, "button.info.foreground")                         \
  X(Fill, button_info_hover_background, "button.info.hover.background")             \
  X(Fill, button_primary_background, "button.primary.background")                   \
  X(Fill, button_primary_active_background, "button.primary.active.background")     \
  X(Hsla, button_primary_foreground, "button.primary.foreground")                   \
  X(Fill, button_primary_hover_background, "button.primary.hover.background")       \
  X(Fill, button_secondary_background, "button.secondary.background")               \
  X(Fill, button_secondary_active_background, "button.secondary.active.background") \
  X(Hsla, button_secondary_foreground, "button.secondary.foreground")               \
  X(Fill, button_secondary_hover_background, "button.secondary.hover.background")   \
  X(Fill, button_success_background, "button.success.background")                   \
  X(Fill, button_success_active_background, "button.success.active.background")     \
  X(Hsla, button_success_foreground, "button.success.foreground")                   \
  X(Fill, button_success_hover_background, "button.success.hover.background")       \
  X(Fill, button_warning_background, "button.warning.background")                   \
  X(Fill, button_warning_active_background, "button.warning.active.background")     \
  X(Hsla, button_warning_foreground, "button.warning.foreground")                   \
  X(Fill, button_warning_hover_background, "button.warning.hover.background")       \
  X(Fill, group_box_background, "group_box.background")                             \
  X(Hsla, group_box_foreground, "group_box.foreground")                             \
  X(Hsla, caret, "caret")                                                           \
  X(Hsla, chart_1, "chart.1")                                                       \
  X(Hsla, chart_2, "chart.2")                                                       \
  X(Hsla, chart_3, "chart.3")                                                       \
  X(Hsla, chart_4, "chart.4")                                                       \
  X(Hsla, chart_5, "chart.5")                                                       \
  X(Hsla, chart_bullish, "chart.bullish")                                           \
  X(Hsla, chart_bearish, "chart.bearish")                                           \
  X(Hsla, chart_grid, "chart.grid")                                                 \
  X(Fill, danger_background, "danger.background")                                   \
  X(Fill, danger_active_background, "danger.active.background")                     \
  X(Hsla, danger_foreground, "danger.foreground")                                   \
  X(Fill, danger_hover_background, "danger.hover.background")                       \
  X(Fill, description_list_label_background, "description_list.label.background")   \
  X(Hsla, description_list_label_foreground, "description_list.label.foreground")   \
  X(Hsla, drag_border, "drag.border")                                               \
  X(Fill, drop_target_background, "drop_target.background")                         \
  X(Hsla, foreground, "foreground")                                                 \
  X(Fill, info_background, "info.background")                                       \
  X(Fill, info_active_background, "info.active.background")                         \
  X(Hsla, info_foreground, "info.foreground")                                       \
  X(Fill, info_hover_background, "info.hover.background")                           \
  X(Hsla, input_border, "input.border")                                             \
  X(Hsla, link, "link")                                                             \
  X(Hsla, link_active, "link.active")                                               \
  X(Hsla, link_hover, "link.hover")                                                 \
  X(Fill, list_background, "list.background")                                       \
  X(Fill, list_active_background, "list.active.background")                         \
  X(Hsla, list_active_border, "list.active.border")                                 \
  X(Fill, list_even_background, "list.even.background")                             \
  X(Fill, list_head_background, "list.head.background")                             \
  X(Fill, list_hover_background, "list.hover.background")                           \
  X(Hsla, list_highlight_foreground, "list.highlight.foreground")                   \
  X(Fill, muted_background, "muted.background")                                     \
  X(Hsla, muted_foreground, "muted.foreground")                                     \
  X(Fill, popover_background, "popover.background")                                 \
  X(Hsla, popover_foreground, "popover.foreground")                                 \
  X(Fill, primary_background, "primary.background")                                 \
  X(Fill, primary_active_background, "primary.active.background")                   \
  X(Hsla, primary_foreground, "primary.foreground")                                 \
  X(Fill, primary_hover_background, "primary.hover.background")                     \
  X(Fill, progress_bar_background, "progress.bar.background")                       \
  X(Hsla, ring, "ring")                                                             \
  X(Fill, scrollbar_background, "scrollbar.background")                             \
  X(Fill, scrollbar_thumb_background, "scrollbar.thumb.background")                 \
  X(Fill, scrollbar_thumb_hover_background, "scrollbar.thumb.hover.background")     \
  X(Fill, secondary_background, "secondary.background")                             \
  X(Fill, secondary_active_background, "secondary.active.background")               \
  X(Hsla, secondary_foreground, "secondary.foreground")                             \
  X(Fill, secondary_hover_background, "secondary.hover.background")                 \
  X(Fill, selection_background, "selection.background")                             \
  X(Fill, sidebar_background, "sidebar.background")                                 \
  X(Fill, sidebar_accent_background, "sidebar.accent.background")                   \
  X(Hsla, sidebar_accent_foreground, "sidebar.accent.foreground")                   \
  X(Hsla, sidebar_border, "sidebar.border")                                         \
  X(Hsla, sidebar_foreground, "sidebar.foreground")                                 \
  X(Fill, sidebar_primary_background, "sidebar.primary.background")                 \
  X(Hsla, sidebar_primary_foreground, "sidebar.primary.foreground")                 \
  X(Fill, skeleton_background, "skeleton.background")                               \
  X(Fill, slider_background, "slider.background")                                   \
  X(Fill, slider_thumb_background, "slider.thumb.background")                       \
  X(Fill, success_background, "success.background")                                 \
  X(Hsla, success_foreground, "success.foreground")                                 \
  X(Fill, success_hover_background, "success.hover.background")                     \
  X(Fill, success_active_background, "success.active.background")                   \
  X(Fill, switch_background, "switch.background")                                   \
  X(Fill, switch_thumb_background, "switch.thumb.background")                       \
  X(Fill, tab_background, "tab.background")                                         \
  X(Fill, tab_active_background, "tab.active.background")                           \
  X(Hsla, tab_active_foreground, "tab.active.foreground")                           \
  X(Fill, tab_bar_background, "tab_bar.background")                                 \
  X(Fill, tab_bar_segmented_background, "tab_bar.segmented.background")             \
  X(Hsla, tab_foreground, "tab.foreground")                                         \
  X(Fill, table_background, "table.background")                                     \
  X(Fill, table_active_background, "table.active.background")                       \
  X(Hsla, table_active_border, "table.active.border")                               \
  X(Fill, table_even_background, "table.even.background")                           \
  X(Fill, table_head_background, "table.head.background")                           \
  X(Hsla, table_head_foreground, "table.head.foreground")                           \
  X(Fill, table_foot_background, "table.foot.background")                           \
  X(Hsla, table_foot_foreground, "table.foot.foreground")                           \
  X(Fill, table_hover_background, "table.hover.background")                         \
  X(Hsla, table_row_border, "table.row.border")                                     \
  X(Fill, title_bar_background, "title_bar.background")                             \
  X(Hsla, title_bar_border, "title_bar.border")                                     \
  X(Fill, status_bar_background, "status_bar.background")                           \
  X(Hsla, status_bar_border, "status_bar.border")                                   \
  X(Fill, warning_background, "warning.background")                                 \
  X(Fill, warning_active_background, "warning.active.background")                   \
  X(Fill, warning_hover_background, "warning.hover.background")                     \
  X(Hsla, warning_foreground, "warning.foreground")                                 \
  X(Fill, overlay, "overlay")                                                       \
  X(Hsla, window_border, "window.border")                                           \
  X(Hsla, base_red, "base.red")                                                     \
  X(Hsla, base_red_light, "base.red.light")                                         \
  X(Hsla, base_green, "base.green")                                                 \
  X(Hsla, base_green_light, "base.green.light")                                     \
  X(Hsla, base_blue, "base.blue")                                                   \
  X(Hsla, base_blue_light, "base.blue.light")                                       \
  X(Hsla, base_yellow, "base.yellow")                                               \
  X(Hsla, base_yellow_light, "base.yellow.light")                                   \
  X(Hsla, base_magenta, "base.magenta")                                             \
  X(Hsla, base_magenta_light, "base.magenta.light")                                 \
  X(Hsla, base_cyan, "base.cyan")                                                   \
  X(Hsla, base_cyan_light, "base.cyan.light")

// A plain set of values with no link to the definition it came from: changing one field does not
// move the colours that were derived from it. To have the others follow, change the definition and
// call derive_colors again. The backgrounds and the overlay are of type Fill and may hold a
// gradient; text, borders, the caret, links, charts and base hues are a single Hsla. Code that
// needs one colour from a Fill takes its `color`. A default-made set is no usable theme by itself;
// it serves as the empty base when the built-in themes are derived.
struct ThemeColors {
  using Fill = framework::Fill;
  using Hsla = framework::Hsla;
// Uses the type and the name and drops the key, so X(Fill, overlay, "overlay") becomes `Fill
// overlay;`. The type is looked up where the list is expanded, which is why the struct has the two
// aliases above; another place that expands the list with types needs Fill and Hsla in reach as
// well. X is undefined again right after use, so that the next place can give it a meaning of its
// own.
#define X(type, name, key) type name;
  // The fields stand in the order of the list, and the comparison below covers them all, so a new
  // entry is compared without further work. Moving an entry changes the layout of the struct but
  // not the colours, since the derivation settles each one on demand. The key must be written out
  // for each entry because it does not follow from the name: `tab_bar_background` has
  // "tab_bar.background", but `progress_bar_background` has "progress.bar.background". Changing a
  // key makes definitions that use the old one fall back for that colour without an error from the
  // derivation.
  KELVO_THEME_COLORS(X)
#undef X
  bool operator==(const ThemeColors&) const = default;
};

/// The colours of a definition. What it leaves out follows from the others, or comes from the
/// built-in theme of its mode.
ThemeColors derive_colors(const ThemeConfig& config);

}  // namespace ui_component::theme
