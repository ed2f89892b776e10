#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/json.h"
#include "foundation/result.h"
#include "ui_component/theme/theme_config.h"

// Theme definitions as JSON, as in assets/themes. Members without a meaning are skipped; those with
// one must have the right type. Colours stay texts: whether they can be read shows when the theme
// is applied.

namespace ui_component::theme {

/// A set of themes: an object whose member "themes" lists them.
Result<std::vector<ThemeConfig>, std::string> read_theme_set(std::string_view text);
Result<ThemeConfig, std::string> read_theme(const Json& value);
/// All members, in order; null for what the theme leaves out.
Json write_theme(const ThemeConfig& config);

}  // namespace ui_component::theme
