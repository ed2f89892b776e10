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

std::vector<Reference> annotations(const InputFile& file) {
  std::vector<Reference> all;
  for (const pdf::PageEntry& entry : file.tree.pages) {
    const auto page = file.reader.get_object(entry.page);
    const pdf::Object* list =
        page && page->dictionary() ? page->dictionary()->get("Annots") : nullptr;
    if (const auto here = list ? references_of(file.reader, *list) : std::nullopt)
      all.insert(all.end(), here->begin(), here->end());
  }
  return all;
}

enum class Form : uint8_t { None, IsDrawn, IsLeftToPrograms };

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

}  // namespace

std::optional<InputFile> with_drawn_fields(const InputFile& file) {
  if (form_of(file.reader) != Form::IsLeftToPrograms) return std::nullopt;
  auto update = IncrementalUpdate::open(file.reader);
  if (!update) return std::nullopt;
  const FormTree tree(file.reader);
  pdf::acroform::WidgetAppearances appearances(tree, *update);
  for (const Reference id : annotations(file)) {
    const auto record = FieldRecord::read(tree, id);
    const auto look = record ? appearances.undrawn(tree, *record) : std::nullopt;
    if (look) update->set_value(id, {"AP"}, *look);
  }
  CatalogValue(file.reader, {"AcroForm", "NeedAppearances"}).set(*update, "false");
  if (!appearances.finish()) return std::nullopt;
  auto bytes = std::move(*update).append();
  if (!bytes) return std::nullopt;
  auto drawn = InputFile::open(file.name, std::move(*bytes), file.password);
  return drawn ? std::optional(std::move(*drawn)) : std::nullopt;
}

MatchedFiles::MatchedFiles(std::span<const InputFile> files, const pdf::Reader* document) {
  const auto has = [&](Form form) {
    return (document && form_of(*document) == form) ||
           std::ranges::any_of(files, [&](auto& file) { return form_of(file.reader) == form; });
  };
  const bool differ = has(Form::IsLeftToPrograms) && has(Form::IsDrawn);
  for (const InputFile& file : files) {
    auto drawn = differ ? with_drawn_fields(file) : std::nullopt;
    files_.push_back(drawn ? &drawn_.emplace_back(std::move(*drawn)) : &file);
  }
}

}  // namespace pdf_editor::joining
