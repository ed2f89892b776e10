#include "pdf_engine/forms/list.h"

#include <algorithm>
#include <map>

#include "pdf_engine/forms/form_edits.h"

namespace pdf_editor::forms {

using namespace engine;
using pdf::acroform::FieldRecord;

namespace {

std::vector<std::string> values_of(const FieldRecord& record) {
  if (!record.is_button() || !record.values.empty()) return record.values;
  return {record.is_checked() ? record.on_state : "Off"};
}

Result<std::vector<NamedField>, EngineError> fields_of(EngineDocument& document) {
  auto edits = TRY(FormEdits::begin(document));
  std::map<uint32_t, uint32_t> positions;
  for (uint32_t i = 0; i < document.pages->size(); ++i)
    positions[(*document.pages)[i].engine_page] = i;

  std::vector<NamedField> fields;
  std::map<pdf::Reference, size_t> known;
  for (const PlacedWidget& widget : edits->widgets()) {
    auto position = positions.find(widget.engine_page);
    if (position == positions.end()) continue;
    const FieldRecord& record = widget.record;
    auto [field, is_new] = known.emplace(record.field, fields.size());
    if (is_new)
      fields.push_back({.name = record.name,
                        .kind = record.kind,
                        .values = values_of(record),
                        .options = record.options,
                        .flags = record.flags,
                        .position = position->second});
    NamedField& entry = fields[field->second];
    entry.position = std::min(entry.position, position->second);
    if (record.values.empty() && record.is_checked()) entry.values = {record.on_state};
    entry.widgets.push_back({record.widget, record.on_state});
  }
  std::ranges::stable_sort(fields, {}, &NamedField::position);
  return fields;
}

}  // namespace

Ticket<std::vector<NamedField>> list_fields(const Engine& engine, DocumentId document) {
  return engine.submit<std::vector<NamedField>>(
      Priority::Now, [document](EngineState& state, const EngineRequest&) {
        auto found = state.document(document);
        return found ? fields_of(**found)
                     : Result<std::vector<NamedField>, EngineError>(Err(found.error()));
      });
}

}  // namespace pdf_editor::forms
