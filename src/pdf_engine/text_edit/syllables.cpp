#include "pdf_engine/text_edit/syllables.h"

#include <unicode/ucnv.h>

#include <map>
#include <memory>
#include <mutex>

#include "foundation/utf8.h"
#include "platform/read_file.h"

namespace pdf_editor::text_edit {
namespace {

constexpr size_t fewest_letters = 2, fewest_at_end = 3;

/// The first line says how the others are written.
std::string to_utf8(const std::string& dictionary) {
  const std::string encoding = dictionary.substr(0, dictionary.find_first_of("\r\n"));
  if (encoding == "UTF-8") return dictionary;
  std::string result(2 * dictionary.size(), '\0');
  UErrorCode error = U_ZERO_ERROR;
  const int32_t size =
      ucnv_convert("UTF-8", encoding.c_str(), result.data(), static_cast<int32_t>(result.size()),
                   dictionary.data(), static_cast<int32_t>(dictionary.size()), &error);
  result.resize(U_SUCCESS(error) != 0 ? static_cast<size_t>(size) : 0);
  return result;
}

}  // namespace

Syllables::Syllables(std::string_view dictionary) : levels_(1) {
  dictionary.remove_prefix(std::min(dictionary.find('\n'), dictionary.size()));
  while (!dictionary.empty()) {
    dictionary.remove_prefix(1);
    std::string_view line = dictionary.substr(0, dictionary.find('\n'));
    dictionary.remove_prefix(line.size());
    line = line.substr(0, line.find('\r'));
    if (line == "NEXTLEVEL") levels_.emplace_back();
    const bool is_option = !line.empty() && line[0] >= 'A' && line[0] <= 'Z';
    if (line.empty() || is_option || line[0] == '#' || line[0] == '%') continue;
    // Behind the stroke stands how the word changes there. Ours don't: they stay whole.
    const bool changes_word = line.contains('/');
    std::u16string letters;
    std::string digits(1, '\0');
    for (const char32_t c : foundation::to_utf32(line.substr(0, line.find('/'))))
      if (c >= U'0' && c <= U'9')
        digits.back() = static_cast<char>(c - U'0' + (changes_word && c % 2 == 1 ? 1 : 0));
      else
        letters += static_cast<char16_t>(c), digits += '\0';
    Level& level = levels_.back();
    level.longest = std::max(level.longest, letters.size());
    level.patterns.insert_or_assign(std::move(letters), std::move(digits));
  }
}

const Syllables* Syllables::of(std::string_view language) {
  static std::mutex mutex;
  static std::map<std::string, std::unique_ptr<Syllables>, std::less<>> known;
  const std::lock_guard lock(mutex);
  if (const auto found = known.find(language); found != known.end()) return found->second.get();
  std::unique_ptr<Syllables>& result = known[std::string(language)];
  constexpr size_t largest = 10'000'000;
  for (const std::string_view country : {"", "_US", "_DE", "_ES", "_HU", "_SK", "_RO"})
    if (auto file = platform::read_file(
            "/usr/share/hyphen/hyph_" + std::string(language) + std::string(country) + ".dic",
            largest)) {
      result = std::make_unique<Syllables>(to_utf8(*file));
      break;
    }
  return result.get();
}

std::vector<size_t> Syllables::places_in(std::u32string_view word, size_t level) const {
  const Level& patterns = levels_[level];
  const std::u16string text = u'.' + std::u16string(word.begin(), word.end()) + u'.';
  std::vector<char> digits(text.size() + 1);
  for (size_t start = 0; start < text.size(); ++start)
    for (size_t length = 1; length <= std::min(patterns.longest, text.size() - start); ++length)
      if (const auto found = patterns.patterns.find(text.substr(start, length));
          found != patterns.patterns.end())
        for (size_t i = 0; i <= length; ++i)
          digits[start + i] = std::max(digits[start + i], found->second[i]);
  std::vector<size_t> places;
  const auto add_parts = [&](size_t start, size_t end) {
    if (level + 1 < levels_.size())
      for (const size_t place : places_in(word.substr(start, end - start), level + 1))
        places.push_back(start + place);
  };
  size_t start = 0;
  for (size_t i = fewest_letters; i + fewest_at_end <= word.size(); ++i)
    if (digits[i + 1] % 2 == 1) {
      add_parts(start, i);
      places.push_back(start = i);
    }
  add_parts(start, word.size());
  return places;
}

}  // namespace pdf_editor::text_edit
