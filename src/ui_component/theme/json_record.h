/*
 * Checks JSON values against the type a field needs and stores them, or says in text what was
 * expected. There is one `read` for each kind of value, and the one for optionals builds on the
 * others. read_record handles whole records: its caller lists Members, each a key with a function
 * that fills one field, and the first failure ends the reading. Fields filled before that failure
 * keep their new values.
 */
#pragma once

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <span>

#include "foundation/json.h"
#include "foundation/result.h"
#include "ui_component/theme/theme_config.h"

// Reads the values and records that theme definitions are made of. Errors say what was expected.

namespace ui_component::theme::json_record {

using Done = Result<void, std::string>;

inline std::unexpected<std::string> wrong_type(const Json& value, std::string_view expected) {
  return Err(fmt::format("invalid type: {}, expected {}", value.type_name(), expected));
}

// --- Values --------------------------------------------------------------------------------------

inline Done read(const Json& value, bool& to) {
  if (!value.is_boolean()) return wrong_type(value, "a boolean");
  to = value.get<bool>();
  return {};
}
inline Done read(const Json& value, SharedString& to) {
  if (!value.is_string()) return wrong_type(value, "a string");
  to = value.get<std::string>();
  return {};
}
// Whole numbers are taken too; the value is rounded to the nearest float.
inline Done read(const Json& value, float& to) {
  if (!value.is_number()) return wrong_type(value, "f32");
  to = static_cast<float>(value.get<double>());
  return {};
}
inline Done read(const Json& value, uint64_t& to) {
  if (!value.is_number_integer()) return wrong_type(value, "usize");
  // Asks for unsigned first: a number above INT64_MAX would turn negative in get<int64_t>() and be
  // refused.
  if (!value.is_number_unsigned() && value.get<int64_t>() < 0)
    return Err(fmt::format("invalid value: {}, expected usize", value.get<int64_t>()));
  to = value.get<uint64_t>();
  return {};
}
inline Done read(const Json& value, ThemeMode& to) {
  // Either "dark" or {"dark": null}; the spelling must be in lower case.
  bool is_named = value.is_object() && value.size() == 1 && value.front().is_null();
  if (!value.is_string() && !is_named) return wrong_type(value, "\"light\" or \"dark\"");
  std::string name = is_named ? value.begin().key() : value.get<std::string>();
  if (name != "light" && name != "dark")
    return Err(fmt::format("unknown variant '{}', expected 'light' or 'dark'", name));
  to = name == "dark" ? ThemeMode::Dark : ThemeMode::Light;
  return {};
}
template <class T>
Done read(const Json& value, std::optional<T>& to) {
  // Null empties `to`. Otherwise a default value is made and read into, and it stays there if
  // reading fails. Overloads for built-in types must stand above this template to be found from
  // it.
  to.reset();
  return value.is_null() ? Done() : read(value, to.emplace());
}

// --- Records -------------------------------------------------------------------------------------

struct Member {
  // Only a view: the text of the key must outlive the member.
  std::string_view key;
  // Usually writes through a captured reference, so the member must not outlive the record it
  // fills.
  std::function<Done(const Json&)> read;
};

/// By name, or as a list in the order of `members`.
inline Done read_record(const Json& value, std::string_view type, std::span<const Member> members,
                        size_t fewest) {
  // An unknown key is skipped and a missing one leaves its field as it was; `fewest` counts for
  // lists alone.
  if (value.is_object()) {
    for (const auto& [key, inner] : value.items()) {
      auto member = std::ranges::find(members, key, &Member::key);
      if (member != members.end()) TRY(member->read(inner));
    }
    return {};
  }
  if (!value.is_array()) return wrong_type(value, type);
  // The upper bound also keeps members[i] in range. With three members and `fewest` 3, a list of
  // two gives "invalid length 2".
  if (value.size() < fewest || value.size() > members.size())
    return Err(fmt::format("invalid length {}, expected {} with {} elements", value.size(), type,
                           members.size()));
  for (size_t i = 0; i < value.size(); ++i) TRY(members[i].read(value[i]));
  return {};
}

}  // namespace ui_component::theme::json_record
