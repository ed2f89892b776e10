#pragma once

#include <charconv>
#include <optional>
#include <string_view>

namespace foundation {

/// The number that the whole text is. Programs write it, or people who type: it has a point in
/// every language, and nothing stands around it. `how` is the base, or the format of a fraction.
template <class Number, class... How>
std::optional<Number> read_number(std::string_view text, How... how) {
  Number number{};
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number, how...);
  return error == std::errc() && stop == end ? std::optional(number) : std::nullopt;
}

/// `read_number` knows no "+5".
constexpr std::string_view without_plus(std::string_view text) {
  return text.starts_with('+') ? text.substr(1) : text;
}

}  // namespace foundation
