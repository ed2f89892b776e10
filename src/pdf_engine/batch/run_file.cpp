/*
 * Takes one input through a batch action and puts the result in place. run() checks the input,
 * reserves the result names, opens the document, lets the action write a part beside the result
 * and only then moves it to its name. Engine errors pass through told(), which turns them into the
 * few reasons that a batch reports. FileRun remembers what must be undone: its destructor closes
 * the document, deletes the part and gives back names that keep() has not cleared.
 */
#include "pdf_engine/batch/run_file.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <signal.h>
#include <stdio.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <set>

#include "foundation/log.h"
#include "foundation/lower_case.h"
#include "pdf_engine/compression/save_smaller_copy.h"
#include "pdf_engine/content/page_ranges.h"
#include "pdf_engine/content/stamps/edits.h"
#include "pdf_engine/engine/saving/write_checked.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/engine/unsaved_files.h"
#include "pdf_engine/export/export_document.h"
#include "pdf_engine/joining/file_as_pdf.h"
#include "pdf_engine/joining/repair_file.h"
#include "pdf_engine/recognition/text_layer.h"
#include "pdf_engine/signatures/read_signatures.h"

namespace pdf_editor::batch {

using namespace engine;
using Kind = EngineError::Kind;
namespace fs = std::filesystem;

namespace {

constexpr uint32_t picture_dpi = 150;

// A kind that is not listed ends as ProcessingFailed, so a new one that deserves another reason
// needs its own case.
BatchFailure failure_of(const EngineError& error) {
  switch (error.kind) {
    case Kind::PasswordProtected:
    case Kind::WrongPassword:
    case Kind::Forbidden:  // its owner's password is needed
    case Kind::UnsupportedSecurity:
      return BatchFailure::PasswordProtected;
    case Kind::FileGone:
      return BatchFailure::Gone;
    case Kind::ReadFailed:
    case Kind::NotPdf:
    case Kind::NoPages:
    case Kind::OpenFailed:
    case Kind::ConvertFailed:
      return BatchFailure::Damaged;
    case Kind::ReadOnly:
    case Kind::WriteFailed:
    case Kind::ReplaceFailed:
    case Kind::FileExists:
      return BatchFailure::WriteFailed;
    case Kind::SameFile:
      return BatchFailure::OpenInTab;
    case Kind::PartlyWritten:
      // The reason lies in the error inside, which must be set: PartlyWritten around WriteFailed
      // gives WriteFailed.
      return failure_of(*error.inner);
    case Kind::CannotShrink:
      return BatchFailure::CannotShrink;
    case Kind::NoText:
      return BatchFailure::NoText;
    case Kind::NoTables:
      return BatchFailure::NoTables;
    case Kind::Cancelled:
      return BatchFailure::Stopped;
    default:
      return BatchFailure::ProcessingFailed;
  }
}

/// The part of a file name that others know this program's unfinished files by.
std::string new_part_name() {
  // Atomic, as several runs may ask at once. The process id keeps programs apart, the counter the
  // runs within one: .batch-4711-0.part, then .batch-4711-1.part.
  static std::atomic<uint64_t> counter = 0;
  return fmt::format(".batch-{}-{}.part", ::getpid(), counter++);
}

/// Takes away what a run left in the folder that was killed: once for each folder.
void remove_left_parts(const fs::path& folder) {
  static std::mutex mutex;
  static std::set<fs::path> known;
  {
    // The lock covers only the set, not the slow listing below. A run that finds the folder known
    // goes on at once, even while another is still clearing it.
    std::lock_guard lock(mutex);
    if (!known.insert(folder).second) return;
  }
  std::error_code error;
  std::vector<fs::path> left;
  for (fs::directory_iterator it(folder, error), end; !error && it != end; it.increment(error)) {
    int process = 0;
    unsigned long long number = 0;
    // sscanf returns 2 once both numbers are read, even if .part does not follow. Only %n, which
    // is reached after it, shows that: for .batch-4711-3.part.pdf length becomes 18, for
    // .batch-4711-3.txt it stays 0.
    int length = 0;
    const std::string name = it->path().filename().string();
    // Signal 0 sends nothing and only asks whether the process exists. EPERM would mean that it
    // lives under another user, so only ESRCH counts. This process lives too, which spares the
    // parts of runs in other threads. Ids of 0 and below would address groups of processes.
    if (std::sscanf(name.c_str(), ".batch-%d-%llu.part%n", &process, &number, &length) == 2 &&
        length > 0 && process > 0 && ::kill(process, 0) != 0 && errno == ESRCH)
      left.push_back(it->path());
  }
  // Deleted after the walk, so that the folder does not change under the iterator. A part can be a
  // folder with pictures in it, hence remove_all.
  for (const fs::path& part : left) fs::remove_all(part, error);
}

/// Gives a finished file its name. False when there is a file of that name already.
Result<bool, std::string> take_free_name(const fs::path& file, const fs::path& name) {
  // The kernel checks and renames in one step, so no other program can take the name in between.
  if (::renameat2(AT_FDCWD, file.c_str(), AT_FDCWD, name.c_str(), RENAME_NOREPLACE) == 0)
    return true;
  // Not every file system can refuse to replace.
  if (errno == EINVAL && ::link(file.c_str(), name.c_str()) == 0) {
    ::unlink(file.c_str());
    return true;
  }
  // errno comes from link() if that was tried, otherwise from renameat2(). Both report a taken
  // name as EEXIST.
  if (errno == EEXIST) return false;
  // rename() would replace a file without a word, hence the look before it. symlink_status does
  // not follow links, so a link that leads nowhere still counts as a taken name.
  std::error_code unknown;
  if ((errno == EPERM || errno == ENOTSUP) && !fs::exists(fs::symlink_status(name, unknown)) &&
      ::rename(file.c_str(), name.c_str()) == 0)
    return true;
  return Err(std::string(std::strerror(errno)));
}

// One run over one input, to be used once. It keeps references to its arguments, which must
// outlive it.
class FileRun {
 public:
  using Results = Result<BatchResult, BatchFailure>;

