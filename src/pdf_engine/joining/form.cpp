/*
 * Merges the interactive forms of several PDF files into the one form of a new document. For each
 * file, plan() walks the field tree from the form's own list and from the widgets that the
 * importer found, marks what is taken, hands out numbers and free names, and leaves the resulting
 * edits in the importer's changed_annotations. Pages are written after that, so their widgets pick
 * the edits up, and write() then adds the fields that are not on a page. JoinedForm carries names,
 * resources and flags from one file to the next, so a later file gives way to an earlier one.
 */
#include "pdf_engine/joining/form.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::joining {

using pdf::DictEntry;
using pdf::Dictionary;
using pdf::Object;
using pdf::Reference;

namespace {

// Bounds the climb in stands_above(). A chain of parents this long is treated like a ring, so no
// further link is added to it.
constexpr int deepest = 64;
// Compared with the size of fields_, which also counts kids that were named but not read yet.
constexpr size_t most_fields = 1'000'000;

std::optional<Dictionary> form_of(const pdf::Reader& reader) {
  const auto catalog = reader.catalog();
  const Object* form = catalog ? catalog->dictionary()->get("AcroForm") : nullptr;
  return form ? reader.resolve_dictionary(*form) : std::nullopt;
}

/// Damaged forms name pages and streams among their fields.
const Dictionary* field_dictionary(const Result<pdf::FetchedObject, pdf::ReadError>& object) {
  const Dictionary* dictionary = object && !object->is_stream ? object->dictionary() : nullptr;
  const Object* type = dictionary ? dictionary->get("Type") : nullptr;
  // A dictionary without /Type passes, because fields need not have one.
  const bool is_other =
      type && (type->is_name("Page") || type->is_name("Pages") || type->is_name("Catalog"));
  return is_other ? nullptr : dictionary;
}

/// Calls `visit` with the kind, the name and the value of each resource of a form.
template <class Visit>
void for_each_resource(const pdf::Reader& reader, const Dictionary& form, const Visit& visit) {
  const Object* value = form.get("DR");
  const auto resources = value ? reader.resolve_dictionary(*value) : std::nullopt;
  if (!resources) return;
  for (const DictEntry& kind : resources->entries)
    if (const auto entries = reader.resolve_dictionary(kind.value))
      for (const DictEntry& entry : entries->entries) visit(kind.key, entry.key, entry.value);
}

/// The first of "name 2", "name 3" ... that is not taken.
template <class IsTaken>
std::string free_name(const std::string& name, const char* separator, const IsTaken& is_taken) {
  // Counting starts at 2: if "Name" and "Name 2" are taken, the result is "Name 3". The loop ends
  // because the taken names are finite.
  for (int number = 2;; ++number)
    if (std::string next = fmt::format("{}{}{}", name, separator, number); !is_taken(next))
      return next;
}

/// False when the value holds a stream or is too long to be compared.
bool expand(const pdf::Reader& reader, const Object& value, int depth, std::string& text) {
  // Tested on entry only, so the text may run past it by one value. The depth limit also counts
  // references, which ends the recursion for objects that refer to each other.
  constexpr size_t longest = 1 << 16;
  if (depth > 16 || text.size() > longest) return false;
  if (const Reference* id = value.reference()) {
    const auto object = reader.get_object(*id);
    return !(object && object->is_stream) &&
           expand(reader, object ? object->value : Object(), depth + 1, text);
  }
  if (const auto* elements = value.array()) {
    text += '[';
    for (const pdf::Spanned& element : *elements)
      if (!expand(reader, element.value, depth + 1, text)) return false;
    text += ']';
  } else if (const Dictionary* dictionary = value.dictionary()) {
    text += "<<";
    for (const DictEntry& entry : dictionary->entries) {
      // Entries keep the order of the file. Equal dictionaries in another order therefore compare
      // as different, which costs a rename but never merges unlike things.
      text += "/" + entry.key + " ";
      if (!expand(reader, entry.value, depth + 1, text)) return false;
    }
    text += ">>";
  } else {
    // The space keeps neighbours apart: [1 2] becomes "[1 2 ]" and [12] becomes "[12 ]".
    text += pdf::write::write_value(value) + " ";
  }
  return true;
}

}  // namespace

