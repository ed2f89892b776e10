#pragma once

#include <nlohmann/json_fwd.hpp>

namespace foundation {

/// JSON whose objects keep the order in which their keys were written. Headers that only name it
/// include this file: the whole library takes long to compile.
using Json = nlohmann::ordered_json;

}  // namespace foundation

using foundation::Json;
