#include "pdf_engine/engine/jobs.h"

namespace pdf_editor::engine::jobs {
namespace {

using Kind = EngineError::Kind;

/// Loads what was read, or the file itself when it is too large to be kept in memory.
Result<std::unique_ptr<EngineDocument>, EngineError> load(FileContents& contents,
                                                          const std::filesystem::path& path,
                                                          std::optional<std::string> password) {
  auto source = contents.bytes.empty() ? TRY(DocumentSource::of_file(path))
                                       : std::make_unique<DocumentSource>(contents.bytes);
  auto document =
      std::make_unique<EngineDocument>(TRY(LoadedPdf::load(std::move(source), password)));
  document->password = std::move(password);
  document->read_security();
  document->signed_file = contents.has_signatures;
  return document;
}

}  // namespace

Reply<DocumentSnapshot> open_document(EngineState& state, FileContents contents,
                                      const std::filesystem::path& path,
                                      std::optional<std::string> password) {
  auto document = TRY(load(contents, path, std::move(password)));
  document->path = path;
  document->stamp = contents.stamp;
  document->saved_revision = document->revision();
  return state.snapshot(TRY(state.add(std::move(document), contents.sizes)));
}

Reply<DocumentSnapshot> open_as_new(EngineState& state, FileContents contents,
                                    const std::filesystem::path& path,
                                    std::optional<std::string> password) {
  auto document = TRY(load(contents, path, std::move(password)));
  return state.snapshot(TRY(state.add(std::move(document), contents.sizes)));
}

Reply<DocumentSnapshot> open_bytes(EngineState& state, std::string pdf,
                                   std::optional<std::string> password) {
  if (pdf.empty()) return Err(EngineError(Kind::NotPdf));
  auto contents =
      TRY(FileContents::of(pdf::SourceBytes::own(std::move(pdf)), password.value_or("")));
  return open_as_new(state, std::move(contents), {}, std::move(password));
}

Reply<DocumentSnapshot> unlock(EngineState& state, DocumentId id, std::string password) {
  EngineDocument* document = TRY(state.document(id));
  if (!document->path) return Err(EngineError(Kind::NoFile));
  uint32_t count = document->pdf.page_count();
  bool as_in_file = !document->is_modified() && document->pages->size() == count;
  for (uint32_t i = 0; as_in_file && i < count; ++i)
    as_in_file = (*document->pages)[i].engine_page == i;
  if (!as_in_file) return Err(EngineError(Kind::PageChanged));

  auto contents = TRY(FileContents::read(*document->path, password));
  auto unlocked = TRY(load(contents, *document->path, std::move(password)));
  constexpr uint32_t modify = 8, assemble = 1024;
  bool may_change = (unlocked->permissions & modify) ||
                    (unlocked->security_revision > 2 && (unlocked->permissions & assemble));
  if (!may_change) return Err(EngineError(Kind::WrongPassword));
  if (unlocked->pdf.page_count() != count) return Err(EngineError(Kind::PageChanged));

  document->replace_pdf(std::move(unlocked->pdf));
  document->password = std::move(unlocked->password);
  document->security_revision = unlocked->security_revision;
  document->permissions = unlocked->permissions;
  document->stamp = contents.stamp;
  auto pages = *document->pages;
  for (auto& entry : pages) state.refresh(*document, entry);
  document->pages = std::make_shared<const std::vector<PageEntry>>(std::move(pages));
  return state.snapshot(id);
}

}  // namespace pdf_editor::engine::jobs
