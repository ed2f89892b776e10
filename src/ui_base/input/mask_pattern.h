#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// What a single line may hold, and how it writes it.

namespace ui_base::input {

struct NumberMask {
  std::string group_separator = {};  ///< one character, between thousands; empty: none
  std::optional<size_t> fraction_digits = {};
  bool operator==(const NumberMask&) const = default;
};

/// "999-99": 9 takes a digit, A a letter, # either, * anything; others are written by the mask.
struct CharacterMask {
  std::string pattern;
  bool operator==(const CharacterMask&) const = default;
};

class MaskPattern {
 public:
  MaskPattern() = default;  ///< anything goes
  MaskPattern(NumberMask number) : mask_(std::move(number)) {}
  MaskPattern(CharacterMask characters);

  bool is_number() const { return std::holds_alternative<NumberMask>(mask_); }
  bool is_empty() const { return std::holds_alternative<std::monostate>(mask_); }
  /// Whether the text is right, or can become so by typing on.
  bool is_valid(std::string_view text) const;
  /// The text as the mask writes it.
  std::string apply(std::string_view text) const;
  /// Without what the mask adds.
  std::string unmask(std::string_view text) const;
  /// A number as people write it anywhere, with plain digits and a point before the fraction.
  std::string plain_number(std::string_view text) const;
  bool operator==(const MaskPattern&) const = default;

 private:
  std::variant<std::monostate, NumberMask, CharacterMask> mask_;
};

}  // namespace ui_base::input
