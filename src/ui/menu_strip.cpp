#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/window.h"
#include "ui/title_bar.h"
#include "ui_base/actions.h"
#include "ui_base/root.h"
#include "ui_component/control.h"
#include "ui_component/menu/dropdown_menu.h"
#include "ui_component/theme/theme.h"

namespace ui::chrome {

using namespace framework;
using ui_base::global_state::GlobalState;
using ui_base::global_state::Menu;
using ui_component::menu::DropdownMenu;
using ui_component::menu::PopupMenu;

namespace {

char lower(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}

Container menu_button(ElementId id, const DropdownMenu::Trigger& trigger) {
  const auto& theme = ui_component::theme::Theme::global();
  auto button = row()
                    .id(std::move(id))
                    .height(28)
                    .padding_x(10)
                    .gap(6)
                    .radius(6)
                    .no_wrap()
                    .role(Role::MenuItem)
                    .expanded(trigger.is_open)
                    .focusable()
                    .focused(style().shadow(ui_component::focus_ring()))
                    .hover(style().background(theme.hover()))
                    .on_click(trigger.on_click);
  if (trigger.is_open) button.background(theme.pressed());
  return button;
}

/// The letter that opens each menu together with Alt: the first that no other has taken.
std::vector<size_t> places_of_letters(const std::vector<Menu>& menus) {
  std::vector<size_t> places;
  std::string taken;
  for (const Menu& menu : menus) {
    auto is_free = [&](char c) {
      return lower(c) >= 'a' && lower(c) <= 'z' && taken.find(lower(c)) == std::string::npos;
    };
    std::string_view name = menu.name.view();
    places.push_back(static_cast<size_t>(std::ranges::find_if(name, is_free) - name.begin()));
    if (places.back() < name.size()) taken += lower(name[places.back()]);
  }
  return places;
}

/// The menus of the strip take turns: while one is open, the pointer and the arrow keys open
/// others.
struct Turns {
  std::vector<DropdownMenu::Trigger> menus;

  std::vector<size_t> letters = {};

  /// By the keyboard.
  bool open(const std::vector<Menu>& names, std::string_view letter, Window& window) const {
    for (size_t i = 0; i < menus.size(); ++i) {
      std::string_view name = names[i].name.view();
      bool is_it =
          letter.empty() || (letters[i] < name.size() && lower(name[letters[i]]) == letter[0]);
      if (!is_it || !menus[i].set_open) continue;
      bool is_open = std::ranges::any_of(menus, &DropdownMenu::Trigger::is_open);
      if (is_open)
        go_to(i, window);
      else
        menus[i].set_open(true, window);
      return true;
    }
    return false;
  }
  void go_to(size_t next, Window& window) const {
    auto open = std::ranges::find(menus, true, &DropdownMenu::Trigger::is_open);
    if (open == menus.end() || open == menus.begin() + static_cast<ptrdiff_t>(next)) return;
    open->set_open(false, window);
    menus[next].set_open(true, window);
  }
  void step(size_t by, Window& window) const {
    auto open = std::ranges::find(menus, true, &DropdownMenu::Trigger::is_open);
    if (open == menus.end()) return window.propagate();
    go_to((static_cast<size_t>(open - menus.begin()) + by) % menus.size(), window);
  }
};

Element one_menu(size_t index, const Menu& menu, const std::shared_ptr<Turns>& turns,
                 bool shows_letters) {
  auto trigger = [name = menu.name, index, turns, shows_letters](const DropdownMenu::Trigger& it) {
    turns->menus[index] = it;
    size_t letter = turns->letters[index];
    auto label = text(name);
    if (shows_letters && letter < name.size())
      label.highlights({{.start = letter, .end = letter + 1, .underline = Underline{}}});
    return menu_button("button", it)
        .label(name)
        .child(label)
        .on_move([turns, index](const MoveEvent&, Window& window) { turns->go_to(index, window); });
  };
  return DropdownMenu{.id = {"app-menu", index},
                      .trigger = trigger,
                      .menu = [items = menu.items](PopupMenu& popup, Window& window) {
                        popup.items(items, window);
                      }};
}

Element all_menus(std::vector<Menu> menus, const std::shared_ptr<DropdownMenu::Trigger>& only) {
  return DropdownMenu{
      .id = "app-menu",
      .trigger =
          [only](const DropdownMenu::Trigger& trigger) {
            *only = trigger;
            return menu_button("button", trigger)
                .label(tr("chrome.menu"))
                .child(
                    svg("icons/menu.svg")
                        .size(16)
                        .text_color(ui_component::theme::Theme::global().colors.muted_foreground))
                .child(tr("chrome.menu"));
          },
      .menu =
          [menus = std::move(menus)](PopupMenu& popup, Window& window) {
            for (const Menu& menu : menus)
              popup.submenu(
                  {.label = menu.name},
                  [items = menu.items](PopupMenu& submenu, Window& window) {
                    submenu.items(items, window);
                  },
                  window);
          }};
}

}  // namespace

Element MenuStrip::render(Window& window) const {
  const auto& menus = GlobalState::current().menus;
  auto& keys = window.value<ui_base::root::MenuKeys>();
  if (compact) {
    auto only = std::make_shared<DropdownMenu::Trigger>();
    keys.open = [only](std::string_view, Window& at) {
      if (only->set_open) only->set_open(!only->is_open, at);
      return true;
    };
    return all_menus(menus, only);
  }
  auto turns = std::make_shared<Turns>(
      Turns{std::vector<DropdownMenu::Trigger>(menus.size()), places_of_letters(menus)});
  keys.open = [turns, menus](std::string_view letter, Window& at) {
    return turns->open(menus, letter, at);
  };
  auto strip = row()
                   .gap(2)
                   .role(Role::MenuBar)
                   .on_action<ui::SelectRight>(
                       [turns](const ui::SelectRight&, Window& window) { turns->step(1, window); })
                   .on_action<ui::SelectLeft>([turns](const ui::SelectLeft&, Window& window) {
                     turns->step(turns->menus.size() - 1, window);
                   });
  for (size_t i = 0; i < menus.size(); ++i)
    strip.child(one_menu(i, menus[i], turns, keys.shows_letters));
  return strip;
}

}  // namespace ui::chrome
