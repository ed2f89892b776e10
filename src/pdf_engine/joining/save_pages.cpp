#include "pdf_engine/joining/save_pages.h"

#include <algorithm>

#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/saving/compose.h"
#include "pdf_engine/engine/saving/write_checked.h"
#include "pdf_engine/joining/join_pages.h"
#include "pdf_engine/pdf/protection.h"

namespace pdf_editor::joining {

using namespace engine;
using Kind = EngineError::Kind;

namespace {

/// A document as saving would write it now.
struct TakenDocument {
  PageTable pages;
  InputFile file;

  static Result<TakenDocument, EngineError> take(const Engine& engine, DocumentId id) {
    auto document =
        TRY(engine
                .submit<save::SavableDocument>(Priority::Now,
                                               [id](EngineState& state, const EngineRequest&) {
                                                 return jobs::savable(state, id, Right::Copy);
                                               })
                .wait());
    document.keeps_signatures = false;  // they hold for the whole document only
    const auto written = TRY(save::compose_file(document));
    // A large file that is as it was is not copied.
    const auto pieces = written.bytes.pieces();
    const pdf::SourceBytes& as_it_was = document.content.bytes;
    auto bytes = pieces.size() == 1 && pieces.front().data() == as_it_was.view().data() &&
                         pieces.front().size() == as_it_was.size()
                     ? as_it_was
                     : pdf::SourceBytes::own(written.bytes.to_string());
    return TakenDocument{
        document.content.pages,
        TRY(InputFile::open("", std::move(bytes), document.file_password.value_or("")))};
  }

  Result<pdf::ByteChain, EngineError> join(const PageIds& ids) const {
    if (ids.empty()) return Err(EngineError(Kind::NotApplicable));
    std::vector<PageChoice> choice;
    for (const uint64_t id : ids) {
      const auto page = std::ranges::find(*pages, id, [](auto& entry) { return entry.key.id; });
      if (page == pages->end()) return Err(EngineError(Kind::PageChanged));
      choice.push_back({0, static_cast<uint32_t>(page - pages->begin())});
    }
    auto protection = security::existing_protection(file.reader);
    if (!protection) return Err(EngineError::write_failed(protection.error().message()));
    return join_pages({&file, 1}, choice, {.primary = 0, .encryptor = protection->get()});
  }
};

}  // namespace

Result<uint32_t, EngineError> save_pages(const Engine& engine, DocumentId document,
                                         std::span<const PagesFile> files, ExistingFiles existing,
                                         const JobControl& job) {
  std::vector<std::filesystem::path> targets;
  for (const PagesFile& file : files) targets.push_back(file.target);
  TRY(engine.check_targets(std::move(targets), existing).wait());
  const auto taken = TRY(TakenDocument::take(engine, document));
  uint32_t written = 0;
  for (const PagesFile& file : files) {
    job.report(static_cast<float>(written) / static_cast<float>(files.size()));
    const auto write = [&]() -> Result<void, EngineError> {
      if (job.is_cancelled()) return Err(EngineError(Kind::Cancelled));
      return save::write_checked(file.target, TRY(taken.join(file.pages)), {});
    };
    if (auto done = write(); !done) {
      if (written == 0) return Err(done.error());
      return Err(EngineError::partly_written(written, file.target, done.error()));
    }
    ++written;
  }
  return written;
}

}  // namespace pdf_editor::joining
