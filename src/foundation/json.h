#pragma once

#include <nlohmann/json.hpp>

#include <string>
#include <string_view>

#include "foundation/json_fwd.h"
#include "foundation/result.h"

namespace foundation {

struct JsonError {
  size_t offset = 0;  ///< in bytes
  std::string message;
};

/// What an object's member means that is given twice: readers disagree, so text that decides about
/// trust must not have any.
enum class RepeatedNames : uint8_t { Accept, Refuse };

/// Reads one whole JSON text. Never throws; text nested deeper than 512 levels is an error.
Result<Json, JsonError> parse_json(std::string_view text,
                                   RepeatedNames repeated = RepeatedNames::Accept);

/// Writes JSON. `indent` below 0 gives one line. Bytes that are not UTF-8 become U+FFFD.
std::string write_json(const Json& value, int indent = -1);

}  // namespace foundation
