/*
 * Builds the menus from command names and from the items that the documents supply, then puts them
 * into the global state. A Builder collects the rows of one menu: a command that the program lacks
 * drops out, an empty submenu is skipped, and a separator waits until another row follows it.
 * build_menus fills one Builder per menu and leaves out a menu that ends up without rows. One
 * description therefore serves programs with different commands, and install_menus has to run
 * again whenever the content changes.
 */
#include "shell/menus.h"

#include <initializer_list>

#include "foundation/texts.h"
#include "framework/action.h"
#include "shell/actions.h"
#include "shell/identity.h"
#include "shell/update/updates.h"

namespace shell::menus {
namespace {

using foundation::TextKey;

/// A command by its name: the shell does not know the documents' commands.
struct Row {
  TextKey label;
  // Looked up while the program runs: a misspelt name compiles, and its row is simply absent.
  const char* action;
};

/// What people look for most often has an icon.
SharedString icon_of(std::string_view action) {
  // The full name has to match; an action not listed here gets an empty icon.
  if (action == "pdf::Open") return "icons/file-text.svg";
  if (action == "pdf::Save") return "icons/save.svg";
  if (action == "pdf::Print") return "icons/printer.svg";
  if (action == "pdf::SendByEmail") return "icons/mail.svg";
  return {};
}

/// Collects the rows of one menu; lines stand only between groups that have rows.
class Builder {
 public:
  // Translates the label first. The overload below takes finished text, which labels with a name
  // filled in need, such as those of undo and redo.
  Builder& command(TextKey label, const char* action) { return command(tr(label), action); }
  Builder& command(SharedString label, const char* action) {
    // build_action is asked only for a name that was found. Whether the lookup or the building
    // fails, no row is added and a line that is due stays due for the next row.
    if (auto built =
            framework::find_action(action) ? framework::build_action(action) : Err(std::string()))
      add({.kind = MenuItem::Kind::Action,
           .label = std::move(label),
           .action = *built,
           .icon = icon_of(action)});
    return *this;
  }
  // Each row is looked up by itself, so one missing command does not take its group along.
  Builder& commands(std::initializer_list<Row> rows) {
    for (const Row& row : rows) command(row.label, row.action);
    return *this;
  }
  // These items come with their actions and are not looked up. They are copied, since the content
  // stays with the caller and its exports go into two menus.
  Builder& items(const std::vector<MenuItem>& items) {
    for (const MenuItem& item : items) add(item);
    return *this;
  }
  // Without items nothing is added, not even a greyed row, and a line that is due goes on waiting.
  Builder& submenu(TextKey label, std::vector<MenuItem> items, SharedString icon = {}) {
    if (!items.empty())
      add({.kind = MenuItem::Kind::Submenu,
           .label = tr(label),
           .items = std::move(items),
           .icon = std::move(icon)});
    return *this;
  }
  // Only notes that a line is wanted. At the top of a menu it has no effect, two calls with no row
  // between them give one line, and one after the last row is never drawn. In the File menu, a
  // program without sending, printing and importing thus gets one line there, not two.
  Builder& line() {
    line_is_due_ = !items_.empty();
    return *this;
  }
  // Leaves the Builder without its rows, so it is called once, at the end.
  std::vector<MenuItem> take() { return std::move(items_); }

