#pragma once

#include <deque>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "pdf_engine/engine/document_edit.h"
#include "pdf_engine/engine/file_contents.h"
#include "pdf_engine/engine/form_index.h"
#include "pdf_engine/engine/handles.h"
#include "pdf_engine/engine/requests.h"
#include "pdf_engine/engine/snapshot.h"
#include "pdf_engine/pdf/protection.h"
#include "pdf_engine/pdf/source_bytes.h"

// An open document as the engine thread holds it. Everything here is for that thread alone.

namespace pdf_editor::engine {

/// The bytes or the open file that PDFium reads a document from, as long as it is open.
class DocumentSource {
 public:
  explicit DocumentSource(pdf::SourceBytes bytes) : bytes_(std::move(bytes)) {}
  static Result<std::unique_ptr<DocumentSource>, EngineError> of_file(
      const std::filesystem::path& path);
  ~DocumentSource();
  DocumentSource(const DocumentSource&) = delete;

  /// Empty when PDFium reads from the file itself.
  const pdf::SourceBytes& bytes() const { return bytes_; }
  /// Null when PDFium refuses; last_load_error says why.
  PdfiumDocument load(const std::optional<std::string>& password);

 private:
  DocumentSource(int file, off_t size) : file_(file), size_(size) {}
  static int read_block(void* self, unsigned long position, unsigned char* buffer,
                        unsigned long size);

  pdf::SourceBytes bytes_;
  int file_ = -1;
  off_t size_ = 0;
  FPDF_FILEACCESS access_{};
};

/// Why PDFium did not load a document.
EngineError last_load_error(bool password_given);

/// A document that PDFium has open, together with what it reads from.
struct LoadedPdf {
  std::unique_ptr<DocumentSource> source;
  PdfiumDocument document;  // closed before its source goes

  static Result<LoadedPdf, EngineError> load(std::unique_ptr<DocumentSource> source,
                                             const std::optional<std::string>& password);
  static Result<LoadedPdf, EngineError> load(pdf::SourceBytes bytes,
                                             const std::optional<std::string>& password);
  uint32_t page_count() const;
  /// The whole document as PDFium writes it.
  Result<std::string, EngineError> save(FPDF_DWORD flags = 0) const;
};

/// A protection that the program has given the document, or taken from it.
struct ChangedProtection {
  std::optional<security::ProtectionSettings> settings;  ///< none: files are written unprotected
};

/// One step of undo or redo.
struct HistoryStep {
  std::vector<PageEdit> changes;
  PageTable before, after;
  uint64_t revision = 0;  ///< of the document after the step
  EditKind kind{};
  SaveLevel level{};
};

class EngineDocument {
 public:
  explicit EngineDocument(LoadedPdf pdf);
  EngineDocument(const EngineDocument&) = delete;

  /// A loaded page by its engine number. The last eight used stay loaded.
  Result<FPDF_PAGE, EngineError> page(uint32_t engine_page);
  /// What draws the form fields over the pages; null for a document without a form.
  FPDF_FORMHANDLE form();
  /// The page is loaded anew at its next use.
  void forget_page(uint32_t engine_page);

  /// Puts another rendition of the same document in place of the present one; pages keep their
  /// numbers.
  void replace_pdf(LoadedPdf replacement);

  /// The bytes that PDFium has loaded, while they hold the document as it is.
  struct Source {
    pdf::SourceBytes bytes;  ///< empty when they do not, or when PDFium reads a file
    size_t file_size = 0;    ///< the beginning of them that is the file as it was opened
    /// Engine pages that PDFium has turned or cropped since: that alone the bytes do not tell.
    std::set<uint32_t> turned_pages = {};
  };
  Source current_source() const;
  /// `replace_pdf` as a part of an edit that was made in the bytes themselves.
  void replace_by_edited(LoadedPdf replacement, size_t file_size);
  /// To be called when PDFium has turned or cropped a page.
  void note_turned(uint32_t engine_page) { turned_pages_.insert(engine_page); }
  /// To be called when it has done anything else to its document.
  void forget_source() { source_is_of_.reset(); }
  /// To be called after each edit, undo and redo. When PDFium may have changed more than that, the
  /// loaded bytes are out of date from then on.
  enum class PdfiumDocument : bool { AsLoaded, MayDiffer };
  void count_step(PdfiumDocument document);

  /// To be called before any change of what is drawn on a page: see make_font_names_distinct.
  Result<void, EngineError> prepare_content_edits();

  /// The revision that the pages shown have now: that of the newest step not undone.
  uint64_t revision() const { return undo.empty() ? oldest_undo_revision : undo.back().revision; }
  bool is_modified() const { return saved_revision != revision(); }

  LoadedPdf pdf;
  PageTable pages;

  std::deque<HistoryStep> undo, redo;  ///< newest last
  uint64_t edit_revision = 0;          ///< counts the changes ever made
  uint64_t oldest_undo_revision = 0;   ///< of the newest step that the full undo list has dropped
  std::optional<uint64_t> saved_revision;
  SaveLevel save_level{};  ///< the highest since the file was last written

  /// For each engine page that stands in for another: the one it came from. Whatever refers to a
  /// page of the file finds it through here, however often it was copied.
  std::map<uint32_t, uint32_t> origin_of;
  uint32_t origin(uint32_t engine_page) const;

  std::optional<std::filesystem::path> path;
  std::optional<FileStamp> stamp;  ///< of the file when it was opened or last saved
  std::optional<std::string> password;
  /// Asks PDFium how the document that it has loaded is protected.
  void read_security();
  int security_revision = -1;  ///< of the file as opened; negative: not encrypted
  uint32_t permissions = 0xffffffff;
  /// For every file written from now on; without it they are protected as the one that was opened.
  std::optional<ChangedProtection> protection;
  bool is_protected() const {
    return protection ? protection->settings.has_value() : security_revision >= 0;
  }
  /// Opens the files that are written.
  std::optional<std::string> file_password() const;
  Access access() const;
  bool signed_file = false;
  EditedOutline outline;
  bool may_have_numbered_stamps = true;  ///< known once the pages have been looked through

  SharedForm form_index;  ///< read once for each page table
  PageTable form_index_of;

 private:
  /// The form looks at a page once more before it goes.
  struct ClosePage {
    FPDF_FORMHANDLE form = nullptr;
    void operator()(FPDF_PAGE page) const {
      if (form) pdfium.FORM_OnBeforeClosePage(page, form);
      pdfium.FPDF_ClosePage(page);
    }
  };
  struct CachedPage {
    uint32_t engine_page;
    std::unique_ptr<std::remove_pointer_t<FPDF_PAGE>, ClosePage> page;
  };
  FPDF_FORMFILLINFO form_callbacks_{};  // PDFium keeps its address
  std::optional<PdfiumForm> form_;
  std::vector<CachedPage> cached_pages_;  // least recently used first
  bool content_is_prepared_ = false;
  uint64_t steps_ = 0;                        // edits, undos and redos
  std::optional<uint64_t> source_is_of_ = 0;  // the step after which it holds the document
  size_t file_size_ = 0;
  std::set<uint32_t> turned_pages_;
};

/// As PDFium tells it.
PageSize page_size(FPDF_DOCUMENT document, uint32_t engine_page);

}  // namespace pdf_editor::engine
