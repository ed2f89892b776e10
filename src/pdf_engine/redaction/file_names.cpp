#include "pdf_engine/redaction/file_names.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/leaf_entries.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::redact {

using pdf::Dictionary;
using pdf::Object;
using pdf::ObjectText;
using pdf::Reference;

namespace {

bool holds(const Words& words, const Object& value) {
  if (!value.string()) return false;
  std::string text = pdf::decode_text_string(*value.string());
  return words.take_out_of(text);
}

void forget_attachment_names(engine::ObjectEdits& objects, const Words& words) {
  const pdf::Reader& reader = objects.reader();
  const auto catalog = reader.catalog();
  const Object* names = catalog ? catalog->dictionary()->get("Names") : nullptr;
  const auto lists = names ? reader.resolve_dictionary(*names) : std::nullopt;
  const Object* root = lists ? lists->get("EmbeddedFiles") : nullptr;
  if (!root) return;
  std::vector<std::pair<std::string, ObjectText>> files;
  bool is_changed = false;
  for (const auto& [key, value] : pdf::leaf_entries(reader, *root, "Names")) {
    if (!key.string() || !value.reference()) return;
    std::string name = pdf::decode_text_string(*key.string());
    const bool is_hit = words.take_out_of(name);
    is_changed |= is_hit;
    files.emplace_back(
        is_hit ? pdf::text_string(fmt::format("{} {}", name, files.size() + 1)) : *key.string(),
        ObjectText(pdf::write::write_reference(*value.reference())));
  }
  if (!is_changed) return;
  std::ranges::stable_sort(files, {}, [](const auto& it) { return it.first; });
  ObjectText tree("<< /Names [");
  for (const auto& [name, file] : files) tree.string(name).literal(" ").append(file).literal(" ");
  tree.literal("] >>");
  if (names->reference())
    objects.set(*names->reference(), "EmbeddedFiles", tree);
  else
    objects.update().set_value(catalog->id, {"Names", "EmbeddedFiles"}, tree);
}

}  // namespace

void forget_file_names(engine::ObjectEdits& objects, const Words& words) {
  if (words.empty()) return;
  forget_attachment_names(objects, words);
  const pdf::Reader& reader = objects.reader();
  for (Reference id : reader.live_object_ids()) {
    if (objects.update().written_objects().contains(id)) continue;
    const auto object = reader.get_object(id);
    if (!object || !object->is_stream) continue;
    const auto& entries = object->dictionary()->entries;
    if (std::ranges::none_of(entries, [&](auto& it) { return holds(words, it.value); })) continue;
    auto data = reader.raw_stream(*object);
    if (!data) continue;
    std::string left;
    for (const pdf::DictEntry& entry : entries)
      if (entry.key != "Length" && !holds(words, entry.value))
        left += fmt::format("/{} {} ", entry.key,
                            pdf::text_for(reader, *object, entry.value, entry.value_span(), id));
    objects.update().add_stream(id, left, *data);
  }
}

}  // namespace pdf_editor::redact
