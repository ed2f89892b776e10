#pragma once

#include <filesystem>

#include "foundation/job_control.h"
#include "pdf_engine/compression/level.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::compression {

/// Bytes of the document as it is now, and of its copy.
struct Sizes {
  uint64_t before = 0, after = 0;
};

/// Saves the document's present state in fewer bytes under another name, protected as it is. The
/// document itself stays as it is. Nothing is written when less than 3 % would be gained
/// (`CannotShrink`), or when a page of the copy had another text. For a thread that may block.
Result<Sizes, engine::EngineError> save_smaller_copy(const engine::Engine& engine,
                                                     engine::DocumentId document,
                                                     const std::filesystem::path& target,
                                                     Level level, const JobControl& job = {});

}  // namespace pdf_editor::compression
