#include "pdf_engine/joining/repair_file.h"

#include "pdf_engine/pdf/protection.h"

namespace pdf_editor::joining {

using engine::EngineError;

Result<RepairedFile, EngineError> repair_file(std::string name, pdf::SourceBytes bytes,
                                              std::string password) {
  const auto file = TRY(InputFile::open(std::move(name), std::move(bytes), std::move(password)));
  RepairedFile repaired;
  std::vector<PageChoice> pages;
  for (const uint32_t page : file.readable_pages()) pages.push_back({0, page});
  repaired.lost = file.tree.pages.size() - pages.size();
  // Without its protection everybody could read what was meant for few.
  const auto protection = security::existing_protection(file.reader);
  if (!protection) return Err(EngineError::failed(protection.error().message()));
  repaired.pages = pages.size();
  repaired.pdf = TRY(join_pages({&file, 1}, pages, {.primary = 0, .encryptor = protection->get()}))
                     .to_string();
  return repaired;
}

}  // namespace pdf_editor::joining
