#include "pdf_engine/engine/engine_document.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstring>

#include "pdf_engine/fonts/distinct_names.h"

namespace pdf_editor::engine {

Result<std::unique_ptr<DocumentSource>, EngineError> DocumentSource::of_file(
    const std::filesystem::path& path) {
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  struct stat facts;
  if (file < 0 || fstat(file, &facts) != 0) {
    std::string reason = std::strerror(errno);
    if (file >= 0) close(file);
    return Err(EngineError(EngineError::Kind::ReadFailed, std::move(reason)));
  }
  return std::unique_ptr<DocumentSource>(new DocumentSource(file, facts.st_size));
}

DocumentSource::~DocumentSource() {
  if (file_ >= 0) close(file_);
}

PdfiumDocument DocumentSource::load(const std::optional<std::string>& password) {
  const char* key = password ? password->c_str() : nullptr;
  if (file_ < 0)
    return PdfiumDocument(pdfium.FPDF_LoadMemDocument64(bytes_.view().data(), bytes_.size(), key));
  access_ = {static_cast<unsigned long>(size_), &DocumentSource::read_block, this};
  return PdfiumDocument(pdfium.FPDF_LoadCustomDocument(&access_, key));
}

int DocumentSource::read_block(void* self, unsigned long position, unsigned char* buffer,
                               unsigned long size) {
  int file = static_cast<DocumentSource*>(self)->file_;
  while (size > 0) {
    ssize_t got = pread(file, buffer, size, static_cast<off_t>(position));
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) return 0;
    position += got;
    buffer += got;
    size -= got;
  }
  return 1;
}

EngineError last_load_error(bool password_given) {
  using enum EngineError::Kind;
  switch (pdfium.FPDF_GetLastError()) {
    case FPDF_ERR_SECURITY:
      return UnsupportedSecurity;
    case FPDF_ERR_PASSWORD:
      return password_given ? WrongPassword : PasswordProtected;
    case FPDF_ERR_FILE:
      return {ReadFailed, "the file could not be opened"};
    default:
      return NotPdf;
  }
}

Result<LoadedPdf, EngineError> LoadedPdf::load(std::unique_ptr<DocumentSource> source,
                                               const std::optional<std::string>& password) {
  auto document = source->load(password);
  if (!document) return Err(last_load_error(password.has_value()));
  return LoadedPdf{std::move(source), std::move(document)};
}

Result<LoadedPdf, EngineError> LoadedPdf::load(pdf::SourceBytes bytes,
                                               const std::optional<std::string>& password) {
  return load(std::make_unique<DocumentSource>(std::move(bytes)), password);
}

uint32_t LoadedPdf::page_count() const {
  return static_cast<uint32_t>(std::max(0, pdfium.FPDF_GetPageCount(document.get())));
}

Result<std::string, EngineError> LoadedPdf::save(FPDF_DWORD flags) const {
  struct Writer : FPDF_FILEWRITE {
    std::string bytes;
  } writer;
  writer.version = 1;
  writer.WriteBlock = [](FPDF_FILEWRITE* self, const void* data, unsigned long size) {
    static_cast<Writer*>(self)->bytes.append(static_cast<const char*>(data), size);
    return 1;
  };
  if (!pdfium.FPDF_SaveAsCopy(document.get(), &writer, flags))
    return Err(EngineError::failed("the document could not be written"));
  return std::move(writer.bytes);
}

EngineDocument::EngineDocument(LoadedPdf loaded)
    : pdf(std::move(loaded)), file_size_(pdf.source->bytes().size()) {}

Result<FPDF_PAGE, EngineError> EngineDocument::page(uint32_t engine_page) {
  if (engine_page >= pdf.page_count()) return Err(EngineError::no_such_page(engine_page));
  auto cached = std::ranges::find(cached_pages_, engine_page, &CachedPage::engine_page);
  if (cached != cached_pages_.end()) {
    std::rotate(cached, cached + 1, cached_pages_.end());
    return cached_pages_.back().page.get();
  }
  FPDF_FORMHANDLE fields = form();
  FPDF_PAGE page = pdfium.FPDF_LoadPage(pdf.document.get(), static_cast<int>(engine_page));
  if (!page) return Err(EngineError::failed("the page could not be read"));
  constexpr size_t most_pages = 8;
  if (cached_pages_.size() == most_pages) cached_pages_.erase(cached_pages_.begin());
  cached_pages_.push_back({engine_page, {page, ClosePage{fields}}});
  return page;
}

