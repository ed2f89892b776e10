#include "pdf_engine/engine/saving/append_edits.h"

#include <algorithm>
#include <unordered_set>

#include "pdf_engine/engine/saving/page_order.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/save/file_comparison.h"

namespace pdf_editor::save {

using pdf::Reader;
using pdf::Reference;

namespace {

using References = std::unordered_set<Reference>;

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

}  // namespace

std::optional<AppendedEdits> append_edits(const engine::EngineDocument& document,
                                          const std::vector<uint32_t>& order) {
  auto source = document.current_source();
  if (source.file_size == 0 || !source.turned_pages.empty() ||
      source.file_size >= source.bytes.size() || document.protection || document.outline ||
      document.save_level > engine::SaveLevel::Marks ||
      !is_file_order(order, document.pdf.page_count()))
    return std::nullopt;
  const pdf::reader::OpenOptions options{.password = document.password.value_or("")};
  auto old_file = Reader::open(source.bytes.slice({0, source.file_size}), options);
  auto new_file = Reader::open(source.bytes, options);
  auto pages = new_file ? pdf::page_ids(*new_file)
                        : Result<std::vector<Reference>, pdf::ReadError>(std::vector<Reference>());
  if (!old_file || !new_file || !pages || pages->size() != order.size() ||
      (!document.signed_file && lacks_annotations(*old_file, *new_file)))
    return std::nullopt;

  References changed = changed_objects(*old_file, *new_file, source.file_size);
  AppendedEdits result;
  for (uint32_t i = 0; i < pages->size(); ++i)
    if (changed.contains((*pages)[i]) || shows_any(*new_file, (*pages)[i], changed))
      result.pages.push_back(i);
  std::vector<Reference> candidates(changed.begin(), changed.end());
  std::ranges::sort(candidates);
  auto bytes = resave_by_comparison(*old_file, *new_file, FieldLocks::read(*old_file), candidates);
  if (!bytes) return std::nullopt;
  result.bytes = std::move(*bytes);
  return result;
}

}  // namespace pdf_editor::save
