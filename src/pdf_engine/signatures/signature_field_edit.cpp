/*
 * Registers a new signature field with a PDF through an incremental update, and answers the
 * questions that come before signing: which name is free, and whether a certification bars
 * changes. The field has to be reachable twice, from the page's Annots and from the form's Fields,
 * and both go through one routine that extends an array wherever it is stored. The form may sit
 * inside the catalog or be an object of its own, so edits address it by an owner and a key path.
 * Lookups read through the update's reader, while edits are collected in the update.
 */
#include "pdf_engine/signatures/signature_field_edit.h"

#include <fmt/format.h>

#include <set>

#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::sign {

using namespace pdf;
using update::IncrementalUpdate;

namespace {

// Empty when the object cannot be read or mended. A malformed object is handed on only in its
// mended form, since the edits here insert text at positions inside the object.
std::optional<FetchedObject> fetch(const Reader& reader, Reference id) {
  auto object = reader.get_object(id);
  if (!object) return std::nullopt;
  if (!object->malformed) return std::move(*object);
  auto mended = edit::mend(*object);
  if (mended) mended->in_object_stream = true;  // its strings are in the clear, too
  return mended;
}

/// Adds a reference to an array that is an entry of `dictionary`, a part of `owner`. The array may
/// be missing, or an object of its own.
bool add_to_array(IncrementalUpdate& update, const FetchedObject& owner,
                  const Dictionary& dictionary, const edit::KeyPath& path, Reference added) {
  const std::string text = write::write_reference(added);
  const DictEntry* entry = dictionary.find(path.back());
  // The array's span ends behind its bracket, so an empty range at end - 1 inserts just before it:
  // "[4 0 R]" becomes "[4 0 R 9 0 R]" and the elements already there keep their bytes.
  const auto insert = [&](const FetchedObject& object, Span array) {
    return update.write_edited(object, {{array.end - 1, array.end - 1, " " + text}});
  };
  if (entry && entry->value.array()) return insert(owner, entry->value_span());
  if (entry && entry->value.reference()) {
    const Reference id = *entry->value.reference();
    if (update.written_objects().contains(id)) return true;  // the page and the form share it
    const auto object = fetch(update.reader(), id);
    if (object && object->value.array()) return insert(*object, object->span);
    // A reference to null, or to an object that cannot be fetched, counts as a missing entry and
    // falls through to a new array. A value of another type is refused, not overwritten.
    if (object && !object->value.is_null()) return false;
  } else if (entry && !entry->value.is_null()) {
    return false;
  }
  update.set_value(owner.id, path, "[" + text + "]");
  return true;
}

// Where to write and what to read, kept together: edits need the id of the object that holds the
// form and the keys leading down to it.
struct Form {
  FetchedObject owner;  ///< the catalog, or the form itself
  Dictionary dictionary;
  edit::KeyPath path;  ///< from the owner to the form
};

// Empty both when there is no form and when there is one that cannot be read. A caller that wants
// to create a form has to tell these apart itself.
std::optional<Form> find_form(const Reader& reader) {
  const Object* root = reader.trailer().get("Root");
  auto catalog = root && root->reference() ? fetch(reader, *root->reference()) : std::nullopt;
  if (!catalog || !catalog->dictionary()) return std::nullopt;
  const Object* value = catalog->dictionary()->get("AcroForm");
  if (value && value->dictionary()) {
    // Copied before the catalog is moved from, because `value` points into the catalog.
    Dictionary form = *value->dictionary();
    return Form{std::move(*catalog), std::move(form), {"AcroForm"}};
  }
  if (!value || !value->reference()) return std::nullopt;
  auto object = fetch(reader, *value->reference());
  if (!object || !object->dictionary()) return std::nullopt;
  Dictionary form = *object->dictionary();
  return Form{std::move(*object), std::move(form), {}};
}

// Gives {"AcroForm", "Fields"} for a form inside the catalog and {"Fields"} for one that is its
// own object.
edit::KeyPath inside(const Form& form, std::string key) {
  edit::KeyPath path = form.path;
  path.push_back(std::move(key));
  return path;
}

}  // namespace

