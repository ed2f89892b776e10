#pragma once

#include <vector>

#include "framework/app.h"
#include "framework/global.h"
#include "framework/style.h"
#include "ui_base/motion/transition.h"
#include "ui_base/theme.h"
#include "ui_component/theme/theme_colors.h"
#include "ui_component/theme/theme_config.h"

namespace ui_component::theme {

/// One rhythm for everything that moves.
struct ThemeMotion {
  using Easing = ui_base::motion::Easing;
  using Spring = ui_base::motion::SpringConfig;

  Duration duration_none = 0ms;
  Duration duration_short = 120ms;
  Duration duration_medium = 180ms;
  Duration duration_long = 280ms;
  Spring spring_smooth{.period = 180ms, .damping_ratio = 1, .rest_threshold = 0.001f};
  Spring spring_bouncy{.period = 280ms, .damping_ratio = 0.85f, .rest_threshold = 0.1f};
  Easing easing_decelerate = Easing::cubic_bezier(0.16f, 1, 0.3f, 1);
  Easing easing_accelerate = Easing::cubic_bezier(0.4f, 0, 1, 1);
  Easing easing_standard = Easing::cubic_bezier(0.2f, 0, 0, 1);
  float dialog_slide = 1.5f;  ///< how far a dialog slides in, in rem

  /// For values of controls: `ValueTransition::animate(id, "value", x, theme.motion.value(), ...)`.
  ui_base::motion::TransitionTiming value() const {
    return {.duration = duration_medium, .easing = easing_standard};
  }
};

/// The look of the ready-made views, and of most others:
///   const auto& theme = Theme::global();
///   div().background(theme.colors.popover_background).text_color(theme.colors.foreground)
/// Take it anew in every render.
struct Theme {
  static const Theme& global() { return framework::global<Theme>(); }
  /// Changes the theme and redraws everything: `Theme::update([](Theme& it) { it.radius = 4; });`
  static void update(const std::function<void(Theme&)>& f);

  ThemeColors colors;
  ThemeMode mode = ThemeMode::Light;
  SharedString font_family = ".SystemUIFont";
  SharedString mono_font_family = "monospace";
  float font_size = 13;
  float mono_font_size = 13;
  float radius = 6;         ///< of controls and rows
  float large_radius = 12;  ///< of dialogs
  float window_radius = 0;
  bool shadow = true;
  ui_base::theme::ScrollbarShow scrollbar_show = ui_base::theme::ScrollbarShow::WhileScrolling;
  ThemeMotion motion;

  /// The definitions for the two modes; never empty.
  ThemeConfigPtr light, dark;

  bool is_dark() const { return mode == ThemeMode::Dark; }

  // Looks that follow from the colours
  framework::Hsla hover() const { return colors.foreground.with_alpha(0.07f); }
  framework::Hsla pressed() const { return colors.foreground.with_alpha(0.12f); }
  float menu_radius() const { return radius + 4; }  ///< of menus and popovers
  std::vector<framework::BoxShadow> popover_shadow() const;
  std::vector<framework::BoxShadow> card_shadow() const;  ///< of cards that float over content
};

/// Puts the definition's values into `theme`.
void apply_config(Theme& theme, ThemeConfigPtr config);
/// Switches between light and dark; applies the definition of that mode anew in any case.
void apply_theme_mode(ThemeMode mode);
/// Themes of the application's own in place of the built-in ones.
void set_theme_configs(ThemeConfig light, ThemeConfig dark);

/// The user's choice of light and dark.
enum class AppearanceSetting : uint8_t { FollowSystem, Light, Dark };
AppearanceSetting appearance();
void set_appearance(AppearanceSetting setting);
/// Switches the mode if the desktop has switched and the user lets it decide.
void follow_system_appearance();
/// Takes over what has become of the current definitions in the registry.
void reload_from_registry();

}  // namespace ui_component::theme
