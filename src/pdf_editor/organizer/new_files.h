#pragma once

#include <filesystem>

#include "pdf_editor/tool/tool_type.h"

namespace pdf_editor::organizer {

/// Asks where to, saves a copy of these pages there and tells the user. Answers the new file;
/// `Cancelled` when the user gives up. There must be a page. `title`: see ask_for_new_file.
Task<Result<std::filesystem::path, engine::EngineError>> extract(tool::DocumentPtr document,
                                                                 engine::PageIds pages,
                                                                 framework::WindowHandle window,
                                                                 SharedString title = {});

}  // namespace pdf_editor::organizer
