/*
 * Shows, and takes in, field values the way a format script asks for, by finding a known call in
 * its text and reading the arguments. For display, script_call_args cuts the call into arguments,
 * a format function reads the value as a number or a date, and format_amount or format_date writes
 * it anew. Whatever can't be read with certainty ends as an empty optional, and the caller falls
 * back on the text it was given. In the other direction, value_to_type prepares a kept value for
 * editing and amount_to_keep strips a typed one.
 */
#include "pdf_engine/acroform/display_text.h"

#include <fmt/format.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/ascii.h"
#include "foundation/read_number.h"
#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::pdf::acroform {
using foundation::is_digit;

namespace {

using Arguments = std::vector<std::string>;

// A missing argument and one that is no number, such as a variable, both give `otherwise`.
int64_t integer(const Arguments& arguments, size_t index, int64_t otherwise) {
  if (index >= arguments.size()) return otherwise;
  return foundation::read_number<int64_t>(foundation::without_plus(arguments[index]))
      .value_or(otherwise);
}

/// Nothing for names and sums: only the script itself would know what they stand for.
std::optional<std::string> written_text(std::string_view argument) {
  if (argument.size() < 2 || (argument.front() != '"' && argument.front() != '\'') ||
      argument.back() != argument.front())
    return std::nullopt;
  argument = argument.substr(1, argument.size() - 2);
  std::string text;
  for (size_t i = 0; i < argument.size(); ++i) {
    if (argument[i] != '\\' || i + 1 == argument.size()) {
      text += argument[i];
      continue;
    }
    char escaped = argument[++i];
    if (escaped == 'u' && i + 4 < argument.size()) {
      if (auto code = foundation::read_number<uint32_t>(argument.substr(i + 1, 4), 16)) {
        const char bytes[] = {'\xfe', '\xff', static_cast<char>(*code >> 8),
                              static_cast<char>(*code)};
        text += decode_text_string({bytes, 4});
        i += 4;
        continue;
      }
    }
    // Other escaped characters stand for themselves, which covers quotes and the backslash.
    text += escaped == 'n' ? '\n' : escaped == 't' ? '\t' : escaped;
  }
  return text;
}

bool has_decimal_comma(int64_t style) {
  return style == 2 || style == 3;
}

/// A stored value with one point and no comma is a plain number, whatever the style.
std::optional<double> read_number(std::string_view value, int64_t style) {
  auto is_letter = [](char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; };
  if (std::ranges::any_of(value, is_letter)) return std::nullopt;  // they would disappear
  for (const std::string_view sign : {"(", "\u2212", "\u2013"})
    if (value.find(sign) != value.npos) return std::nullopt;  // a debt would become a credit
  // Blanks, currency signs and the like are dropped here; digits, minus and the possible marks
  // stay.
  std::string text;
  for (char c : value)
    if (is_digit(c) || c == '-' || c == '.' || c == ',' || c == '\'') text += c;
  bool has_comma = text.find(',') != text.npos;
  bool is_plain = !has_comma && std::ranges::count(text, '.') <= 1;
  // For style 2, "1.234,50" has a comma, so the comma is the decimal mark and the result 1234.50.
  // "12.5" is plain and stays 12.5, while the two points of "1.234.567" can only divide thousands.
  const char mark = !is_plain && has_decimal_comma(style) ? ',' : '.';
  std::string plain;
  // A mark that is not the decimal one must be followed by exactly three digits before the next
  // mark, minus or the end: a distance of 4, counting the mark itself. It is then left out of
  // `plain`.
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (is_digit(c) || c == '-')
      plain += c;
    else if (c == mark)
      plain += '.';
    else if (std::min(text.find_first_of("-.,'", i + 1), text.size()) - i != 4)
      return std::nullopt;  // "12,5" where commas divide thousands: it is not 125
  }
  return foundation::read_number<double>(plain);
}

