#pragma once

#include "foundation/texts.h"
#include "pdf_editor/tool/open_documents.h"
#include "pdf_editor/tool/tool.h"
#include "pdf_editor/viewer/pdf_viewer.h"
#include "ui_component/menu/popup_menu.h"

namespace pdf_editor::tool {

class ToolHost;

/// What a tool starts with.
struct ToolContext {
  DocumentPtr document;  ///< none where nothing is open: only tools that need none get that
  framework::Entity<viewer::PdfViewer> viewer;
  framework::Entity<ToolHost> host;
  framework::WeakEntity<OpenDocuments> documents;  ///< opens and shows results
  framework::Window& window;

  /// What page commands work on: the pages chosen in the open tool, or the page in view.
  engine::PageIds pages() const;
};

/// The headings under which the start screen lists the tools.
enum class ToolGroup : uint8_t { Edit, Organise, Convert, Protect };

/// One thing that a user can start, as menus, panels and buttons show it. Each is a constant of the
/// tool's own folder, and a line in workspace/tool_list.h:
///
///   const tool::ToolType redact{.title = "tool.redact"_text,
///                               .description = "tool.redact_about"_text,
///                               .icon = "icons/square-slash.svg",
///                               .apply = "redact.apply"_text,
///                               .open = [](const tool::ToolContext& context) {
///                                 return make_entity<RedactTool>(context); }};
struct ToolType {
  foundation::TextKey title;
  std::optional<foundation::TextKey> description = {};
  std::optional<foundation::TextKey> search_words = {};  ///< the start screen finds it by them too
  SharedString icon;
  /// What the document's owner must allow; asked for before the tool starts.
  std::optional<engine::Right> needs = engine::Right::Change;
  /// It asks something first, and whoever cancels types on where he was.
  bool keeps_typing = false;
  bool needs_document = true;
  std::optional<ToolGroup> group = {};  ///< none: not on the start screen
  int place = 0;                        ///< in its group; equal ones stand as in the tool panel
  bool in_panel = true;                 ///< in "All tools"; else in menus and other tools alone
  bool (*is_wanted)() = nullptr;        ///< whether settings leave it in "All tools"; none: always

  /// The command that starts it, for menus and keys; none: `pdf::StartTool`.
  AnyAction action = {};
  const char* keys = nullptr;  ///< "ctrl-p"

  /// False where the document is nothing for it, which it tells the user.
  bool (*can_start)(const ToolContext& context) = nullptr;
  /// The tool that `open` opens with a choice made; none: this one.
  const ToolType* part_of = nullptr;
  /// Opens it beside the pages, or
  framework::Entity<Tool> (*open)(const ToolContext& context) = nullptr;
  /// does something else: shows a sheet, a file dialog, a window.
  void (*run)(const ToolContext& context) = nullptr;
  /// The button that applies an open tool. Without one the panel has "Done", else "Cancel" too.
  std::optional<foundation::TextKey> apply = {};
  /// Choices that its entry in the tool panel offers besides.
  void (*fill_menu)(ui_component::menu::PopupMenu& menu, const ToolContext& context) = nullptr;
  bool (*has_menu)() = nullptr;  ///< whether there are any now; none: always

  AnyAction command() const;
  /// "Crop…" is a menu's way to say that more is asked; elsewhere it is "Crop".
  SharedString name() const;
  /// Whether a tool stands behind it, not just a command of the window.
  bool is_tool() const { return open || run; }
};

}  // namespace pdf_editor::tool

namespace pdf {

/// Starts a tool; made only in code.
struct StartTool {
  static constexpr std::string_view action_name = "pdf::StartTool";
  const pdf_editor::tool::ToolType* type = nullptr;
  bool operator==(const StartTool&) const = default;
};
KELVO_REGISTER(StartTool);
KELVO_ACTION(pdf, CloseTool);

}  // namespace pdf
