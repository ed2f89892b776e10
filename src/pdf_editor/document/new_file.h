#pragma once

#include <filesystem>

#include "framework/window.h"

namespace pdf_editor::document {

/// Asks where a new PDF file shall go. Its name ends in ".pdf" in any case, and a file is replaced
/// only when the user says so. The folder may be empty: then it is that of the user's documents.
Task<std::optional<std::filesystem::path>> ask_for_new_file(framework::WindowHandle window,
                                                            std::filesystem::path folder,
                                                            std::string name);

}  // namespace pdf_editor::document