// Looks at the rounded digits, not at the number: -0.001 with two decimals is "0.00" and must not
// get a minus.
bool is_not_zero(std::string_view text) {
  return std::ranges::any_of(text, [](char c) { return c >= '1' && c <= '9'; });
}

std::optional<std::string> number_format(std::string_view value, const Arguments& arguments) {
  int64_t style = integer(arguments, 1, 0);
  auto number = read_number(value, style);
  if (!number) return std::nullopt;
  std::string text = format_amount(*number, integer(arguments, 0, 2), style);
  // Decided before the currency is added, since a digit in that text would count as well.
  bool is_negative = *number < 0 && is_not_zero(text);
  if (arguments.size() > 4) {
    std::string currency = written_text(arguments[4]).value_or("");
    text = arguments.size() > 5 && arguments[5] == "true" ? currency + text : text + currency;
  }
  if (!is_negative) return text;
  // The sign goes outside the currency: -5 with "$" in front is "-$5.00", or "($5.00)" for 2 and
  // 3.
  int64_t negative = integer(arguments, 2, 0);
  return negative == 2 || negative == 3 ? "(" + text + ")" : "-" + text;
}

std::optional<std::string> percent_format(std::string_view value, const Arguments& arguments) {
  int64_t style = integer(arguments, 1, 0);
  auto number = read_number(value, style);
  if (!number) return std::nullopt;
  // The value is a share: 0.27 with no decimals is "27%". The sign is added below because
  // format_amount drops it.
  std::string text = format_amount(*number * 100, integer(arguments, 0, 2), style) + "%";
  return *number < 0 && is_not_zero(text) ? "-" + text : text;
}

std::optional<std::string> date_pattern_format(std::string_view value, const Arguments& arguments) {
  // There is a first argument even for empty parentheses, as script_call_args adds one, perhaps
  // empty, before it returns.
  const auto pattern = written_text(arguments.front());
  return pattern ? format_date(value, *pattern) : std::nullopt;
}

std::optional<std::string> date_index_format(std::string_view value, const Arguments& arguments) {
  constexpr std::array patterns = {"m/d",    "m/d/yy",   "mm/dd/yy",    "mm/yy",
                                   "d-mmm",  "d-mmm-yy", "dd-mmm-yy",   "yy-mm-dd",
                                   "mmm-yy", "mmmm-yy",  "mmm d, yyyy", "mmmm d, yyyy"};
  // The default of -1 sends a missing or unreadable index to the same refusal as one out of range.
  int64_t index = integer(arguments, 0, -1);
  if (index < 0 || index >= static_cast<int64_t>(patterns.size())) return std::nullopt;
  return format_date(value, patterns[static_cast<size_t>(index)]);
}

// English names with a capital: format_date cuts them to three letters for "mmm", and date_parts
// compares with them in lower case.
constexpr std::array<std::string_view, 12> months = {
    "January", "February", "March",     "April",   "May",      "June",
    "July",    "August",   "September", "October", "November", "December"};

struct Date {
  uint32_t day = 1, month = 1, year = 2000;

  // Zeller's congruence, in which January and February are months 13 and 14 of the year before and
  // 0 is Saturday. For 1 January 2000, m is 13 and y 1999: 1 + 36 + 99 + 24 + 4 + 95 = 259, which
  // 7 divides, so it is a Saturday.
  std::string_view weekday() const {
    constexpr std::array<std::string_view, 7> names = {"Saturday",  "Sunday",   "Monday", "Tuesday",
                                                       "Wednesday", "Thursday", "Friday"};
    uint32_t m = month < 3 ? month + 12 : month, y = month < 3 ? year - 1 : year;
    if (year == 0) return names[0];
    return names[(day + 13 * (m + 1) / 5 + y % 100 + y % 100 / 4 + y / 100 / 4 + 5 * (y / 100)) %
                 7];
  }
};

