/*
 * Writes one new file for each list of pages, all from a single copy of the document. The targets
 * are checked before the copy is taken, and the files are then joined and written in order until
 * one fails or the job is cancelled.
 */
#include "pdf_engine/joining/save_pages.h"

#include "pdf_engine/engine/saving/write_checked.h"
#include "pdf_engine/joining/taken_document.h"

namespace pdf_editor::joining {

using namespace engine;
using Kind = EngineError::Kind;

Result<uint32_t, EngineError> save_pages(const Engine& engine, DocumentId document,
                                         std::span<const PagesFile> files, ExistingFiles existing,
                                         const JobControl& job) {
  std::vector<std::filesystem::path> targets;
  for (const PagesFile& file : files) targets.push_back(file.target);
  TRY(engine.check_targets(std::move(targets), existing).wait());
  const auto taken = TRY(TakenDocument::take(engine, document, Right::Copy));
  uint32_t written = 0;
  for (const PagesFile& file : files) {
    // Reported before each file: four files give 0, 0.25, 0.5 and 0.75.
    job.report(static_cast<float>(written) / static_cast<float>(files.size()));
    const auto write = [&]() -> Result<void, EngineError> {
      if (job.is_cancelled()) return Err(EngineError(Kind::Cancelled));
      return save::write_checked(file.target, TRY(taken.join(file.pages)), {});
    };
    if (auto done = write(); !done) {
      // With nothing written the plain error is enough. Later the caller must learn how many files
      // already exist, also after cancelling.
      if (written == 0) return Err(done.error());
      return Err(EngineError::partly_written(written, file.target, done.error()));
    }
    ++written;
  }
  return written;
}

}  // namespace pdf_editor::joining