std::string expanded_text(const pdf::Reader& reader, const Object& value) {
  std::string text;
  // Half-expanded text is dropped, since two long values could agree in their first part. Callers
  // must read an empty result as "unknown", not as "equal".
  return expand(reader, value, 0, text) ? text : "";
}

// Only reserves names, so that fields and resources imported later avoid them; it adds nothing to
// the lists that dictionary() writes.
void JoinedForm::add_names_of(const pdf::Reader& reader) {
  const auto form = form_of(reader);
  if (!form) return;
  if (const Object* fields = form->get("Fields"))
    for (const Reference& id : references_of(reader, *fields).value_or(std::vector<Reference>{}))
      if (const auto field = reader.get_object(id); field && field->dictionary())
        if (const Object name = reader.resolve(*field->dictionary(), "T"); name.string())
          names.insert(pdf::decode_text_string(*name.string()));
  for_each_resource(reader, *form, [&](const auto& kind, const auto& name, const Object& value) {
    // An empty text still blocks the name, but import_resources() will not treat such a resource
    // as the same one.
    known_resources[{kind, name}] = expanded_text(reader, value);
  });
}

std::string JoinedForm::dictionary(Sink& sink, Holder holder) const {
  const auto list = [](const std::vector<uint32_t>& numbers) {
    std::string text = "[";
    for (const uint32_t number : numbers) text += reference_to(number) + " ";
    return text + "]";
  };
  std::string text = "<</Fields " + list(fields);
  if (!calculated.empty()) text += "/CO " + list(calculated);
  if (!resources.empty()) {
    // The resources stand in order of import, with kinds mixed. They are grouped first so that
    // each kind becomes one key of /DR.
    std::map<std::string, std::string> kinds;
    for (const Resource& resource : resources)
      kinds[resource.kind] += fmt::format("/{} {} ", resource.name, reference_to(resource.number));
    text += "/DR <<";
    for (const auto& [kind, entries] : kinds) text += fmt::format("/{} <<{}>>", kind, entries);
    text += ">>";
  }
  if (!default_appearance.empty()) text += "/DA " + sink.string(holder, default_appearance);
  if (signature_flags != 0) text += fmt::format("/SigFlags {}", signature_flags);
  // Still unset when no form was imported, and then left out like false.
  if (needs_appearances.value_or(false)) text += "/NeedAppearances true";
  return text + ">>";
}

