/*
 * Tells real identification numbers from chance rows of digits by weighted sums and remainders.
 * The IBAN search works on the text itself, because letters count there; the other tests take the
 * digits that were drawn from a text. Each of them checks the length before it reads a digit at a
 * fixed place, so a list of any length may be passed.
 */
#include "pdf_engine/redaction/check_digits.h"

#include <algorithm>
#include <string>

namespace pdf_editor::redact {
namespace {

// The weights start over when they run out: seven digits with 9, 7, 3, 1 get 9, 7, 3, 1, 9, 7, 3.
int weighted(const Digits& digits, size_t first, size_t count, std::initializer_list<int> weights) {
  int sum = 0;
  for (size_t i = 0; i < count; ++i) sum += digits[first + i] * weights.begin()[i % weights.size()];
  return sum;
}

/// Letters count as two digits, A as 10.
bool is_iban(std::string number) {
  if (number.size() < 15 || number.size() > 34) return false;
  // The country and its check digits count last. The number is then divided by 97 piece by piece,
  // as it is far too long for an integer; the rest must be 1.
  std::ranges::rotate(number, number.begin() + 4);
  int rest = 0;
  for (char c : number) {
    if (c >= '0' && c <= '9')
      rest = (rest * 10 + c - '0') % 97;
    else if (c >= 'A' && c <= 'Z')
      rest = (rest * 100 + c - 'A' + 10) % 97;
    else
      return false;
  }
  return rest == 1;
}

}  // namespace

Digits digits_of(std::string_view text) {
  Digits digits;
  for (char c : text)
    if (c >= '0' && c <= '9') digits.push_back(c - '0');
  return digits;
}

std::optional<size_t> iban_length(std::string_view text) {
  constexpr std::pair<std::string_view, size_t> lengths[] = {
      {"AD", 24}, {"AE", 23}, {"AL", 28}, {"AT", 20}, {"BA", 20}, {"BE", 16}, {"BG", 22},
      {"CH", 21}, {"CY", 28}, {"CZ", 24}, {"DE", 22}, {"DK", 18}, {"EE", 20}, {"ES", 24},
      {"FI", 18}, {"FR", 27}, {"GB", 22}, {"GE", 22}, {"GR", 27}, {"HR", 21}, {"HU", 28},
      {"IE", 22}, {"IL", 23}, {"IS", 26}, {"IT", 27}, {"LI", 21}, {"LT", 20}, {"LU", 20},
      {"LV", 21}, {"MC", 27}, {"MD", 24}, {"ME", 22}, {"MK", 19}, {"MT", 31}, {"NL", 18},
      {"NO", 15}, {"PL", 28}, {"PT", 25}, {"RO", 24}, {"RS", 22}, {"SE", 24}, {"SI", 19},
      {"SK", 24}, {"SM", 27}, {"TR", 26}, {"UA", 29}};
  auto country = std::ranges::find(lengths, text.substr(0, 2), [](auto& it) { return it.first; });
  // Zero stands for a country that is not in the table: its length is unknown, so each end of a
  // word is tried.
  const size_t known = country == std::end(lengths) ? 0 : country->second;
  std::string number;
  std::optional<size_t> length;
  for (size_t i = 0; i < text.size() && !(known && number.size() == known); ++i) {
    if (text[i] == ' ') continue;
    number += text[i];
    const bool ends_word = i + 1 == text.size() || text[i + 1] == ' ';
    // For a known country only the exact length counts. Otherwise the longest fitting run of words
    // wins. The answer counts the blanks, too, as it is a length in the text.
    if ((known ? number.size() == known : ends_word) && is_iban(number)) length = i + 1;
  }
  return length;
}

bool is_bank_account(const Digits& d) {
  // The first eight digits and the rest are checked apart, each starting with weight 9: 10000001
  // passes with 9 + 1 = 10. Zeros alone would pass as well and are refused.
  return (d.size() == 16 || d.size() == 24) && weighted(d, 0, 8, {9, 7, 3, 1}) % 10 == 0 &&
         weighted(d, 8, d.size() - 8, {9, 7, 3, 1}) % 10 == 0 &&
         std::ranges::any_of(d, [](int digit) { return digit != 0; });
}

bool is_tax_number(const Digits& d) {
  if (d.size() != 11) return false;
  // For 1234567 the sum is 144, so the eighth digit must be 6. The outer remainder turns a 10 into
  // 0.
  const int check = (10 - weighted(d, 0, 7, {9, 7, 3, 1}) % 10) % 10, area = d[9] * 10 + d[10];
  return check == d[7] && d[8] >= 1 && d[8] <= 5 &&
         ((area >= 1 && area <= 20) || area == 22 || (area >= 41 && area <= 44) || area == 51);
}

bool is_tax_identifier(const Digits& d) {
  // A rest of 10 matches no digit: 123456789 gives 285 and thus cannot be continued to a valid
  // number.
  return d.size() == 10 && weighted(d, 0, 9, {1, 2, 3, 4, 5, 6, 7, 8, 9}) % 11 == d[9];
}

bool is_taj(const Digits& d) {
  return d.size() == 9 && weighted(d, 0, 8, {3, 7}) % 10 == d[8] &&
         std::ranges::any_of(d, [](int digit) { return digit != 0; });
}

bool is_cnp(const Digits& d) {
  if (d.size() != 13 || d[0] == 0 || d[0] == 9) return false;
  const int month = d[3] * 10 + d[4], day = d[5] * 10 + d[6], county = d[7] * 10 + d[8];
  const int rest = weighted(d, 0, 12, {2, 7, 9, 1, 4, 6, 3, 5, 8, 2, 7, 9}) % 11;
  return month >= 1 && month <= 12 && day >= 1 && day <= 31 && county >= 1 && county <= 52 &&
         (rest == 10 ? 1 : rest) == d[12];
}

bool is_cui(const Digits& d) {
  constexpr int weights[] = {7, 5, 3, 2, 1, 7, 5, 3, 2};
  if (d.size() < 6 || d.size() > 10) return false;
  int sum = 0;
  // The weights are aligned to the right. Five digits before the last one take 1, 7, 5, 3, 2:
  // 12345 gives 52, then 520 % 11 = 3, so 123453 passes. More than ten digits would reach before
  // the table.
  for (size_t i = 0; i + 1 < d.size(); ++i) sum += d[i] * weights[9 - (d.size() - 1) + i];
  return sum * 10 % 11 % 10 == d.back();
}

}  // namespace pdf_editor::redact
