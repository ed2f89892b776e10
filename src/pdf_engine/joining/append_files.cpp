/*
 * Brings the readable pages of several files into an existing document through one incremental
 * update. Drawing of fields is settled first; then each file passes through an Importer of its
 * own, while the form, the layers and the bookmarks are gathered across all files. These are
 * joined to the document only after the last file. The first file that cannot be joined ends the
 * whole call with an error.
 */
#include "pdf_engine/joining/append_files.h"

#include <algorithm>
#include <iterator>

#include "pdf_engine/joining/catalog_value.h"
#include "pdf_engine/joining/draw_fields.h"
#include "pdf_engine/joining/form.h"
#include "pdf_engine/joining/layers.h"
#include "pdf_engine/joining/outline.h"
#include "pdf_engine/joining/update_sink.h"

namespace pdf_editor::joining {

using engine::EngineError;
using pdf::Reference;
using pdf::update::IncrementalUpdate;

namespace {

std::vector<std::string> references_to(const std::vector<uint32_t>& numbers) {
  std::vector<std::string> texts;
  for (const uint32_t number : numbers) texts.push_back(reference_to(number));
  return texts;
}

void join_form(const JoinedForm& form, IncrementalUpdate& update, Sink& sink) {
  if (form.empty()) return;
  const auto place = [&](std::vector<std::string> keys) {
    keys.insert(keys.begin(), "AcroForm");
    return CatalogValue(update.reader(), keys);
  };
  const CatalogValue existing = place({});
  // A document without a form gets the complete dictionary at once; the merging below is for one
  // that exists.
  if (!existing.value().dictionary())
    return existing.set(update, form.dictionary(sink, {existing.owner().number}));
  place({"Fields"}).append(update, references_to(form.fields));
  place({"CO"}).append(update, references_to(form.calculated));
  // Each resource is set under its own kind and name, which leaves the others in DR as they are.
  for (const JoinedForm::Resource& resource : form.resources)
    place({"DR", resource.kind, resource.name}).set(update, reference_to(resource.number));

  // Where the form had no fields until now, nobody has said who draws them.
  const CatalogValue drawing = place({"NeedAppearances"}), signatures = place({"SigFlags"});
  // The flag is only ever turned on here: a joined form without it does not clear the document's.
  if (form.needs_appearances.value_or(false) && drawing.value().boolean() != true)
    drawing.set(update, "true");
  // Bits are added, none removed: 1 joined with 2 writes 3, while 3 joined with 1 stays 3 and
  // writes nothing.
  const int64_t flags = signatures.value().integer().value_or(0);
  if ((flags | form.signature_flags) != flags)
    signatures.set(update, std::to_string(flags | form.signature_flags));
}

}  // namespace

Result<std::vector<Reference>, EngineError> append_files(IncrementalUpdate& update,
                                                         Reference page_root,
                                                         std::span<const InputFile> originals) {
  // Some entries may be redrawn copies that this object owns, so the loop reads from it and not
  // from originals.
  const MatchedFiles files(originals, &update.reader());
  if (files.document_is_undrawn() && !draw_fields(update))
    return Err(EngineError::failed("the document's fields could not be drawn"));
  UpdateSink sink(update);
  JoinedForm form;
  form.add_names_of(update.reader());
  JoinedLayers layers(update.reader());
  std::vector<Reference> pages;
  std::vector<Bookmark> bookmarks;
  for (size_t i = 0; i < files.size(); ++i) {
    const InputFile& file = files[i];
    Importer importer(file, sink);
    importer.inherits_from_target = true;
    const std::vector<uint32_t> readable = file.readable_pages();
    if (readable.empty()) return Err(cannot_join(file.name, engine::OpenError::Damaged));
    // Every readable page of the file has its new number before the first is written. The result
    // follows the order of the files, and within each that of its pages.
    for (const uint32_t page : readable) {
      pages.push_back({sink.new_number(), 0});
      importer.choose(page, pages.back().number);
    }
    importer.find_annotations();
    FormImport fields(importer, form);
    // Fields are planned before the pages are written and written after them.
    fields.plan();
    importer.write_pages(page_root);
    fields.write();
    if (!layers.add(importer, file.name))
      return Err(cannot_join(file.name, engine::OpenError::HiddenLayersWouldShow));
    std::ranges::move(import_bookmarks(importer), std::back_inserter(bookmarks));
    importer.drain();
  }
  append_bookmarks(bookmarks, update, sink);
  join_form(form, update, sink);
  layers.join(update);
  return pages;
}

}  // namespace pdf_editor::joining
