/*
 * Sets up what the components share before a window opens. `init` first fills the registry of
 * themes and applies the light one, then registers the state and the touch overlay that windows
 * get, and at last starts the base library and binds the keys. The work is done through globals
 * and registries, so nothing is returned or kept here.
 */
#include "ui_component/init.h"

#include "ui_base/init.h"
#include "ui_base/key_bindings.h"
#include "ui_component/actions.h"
#include "ui_component/root.h"
#include "ui_component/theme/theme.h"
#include "ui_component/touch_overlay.h"

namespace ui_component {

namespace {

// Each group belongs to the key context named before it, so one key can mean different things:
// "left" scrolls in "Diff" but goes to the previous column in "DataTable". The group with the
// empty name is tied to no such component. In "List", Ctrl with Enter sends the same `Confirm` as
// Enter, told apart by `secondary`.
void bind_default_keys() {
  ui_base::bind_keys({
      {"Diff",
       {
           {"up", diff::ScrollUp{}},
           {"down", diff::ScrollDown{}},
           {"left", diff::ScrollLeft{}},
           {"right", diff::ScrollRight{}},
           {"pageup", diff::PageUp{}},
           {"pagedown", diff::PageDown{}},
           {"home", diff::First{}},
           {"end", diff::Last{}},
           {"shift-up", diff::ExtendUp{}},
           {"shift-down", diff::ExtendDown{}},
           {"ctrl-c", input::Copy{}},
           {"ctrl-a", input::SelectAll{}},
       }},
      {"DatePicker",
       {
           {"enter", ui::Confirm{}},
           {"escape", ui::Cancel{}},
           {"delete", input::Delete{}},
           {"backspace", input::Delete{}},
       }},
      {"SearchPanel",
       {
           {"escape", input::Escape{}},
       }},
      {"List",
       {
           {"escape", ui::Cancel{}},
           {"enter", ui::Confirm{}},
           {"ctrl-enter", ui::Confirm{.secondary = true}},
           {"up", ui::SelectUp{}},
           {"down", ui::SelectDown{}},
       }},
      {"Command",
       {
           {"escape", ui::Cancel{}},
           {"enter", ui::Confirm{}},
           {"up", ui::SelectUp{}},
           {"down", ui::SelectDown{}},
       }},
      {"Carousel",
       {
           {"left", ui::SelectLeft{}},
           {"right", ui::SelectRight{}},
           {"up", ui::SelectUp{}},
           {"down", ui::SelectDown{}},
           {"home", ui::SelectFirst{}},
           {"end", ui::SelectLast{}},
       }},
      {"AppMenuBar",
       {
           {"escape", ui::Cancel{}},
           {"left", ui::SelectLeft{}},
           {"right", ui::SelectRight{}},
       }},
      {"",
       {
           {"menu", menu::ShowContextMenu{}},
           {"shift-f10", menu::ShowContextMenu{}},
       }},
      {"PopupMenu",
       {
           {"enter", ui::Confirm{}},
           {"escape", ui::Cancel{}},
           {"up", ui::SelectUp{}},
           {"down", ui::SelectDown{}},
           {"home", ui::SelectFirst{}},
           {"end", ui::SelectLast{}},
           {"left", ui::SelectLeft{}},
           {"right", ui::SelectRight{}},
       }},
      {"DataTable",
       {
           {"escape", ui::Cancel{}},
           {"up", ui::SelectUp{}},
           {"down", ui::SelectDown{}},
           {"left", ui::SelectPrevColumn{}},
           {"right", ui::SelectNextColumn{}},
           {"home", ui::SelectFirst{}},
           {"end", ui::SelectLast{}},
           {"pageup", ui::SelectPageUp{}},
           {"pagedown", ui::SelectPageDown{}},
       }},
  });
}

// The registry is filled before it becomes global, and a theme is applied before its scrollbar
// setting is changed. Later changes of the registry run `reload_from_registry`.
void init_theme() {
  theme::ThemeRegistry registry;
  for (const auto& config : theme::built_in_themes()) registry.add(config);
  framework::set_global(std::move(registry));
  theme::apply_theme_mode(theme::ThemeMode::Light);
  framework::observe_global<theme::ThemeRegistry>(theme::reload_from_registry).detach();
  theme::Theme::update([](theme::Theme& it) {
    using enum ui_base::theme::ScrollbarShow;
    // Follows the platform: where it hides scrollbars, they show during scrolling, elsewhere all
    // the time.
    it.scrollbar_show = app().platform().hides_scrollbars() ? WhileScrolling : Always;
  });
}

}  // namespace

void init() {
  init_theme();
  // Registers a function rather than an object, as the state is made for the window passed in.
  ui_base::root::PluginRegistry::add<root::WindowState>(
      [](framework::Window& window) { return framework::make_entity<root::WindowState>(window); });
  root::WindowState::overlay_everywhere<touch_overlay::TouchOverlay>();
  ui_base::init();
  bind_default_keys();
}

}  // namespace ui_component
