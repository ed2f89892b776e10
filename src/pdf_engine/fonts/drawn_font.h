#pragma once

#include "pdf_engine/fonts/system_font.h"

namespace pdf_editor::pdf::fonts {

/// Letters of several fonts of the computer as one font: for a name in two scripts that no single
/// font has. Syllables of scripts whose letters join are one letter of it.
class DrawnFont {
 public:
  /// Nothing when a letter is in no font, or there are too many.
  static std::optional<DrawnFont> for_text(std::string_view text, const FontLook& look);

  bool has(char32_t character) const;
  /// Takes what one of its letters shows off the start of a text; an unknown one shows nothing.
  struct Code {
    std::string bytes;
    float width = 0;  ///< in thousandths of the size
  };
  Code take(std::string_view& text) const;
  std::string key() const;
  Reference write(update::IncrementalUpdate& update) const;

 private:
  static std::optional<DrawnFont> make(std::string_view text, const FontLook& look,
                                       bool joins_letters);
  /// False when there is no room for it.
  bool add(SystemFont::Syllable letter);

  std::vector<SystemFont::Syllable> letters_;
};

}  // namespace pdf_editor::pdf::fonts
