#pragma once

#include <filesystem>
#include <vector>

#include "foundation/shared_string.h"
#include "foundation/task.h"

// Files that are read anew although they may be open here, with changes that they do not have yet.

namespace pdf_editor::document {

/// Why nothing may be made of these files now; empty if it may: one still has what was redacted in
/// its open document.
Task<SharedString> redaction_problem(std::vector<std::filesystem::path> files);

/// What the user must know once something was made of them; empty if they are as they are open.
Task<SharedString> missing_changes(std::vector<std::filesystem::path> files);

}  // namespace pdf_editor::document
