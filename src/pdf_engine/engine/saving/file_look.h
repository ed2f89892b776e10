#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/time.h"
#include "pdf_engine/engine/saving/compose.h"

namespace pdf_editor::save {

/// One number for all that a page shows. A page that cannot be read has one as well: it is no
/// reason not to save the others.
uint64_t fingerprint(engine::FPDF_DOCUMENT document, uint32_t page);

/// PDFium's look at a written file before it takes the old one's place: it opens, has as many pages
/// as the document shows, and these show what they did: boxes, annotations, objects and text. Of
/// thousands of pages it compares as many as a moment suffices for. For the engine thread alone.
class FileLook {
 public:
  FileLook(const SavableDocument& document, const ComposedFile& file,
           std::filesystem::path written);
  ~FileLook();

  /// Looks at the next page; answers when there is nothing more to do.
  std::optional<Result<void, engine::EngineError>> step();

 private:
  struct WrittenFile;
  Result<void, engine::EngineError> open();

  // The document may change meanwhile: it is compared as it was.
  engine::DocumentContent before_;
  std::shared_ptr<const engine::ReadFile> file_;
  std::optional<std::string> password_, new_password_;
  std::filesystem::path path_;
  std::vector<uint32_t> order_;   // engine pages
  std::vector<uint32_t> places_;  // in the new file, of the pages to compare
  size_t next_ = 0;
  foundation::Instant end_{};
  std::optional<engine::LoadedPdf> expected_;
  std::unique_ptr<WrittenFile> written_;
};

}  // namespace pdf_editor::save
