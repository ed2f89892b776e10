#pragma once

#include <span>

#include "pdf_editor/tool/tool_type.h"

// `export` is a word of C++, so this folder's namespace is called otherwise.

namespace pdf_editor::exporting {

/// "Export": turns pages into files for other programs.
extern const tool::ToolType export_pages;

/// The same with a format chosen already, for menus.
std::span<const tool::ToolType> export_formats();

}  // namespace pdf_editor::exporting
