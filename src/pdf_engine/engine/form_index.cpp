#include "pdf_engine/engine/form_index.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "pdf_engine/acroform/display_text.h"
#include "pdf_engine/acroform/widget_look.h"
#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/save/field_locks.h"

namespace pdf_editor::engine {
namespace {

using pdf::Object;
using pdf::Reader;
using pdf::acroform::DefaultAppearance;
using pdf::acroform::FieldFlag;
using pdf::acroform::FieldRecord;

FormField field_of(const FieldRecord& record, const PageTransform& transform) {
  FormField field{
      .widget = record.widget,
      .field = record.field,
      .kind = record.kind,
      .name = record.name,
      .value = record.values.empty() ? "" : record.values.front(),
      .values = record.values,
      .default_value = record.default_value,
      .tooltip = record.tooltip,
      .options = record.options,
      .checked = record.is_checked(),
      .max_length = record.max_length,
      .box = to_display(transform, static_cast<float>(record.box.left),
                        static_cast<float>(record.box.bottom), static_cast<float>(record.box.right),
                        static_cast<float>(record.box.top)),
      .read_only = record.has(FieldFlag::ReadOnly),
      .required = record.has(FieldFlag::Required),
      .multiline = record.has(FieldFlag::Multiline),
      .password = record.has(FieldFlag::Password),
      .combo = record.has(FieldFlag::Combo),
      .edit = record.has(FieldFlag::Edit),
      .multi_select = record.kind == FieldKind::Choice && !record.has(FieldFlag::Combo) &&
                      record.has(FieldFlag::MultiSelect),
      .comb = record.has(FieldFlag::Comb),
      .no_toggle_to_off = record.has(FieldFlag::NoToggleToOff),
      .calculated = record.is_calculated,
      .is_signed = record.is_signed,
  };
  if (record.is_button()) field.on_state = record.on_state;
  auto look = DefaultAppearance::parse(record.default_appearance);
  field.font = std::move(look.font);
  field.font_size = look.size;
  field.text_colour = look.colour.to_rgb();
  if (record.alignment == 1) field.alignment = FieldAlignment::Centre;
  if (record.alignment == 2) field.alignment = FieldAlignment::Right;
  return field;
}

std::string typed_value(const pdf::acroform::FormTree& tree, const FieldRecord& record) {
  if (record.values.empty()) return "";
  const std::string& value = record.values.front();
  if (record.kind != FieldKind::Text || value.find('.') == value.npos) return value;
  return pdf::acroform::value_to_type(value, pdf::acroform::format_script(tree, record.widget));
}

/// Rows from top to bottom, each from left to right, though its fields may stand a little askew.
void sort_fields_reading_order(std::vector<FormField>& fields) {
  constexpr float row_height = 8;
  std::ranges::stable_sort(fields, {}, [](const FormField& field) {
    return std::pair(std::round(field.box.y / row_height), field.box.x);
  });
}

XfaPresence classify_xfa(const Reader& reader, const pdf::Dictionary& form, bool has_fields) {
  if (!form.find("XFA")) return XfaPresence::None;
  auto catalog = reader.catalog();
  bool needs_rendering =
      reader.resolve(*catalog->dictionary(), "NeedsRendering").boolean().value_or(false);
  return needs_rendering || !has_fields ? XfaPresence::Only : XfaPresence::WithFields;
}

Result<FormIndex, EngineError> build_index(EngineDocument& document) {
  FormIndex index;
  for (const PageEntry& entry : *document.pages) index.pages.push_back({entry.key, {}});
  if (!document.form()) return index;

  const auto objects = TRY(DocumentObjects::read(document));
  const Reader& reader = objects.reader;
  const pdf::acroform::FormTree tree(reader);
  if (!tree.form()) return index;

  const auto locks = save::FieldLocks::read(reader);
  bool has_fields = false;
  std::map<std::string, pdf::fonts::FontLook> looks;
  for (size_t i = 0; i < index.pages.size(); ++i) {
    uint32_t engine_page = (*document.pages)[i].engine_page;
    std::optional<PageTransform> transform;  // pages without fields need not be loaded
    auto& fields = index.pages[i].fields;
    for (pdf::Reference id : pdf::acroform::widgets_on(reader, objects.pages()[engine_page].page)) {
      auto record = FieldRecord::read(tree, id);
      if (!record || record->hidden) continue;
      if (!transform) transform = TRY(page_transform(TRY(document.page(engine_page))));
      fields.push_back(field_of(*record, *transform));
      fields.back().typed_value = typed_value(tree, *record);
      fields.back().margin = pdf::acroform::border_margin(reader, id);
      const std::string& font = fields.back().font;
      auto [look, is_new] = looks.try_emplace(font);
      if (is_new) look->second = pdf::acroform::font_look(tree, font);
      fields.back().font_look = look->second;
      fields.back().locked = locks.cover(record->name);
    }
    sort_fields_reading_order(fields);
    has_fields |= !fields.empty();
  }
  index.xfa = classify_xfa(reader, *tree.form(), has_fields);
  return index;
}

}  // namespace

jobs::Reply<SharedForm> jobs::form_fields(EngineState& state, DocumentId id) {
  EngineDocument* document = TRY(state.document(id));
  if (document->form_index_of != document->pages) {
    document->form_index = std::make_shared<const FormIndex>(TRY(build_index(*document)));
    document->form_index_of = document->pages;
  }
  return document->form_index;
}

}  // namespace pdf_editor::engine
