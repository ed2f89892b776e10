#pragma once

#include <filesystem>

#include "framework/window.h"

namespace pdf_editor::document {

struct FileKind {
  SharedString name = "PDF";
  std::string ending = ".pdf";
};

/// Asks where a new file shall go. A name without an ending gets that of its kind, and a file is
/// replaced only when the user says so. The folder may be empty: then it is that of the user's
/// documents. `title` is for what the user has not started himself.
Task<std::optional<std::filesystem::path>> ask_for_new_file(framework::WindowHandle window,
                                                            std::filesystem::path folder,
                                                            std::string name, FileKind kind = {},
                                                            SharedString title = {});

}  // namespace pdf_editor::document
