/*
 * Merges the structure trees of several files into one. For each file prepare comes first, then
 * its pages are written, then add moves over the elements that belong to them; catalog_entries
 * writes the common root once all files are in. Within add, a Part works in three passes: look_at
 * reads the old tree and notes where its content stands, keep gives new numbers to what goes
 * along, and write puts out the texts. The root's number and the counter of keys are shared by all
 * files.
 */
#include "pdf_engine/joining/structure.h"

#include <fmt/ranges.h>

#include <unordered_map>
#include <unordered_set>

#include "pdf_engine/pdf/leaf_entries.h"

namespace pdf_editor::joining {
namespace {

using pdf::Dictionary;
using pdf::Object;
using pdf::Reference;

/// Where something stands that belongs to the structure.
enum class Place { Nowhere, OtherPages, ChosenPages };

// A root that is missing or is no dictionary comes back empty, which prepare takes as "no
// structure".
Dictionary structure_root(const pdf::Reader& reader) {
  const auto catalog = reader.catalog();
  const Object root = catalog ? reader.resolve(*catalog->dictionary(), "StructTreeRoot") : Object();
  return root.dictionary() ? *root.dictionary() : Dictionary();
}

/// Marked content or an annotation, not an element.
bool is_content(const Dictionary& kid) {
  const Object* type = kid.get("Type");
  return type && (type->is_name("MCR") || type->is_name("OBJR"));
}

/// The part of one file's structure that goes along.
class Part {
 public:
  /// `owners`: the elements that what is on the chosen pages names, by old number.
  Part(Importer& importer, std::unordered_set<uint32_t> owners)
      : importer_(importer), reader_(importer.reader()), owners_(std::move(owners)) {}

  /// Chooses the elements and writes them. Answers those at the top.
  std::vector<std::string> write(const Object& top, Holder root,
                                 std::map<std::string, std::string>& ids) {
    std::vector<uint32_t> kids;
    for_each_kid(top, [&](const Object& kid) {
      if (const auto index = look_at(kid, {}, 0)) kids.push_back(*index);
    });
    std::vector<std::string> texts;
    // At the top only elements with content on chosen pages are taken. Empty ones go along only
    // inside an element that is kept.
    for (const uint32_t kid : kids)
      if (elements_[kid].place == Place::ChosenPages) {
        keep(kid, root.number);
        texts.push_back(reference_to(elements_[kid].number));
      }
    // All numbers are registered before the first text is written, because an element may refer to
    // one that comes later. Those that stay behind are registered with 0.
    for (const Element& element : elements_) importer_.reserve(element.id, element.number);
    for (const Element& element : elements_)
      if (element.number != 0) write(element, ids);
    return texts;
  }

  /// The new number of an element, "null" for one that stays behind.
  std::string reference_of(const Object& value) const {
    const Reference* id = value.reference();
    const auto found = id ? indexes_.find(id->number) : indexes_.end();
    if (found == indexes_.end() || elements_[found->second].number == 0) return "null";
    return reference_to(elements_[found->second].number);
  }

 private:
  struct Element {
    Reference id;
    std::optional<Reference> page;  ///< for what does not name its own
    std::vector<uint32_t> kids;
    // The order of the values counts: std::max lets one kid on a chosen page outweigh those on
    // other pages, and either outweighs an empty one.
    Place place = Place::Nowhere;
    uint32_t number = 0, parent = 0;  ///< the new ones
  };

  template <class Visit>
  void for_each_kid(const Object& kids, Visit visit) const {
    // "K" may be one kid, an array, or a reference to an array. A single kid is passed on
    // unresolved, since look_at needs its reference to know the element's number.
    const Object list = kids.reference() ? reader_.resolve(kids) : kids;
    if (list.array())
      for (const pdf::Spanned& kid : *list.array()) visit(kid.value);
    else if (!kids.is_null())
      visit(kids);
  }

  // An element or a piece of content without "Pg" stands on the page of the element around it.
  static std::optional<Reference> page_of(const Dictionary& dictionary,
                                          std::optional<Reference> otherwise) {
    const Object* page = dictionary.get("Pg");
    return page && page->reference() ? *page->reference() : otherwise;
  }
  std::optional<uint32_t> new_page(std::optional<Reference> page) const {
    return page ? importer_.number_of_page(*page) : std::nullopt;
  }
  /// Some programs write no pages: then what is on the page tells.
  bool is_chosen(std::optional<Reference> page, Reference element) const {
    // `owners_` is asked only when no page is known. A known page decides alone.
    return page ? new_page(page).has_value() : owners_.contains(element.number);
  }

