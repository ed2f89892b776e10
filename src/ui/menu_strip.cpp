/*
 * Draws the application's menus as a row of buttons or, when compact, folded into one button, and
 * opens them from the keyboard. A render makes a new shared `Turns`, which the trigger callbacks
 * fill with the state of their menus, and leaves it in the window's `MenuKeys`. The handlers that
 * `with_menu_keys` adds read that value to open a menu by F10, by Alt alone or by Alt with a
 * letter. Until a strip has been rendered in the window, they find no menu to open.
 */
#include <algorithm>
#include <cctype>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/window.h"
#include "ui/title_bar.h"
#include "ui_base/actions.h"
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
                    // "Copy" is for the text field that has the focus.
                    .on_press([](const PressEvent&, Window& window) { window.prevent_default(); })
                    .on_click(trigger.on_click);
  if (trigger.is_open) button.background(theme.pressed());
  return button;
}

/// The menus of the strip take turns: while one is open, the pointer and the arrow keys open
/// others.
struct Turns {
  // Sized by the strip before any trigger runs, because the triggers write to their places by
  // index.
  std::vector<DropdownMenu::Trigger> menus;

  // Does nothing while no menu is open, so merely moving the pointer across the strip opens none.
  // The open menu is closed before the next one opens.
  void go_to(size_t next, Window& window) const {
    auto open = std::ranges::find(menus, true, &DropdownMenu::Trigger::is_open);
    if (open == menus.end() || open == menus.begin() + static_cast<ptrdiff_t>(next)) return;
    open->set_open(false, window);
    menus[next].set_open(true, window);
  }
  // `by` has no sign, so a step to the left is given as the number of menus less one: with 5
  // menus, from the first, (0 + 4) % 5 = 4 is the last. With no menu open the action is passed on,
  // which also keeps the remainder from dividing by zero.
  void step(size_t by, Window& window) const {
    auto open = std::ranges::find(menus, true, &DropdownMenu::Trigger::is_open);
    if (open == menus.end()) return window.propagate();
    go_to((static_cast<size_t>(open - menus.begin()) + by) % menus.size(), window);
  }
};

/// What the keys need to know of the menus that a window shows.
struct MenuKeys {
  // Belongs to the strip rendered last; null before the first one.
  std::shared_ptr<Turns> shown;
  std::vector<size_t> letters;  ///< their places in the names of the menus
  std::vector<SharedString> names;
  bool is_alt_held = false;
  bool is_alt_alone = false;  ///< nothing else was pressed since, nor held before
  // The modifiers after the latest event, needed to tell whether Alt went down with nothing else
  // held.
  Modifiers held;
  // Holds the observer set by a lone press of Alt; the next such press replaces it.
  Subscription watching;
  bool is_folded = false;             ///< all menus are submenus of one
  std::optional<size_t> wanted = {};  ///< the one of them that opens at once

  // A place beyond the menus is ignored. If another menu is open already, the turn passes to this
  // one, so that two are not open together.
  void open(size_t index, Window& window) const {
    if (!shown || index >= shown->menus.size()) return;
    for (const auto& menu : shown->menus)
      if (menu.is_open) return shown->go_to(index, window);
    shown->menus[index].set_open(true, window);
  }
  // When folded there is one trigger, at place 0, so the index is left in `wanted` for the menu to
  // take up as it opens. If the menu is open already nothing is noted, or the leftover wish would
  // steer a later opening.
  void open_by_letter(size_t index, Window& window) {
    if (!is_folded) return open(index, window);
    if (!shown || shown->menus[0].is_open) return;
    wanted = index;
    open(0, window);
  }
  void set_alt(bool held, Window& window) {
    // The underlines depend on this flag, so a change needs a new render.
    if (std::exchange(is_alt_held, held) != held) window.refresh();
  }
};

/// The first letter of each name that no name before has taken.
std::vector<size_t> letters_of(const std::vector<SharedString>& names) {
  std::string taken;
  std::vector<size_t> places;
  for (const SharedString& name : names) {
    // Stays 0 if no free letter from a to z is found, so two names may share a letter. For "File"
    // and "Format" the places are 0 and 1, as "f" is taken by then.
    size_t place = 0;
    for (size_t i = 0; i < name.size(); ++i) {
      // `tolower` does not allow negative values, hence the inner cast. Bytes of accented letters
      // then fail the test for a to z and are skipped.
      const auto letter =
          static_cast<char>(std::tolower(static_cast<unsigned char>(name.view()[i])));
      if (letter < 'a' || letter > 'z' || taken.contains(letter)) continue;
      taken += letter;
      place = i;
      break;
    }
    places.push_back(place);
  }
  return places;
}

