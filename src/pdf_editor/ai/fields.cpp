/*
 * Reads the JSON arguments of a call into the fields of a struct and writes the JSON schema that
 * describes them. Both directions run over the same `Fields` list: `schema_of` asks each field for
 * its schema, and `read_fields` has each field read its own value. The `read` overloads in
 * `detail` deal with single values and return a message if something is wrong, or nullopt if all
 * is well. Messages pass up unchanged until `read_fields` makes a ToolError of the first one.
 * Reader and schema of a kind must be changed together, or assistants are told one thing and held
 * to another.
 */
#include "pdf_editor/ai/fields.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

namespace pdf_editor::ai {

using shell::ai::ToolError;
using shell::ai::ToolFailure;

namespace {

// Measured on the arguments written out as JSON again, not on the text that came in.
constexpr size_t largest_arguments = 65536;  // bytes

// --- What is wrong -------------------------------------------------------------------------------

std::string found(const Json& value) {
  switch (value.type()) {
    case Json::value_t::null:
      return "unit value";
    case Json::value_t::boolean:
      return fmt::format("boolean `{}`", value.get<bool>());
    case Json::value_t::string:
      return "string " + foundation::write_json(value);
    case Json::value_t::array:
      return "sequence";
    case Json::value_t::object:
      return "map";
    case Json::value_t::number_float:
      return fmt::format("floating point `{}`", foundation::write_json(value));
    // What is left here are the signed and unsigned integers, which the JSON library keeps as two
    // types.
    default:
      return fmt::format("integer `{}`", foundation::write_json(value));
  }
}

// For a value of the wrong kind, such as a string where a number belongs. `invalid_value` is for
// the right kind with content that cannot be used: -1 gives "invalid value: integer `-1`, expected
// u32".
std::string invalid_type(const Json& value, std::string_view expected) {
  return fmt::format("invalid type: {}, expected {}", found(value), expected);
}

std::string invalid_value(const Json& value, std::string_view expected) {
  return fmt::format("invalid value: {}, expected {}", found(value), expected);
}

/// "`a`", "`a` or `b`", "one of `a`, `b`, `c`"
template <class List>
std::string alternatives(const List& list) {
  std::string text;
  size_t place = 0;
  for (const auto& it : list) {
    // The separator goes in front of each name but the first. An empty list would give an empty
    // text, which is why `read_object` words that case itself.
    if (place++ > 0) text += list.size() == 2 ? " or " : ", ";
    text += fmt::format("`{}`", it.name);
  }
  return list.size() > 2 ? "one of " + text : text;
}

// Leaves `into` untouched on failure. Numbers written with a fraction, even 1.0, are floats to the
// JSON library and are refused as the wrong type.
template <class T>
ValueError read_integer(const Json& value, T& into, std::string_view kind) {
  if (!value.is_number_integer()) return invalid_type(value, kind);
  // The sign has to be tested on its own. As uint64_t, -1 would be 18446744073709551615, which is
  // above the limit of u32 but not above that of u64.
  const bool negative = !value.is_number_unsigned() && value.get<int64_t>() < 0;
  if (negative || value.get<uint64_t>() > std::numeric_limits<T>::max())
    return invalid_value(value, kind);
  into = value.get<T>();
  return std::nullopt;
}

// Stops at the first error, and by then earlier fields may already have been written, so the
// target is of use only after nullopt.
ValueError read_object(const Json& object, const Fields& fields) {
  std::vector<bool> given(fields.size());
  for (const auto& [key, value] : object.items()) {
    const auto field =
        std::ranges::find_if(fields, [&](const Field& it) { return it.name == key; });
    if (field == fields.end())
      return fields.empty()
                 ? fmt::format("unknown field `{}`, there are no fields", key)
                 : fmt::format("unknown field `{}`, expected {}", key, alternatives(fields));
    if (auto wrong = field->read(value)) return wrong;
    // The distance from the start of the list is the field's index, so `given` runs parallel to
    // `fields`.
    given[static_cast<size_t>(field - fields.begin())] = true;
  }
  // Missing fields are looked for only after everything given has been read. An optional field
  // that is absent is not read at all, so its target keeps the value it had.
  for (size_t i = 0; i < fields.size(); ++i)
    if (fields[i].required && !given[i]) return fmt::format("missing field `{}`", fields[i].name);
  return std::nullopt;
}

/// The values in the order of the fields.
ValueError read_array(const Json& array, const char* record, const Fields& fields) {
  // Goes by the fields and not by the values, so that required fields behind the end of the array
  // are noticed. Optional ones there may be left out. Surplus values are refused after the loop.
  for (size_t i = 0; i < fields.size(); ++i) {
    if (i < array.size()) {
      if (auto wrong = fields[i].read(array[i])) return wrong;
    } else if (fields[i].required) {
      return fmt::format("invalid length {}, expected struct {} with {} element{}", i, record,
                         fields.size(), fields.size() == 1 ? "" : "s");
    }
  }
  if (array.size() > fields.size())
    return fmt::format("invalid length {}, expected fewer elements in array", array.size());
  return std::nullopt;
}

}  // namespace

// --- Values --------------------------------------------------------------------------------------

namespace detail {

ValueError read(const Json& value, uint32_t& into) {
  return read_integer(value, into, "u32");
}
ValueError read(const Json& value, uint64_t& into) {
  return read_integer(value, into, "u64");
}
// Whole numbers are accepted too: 2 is read as 2.0. The range is not checked here.
ValueError read(const Json& value, float& into) {
  if (!value.is_number()) return invalid_type(value, "f32");
  into = value.get<float>();
  return std::nullopt;
}
ValueError read(const Json& value, bool& into) {
  if (!value.is_boolean()) return invalid_type(value, "a boolean");
  into = value.get<bool>();
  return std::nullopt;
}
ValueError read(const Json& value, std::string& into) {
  if (!value.is_string()) return invalid_type(value, "a string");
  into = value.get<std::string>();
  return std::nullopt;
}
ValueError not_a_list(const Json& value) {
  return invalid_type(value, "a sequence");
}

// `emplace` makes the matching alternative the active one and hands it to the reader of its type.
// The kind is tested first, so a value that fits none leaves `into` as it was.
ValueError read(const Json& value, FieldInput& into) {
  if (value.is_boolean()) return read(value, into.emplace<bool>());
  if (value.is_string()) return read(value, into.emplace<std::string>());
  // A list with anything but strings in it is refused as a whole. An empty list passes, as
  // `all_of` is true for it, and means that no option is chosen.
  if (value.is_array() && std::ranges::all_of(value, [](const Json& it) { return it.is_string(); }))
    return read(value, into.emplace<std::vector<std::string>>());
  return "data did not match any variant of untagged enum FieldInput";
}

// Gives the index in `choices`, not the name, so the order of that list must match whatever the
// caller turns the index into.
ValueError read_choice(const Json& value, Choices choices, size_t& into) {
  std::string name;
  if (value.is_object()) {  // {"png": null} is another way to say "png"
    if (value.size() != 1) return invalid_value(value, "map with a single key");
    name = value.begin().key();
  } else if (value.is_string()) {
    name = value.get<std::string>();
  } else {
    return invalid_type(value, "string or map");
  }
  const auto choice =
      std::ranges::find_if(choices, [&](const Choice& it) { return it.name == name; });
  if (choice == choices.end())
    return fmt::format("unknown variant `{}`, expected {}", name, alternatives(choices));
  // Checked after the name, so an unknown name is reported first. {"png": 1} gets "invalid type:
  // integer `1`, expected unit".
  if (value.is_object() && !value.begin()->is_null()) return invalid_type(*value.begin(), "unit");
  into = static_cast<size_t>(choice - choices.begin());
  return std::nullopt;
}

// --- Schemas -------------------------------------------------------------------------------------

Json integer_schema(const char* format) {
  // Tells the lower limit only; that a number is too large for its type is found by
  // `read_integer`.
  return {{"type", "integer"}, {"format", format}, {"minimum", 0}};
}

// Choices without a description share one enum, those with one get an entry each, as an enum has
// no room for texts on single values. With `a` plain and `b` described, oneOf holds the enum of
// `a` first, then the const `b`.
Json choice_schema(Choices choices) {
  Json plain = Json::array(), described = Json::array();
  for (const Choice& it : choices) {
    if (it.description)
      described.push_back(
          {{"type", "string"}, {"const", it.name}, {"description", it.description}});
    else
      plain.push_back(it.name);
  }
  const Json group = {{"type", "string"}, {"enum", plain}};
  // Without descriptions the enum stands alone and keeps its "type" at the top, which `or_null`
  // depends on.
  if (described.empty()) return group;
  if (!plain.empty()) described.insert(described.begin(), group);
  Json schema;
  schema["oneOf"] = described;
  return schema;
}

// These alternatives are the ones that `read` accepts for a FieldInput.
Json field_input_schema() {
  Json schema;
  schema["anyOf"] =
      Json::array({{{"type", "boolean"}, {"description", "Turns a check box on or off."}},
                   {{"type", "string"},
                    {"description", "Text, or the option to choose in a list or a radio group."}},
                   {{"type", "array"},
                    {"items", Kind<std::string>::schema()},
                    {"description", "The options to choose in a list that allows several."}}});
  return schema;
}

// Schemas made of alternatives have no "type" of their own to extend, so they become one branch
// beside a null branch. Any other schema must come with a single type: "integer" turns into
// ["integer", "null"], and a second pass would nest the list.
Json or_null(Json schema) {
  if (schema.contains("oneOf") || schema.contains("anyOf")) {
    Json null_schema;
    null_schema["type"] = "null";
    Json either;
    either["anyOf"] = Json::array({std::move(schema), std::move(null_schema)});
    return either;
  }
  schema["type"] = Json::array({schema["type"], "null"});
  // A value must satisfy both "type" and "enum", so null has to be listed in the enum as well or
  // it would still be refused.
  if (schema.contains("enum")) schema["enum"].push_back(nullptr);
  return schema;
}

}  // namespace detail

Json schema_of(const Fields& fields) {
  Json schema;
  schema["type"] = "object";
  // Matches `read_object`, which refuses unknown names.
  schema["additionalProperties"] = false;
  for (const Field& field : fields) {
    Json value = field.schema();
    // Replaces a description that the schema of the value may have brought along.
    if (field.description) value["description"] = field.description;
    if (auto standard = field.default_value()) value["default"] = *standard;
    schema["properties"][field.name] = std::move(value);
  }
  // "required" comes into being with the first push, so it is absent when all fields are optional.
  // The same holds for "properties" if there are no fields.
  for (const Field& field : fields)
    if (field.required) schema["required"].push_back(field.name);
  return schema;
}

// --- Records -------------------------------------------------------------------------------------

Result<void, ToolError> read_fields(const Json& arguments, const char* record,
                                    const Fields& fields) {
  // Stands before any reading, so nothing has been written to the fields when this fails. Exactly
  // 65536 bytes still pass.
  if (foundation::write_json(arguments).size() > largest_arguments)
    return Err(
        ToolError{ToolFailure::TooLarge,
                  fmt::format("The arguments are larger than {} bytes.", largest_arguments)});
  ValueError wrong;
  // A call without arguments is read like {}: it succeeds if no field is required, and otherwise
  // names the first missing one.
  if (arguments.is_null())
    wrong = read_object(Json::object(), fields);
  else if (arguments.is_object())
    wrong = read_object(arguments, fields);
  else if (arguments.is_array())
    wrong = read_array(arguments, record, fields);
  else
    wrong = invalid_type(arguments, fmt::format("struct {}", record));
  if (wrong) return Err(ToolError{ToolFailure::InvalidArguments, "Invalid arguments: " + *wrong});
  return {};
}

}  // namespace pdf_editor::ai
