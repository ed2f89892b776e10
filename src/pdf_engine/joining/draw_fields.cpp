#include "pdf_engine/joining/draw_fields.h"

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

}  // namespace

void draw_fields(InputFile& file, const std::string& password) {
  const FormTree tree(file.reader);
  if (!tree.form() ||
      !file.reader.resolve(*tree.form(), "NeedAppearances").boolean().value_or(false))
    return;
  auto update = IncrementalUpdate::open(file.reader);
  if (!update) return;
  pdf::acroform::WidgetAppearances appearances(tree, *update);
  for (const Reference id : annotations(file)) {
    const auto record = FieldRecord::read(tree, id);
    const auto look = record ? appearances.undrawn(tree, *record) : std::nullopt;
    if (look) update->set_value(id, {"AP"}, *look);
  }
  CatalogValue(file.reader, {"AcroForm", "NeedAppearances"}).set(*update, "false");
  if (!appearances.finish()) return;
  auto bytes = std::move(*update).append();
  if (!bytes) return;
  if (auto drawn = InputFile::open(file.name, std::move(*bytes), password))
    file = std::move(*drawn);
}

}  // namespace pdf_editor::joining
