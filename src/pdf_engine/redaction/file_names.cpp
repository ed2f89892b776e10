/*
 * Takes words out of the names under which a document's catalog lists embedded files, scripts,
 * places and structure elements. A tree is read into a flat list, its names and values are
 * rewritten, and the sorted list goes back as a single node; the older dictionary of places is
 * rebuilt in a similar way. Two of the three entry points return a map from the old names to the
 * new ones, because a name may also be used elsewhere in the document. Without words, none of them
 * changes anything.
 */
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

/// The value without the words, as it stands in `target`: encrypted where the document is.
std::string text_in(const pdf::Reader& reader, Reference target, const Object& value,
                    const Words& words) {
  // Writes the value out and parses it again, so that the positions of its strings refer to this
  // very text and the edits can be applied to it.
  std::string text = pdf::write::write_value(value);
  pdf::parse::Cursor cursor{text};
  const auto written = pdf::parse::parse_value(cursor);
  if (!written) return "null";
  const pdf::Span all{0, text.size()};
  std::vector<pdf::edit::ByteEdit> edits;
  pdf::edit::replace_strings(
      written->value, all,
      [&](std::string_view bytes) {
        std::string left = pdf::decode_text_string(bytes);
        // Strings without any of the words keep their bytes; the others are written anew as text.
        // Both are rendered for `target`, since encryption can depend on the object in which a
        // string stands.
        return (words.take_out_of(left) ? ObjectText().text(left) : ObjectText().string(bytes))
            .render(reader.security(), target);
      },
      edits);
  return pdf::edit::apply_edits(std::move(edits), text, all).value();
}

/// The names of one of the trees in an entry of the catalog; it then stands in one piece. Answers
/// the new name for each that is changed.
Renamed rename_in_tree(engine::ObjectEdits& objects, const std::string& entry,
                       const std::string& tree, const Words& words) {
  // Their names are still changed, but the values are copied with an empty list of words: taking
  // words out of a script could break it.
  const bool is_script = tree == "JavaScript";  // they stay
  const pdf::Reader& reader = objects.reader();
  const auto catalog = reader.catalog();
  const Object* names = catalog ? catalog->dictionary()->get(entry) : nullptr;
  const auto lists = names ? reader.resolve_dictionary(*names) : std::nullopt;
  const Object* root = lists ? lists->get(tree) : nullptr;
  if (!root) return {};
  // The object that will contain the new tree: the one referred to, or the catalog itself if the
  // dictionary stands directly in it. The values have to be encrypted for this one.
  const Reference holder = names->reference() ? *names->reference() : catalog->id;
  Renamed renamed;
  std::vector<std::pair<std::string, std::string>> entries;
  for (const auto& [key, value] : pdf::leaf_entries(reader, *root, "Names")) {
    // One key that is no string, and the tree is left as it is.
    if (!key.string()) return {};
    std::string name = pdf::decode_text_string(*key.string());
    if (words.take_out_of(name))
      renamed[*key.string()] = pdf::text_string(fmt::format("{} {}", name, entries.size() + 1));
    const auto changed = renamed.find(*key.string());
    entries.emplace_back(changed == renamed.end() ? *key.string() : changed->second,
                         text_in(reader, holder, value, is_script ? Words({}) : words));
  }
  if (renamed.empty()) return {};
  // Readers search a name tree on the assumption that its keys are in order, and new names may
  // have changed their places.
  std::ranges::stable_sort(entries, {}, [](const auto& it) { return it.first; });
  ObjectText text("<< /Names [");
  // The values go in as they are, because text_in has already rendered their strings for the
  // holder.
  for (const auto& [name, value] : entries) text.string(name).literal(" " + value + " ");
  text.literal("] >>");
  if (names->reference())
    objects.set(holder, tree, text);
  else
    objects.update().set_value(holder, {entry, tree}, text);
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
    // The number is worked out before the entry is added, so the first is place1. Nothing of the
    // old name is kept.
    if (words.take_out_of(name)) renamed[entry.key] = fmt::format("place{}", renamed.size() + 1);
    const auto changed = renamed.find(entry.key);
    text += fmt::format(" /{} {}", changed == renamed.end() ? entry.key : changed->second,
                        pdf::write::write_value(entry.value));
  }
  if (!renamed.empty()) objects.set(catalog->id, "Dests", text + " >>");
  return renamed;
}

}  // namespace

void forget_file_names(engine::ObjectEdits& objects, const Words& words) {
  const auto catalog = objects.reader().catalog();
  const auto trees = catalog ? objects.reader().resolve_dictionary(
                                   objects.reader().resolve(*catalog->dictionary(), "Names"))
                             : std::nullopt;
  if (words.empty() || !trees) return;
  // Places are left to forget_place_names, which hands back the changes; here the map is dropped.
  for (const pdf::DictEntry& tree : trees->entries)
    if (tree.key != "Dests") rename_in_tree(objects, "Names", tree.key, words);
}

Renamed forget_place_names(engine::ObjectEdits& objects, const Words& words) {
  if (words.empty()) return {};
  Renamed renamed = rename_in_tree(objects, "Names", "Dests", words);
  // merge keeps what is there already: for a name found in both, the new name from the tree wins.
  renamed.merge(rename_old_places(objects, words));
  return renamed;
}

Renamed forget_element_names(engine::ObjectEdits& objects, const Words& words) {
  return words.empty() ? Renamed() : rename_in_tree(objects, "StructTreeRoot", "IDTree", words);
}

}  // namespace pdf_editor::redact
