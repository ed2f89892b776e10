#pragma once

#include <string>
#include <string_view>

namespace foundation {

/// A to Z alone: for names that programs give, not for what people write.
constexpr char lower_case(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
}
inline std::string lower_case(std::string_view text) {
  std::string result(text);
  for (char& c : result) c = lower_case(c);
  return result;
}

}  // namespace foundation