  /// The index of an element, which is new then.
  std::optional<uint32_t> look_at(const Object& value, std::optional<Reference> page, int depth) {
    // Bounds the recursion, so that a very deep tree cannot use up the stack.
    constexpr int most_levels = 250;
    const Reference* id = value.reference();
    const auto object = id ? reader_.get_object(*id) : Err(pdf::ReadError{});
    if (!object || !object->dictionary() || is_content(*object->dictionary()) ||
        depth > most_levels)
      return std::nullopt;
    const auto index = static_cast<uint32_t>(elements_.size());
    // An element that was met before is refused, which also ends a tree that leads back into
    // itself. The index is right because the element is appended just below, before its kids are
    // looked at.
    if (!indexes_.emplace(id->number, index).second) return std::nullopt;
    page = page_of(*object->dictionary(), page);
    elements_.push_back({.id = *id, .page = page});
    // Gathered in local variables and stored by index at the end: looking at kids appends to
    // `elements_`, which can move the elements in memory and would leave a reference to this one
    // dangling.
    Place place = Place::Nowhere;
    std::vector<uint32_t> kids;
    if (const Object* list = object->dictionary()->get("K"))
      for_each_kid(*list, [&](const Object& kid) {
        if (const auto element = look_at(kid, page, depth + 1)) {
          kids.push_back(*element);
          // A section with one paragraph on a page left out and one on a chosen page becomes
          // ChosenPages and is kept; the first paragraph is not.
          place = std::max(place, elements_[*element].place);
        } else {
          const Object content = reader_.resolve(kid);
          const auto on = content.dictionary() ? page_of(*content.dictionary(), page) : page;
          place = std::max(place, is_chosen(on, *id) ? Place::ChosenPages : Place::OtherPages);
        }
      });
    elements_[index].kids = std::move(kids);
    elements_[index].place = place;
    return index;
  }

  /// Empty elements go with those around them: rows keep their empty cells.
  void keep(uint32_t index, uint32_t parent) {
    // The number comes before the kids are visited, since they take it as their parent.
    elements_[index].number = importer_.sink().new_number();
    elements_[index].parent = parent;
    // Kids that are Nowhere pass too. In a row with one filled and one empty cell both stay, so
    // the columns still line up.
    for (const uint32_t kid : elements_[index].kids)
      if (elements_[kid].place != Place::OtherPages) keep(kid, elements_[index].number);
  }

  void write(const Element& element, std::map<std::string, std::string>& ids) {
    const auto object = reader_.get_object(element.id);
    const Dictionary& dictionary = *object->dictionary();
    const Holder holder{element.number};
    // These entries name old objects or kids that may stay behind, so they are built anew; the
    // other entries are left to the importer. "Pg" is written even where the page was only
    // inherited, and is left out when that page is not in the new document.
    EntryChanges changes{.set = {{"P", reference_to(element.parent)}}, .removed = {"K", "Pg"}};
    if (const auto page = new_page(element.page)) changes.set["Pg"] = reference_to(*page);
    std::vector<std::string> kids;
    if (const Object* list = dictionary.get("K"))
      for_each_kid(*list, [&](const Object& kid) {
        if (std::string text = kid_text(kid, element, holder); text != "null")
          kids.push_back(std::move(text));
      });
    if (!kids.empty()) changes.set["K"] = fmt::format("[{}]", fmt::join(kids, " "));
    const Object id = reader_.resolve(dictionary, "ID");
    // When two elements have the same ID, the one written first keeps it.
    if (id.string()) ids.try_emplace(*id.string(), reference_to(element.number));
    importer_.sink().object(element.number,
                            importer_.write_dictionary(dictionary, holder, changes));
  }

  std::string kid_text(const Object& kid, const Element& element, Holder holder) {
    // Asked before resolving, because an element is recognised by its number. One that stays
    // behind gives "null", which the caller drops from the list.
    if (kid.reference() && indexes_.contains(kid.reference()->number)) return reference_of(kid);
    const Object content = reader_.resolve(kid);
    // A bare number is marked content on the element's own page. With that page chosen, "K [0 1]"
    // keeps both numbers; otherwise neither is written, as they would point to content that is not
    // there.
    if (const auto number = content.integer())
      return is_chosen(element.page, element.id) ? std::to_string(*number) : "null";
    if (!content.dictionary() || !is_content(*content.dictionary())) return "null";
    const auto page = page_of(*content.dictionary(), element.page);
    if (!is_chosen(page, element.id)) return "null";
    // The page is named again by its new number, also when the old entry relied on the element's
    // page.
    EntryChanges changes{.set = {}, .removed = {"Pg"}};
    if (const auto number = new_page(page)) changes.set["Pg"] = reference_to(*number);
    return importer_.write_dictionary(*content.dictionary(), holder, changes);
  }

