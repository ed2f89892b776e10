#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "foundation/task.h"
#include "framework/geometry.h"

namespace framework {

/// What the system's print dialog has to know.
struct PrintQuestion {
  std::string document;  ///< its name
  size_t pages = 1;
  size_t current_page = 0;  ///< from 0
};

/// What the user chose there.
struct PrintChoice {
  std::string printer;         ///< as the print system calls it; empty: print into `file`
  std::filesystem::path file;  ///< a PDF
  std::vector<size_t> pages;   ///< from 0, in the order wanted
  Size paper;                  ///< in points
  Bounds printable;            ///< of the paper, from its top left corner
  /// For the print system: copies, both sides, several pages a sheet and so on.
  std::vector<std::pair<std::string, std::string>> settings;
};

/// The system's print dialog, over the window that has the focus. Nothing when it was cancelled, or
/// without a desktop.
Task<std::optional<PrintChoice>> ask_for_printer(PrintQuestion question);

}  // namespace framework
