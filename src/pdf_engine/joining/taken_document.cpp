/*
 * Copies an open document once and makes new files of its pages from that copy. take gets the page
 * table and the bytes together, so a position in the table is also the page's index in the file.
 * join relies on this to turn page ids into indexes, and may be called repeatedly, as it changes
 * nothing here.
 */
#include "pdf_engine/joining/taken_document.h"

#include <algorithm>

#include "pdf_engine/engine/saving/document_copy.h"
#include "pdf_engine/pdf/protection.h"

namespace pdf_editor::joining {

using namespace engine;
using Kind = EngineError::Kind;

Result<TakenDocument, EngineError> TakenDocument::take(const Engine& engine, DocumentId id,
                                                       Right needs) {
  auto [document, file] = TRY(save::DocumentCopy::take(engine, id, needs));
  return TakenDocument{
      document.content.pages,
      TRY(InputFile::open("", std::move(file), document.file_password.value_or("")))};
}

Result<pdf::ByteChain, EngineError> TakenDocument::join(const PageIds& ids) const {
  if (ids.empty()) return Err(EngineError(Kind::NotApplicable));
  std::vector<PageChoice> choice;
  for (const uint64_t id : ids) {
    const auto page = std::ranges::find(*pages, id, [](auto& entry) { return entry.key.id; });
    // An id that the table lacks fails the whole call, so no file comes out with pages missing.
    if (page == pages->end()) return Err(EngineError(Kind::PageChanged));
    // The id in the table's third entry becomes page 2 of file 0, the only one joined.
    choice.push_back({0, static_cast<uint32_t>(page - pages->begin())});
  }
  auto protection = security::existing_protection(file.reader);
  if (!protection) return Err(EngineError::write_failed(protection.error().message()));
  return join_pages({&file, 1}, choice, {.primary = 0, .encryptor = protection->get()});
}

}  // namespace pdf_editor::joining
