#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/time.h"
#include "framework/focus.h"
#include "framework/global.h"
#include "framework/window.h"

namespace ui_base::global_state {

/// One entry of an application menu: a command, a submenu, or a line between groups.
struct MenuItem {
  enum class Kind : uint8_t { Action, Submenu, Separator } kind = Kind::Separator;
  SharedString label;
  framework::AnyAction action;
  std::vector<MenuItem> items;
  bool checked = false;
  SharedString icon = {};  ///< an asset: "icons/save.svg"
  bool operator==(const MenuItem&) const = default;
};
struct Menu {
  SharedString name;
  std::vector<MenuItem> items;
};

/// Keeps an overlay registered for as long as it is held.
using OverlayToken = std::shared_ptr<const void>;

/// What overlays and inputs of all windows must know of each other.
class GlobalState {
 public:
  static const GlobalState& current() { return framework::global_or_make<GlobalState>(); }
  template <class F>
  static decltype(auto) update(F&& f) {
    return framework::update_global<GlobalState>(std::forward<F>(f));
  }

  /// The application's menus, as the strip in the title bar shows them.
  std::vector<Menu> menus;

  /// Registers an overlay above all others until the token is dropped.
  OverlayToken register_overlay();
  /// Whether an overlay that was registered after `token` is still open.
  bool has_overlay_above(const OverlayToken& token) const;

  /// Registers an overlay that keeps inputs from opening their context menus.
  OverlayToken register_overlay_guard();
  bool is_input_menu_blocked() const;

  /// A menu that is open.
  struct OpenMenu {
    /// What it acts on. That has lost the focus to the menu, but should not look like it.
    framework::WeakFocusHandle context;
    framework::WindowId window = 0;
    std::function<void(framework::Window&)> close;
  };
  /// The menu counts as open until the token is dropped.
  OverlayToken register_menu(OpenMenu menu);
  const OpenMenu* menu_in(const framework::Window& window) const;
  bool is_menu_context(const framework::FocusHandle& handle) const;

  /// A dialog that closed gave the focus back to this: an input goes on where it was.
  framework::WeakFocusHandle returned_focus;

  /// A view took the current press for itself; cleared when the next press begins.
  bool pointer_press_taken = false;
  std::optional<Instant> last_touch_start;
  /// A touch began less than a second ago.
  bool recent_touch() const;

 private:
  std::vector<std::weak_ptr<const void>> overlays_;
  std::vector<std::weak_ptr<const void>> guards_;
  std::weak_ptr<const void> menu_token_;
  OpenMenu menu_;
};

}  // namespace ui_base::global_state