  FileRun(const BatchJob& job, const fs::path& input, ResultNames& names, const Engine& engine,
          const JobControl& control)
      : job_(job), input_(input), names_(names), engine_(engine), control_(control) {}
  // Runs after success and failure alike. After a rename part_ is gone and remove_all finds
  // nothing; after an overwrite, or with a folder of pictures, it is still there.
  ~FileRun() {
    if (document_) engine_.close_document(document_->document);
    std::error_code ignored;
    if (!part_.empty()) fs::remove_all(part_, ignored);
    names_.give_back(reserved_);
  }

  Results run() {
    // Only the extension decides, in lower case, so Scan.PDF is a PDF.
    const bool is_pdf = foundation::lower_case(input_.extension().string()) == ".pdf";
    if (is_pdf && job_.action == BatchAction::Convert &&
        job_.convert_to == ConvertTarget::PdfFromPictures)
      return Err(BatchFailure::AlreadyPdf);
    if (!is_pdf && !convert::input_kind(input_)) return Err(BatchFailure::UnsupportedKind);
    if (TRY(told(unsaved_in(engine_, {input_}).wait())).not_redacted)
      return Err(BatchFailure::RedactionUnsaved);

    if (job_.makes_pictures()) {
      // Opened before any names are taken, as the number of pages decides how many are needed.
      TRY(open(is_pdf));
      return make_pictures();
    }
    auto name = names_.take(job_, input_);
    if (!name) return Err(BatchFailure::NameTaken);
    // From here on every early return gives the name back through the destructor.
    reserved_ = {*name};
    // Asked before the document is opened, so that a target which the engine turns down costs
    // little work.
    TRY(told(engine_.check_targets({*name}, ExistingFiles::Replace).wait()));
    TRY(open(is_pdf));
    // A signature is worth more than what this adds.
    std::error_code is_new;
    // Only a result that would replace its own input is held back; elsewhere the signed or damaged
    // original stays. A repair that read 8 of 10 pages may be written beside the input, but not
    // over it. equivalent() compares the files, not the spelling of their paths, and is false for
    // a name that does not exist yet.
    if (fs::equivalent(*name, input_, is_new)) {
      if (document_->signed_file) return Err(BatchFailure::Signed);
      if (repair_ && (repair_->pages < repair_->total || repair_->incomplete > 0))
        return Err(BatchFailure::Incomplete);
    }

    remove_left_parts(name->parent_path());
    // In the folder of the result, since a rename cannot cross file systems. The extension stays
    // last, as look_at_signatures() goes by it: .batch-4711-0.part.pdf.
    part_ = name->parent_path() / (new_part_name() + name->extension().string());
    TRY(act());
    // Must come before finish(), which may move the part away.
    look_at_signatures();
    TRY(finish(part_, *name));
    return keep({*name});
  }