 private:
  void add(MenuItem item) {
    // The flag is cleared as it is read, so one request gives one line. A MenuItem with its
    // default values serves as the line.
    if (std::exchange(line_is_due_, false)) items_.push_back({});
    items_.push_back(std::move(item));
  }
  std::vector<MenuItem> items_;
  bool line_is_due_ = false;
};

// These rows carry their value in the action and need no lookup by name. The check mark is worked
// out here, so the menus must be built again after the appearance changes.
std::vector<MenuItem> appearance_menu() {
  using preferences::Appearance;
  auto current = ui_component::theme::appearance();
  std::vector<MenuItem> items;
  auto add = [&](TextKey label, Appearance value) {
    items.push_back({.kind = MenuItem::Kind::Action,
                     .label = tr(label),
                     .action = SetAppearance{value},
                     .checked = value == current});
  };
  add("appearance.system"_text, Appearance::FollowSystem);
  add("appearance.light"_text, Appearance::Light);
  add("appearance.dark"_text, Appearance::Dark);
  return items;
}

}  // namespace

// Without a name a text of its own is used, so no gap is left where the name would stand.
SharedString undo_label(const SharedString& change) {
  return change.empty() ? tr("menu.undo") : tr("menu.undo_change", {{"action", change}});
}

SharedString redo_label(const SharedString& change) {
  return change.empty() ? tr("menu.redo") : tr("menu.redo_change", {{"action", change}});
}

std::vector<Menu> build_menus(const MenuContent& content) {
  Builder recent;
  // Without recent files line() does nothing, and the submenu holds just the clearing command. If
  // the program lacks that too, submenu() drops the entry.
  recent.items(content.recent).line().command("menu.clear_recent"_text, "pdf::ClearRecent");

  Builder file;
  file.command("menu.open"_text, "pdf::Open")
      .submenu("menu.open_recent"_text, recent.take(), "icons/clock.svg")
      .command("menu.close"_text, "shell::CloseDocument")
      .line()
      .commands({{"menu.save"_text, "pdf::Save"}, {"menu.save_as"_text, "pdf::SaveAs"}})
      .submenu("menu.export"_text, content.exports)
      .items(content.file_tools)
      .line()
      .commands({{"menu.send"_text, "pdf::SendByEmail"},
                 {"menu.print"_text, "pdf::Print"},
                 {"menu.import"_text, "pdf::ImportFromDevice"}})
      .line()
      .commands({{"menu.settings"_text, "shell::OpenSettings"},
                 {"connect.menu"_text, "shell::AiConnectSettings"}})
      .line()
      .command("menu.quit"_text, "shell::Quit");

  Builder edit;
  // The labels name the change that would be undone or redone, so they are finished texts and not
  // keys.
  edit.command(undo_label(content.undo), "pdf::Undo")
      .command(redo_label(content.redo), "pdf::Redo")
      .line()
      .commands({{"menu.cut"_text, "input::Cut"},
                 {"menu.copy"_text, "pdf::Copy"},
                 {"menu.paste"_text, "pdf::Paste"},
                 {"menu.select_all"_text, "pdf::SelectAll"}})
      .line()
      .commands({{"menu.find"_text, "pdf::Find"},
                 {"menu.find_next"_text, "pdf::FindNext"},
                 {"menu.find_previous"_text, "pdf::FindPrevious"}});

  Builder view;
  // The appearance rows depend on no command, so the View menu is present in every program.
  view.submenu("menu.appearance"_text, appearance_menu())
      .line()
      .commands({{"menu.zoom_in"_text, "pdf::ZoomIn"},
                 {"menu.zoom_out"_text, "pdf::ZoomOut"},
                 {"menu.actual_size"_text, "pdf::ActualSize"},
                 {"menu.automatic_zoom"_text, "pdf::AutomaticZoom"},
                 {"menu.fit_width"_text, "pdf::FitWidth"},
                 {"menu.fit_page"_text, "pdf::FitPage"}})
      .line()
      .commands({{"menu.sidebar"_text, "pdf::ToggleSidebar"},
                 {"menu.tool_panel"_text, "pdf::ToggleToolPanel"},
                 {"menu.assistant"_text, "pdf::ToggleAssistant"},
                 {"menu.bookmarks"_text, "pdf::ShowBookmarks"}})
      .line()
      .commands({{"menu.go_to_page"_text, "pdf::GoToPage"},
                 {"menu.focus_view"_text, "pdf::ToggleFocusView"}});

  Builder pages;
  pages
      .commands({{"menu.rotate_left"_text, "pdf::RotateLeft"},
                 {"menu.rotate_right"_text, "pdf::RotateRight"}})
      .line()
      .commands({{"menu.move_pages_up"_text, "pdf::MovePagesUp"},
                 {"menu.move_pages_down"_text, "pdf::MovePagesDown"},
                 {"menu.duplicate_pages"_text, "pdf::DuplicatePages"},
                 {"menu.delete_pages"_text, "pdf::DeletePages"}})
      .line()
      .commands({{"menu.insert_blank_page"_text, "pdf::InsertBlankPage"},
                 {"menu.insert_from_file"_text, "pdf::InsertFromFile"}})
      .line()
      .commands({{"menu.extract_pages"_text, "pdf::ExtractPages"},
                 {"menu.split_pages"_text, "pdf::SplitPages"}})
      .line()
      .commands({{"menu.crop_pages"_text, "pdf::CropPages"},
                 {"menu.remove_crop"_text, "pdf::RemoveCrop"}})
      .line()
      .submenu("menu.export"_text, content.exports)
      .items(content.page_tools);

  Builder window;
  window
      .commands({{"menu.minimize"_text, "shell::Minimize"},
                 {"menu.zoom_window"_text, "shell::ZoomWindow"}})
      .line()
      .commands(
          {{"menu.previous_tab"_text, "pdf::PreviousTab"}, {"menu.next_tab"_text, "pdf::NextTab"}})
      .line()
      .items(content.tabs);

  Builder help;
  // Checking for updates is offered only when updates are configured; otherwise the menu begins
  // with support.
  if (update::updates()->is_configured())
    help.command("menu.check_for_updates"_text, "shell::CheckForUpdates");
  help.command("menu.contact_support"_text, "shell::ContactSupport")
      .line()
      .command(tr("menu.about", {{"app", app().display_name}}), "shell::About");

  std::vector<Menu> menus;
  // A menu without rows is skipped together with its title: a program without the page commands,
  // exports and page tools has no Pages menu.
  auto add = [&](SharedString title, Builder& rows) {
    if (auto items = rows.take(); !items.empty())
      menus.push_back({std::move(title), std::move(items)});
  };
  // The order of these calls is the order of the menus.
  add(tr("menu.file"), file);
  add(tr("menu.edit"), edit);
  add(tr("menu.view"), view);
  add(tr("menu.pages"), pages);
  add(tr("menu.window"), window);
  add(tr("menu.help"), help);
  return menus;
}

void install_menus(const MenuContent& content) {
  // The menus are built while the closure is made, before update() is entered. The closure gives
  // them away instead of copying them, hence mutable, and is good for one call.
  ui_base::global_state::GlobalState::update(
      [menus = build_menus(content)](auto& state) mutable { state.menus = std::move(menus); });
}

}  // namespace shell::menus
