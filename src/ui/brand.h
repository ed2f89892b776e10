#pragma once

#include <span>

#include "ui_component/theme/theme_config.h"

namespace ui::brand {

using Override = ui_component::theme::ThemeConfig::Override;

/// The brand's red, its shades, focus ring and selection.
std::span<const Override> accent_colors(ui_component::theme::ThemeMode mode);

/// The application's themes: the kit's, in the application's colours. `name` is theirs. After
/// ui_component::init.
void install_themes(SharedString name);

}  // namespace ui::brand
