#pragma once

#include "pdf_engine/fonts/system_font.h"

namespace pdf_editor::pdf::fonts {

/// Letters of several fonts of the computer as one font: for a name in two scripts that no single
/// font has.
class DrawnFont {
 public:
  /// Nothing when a letter is in no font, or there are too many.
  static std::optional<DrawnFont> for_text(std::string_view text, const FontLook& look);

  bool has(char32_t character) const { return find(character) != letters_.size(); }
  float char_width(char32_t character) const;  ///< in thousandths of the size
  std::string code(char32_t character) const;
  std::string key() const;
  Reference write(update::IncrementalUpdate& update) const;

 private:
  size_t find(char32_t character) const;

  std::vector<std::pair<char32_t, LetterShape>> letters_;
};

}  // namespace pdf_editor::pdf::fonts