FPDF_FORMHANDLE EngineDocument::form() {
  if (!form_) {
    form_callbacks_.version = 1;
    form_.emplace(
        pdfium.FPDF_GetFormType(pdf.document.get()) == 0
            ? nullptr
            : pdfium.FPDFDOC_InitFormFillEnvironment(pdf.document.get(), &form_callbacks_));
  }
  return form_->get();
}

void EngineDocument::forget_page(uint32_t engine_page) {
  std::erase_if(cached_pages_, [&](auto& cached) { return cached.engine_page == engine_page; });
}

void EngineDocument::replace_pdf(LoadedPdf replacement) {
  cached_pages_.clear();
  form_.reset();
  pdf.document.reset();
  pdf = std::move(replacement);
  source_is_of_.reset();
  file_size_ = 0;
  turned_pages_.clear();
}

EngineDocument::Source EngineDocument::current_source() const {
  return source_is_of_ == steps_ ? Source{pdf.source->bytes(), file_size_, turned_pages_}
                                 : Source{};
}

void EngineDocument::replace_by_edited(LoadedPdf replacement, size_t file_size) {
  replace_pdf(std::move(replacement));
  source_is_of_ = steps_ + 1;
  file_size_ = file_size;
}

void EngineDocument::count_step(PdfiumDocument document) {
  if (document == PdfiumDocument::AsLoaded && source_is_of_ == steps_) ++*source_is_of_;
  ++steps_;
}

Result<void, EngineError> EngineDocument::prepare_content_edits() {
  if (content_is_prepared_) return {};
  auto bytes = pdf::SourceBytes::own(TRY(pdf.save()));
  if (auto prepared = pdf::fonts::make_font_names_distinct(bytes, password.value_or("")))
    replace_pdf(TRY(LoadedPdf::load(std::move(*prepared), password)));
  content_is_prepared_ = true;
  return {};
}

void EngineDocument::read_security() {
  security_revision = pdfium.FPDF_GetSecurityHandlerRevision(pdf.document.get());
  permissions = static_cast<uint32_t>(pdfium.FPDF_GetDocPermissions(pdf.document.get()));
}

std::optional<std::string> EngineDocument::file_password() const {
  if (!protection) return password;
  return protection->settings ? std::optional(protection->settings->password) : std::nullopt;
}

Access EngineDocument::access() const {
  Access access;
  if (protection || security_revision < 0) return access;

  // Bits as the PDF standard numbers them; from revision 3 on there are finer ones.
  enum : uint32_t {
    Print = 4,
    Modify = 8,
    Copy = 16,
    Annotate = 32,
    Fill = 256,
    Extract = 512,
    Assemble = 1024,
    PrintWell = 2048,
  };
  uint32_t rights = permissions;
  bool fine = security_revision >= 3;
  if (!(rights & Print))
    access.print = PrintRight::Forbidden;
  else if (fine && !(rights & PrintWell))
    access.print = PrintRight::LowQuality;
  uint32_t all = Print | Modify | Copy | Annotate;
  if (fine) all |= Fill | Extract | Assemble | PrintWell;
  access.unrestricted = (rights & all) == all;
  access.pages_locked = !(rights & Modify) && !(fine && (rights & Assemble));
  access.copy_locked = !(rights & Copy);
  return access;
}

uint32_t EngineDocument::origin(uint32_t engine_page) const {
  for (auto found = origin_of.find(engine_page); found != origin_of.end();
       found = origin_of.find(engine_page))
    engine_page = found->second;
  return engine_page;
}

PageSize page_size(FPDF_DOCUMENT document, uint32_t engine_page) {
  FS_SIZEF size{};
  pdfium.FPDF_GetPageSizeByIndexF(document, static_cast<int>(engine_page), &size);
  return PageSize::of(size.width, size.height);
}

}  // namespace pdf_editor::engine
