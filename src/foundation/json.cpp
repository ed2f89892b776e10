/*
 * Turns text into a Json value, with failures as a JsonError instead of an exception, and back.
 * While the parser runs, a callback counts names and watches the depth; both are judged
 * afterwards.
 */
#include "foundation/json.h"

namespace foundation {
namespace {

size_t count_members(const Json& value) {
  if (!value.is_structured()) return 0;
  size_t count = value.is_object() ? value.size() : 0;
  for (const Json& it : value) count += count_members(it);
  return count;
}

}  // namespace

Result<Json, JsonError> parse_json(std::string_view text, RepeatedNames repeated) {
  constexpr int deepest = 512;
  bool too_deep = false;
  size_t names = 0;
  auto check_depth = [&](int depth, Json::parse_event_t event, Json&) {
    if (event == Json::parse_event_t::key) ++names;
    if (depth > deepest) too_deep = true;
    // False only drops values while the parser reads on, so `too_deep` has to be looked at after
    // it.
    return !too_deep;
  };
  try {
    Json value = Json::parse(text, check_depth);
    if (too_deep) return Err(JsonError{0, "nested too deeply"});
    // {"a":1,"a":2} reports two names but keeps one member, and 2 != 1 refuses it.
    if (repeated == RepeatedNames::Refuse && names != count_members(value))
      return Err(JsonError{0, "a name is given twice"});
    return value;
  } catch (const Json::parse_error& error) {
    return Err(JsonError{error.byte, error.what()});
  } catch (const Json::exception& error) {
    return Err(JsonError{0, error.what()});
  }
}

std::string write_json(const Json& value, int indent) {
  return value.dump(indent, ' ', false, Json::error_handler_t::replace);
}

}  // namespace foundation
