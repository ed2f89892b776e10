#include "pdf_engine/pdf/write.h"

#include <fmt/format.h>

#include <chrono>
#include <cmath>

#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/security.h"

namespace pdf_editor::pdf::write {

std::string write_name(std::string_view decoded) {
  std::string name = "/";
  for (const char byte : decoded) {
    const auto code = static_cast<uint8_t>(byte);
    if (code <= 0x20 || code >= 0x7F || byte == '#' || parse::is_delimiter(byte))
      name += fmt::format("#{:02X}", code);
    else
      name += byte;
  }
  return name;
}

std::string fmt_number(double value, int decimals) {
  if (!std::isfinite(value)) return "0";
  std::string text = fmt::format("{:.{}f}", value, decimals);
  if (decimals > 0) {
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
  }
  return text == "-0" ? "0" : text;
}

std::string fmt_number(float value) {
  return fmt_number(double{value}, 3);
}

std::string write_value(const Object& value, int depth) {
  const bool is_container = value.array() || value.dictionary();
  if (is_container && depth >= parse::max_depth) return "null";
  if (const std::string* name = value.name()) return "/" + *name;
  if (const std::string* string = value.string()) return security::hex_string(*string);
  if (const Reference* reference = value.reference()) return write_reference(*reference);
  if (const auto integer = value.integer()) return std::to_string(*integer);
  if (const std::vector<Spanned>* elements = value.array()) {
    std::string text = "[";
    for (const Spanned& element : *elements) text += " " + write_value(element.value, depth + 1);
    return text + " ]";
  }
  if (const Dictionary* dictionary = value.dictionary()) {
    std::string text = "<<";
    for (const DictEntry& entry : dictionary->entries)
      text += " /" + entry.key + " " + write_value(entry.value, depth + 1);
    return text + " >>";
  }
  const std::string& word = std::get<Object::Other>(value.value()).text;
  parse::Cursor cursor{word};
  // An "R" on its own would make a reference of the two numbers before it.
  return word != "R" && parse::parse_value(cursor) && cursor.at_end() ? word : "null";
}

std::string numbers(std::initializer_list<float> values) {
  std::string text;
  for (const float value : values) text += fmt_number(value) + " ";
  return text;
}

std::string write_numbers(std::span<const double> numbers, int decimals) {
  std::string text = "[";
  for (const double number : numbers)
    text += (text.size() > 1 ? " " : "") + fmt_number(number, decimals);
  return text + "]";
}

std::string write_reference(Reference id) {
  return fmt::format("{} {} R", id.number, id.generation);
}

std::string write_references(const std::vector<Reference>& ids) {
  std::string text = "[";
  for (Reference id : ids) text += (text.size() > 1 ? " " : "") + write_reference(id);
  return text + "]";
}

std::optional<std::string> append_reference(std::string_view array_text, uint32_t number) {
  const size_t end = array_text.rfind(']');
  if (end == std::string_view::npos) return std::nullopt;
  std::string text(array_text.substr(0, end));
  while (!text.empty() && parse::is_space(text.back())) text.pop_back();
  if (!text.ends_with('[')) text += ' ';
  return text + write_reference({number, 0}) + "]";
}

}  // namespace pdf_editor::pdf::write

namespace pdf_editor::pdf::date {

using std::chrono::days;
using std::chrono::sys_days;
using std::chrono::year_month_day;

std::string format_pdf_date(int64_t unix_seconds, int32_t offset_minutes) {
  const std::chrono::sys_seconds local{
      std::chrono::seconds(unix_seconds + int64_t{offset_minutes} * 60)};
  const sys_days day = std::chrono::floor<days>(local);
  const year_month_day date(day);
  const std::chrono::hh_mm_ss time(local - day);
  const int32_t offset = std::abs(offset_minutes);
  return fmt::format("D:{:04}{:02}{:02}{:02}{:02}{:02}{}{:02}'{:02}'",
                     static_cast<int>(date.year()), static_cast<unsigned>(date.month()),
                     static_cast<unsigned>(date.day()), time.hours().count(),
                     time.minutes().count(), time.seconds().count(), offset_minutes < 0 ? '-' : '+',
                     offset / 60, offset % 60);
}

std::optional<int64_t> parse_pdf_date(std::string_view text, int32_t* offset_minutes) {
  if (text.starts_with("D:")) text.remove_prefix(2);
  bool complete = true;
  // A part of `digits` digits, or `missing` from the first part on that is not there.
  const auto take = [&](size_t digits, int missing) {
    int value = 0;
    for (size_t i = 0; i < digits; ++i) {
      if (!complete || i >= text.size() || text[i] < '0' || text[i] > '9') {
        complete = false;
        return missing;
      }
      value = value * 10 + (text[i] - '0');
    }
    text.remove_prefix(digits);
    return value;
  };
  const int year = take(4, -1);
  if (year < 0) return std::nullopt;
  const auto month = static_cast<unsigned>(take(2, 1));
  const auto day = static_cast<unsigned>(take(2, 1));
  const int hour = take(2, 0);
  const int minute = take(2, 0);
  const int second = take(2, 0);
  const year_month_day date{std::chrono::year(year), std::chrono::month(month),
                            std::chrono::day(day)};
  if (!date.ok() || hour > 23 || minute > 59 || second > 60) return std::nullopt;

  int32_t offset = 0;
  if (text.starts_with('+') || text.starts_with('-')) {
    const int sign = text.front() == '-' ? -1 : 1;
    text.remove_prefix(1);
    complete = true;
    const int hours = take(2, 0);
    if (text.starts_with('\'') || text.starts_with(':')) text.remove_prefix(1);
    offset = sign * (hours * 60 + take(2, 0));
  }
  if (offset_minutes) *offset_minutes = offset;
  return int64_t{sys_days(date).time_since_epoch().count()} * 86400 + hour * 3600 + minute * 60 +
         second - offset * 60;
}

}  // namespace pdf_editor::pdf::date