 private:
  template <class T>
  Result<T, BatchFailure> told(Result<T, EngineError> result) const {
    // Cancelling comes first, so an error that it caused is reported as Stopped and not as damage.
    if (control_.is_cancelled()) return Err(BatchFailure::Stopped);
    if (!result) {
      log_info("pdf_editor::batch", "{}: {}", input_.string(), result.error().message());
      return Err(failure_of(result.error()));
    }
    if constexpr (!std::is_void_v<T>)
      return std::move(*result);
    else
      return {};
  }

  // Leaves an open PDF in document_ whatever the input was, so the actions have to deal with PDFs
  // only: a watermark for another kind of file goes into the PDF made from it.
  Result<void, BatchFailure> open(bool is_pdf) {
    if (control_.is_cancelled()) return Err(BatchFailure::Stopped);
    if (is_pdf) {
      document_ = TRY(told(engine_.open_document(input_).wait()));
      if (document_->lost_pages || document_->was_repaired) TRY(repair());
    } else {
      auto pdf = joining::file_as_pdf(input_);
      if (!pdf)
        return Err(pdf.error() == convert::Failure::Gone ? BatchFailure::Gone
                                                         : BatchFailure::Damaged);
      document_ = TRY(told(engine_.open_bytes(std::string(pdf->view())).wait()));
    }
    return {};
  }

  /// Pages that a damaged file only names would be blank ones in the result, or spoil it.
  Result<void, BatchFailure> repair() {
    const size_t pages = document_->pages->size();
    auto bytes = pdf::SourceBytes::read_file(input_);
    if (!bytes) return Err(BatchFailure::Damaged);
    const std::string name = input_.filename().string();
    // The file was mended but no page is lost, so the open document stays and only the incomplete
    // pages are counted.
    if (document_->lost_pages.value_or(0) == 0) {
      const auto file = joining::InputFile::open(name, std::move(*bytes));
      repair_ = {pages, pages, file ? joining::count_incomplete(*file) : 0};
      return {};
    }
    auto repaired = TRY(told(joining::repair_file(name, std::move(*bytes))));
    // document_ is emptied before the new document is opened. If that fails, the destructor does
    // not close the old one a second time.
    engine_.close_document(std::exchange(document_, std::nullopt)->document);
    document_ = TRY(told(engine_.open_bytes(std::move(repaired.pdf)).wait()));
    // With 8 pages read and 2 lost this says 8 of 10. run() compares these two numbers before it
    // lets a result replace its input.
    repair_ = {repaired.pages, repaired.pages + repaired.lost, repaired.incomplete};
    return {};
  }

