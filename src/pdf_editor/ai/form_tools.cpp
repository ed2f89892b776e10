#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "foundation/texts.h"
#include "pdf_editor/ai/actions.h"
#include "pdf_editor/ai/change.h"
#include "pdf_engine/forms/fill.h"

namespace pdf_editor::ai {

using engine::FieldKind;
using engine::FormField;

namespace {

constexpr size_t most_fields = 500;
constexpr size_t longest_value = 2000;  // characters

std::string_view word_for(FieldKind kind) {
  switch (kind) {
    case FieldKind::Text:
      return "text";
    case FieldKind::CheckBox:
      return "check box";
    case FieldKind::RadioButton:
      return "radio group";
    case FieldKind::Choice:
      return "choice";
    case FieldKind::PushButton:
      return "button";
    default:
      return "signature";
  }
}

bool is_fillable(const FormField& field) {
  return field.kind != FieldKind::PushButton && field.kind != FieldKind::Signature;
}

Task<Result<engine::SharedForm, ToolError>> read_form(DocumentPtr document) {
  auto form = co_await document->engine().form_fields(document->engine_id());
  if (!form)
    co_return Err(ToolError{ToolFailure::Failed,
                            fmt::format("The form could not be read: {}", form.error().message())});
  co_return std::move(*form);
}

Json value_of(const FormField& field, const engine::PageForms& page) {
  if (field.kind == FieldKind::CheckBox) return field.checked;
  if (field.password) return "";  // nobody else is to read it
  if (field.kind == FieldKind::RadioButton) {
    for (const FormField& button : page.fields)
      if (button.field == field.field && button.checked) return button.on_state.value_or("");
    return "";
  }
  return field.value;
}

Json options_of(const FormField& field, const engine::PageForms& page) {
  Json options = Json::array();
  if (field.kind == FieldKind::RadioButton) {
    for (const FormField& button : page.fields)
      if (button.field == field.field && button.on_state) options.push_back(*button.on_state);
  } else {
    for (const engine::FieldOption& option : field.options) options.push_back(option.shown);
  }
  return options;
}

// --- Filling -------------------------------------------------------------------------------------

const engine::FieldOption* find_option(const FormField& field, const std::string& text) {
  for (const engine::FieldOption& option : field.options)
    if (option.shown == text) return &option;
  for (const engine::FieldOption& option : field.options)
    if (option.exported == text) return &option;
  return nullptr;
}

/// What the field gets, or how it is not to be filled: "a list without that option".
Result<forms::FieldValue, std::string> match(const std::vector<const FormField*>& widgets,
                                             const FieldInput& input) {
  const FormField& field = *widgets.front();
  const auto* flag = std::get_if<bool>(&input);
  const auto* text = std::get_if<std::string>(&input);
  const auto* several = std::get_if<std::vector<std::string>>(&input);
  forms::FieldValue value{field.widget, {}};
  if (field.kind == FieldKind::Text && text) {
    value.value = *text;
    return value;
  }
  if (field.kind == FieldKind::CheckBox && flag) {
    value.value = *flag;
    return value;
  }
  if (field.kind == FieldKind::RadioButton && text) {
    for (const FormField* button : widgets)
      if (button->on_state == *text) return forms::FieldValue{button->widget, true};
    return Err(std::string("a radio group without that option"));
  }
  if (field.kind == FieldKind::Choice && text) {
    const auto* option = find_option(field, *text);
    if (!option && !field.edit) return Err(std::string("a list without that option"));
    value.value = option ? option->exported : *text;
    return value;
  }
  if (field.kind == FieldKind::Choice && several && field.multi_select) {
    std::vector<std::string> chosen;
    for (const std::string& it : *several) {
      const auto* option = find_option(field, it);
      if (!option) return Err(std::string("a list without one of those options"));
      chosen.push_back(option->exported);
    }
    value.value = std::move(chosen);
    return value;
  }
  return Err(fmt::format("a {} field; give a matching value", word_for(field.kind)));
}

/// Filling it in would change nothing.
bool has_value(const FormField& field, const forms::FieldValue& value) {
  if (const auto* on = std::get_if<bool>(&value.value)) return field.checked == *on;
  if (const auto* text = std::get_if<std::string>(&value.value)) return field.value == *text;
  return field.values == std::get<std::vector<std::string>>(value.value);
}

std::string shown_value(const FieldInput& input) {
  if (const auto* flag = std::get_if<bool>(&input))
    return (*flag ? tr("ai.checked") : tr("ai.unchecked")).str();
  if (const auto* text = std::get_if<std::string>(&input)) return *text;
  std::string list;
  for (const std::string& it : std::get<std::vector<std::string>>(input))
    list += (list.empty() ? "" : ", ") + it;
  return list;
}

std::vector<const FormField*> widgets_of(const engine::SharedForm& form, std::string_view name) {
  std::vector<const FormField*> widgets;
  for (const engine::PageForms& page : form->pages)
    for (const FormField& field : page.fields)
      if (field.name == name) widgets.push_back(&field);
  return widgets;
}

}  // namespace

Task<ToolReply> list_form_fields(RunPtr run, DocArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const engine::SharedForm form = CO_TRY(co_await read_form(document));
  std::string text;
  Json list = Json::array();
  std::set<pdf::Reference> listed;
  for (size_t page = 0; page < form->pages.size(); ++page) {
    for (const FormField& field : form->pages[page].fields) {
      if (list.size() == most_fields) break;
      if (!is_fillable(field) || !listed.insert(field.field).second) continue;
      Json value = value_of(field, form->pages[page]);
      text += fmt::format("{}\"{}\" ({}, page {}): {}", text.empty() ? "" : "\n", field.name,
                          word_for(field.kind), page + 1, foundation::write_json(value));
      list.push_back({{"name", field.name},
                      {"kind", word_for(field.kind)},
                      {"value", std::move(value)},
                      {"options", options_of(field, form->pages[page])},
                      {"page", page + 1},
                      {"read_only", field.read_only || field.locked}});
    }
  }
  if (list.empty()) text = "This document has no fillable fields.";
  Json data;
  data["fields"] = std::move(list);
  co_return ToolOutput{.text = std::move(text), .data = std::move(data)};
}

Task<ToolReply> fill_form_field(RunPtr run, FillArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const std::string name = CO_TRY(require_text(args.field, "field name"));
  if (const auto* text = std::get_if<std::string>(&args.value);
      text && count_characters(*text) > longest_value)
    co_return Err(invalid(fmt::format("The value is longer than {} characters.", longest_value)));
  CO_TRY(co_await finish_typing(run, document));
  const engine::SharedForm form = CO_TRY(co_await read_form(document));
  // Many forms have names that end with a blank.
  std::vector<const FormField*> widgets = widgets_of(form, args.field);
  if (widgets.empty()) widgets = widgets_of(form, name);
  if (widgets.empty())
    co_return Err(ToolError{
        ToolFailure::NotFound,
        fmt::format("There is no field named \"{}\". Call list_form_fields for the names.", name)});
  if (widgets.front()->read_only || widgets.front()->locked)
    co_return Err(invalid(fmt::format("The field \"{}\" is read-only.", name)));
  auto value = match(widgets, args.value);
  if (!value) co_return Err(invalid(fmt::format("The field \"{}\" is {}.", name, value.error())));

  const auto widget = std::ranges::find(widgets, value->widget, &FormField::widget);
  if (widget != widgets.end() && has_value(**widget, *value))
    co_return ToolOutput{.text = fmt::format("\"{}\" has this value already.", name)};

  co_return co_await change(run, document,
                            {.summary = tr("ai.fill", {{"field", name}}),
                             .notes = {tr("ai.new_value", {{"value", shown_value(args.value)}})}},
                            forms::FillFields{{std::move(*value)}},
                            fmt::format("Filled in \"{}\".", name));
}

}  // namespace pdf_editor::ai