// The page is edited before the form is looked at, so a false result can leave the update with the
// annotation but no form entry. Such an update must not be written out.
bool add_signature_field(IncrementalUpdate& update, Reference page, Reference field) {
  const Reader& reader = update.reader();
  const auto page_object = fetch(reader, page);
  if (!page_object || !page_object->dictionary() ||
      !add_to_array(update, *page_object, *page_object->dictionary(), {"Annots"}, field))
    return false;

  const auto catalog = reader.catalog();
  if (!catalog || !catalog->dictionary()) return false;
  constexpr int64_t signed_and_append_only = 3;
  if (const auto form = find_form(reader)) {
    // The bits are added to those already set, so a flag value of 4 becomes 7. A missing or
    // non-integer entry counts as 0.
    const int64_t flags = reader.resolve(form->dictionary, "SigFlags").integer().value_or(0);
    update.set_value(form->owner.id, inside(*form, "SigFlags"),
                     std::to_string(flags | signed_and_append_only));
    return add_to_array(update, form->owner, form->dictionary, inside(*form, "Fields"), field);
  }
  const Object form = reader.resolve(*catalog->dictionary(), "AcroForm");
  // Something is there that find_form could not use. Putting a new form in its place would drop
  // the fields it may hold, so this fails instead.
  if (!form.is_null()) return false;
  const Reference added = update.add_object(fmt::format(
      "<< /Fields [{}] /SigFlags {} >>", write::write_reference(field), signed_and_append_only));
  update.set_value(catalog->id, {"AcroForm"}, write::write_reference(added));
  return true;
}

// Only the top level of Fields is compared. Names further down are prefixed by their parent's, so
// they do not compete with a new field that is added at the top.
std::string new_field_name(const Reader& reader) {
  std::set<std::string> names;
  const auto form = find_form(reader);
  const Object fields = form ? reader.resolve(form->dictionary, "Fields") : Object();
  if (fields.array())
    for (const Spanned& element : *fields.array())
      if (const auto field = reader.resolve_dictionary(element.value))
        if (const Object name = reader.resolve(*field, "T"); name.string())
          names.insert(decode_text_string(*name.string()));
  // Takes the first gap, not the number after the highest: with Signature1 and Signature3 present
  // the result is Signature2. The set is finite, so the loop ends.
  for (size_t number = 1;; ++number)
    if (std::string name = fmt::format("Signature{}", number); !names.contains(name)) return name;
}

// Follows Perms, DocMDP, Reference and TransformParams down to P. A link that is missing or of the
// wrong type ends the search with false, and so does a P that is absent or other than 1.
bool docmdp_forbids_changes(const Reader& reader) {
  const auto catalog = reader.catalog();
  // Passes an empty dictionary on as empty, so that steps can be nested without a check between
  // them.
  const auto step = [&](const std::optional<Dictionary>& from, std::string_view key) {
    return from ? reader.resolve_dictionary(reader.resolve(*from, key)) : std::nullopt;
  };
  const auto signature = catalog && catalog->dictionary()
                             ? step(step(*catalog->dictionary(), "Perms"), "DocMDP")
                             : std::nullopt;
  const Object references = signature ? reader.resolve(*signature, "Reference") : Object();
  if (!references.array()) return false;
  constexpr int64_t nothing_allowed = 1;
  for (const Spanned& element : *references.array())
    if (const auto rules = step(reader.resolve_dictionary(element.value), "TransformParams");
        rules && reader.resolve(*rules, "P").integer() == nothing_allowed)
      return true;
  return false;
}

// Clears NeedAppearances only after going through the widgets of all pages. One widget without an
// AP entry is enough to leave the flag alone, because that field would have nothing to show once
// programs stop drawing it. If the page list cannot be read, the flag stays too.
void keep_appearances(IncrementalUpdate& update) {
  const Reader& reader = update.reader();
  const auto form = find_form(reader);
  if (!form || reader.resolve(form->dictionary, "NeedAppearances").boolean() != true) return;
  const auto pages = page_ids(reader);
  if (!pages) return;
  for (const Reference id : *pages) {
    const auto page = reader.get_object(id);
    const Object annotations =
        page && page->dictionary() ? reader.resolve(*page->dictionary(), "Annots") : Object();
    if (!annotations.array()) continue;
    for (const Spanned& element : *annotations.array())
      if (const auto entries = reader.resolve_dictionary(element.value);
          entries && reader.resolve(*entries, "Subtype").is_name("Widget") && !entries->find("AP"))
        return;
  }
  update.set_value(form->owner.id, inside(*form, "NeedAppearances"), "false");
}

}  // namespace pdf_editor::sign
