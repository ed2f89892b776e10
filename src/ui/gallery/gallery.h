#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "framework/window.h"

// The gallery shows every element of the kit in all its states. A page is one file of this folder:
//
//   Element menus(Window& window) {
//     return page().child(section("Menu with submenu", menu(...)));
//   }
//   Page menus_page() { return {"menus", "Menus", show(menus)}; }
//
// and one line in the list of gallery.cpp.

namespace ui::gallery {

struct Page {
  std::string_view name;  ///< on the command line
  std::string_view title;
  std::function<framework::Entity<framework::View>(framework::Window&)> make;
};
const std::vector<Page>& pages();
const Page* find_page(std::string_view name);

/// For pages without state of their own.
std::function<framework::Entity<framework::View>(framework::Window&)> show(
    std::function<framework::Element(framework::Window&)> render);

/// The column that a page consists of.
framework::Container page();
/// A group of elements below a small grey heading.
framework::Container section(SharedString heading, framework::Element content);

/// The window's content: a list of the pages, switches, and the page that is chosen.
framework::Entity<framework::View> make_gallery(const Page& first, float scale);

/// TOML, which the kit does not know by itself.
void add_example_language();

/// Once, before the first window: the kit in the application's colours.
void init(bool dark);

}  // namespace ui::gallery
