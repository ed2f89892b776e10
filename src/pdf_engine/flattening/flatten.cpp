#include "pdf_engine/flattening/flatten.h"

#include <fmt/format.h>

#include "pdf_engine/content/appearance_matrix.h"
#include "pdf_engine/content/drawn_above.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/content/new_resources.h"
#include "pdf_engine/engine/undrawn_comments.h"
#include "pdf_engine/joining/draw_fields.h"
#include "pdf_engine/joining/taken_document.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/protection.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/save/rewrite.h"

namespace pdf_editor::flattening {

using content::Matrix;
using engine::EngineError;
using joining::InputFile;
using pdf::Dictionary;
using pdf::Object;
using pdf::Reader;
using pdf::Reference;
using pdf::update::IncrementalUpdate;

namespace {

bool is_hidden(const Reader& reader, const Dictionary& annotation) {
  constexpr int64_t hidden = 1 << 1, no_view = 1 << 5;
  const auto flags = reader.resolve(annotation, "F").integer().value_or(0);
  return (flags & (hidden | no_view)) != 0 ||
         reader.resolve(annotation, "Subtype").is_name("Popup");
}

/// The form that shows it as it is now.
std::optional<Reference> look_of(const Reader& reader, const Dictionary& annotation) {
  const Object looks = reader.resolve(annotation, "AP");
  const Object* look = looks.dictionary() ? looks.dictionary()->get("N") : nullptr;
  if (!look) return std::nullopt;
  auto is_form = [&](const Object& value) {
    const auto object = value.reference() ? reader.get_object(*value.reference())
                                          : Result<pdf::FetchedObject, pdf::ReadError>();
    return object && object->is_stream;
  };
  if (is_form(*look)) return *look->reference();
  const auto states = reader.resolve_dictionary(*look);
  const Object state = reader.resolve(annotation, "AS");
  const Object* shown = states ? states->get(state.name() ? *state.name() : "Off") : nullptr;
  return shown && is_form(*shown) ? std::optional(*shown->reference()) : std::nullopt;
}

/// Buttons that are off often have no look for that, and an empty field needs none.
bool may_show_nothing(const Reader& reader, const Dictionary& annotation) {
  return reader.resolve(annotation, "Subtype").is_name("Widget") || annotation.get("AP");
}

class FlatPage {
 public:
  FlatPage(IncrementalUpdate& update, Reference page)
      : update_(update), page_(page), resources_(update.reader(), page, page, page) {}

  void add(const content::marks::Listed& listed) {
    const Reader& reader = update_.reader();
    if (!listed.annotation) return;
    const Dictionary& annotation = *listed.annotation;
    const Object subtype = reader.resolve(annotation, "Subtype");
    if (subtype.is_name("Link") || subtype.is_name("FileAttachment")) return keep(listed);
    if (is_hidden(reader, annotation)) return;
    const auto look = look_of(reader, annotation);
    if (!look) return may_show_nothing(reader, annotation) ? void() : keep(listed);
    const auto form = reader.get_object(*look);
    if (const auto matrix = content::appearance_matrix(reader, *form->dictionary(), annotation))
      draw(annotation, as_form(*form), *matrix);
  }

  void finish() {
    if (!drawn_.empty()) {
      const auto add_form = [&](const std::string& it) {
        return resources_.add("XObject", content::whole_page, it);
      };
      update_.set_value(page_, {"Contents"},
                        content::contents_with(update_, page_, drawn_, add_form));
      update_.set_value(page_, {"Resources"}, resources_.text());
    }
    if (kept_.empty())
      update_.remove_value(page_, {"Annots"});
    else
      update_.set_value(page_, {"Annots"}, "[" + kept_ + "]");
  }

 private:
  void keep(const content::marks::Listed& listed) { kept_ += listed.text + " "; }

  /// A look may do without saying that it is a form; what pages draw may not.
  Reference as_form(const pdf::FetchedObject& look) {
    const Reader& reader = update_.reader();
    const auto data = reader.raw_stream(look);
    if (reader.resolve(*look.dictionary(), "Subtype").is_name("Form") || !data) return look.id;
    const Reference form = update_.new_object();
    std::string entries = "/Type /XObject /Subtype /Form";
    for (const pdf::DictEntry& entry : look.dictionary()->entries)
      if (entry.key != "Type" && entry.key != "Subtype" && entry.key != "Length")
        entries += fmt::format(" /{} {}", entry.key,
                               pdf::text_for(reader, look, entry.value, entry.value_span(), form));
    update_.add_stream(form, entries, *data);
    return form;
  }

