#pragma once

#include "pdf_engine/batch/result_names.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::batch {

struct BatchResult {
  std::vector<std::filesystem::path> files;
  /// Of a damaged file: how many pages could be read, and how many there were.
  struct Repair {
    size_t pages = 0, total = 0;
    size_t incomplete = 0;  ///< of `pages`: a part of what they draw is missing
  };
  std::optional<Repair> repair = {};
  bool breaks_signatures = false;  ///< the result has signatures that are not valid any more
};

/// Does a run's action with one file: the files that came of it, or why there are none. Until a
/// result is whole nothing has its name, and a failure leaves nothing behind. For a thread that may
/// block; several may run at once.
Result<BatchResult, BatchFailure> run_file(const BatchJob& job, const std::filesystem::path& input,
                                           ResultNames& names, const engine::Engine& engine,
                                           const JobControl& control = {});

}  // namespace pdf_editor::batch
