#pragma once

#include "foundation/job_control.h"
#include "pdf_engine/engine/engine.h"
#include "pdf_engine/engine/published.h"

// Writing documents. All of this runs on background threads and needs the engine's own only for a
// look at the written file, which it waits for a few seconds at most.

namespace pdf_editor::engine::files {

using save::SavableDocument;

struct PictureExport {
  std::vector<uint32_t> positions;  ///< in the page table
  std::vector<std::filesystem::path> targets;
  uint32_t dpi = 72;
  ExistingFiles existing = ExistingFiles::Refuse;
};
template <class T>
using Reply = Result<T, EngineError>;

struct SaveOptions {
  std::optional<std::filesystem::path> target;  ///< none: the document's own file
  KeepBackup backup = KeepBackup::No;
  ChangedFile changed = ChangedFile::Replace;
};

Reply<DocumentSnapshot> save(const Engine& engine, PublishedDocuments& published,
                             SavableDocument document, const SaveOptions& options);
Reply<void> write_copy(SavableDocument document, const std::filesystem::path& target);
Reply<uint32_t> export_pictures(const Engine& engine, const SavableDocument& document,
                                const PictureExport& pictures, const JobControl& job);

}  // namespace pdf_editor::engine::files
