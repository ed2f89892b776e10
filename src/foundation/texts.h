#pragma once

#include <concepts>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/shared_string.h"

// What the program says to its user, in the language that is set:
//
//   tr("document.unsaved", {{"name", file_name}})
//   tr_count("pages.count", selected.size())
//
// The texts stand in assets/texts. The build fails when a key or a placeholder does not exist.

namespace foundation {

enum class Language : uint8_t { English, German, French, Spanish, Hungarian, Slovak, Romanian };
inline constexpr size_t language_count = 7;

/// For the whole program, from any thread. Texts handed out before keep their language.
void set_language(Language language);
Language language();

/// "en", "de" and so on.
std::string_view language_code(Language language);

/// The language of "de", "de-AT", "de_DE.UTF-8" or "DE@euro", when the program speaks it.
std::optional<Language> language_of_locale(std::string_view locale);

/// Names a text. Tables and variables hold `"menu.open"_text`; a call of tr takes the plain
/// literal.
class TextKey {
 public:
  consteval TextKey(std::string_view name, std::nullptr_t) : name_(name), hash_(hash_of(name)) {}
  std::string_view name() const { return name_; }
  uint64_t hash() const { return hash_; }

 private:
  static consteval uint64_t hash_of(std::string_view name) {
    uint64_t hash = 0xcbf29ce484222325;
    for (char c : name) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001b3;
    return hash;
  }
  std::string_view name_;
  uint64_t hash_;
};

inline namespace literals {
consteval TextKey operator""_text(const char* name, size_t size) {
  return TextKey({name, size}, nullptr);
}
}  // namespace literals

/// One placeholder and what stands in its place.
class TextValue {
 public:
  TextValue(std::string_view name, const std::convertible_to<std::string_view> auto& text)
      : name_(name), text_(text) {}
  TextValue(std::string_view name, std::integral auto number)
      : name_(name), number_(std::to_string(number)) {}
  std::string_view name() const { return name_; }
  std::string_view text() const { return number_.empty() ? text_ : number_; }

 private:
  std::string_view name_;
  std::string_view text_;
  std::string number_;
};
using TextValues = std::initializer_list<TextValue>;

namespace detail {
struct LiteralKey {
  template <size_t N>
  consteval LiteralKey(const char (&name)[N]) : key({name, N - 1}, nullptr) {}
  TextKey key;
};
}  // namespace detail

SharedString tr(const TextKey& key, TextValues values = {});
inline SharedString tr(detail::LiteralKey literal, TextValues values = {}) {
  return tr(literal.key, values);
}

/// The form for `count` of a text that counts something. {n} is the count.
SharedString tr_count(const TextKey& key, uint64_t count, TextValues values = {});
inline SharedString tr_count(detail::LiteralKey literal, uint64_t count, TextValues values = {}) {
  return tr_count(literal.key, count, values);
}

/// With one decimal at most: "12", "1.5", where people write it so "1,5".
std::string decimal_text(double number);

/// How people say the size of a file: "1.5 MB", "300 KB". The blank does not break lines.
std::string size_text(uint64_t bytes);

}  // namespace foundation

using foundation::tr;
using foundation::tr_count;
using foundation::literals::operator""_text;