/// What a typed date is made of: its numbers, and the month when it is written out.
struct DateParts {
  std::vector<uint32_t> numbers;
  std::optional<uint32_t> month;
};
std::optional<DateParts> date_parts(std::string_view value) {
  DateParts parts;
  std::string word;
  auto end_word = [&] {
    // Three letters are enough to tell the months apart, and the word must be the beginning of the
    // name: "sep" and "sept" are September, "septem1" ends at the digit, and "marching" is
    // nothing. A later month replaces an earlier one.
    for (uint32_t i = 0; word.size() >= 3 && i < months.size(); ++i) {
      std::string name(months[i]);
      name.front() = static_cast<char>(name.front() + 32);
      if (name.starts_with(word)) parts.month = i + 1;
    }
    word.clear();
  };
  while (!value.empty()) {
    if (is_digit(value.front())) {
      end_word();
      size_t length = 1;
      while (length < value.size() && is_digit(value[length])) ++length;
      auto number = foundation::read_number<uint32_t>(value.substr(0, length));
      // More digits than 32 bits can hold make the whole value no date.
      if (!number) return std::nullopt;
      parts.numbers.push_back(*number);
      value.remove_prefix(length);
      continue;
    }
    std::string_view rest = value;
    char32_t character = take_character(rest);
    // Letters outside ASCII join the word with all their bytes. If they ended it, the rest of a
    // foreign word could pass for a month.
    if (u_isalpha(static_cast<UChar32>(character)))
      word += character < 0x80 ? std::string(1, static_cast<char>(value.front() | 32))
                               : std::string(value.substr(0, value.size() - rest.size()));
    else
      end_word();
    value = rest;
  }
  end_word();
  return parts;
}

std::optional<Date> read_date(std::string_view value, std::string_view pattern) {
  auto parts = date_parts(value);
  if (!parts) return std::nullopt;
  // The order in which day, month and year first appear in the pattern tells which number is
  // which: "mm/dd/yy" gives "mdy".
  std::string order;
  for (char c : pattern)
    if ((c == 'd' || c == 'm' || c == 'y') && order.find(c) == order.npos) order += c;
  Date date;
  if (parts->month) {
    date.month = *parts->month;
    // A month in words uses up no number, so in "5 March 2024" the two numbers go to the day and
    // the year, even for "mm/dd/yyyy".
    std::erase(order, 'm');
  }
  // Each part in the order needs its number. Parts that the pattern doesn't have keep the defaults
  // of Date.
  if (parts->numbers.empty() || parts->numbers.size() < order.size()) return std::nullopt;
  // A time was typed, too. It is not read, and midnight would be wrong.
  if (parts->numbers.size() > order.size() && pattern.find_first_of("HhMs") != pattern.npos)
    return std::nullopt;
  for (size_t i = 0; i < order.size(); ++i) {
    uint32_t number = parts->numbers[i];
    if (order[i] == 'd') date.day = number;
    if (order[i] == 'm') date.month = number;
    // Two digits are taken as 1950 to 2049: 49 is 2049 and 50 is 1950.
    if (order[i] == 'y')
      date.year = number >= 100 ? number : number < 50 ? 2000 + number : 1900 + number;
  }
  bool is_date =
      date.month >= 1 && date.month <= 12 && date.day >= 1 && date.day <= 31 && date.year <= 9999;
  return is_date ? std::optional(date) : std::nullopt;
}

}  // namespace

std::string format_amount(double value, int64_t decimals, int64_t style) {
  struct Marks {
    std::string_view thousands, decimal;
  };
  constexpr std::array<Marks, 5> marks = {
      {{",", "."}, {"", "."}, {".", ","}, {"", ","}, {"'", "."}}};
  // An unknown style is treated as style 0.
  const Marks& mark = marks[style >= 0 && style < 5 ? static_cast<size_t>(style) : 0];
  std::string digits = fmt::format("{:.{}f}", std::abs(value),
                                   static_cast<int>(std::clamp<int64_t>(decimals, 0, 10)));
  // Without decimals there is no point, and all the digits are whole ones.
  size_t point = std::min(digits.find('.'), digits.size());
  std::string text;
  // A mark goes before a digit when the whole digits left, this one included, are a multiple of
  // three: in 1234567 before the 2 and the 5. The first digit never gets one.
  for (size_t i = 0; i < point; ++i) {
    if (i > 0 && (point - i) % 3 == 0) text += mark.thousands;
    text += digits[i];
  }
  if (point < digits.size()) text.append(mark.decimal).append(digits, point + 1);
  return text;
}

