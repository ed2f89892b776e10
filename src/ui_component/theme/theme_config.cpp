/*
 * Derives variants of a theme and keeps two indexes of the registered ones, by mode and by name,
 * which share one immutable object per theme.
 */
#include "ui_component/theme/theme_config.h"

namespace ui_component::theme {

ThemeConfig ThemeConfig::with_overrides(std::span<const Override> overrides,
                                        SharedString new_name) const {
  ThemeConfig config = *this;
  config.name = std::move(new_name);
  config.is_default = false;
  for (auto [key, color] : overrides) config.colors.insert_or_assign(std::string(key), color);
  return config;
}

const ThemeConfigPtr& ThemeRegistry::default_config(ThemeMode mode) const {
  auto found = defaults_.find(mode);
  expect(found != defaults_.end(), "the theme registry has no default theme of this mode");
  return found->second;
}

void ThemeRegistry::add(ThemeConfig config) {
  auto shared = std::make_shared<const ThemeConfig>(std::move(config));
  if (shared->is_default) {
    auto& place = defaults_[shared->mode];
    // The old default leaves the name index first, or it would stay listed after a successor with
    // another name. A successor with the same name is entered again below.
    if (place) by_name_.erase(place->name);
    place = shared;
  }
  by_name_[shared->name] = shared;
}

}  // namespace ui_component::theme