  void draw(const Dictionary& annotation, Reference look, const Matrix& matrix) {
    using pdf::write::fmt_number;
    std::string text = "q ";
    // Text shows through a highlight, whether its look says so or not.
    if (update_.reader().resolve(annotation, "Subtype").is_name("Highlight"))
      text += fmt::format("/{} gs ", resources_.add("ExtGState", "Flat", "<< /BM /Multiply >>"));
    for (double number : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f})
      text += fmt_number(number, 5) + " ";
    text += fmt::format("cm /{} Do Q ",
                        resources_.add("XObject", "Flat", pdf::write::write_reference(look)));
    const Object* layer = annotation.get("OC");
    if (layer && layer->reference())
      text = fmt::format(
          "/OC /{} BDC {}EMC ",
          resources_.add("Properties", "Flat", pdf::write::write_reference(*layer->reference())),
          text);
    drawn_ += text;
  }

  IncrementalUpdate& update_;
  Reference page_;
  content::NewResources resources_;
  std::string drawn_, kept_;
};

EngineError cannot_write(const pdf::ReadError& error) {
  return EngineError::write_failed(error.message());
}

/// The same with a look for each comment that leaves it to every program to draw it; nothing when
/// all have one.
std::optional<InputFile> with_drawn_comments(const InputFile& file) {
  auto update = IncrementalUpdate::open(file.reader);
  if (!update) return std::nullopt;
  for (const pdf::PageEntry& entry : file.tree.pages)
    engine::write_undrawn_comments(*update, entry.page);
  if (update->empty()) return std::nullopt;
  auto bytes = std::move(*update).append();
  auto drawn = bytes ? InputFile::open(file.name, std::move(*bytes), file.password)
                     : Result<InputFile, EngineError>(Err(EngineError::write_failed("")));
  return drawn ? std::optional(std::move(*drawn)) : std::nullopt;
}

/// Nothing can be added to a file that had to be repaired.
Result<InputFile, EngineError> written_anew(const InputFile& file) {
  const auto protection = security::existing_protection(file.reader);
  if (!protection) return Err(EngineError::write_failed(protection.error().message()));
  const auto bytes = pdf::save::rewrite(file.reader, protection->get());
  if (!bytes) return Err(EngineError::write_failed(bytes.error().message()));
  return InputFile::open(file.name, pdf::SourceBytes::own(bytes->to_string()), file.password);
}

}  // namespace

Result<InputFile, EngineError> flattened(const InputFile& original) {
  if (original.reader.was_repaired() && !IncrementalUpdate::open(original.reader)) {
    const InputFile clean = TRY(written_anew(original));
    if (!clean.reader.was_repaired()) return flattened(clean);
  }
  const auto fields = joining::with_drawn_fields(original, joining::UndrawnFields::WithoutLook);
  const auto comments = with_drawn_comments(fields ? *fields : original);
  const InputFile& file = comments ? *comments : fields ? *fields : original;
  const Reader& reader = file.reader;
  auto update = IncrementalUpdate::open(reader);
  if (!update) return Err(cannot_write(update.error()));
  for (const pdf::PageEntry& entry : file.tree.pages) {
    const auto annotations = content::marks::page_annotations(reader, entry.page);
    if (annotations.empty()) continue;
    FlatPage page(*update, entry.page);
    for (const auto& it : annotations) page.add(it);
    page.finish();
  }
  if (const auto catalog = reader.catalog(); catalog && catalog->dictionary()->get("AcroForm"))
    update->remove_value(catalog->id, {"AcroForm"});
  if (update->empty()) return InputFile::open(file.name, reader.data(), file.password);
  auto bytes = std::move(*update).append();
  if (!bytes) return Err(cannot_write(bytes.error()));
  return InputFile::open(file.name, std::move(*bytes), file.password);
}

Result<std::string, EngineError> flatten_document(const engine::Engine& engine,
                                                  engine::DocumentId document) {
  auto taken = TRY(joining::TakenDocument::take(engine, document, engine::Right::Change));
  taken.file = TRY(flattened(taken.file));
  engine::PageIds pages;
  for (const engine::PageEntry& page : *taken.pages) pages.push_back(page.key.id);
  return TRY(taken.join(pages)).to_string();
}

}  // namespace pdf_editor::flattening
