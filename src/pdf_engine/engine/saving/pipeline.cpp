#include "pdf_engine/engine/saving/pipeline.h"

#include <map>
#include <set>

#include "pdf_engine/engine/saving/append_edits.h"
#include "pdf_engine/engine/saving/page_fingerprint.h"
#include "pdf_engine/engine/saving/page_order.h"
#include "pdf_engine/engine/saving/write_checked.h"
#include "pdf_engine/engine/saving/write_outline.h"
#include "pdf_engine/save/file_comparison.h"
#include "pdf_engine/save/rewrite.h"
#include "pdf_engine/save/usage_rights.h"

namespace pdf_editor::save {

using namespace engine;
using pdf::Reader;
using pdf::SourceBytes;

namespace {

std::vector<uint32_t> pages_shown(const EngineDocument& document) {
  std::vector<uint32_t> order;
  order.reserve(document.pages->size());
  for (const auto& entry : *document.pages) order.push_back(entry.engine_page);
  return order;
}

/// Copies whose original is not shown, first copies first.
std::map<uint32_t, uint32_t> stand_ins(const EngineDocument& document,
                                       const std::vector<uint32_t>& order) {
  std::set<uint32_t> present(order.begin(), order.end());
  std::map<uint32_t, uint32_t> originals;
  for (uint32_t page : order)
    if (present.insert(document.origin(page)).second) originals[page] = document.origin(page);
  return originals;
}

/// What goes into the file: the bytes as they are, or written anew under another protection.
Result<pdf::ByteChain, EngineError> as_protected(const EngineDocument& document,
                                                 const SourceBytes& bytes) {
  pdf::ByteChain chain;
  chain.append(bytes);
  if (!document.protection) return chain;
  auto reader = Reader::open(bytes, {.password = document.password.value_or("")});
  if (!reader) return Err(EngineError::write_failed(reader.error().message()));
  const auto& settings = document.protection->settings;
  auto encryptor = settings ? security::new_protection(*settings) : nullptr;
  auto written = pdf::save::rewrite(*reader, encryptor.get());
  if (!written) return Err(EngineError::write_failed(written.error().message()));
  return std::move(*written);
}

FileCheck holds_pages(Fingerprints expected) {
  return [expected = std::move(expected)](const LoadedPdf& written) -> Result<void, EngineError> {
    if (TRY(page_fingerprints(written)) != expected)
      return Err(EngineError(EngineError::Kind::WrittenFileDiffers));
    return {};
  };
}

FileCheck has_pages(size_t number) {
  return [number](const LoadedPdf& written) -> Result<void, EngineError> {
    if (written.page_count() != number)
      return Err(EngineError(EngineError::Kind::WrittenFileDiffers));
    return {};
  };
}

}  // namespace

Result<std::string, EngineError> chosen_pages(const EngineDocument& document,
                                              const std::vector<uint32_t>& order) {
  auto bytes = SourceBytes::own(TRY(document.pdf.save()));
  bytes = TRY(apply_page_order(bytes, document.password, order));
  return TRY(as_protected(document, bytes)).to_string();
}

Result<void, EngineError> write_pages(const EngineDocument& document,
                                      const std::vector<uint32_t>& order,
                                      const std::filesystem::path& target) {
  auto bytes = SourceBytes::own(TRY(document.pdf.save()));
  auto expected = TRY(page_fingerprints(TRY(LoadedPdf::load(bytes, document.password)), &order));
  bytes = TRY(apply_page_order(bytes, document.password, order));
  return write_checked(target, TRY(as_protected(document, bytes)), holds_pages(std::move(expected)),
                       {.password = document.file_password()});
}

namespace {

/// The document's file with the changes added to its bytes; nothing when they do not fit there.
struct AppendedFile {
  pdf::ByteChain bytes;
  Fingerprints pages;
};
Result<std::optional<AppendedFile>, EngineError> append_changes(
    const EngineDocument& document, const std::vector<uint32_t>& order) {
  if (!document.path || !document.stamp || document.protection) return std::nullopt;
  auto now = FileStamp::of(*document.path);
  if (!now || !now->unchanged_since(*document.stamp)) return std::nullopt;
  bool modified = document.is_modified();
  if (modified &&
      (document.save_level > SaveLevel::Marks || !is_file_order(order, document.pdf.page_count())))
    return std::nullopt;

  auto old_bytes = SourceBytes::read_file(*document.path);
  if (!old_bytes) return std::nullopt;
  AppendedFile result;
  if (!modified) {
    result.bytes.append(*old_bytes);
    result.pages = TRY(page_fingerprints(TRY(LoadedPdf::load(*old_bytes, document.password))));
    return result;
  }
  auto old_file = Reader::open(*old_bytes, {.password = document.password.value_or("")});
  auto new_bytes = SourceBytes::own(TRY(document.pdf.save(FPDF_REMOVE_SECURITY)));
  auto new_file = Reader::open(new_bytes);
  if (!old_file || !new_file || (!document.signed_file && lacks_annotations(*old_file, *new_file)))
    return std::nullopt;
  auto bytes = resave_by_comparison(*old_file, *new_file, FieldLocks::read(*old_file),
                                    new_file->live_object_ids());
  if (!bytes) return std::nullopt;
  result.bytes = std::move(*bytes);
  result.pages = TRY(page_fingerprints(TRY(LoadedPdf::load(new_bytes, std::nullopt))));
  return result;
}

}  // namespace

Result<void, EngineError> write_document(const EngineDocument& document,
                                         const std::filesystem::path& target, KeepBackup backup,
                                         Comparison comparison) {
  auto order = pages_shown(document);
  const WriteOptions options{.password = document.file_password(), .backup = backup};
  if (auto edited = append_edits(document, order)) {
    // Nothing of the other pages was written.
    auto expected = TRY(page_fingerprints(document.pdf, &edited->pages));
    auto check = [&](const LoadedPdf& written) -> Result<void, EngineError> {
      if (written.page_count() != order.size() ||
          TRY(page_fingerprints(written, &edited->pages)) != expected)
        return Err(EngineError(EngineError::Kind::WrittenFileDiffers));
      return {};
    };
    auto written = write_checked(target, edited->bytes, check, options);
    if (written || written.error().kind != EngineError::Kind::WrittenFileDiffers) return written;
  }

  const bool is_thorough = comparison == Comparison::EveryPage;
  // Only what is appended keeps signatures valid.
  if (is_thorough || document.signed_file) {
    if (auto appended = TRY(append_changes(document, order))) {
      auto written =
          write_checked(target, appended->bytes, holds_pages(std::move(appended->pages)), options);
      if (written || written.error().kind != EngineError::Kind::WrittenFileDiffers) return written;
    }
  }

  auto bytes = SourceBytes::own(TRY(document.pdf.save()));
  FileCheck check = has_pages(order.size());
  if (is_thorough) {
    auto shown = TRY(LoadedPdf::load(bytes, document.password));
    check = holds_pages(TRY(page_fingerprints(shown, &order)));
  }
  if (document.outline)
    bytes = TRY(write_outline(bytes, document.password, *document.outline, *document.pages));
  if (auto without = remove_usage_rights(bytes, document.password)) bytes = std::move(*without);
  if (!is_file_order(order, document.pdf.page_count()))
    bytes = TRY(apply_page_order(bytes, document.password, order, stand_ins(document, order)));

  return write_checked(target, TRY(as_protected(document, bytes)), check, options);
}

}  // namespace pdf_editor::save
