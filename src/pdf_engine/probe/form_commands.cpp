#include <algorithm>
#include <cstdio>

#include "foundation/json.h"
#include "pdf_engine/forms/fill.h"
#include "pdf_engine/forms/list.h"
#include "pdf_engine/probe/opened.h"

namespace pdf_editor::probe {

using forms::NamedField;
using foundation::Json;
using pdf::acroform::FieldKind;

namespace {

std::string joined(const std::vector<std::string>& values) {
  std::string text;
  for (const std::string& value : values) text += (text.empty() ? "" : "\n") + value;
  return text;
}

int fields(const Arguments& arguments) {
  constexpr const char* kinds[] = {"text", "checkbox", "radio", "choice", "button", "signature"};
  Opened file(arguments);
  Json list = Json::array();
  for (const NamedField& field : need(forms::list_fields(file.engine, file.id()).wait())) {
    Json options = Json::array();
    for (const auto& option : field.options) options.push_back(option.exported);
    const bool is_button =
        field.kind == FieldKind::CheckBox || field.kind == FieldKind::RadioButton;
    if (is_button) {
      options.clear();
      for (const auto& widget : field.widgets)
        if (std::ranges::find(options, Json(widget.on_state)) == options.end())
          options.push_back(widget.on_state);
    }
    list.push_back({{"name", field.name},
                    {"kind", kinds[static_cast<size_t>(field.kind)]},
                    {"value", joined(field.values)},
                    {"options", std::move(options)},
                    {"page", field.position + 1},
                    {"flags", field.flags}});
  }
  fmt::print("{}\n", foundation::write_json(list, 2));
  return 0;
}

/// "person.name=Ann": names may have the sign in them, too.
std::pair<const NamedField*, std::string> assignment(const std::vector<NamedField>& fields,
                                                     std::string_view text) {
  for (size_t sign = text.find('='); sign != text.npos; sign = text.find('=', sign + 1)) {
    auto field = std::ranges::find(fields, text.substr(0, sign), &NamedField::name);
    if (field != fields.end()) return {&*field, std::string(text.substr(sign + 1))};
  }
  stop(fmt::format("there is no such field: {}", text));
}

void set(const NamedField& field, std::string value, std::vector<forms::FieldValue>& values) {
  using enum FieldKind;
  if (field.kind == CheckBox || field.kind == RadioButton) {
    auto on = std::ranges::find(field.widgets, value, &NamedField::Widget::on_state);
    if (on == field.widgets.end() && value != "Off")
      stop(fmt::format("{} has no state {}", field.name, value));
    values.push_back(
        {on == field.widgets.end() ? field.widgets.front().id : on->id, value != "Off"});
    return;
  }
  if (field.kind != Text && field.kind != Choice) stop(field.name + " cannot be filled in");
  // A list with several choices is named several times.
  for (forms::FieldValue& earlier : values) {
    if (earlier.widget != field.widgets.front().id) continue;
    if (auto* text = std::get_if<std::string>(&earlier.value))
      earlier.value = std::vector{std::move(*text)};
    std::get<std::vector<std::string>>(earlier.value).push_back(std::move(value));
    return;
  }
  values.push_back({field.widgets.front().id, std::move(value)});
}

int fill(const Arguments& arguments) {
  Opened file(arguments);
  const auto fields = need(forms::list_fields(file.engine, file.id()).wait());
  forms::FillFields edit;
  for (size_t i = 1; i + 1 < arguments.files.size(); ++i) {
    auto [field, value] = assignment(fields, arguments.files[i]);
    set(*field, std::move(value), edit.values);
  }
  file.edit(std::move(edit));
  file.save(arguments.files.back());
  return 0;
}

int add_field(const Arguments& arguments) {
  Opened file(arguments);
  forms::AddField field{.name = arguments.files[2], .max_length = {}};
  std::string_view kind = arguments.files[1];
  if (kind == "text") field.kind = forms::NewText{};
  if (kind == "textbox") field.kind = forms::NewText{.multiline = true};
  if (kind == "checkbox") field.kind = forms::NewCheckBox{};
  if (kind == "radio") {
    forms::NewRadioButton button;
    for (const NamedField& other : need(forms::list_fields(file.engine, file.id()).wait()))
      if (other.name == field.name) button.group = other.widgets.front().id;
    field.kind = button;
  }
  if (kind == "choice") field.kind = forms::NewChoice{{{"1", "one"}, {"2", "two"}, {"3", "three"}}};
  if (kind == "link") field.kind = forms::NewLink{field.name};
  uint32_t page = 0;
  auto& box = field.box;
  if (std::sscanf(arguments.files[3].c_str(), "%u,%f,%f,%f,%f", &page, &box.x, &box.y, &box.width,
                  &box.height) != 5)
    stop("the place is PAGE,X,Y,WIDTH,HEIGHT");
  field.page_id = file.page(std::to_string(page)).key.id;
  file.edit(std::move(field));
  file.save(arguments.files[4]);
  return 0;
}

constexpr Command commands[] = {
    {"fields", "FILE", 1, fields},
    {"fill", "FILE NAME=VALUE... OUT", 3, fill, Command::any_number},
    {"add-field", "FILE text|textbox|checkbox|radio|choice|link NAME PAGE,X,Y,W,H OUT", 5,
     add_field},
};

}  // namespace

std::span<const Command> form_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
