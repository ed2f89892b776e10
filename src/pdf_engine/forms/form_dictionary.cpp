#include "pdf_engine/forms/form_dictionary.h"

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::forms {

using pdf::Object;
using pdf::ObjectText;

FormDictionary::FormDictionary(engine::ObjectEdits& edits) : edits_(edits) {
  auto catalog = edits.reader().catalog();
  if (!catalog) return;
  catalog_ = catalog->id;
  const Object* value = catalog->dictionary()->get("AcroForm");
  if (!value) return;
  entries_ = edits.reader().resolve_dictionary(*value);
  if (entries_ && value->reference()) object_ = *value->reference();
}

void FormDictionary::write() {
  if (changes_.empty()) return;
  if (object_) {
    for (const auto& [key, value] : changes_) {
      if (value)
        edits_.set(*object_, key, *value);
      else
        edits_.remove(*object_, key);
    }
    return;
  }
  if (!entries_) {
    ObjectText text("<<");
    for (const auto& [key, value] : changes_)
      if (value) text.literal(" /" + key + " ").append(*value);
    edits_.set(catalog_, "AcroForm",
               pdf::write::write_reference(edits_.update().add_object(text.literal(" >>"))));
    return;
  }
  std::vector<pdf::edit::EntryEdit> entries;
  for (const auto& [key, value] : changes_)
    entries.push_back({key, value
                                ? std::optional(value->render(edits_.reader().security(), catalog_))
                                : std::nullopt});
  auto text = edits_.update().raw_entry_text(catalog_, "AcroForm").value_or("<< >>");
  pdf::parse::Cursor cursor{text};
  auto form = pdf::parse::parse_value(cursor);
  if (form && form->value.dictionary())
    edits_.set(catalog_, "AcroForm",
               pdf::edit::replace_entries(text, *form->value.dictionary(), entries));
}

}  // namespace pdf_editor::forms