Element one_menu(size_t index, const Menu& menu, const std::shared_ptr<Turns>& turns,
                 std::optional<size_t> letter) {
  auto trigger = [name = menu.name, index, turns, letter](const DropdownMenu::Trigger& it) {
    // Stores the current state of this menu, through which its neighbours and the keys can open or
    // close it.
    turns->menus[index] = it;
    auto shown = text(name);
    // The range covers a single byte, enough for a letter that `letters_of` found.
    if (letter)
      shown.highlights({{.start = *letter, .end = *letter + 1, .underline = Underline{}}});
    return menu_button("button", it)
        .label(name)
        .child(shown)
        .on_move([turns, index](const MoveEvent&, Window& window) { turns->go_to(index, window); });
  };
  return DropdownMenu{.id = {"app-menu", index},
                      .trigger = trigger,
                      .menu = [items = menu.items](PopupMenu& popup, Window& window) {
                        popup.items(items, window);
                      }};
}

Element all_menus(std::vector<Menu> menus, const std::shared_ptr<Turns>& turns) {
  return DropdownMenu{
      .id = "app-menu",
      .trigger =
          [turns](const DropdownMenu::Trigger& trigger) {
            // The only place there is: the strip gives `turns` a single entry when it is compact.
            turns->menus[0] = trigger;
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
            // Comes after the submenus have been added, since it picks one of them by index. The
            // wish is taken out as it is read, so a later click opens the menu without a submenu.
            if (auto wanted = std::exchange(window.value<MenuKeys>().wanted, std::nullopt))
              popup.start_in_submenu(*wanted, window);
          }};
}

}  // namespace

Element MenuStrip::render(Window& window) const {
  const auto& menus = GlobalState::current().menus;
  // The handlers made below share this object, so they see what the triggers of the same render
  // store.
  auto turns = std::make_shared<Turns>();
  turns->menus.resize(compact ? 1 : menus.size());
  auto& keys = window.value<MenuKeys>();
  keys.shown = turns;
  keys.is_folded = compact;
  keys.names.clear();
  for (const Menu& menu : menus) keys.names.push_back(menu.name);
  keys.letters = letters_of(keys.names);
  // The names and letters are set before this return because Alt with a letter works on the folded
  // menu too.
  if (compact) return all_menus(menus, turns);
  auto strip = row()
                   .gap(2)
                   .role(Role::MenuBar)
                   .on_action<ui::SelectRight>(
                       [turns](const ui::SelectRight&, Window& window) { turns->step(1, window); })
                   .on_action<ui::SelectLeft>([turns](const ui::SelectLeft&, Window& window) {
                     turns->step(turns->menus.size() - 1, window);
                   });
  for (size_t i = 0; i < menus.size(); ++i)
    strip.child(one_menu(i, menus[i], turns,
                         keys.is_alt_held ? std::optional(keys.letters[i]) : std::nullopt));
  return strip;
}

// The capturing handlers see a key or press before the content can consume it. Either one ends a
// lone Alt, so letting go of Alt after using it with a key or the mouse opens no menu.
Container with_menu_keys(Container content) {
  return content
      .capture_key_down([](const KeyDownEvent&, Window& window) {
        window.value<MenuKeys>().is_alt_alone = false;
      })
      .capture_press(
          [](const PressEvent&, Window& window) { window.value<MenuKeys>().is_alt_alone = false; })
      .on_key_down([](const KeyDownEvent& event, Window& window) {
        auto& keys = window.value<MenuKeys>();
        const auto& [modifiers, key, typed] = event.stroke;
        if (key == "f10" && !modifiers.any()) {
          keys.open(0, window);
          return window.stop_propagation();
        }
        // Requires Alt and nothing else, so combinations with Control or Shift go on to other
        // handlers.
        if (modifiers != Modifiers{.alt = true} || key.size() != 1) return;
        // With "File" and "Format", Alt with "o" opens the second. Where names share a letter, the
        // first one wins.
        for (size_t i = 0; i < keys.names.size(); ++i)
          if (std::tolower(static_cast<unsigned char>(keys.names[i].view()[keys.letters[i]])) ==
              key.view()[0]) {
            keys.open_by_letter(i, window);
            return window.stop_propagation();
          }
      })
      .on_modifiers([](const ModifiersEvent& event, Window& window) {
        auto& keys = window.value<MenuKeys>();
        // Any change of the modifiers ends a lone Alt unless it is set again below. Pressing Alt
        // finds nothing held and sets it; letting go finds it set and nothing held, and opens the
        // first menu.
        const bool was_alone = std::exchange(keys.is_alt_alone, false);
        const bool was_free = !std::exchange(keys.held, event.modifiers).any();
        // Alt was pressed in another window, which it has left or closed.
        keys.set_alt(event.modifiers.alt && !event.from_elsewhere, window);
        if (event.from_elsewhere) return;
        // After Control and Alt with a letter, Alt may be the last that is let go.
        if (was_free && event.modifiers == Modifiers{.alt = true}) {
          keys.is_alt_alone = true;
          // Alt with Tab or F4 leaves the window, perhaps for a question that hears its release.
          keys.watching = window.observe_activation([](Window& it) {
            auto& keys = it.value<MenuKeys>();
            keys.is_alt_alone = false;
            // Forgetting the held keys lets the next press of Alt count as one with nothing held
            // before, even if its release was not heard here.
            keys.held = {};
            keys.set_alt(false, it);
          });
        } else if (was_alone && !event.modifiers.any()) {
          keys.open(0, window);
        }
      });
}

}  // namespace ui::chrome
