#pragma once

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/shared_string.h"
#include "framework/global.h"
#include "ui_base/highlight_theme.h"

namespace ui_component::theme {

using ui_base::theme::HighlightThemeStyle;

enum class ThemeMode : uint8_t { Light, Dark };

/// The definition of one theme. What it leaves out keeps the value that the theme has.
struct ThemeConfig {
  bool is_default = false;
  SharedString name;
  ThemeMode mode = ThemeMode::Light;
  std::optional<float> font_size, mono_font_size;
  std::optional<SharedString> font_family, mono_font_family;
  std::optional<uint64_t> radius, large_radius, window_radius;
  std::optional<bool> shadow;
  /// Texts by key, see theme_colors.h and color.h. Unknown keys and unreadable texts count for
  /// nothing.
  std::map<std::string, SharedString, std::less<>> colors;
  std::optional<HighlightThemeStyle> highlight = {};  ///< colours of source text

  using Override = std::pair<std::string_view, std::string_view>;  ///< key and colour
  /// The same theme under another name, with other colours.
  ThemeConfig with_overrides(std::span<const Override> overrides, SharedString name) const;
  bool operator==(const ThemeConfig&) const = default;
};
using ThemeConfigPtr = std::shared_ptr<const ThemeConfig>;

/// The themes that the program knows. A change of it is applied to the current theme.
class ThemeRegistry {
 public:
  static const ThemeRegistry& global() { return framework::global<ThemeRegistry>(); }

  /// The default of a mode. Fatal if there is none.
  const ThemeConfigPtr& default_config(ThemeMode mode) const;
  const std::map<SharedString, ThemeConfigPtr>& by_name() const { return by_name_; }
  /// A default one takes the place of the earlier default of its mode.
  void add(ThemeConfig config);

 private:
  std::map<ThemeMode, ThemeConfigPtr> defaults_;
  std::map<SharedString, ThemeConfigPtr> by_name_;
};

/// "Default Light" and "Default Dark".
std::span<const ThemeConfig> built_in_themes();

}  // namespace ui_component::theme
