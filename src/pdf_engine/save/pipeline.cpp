/*
 * Saves an open document with the pages it shows, in the order it shows them. The engine's bytes
 * are loaded again to take the fingerprints of these pages, and only then are the pages put in
 * order. The finished bytes go to the checked write together with a check that compares their
 * fingerprints with the expected ones.
 */
#include "pdf_engine/save/pipeline.h"

#include "pdf_engine/save/page_fingerprint.h"
#include "pdf_engine/save/page_order.h"
#include "pdf_engine/save/write_checked.h"

namespace pdf_editor::save {

using namespace engine;
using pdf::SourceBytes;

namespace {

std::vector<uint32_t> pages_shown(const EngineDocument& document) {
  std::vector<uint32_t> order;
  order.reserve(document.pages->size());
  for (const auto& entry : *document.pages) order.push_back(entry.engine_page);
  return order;
}

// The check owns the fingerprints, so it does not depend on the caller's variables.
FileCheck holds_pages(Fingerprints expected) {
  return [expected = std::move(expected)](const LoadedPdf& written) -> Result<void, EngineError> {
    if (TRY(page_fingerprints(written)) != expected)
      return Err(EngineError(EngineError::Kind::WrittenFileDiffers));
    return {};
  };
}

}  // namespace

Result<std::string, EngineError> chosen_pages(const EngineDocument& document,
                                              const std::vector<uint32_t>& order) {
  auto bytes = SourceBytes::own(TRY(document.pdf.save()));
  return std::string(TRY(apply_page_order(bytes, document.password, order)).view());
}

Result<void, EngineError> write_document(const EngineDocument& document,
                                         const std::filesystem::path& target, KeepBackup backup) {
  auto order = pages_shown(document);
  auto bytes = SourceBytes::own(TRY(document.pdf.save()));
  auto written = TRY(LoadedPdf::load(bytes, document.password));
  // Taken before the pages are moved, so that a mistake in moving them shows up as a difference.
  auto expected = TRY(page_fingerprints(written, &order));
  // An order with fewer pages than the file is no file order either, so removed pages are dropped
  // here too.
  if (!is_file_order(order, written.page_count()))
    bytes = TRY(apply_page_order(bytes, document.password, order));

  pdf::ByteChain chain;
  chain.append(bytes);
  return write_checked(target, chain, holds_pages(std::move(expected)),
                       {.password = document.password, .backup = backup});
}

}  // namespace pdf_editor::save
