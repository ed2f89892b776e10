#include "pdf_engine/forms/fill.h"

#include <algorithm>

#include "pdf_engine/acroform/display_text.h"
#include "pdf_engine/forms/form_edits.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::forms {

using namespace engine;
using namespace pdf::acroform;
using pdf::ObjectText;

namespace {

/// What the field's /V becomes.
struct NewValue {
  std::vector<std::string> texts;
  ObjectText text;
};

/// Nothing when the field cannot have this value.
std::optional<NewValue> new_value(const FormTree& tree, const FieldRecord& field,
                                  const FieldValue& wanted) {
  if (const bool* on = std::get_if<bool>(&wanted.value)) {
    if (!field.is_button() ||
        (!*on && field.kind == FieldKind::RadioButton && field.has(FieldFlag::NoToggleToOff)))
      return std::nullopt;
    std::string state = *on ? field.on_state : "Off";
    return NewValue{{state}, pdf::write::write_name(state)};
  }
  if (field.kind != FieldKind::Text && field.kind != FieldKind::Choice) return std::nullopt;
  if (const auto* text = std::get_if<std::string>(&wanted.value)) {
    const std::string kept =
        field.kind == FieldKind::Text
            ? amount_to_keep(*text, WidgetLook::read(tree, field).format_script)
            : *text;
    return NewValue{{kept}, ObjectText().text(kept)};
  }

  const auto& chosen = std::get<std::vector<std::string>>(wanted.value);
  if (!field.is_list_box() || !field.has(FieldFlag::MultiSelect)) return std::nullopt;
  NewValue value;
  for (const FieldOption& option : field.options)
    if (std::ranges::find(chosen, option.exported) != chosen.end() &&
        (value.texts.empty() || value.texts.back() != option.exported))
      value.texts.push_back(option.exported);
  if (value.texts.size() == 1) {
    value.text.text(value.texts.front());
    return value;
  }
  value.text.literal("[");
  for (const std::string& text : value.texts) value.text.text(text).literal(" ");
  value.text.literal("]");
  return value;
}

bool shows(const FieldRecord& field, const std::vector<std::string>& texts) {
  if (field.is_button() &&
      field.state.value_or("Off") != (texts.front() == field.on_state ? field.on_state : "Off"))
    return false;
  bool is_empty = texts.empty() || (texts.size() == 1 && texts.front().empty());
  bool was_empty = field.values.empty() || (field.values.size() == 1 && field.values[0].empty());
  return field.values == texts || (is_empty && was_empty) ||
         (field.is_button() && field.values.empty() && texts.front() == "Off");
}

void show(FormEdits& edits, PlacedWidget& widget, const std::vector<std::string>& texts) {
  const FieldRecord& record = widget.record;
  ObjectEdits& objects = edits.objects();
  if (record.is_button()) {
    std::string state = texts.front() == record.on_state ? record.on_state : "Off";
    objects.set(record.widget, "AS", pdf::write::write_name(state));
    edits.touch(widget.engine_page);
    if (!record.has_on_look) edits.draw(widget, texts);
  } else {
    edits.draw(widget, texts);
  }
  // Some programs find a field from its widget alone.
  if (record.untold_parent)
    objects.set(record.widget, "Parent", pdf::write::write_reference(*record.untold_parent));
  if (record.widget != record.field && objects.update().raw_entry_text(record.widget, "V"))
    objects.remove(record.widget, "V");
}

}  // namespace

EditResult FillFields::apply(EngineState& state, EngineDocument& document) const {
  auto edits = TRY(FormEdits::begin(document));
  bool is_changed = false;
  for (const FieldValue& wanted : values) {
    const PlacedWidget* named = edits->find(wanted.widget);
    if (!named) return Err(EngineError(EngineError::Kind::PageChanged));
    auto value = new_value(edits->tree(), named->record, wanted);
    if (!value || edits->is_locked(named->record.name)) continue;
    auto widgets = edits->widgets_like(named->record);
    if (std::ranges::all_of(widgets,
                            [&](auto* widget) { return shows(widget->record, value->texts); }))
      continue;
    is_changed = true;
    for (PlacedWidget* widget : widgets) {
      show(*edits, *widget, value->texts);
      edits->objects().set(widget->record.field, "V", value->text);
      // The same text with its fonts and colours, and the places of the chosen options.
      for (const char* old : {"RV", "I"})
        if (edits->objects().update().raw_entry_text(widget->record.field, old))
          edits->objects().remove(widget->record.field, old);
    }
  }
  if (!is_changed) return Err(EngineError(EngineError::Kind::NotApplicable));
  return std::move(*edits).finish(state);
}

}  // namespace pdf_editor::forms
