#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "ui_base/input/text.h"

namespace ui_base::input {

/// What is looked for inside an input. `ui_component::input::SearchPanel` shows it.
struct Search {
  std::string query;
  bool case_insensitive = true;  ///< for the letters from A to Z
  std::vector<TextRange> matches;
  size_t current_match = 0;
  bool open = false;
  bool replace_mode = false;
  uint64_t requests = 0;  ///< how often the user asked for it: the panel takes the focus each time
};

/// All places of `query`, one after the other: they do not overlap.
std::vector<TextRange> find_all(std::string_view text, std::string_view query,
                                bool case_insensitive);

}  // namespace ui_base::input
