#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "foundation/texts.h"
#include "framework/window.h"
#include "ui_base/global_state.h"
#include "ui_base/popup.h"

namespace ui_component::menu {

class PopupMenu;

/// An entry that can be chosen.
struct MenuItem {
  SharedString label;
  SharedString icon = {};  ///< an asset: "icons/save.svg"
  /// Sent when it is chosen. Its keys stand beside the label; while nobody handles it the entry is
  /// disabled.
  framework::AnyAction action = {};
  std::function<void(framework::Window&)> on_choose = {};  ///< in place of sending the action
  std::optional<bool> checked = {};                        ///< it switches something on or off
  bool disabled = false;
  bool accent = false;  ///< its icon stands out
  bool danger = false;  ///< it destroys something: text and icon say so
  bool leaves = false;  ///< leads out of the program, to a web page
  /// Drawn in place of the label, which screen readers still say.
  std::function<framework::Element(framework::Window&)> content = {};
};

/// Fills a menu, each time that it opens:
///   [](PopupMenu& menu, Window& window) {
///     menu.item({.label = tr("menu.open"), .icon = "icons/file.svg", .action = pdf::Open{}})
///         .separator()
///         .submenu({.label = tr("menu.export")}, export_formats, window);
///   }
using FillMenu = std::function<void(PopupMenu& menu, framework::Window& window)>;

/// A menu that floats: entries, headings, lines and submenus, for the pointer and for keys. It
/// emits DismissEvent when it wants to be closed. DropdownMenu and `context_menu` open one.
class PopupMenu : public framework::View {
 public:
  /// `context`: whose commands the menu shows and sends. It gets the focus back. `focus`: the
  /// menu's own.
  static framework::Entity<PopupMenu> make(const FillMenu& fill,
                                           const framework::FocusHandle& context,
                                           framework::Window& window,
                                           framework::FocusHandle focus = {});
  /// Use `make`.
  PopupMenu(FillMenu fill, framework::FocusHandle context, framework::WeakEntity<PopupMenu> parent);

  // Filling
  PopupMenu& item(MenuItem item);
  /// Of `entry` only label, icon and `disabled` count.
  PopupMenu& submenu(MenuItem entry, const FillMenu& fill, framework::Window& window);
  PopupMenu& heading(SharedString text);
  PopupMenu& separator();  ///< none at the start and the end, nor two in a row
  /// Entries of the application's menus.
  PopupMenu& items(std::span<const ui_base::global_state::MenuItem> items,
                   framework::Window& window);
  PopupMenu& min_width(float width) { return min_width_ = width, *this; }
  PopupMenu& max_height(float height) { return max_height_ = height, *this; }
  /// Check marks stand at the end of the rows rather than in the column of the icons.
  PopupMenu& check_at_end() { return check_at_end_ = true, *this; }

  /// Its entries are the values of one setting: keys begin at the checked one.
  PopupMenu& choices() { return has_choices_ = true, *this; }

  bool is_empty() const { return entries_.empty(); }
  const framework::FocusHandle& focus() const { return focus_; }
  void select(std::optional<size_t> index);
  /// Selects the first entry that can be chosen.
  void select_first();
  /// What is selected in a menu that was opened by a key.
  void select_start();
  /// While it is filled: it opens with this submenu, and keys begin there.
  void start_in_submenu(size_t index, framework::Window& window);
  /// Closes it with all menus around it, and gives the focus back.
  void dismiss(framework::Window& window);

  framework::Element render(framework::Window& window) override;

 private:
  struct Entry {
    enum class Kind : uint8_t { Item, Submenu, Heading, Separator } kind;
    MenuItem item;
    framework::Entity<PopupMenu> submenu = {};
    uint32_t position = 0;  ///< counted from 1 among all but the lines

    bool can_be_chosen() const {
      return (kind == Kind::Item || kind == Kind::Submenu) && !item.disabled;
    }
  };

  /// Fills it anew; submenus stay open.
  void refill(framework::Window& window);

  // Keys
  void step(int direction);
  void move(int direction);
  /// The next entry that begins with what was typed.
  void select_by_letter(const framework::KeyDownEvent& event, framework::Window& window);
  void go(ui_base::popup::OverlaySide side, framework::Window& window);
  bool open_submenu(framework::Window& window);
  void return_to_parent(framework::Window& window);
  void choose(framework::Window& window);

  // The pointer
  void move_over(size_t index, framework::Point at, framework::Window& window);
  void enter(size_t index, framework::Window& window);
  Task<void> enter_later(size_t index);
  void release_over(size_t index, framework::Window& window);
  void leave(size_t index, const framework::Window& window);
  void press_outside(framework::Point at, framework::Window& window);

  /// That of the selected entry; empty without one.
  framework::Entity<PopupMenu> selected_submenu() const;
  SharedString keys_of(const framework::AnyAction& action, const framework::Window& window) const;

  // Rows
  framework::Element render_entry(size_t index, framework::Window& window);
  framework::Element with_submenu(framework::Container row,
                                  const framework::Entity<PopupMenu>& submenu);

  FillMenu fill_;
  foundation::Language language_ = foundation::language();
  std::vector<Entry> entries_;
  std::vector<Entry> replaced_;  ///< while it is filled anew
  uint32_t positions_ = 0;
  bool has_icon_column_ = false;
  ui_base::global_state::OverlayToken acts_on_;
  std::optional<size_t> selected_;
  std::string word_;  ///< the letters typed to find an entry
  Instant typed_at_;
  framework::FocusHandle focus_ = framework::FocusHandle::create();
  framework::FocusHandle context_;
  framework::WeakEntity<PopupMenu> parent_;
  framework::ScrollHandle scroll_;
  framework::Bounds bounds_;
  framework::Point pointer_;          ///< when it last moved over a row
  std::optional<size_t> passed_row_;  ///< on the way to the submenu
  Task<void> entering_;
  Instant opened_ = app().now();
  bool pressed_inside_ = false;
  /// Where the open submenu found room.
  std::shared_ptr<ui_base::popup::OverlaySide> submenu_side_;
  std::optional<float> min_width_, max_height_;
  std::optional<size_t> present_;  ///< the first checked entry
  bool check_at_end_ = false, has_choices_ = false;
};

}  // namespace ui_component::menu
