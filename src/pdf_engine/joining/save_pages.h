#pragma once

#include <filesystem>
#include <span>

#include "foundation/job_control.h"
#include "pdf_engine/engine/engine.h"

namespace pdf_editor::joining {

/// A new file for some pages of an open document, in this order.
struct PagesFile {
  engine::PageIds pages;
  std::filesystem::path target;
};

/// Writes the files as the document is now, under its password. It waits for the engine: call it on
/// a background thread. Answers how many were written; one that fails ends the rest.
Result<uint32_t, engine::EngineError> save_pages(
    const engine::Engine& engine, engine::DocumentId document, std::span<const PagesFile> files,
    engine::ExistingFiles existing = engine::ExistingFiles::Refuse, const JobControl& job = {});

}  // namespace pdf_editor::joining
