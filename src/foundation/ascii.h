#pragma once

namespace foundation {

// Of ASCII alone, whatever the language.

constexpr bool is_digit(char32_t c) {
  return c >= '0' && c <= '9';
}
/// Line ends count.
constexpr bool is_space(char32_t c) {
  return c == ' ' || (c >= '\t' && c <= '\r');
}

}  // namespace foundation