// The steps build on each other: links are read before fields are taken, fields are taken before
// they get numbers, and numbers must exist before any edit can refer to them.
void FormImport::plan() {
  const pdf::Reader& reader = importer_.reader();
  const auto form = form_of(reader);
  const Object* list = form ? form->get("Fields") : nullptr;
  auto listed = list ? references_of(reader, *list).value_or(std::vector<Reference>{})
                     : std::vector<Reference>{};
  const auto& widgets = importer_.widgets();
  // Without widgets on the chosen pages, only a whole file with listed fields has something to
  // bring along. After this return order_ is empty, so write() does nothing.
  if (widgets.empty() && (listed.empty() || !importer_.takes_whole_file())) return;

  // The listed fields come first so that order_ follows the form. The copy made next leaves out
  // what is found only through widgets.
  read_fields(listed);
  const std::vector<uint32_t> in_form = order_;
  for (const auto& widget : widgets) {
    read_fields({widget.original});
    Field& field = fields_[widget.original.number];
    // The first widget gives the field its number; widgets from further copies of the page are
    // only collected here.
    if (widget.is_copy && field.number != 0) {
      field.copies.push_back(widget.number);
    } else {
      field.number = widget.number;
      field.is_on_page = true;
    }
  }
  // Taking waits until everything is read, because take() climbs by parent links and the /Kids of
  // a field read late may still set one.
  for (const auto& widget : widgets) take(widget.original.number);
  if (importer_.takes_whole_file())
    for (const uint32_t number : in_form) take(number);

  // Fills renamed_fonts, which the default appearances further down are rewritten with.
  if (form) import_resources(*form);
  // Fields left out are reserved as well, so that references to them are written as null instead
  // of pulling them in.
  for (const uint32_t number : order_) give_number(fields_[number]);
  choose_names();
  const std::string default_appearance = [&] {
    const Object value = form ? reader.resolve(*form, "DA") : Object();
    return value.string() ? *value.string() : std::string();
  }();
  const Object alignment = form ? reader.resolve(*form, "Q") : Object();

  for (const uint32_t number : order_) {
    const Field& field = fields_[number];
    if (!field.is_taken) continue;
    const auto object = reader.get_object(field.id);
    // Not checked again, because take() refuses fields without a usable dictionary.
    const Dictionary& dictionary = *object->dictionary();
    if (!field.copies.empty()) split_copied_widget(fields_[number], dictionary);
    if (!field.kids.empty()) changes(field.number).set["Kids"] = kids_text(field);
    // What follows concerns fields at the top only. Those below inherit from them and are reached
    // through /Kids.
    if (field.parent != 0) continue;
    joined_.fields.push_back(field_number(field));
    if (const auto name = name_of(field); name && new_names_[*name] != *name)
      changes(field_number(field)).set["T"] =
          importer_.sink().string({field_number(field)}, pdf::text_string(new_names_[*name]));
    // What all fields of a form have in common may be something else in the other forms.
    EntryChanges& own = changes(field_number(field));
    if (!default_appearance.empty() && !dictionary.find("DA"))
      own.set["DA"] = importer_.write_appearance(default_appearance, {field_number(field)});
    // With /Q 1 in the form, a top field without /Q gets /Q 1, while one with /Q 0 keeps its own.
    if (alignment.integer() && !dictionary.find("Q"))
      own.set["Q"] = std::to_string(*alignment.integer());
  }
  if (!form) return;

  // The first file with a default appearance provides the joined one. Later files lose nothing, as
  // their top fields received a copy above.
  if (joined_.default_appearance.empty())
    joined_.default_appearance = importer_.with_renamed_fonts(default_appearance);
  // The flags are bits, so 1 from one file and 2 from another give 3.
  joined_.signature_flags |= reader.resolve(*form, "SigFlags").integer().value_or(0);
  const bool needs = reader.resolve(*form, "NeedAppearances").boolean().value_or(false);
  // Unset counts as true, so the first form decides alone; once one form says no, the result stays
  // false.
  joined_.needs_appearances = joined_.needs_appearances.value_or(true) && needs;
  // The order of calculation is kept. Looking up with find() avoids creating empty fields for ids
  // that were never read.
  if (const Object* order = form->get("CO"))
    for (const Reference& id : references_of(reader, *order).value_or(std::vector<Reference>{}))
      if (const auto field = fields_.find(id.number);
          field != fields_.end() && field->second.is_taken)
        joined_.calculated.push_back(field_number(field->second));
}

/// Also finds the fields above those that are given, which a damaged form may not list.
void FormImport::read_fields(std::vector<Reference> open) {
  // The vector serves as a stack and is read from its back: {5, 7} is turned round so that 5 comes
  // first.
  std::ranges::reverse(open);
  while (!open.empty() && fields_.size() < most_fields) {
    const Reference id = open.back();
    open.pop_back();
    // This reference stays valid while read_field() adds more fields, because an unordered_map
    // does not move its elements when it grows.
    Field& field = fields_[id.number];
    if (field.is_read) continue;
    field.id = id;
    // Set before the field is read, so that a field reached again from its own kids or parent is
    // skipped.
    field.is_read = true;
    order_.push_back(id.number);
    read_field(field, open);
  }
}

