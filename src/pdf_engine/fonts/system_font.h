#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/fonts/appearance_font.h"

namespace pdf_editor::pdf::fonts {

/// A font of the computer for scripts that the built-in ones lack, as a new document uses it. Its
/// letters join and change places as their script wants.
class SystemFont {
 public:
  /// Nothing when no font has the character, or none may be embedded. `language` chooses between
  /// the looks of Chinese characters: "ja".
  static std::optional<SystemFont> find(char32_t character, const FontLook& look,
                                        const std::string& language = "");

  bool has(char32_t character) const;
  float text_width(std::string_view text, float size) const;

  /// The operators that show a text in the chosen font, which the font keeps in mind. What is read
  /// from right to left is handed in as it is read.
  std::string show(std::string_view text, bool leftwards, float size, float word_spacing = 0);

  /// The font's object, after everything has been shown; nothing when its file cannot be cut.
  std::optional<Reference> write(update::IncrementalUpdate& update) const;

 private:
  struct Face;
  struct Glyph;
  /// Without a direction: the one that its script has.
  std::vector<Glyph> shape(std::string_view text, std::optional<bool> leftwards = {}) const;

  std::shared_ptr<const Face> face_;
  GlyphTexts used_;  ///< with the first text that each showed
};

}  // namespace pdf_editor::pdf::fonts
