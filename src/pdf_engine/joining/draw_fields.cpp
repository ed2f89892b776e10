/*
 * Writes appearances for form fields and decides which files need them before their forms can
 * share a document. form_of sorts each file by its form, MatchedFiles compares the outcome across
 * the files and the optional document, and with_drawn_fields makes a redrawn copy by appending an
 * update to the file and opening the result. The existing document is only flagged, so its caller
 * has to run draw_fields on it.
 */
#include "pdf_engine/joining/draw_fields.h"

#include <algorithm>

#include "pdf_engine/acroform/appearance.h"
#include "pdf_engine/joining/catalog_value.h"

namespace pdf_editor::joining {

using pdf::Reference;
using pdf::acroform::FieldRecord;
using pdf::acroform::FormTree;
using pdf::update::IncrementalUpdate;

namespace {

enum class Form : uint8_t { None, IsDrawn, IsLeftToPrograms };

// A missing or empty Fields array counts as None, whatever NeedAppearances says. Without
// NeedAppearances a form with fields counts as drawn.
Form form_of(const pdf::Reader& reader) {
  const auto catalog = reader.catalog();
  const pdf::Object form =
      catalog ? reader.resolve(*catalog->dictionary(), "AcroForm") : pdf::Object();
  if (!form.dictionary()) return Form::None;
  const pdf::Object fields = reader.resolve(*form.dictionary(), "Fields");
  if (!fields.array() || fields.array()->empty()) return Form::None;
  return reader.resolve(*form.dictionary(), "NeedAppearances").boolean().value_or(false)
             ? Form::IsLeftToPrograms
             : Form::IsDrawn;
}

/// Some files have fields that no form lists.
bool has_widgets(const pdf::Reader& reader) {
  const auto pages = pdf::page_ids(reader);
  return pages && std::ranges::any_of(*pages, [&](Reference page) {
           return !pdf::acroform::widgets_on(reader, page).empty();
         });
}

}  // namespace

bool draw_fields(IncrementalUpdate& update, UndrawnFields which) {
  const pdf::Reader& reader = update.reader();
  const auto pages = pdf::page_ids(reader);
  if (!pages) return false;
  const FormTree tree(reader);
  pdf::acroform::WidgetAppearances appearances(tree, update);
  for (const Reference page : *pages)
    for (const Reference id : pdf::acroform::widgets_on(reader, page)) {
      const auto record = FieldRecord::read(tree, id);
      if (which == UndrawnFields::WithoutLook && record && record->has_look) continue;
      const auto look = record ? appearances.undrawn(tree, *record) : std::nullopt;
      if (look) update.set_value(id, {"AP"}, *look);
    }
  // Only a pass over all fields may clear the flag. With WithoutLook, fields that had a look were
  // skipped, so the flag stays as it is.
  if (which == UndrawnFields::All)
    CatalogValue(reader, {"AcroForm", "NeedAppearances"}).set(update, "false");
  return appearances.finish();
}

std::optional<InputFile> with_drawn_fields(const InputFile& file, UndrawnFields which) {
  // A form left to programs has all its fields drawn, even when only those without a look were
  // asked for. For any other form, All means there is nothing to do.
  if (form_of(file.reader) == Form::IsLeftToPrograms)
    which = UndrawnFields::All;
  else if (which == UndrawnFields::All)
    return std::nullopt;
  auto update = IncrementalUpdate::open(file.reader);
  if (!update || !draw_fields(*update, which) || update->empty()) return std::nullopt;
  auto bytes = std::move(*update).append();
  if (!bytes) return std::nullopt;
  auto drawn = InputFile::open(file.name, std::move(*bytes), file.password);
  return drawn ? std::optional(std::move(*drawn)) : std::nullopt;
}

MatchedFiles::MatchedFiles(std::span<const InputFile> files, const pdf::Reader* document) {
  const auto has = [&](auto is_so) {
    return (document && is_so(*document)) ||
           std::ranges::any_of(files, [&](auto& file) { return is_so(file.reader); });
  };
  const auto is_left = [](const pdf::Reader& reader) {
    return form_of(reader) == Form::IsLeftToPrograms;
  };
  // Widgets without a form count as drawn; a file with neither counts for neither side.
  const auto is_drawn = [](const pdf::Reader& reader) {
    const Form form = form_of(reader);
    return form == Form::IsDrawn || (form == Form::None && has_widgets(reader));
  };
  // One form left to programs beside a drawn one makes a difference. Two that are both left to
  // programs do not, and stay as they are.
  const bool differ = has(is_left) && has(is_drawn);
  document_is_undrawn_ = differ && document && is_left(*document);
  for (const InputFile& file : files) {
    auto drawn = differ ? with_drawn_fields(file) : std::nullopt;
    // The pointers lead either into the caller's files, which must outlive this object, or into
    // drawn_, a deque because growing at its end does not move its elements.
    files_.push_back(drawn ? &drawn_.emplace_back(std::move(*drawn)) : &file);
  }
}

}  // namespace pdf_editor::joining