// Links a field both ways, by its /Parent and by its /Kids. Either may be missing or wrong in a
// damaged file, so a link is made only where it closes no ring and the kid has no other parent.
void FormImport::read_field(Field& field, std::vector<Reference>& open) {
  const pdf::Reader& reader = importer_.reader();
  const auto object = reader.get_object(field.id);
  const Dictionary* dictionary = field_dictionary(object);
  field.exists = dictionary != nullptr;
  if (!dictionary) return;

  const uint32_t number = field.id.number;
  if (const Object* parent = dictionary->get("Parent");
      parent && parent->reference() && field.parent == 0) {
    const Reference id = *parent->reference();
    // If this field already stands at or above the named parent, the link would close a ring and
    // is ignored.
    if (field_dictionary(reader.get_object(id)) && !stands_above(number, id.number)) {
      field.parent = id.number;
      fields_[id.number].kids.push_back(number);
      open.push_back(id);
    }
  }
  const Object* list = dictionary->get("Kids");
  const auto kids = list ? references_of(reader, *list) : std::nullopt;
  if (!kids) return;
  // These kids announced themselves through /Parent before this field was read. They are set aside
  // so that the order of /Kids can win.
  const std::vector<uint32_t> known = std::exchange(field.kids, {});
  for (size_t i = kids->size(); i-- > 0;) open.push_back((*kids)[i]);
  for (const Reference& id : *kids) {
    Field& kid = fields_[id.number];
    // With 8 known and /Kids [9 8 9], the first 9 is linked and added, 8 is added, and the second
    // 9 is skipped: it has this parent by now but was not known before. The result is 9, 8.
    if (kid.parent == number) {
      if (std::ranges::find(known, id.number) == known.end()) continue;  // listed twice
    } else if (kid.parent != 0 || stands_above(id.number, number)) {
      continue;
    }
    kid.parent = number;
    if (std::ranges::find(field.kids, id.number) == field.kids.end())
      field.kids.push_back(id.number);
  }
  // Kids that name this field as parent but are missing from its list go to the end.
  for (const uint32_t kid : known)
    if (std::ranges::find(field.kids, kid) == field.kids.end()) field.kids.push_back(kid);
}

/// True also when `field` is the other one, and when the form is too deep to tell.
bool FormImport::stands_above(uint32_t field, uint32_t other) const {
  // Climbs from `other` towards the top. If 3 is the parent of 5 and 5 of 8, then 3 stands above
  // 8, but 8 does not stand above 3.
  for (int level = 0; level < deepest; ++level) {
    if (other == field) return true;
    const auto found = fields_.find(other);
    if (found == fields_.end() || found->second.parent == 0) return false;
    other = found->second.parent;
  }
  return true;
}

void FormImport::take(uint32_t number) {
  while (number != 0) {
    Field& field = fields_[number];
    // The fields above a taken one were taken along with it, so the climb can stop there.
    if (field.is_taken || !field.exists) return;
    field.is_taken = true;
    number = field.parent;
  }
}

// A widget on a chosen page already has its number from the importer and keeps it; other taken
// fields get a new one here.
void FormImport::give_number(Field& field) {
  if (!field.is_taken)
    importer_.reserve(field.id, 0);
  else if (field.number == 0)
    importer_.reserve(field.id, field.number = importer_.sink().new_number());
}

/// A page that was taken twice has two widgets for one field. Where the field and its widget were
/// one object, the field becomes one of its own.
void FormImport::split_copied_widget(Field& field, const Dictionary& dictionary) {
  // A nameless widget below a field holds no field of its own. Its copies simply become more kids
  // of that parent in kids_text().
  if (!dictionary.find("T") && field.parent != 0) return;
  // Entries that describe the field rather than its look on the page. They move to the split-off
  // object and are removed from the widgets.
  constexpr std::array<std::string_view, 17> of_fields = {"FT",     "T",  "TU", "TM",   "Ff", "V",
                                                          "DV",     "DA", "Q",  "DS",   "RV", "Opt",
                                                          "MaxLen", "TI", "I",  "Lock", "SV"};
  // Say the widget is 10, its copy 20 and the new number 30: then 30 gets /Kids [10 20], and both
  // widgets get 30 as /Parent. The old /Parent goes along with 30, so the field keeps its place in
  // the tree.
  field.split_off = importer_.sink().new_number();
  Dictionary own;
  for (const DictEntry& entry : dictionary.entries)
    if (std::ranges::find(of_fields, entry.key) != of_fields.end() || entry.key == "Parent")
      own.entries.push_back(entry);
  std::string kids = "[" + reference_to(field.number);
  std::vector<uint32_t> widgets = field.copies;
  widgets.push_back(field.number);
  for (const uint32_t widget : widgets) {
    EntryChanges& changed = changes(widget);
    changed.set["Parent"] = reference_to(*field.split_off);
    for (const std::string_view key : of_fields) changed.removed.emplace_back(key);
    if (widget != field.number) kids += " " + reference_to(widget);
  }
  changes(*field.split_off).set["Kids"] = kids + "]";
  // Kept until write(). Edits made later under the same number, such as a new name, still reach
  // it.
  split_fields_.emplace_back(*field.split_off, std::move(own));
}

