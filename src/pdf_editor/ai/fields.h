#pragma once

#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "shell/ai/tool_host.h"

// The arguments of a tool are a plain structure that lists its fields once; the list makes both the
// published JSON Schema and the reader:
//
//   struct RotateArgs {
//     static constexpr const char* name = "RotateArgs";
//     std::optional<uint64_t> document;
//     std::vector<uint32_t> pages;
//     Fields fields() { return {{"document", document},
//                               {"pages", pages, "Page numbers, starting at 1."}}; }
//   };
//
// Optional fields and flags may be left out. The order of fields, schema keys and messages is what
// other programs have learned to expect.

namespace pdf_editor::ai {

/// One value of an enumeration, as `choices(E)` lists them in their order.
struct Choice {
  const char* name;
  const char* description = nullptr;
};
using Choices = std::span<const Choice>;

/// A form field's new value: a check mark, a text, or several choices.
using FieldInput = std::variant<bool, std::string, std::vector<std::string>>;

/// Nothing, or what is wrong with a value.
using ValueError = std::optional<std::string>;

namespace detail {

Json integer_schema(const char* format);
Json choice_schema(Choices choices);
Json field_input_schema();
/// The schema of a value that may also be null.
Json or_null(Json schema);

ValueError read(const Json& value, uint32_t& into);
ValueError read(const Json& value, uint64_t& into);
ValueError read(const Json& value, float& into);
ValueError read(const Json& value, bool& into);
ValueError read(const Json& value, std::string& into);
ValueError read(const Json& value, FieldInput& into);
/// The place of the value among the choices.
ValueError read_choice(const Json& value, Choices choices, size_t& into);
ValueError not_a_list(const Json& value);

template <class T>
struct Kind;
template <>
struct Kind<uint32_t> {
  static Json schema() { return integer_schema("uint32"); }
};
template <>
struct Kind<uint64_t> {
  static Json schema() { return integer_schema("uint64"); }
};
template <>
struct Kind<float> {
  static Json schema() { return {{"type", "number"}, {"format", "float"}}; }
};
template <>
struct Kind<bool> {
  static Json schema() { return {{"type", "boolean"}}; }
};
template <>
struct Kind<std::string> {
  static Json schema() { return {{"type", "string"}}; }
};
template <>
struct Kind<FieldInput> {
  static Json schema() { return field_input_schema(); }
};
template <class E>
  requires std::is_enum_v<E>
struct Kind<E> {
  static Json schema() { return choice_schema(choices(E())); }
};
template <class T>
struct Kind<std::vector<T>> {
  static Json schema() { return {{"type", "array"}, {"items", Kind<T>::schema()}}; }
};
template <class T>
struct Kind<std::optional<T>> {
  static Json schema() { return or_null(Kind<T>::schema()); }
};

template <class E>
  requires std::is_enum_v<E>
ValueError read(const Json& value, E& into) {
  size_t place = 0;
  if (auto wrong = read_choice(value, choices(E()), place)) return wrong;
  into = static_cast<E>(place);
  return std::nullopt;
}
template <class T>
ValueError read(const Json& value, std::vector<T>& into) {
  if (!value.is_array()) return not_a_list(value);
  for (const Json& item : value)
    if (auto wrong = read(item, into.emplace_back())) return wrong;
  return std::nullopt;
}
template <class T>
ValueError read(const Json& value, std::optional<T>& into) {
  if (value.is_null()) return std::nullopt;
  return read(value, into.emplace());
}

template <class T>
inline constexpr bool is_optional = false;
template <class T>
inline constexpr bool is_optional<std::optional<T>> = true;
template <class T>
inline constexpr bool is_optional_choice = false;
template <class T>
inline constexpr bool is_optional_choice<std::optional<T>> = std::is_enum_v<T>;

}  // namespace detail

/// One field of the structure that made it.
struct Field {
  const char* name;
  const char* description;
  bool required;
  Json (*schema)();
  std::optional<Json> (*default_value)();
  ValueError (*read_value)(const Json& value, void* into);
  void* into;

  template <class T>
  Field(const char* name, T& value, const char* description = nullptr)
      : name(name),
        description(description),
        required(!detail::is_optional<T> && !std::is_same_v<T, bool>),
        schema([] { return detail::Kind<T>::schema(); }),
        default_value([]() -> std::optional<Json> {
          if constexpr (std::is_same_v<T, bool>) return Json(false);
          if constexpr (detail::is_optional<T> && !detail::is_optional_choice<T>) return Json();
          return std::nullopt;
        }),
        read_value([](const Json& value, void* into) {
          return detail::read(value, *static_cast<T*>(into));
        }),
        into(&value) {}

  ValueError read(const Json& value) const { return read_value(value, into); }
};
using Fields = std::vector<Field>;

Json schema_of(const Fields& fields);
/// `record` names the structure in messages.
Result<void, shell::ai::ToolError> read_fields(const Json& arguments, const char* record,
                                               const Fields& fields);

template <class Arguments>
Json schema_of() {
  Arguments arguments;
  return schema_of(arguments.fields());
}

/// A null counts as an empty object. Members that the structure does not have are refused.
template <class Arguments>
Result<Arguments, shell::ai::ToolError> read_arguments(const Json& json) {
  Arguments arguments;
  TRY(read_fields(json, Arguments::name, arguments.fields()));
  return arguments;
}

}  // namespace pdf_editor::ai
