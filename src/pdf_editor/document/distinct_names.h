#pragma once

#include <filesystem>
#include <vector>

#include "foundation/shared_string.h"

namespace pdf_editor::document {

/// Files of the same name in different folders are named with as much of their folders as tells
/// them apart: "2025/Report.pdf". A document without a file has no folder.
std::vector<SharedString> names_with_folders(std::vector<SharedString> names,
                                             const std::vector<std::filesystem::path>& folders);

/// Names for places where long ones are cut at their end. Those that begin alike would look the
/// same there, so they are shortened before the place where they differ: "Annual r…draft 2.pdf".
std::vector<SharedString> distinct_names(std::vector<SharedString> names);

}  // namespace pdf_editor::document