std::string FormImport::kids_text(const Field& field) const {
  std::string text = "[";
  for (const uint32_t number : field.kids) {
    const Field& kid = fields_.at(number);
    if (!kid.is_taken) continue;
    text += reference_to(field_number(kid)) + " ";
    // Copies of a widget without a split-off field hang beside it; otherwise the /Kids of the
    // split-off field list them.
    if (!kid.split_off)
      for (const uint32_t copy : kid.copies) text += reference_to(copy) + " ";
  }
  return text + "]";
}

/// Fields of two files with one name would be one field with one value.
void FormImport::choose_names() {
  // Gathered first so that a new name avoids this file's names too: if "Name" is in use, a file
  // with "Name" and "Name 2" gets "Name 3" for the first.
  std::set<std::string> own;
  for (const uint32_t number : order_)
    if (const Field& field = fields_[number]; field.is_taken && field.parent == 0)
      if (auto name = name_of(field)) own.insert(std::move(*name));
  for (const std::string& name : own) {
    const auto is_taken = [&](const std::string& next) {
      return joined_.names.contains(next) || own.contains(next);
    };
    new_names_[name] = joined_.names.contains(name) ? free_name(name, " ", is_taken) : name;
  }
  // Added only after the loop, so that the test above sees names from before this file. Equal
  // names within one file stay equal.
  for (const auto& [name, new_name] : new_names_) joined_.names.insert(new_name);
}

// Expects a field that exists, since the object is used unchecked.
std::optional<std::string> FormImport::name_of(const Field& field) const {
  const auto object = importer_.reader().get_object(field.id);
  const Object name = importer_.reader().resolve(*object->dictionary(), "T");
  return name.string() ? std::optional(pdf::decode_text_string(*name.string())) : std::nullopt;
}

void FormImport::import_resources(const Dictionary& form) {
  const pdf::Reader& reader = importer_.reader();
  for_each_resource(reader, form, [&](const auto& kind, const auto& name, const Object& value) {
    auto& known = joined_.known_resources;
    std::string new_name = name;
    const std::string text = expanded_text(reader, value);
    // The same name with the same content shares the resource that is there already. Different or
    // incomparable content gets a new name, such as "Helv_2" for "Helv".
    if (const auto found = known.find({kind, name}); found != known.end()) {
      if (!text.empty() && found->second == text) return;
      new_name = free_name(name, "_", [&](const std::string& next) {
        return known.contains({kind, next});
      });
      if (kind == "Font") importer_.renamed_fonts[name] = new_name;
    }
    known[{kind, new_name}] = text;
    uint32_t number = value.reference() ? importer_.number_for(*value.reference()) : 0;
    // A value that stands directly in the form becomes an object of its own, because a joined
    // resource is kept as a number.
    if (!value.reference()) {
      number = importer_.sink().new_number();
      importer_.sink().object(number, importer_.write(value, {number}));
    }
    // Zero means that the importer leaves the object behind; the name stays reserved all the same.
    if (number != 0) joined_.resources.push_back({kind, new_name, number});
  });
}

void FormImport::write() {
  for (const uint32_t number : order_) {
    const Field& field = fields_[number];
    // Widgets on pages are written by the importer, which applies the same edits. Writing them
    // here too would give one number two objects.
    if (!field.is_taken || field.is_on_page) continue;
    const auto object = importer_.reader().get_object(field.id);
    importer_.sink().object(
        field.number,
        importer_.write_dictionary(*object->dictionary(), {field.number}, changes(field.number)));
  }
  for (const auto& [number, dictionary] : split_fields_)
    importer_.sink().object(number,
                            importer_.write_dictionary(dictionary, {number}, changes(number)));
}

}  // namespace pdf_editor::joining
