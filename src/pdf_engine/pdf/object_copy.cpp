#include "pdf_engine/pdf/object_copy.h"

#include <array>
#include <unordered_set>

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf {

std::string text_for(const Reader& reader, const FetchedObject& object, const Object& value,
                     Span span, Reference target) {
  std::vector<edit::ByteEdit> edits;
  if (reader.is_encrypted())
    edit::replace_strings(
        value, span,
        [&](std::string_view text) {
          return security::encrypt_string(reader.security(), target, text);
        },
        edits);
  return edit::apply_edits(std::move(edits), object.source, span).value();
}

std::vector<EntryText> entry_texts(const Reader& reader, const FetchedObject& object,
                                   const Object& dictionary, Reference target) {
  std::vector<EntryText> texts;
  if (dictionary.dictionary())
    for (const DictEntry& entry : dictionary.dictionary()->entries)
      texts.push_back(
          {entry.key, text_for(reader, object, entry.value, entry.value_span(), target)});
  return texts;
}

void place_below_root(const Reader& reader, Reference page, Reference target, Reference root,
                      update::IncrementalUpdate& update) {
  constexpr std::array<std::string_view, 4> inheritable = {"Resources", "MediaBox", "CropBox",
                                                           "Rotate"};
  auto node = reader.get_object(page);
  if (!node || !node->dictionary()) return;
  std::vector<std::string_view> missing;
  for (std::string_view key : inheritable)
    if (!node->dictionary()->find(key)) missing.push_back(key);

  std::unordered_set<Reference> nodes;
  while (true) {
    const Object* parent = node->dictionary()->get("Parent");
    if (!parent || !parent->reference() || *parent->reference() == root ||
        !nodes.insert(*parent->reference()).second)
      break;
    auto above = reader.get_object(*parent->reference());
    if (!above || !above->dictionary()) break;
    node = std::move(above);
    std::erase_if(missing, [&](std::string_view key) {
      const DictEntry* entry = node->dictionary()->find(key);
      if (entry)
        update.set_value(target, {std::string(key)},
                         text_for(reader, *node, entry->value, entry->value_span(), target));
      return entry != nullptr;
    });
  }
  if (!nodes.empty()) update.set_value(target, {"Parent"}, write::write_reference(root));
}

}  // namespace pdf_editor::pdf
