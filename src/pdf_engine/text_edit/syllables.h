#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace pdf_editor::text_edit {

/// Where the words of a language are divided at the ends of lines, as its patterns say: "hy3ph" for
/// a good place and "n2at" for none.
class Syllables {
 public:
  /// A dictionary as the desktop's other programs have it, in UTF-8.
  explicit Syllables(std::string_view dictionary);
  /// That of a language such as "en"; nothing when the user has none.
  static const Syllables* of(std::string_view language);

  /// In front of which letters of a word in lower case.
  std::vector<size_t> places_in(std::u32string_view word, size_t level = 0) const;

 private:
  struct Level {
    std::unordered_map<std::u16string, std::string>
        patterns;  // letters, and the digits around them
    size_t longest = 0;
  };
  std::vector<Level> levels_;  // the first one divides compounds, where there are two
};

}  // namespace pdf_editor::text_edit
