#pragma once

#include <filesystem>
#include <vector>

#include "foundation/job_control.h"

namespace pdf_editor::batch {

inline constexpr size_t most_files = 20'000;

/// The files among `paths` and in their folders that a run can use, in the order of their names;
/// hidden ones are left out. At most `most_files`, and 12 folders deep. Blocks.
std::vector<std::filesystem::path> collect_files(const std::vector<std::filesystem::path>& paths,
                                                 const JobControl& job = {});

}  // namespace pdf_editor::batch
