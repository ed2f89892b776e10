/*
 * Gathers the name trees of several catalogs into one /Names dictionary. Each file's attachments
 * and scripts are flattened into sorted maps that live on from file to file, named destinations
 * join them through the importer's page numbers, and text() writes each map as a single flat tree.
 */
#include "pdf_engine/joining/names.h"

#include <fmt/format.h>

#include "pdf_engine/joining/form.h"
#include "pdf_engine/pdf/leaf_entries.h"

namespace pdf_editor::joining {

using pdf::Object;

void JoinedNames::add(Importer& importer) {
  const auto catalog = importer.reader().catalog();
  const Object names =
      catalog ? importer.reader().resolve(*catalog->dictionary(), "Names") : Object();
  if (!names.dictionary()) return;
  add(importer, *names.dictionary(), "EmbeddedFiles");
  add(importer, *names.dictionary(), "JavaScript");
}

void JoinedNames::add(Importer& importer, const pdf::Dictionary& names, const std::string& kind) {
  const Object* root = names.get(kind);
  if (!root) return;
  Tree& tree = trees_[kind];
  for (const auto& [key, value] : leaf_entries(importer.reader(), *root, "Names")) {
    // An entry counts only with a string as its key and a dictionary as its value.
    if (!key.string() || !importer.reader().resolve(value).dictionary()) continue;
    // Files that were made by one program bring the same scripts.
    if (kind == "JavaScript")
      if (const std::string text = expanded_text(importer.reader(), value);
          !text.empty() && !scripts_.insert(text).second)
        continue;
    std::string name = *key.string();
    // A name that is taken gets a number: "a.txt" from three files becomes "a.txt", "a.txt 2" and
    // "a.txt 3".
    for (int number = 2; tree.contains(name); ++number)
      name = fmt::format("{} {}", *key.string(), number);
    uint32_t object = value.reference() ? importer.number_for(*value.reference()) : 0;
    if (!value.reference()) {
      // A value without an object of its own becomes one here. The number comes first, as the text
      // is written for that holder.
      object = importer.sink().new_number();
      importer.sink().object(object, importer.write(value, {object}));
    }
    if (object != 0) tree[name] = reference_to(object);
  }
}

void JoinedNames::add_destinations(Importer& importer) {
  for (const FileTargets::Name& name : importer.names()) {
    if (!importer.number_of_page(name.page)) continue;
    // The first file to bring a name keeps it; later ones do not replace it.
    if (const auto target = importer.destination(name.target))
      trees_["Dests"].try_emplace(name.name, *target);
  }
}

std::string JoinedNames::text(Sink& sink, Holder holder) const {
  std::string text;
  for (const auto& [kind, tree] : trees_) {
    if (tree.empty()) continue;
    fmt::format_to(std::back_inserter(text), "/{} <</Names [", kind);
    // The map hands out names in byte order, which readers need to search a name tree.
    for (const auto& [name, value] : tree) text += sink.string(holder, name) + " " + value + " ";
    text += "]>>";
  }
  return text.empty() ? "" : "<<" + text + ">>";
}

}  // namespace pdf_editor::joining
