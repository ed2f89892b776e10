#pragma once

#include "framework/color.h"
#include "ui_component/theme/theme_config.h"

namespace ui {

/// The colours of the application's widgets:
///   const Palette& colors = palette();
///   row().background(colors.surface_sunken).text_color(colors.text)
struct Palette {
  using Hsla = framework::Hsla;

  Hsla primary;
  Hsla primary_hover;
  Hsla primary_active;
  Hsla on_primary;
  Hsla primary_text;      ///< the brand's red for text: readable on every surface
  Hsla primary_tint;      ///< behind selected things
  Hsla focus_ring_outer;  ///< around what has the focus; inside it lies `focus_ring_inner`
  Hsla blue;
  Hsla surface_sunken;  ///< bars and panels
  Hsla surface_raised;
  Hsla focus_ring_inner;  ///< also the background of windows
  Hsla field_background;  ///< fields and cards
  Hsla surface_deep;
  Hsla control_background;
  Hsla control_hover_background;
  Hsla control_active_background;
  Hsla separator;
  Hsla marker;  ///< lines of empty controls
  Hsla text;
  Hsla text_secondary;
  Hsla text_muted;
  Hsla text_disabled;
  Hsla success;
  Hsla warning;
  Hsla danger;
  Hsla info;
  Hsla success_tint;
  Hsla warning_tint;
  Hsla info_tint;
  Hsla scrim;               ///< behind dialogs
  Hsla inverse_background;  ///< this and the next five: surfaces that are dark in both modes
  Hsla inverse_text;
  Hsla inverse_hover;
  Hsla inverse_active;
  Hsla inverse_danger;
  Hsla on_danger;
  Hsla segment_selected_background;
  Hsla thumb;  ///< knobs of switches and sliders
  Hsla thumb_ring;
  Hsla thumb_shadow;
  Hsla control_raised;  ///< secondary buttons
  Hsla surface_alt;
  Hsla shadow;
  bool is_dark = false;

  // Controls beyond the common roles
  Hsla line;  ///< inside content
  Hsla selected_row;
  Hsla card;
  Hsla card_ring;     ///< the line around a card
  Hsla field_line;    ///< around text fields
  Hsla control_line;  ///< around secondary buttons and drop-downs
  Hsla danger_button, danger_button_hover, danger_button_active;
  Hsla switch_track, switch_line;  ///< off
  Hsla slider_rail;
};

/// That of the current theme's mode.
const Palette& palette();
const Palette& palette(bool dark);

/// The palette of a mode with these brand colours, from "primary.background" and its shades.
Palette make_palette(bool dark, std::span<const ui_component::theme::ThemeConfig::Override> brand);

/// How well `color` can be told from an opaque `background`: 1 to 21. Text needs 4.5, controls 3.
float contrast(framework::Hsla color, framework::Hsla background);

}  // namespace ui