  void look_at_signatures() {
    if (!document_->signed_file || part_.extension() != ".pdf") return;
    const auto bytes = pdf::SourceBytes::read_file(part_);
    if (!bytes) return;
    // A result that was just protected can be read only with its new password.
    const bool is_protected = job_.action == BatchAction::Protect;
    breaks_signatures_ =
        std::ranges::any_of(sign::read_signatures(*bytes, is_protected ? job_.password : ""),
                            [](const sign::SignatureReport& it) {
                              return it.status == sign::SignatureStatus::Broken ||
                                     it.status == sign::SignatureStatus::Altered;
                            });
  }

  std::vector<uint32_t> all_positions() const {
    return content::every_page(document_->pages->size());
  }

  // --- Actions: each writes `part_` --------------------------------------------------------------

  Result<void, BatchFailure> act() {
    const DocumentId id = document_->document;
    switch (job_.action) {
      case BatchAction::Convert:
        // open() has already made the PDF, so it only has to be written.
        if (job_.convert_to == ConvertTarget::PdfFromPictures) return save();
        return export_file();
      case BatchAction::Compress:
        TRY(told(
            compression::save_smaller_copy(engine_, id, part_, job_.compress_level, control_)));
        return {};
      case BatchAction::RecogniseText:
        return recognise_text();
      case BatchAction::PageNumbers:
        return stamp(content::stamps::HeaderFooter{.footer_center = "{n}",
                                                   .date = job_.date_text,
                                                   .file_name = input_.filename().string(),
                                                   .size = 10});
      case BatchAction::Watermark:
        return stamp(content::stamps::Watermark{.text = job_.watermark_text,
                                                .opacity = 0.18f,
                                                .scale = 0.8f,
                                                .diagonal = true,
                                                .colour = {0x8e, 0x8e, 0x93}});
      case BatchAction::Protect:
        TRY(told(engine_
                     .protect(id, {.protection =
                                       security::ProtectionRequest{.user_password = job_.password},
                                   .target = part_})
                     .wait()));
        return {};
    }
    return Err(BatchFailure::ProcessingFailed);
  }

  Result<void, BatchFailure> save() {
    auto saved = engine_.save(document_->document, part_).wait();
    // It is told once; the file with the signatures stays.
    if (!saved && saved.error() == Kind::SignaturesWouldBreak)
      saved = engine_.save(document_->document, part_).wait();
    TRY(told(std::move(saved)));
    return {};
  }

  Result<void, BatchFailure> export_file() {
    using enum exports::Format;
    // convert_to is the index, so its first four values must stand in this order. PdfFromPictures
    // does not get here, as act() sends it to save(), and jobs that make pictures branch off in
    // run().
    constexpr exports::Format formats[] = {Word, Excel, PowerPoint, Text};
    return told(exports::export_document(engine_, document_->document,
                                         {.format = formats[static_cast<size_t>(job_.convert_to)],
                                          .pages = all_positions(),
                                          .target = part_,
                                          .sheets = job_.sheets,
                                          .slides_with_text = job_.editable_slides},
                                         control_));
  }

  Result<void, BatchFailure> stamp(content::stamps::StampSettings settings) {
    PageIds pages;
    for (const PageEntry& page : *document_->pages) pages.push_back(page.key.id);
    return change(content::AddStamps{std::move(pages), std::move(settings)});
  }

  Result<void, BatchFailure> recognise_text() {
    const auto without = TRY(told(engine_.pages_without_text(document_->document).wait()));
    // Walks the document and not the list of keys, so that the pages keep their order.
    std::vector<PageEntry> pages;
    for (const PageEntry& page : *document_->pages)
      if (std::ranges::find(without, page.key) != without.end()) pages.push_back(page);
    if (pages.empty()) return Err(BatchFailure::AlreadySearchable);
    auto read = recognise::recognise_missing_text(engine_, document_->document, pages,
                                                  job_.ocr_language, control_);
    if (!read)
      return Err(read.error() == recognise::Failure::Cancelled ? BatchFailure::Stopped
                                                               : BatchFailure::RecognitionFailed);
    // Nothing was recognised, so the pages are asked for their text directly. If one of them has
    // some, the file counts as searchable; a page whose text cannot be had counts as blank.
    if (read->empty()) {
      const bool has_text = std::ranges::any_of(pages, [&](const PageEntry& page) {
        const auto text = engine_.plain_text(document_->document, page.key).wait();
        return text && !is_blank(*text);
      });
      return Err(has_text ? BatchFailure::AlreadySearchable : BatchFailure::NothingRecognised);
    }
    return change(recognise::AddTextLayer{std::move(*read)});
  }

