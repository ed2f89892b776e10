#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/json.h"
#include "foundation/result.h"
#include "ui_component/theme/theme_config.h"

// The member "highlight" of a theme definition.

namespace ui_component::theme {

Result<void, std::string> read_highlight(const Json& value, std::optional<HighlightThemeStyle>& to);
Json write_highlight(const HighlightThemeStyle& style);
/// Whether a member means something, so many objects deep; `in_syntax` is false beside "syntax".
bool is_highlight_key(std::string_view key, size_t depth, bool in_syntax);

}  // namespace ui_component::theme
