/*
 * Keeps the global Theme and carries its changes to the unstyled primitives and the windows.
 * Changes go through Theme::update, which runs the edit, rebuilds the primitives' own theme from
 * the result and then asks for a redraw. Switching the mode, setting own definitions and reloading
 * all end in apply_config, which turns a definition into values. The user's choice of appearance
 * is a global of its own. The Theme is put in place by the first apply_theme_mode, so that call,
 * or set_appearance which ends in it, comes before the other changes.
 */
#include "ui_component/theme/theme.h"

namespace ui_component::theme {

using framework::black;
using framework::BoxShadow;
using framework::white;

namespace {

/// Those of the built-in theme where a theme says nothing of source text.
std::shared_ptr<const HighlightThemeStyle> highlight_of(const ThemeConfigPtr& config,
                                                        ThemeMode mode) {
  // Points at the member but shares ownership of the whole definition, which thus lives as long as
  // the highlight is in use.
  if (config && config->highlight) return {config, &*config->highlight};
  // The pointer made here owns nothing, so it relies on the built-in themes staying where they
  // are. The first one of the mode that has a highlight wins.
  for (const ThemeConfig& it : built_in_themes())
    if (it.mode == mode && it.highlight) return {std::shared_ptr<void>(), &*it.highlight};
  return nullptr;
}

/// The unstyled primitives follow the theme.
void sync_kit_theme(const Theme& theme) {
  const ThemeColors& colors = theme.colors;
  // Built from scratch and put in place of the old one: what is not set here goes back to its
  // default, and changes made directly to the primitives' theme last until the next update.
  ui_base::theme::Theme kit;
  kit.is_dark = theme.is_dark();
  kit.font_family = theme.font_family;
  kit.mono_font_family = theme.mono_font_family;
  kit.font_size = theme.font_size;
  kit.mono_font_size = theme.mono_font_size;
  kit.radius = theme.radius;
  // Where the primitives take a single colour, `.color` reduces a gradient to its first stop.
  kit.background = colors.background.color;
  kit.foreground = colors.foreground;
  kit.muted_foreground = colors.muted_foreground;
  kit.border = colors.border;
  kit.selection = colors.selection_background.color;
  kit.caret = colors.caret;
  kit.misspelling = colors.danger_background.color;
  kit.link = colors.link;
  kit.focus_ring = colors.ring;
  kit.highlight = highlight_of(theme.is_dark() ? theme.dark : theme.light, theme.mode);
  kit.scrollbar_track = colors.scrollbar_background;
  kit.scrollbar_border = framework::transparent();
  kit.scrollbar_thumb = colors.scrollbar_thumb_background;
  kit.scrollbar_thumb_hover = colors.scrollbar_thumb_hover_background;
  kit.scrollbar_show = theme.scrollbar_show;
  framework::set_global(std::move(kit));
}

// The primitives' theme is renewed before the redraw is asked for, so that both themes agree by
// then.
void changed(const Theme& theme) {
  sync_kit_theme(theme);
  app().refresh_windows();
}

/// By the user's choice, or the desktop's.
ThemeMode mode_in_force() {
  return app().appearance() == framework::Appearance::Dark ? ThemeMode::Dark : ThemeMode::Light;
}

// Lives as a global beside the Theme; until something is set, the system decides.
struct Choice {
  AppearanceSetting setting = AppearanceSetting::FollowSystem;
};

}  // namespace

void Theme::update(const std::function<void(Theme&)>& f) {
  framework::update_global<Theme>([&](Theme& theme) { f(theme), changed(theme); });
}

// Menus, popovers and dialogs lie over content of any colour: a soft shadow lifts them, a thin ring
// keeps their edge visible.
std::vector<BoxShadow> Theme::popover_shadow() const {
  // Without shadows the ring stays, now in the border's colour, so the edge can still be seen.
  if (!shadow) return {{.spread = 1, .color = colors.border}};
  if (is_dark())
    return {{.spread = 1, .color = white(0.08f)},
            {.offset = {0, 6}, .blur = 20, .color = black(0.5f)}};
  return {{.spread = 1, .color = black(0.06f)},
          {.offset = {0, 4}, .blur = 16, .color = black(0.1f)}};
}

// Unlike a popover, a card gets no ring, and nothing at all when shadows are off. In the dark the
// two layers have opacities of 0.3 (0.6 * 0.5) and 0.5, in the light 0.072 and 0.12.
std::vector<BoxShadow> Theme::card_shadow() const {
  if (!shadow) return {};
  float strength = is_dark() ? 0.5f : 0.12f;
  return {{.offset = {0, 1}, .blur = 3, .color = black(0.6f * strength)},
          {.offset = {0, 8}, .blur = 24, .spread = -4, .color = black(strength)}};
}

// `config` must not be null. A size, font or radius it leaves out keeps the value `theme` has now,
// while the colours are derived anew as a whole. The pointer is taken by value, so theme.light or
// theme.dark may itself be passed.
void apply_config(Theme& theme, ThemeConfigPtr config) {
  if (config->font_size) theme.font_size = *config->font_size;
  if (config->font_family) theme.font_family = *config->font_family;
  if (config->mono_font_family) theme.mono_font_family = *config->mono_font_family;
  if (config->mono_font_size) theme.mono_font_size = *config->mono_font_size;
  if (config->radius) theme.radius = static_cast<float>(*config->radius);
  if (config->large_radius) theme.large_radius = static_cast<float>(*config->large_radius);
  if (config->window_radius) theme.window_radius = static_cast<float>(*config->window_radius);
  if (config->shadow) theme.shadow = *config->shadow;
  // Reads the definition, so it has to come before the pointer is moved into its slot.
  theme.colors = derive_colors(*config);
  theme.mode = config->mode;
  (config->mode == ThemeMode::Dark ? theme.dark : theme.light) = std::move(config);
}

void apply_theme_mode(ThemeMode mode) {
  // On the first call both slots are filled before the theme becomes global, since the update
  // below dereferences one of them.
  if (!framework::has_global<Theme>()) {
    Theme theme;
    theme.light = ThemeRegistry::global().default_config(ThemeMode::Light);
    theme.dark = ThemeRegistry::global().default_config(ThemeMode::Dark);
    framework::set_global(std::move(theme));
  }
  Theme::update([&](Theme& theme) {
    apply_config(theme, mode == ThemeMode::Dark ? theme.dark : theme.light);
  });
}

// Only the definition of the current mode takes effect now; the other waits in its slot for the
// next switch.
void set_theme_configs(ThemeConfig light, ThemeConfig dark) {
  Theme::update([&](Theme& theme) {
    theme.light = std::make_shared<const ThemeConfig>(std::move(light));
    theme.dark = std::make_shared<const ThemeConfig>(std::move(dark));
    apply_config(theme, theme.is_dark() ? theme.dark : theme.light);
  });
}

AppearanceSetting appearance() {
  return framework::global_or_make<Choice>().setting;
}

void set_appearance(AppearanceSetting setting) {
  using enum framework::Appearance;
  // The order matters: the choice is stored, the application is told, and only then is the mode in
  // force asked for. An empty appearance hands the decision back to the desktop.
  framework::set_global(Choice{setting});
  if (setting == AppearanceSetting::FollowSystem)
    app().set_appearance(std::nullopt);
  else
    app().set_appearance(setting == AppearanceSetting::Dark ? Dark : Light);
  apply_theme_mode(mode_in_force());
}

void follow_system_appearance() {
  // Comparing first spares deriving the colours and redrawing when the mode has not changed.
  if (mode_in_force() != Theme::global().mode) apply_theme_mode(mode_in_force());
}

void reload_from_registry() {
  Theme::update([](Theme& theme) {
    const auto& known = ThemeRegistry::global().by_name();
    // Both slots are looked up by name, and a definition the registry no longer knows stays as it
    // is. New pointers alone change no colour; apply_config does that for the current mode.
    for (ThemeConfigPtr* config : {&theme.light, &theme.dark})
      if (auto found = known.find((*config)->name); found != known.end()) *config = found->second;
    apply_config(theme, theme.is_dark() ? theme.dark : theme.light);
  });
}

}  // namespace ui_component::theme
