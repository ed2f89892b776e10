#include "pdf_engine/engine/saving/compose.h"

#include <algorithm>
#include <set>
#include <unordered_set>

#include "pdf_engine/engine/saving/page_order.h"
#include "pdf_engine/engine/saving/write_outline.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/save/file_comparison.h"
#include "pdf_engine/save/rewrite.h"
#include "pdf_engine/save/usage_rights.h"

namespace pdf_editor::save {

using namespace engine;
using pdf::Reader;
using pdf::Reference;
using pdf::SourceBytes;

SavableDocument SavableDocument::of(const EngineDocument& document, DocumentSnapshot snapshot) {
  return {
      .content = document,
      .snapshot = std::move(snapshot),
      .file = document.file,
      .revision = document.revision(),
      .page_count = document.pdf.page_count(),
      .password = document.password,
      .stamp = document.stamp,
      .saved_here = document.saved_here,
      .protection = document.protection,
      .file_password = document.file_password(),
      .has_signatures = document.signed_file && !document.signatures_are_lost,
      .bytes_are_signed = document.bytes_are_signed,
      .keeps_signatures = document.keeps_signatures(),
      .is_redacted = document.was_redacted,
  };
}

std::vector<uint32_t> SavableDocument::order() const {
  std::vector<uint32_t> order;
  order.reserve(content.pages->size());
  for (const auto& entry : *content.pages) order.push_back(entry.engine_page);
  return order;
}

namespace {

using References = std::unordered_set<Reference>;

PageOrder page_order(const DocumentContent& content, std::vector<uint32_t> pages) {
  PageOrder order{.pages = std::move(pages)};
  std::set<uint32_t> present(order.pages.begin(), order.pages.end());
  for (uint32_t page : order.pages) {
    const uint32_t origin = content.origin(page);
    if (present.insert(origin).second) order.stand_ins[page] = origin;  // the first copy
    order.labelled_as.push_back(origin < content.file_pages ? std::optional(origin) : std::nullopt);
  }
  return order;
}

/// What was written behind the first `file_size` bytes, without new objects that nothing refers to
/// any more.
References changed_objects(const Reader& old_file, const Reader& new_file, size_t file_size) {
  References written, kept;
  std::vector<Reference> open;
  for (Reference id : new_file.live_object_ids()) {
    auto entry = new_file.entry(id.number);
    if (!entry || entry->kind != pdf::reader::XrefEntry::Kind::InUse || entry->offset < file_size)
      continue;
    written.insert(id);
    auto before = old_file.entry(id.number);
    using enum pdf::reader::XrefEntry::Kind;
    if (before && (before->kind == InUse || before->kind == Compressed)) open.push_back(id);
  }
  while (!open.empty()) {
    Reference id = open.back();
    open.pop_back();
    if (!written.contains(id) || !kept.insert(id).second) continue;
    if (auto object = new_file.get_object(id)) object->value.collect_references(open);
  }
  return kept;
}

bool shows_any(const Reader& reader, Reference page, const References& changed) {
  auto object = reader.get_object(page);
  const pdf::Object* list =
      object && object->dictionary() ? object->dictionary()->get("Annots") : nullptr;
  auto annotations = list ? pdf::references_of(reader, *list) : std::nullopt;
  return annotations &&
         std::ranges::any_of(*annotations, [&](Reference id) { return changed.contains(id); });
}

/// The file as it was opened and behind it what `complete` changes; nothing when that does not fit
/// there.
std::optional<ComposedFile> append_changes(const SavableDocument& document,
                                           const SourceBytes& complete,
                                           const std::vector<uint32_t>& order) {
  const size_t file_size = document.content.file_size;
  if (file_size == 0 || document.protection || order.size() != document.page_count)
    return std::nullopt;
  const pdf::reader::OpenOptions options{.password = document.password.value_or("")};
  auto old_file = Reader::open(document.content.bytes.slice({0, file_size}), options);
  auto new_file = Reader::open(complete, options);
  if (!old_file || !new_file) return std::nullopt;
  auto pages = pdf::page_ids(*new_file);
  if (!pages || pages->size() != order.size() ||
      (!document.has_signatures && has_deletions(*old_file, *new_file)))
    return std::nullopt;

  const References changed = changed_objects(*old_file, *new_file, file_size);
  ComposedFile result{.order = order, .written_pages = std::vector<uint32_t>()};
  for (size_t i = 0; i < pages->size(); ++i)
    if (changed.contains((*pages)[i]) || shows_any(*new_file, (*pages)[i], changed))
      result.written_pages->push_back(order[i]);
  std::vector<Reference> candidates(changed.begin(), changed.end());
  std::ranges::sort(candidates);
  // Behind a signature stands only what it allows. It would come back with whatever was changed.
  auto bytes = resave_by_comparison(
      *old_file, *new_file, document.bytes_are_signed ? Allowed::Annotations : Allowed::Pages,
      FieldLocks::read(*old_file), candidates);
  if (!bytes) return std::nullopt;
  result.bytes = std::move(*bytes);
  return result;
}

/// Only what is still in use, protected as the document says.
Result<pdf::ByteChain, EngineError> write_anew(const SavableDocument& document,
                                               const SourceBytes& complete) {
  auto failed = [](const auto& error) { return Err(EngineError::write_failed(error.message())); };
  auto reader = Reader::open(complete, {.password = document.password.value_or("")});
  if (!reader) return failed(reader.error());
  std::unique_ptr<security::ObjectEncryptor> encryptor;
  if (!document.protection) {
    auto existing = security::existing_protection(*reader);
    if (!existing) return failed(existing.error());
    encryptor = std::move(*existing);
  } else if (document.protection->settings) {
    encryptor = security::new_protection(*document.protection->settings);
  }
  auto written = pdf::save::rewrite(*reader, encryptor.get());
  if (!written) return failed(written.error());
  return std::move(*written);
}

}  // namespace

Result<ComposedFile, EngineError> compose_file(const SavableDocument& document, WriteAnew anew) {
  const DocumentContent& content = document.content;
  std::vector<uint32_t> order = document.order();
  const bool in_order = is_file_order(order, document.page_count);
  SourceBytes complete = content.bytes;
  const bool may_append = anew == WriteAnew::WhenNeeded && !document.is_redacted;
  if (may_append && in_order && !content.outline && !document.protection &&
      content.file_size == complete.size()) {
    ComposedFile as_it_was{.order = std::move(order), .written_pages = std::vector<uint32_t>()};
    as_it_was.bytes.append(complete);
    return as_it_was;
  }

  if (content.outline) complete = TRY(write_outline(complete, document.password, content));
  if (!in_order)
    complete = TRY(apply_page_order(complete, document.password, page_order(content, order)));
  if (may_append)
    if (auto appended = append_changes(document, complete, order)) return std::move(*appended);
  if (document.has_signatures && document.keeps_signatures)
    return Err(EngineError(EngineError::Kind::SignaturesWouldBreak));
  if (auto without = remove_usage_rights(complete, document.password))
    complete = std::move(*without);
  return ComposedFile{TRY(write_anew(document, complete)), std::move(order), std::nullopt};
}

}  // namespace pdf_editor::save
