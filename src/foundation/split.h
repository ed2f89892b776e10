#pragma once

#include <algorithm>
#include <string_view>
#include <vector>

namespace foundation {

/// Takes what stands before the next of the signs off the front, and the sign with it.
template <class Signs>
constexpr std::string_view take_until(std::string_view& text, Signs signs) {
  const std::string_view taken = text.substr(0, text.find_first_of(signs));
  text.remove_prefix(std::min(taken.size() + 1, text.size()));
  return taken;
}

/// The pieces that the sign ends. None is empty at the end: "a\n" is one line, "" is none.
inline std::vector<std::string_view> split(std::string_view text, char sign) {
  std::vector<std::string_view> pieces;
  while (!text.empty()) pieces.push_back(take_until(text, sign));
  return pieces;
}

}  // namespace foundation
