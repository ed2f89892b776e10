/*
 * Looks up a text by the hash of its key, picks the form that the language and the count need, and
 * fills in the placeholders. The texts lie in constant tables, so one that needs no filling is
 * handed out without a copy. The current language is one atomic value, read anew when a text is
 * asked for. Numbers and file sizes are written by the same setting.
 */
#include "foundation/texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <atomic>

#include "foundation/log.h"
#include "foundation/text_tables.h"

namespace foundation {

namespace {

// In the order of Language, whose values index this list.
constexpr std::string_view codes[language_count] = {"en", "de", "fr", "es", "hu", "sk", "ro"};

std::atomic<Language> current = Language::English;

const text_tables::Slot* find(const TextKey& key) {
  size_t mask = text_tables::slot_count - 1;
  // With 8 slots the mask is 7: hash 23 starts at slot 7 and goes on at 0. An empty slot ends the
  // search for a missing key, so the table must keep at least one.
  for (size_t i = key.hash() & mask; text_tables::slots[i].hash; i = (i + 1) & mask)
    if (text_tables::slots[i].hash == key.hash()) return &text_tables::slots[i];
  log_error("foundation::texts", "there is no text {}", key.name());
  return nullptr;
}

std::string_view text_at(Language language, size_t text) {
  // start[1] is read for the very last text too, so starts needs one entry after it.
  const uint32_t* start =
      text_tables::starts + static_cast<size_t>(language) * text_tables::text_count + text;
  return {text_tables::all_texts + start[0], start[1] - start[0]};
}

// Added to the slot's first text, so the order must match the tables.
enum Form : size_t { One, Few, Other };

Form form_for(Language language, uint64_t count) {
  switch (language) {
    case Language::French:
      return count <= 1 ? One : Other;
    case Language::Slovak:
      return count == 1 ? One : count >= 2 && count <= 4 ? Few : Other;
    case Language::Romanian:
      if (count == 1) return One;
      // 101 to 119 take Few, 100 and 120 take Other.
      return count == 0 || (count % 100 >= 1 && count % 100 <= 19) ? Few : Other;
    default:
      return count == 1 ? One : Other;
  }
}

/// Fills placeholders in one pass: braces inside a value stay as they are.
SharedString fill(std::string_view text, TextValues values, const TextValue* count = nullptr) {
  auto value_of = [&](std::string_view name) -> const TextValue* {
    for (const TextValue& value : values)
      if (value.name() == name) return &value;
    // A value that the caller names like the count wins over it.
    return count && count->name() == name ? count : nullptr;
  };
  size_t open = text.find('{');
  if (open == text.npos || (values.size() == 0 && !count)) return SharedString::from_static(text);
  std::string filled;
  filled.reserve(text.size() + 32);
  while (open != text.npos) {
    size_t close = text.find('}', open);
    if (close == text.npos) break;
    const TextValue* value = value_of(text.substr(open + 1, close - open - 1));
    filled += text.substr(0, open);
    // An unknown placeholder stays, braces included.
    filled += value ? value->text() : text.substr(open, close + 1 - open);
    text.remove_prefix(close + 1);
    open = text.find('{');
  }
  filled += text;
  return SharedString(std::move(filled));
}

}  // namespace

void set_language(Language language) {
  current = language;
}
Language language() {
  return current;
}
std::string_view language_code(Language language) {
  return codes[static_cast<size_t>(language)];
}

std::optional<Language> language_of_locale(std::string_view locale) {
  std::string code(locale.substr(0, locale.find_first_of("-._@")));
  for (char& c : code)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  for (size_t i = 0; i < language_count; ++i)
    if (codes[i] == code) return static_cast<Language>(i);
  return std::nullopt;
}

SharedString tr(const TextKey& key, TextValues values) {
  auto* slot = find(key);
  if (!slot) return SharedString::from_static(key.name());
  return fill(text_at(language(), slot->text + (slot->is_counted ? Other : 0)), values);
}

SharedString tr_count(const TextKey& key, uint64_t count, TextValues values) {
  auto* slot = find(key);
  if (!slot) return SharedString::from_static(key.name());
  // Read once, so that form and text agree even when another thread changes the language in
  // between.
  Language language = foundation::language();
  size_t form = slot->is_counted ? form_for(language, count) : 0;
  TextValue number("n", count);
  return fill(text_at(language, slot->text + form), values, &number);
}

namespace {

/// Only English writes a point before the decimals.
std::string with_own_sign(std::string number) {
  if (language() != Language::English) std::ranges::replace(number, '.', ',');
  return number;
}

}  // namespace

std::string decimal_text(double number) {
  std::string text = fmt::format("{:.1f}", number);
  // Cut while the sign is still a point: 2.04 gives "2.0", then "2".
  if (text.ends_with(".0")) text.resize(text.size() - 2);
  return with_own_sign(std::move(text));
}

std::string size_text(uint64_t bytes) {
  const char* unit = language() == Language::French ? "o" : "B";  // it counts "octets"
  const double size = static_cast<double>(bytes);
  if (bytes < 1'000'000) return fmt::format("{:.0f}\u00a0K{}", std::max(size / 1e3, 1.), unit);
  // From here on whole megabytes would round to 1000, so it becomes "1.0" giga. Likewise 99.95
  // mega drops its decimal and becomes "100".
  const bool is_giga = bytes >= 999'500'000;
  std::string number = is_giga ? fmt::format("{:.1f}", size / 1e9)
                               : fmt::format("{:.{}f}", size / 1e6, bytes < 99'950'000 ? 1 : 0);
  return fmt::format("{}\u00a0{}{}", with_own_sign(std::move(number)), is_giga ? 'G' : 'M', unit);
}

}  // namespace foundation
