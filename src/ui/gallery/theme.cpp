/*
 * Shows the colours of the global theme as small squares beside their keys, taken from the macro
 * list, so that a colour added there appears here by itself.
 */
#include "ui_component/theme/theme.h"

#include "ui/gallery/gallery.h"
#include "ui/palette.h"

namespace ui::gallery {

using namespace framework;

namespace {

Element swatch(SharedString key, Fill fill) {
  return row()
      .width(264)
      .gap(8)
      .child(div().size(20).no_shrink().radius(4).background(fill).shadow(
          {{.spread = 1, .color = palette().card_ring}}))
      .child(div().min_width(0).text(12, 16).truncate().child(key));
}

Element theme_colors(Window&) {
  const auto& colors = ui_component::theme::Theme::global().colors;
  auto all = row().wrap().gap_x(12).gap_y(6);
// An entry becomes one `child` call that reads the member `name` of the colours; `type` is not
// needed.
#define X(type, name, key) all.child(swatch(key, colors.name));
  KELVO_THEME_COLORS(X)
#undef X
  return page().child(section("Colours of the ready-made views, by key", all));
}

}  // namespace

Page theme_page() {
  return {"theme", "Theme", show(theme_colors)};
}

}  // namespace ui::gallery
