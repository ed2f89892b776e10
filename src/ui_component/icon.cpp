/*
 * Turns an icon, given by enumerator or by file name, into an SVG element of 16 px that does not
 * shrink.
 */
#include "ui_component/icon.h"

#include <array>

namespace ui_component {

SharedString icon::path(IconName name) {
  // Indexed by the enumerator; its size comes from `Undo2`, which must stay last.
  static constexpr std::array<std::string_view, static_cast<size_t>(IconName::Undo2) + 1> paths = {
#define X(name, file) "icons/" file ".svg",
      KELVO_KIT_ICONS(X)
#undef X
  };
  return SharedString::from_static(paths[static_cast<size_t>(name)]);
}

framework::Svg make_icon(IconName name) {
  return framework::svg(icon::path(name)).size(16).no_shrink();
}

framework::Svg make_icon(std::string_view name) {
  return framework::svg(fmt::format("icons/{}.svg", name)).size(16).no_shrink();
}

}  // namespace ui_component
