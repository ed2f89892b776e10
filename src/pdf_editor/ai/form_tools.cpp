#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "foundation/texts.h"
#include "foundation/utf8.h"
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

using Widgets = std::vector<const FormField*>;

Widgets widgets_of(const engine::SharedForm& form, const FormField& field) {
  Widgets widgets;
  for (const engine::PageForms& page : form->pages)
    for (const FormField& it : page.fields)
      if (it.field == field.field) widgets.push_back(&it);
  return widgets;
}

/// Several boxes of one field, each of which means something else, are options like radio buttons.
bool is_group(const Widgets& widgets) {
  const FormField& first = *widgets.front();
  return first.kind == FieldKind::RadioButton ||
         (first.kind == FieldKind::CheckBox && std::ranges::any_of(widgets, [&](const auto* it) {
            return it->on_state != first.on_state;
          }));
}

/// As the user reads it in the list.
std::string option_name(const FormField& field, const std::string& exported) {
  const auto option = std::ranges::find(field.options, exported, &engine::FieldOption::exported);
  return option == field.options.end() ? exported : option->shown;
}

Json value_of(const FormField& field, const Widgets& widgets) {
  if (is_group(widgets)) {
    for (const FormField* button : widgets)
      if (button->checked) return button->on_state.value_or("");
    return "";
  }
  if (field.kind == FieldKind::CheckBox) return field.checked;
  if (field.password) return "";  // nobody else is to read it
  if (field.kind != FieldKind::Choice) return field.value;
  if (!field.multi_select) return option_name(field, field.value);
  Json chosen = Json::array();
  for (const std::string& value : field.values) chosen.push_back(option_name(field, value));
  return chosen;
}

Json options_of(const FormField& field, const Widgets& widgets, const engine::PageForms& page) {
  Json options = Json::array();
  if (is_group(widgets)) {
    // Radio buttons are offered where they begin.
    const auto is_offered = [&](const FormField* button) {
      return field.kind == FieldKind::CheckBox ||
             (button >= page.fields.data() && button < page.fields.data() + page.fields.size());
    };
    for (const FormField* button : widgets)
      if (is_offered(button) && button->on_state &&
          std::ranges::find(options, Json(*button->on_state)) == options.end())
        options.push_back(*button->on_state);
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
Result<forms::FieldValue, std::string> match(const Widgets& widgets, const FieldInput& input) {
  const FormField& field = *widgets.front();
  const auto* flag = std::get_if<bool>(&input);
  const auto* text = std::get_if<std::string>(&input);
  const auto* several = std::get_if<std::vector<std::string>>(&input);
  forms::FieldValue value{field.widget, {}};
  if (field.kind == FieldKind::Text && text) {
    const size_t most = field.max_length.value_or(0);
    if (most > 0 && foundation::count_characters(*text) > most)
      return Err(fmt::format("a text field for at most {} characters", most));
    value.value = *text;
    return value;
  }
  if (is_group(widgets) && text) {
    for (const FormField* button : widgets)
      if (button->on_state == *text) return forms::FieldValue{button->widget, true};
    return Err(fmt::format("a {} without that option", field.kind == FieldKind::CheckBox
                                                           ? "group of check boxes"
                                                           : "radio group"));
  }
  if (field.kind == FieldKind::CheckBox && flag) {
    if (*flag && is_group(widgets))
      return Err(std::string("a group of check boxes; name one of its options"));
    value.value = *flag;
    return value;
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
  if (const auto* text = std::get_if<std::string>(&value.value))
    return field.value == *text && field.values.size() <= 1;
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

Widgets widgets_of(const engine::SharedForm& form, std::string_view name) {
  Widgets widgets;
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
      if (!is_fillable(field) || !listed.insert(field.field).second) continue;
      if (listed.size() > most_fields) continue;
      const Widgets widgets = widgets_of(form, field);
      Json value = value_of(field, widgets);
      text += fmt::format("{}\"{}\" ({}, page {}): {}", text.empty() ? "" : "\n", field.name,
                          word_for(field.kind), page + 1, foundation::write_json(value));
      list.push_back({{"name", field.name},
                      {"kind", word_for(field.kind)},
                      {"value", std::move(value)},
                      {"options", options_of(field, widgets, form->pages[page])},
                      {"page", page + 1},
                      {"read_only", field.read_only || field.locked}});
    }
  }
  if (list.empty()) text = "This document has no fillable fields.";
  if (listed.size() > most_fields)
    text += fmt::format("\n({} more field(s) not listed.)", listed.size() - most_fields);
  Json data;
  data["fields"] = std::move(list);
  co_return ToolOutput{.text = std::move(text), .data = std::move(data)};
}

Task<ToolReply> fill_form_field(RunPtr run, FillArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const std::string name = CO_TRY(require_text(args.field, "field name"));
  if (const auto* text = std::get_if<std::string>(&args.value);
      text && foundation::count_characters(*text) > longest_value)
    co_return Err(invalid(fmt::format("The value is longer than {} characters.", longest_value)));
  const engine::SharedForm form = CO_TRY(co_await read_form(document));
  // Many forms have names that end with a blank.
  Widgets widgets = widgets_of(form, args.field);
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
  const bool ends_choice = value->value == decltype(value->value)(false) && is_group(widgets);
  if (widget != widgets.end() && !ends_choice && has_value(**widget, *value))
    co_return ToolOutput{.text = fmt::format("\"{}\" has this value already.", name)};
  const auto is_free = [=, field = widgets.front()->name] {
    return Task<Checked<void>>::ready(check_writing(
        *run, document, [&](const Writing& it) { return !field.empty() && it.field == field; }));
  };

  co_return co_await change(run, document,
                            {.summary = tr("ai.fill", {{"field", name}}),
                             .notes = {tr("ai.new_value", {{"value", shown_value(args.value)}})}},
                            forms::FillFields{{std::move(*value)}},
                            fmt::format("Filled in \"{}\".", name), is_free);
}

}  // namespace pdf_editor::ai
