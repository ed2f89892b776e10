#include "pdf_engine/engine/save_files.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/time.h"
#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/saving/compose.h"
#include "pdf_engine/engine/saving/file_look.h"
#include "pdf_engine/engine/saving/write_checked.h"

namespace pdf_editor::engine::files {

namespace fs = std::filesystem;

namespace {

using Kind = EngineError::Kind;

/// PDFium's opinion of the file, unless another page keeps it busy: our own reader has written it,
/// and what is on the disk was compared already.
save::FileCheck look_with(const Engine& engine, const SavableDocument& document,
                          const save::ComposedFile& file) {
  return [&](const fs::path& written) -> Reply<void> {
    auto look = engine.submit_steps<void>(
        Priority::Soon, [look = std::make_unique<save::FileLook>(document, file, written)](
                            EngineState&, const EngineRequest&) { return look->step(); });
    if (auto answer = look.wait_for(engine.patience(3s))) return std::move(*answer);
    log_warn("pdf_editor::engine", "the engine is busy; {} was not looked at", written.string());
    return {};
  };
}

/// Many programs put a new file in the place of the old one.
Reply<void> check_unchanged(const SavableDocument& document, const fs::path& target,
                            const std::optional<FileStamp>& now, ChangedFile changed) {
  std::error_code error;
  if (!now || !document.stamp || target != document.snapshot.path ||
      !fs::is_regular_file(target, error) || now->unchanged_since(*document.stamp))
    return {};
  if (changed == ChangedFile::Refuse) return Err(EngineError(Kind::ChangedOutside));
  log_warn("pdf_editor::engine", "{} was changed by another program and is replaced",
           target.string());
  return {};
}

}  // namespace

Reply<DocumentSnapshot> save(const Engine& engine, PublishedDocuments& published,
                             SavableDocument document, const SaveOptions& options) {
  const auto target = options.target ? options.target : document.snapshot.path;
  if (!target) return Err(EngineError(Kind::NoFile));
  const auto old = FileStamp::of(*target);
  TRY(check_unchanged(document, *target, old, options.changed));

  // A backup is for what others made, not for whatever a new name replaces or what was saved here.
  const bool own_file = old && document.stamp && old->same_file(*document.stamp);
  const bool made_elsewhere = !document.saved_here || !old->unchanged_since(*document.stamp);
  const bool wants_backup = options.backup == KeepBackup::Yes && own_file && made_elsewhere;
  SaveReport report{.rebuilt = document.content.lost_parts,
                    .no_backup_kept = wants_backup && document.is_redacted};

  const save::WriteOptions how{
      .backup = wants_backup && !document.is_redacted ? KeepBackup::Yes : KeepBackup::No,
      .replaces = save::WriteOptions::Seen{old}};
  bool is_appended = false;
  const auto write = [&](save::WriteAnew anew) -> Reply<void> {
    const auto file = TRY(save::compose_file(document, anew));
    is_appended = file.written_pages.has_value();
    return save::write_checked(*target, file.bytes, look_with(engine, document, file), how);
  };
  auto written = write(save::WriteAnew::WhenNeeded);
  // Where the old bytes are damaged, what stands behind them may be read in another way.
  if (!written && written.error() == Kind::WrittenFileDiffers)
    written = write(save::WriteAnew::Always);
  // PDFium shows some damaged files in a way of its own. What it shows is what the user wants.
  if (!written && written.error() == Kind::WrittenFileDiffers) {
    document.content =
        TRY(engine
                .submit<DocumentContent>(
                    Priority::Now,
                    [id = document.snapshot.document](EngineState& state, const EngineRequest&) {
                      return jobs::mended_content(state, id);
                    })
                .wait());
    written = write(save::WriteAnew::Always);
  }
  if (!written && written.error() == Kind::SignaturesWouldBreak) {
    // From now on the document says so, and the next save is the user's own decision.
    (void)engine.submit<DocumentSnapshot>(
        Priority::Now,
        [id = document.snapshot.document](EngineState& state,
                                          const EngineRequest&) -> Reply<DocumentSnapshot> {
          TRY(state.document(id))->signatures_must_break = true;
          return state.snapshot(id);
        },
        WhenDropped::RunAnyway);
  }
  TRY(written);

  const jobs::SavedFile saved{
      .path = *target,
      .stamp = FileStamp::of(*target),
      .revision = document.revision,
      .protection = document.protection,
      // One of them may have been removed; the others stay.
      .keeps_signatures = document.keeps_signatures || is_appended,
  };
  auto noted =
      engine
          .submit<DocumentSnapshot>(
              Priority::Now,
              [=, id = document.snapshot.document](EngineState& state, const EngineRequest&) {
                return jobs::note_saved(state, id, saved);
              },
              WhenDropped::RunAnyway)
          .wait_for(engine.patience(1s));
  // It may be closed by now, or the engine busy: the file is written all the same.
  if (!noted || !*noted) {
    noted = std::move(document.snapshot);
    (*noted)->number = published.next_number();
    (*noted)->path = target;
    (*noted)->modified = false;
  }
  (*noted)->report = report;
  return std::move(*noted);
}

Reply<void> write_copy(SavableDocument document, const fs::path& target) {
  document.keeps_signatures = false;  // better a copy without them than none
  const auto file = TRY(save::compose_file(document));
  return save::write_checked(target, file.bytes, {});
}

}  // namespace pdf_editor::engine::files
