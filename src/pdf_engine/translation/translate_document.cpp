/*
 * Translates the chosen pages in a hidden copy of an open document and saves that copy to the
 * target. The target is checked and the models are loaded before the copy is made. Each page is
 * then shown, translated and settled, in this order, and its counts are added to the report. Every
 * step waits for the engine, and the first failure ends the work; the copy's destructor then
 * closes and removes it, as it does after success.
 */
#include "pdf_engine/translation/translate_document.h"

#include <fmt/format.h>

#include "foundation/random.h"
#include "pdf_engine/translation/scanned_text.h"

namespace pdf_editor::translation {

using engine::Engine;
using engine::EngineError;

namespace {

/// A copy of a document that nobody sees, open for as long as this lives.
class WorkingCopy {
 public:
  // The object exists before its file does, so an early return here also removes what was written
  // so far. `document_` is still 0 then, and nothing is closed.
  static Result<WorkingCopy, Failure> open(const Engine& engine, engine::DocumentId document,
                                           const std::filesystem::path& folder) {
    WorkingCopy copy(engine,
                     folder / fmt::format("translate-{:016x}.pdf", foundation::random_u64()));
    if (auto written = engine.write_copy(document, copy.file_).wait(); !written)
      return Err(Failure::of(written.error()));
    // The copy is opened with the original's password, or with none if asking for it fails.
    const auto password = engine.password(document).wait();
    auto opened = engine.open_document(copy.file_, password.value_or(std::nullopt)).wait();
    if (!opened) return Err(Failure::of(opened.error()));
    copy.document_ = opened->document;
    copy.pages_ = opened->pages->size();
    return copy;
  }
  // The other is left with no file and document 0, so its destructor does nothing. Otherwise it
  // would close and delete the copy that now belongs to this one.
  WorkingCopy(WorkingCopy&& other) noexcept
      : engine_(other.engine_),
        file_(std::exchange(other.file_, {})),
        document_(std::exchange(other.document_, 0)),
        pages_(other.pages_) {}
  ~WorkingCopy() {
    if (document_) engine_.close_document(document_);
    // A destructor has nobody to report to; this form of `remove` doesn't throw when it fails.
    std::error_code ignored;
    if (!file_.empty()) std::filesystem::remove(file_, ignored);
  }

  engine::DocumentId document() const { return document_; }
  size_t pages() const { return pages_; }

 private:
  WorkingCopy(const Engine& engine, std::filesystem::path file)
      : engine_(engine), file_(std::move(file)) {}

  const Engine engine_;
  std::filesystem::path file_;
  engine::DocumentId document_ = 0;
  size_t pages_ = 0;
};

}  // namespace

Result<Report, Failure> translate_document(const Engine& engine, engine::DocumentId document,
                                           const Options& options, const JobControl& job) {
  const auto is_free =
      engine.check_targets({options.target}, engine::ExistingFiles::Replace).wait();
  if (!is_free) return Err(Failure::of(is_free.error()));
  Translator translator = TRY(Translator::load(TRY(options.models(job)), options.to));
  job.report(0.001f);

  const WorkingCopy copy = TRY(WorkingCopy::open(engine, document, options.temporary));
  // One object serves all pages, because it carries phrases and scales from one to the next. It
  // gets the copy's number, so no edit reaches `document`.
  PageTranslation translation(engine, copy.document(), translator);
  Report report;
  const auto count = static_cast<float>(std::max<size_t>(options.pages.size(), 1));
  for (size_t i = 0; i < options.pages.size(); ++i) {
    if (job.is_cancelled()) return Err(Failure::cancelled());
    // Places beyond the last page are passed over and not counted in the report.
    if (options.pages[i] >= copy.pages()) continue;
    const ScannedText scanned = TRY(ScannedText::show(engine, copy.document(), options.pages[i]));
    // Each page gets an equal share of the progress: the second of four runs from 0.25 to 0.5.
    const auto page =
        TRY(translation.run(options.pages[i], job.part(static_cast<float>(i) / count,
                                                       static_cast<float>(i + 1) / count)));
    TRY(scanned.settle());
    ++report.pages;
    report.replaced += page.replaced;
    report.set_smaller += page.set_smaller;
    report.left += page.left;
  }
  // The loop asks only before a page, so this catches a cancel that came during the last one,
  // before the target is written.
  if (job.is_cancelled()) return Err(Failure::cancelled());
  if (report.replaced == 0) return report;
  const auto saved = engine.save(copy.document(), options.target).wait();
  if (!saved) return Err(Failure::of(saved.error()));
  return report;
}

}  // namespace pdf_editor::translation
