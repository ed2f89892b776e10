#pragma once

#include <filesystem>
#include <optional>

#include "pdf_editor/viewer/page_layer.h"

namespace pdf_editor::tool {

/// A tool that is done and wants to be closed. Emit it; don't open files from inside a tool, which
/// would be asked to finish while it runs.
struct ToolDone {
  std::optional<std::filesystem::path> open = {};  ///< shown once the tool is closed
  std::optional<std::string> password = {};        ///< of that file, if it has one
};

/// Asked when a tool is closed with something that was prepared in it.
struct Question {
  SharedString text, detail;
};

/// A tool that takes over the pages while it is open, with a panel beside them. `render` is the
/// panel's content; title, icon and buttons come from the tool's ToolType. There is one open tool
/// in a tab at most. All presses on pages go to it.
class Tool : public viewer::PageLayer {
 public:
  // The button that applies the tool, if its type names one
  virtual bool can_apply() const { return false; }
  virtual void apply(framework::Window&) {}
  /// Its work goes on: the panel is dimmed and takes no presses.
  virtual bool is_working() const { return false; }
  /// Stays in view while the panel scrolls: progress and errors below the buttons, and what may
  /// come next at the panel's end.
  virtual framework::Element below_buttons(framework::Window&) const { return {}; }
  virtual framework::Element at_the_end(framework::Window&) const { return {}; }

  /// Shown in place of the pages, as Manage pages does; it must not change while the tool is open.
  virtual framework::Entity<framework::View> instead_of_pages() const { return {}; }
  /// There, as somebody asks for it by its number or turns pages.
  virtual void show_page(size_t) {}
  /// What is about to be lost with the tool; empty: nothing that anybody would miss.
  virtual Question before_closing() const { return {}; }
  /// Said after files are made of the document, which don't have what was prepared: in an open tool
  /// it may look as if it was done. Empty: nobody would think so.
  virtual SharedString not_done_yet() const { return {}; }
  /// Undo and Redo are for what is prepared in the tool first, wherever the focus is.
  enum class Step : uint8_t { Undo, Redo };
  virtual bool has_step(Step) const { return false; }
  virtual void take_step(Step) {}
  /// What commands such as Rotate work on; none: the page in view.
  virtual std::optional<engine::PageIds> command_pages() const { return {}; }
  /// Files that are dropped at this place of the window are for the tool; others are opened.
  virtual bool takes_files(framework::Point) const { return false; }
};

}  // namespace pdf_editor::tool
