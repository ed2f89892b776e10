/*
 * Lists the SVG assets under icons/ as a wrapping grid of cells of one width, each with the
 * picture and its name, on a page without state.
 */
#include "framework/elements.h"
#include "ui/gallery/gallery.h"
#include "ui/palette.h"

namespace ui::gallery {

using namespace framework;

namespace {

Element icons(Window&) {
  auto all = row().wrap().gap_x(12).gap_y(10);
  for (const auto& path : list_assets("icons/")) {
    if (!path.view().ends_with(".svg")) continue;
    // Six is the length of "icons/", and the part from the last dot goes too:
    // "icons/file-text.svg" is shown as "file-text".
    std::string_view name = path.view().substr(6);
    all.child(row()
                  .width(178)
                  .gap(8)
                  .child(svg(path).size(16).no_shrink())
                  .child(div()
                             .min_width(0)
                             .text(12, 16)
                             .text_color(palette().text_secondary)
                             .truncate()
                             .child(SharedString(name.substr(0, name.rfind('.'))))));
  }
  return page().child(section("All icons", all));
}

}  // namespace

Page icons_page() {
  return {"icons", "Icons", show(icons)};
}

}  // namespace ui::gallery
