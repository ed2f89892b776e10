#include <sys/stat.h>

#include <cerrno>
#include <cstring>
#include <fstream>

#include "pdf_engine/engine/jobs.h"

namespace pdf_editor::engine::jobs {
namespace {

using Kind = EngineError::Kind;

/// Larger files are read as PDFium asks for them.
constexpr off_t largest_in_memory = 512 << 20;

Result<std::string, EngineError> read_file(const std::filesystem::path& path, size_t size) {
  std::string bytes;
  bytes.resize(size);
  std::ifstream file(path, std::ios::binary);
  if (!file.read(bytes.data(), static_cast<std::streamsize>(size)))
    return Err(EngineError(Kind::ReadFailed, std::strerror(errno ? errno : EIO)));
  return bytes;
}

Result<std::unique_ptr<EngineDocument>, EngineError> document_from(
    std::string bytes, std::optional<std::string> password) {
  bool is_signed = bytes.find("/ByteRange") != std::string::npos;
  auto pdf = TRY(LoadedPdf::load(std::move(bytes), password));
  auto document = std::make_unique<EngineDocument>(std::move(pdf));
  document->signed_file = is_signed;
  document->password = std::move(password);
  return document;
}

void read_security(EngineDocument& document) {
  FPDF_DOCUMENT pdf = document.pdf.document.get();
  document.security_revision = pdfium.FPDF_GetSecurityHandlerRevision(pdf);
  document.permissions = static_cast<uint32_t>(pdfium.FPDF_GetDocPermissions(pdf));
}

}  // namespace

Reply<DocumentSnapshot> open_document(EngineState& state, const std::filesystem::path& path,
                                      std::optional<std::string> password) {
  struct stat facts;
  if (stat(path.c_str(), &facts) != 0)
    return Err(EngineError(Kind::ReadFailed, std::strerror(errno)));
  if (!S_ISREG(facts.st_mode)) return Err(EngineError(Kind::ReadFailed, "not a file"));
  if (facts.st_size == 0) return Err(EngineError(Kind::NotPdf));
  auto stamp = FileStamp::of(path);

  std::unique_ptr<EngineDocument> document;
  if (facts.st_size <= largest_in_memory) {
    // Kept for the document's whole life: another program may write into the file meanwhile.
    auto bytes = TRY(read_file(path, facts.st_size));
    document = TRY(document_from(std::move(bytes), std::move(password)));
  } else {
    auto pdf = TRY(LoadedPdf::load(TRY(DocumentSource::of_file(path)), password));
    document = std::make_unique<EngineDocument>(std::move(pdf));
    document->password = std::move(password);
  }
  read_security(*document);
  document->path = path;
  document->stamp = stamp;
  document->saved_revision = document->revision();
  return state.snapshot(TRY(state.add(std::move(document))));
}

Reply<DocumentSnapshot> open_bytes(EngineState& state, std::string pdf,
                                   std::optional<std::string> password) {
  if (pdf.empty()) return Err(EngineError(Kind::NotPdf));
  auto document = TRY(document_from(std::move(pdf), std::move(password)));
  read_security(*document);
  return state.snapshot(TRY(state.add(std::move(document))));
}

}  // namespace pdf_editor::engine::jobs
