#pragma once

#include <filesystem>

#include "framework/window.h"
#include "pdf_editor/document/document.h"
#include "ui/notice.h"

namespace pdf_editor::document {

struct FileKind {
  SharedString name = "PDF";
  std::string ending = ".pdf";
};

/// Whether a name ends like that of a file: "notes.txt" does, "Contract v2.1" does not.
bool has_file_ending(const std::filesystem::path& name);

/// Where dialogs for new files begin. Samples lie in the program's own folder, where nobody would
/// look for a file: theirs go to the user's documents, as do those without a folder.
std::filesystem::path folder_for_new_files(std::filesystem::path source);

/// Asks where a new file shall go. A name that does not end like a file's gets the ending of its
/// kind, and a file is replaced only when the user says so. `folder` is that of the document that
/// the file is made of. `title` is for what the user has not started himself.
Task<std::optional<std::filesystem::path>> ask_for_new_file(framework::WindowHandle window,
                                                            std::filesystem::path folder,
                                                            std::string name, FileKind kind = {},
                                                            SharedString title = {});

/// Says that a file is written, and leads to it.
ui::Notice written_notice(const Document& document, SharedString text, std::filesystem::path file);
/// Says also what the file does not have, as a tool has only prepared it.
ui::Notice with_prepared(const Document& document, ui::Notice notice);

}  // namespace pdf_editor::document