  // The common end of stamps and recognised text: the edit changes the open document, then save()
  // writes it to part_.
  Result<void, BatchFailure> change(DocumentEdit edit) {
    TRY(told(engine_.apply_edit(document_->document, std::move(edit)).wait()));
    return save();
  }

  // --- Names -------------------------------------------------------------------------------------

  Results make_pictures() {
    const auto pages = all_positions();
    auto names = names_.take_pictures(job_, input_, pages.size());
    if (!names) return Err(BatchFailure::NameTaken);
    reserved_ = *names;
    TRY(told(engine_.check_targets(*names, ExistingFiles::Replace).wait()));
    remove_left_parts(output_folder(job_, input_));
    // A folder this time, in which the pictures already have their final file names. part_ is set
    // before the folder is made, so the destructor also clears a half-done export.
    part_ = output_folder(job_, input_) / new_part_name();
    std::error_code error;
    fs::create_directory(part_, error);
    if (error) return Err(BatchFailure::WriteFailed);
    std::vector<fs::path> written;
    for (const fs::path& name : *names) written.push_back(part_ / name.filename());
    TRY(told(engine_
                 .export_pictures(document_->document, pages, written, picture_dpi,
                                  ExistingFiles::Refuse, control_)
                 .wait()));
    // Both lists have the same order: picture i gets name i.
    for (size_t i = 0; i < written.size(); ++i) TRY(finish(written[i], (*names)[i]));
    return keep(std::move(*names));
  }

  /// The result gets its name.
  Result<void, BatchFailure> finish(const fs::path& file, const fs::path& name) {
    if (control_.is_cancelled()) return Err(BatchFailure::Stopped);
    const auto placed = take_free_name(file, name);
    // A taken name gives false. With IfExists::Replace the old file is then overwritten from the
    // part, which the destructor deletes; with any other setting the run fails and the file of
    // that name stays as it is.
    if (placed && *placed) return {};
    if (placed && job_.if_exists == IfExists::Replace) {
      // The new file is what the old one was to others: its mode, its owner, links to it.
      auto bytes = pdf::SourceBytes::read_file(file);
      if (!bytes) return Err(BatchFailure::WriteFailed);
      return told(save::write_file_atomically(name, *bytes));
    }
    log_warn("pdf_editor::batch", "batch result could not take its name: {}",
             placed ? "another program has taken it" : placed.error());
    return Err(BatchFailure::WriteFailed);
  }

  BatchResult keep(std::vector<fs::path> names) {
    // Cleared so that the destructor does not give back names that are now in use.
    reserved_.clear();
    return {std::move(names), repair_, breaks_signatures_};
  }

  const BatchJob& job_;
  const fs::path& input_;
  ResultNames& names_;
  const Engine& engine_;
  const JobControl& control_;
  std::optional<DocumentSnapshot> document_;
  fs::path part_;  ///< what is written before it has its name: a file, or a folder
  std::vector<fs::path> reserved_;
  // Stays empty for a file that needed no repair.
  std::optional<BatchResult::Repair> repair_;
  bool breaks_signatures_ = false;
};

}  // namespace

Result<BatchResult, BatchFailure> run_file(const BatchJob& job, const fs::path& input,
                                           ResultNames& names, const Engine& engine,
                                           const JobControl& control) {
  // The temporary is destroyed at the end of this statement, so the cleaning up is done before the
  // caller goes on.
  return FileRun(job, input, names, engine, control).run();
}

}  // namespace pdf_editor::batch