std::optional<std::string> format_date(std::string_view value, std::string_view pattern) {
  auto date = read_date(value, pattern);
  if (!date) return std::nullopt;
  std::string text;
  for (size_t i = 0; i < pattern.size();) {
    char letter = pattern[i];
    // The character after a backslash is text, even if it is a letter of the pattern.
    if (letter == '\\' && i + 1 < pattern.size()) {
      text += pattern[i + 1];
      i += 2;
      continue;
    }
    // A run of one letter is one item, and its length chooses the form. For 5 March, "d" is 5,
    // "dd" 05, "mmm" Mar and "mmmm" March.
    size_t length = std::min(pattern.find_first_not_of(letter, i), pattern.size()) - i;
    i += length;
    auto number_or_name = [&](uint32_t number, std::string_view name) {
      if (length <= 2) return fmt::format("{:0{}}", number, length);
      return std::string(name.substr(0, length == 3 ? 3 : name.npos));
    };
    // read_date has checked that the month is from 1 to 12, so the index into the names holds.
    switch (letter) {
      case 'd':
        text += number_or_name(date->day, date->weekday());
        break;
      case 'm':
        text += number_or_name(date->month, months[date->month - 1]);
        break;
      case 'y':
        text +=
            length < 4 ? fmt::format("{:02}", date->year % 100) : fmt::format("{:04}", date->year);
        break;
      case 'H':
      case 'M':
      case 'h':
      case 's':  // the value has no time
        text += length == 1 ? "0" : "00";
        break;
      case 't':
        text += "am";
        break;
      default:
        text.append(length, letter);
    }
  }
  return text;
}

std::optional<std::vector<std::string>> script_call_args(std::string_view script,
                                                         std::string_view function) {
  // The parenthesis is part of the search, so that "AFDate_Format" is not found in a call of
  // "AFDate_FormatEx".
  size_t start = script.find(std::string(function) + "(");
  if (start == script.npos) return std::nullopt;
  std::vector<std::string> arguments;
  std::string argument;
  int depth = 0;
  char quote = 0;
  for (size_t i = start + function.size() + 1; i < script.size(); ++i) {
    char c = script[i];
    // Inside quotes, commas and parentheses are text. A backslash takes the next character along,
    // so an escaped quote doesn't end the string.
    if (quote) {
      argument += c;
      if (c == '\\' && i + 1 < script.size())
        argument += script[++i];
      else if (c == quote)
        quote = 0;
      continue;
    }
    // Only at depth 0 does a comma or parenthesis belong to this call: "f(a(1, 2), 'x')" has the
    // two arguments "a(1, 2)" and "'x'". The quotes stay, and written_text needs them.
    if (depth == 0 && (c == ',' || c == ')')) {
      arguments.emplace_back(foundation::trimmed(argument));
      argument.clear();
      if (c == ')') return arguments;
      continue;
    }
    if (c == '"' || c == '\'') quote = c;
    depth += (c == '(') - (c == ')');
    argument += c;
  }
  // The script ended before the call was closed.
  return std::nullopt;
}

std::string display_text(std::string_view value, std::string_view format_script) {
  using Format = std::optional<std::string> (*)(std::string_view, const Arguments&);
  constexpr std::pair<std::string_view, Format> formats[] = {
      {"AFNumber_Format", number_format},
      {"AFPercent_Format", percent_format},
      {"AFDate_FormatEx", date_pattern_format},
      {"AFDate_Format", date_index_format},
  };
  // An empty value stays empty instead of being formatted. The first function of the table that
  // the script calls decides alone: when its format gives nothing, the others are not tried.
  if (!value.empty())
    for (auto [function, format] : formats)
      if (auto arguments = script_call_args(format_script, function))
        return format(value, *arguments).value_or(std::string(value));
  return std::string(value);
}

