#pragma once

#include <filesystem>

#include "framework/window.h"
#include "ui/notice.h"

namespace pdf_editor::document {

struct FileKind {
  SharedString name = "PDF";
  std::string ending = ".pdf";
};

/// Whether a name ends like that of a file: "notes.txt" does, "Contract v2.1" does not.
bool has_file_ending(const std::filesystem::path& name);

/// Asks where a new file shall go. A name that does not end like a file's gets the ending of its
/// kind, and a file is replaced only when the user says so. The folder may be empty: then it is
/// that of the user's documents. `title` is for what the user has not started himself.
Task<std::optional<std::filesystem::path>> ask_for_new_file(framework::WindowHandle window,
                                                            std::filesystem::path folder,
                                                            std::string name, FileKind kind = {},
                                                            SharedString title = {});

/// Says that a file is written, and leads to it.
ui::Notice written_notice(SharedString text, std::filesystem::path file);

}  // namespace pdf_editor::document
