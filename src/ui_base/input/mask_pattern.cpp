/*
 * Checks and rewrites the text of a single line by one of two kinds of mask, or lets it through
 * unchanged when there is none. Number masks look at digits, signs, points and separators;
 * character masks walk the pattern and the text side by side. is_valid judges text that may be
 * unfinished, apply writes it out with what the mask adds, and plain_number prepares a number
 * typed in another notation. None of them changes the mask.
 */
#include "ui_base/input/mask_pattern.h"

#include <algorithm>
#include <array>
#include <utility>

#include "foundation/utf8.h"

namespace ui_base::input {
namespace {

bool is_digit(std::string_view c) {
  return c.size() == 1 && c[0] >= '0' && c[0] <= '9';
}
bool is_letter(std::string_view c) {
  return c.size() == 1 && ((c[0] >= 'a' && c[0] <= 'z') || (c[0] >= 'A' && c[0] <= 'Z'));
}
bool is_sign(std::string_view c) {
  return c == "+" || c == "-";
}

/// Characters that the mask writes itself.
bool is_fixed(std::string_view token) {
  return token != "9" && token != "A" && token != "#" && token != "*";
}
bool fits(std::string_view token, std::string_view c) {
  if (token == "9") return is_digit(c);
  if (token == "A") return is_letter(c);
  if (token == "#") return is_digit(c) || is_letter(c);
  return token == "*" || token == c;
}

std::string replace_all(std::string_view text, std::string_view what, std::string_view with) {
  std::string result(text);
  // An empty search text is found everywhere, so the loop would never end; a number mask without a
  // separator passes one.
  if (what.empty()) return result;
  for (size_t at = 0; (at = result.find(what, at)) != std::string::npos; at += with.size())
    result.replace(at, what.size(), with);
  return result;
}

// Unfinished numbers such as "", "-" and "1." pass. Separators may stand anywhere, as write_number
// places them anew.
bool is_valid_number(const NumberMask& mask, std::string_view text) {
  auto characters = foundation::characters_of(text);
  bool has_point = false;
  for (size_t i = 0; i < characters.size(); ++i) {
    auto c = characters[i];
    if (c == ".") {
      if (std::exchange(has_point, true)) return false;
    } else if (is_sign(c)) {
      if (i > 0) return false;
    } else if (!is_digit(c) && c != mask.group_separator) {
      return false;
    }
  }
  return true;
}

// With "," and two fraction digits, "-1234567.891" becomes "-1,234,567.89". The sign is set aside
// first, or it would count as a digit in the groups.
std::string write_number(const NumberMask& mask, std::string_view text) {
  std::string plain = replace_all(text, mask.group_separator, "");
  size_t point = std::min(plain.find('.'), plain.size());
  std::string whole = plain.substr(0, point), result;
  if (!whole.empty() && is_sign(whole.substr(0, 1))) {
    result = whole[0];
    whole.erase(0, 1);
  }
  for (size_t i = 0; i < whole.size(); ++i) {
    if (i > 0 && (whole.size() - i) % 3 == 0) result += mask.group_separator;
    result += whole[i];
  }
  // Digits too many are cut off, not rounded. The extra one in the length is the point itself;
  // with no limit set the whole fraction stays, and with 0 the point goes too.
  if (point < plain.size() && mask.fraction_digits != 0)
    result += plain.substr(point, mask.fraction_digits ? *mask.fraction_digits + 1 : plain.size());
  return result;
}

// "12345" in "999-99" becomes "123-45", but "123" stays without the dash: a fixed character is
// written only while there is text left to place.
std::string write_characters(const CharacterMask& mask, std::string_view text) {
  auto tokens = foundation::characters_of(mask.pattern),
       characters = foundation::characters_of(text);
  std::string result;
  size_t next = 0;
  for (size_t i = 0; i < tokens.size() && next < characters.size(); ++i) {
    if (is_fixed(tokens[i])) {
      result += tokens[i];
      if (characters[next] == tokens[i]) ++next;
      continue;
    }
    if (!fits(tokens[i], characters[next])) {
      // It may belong to the next place: an optional one was left out.
      if (i + 1 == tokens.size() || !fits(tokens[i + 1], characters[next])) break;
      // In "99/99", the text "1/2" leaves out the second digit: the slash fits the place after it,
      // so that place is taken.
      ++i;
    }
    result += characters[next++];
  }
  return result;
}

/// Digits and signs of East Asian keyboards become plain ones.
std::string with_plain_digits(std::string_view text) {
  static constexpr std::array<std::pair<std::string_view, std::string_view>, 6> kSigns{
      {{"＋", "+"}, {"，", ","}, {"－", "-"}, {"−", "-"}, {"．", "."}, {"。", "."}}};
  std::string result;
  for (auto c : foundation::characters_of(text)) {
    auto sign = std::ranges::find(kSigns, c, &std::pair<std::string_view, std::string_view>::first);
    if (sign != kSigns.end())
      result += sign->second;
    else if (c >= "０" && c <= "９" && c.size() == 3)
      result += static_cast<char>('0' + (c[2] - "０"[2]));
    else
      result += c;
  }
  return result;
}

}  // namespace

MaskPattern::MaskPattern(CharacterMask characters) {
  // An empty pattern would refuse every character, so it leaves the mask empty and anything goes.
  if (!characters.pattern.empty()) mask_ = std::move(characters);
}

bool MaskPattern::is_valid(std::string_view text) const {
  if (auto* number = std::get_if<NumberMask>(&mask_)) return is_valid_number(*number, text);
  auto* characters = std::get_if<CharacterMask>(&mask_);
  if (!characters) return true;
  auto tokens = foundation::characters_of(characters->pattern);
  auto token = tokens.begin();
  for (auto c : foundation::characters_of(text)) {
    // Each character takes the first place from here on that fits, and places passed over count as
    // left out: the 4 of "12345" skips the dash of "999-99".
    token = std::find_if(token, tokens.end(), [&](auto it) { return fits(it, c); });
    if (token == tokens.end()) return false;
    ++token;
  }
  return true;
}

std::string MaskPattern::apply(std::string_view text) const {
  if (auto* number = std::get_if<NumberMask>(&mask_)) return write_number(*number, text);
  if (auto* characters = std::get_if<CharacterMask>(&mask_))
    return write_characters(*characters, text);
  return std::string(text);
}

std::string MaskPattern::unmask(std::string_view text) const {
  auto* number = std::get_if<NumberMask>(&mask_);
  return replace_all(text, number ? std::string_view(number->group_separator) : "", "");
}

std::string MaskPattern::plain_number(std::string_view text) const {
  std::string result = with_plain_digits(text);
  auto* number = std::get_if<NumberMask>(&mask_);
  size_t comma = result.rfind(',');
  // Commas that the mask uses between groups stay in the result; unmask can take them out.
  if (comma == std::string::npos || (number && number->group_separator == ",")) return result;
  // "1.234,5", "1,234.5", "12,5": the last of the two stands before the fraction.
  size_t point = result.rfind('.');
  // A lone comma begins a fraction, so "1,234" gives "1.234"; several, as in "1,234,567", separate
  // groups and are dropped.
  bool is_fraction = point == std::string::npos ? result.find(',') == comma : comma > point;
  std::erase(result, is_fraction ? '.' : ',');
  std::ranges::replace(result, ',', '.');
  return result;
}

}  // namespace ui_base::input
