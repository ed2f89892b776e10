#include "foundation/json.h"

namespace foundation {

Result<Json, JsonError> parse_json(std::string_view text) {
  constexpr int deepest = 512;
  bool too_deep = false;
  auto check_depth = [&](int depth, Json::parse_event_t, Json&) {
    if (depth > deepest) too_deep = true;
    return !too_deep;
  };
  try {
    Json value = Json::parse(text, check_depth);
    if (too_deep) return Err(JsonError{0, "nested too deeply"});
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
