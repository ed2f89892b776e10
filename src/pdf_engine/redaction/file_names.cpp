#include "pdf_engine/redaction/file_names.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/leaf_entries.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::redact {

using pdf::Object;
using pdf::ObjectText;
using pdf::Reference;

namespace {

bool holds(const Words& words, const Object& value) {
  if (!value.string()) return false;
  std::string text = pdf::decode_text_string(*value.string());
  return words.take_out_of(text);
}

/// The value as it stands in `target`: encrypted where the document is.
std::string text_in(const pdf::Reader& reader, Reference target, const Object& value) {
  std::string text = pdf::write::write_value(value);
  pdf::parse::Cursor cursor{text};
  const auto written = pdf::parse::parse_value(cursor);
  if (!written || !reader.security().is_encrypted()) return text;
  const pdf::Span all{0, text.size()};
  std::vector<pdf::edit::ByteEdit> edits;
  pdf::edit::replace_strings(
      written->value, all,
      [&](std::string_view bytes) {
        return security::encrypt_string(reader.security(), target, bytes);
      },
      edits);
  return pdf::edit::apply_edits(std::move(edits), text, all).value();
}

/// The names of one of the document's name trees, which then stands in one piece. Answers the new
/// name for each that is changed.
Renamed rename_in_tree(engine::ObjectEdits& objects, const char* tree, const Words& words) {
  const pdf::Reader& reader = objects.reader();
  const auto catalog = reader.catalog();
  const Object* names = catalog ? catalog->dictionary()->get("Names") : nullptr;
  const auto lists = names ? reader.resolve_dictionary(*names) : std::nullopt;
  const Object* root = lists ? lists->get(tree) : nullptr;
  if (!root) return {};
  const Reference holder = names->reference() ? *names->reference() : catalog->id;
  Renamed renamed;
  std::vector<std::pair<std::string, std::string>> entries;
  for (const auto& [key, value] : pdf::leaf_entries(reader, *root, "Names")) {
    if (!key.string()) return {};
    std::string name = pdf::decode_text_string(*key.string());
    if (words.take_out_of(name))
      renamed[*key.string()] = pdf::text_string(fmt::format("{} {}", name, entries.size() + 1));
    const auto changed = renamed.find(*key.string());
    entries.emplace_back(changed == renamed.end() ? *key.string() : changed->second,
                         text_in(reader, holder, value));
  }
  if (renamed.empty()) return {};
  std::ranges::stable_sort(entries, {}, [](const auto& it) { return it.first; });
  ObjectText text("<< /Names [");
  for (const auto& [name, value] : entries) text.string(name).literal(" " + value + " ");
  text.literal("] >>");
  if (names->reference())
    objects.set(holder, tree, text);
  else
    objects.update().set_value(holder, {"Names", tree}, text);
  return renamed;
}

/// The older way to name places: a dictionary.
Renamed rename_old_places(engine::ObjectEdits& objects, const Words& words) {
  const pdf::Reader& reader = objects.reader();
  const auto catalog = reader.catalog();
  const auto places =
      catalog ? reader.resolve_dictionary(reader.resolve(*catalog->dictionary(), "Dests"))
              : std::nullopt;
  if (!places) return {};
  Renamed renamed;
  std::string text = "<<";
  for (const pdf::DictEntry& entry : places->entries) {
    std::string name = pdf::decode_name(entry.key);
    if (words.take_out_of(name)) renamed[entry.key] = fmt::format("place{}", renamed.size() + 1);
    const auto changed = renamed.find(entry.key);
    text += fmt::format(" /{} {}", changed == renamed.end() ? entry.key : changed->second,
                        pdf::write::write_value(entry.value));
  }
  if (!renamed.empty()) objects.set(catalog->id, "Dests", text + " >>");
  return renamed;
}

/// What another program kept of a page or drawing for itself, and what a picture says about itself.
bool is_private(const pdf::FetchedObject& stream, const pdf::Reader& reader, const Words& words) {
  if (!reader.resolve(*stream.dictionary(), "Type").is_name("Metadata")) return false;
  const auto catalog = reader.catalog();
  const Object* own = catalog ? catalog->dictionary()->get("Metadata") : nullptr;
  if (own && own->reference() && *own->reference() == stream.id) return false;
  const auto data = reader.decode_stream(stream);
  if (!data) return true;
  std::string text(data->data.view());
  return words.take_out_of(text);
}

}  // namespace

void forget_file_names(engine::ObjectEdits& objects, const Words& words) {
  if (words.empty()) return;
  rename_in_tree(objects, "EmbeddedFiles", words);
  rename_in_tree(objects, "JavaScript", words);
  const pdf::Reader& reader = objects.reader();
  for (Reference id : reader.live_object_ids()) {
    if (objects.update().written_objects().contains(id)) continue;
    const auto object = reader.get_object(id);
    if (!object || !object->is_stream) continue;
    if (is_private(*object, reader, words)) {
      objects.update().add_stream(id, "/Type /Metadata /Subtype /XML", pdf::SourceBytes());
      continue;
    }
    const auto& entries = object->dictionary()->entries;
    auto goes = [&](const pdf::DictEntry& it) {
      return it.key == "PieceInfo" || holds(words, it.value);
    };
    if (std::ranges::none_of(entries, goes)) continue;
    auto data = reader.raw_stream(*object);
    if (!data) continue;
    std::string left;
    for (const pdf::DictEntry& entry : entries)
      if (entry.key != "Length" && !goes(entry))
        left += fmt::format("/{} {} ", entry.key,
                            pdf::text_for(reader, *object, entry.value, entry.value_span(), id));
    objects.update().add_stream(id, left, *data);
  }
}

Renamed forget_place_names(engine::ObjectEdits& objects, const Words& words) {
  if (words.empty()) return {};
  Renamed renamed = rename_in_tree(objects, "Dests", words);
  renamed.merge(rename_old_places(objects, words));
  return renamed;
}

}  // namespace pdf_editor::redact