std::string value_to_type(std::string_view kept, std::string_view format_script) {
  std::string typed(kept);
  const size_t point = kept.find('.');
  // Only digits, minus and exactly one point count as an amount; dates and other text are left
  // alone.
  if (point == kept.npos || kept.find_first_not_of("-.0123456789") != kept.npos ||
      kept.find('.', point + 1) != kept.npos)
    return typed;
  auto arguments = script_call_args(format_script, "AFNumber_Format");
  if (!arguments) arguments = script_call_args(format_script, "AFPercent_Format");
  if (arguments && has_decimal_comma(integer(*arguments, 1, 0))) typed[point] = ',';
  return typed;
}

std::string amount_to_keep(std::string_view typed, std::string_view format_script) {
  auto arguments = script_call_args(format_script, "AFNumber_Format");
  // The number format is looked for first; a percent sign has a meaning of its own only without
  // it.
  const bool is_share = !arguments;
  if (is_share) arguments = script_call_args(format_script, "AFPercent_Format");
  if (!arguments) return std::string(typed);
  const int64_t style = integer(*arguments, 1, 0);
  const bool has_comma = has_decimal_comma(style);

  std::string_view rest = foundation::trimmed(typed);
  if (is_share && rest.ends_with('%')) {
    rest.remove_suffix(1);
    // The call to itself first takes out the marks between thousands, and read_number then reads
    // the decimal mark of the style: for style 2, "12,5%" is 12.5 and is kept as 0.125.
    const auto percent = read_number(amount_to_keep(rest, format_script), style);
    if (!percent) return std::string(typed);
    // Ten decimals, then no needless zeros: 0.2700000000 becomes "0.27", and 1.0000000000 loses
    // its point as well and becomes "1".
    std::string share = fmt::format("{:.10f}", *percent / 100);
    share.erase(share.find_last_not_of('0') + 1);
    if (share.ends_with('.')) share.pop_back();
    return share;
  }
  std::string kept;
  auto take_digits = [&] {
    const size_t length = std::min(rest.find_first_not_of("0123456789"), rest.size());
    kept += rest.substr(0, length);
    rest.remove_prefix(length);
    return length;
  };
  for (const std::string_view currency : {"€", "$", "£"}) {
    if (rest.starts_with(currency)) rest.remove_prefix(currency.size());
    if (rest.ends_with(currency)) rest.remove_suffix(currency.size());
  }
  rest = foundation::trimmed(rest);
  if (rest.starts_with('-')) kept = "-", rest.remove_prefix(1);
  // A leading zero can't start a group of thousands. With a decimal comma, "0.125" would otherwise
  // be kept as "0125".
  const bool is_fraction = rest.starts_with('0');
  if (const size_t first = take_digits(); first == 0 || first > 3 || is_fraction)
    return std::string(typed);
  // The first mark found is the only one allowed between thousands, so "1 234'567" comes back as
  // typed.
  std::string_view mark;
  for (const std::string_view it : {" ", "\u00a0", "\u202f", "'", has_comma ? "." : ","})
    if (rest.starts_with(it)) mark = it;
  while (!mark.empty() && rest.starts_with(mark)) {
    rest.remove_prefix(mark.size());
    // "12 500" becomes "12500", but a group of any other length leaves the meaning open, and the
    // text stays as it was.
    if (take_digits() != 3) return std::string(typed);
  }
  // The decimal mark is kept as typed, so for style 2 "12.500,5" becomes "12500,5".
  if (rest.starts_with(has_comma ? ',' : '.')) {
    kept += rest.front();
    rest.remove_prefix(1);
    take_digits();
  }
  // Anything left over means that this was not just an amount.
  return rest.empty() ? kept : std::string(typed);
}

}  // namespace pdf_editor::pdf::acroform
