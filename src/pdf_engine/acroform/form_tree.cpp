/*
 * Walks the form's field tree once, from /Fields down through /Kids, and remembers for a field
 * found below another which parent lists it and at what index. FieldChain climbs the other way,
 * from a widget upwards, by /Parent where that is a reference and otherwise by the remembered
 * place. A lookup takes the first level that has the key, so what stands nearer to the widget
 * wins. A chain keeps a pointer to its tree, which must outlive it.
 */
#include "pdf_engine/acroform/form_tree.h"

#include <algorithm>
#include <unordered_set>

#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::pdf::acroform {
namespace {

// Bounds how many fields the constructor opens; more may be queued by then, and these keep their
// places.
constexpr size_t most_fields = 1'000'000;

/// A field of thousands of widgets is looked at by each of them: its list is not taken along.
std::shared_ptr<const Dictionary> without_kids(Dictionary dictionary) {
  std::erase_if(dictionary.entries, [](const DictEntry& entry) { return entry.key == "Kids"; });
  return std::make_shared<const Dictionary>(std::move(dictionary));
}

}  // namespace

FormTree::FormTree(const Reader& reader) : reader_(&reader) {
  auto catalog = reader.catalog();
  const Object* value =
      catalog && catalog->dictionary() ? catalog->dictionary()->get("AcroForm") : nullptr;
  form_ = value ? reader.resolve_dictionary(*value) : std::nullopt;
  const Object* fields = form_ ? form_->get("Fields") : nullptr;
  if (!fields) return;
  auto found = references_of(reader, *fields).value_or(std::vector<Reference>{});
  // Holds the top fields from the start, so one that is also among some /Kids gets no place, and a
  // circle in /Kids comes to an end.
  std::unordered_set<Reference> visited(found.begin(), found.end());
  for (size_t next = 0; next < found.size() && next < most_fields; ++next) {
    // A copy, as push_back below may move the elements of `found`.
    const Reference id = found[next];
    auto object = reader.get_object(id);
    const Object* list =
        object && object->dictionary() ? object->dictionary()->get("Kids") : nullptr;
    auto kids = list ? references_of(reader, *list) : std::nullopt;
    if (!kids) continue;
    groups_.emplace(id, without_kids(*object->dictionary()));
    for (uint32_t i = 0; i < kids->size(); ++i) {
      if (!visited.insert((*kids)[i]).second) continue;
      places_.emplace((*kids)[i], Place{id, i});
      found.push_back((*kids)[i]);
    }
  }
}

std::optional<FormTree::Place> FormTree::place(Reference id) const {
  auto found = places_.find(id);
  return found == places_.end() ? std::nullopt : std::optional(found->second);
}

std::shared_ptr<const Dictionary> FormTree::group(Reference id) const {
  // The null entry goes in first, so an object without a dictionary is remembered as null and not
  // read again.
  auto [known, is_new] = groups_.try_emplace(id);
  if (!is_new) return known->second;
  auto object = reader_->get_object(id);
  if (object && object->dictionary()) known->second = without_kids(*object->dictionary());
  return known->second;
}

FieldChain::FieldChain(const FormTree& tree, Reference widget, Dictionary dictionary)
    : tree_(&tree) {
  // The widget and up to 64 levels above it: the loop still runs at a size of 64 and stops at 65.
  constexpr size_t highest = 64;
  const Object* parent = dictionary.get("Parent");
  std::optional<Reference> next;
  if (parent && parent->reference()) {
    next = *parent->reference();
  } else if (auto place = tree.place(widget)) {
    // Set only here, so a widget with a /Parent reference of its own has no untold parent.
    next = untold_parent_ = place->parent;
    // It is a place where that field shows, and no field itself.
    std::erase_if(dictionary.entries, [](const DictEntry& entry) {
      // With name, value, type and flags gone, lookups of these go on to the parent.
      return entry.key == "T" || entry.key == "V" || entry.key == "FT" || entry.key == "Ff";
    });
  }
  levels_.push_back({widget, std::make_shared<const Dictionary>(std::move(dictionary))});
  while (next && levels_.size() <= highest) {
    // A parent that is already in the chain ends the climb: A below B below A gives the levels A
    // and B.
    bool circle = std::ranges::find(levels_, *next, &Level::id) != levels_.end();
    auto above = circle ? nullptr : tree.group(*next);
    if (!above) break;
    levels_.push_back({*next, above});
    const auto place = tree.place(*next);
    next = above->reference("Parent");
    // A field above may lack /Parent as well; the walk from the top then supplies it.
    if (!next && place) next = place->parent;
  }
}

// The pointer leads into a dictionary that `levels_` holds, so it must not be used after the chain
// is gone.
const Object* FieldChain::find(std::string_view key) const {
  for (const Level& level : levels_)
    if (const Object* value = level.dictionary->get(key)) return value;
  return nullptr;
}

Object FieldChain::value(std::string_view key) const {
  const Object* found = find(key);
  return found ? tree_->reader().resolve(*found) : Object();
}

Object FieldChain::value_or_form(std::string_view key) const {
  Object own = value(key);
  // A value that is there but resolves to null counts as missing, and the form is asked.
  return own.is_null() && tree_->form() ? tree_->reader().resolve(*tree_->form(), key) : own;
}

Reference FieldChain::field() const {
  // Radio buttons without /T below a named group therefore all give the id of the group.
  for (const Level& level : levels_)
    if (level.dictionary->find("T")) return level.id;
  return levels_.front().id;
}

std::string FieldChain::full_name() const {
  constexpr size_t longest = 10'000;  // thousands of fields may share what stands before them
  std::string name;
  for (const Level& level : levels_) {
    const Object part = tree_->reader().resolve(*level.dictionary, "T");
    // Compares the undecoded length. The name nearest to the widget is taken whatever its length,
    // and a longer whole loses its upper parts.
    if (!name.empty() && part.string() && name.size() + part.string()->size() > longest) break;
    // The levels run upwards, so each part goes in front: "street" and then "address" give
    // "address.street". A level without /T adds nothing.
    if (part.string()) name = decode_text_string(*part.string()) + (name.empty() ? "" : "." + name);
  }
  return name;
}

}  // namespace pdf_editor::pdf::acroform
