#pragma once

#include <span>

#include "ui_component/theme/theme_config.h"

namespace ui::brand {

using Override = ui_component::theme::ThemeConfig::Override;

/// The application's own colours, laid over the kit's themes.
std::span<const Override> colors(ui_component::theme::ThemeMode mode);
/// The brand's red, its shades, focus ring and selection; `colors` holds them too.
std::span<const Override> accent_colors(ui_component::theme::ThemeMode mode);

/// Makes the application's themes from the kit's and puts them in place. `name` is theirs.
void install_themes(SharedString name);

}  // namespace ui::brand
