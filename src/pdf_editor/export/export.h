#pragma once

#include <span>

#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/export/export_document.h"

// `export` is a word of C++, so this folder's namespace is called otherwise.

namespace pdf_editor::exporting {

/// "Export": turns pages into files for other programs.
extern const tool::ToolType export_pages;

/// Asks where to, writes pages there and tells the user. Pictures go into a folder; `dpi` is
/// theirs. Answers the new files; `Cancelled` when the user gives up. `title`: see
/// document::ask_for_new_file.
Task<Result<std::vector<std::filesystem::path>, engine::EngineError>> save_pages(
    tool::DocumentPtr document, exports::ExportOptions options, uint32_t dpi,
    framework::WindowHandle window, SharedString title = {});

/// The same with a format chosen already, for menus.
std::span<const tool::ToolType> export_formats();

}  // namespace pdf_editor::exporting

namespace pdf {

/// Opens the export sheet with this format; made only in code.
struct ExportAs {
  static constexpr std::string_view action_name = "pdf::ExportAs";
  pdf_editor::exports::Format format{};
  bool operator==(const ExportAs&) const = default;
};
KELVO_REGISTER(ExportAs);

}  // namespace pdf