  Importer& importer_;
  const pdf::Reader& reader_;
  const std::unordered_set<uint32_t> owners_;
  // Parents stand before their kids. Kids and `indexes_` refer to places in this list, so nothing
  // may be removed or reordered.
  std::vector<Element> elements_;
  std::unordered_map<uint32_t, uint32_t> indexes_;  // by old number
};

}  // namespace

void JoinedStructure::prepare(Importer& importer) {
  if (structure_root(importer.reader()).entries.empty()) {
    // One file without a structure is enough: its content is in no element, so the new document
    // cannot claim that everything is marked.
    all_marked_ = false;
    return;
  }
  if (root_ == 0) root_ = sink_.new_number();
  // All files count on from the same key, so that two of them never share one in the joined parent
  // tree. The pointer also tells add that this file has a structure.
  importer.next_structure_key = &next_key_;
}

void JoinedStructure::add(Importer& importer) {
  if (!importer.next_structure_key) return;
  const pdf::Reader& reader = importer.reader();
  const Dictionary old = structure_root(reader);
  const auto catalog = reader.catalog();
  const Object marks = reader.resolve(*catalog->dictionary(), "MarkInfo");
  all_marked_ &=
      marks.dictionary() && reader.resolve(*marks.dictionary(), "Marked").boolean().value_or(false);

  // By the new keys of what is on the pages.
  std::map<int64_t, Object> owners;
  std::unordered_set<uint32_t> named;
  if (const Object* all = old.get("ParentTree"))
    for (auto& [key, value] : leaf_entries(reader, *all, "Nums")) {
      // Keys that were not taken over belong to things that are not on the new pages.
      const auto kept = importer.structure_keys.find(key.integer().value_or(-1));
      if (kept == importer.structure_keys.end()) continue;
      std::vector<Reference> elements;
      // A page has an array with the owner of each piece of marked content, while an annotation
      // has a single reference. The array is kept resolved but the single owner as a reference,
      // because its number is needed to find the new one.
      const Object list = reader.resolve(value);
      (list.array() ? list : value).collect_references(elements);
      for (const Reference& element : elements) named.insert(element.number);
      owners.emplace(kept->second, list.array() ? list : std::move(value));
    }

  Part part(importer, std::move(named));
  const Object* top = old.get("K");
  if (top) std::ranges::move(part.write(*top, root(), ids_), std::back_inserter(elements_));

  // The first file to define a role or class decides. A later definition of the same name is not
  // even written, so it leaves no unused objects behind.
  for (auto [names, key] : {std::pair(&roles_, "RoleMap"), std::pair(&classes_, "ClassMap")})
    if (const Object map = reader.resolve(old, key); map.dictionary())
      for (const pdf::DictEntry& entry : map.dictionary()->entries)
        if (!names->contains(entry.key))
          names->emplace(entry.key, importer.write(entry.value, root()));
  if (const Object spaces = reader.resolve(old, "Namespaces"); spaces.array())
    for (const pdf::Spanned& space : *spaces.array())
      namespaces_.push_back(importer.write(space.value, root()));
  importer.drain();

  // This has to follow part.write, which gives the elements their new numbers.
  for (const auto& [key, value] : owners) {
    if (!value.array()) {
      owners_[key] = part.reference_of(value);
      continue;
    }
    // The position in the array is the number of the marked content, so an owner that stays behind
    // leaves "null" in its place. If the second of two owners is dropped, the result is like "[50
    // 0 R null]", not a shorter list.
    std::vector<std::string> texts;
    for (const pdf::Spanned& owner : *value.array())
      texts.push_back(part.reference_of(owner.value));
    const uint32_t number = sink_.new_number();
    sink_.object(number, fmt::format("[{}]", fmt::join(texts, " ")));
    owners_[key] = reference_to(number);
  }
}

std::string JoinedStructure::catalog_entries() {
  // No number was ever taken, so none of the files had a structure.
  if (root_ == 0) return "";
  std::string text = fmt::format("<</Type /StructTreeRoot/K [{}]", fmt::join(elements_, " "));
  const auto put = std::back_inserter(text);
  fmt::format_to(put, "/ParentTreeNextKey {}/ParentTree <</Nums [", next_key_);
  // A number tree needs ascending keys, and the map delivers them so. Names in the ID tree below
  // are sorted the same way, by their bytes.
  for (const auto& [key, owner] : owners_)
    if (owner != "null") fmt::format_to(put, "{} {} ", key, owner);
  text += "]>>";
  if (!ids_.empty()) {
    text += "/IDTree <</Names [";
    for (const auto& [id, element] : ids_)
      fmt::format_to(put, "{} {} ", sink_.string(root(), id), element);
    text += "]>>";
  }
  for (const auto& [names, key] : {std::pair(&roles_, "RoleMap"), std::pair(&classes_, "ClassMap")})
    if (!names->empty()) {
      fmt::format_to(put, "/{} <<", key);
      for (const auto& [name, value] : *names) fmt::format_to(put, "/{} {}", name, value);
      text += ">>";
    }
  if (!namespaces_.empty()) fmt::format_to(put, "/Namespaces [{}]", fmt::join(namespaces_, " "));
  // The root comes last because each add extends its lists.
  sink_.object(root_, text + ">>");
  return "/StructTreeRoot " + reference_to(root_) +
         (all_marked_ ? "/MarkInfo <</Marked true>>" : "");
}

}  // namespace pdf_editor::joining
