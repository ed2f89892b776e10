#include <sys/stat.h>

#include <cerrno>
#include <cstring>

#include "pdf_engine/engine/jobs.h"

namespace pdf_editor::engine::jobs {
namespace {

using Kind = EngineError::Kind;

/// Larger files are read as PDFium asks for them.
constexpr off_t largest_in_memory = 512 << 20;

Result<LoadedPdf, EngineError> load_file(const std::filesystem::path& path,
                                         const std::optional<std::string>& password) {
  struct stat facts;
  if (stat(path.c_str(), &facts) != 0)
    return Err(EngineError(Kind::ReadFailed, std::strerror(errno)));
  if (!S_ISREG(facts.st_mode)) return Err(EngineError(Kind::ReadFailed, "not a file"));
  if (facts.st_size == 0) return Err(EngineError(Kind::NotPdf));
  if (facts.st_size > largest_in_memory)
    return LoadedPdf::load(TRY(DocumentSource::of_file(path)), password);
  // Kept for the document's whole life: another program may write into the file meanwhile.
  auto bytes = pdf::SourceBytes::read_file(path);
  if (!bytes) return Err(EngineError(Kind::ReadFailed, bytes.error()));
  return LoadedPdf::load(std::move(*bytes), password);
}

/// Takes over what a freshly loaded rendition says about the document.
void read_facts(EngineDocument& document, std::optional<std::string> password) {
  FPDF_DOCUMENT pdf = document.pdf.document.get();
  document.password = std::move(password);
  document.security_revision = pdfium.FPDF_GetSecurityHandlerRevision(pdf);
  document.permissions = static_cast<uint32_t>(pdfium.FPDF_GetDocPermissions(pdf));
  document.signed_file =
      document.pdf.source->bytes().view().find("/ByteRange") != std::string_view::npos;
}

}  // namespace

Reply<DocumentSnapshot> open_document(EngineState& state, const std::filesystem::path& path,
                                      std::optional<std::string> password) {
  auto stamp = FileStamp::of(path);
  auto document = std::make_unique<EngineDocument>(TRY(load_file(path, password)));
  read_facts(*document, std::move(password));
  document->path = path;
  document->stamp = stamp;
  document->saved_revision = document->revision();
  return state.snapshot(TRY(state.add(std::move(document))));
}

Reply<DocumentSnapshot> open_bytes(EngineState& state, std::string pdf,
                                   std::optional<std::string> password) {
  if (pdf.empty()) return Err(EngineError(Kind::NotPdf));
  auto bytes = pdf::SourceBytes::own(std::move(pdf));
  auto document =
      std::make_unique<EngineDocument>(TRY(LoadedPdf::load(std::move(bytes), password)));
  read_facts(*document, std::move(password));
  return state.snapshot(TRY(state.add(std::move(document))));
}

Reply<DocumentSnapshot> unlock(EngineState& state, DocumentId id, std::string password) {
  EngineDocument* document = TRY(state.document(id));
  if (!document->path) return Err(EngineError(Kind::NoFile));
  uint32_t count = document->pdf.page_count();
  bool as_in_file = !document->is_modified() && document->pages->size() == count;
  for (uint32_t i = 0; as_in_file && i < count; ++i)
    as_in_file = (*document->pages)[i].engine_page == i;
  if (!as_in_file) return Err(EngineError(Kind::PageChanged));

  EngineDocument unlocked(TRY(load_file(*document->path, password)));
  read_facts(unlocked, std::move(password));
  constexpr uint32_t modify = 8, assemble = 1024;
  bool may_change = (unlocked.permissions & modify) ||
                    (unlocked.security_revision > 2 && (unlocked.permissions & assemble));
  if (!may_change) return Err(EngineError(Kind::WrongPassword));
  if (unlocked.pdf.page_count() != count) return Err(EngineError(Kind::PageChanged));

  document->replace_pdf(std::move(unlocked.pdf));
  document->password = std::move(unlocked.password);
  document->security_revision = unlocked.security_revision;
  document->permissions = unlocked.permissions;
  document->stamp = FileStamp::of(*document->path);
  auto pages = *document->pages;
  for (auto& entry : pages) state.refresh(*document, entry);
  document->pages = std::make_shared<const std::vector<PageEntry>>(std::move(pages));
  ++document->page_table_generation;
  return state.snapshot(id);
}

}  // namespace pdf_editor::engine::jobs
