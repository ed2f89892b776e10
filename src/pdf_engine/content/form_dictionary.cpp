#include "pdf_engine/content/form_dictionary.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::content {

using pdf::Dictionary;
using pdf::Object;
using pdf::ObjectText;
using pdf::Reference;
using pdf::edit::EntryEdit;

namespace {

std::string with_entries(const std::string& text, const std::vector<EntryEdit>& entries) {
  pdf::parse::Cursor cursor{text};
  auto value = pdf::parse::parse_value(cursor);
  Dictionary none;
  const Dictionary* dictionary = value ? value->value.dictionary() : nullptr;
  return pdf::edit::replace_entries(text, dictionary ? *dictionary : none, entries);
}

}  // namespace

FormDictionary::FormDictionary(engine::ObjectEdits& edits) : edits_(edits) {
  auto catalog = edits.reader().catalog();
  if (!catalog) return;
  holder_ = std::move(*catalog);
  const Object* value = holder_->dictionary()->get("AcroForm");
  if (!value) return;
  entries_ = edits.reader().resolve_dictionary(*value);
  if (!entries_ || !value->reference()) return;
  if (auto form = edits.reader().get_object(*value->reference())) {
    holder_ = std::move(*form);
    is_object_ = true;
  }
}

std::vector<Reference> FormDictionary::references(std::string_view key) const {
  const Object* list = entries_ ? entries_->get(key) : nullptr;
  auto found = list ? pdf::references_of(edits_.reader(), *list) : std::nullopt;
  return found.value_or(std::vector<Reference>{});
}

void FormDictionary::add_field(Reference field) {
  auto fields = references("Fields");
  fields.push_back(field);
  set("Fields", pdf::write::write_references(fields));
}

void FormDictionary::remove_field(Reference field) {
  // The second list is the order of calculations.
  for (const char* key : {"Fields", "CO"})
    if (auto fields = references(key); std::erase(fields, field))
      set(key, pdf::write::write_references(fields));
}

void FormDictionary::replace_field(Reference field, Reference by) {
  auto fields = references("Fields");
  std::ranges::replace(fields, field, by);
  set("Fields", pdf::write::write_references(fields));
}

bool FormDictionary::has_font(std::string_view name) const {
  Object resources = entries_ ? edits_.reader().resolve(*entries_, "DR") : Object();
  Object fonts =
      resources.dictionary() ? edits_.reader().resolve(*resources.dictionary(), "Font") : Object();
  return fonts.dictionary() && fonts.dictionary()->find(name);
}

/// As it may be written back into `holder`, which it stands in.
std::string FormDictionary::text_of(const pdf::FetchedObject& holder,
                                    const Dictionary& dictionary) const {
  return pdf::text_for(edits_.reader(), holder, Object(dictionary), dictionary.span(), holder.id);
}

namespace {

EntryEdit entry_of(const pdf::fonts::StandardFont& font) {
  return {font.short_name(),
          fmt::format("<< /Type /Font /Subtype /Type1 /BaseFont /{} /Encoding /WinAnsiEncoding >>",
                      font.base_font_name())};
}

}  // namespace

void FormDictionary::add_fonts(const std::vector<pdf::fonts::StandardFont>& fonts) {
  std::vector<EntryEdit> entries;
  for (const auto& font : fonts) entries.push_back(entry_of(font));
  add_missing(std::move(entries));
}

void FormDictionary::add_field_fonts() {
  if (!entries_) set("DA", ObjectText().string("/Helv 0 Tf 0 g"));
  add_missing(
      {entry_of({}), {"ZaDb", "<< /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >>"}});
}

void FormDictionary::add_missing(std::vector<EntryEdit> missing) {
  const pdf::Reader& reader = edits_.reader();
  std::erase_if(missing, [this](const EntryEdit& font) { return has_font(font.key); });
  if (missing.empty()) return;

  // What changes is the innermost object of its own.
  const Object* resources = entries_ ? entries_->get("DR") : nullptr;
  const Reference* resources_id = resources ? resources->reference() : nullptr;
  auto resource_entries = resources ? reader.resolve_dictionary(*resources) : std::nullopt;
  const Object* fonts = resource_entries ? resource_entries->get("Font") : nullptr;
  auto font_entries = fonts ? reader.resolve_dictionary(*fonts) : std::nullopt;
  if (font_entries && fonts->reference()) {
    for (const EntryEdit& font : missing)
      edits_.set(*fonts->reference(), std::string(font.key), *font.value);
    return;
  }
  auto resource_object =
      resource_entries && resources_id ? reader.get_object(*resources_id) : Err(pdf::ReadError{});
  const pdf::FetchedObject& holder = resource_object ? *resource_object : *holder_;
  std::string all_fonts =
      with_entries(font_entries ? text_of(holder, *font_entries) : "<< >>", missing);
  if (resource_object)
    edits_.set(*resources_id, "Font", all_fonts);
  else
    set("DR", with_entries(resource_entries ? text_of(holder, *resource_entries) : "<< >>",
                           {{"Font", all_fonts}}));
}

void FormDictionary::write() {
  if (changes_.empty() || !holder_) return;
  if (is_object_) {
    for (const auto& [key, value] : changes_) {
      if (value)
        edits_.set(holder_->id, key, *value);
      else
        edits_.remove(holder_->id, key);
    }
    return;
  }
  if (!entries_) {
    // Readers call a form without a list of its fields broken, even one that only holds fonts.
    if (!changes_["Fields"]) set("Fields", pdf::write::write_references({}));
    ObjectText text("<<");
    for (const auto& [key, value] : changes_)
      if (value) text.literal(" /" + key + " ").append(*value);
    edits_.set(holder_->id, "AcroForm",
               pdf::write::write_reference(edits_.update().add_object(text.literal(" >>"))));
    return;
  }
  std::vector<EntryEdit> entries;
  for (const auto& [key, value] : changes_)
    entries.push_back(
        {key, value ? std::optional(value->render(edits_.reader().security(), holder_->id))
                    : std::nullopt});
  edits_.set(holder_->id, "AcroForm", with_entries(text_of(*holder_, *entries_), entries));
}

}  // namespace pdf_editor::content
