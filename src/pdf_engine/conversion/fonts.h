#pragma once

#include <set>

#include "pdf_engine/conversion/document.h"
#include "pdf_engine/fonts/appearance_font.h"

namespace pdf_editor::convert {

/// The fonts that a converted document is set in: the built-in ones, and for letters that they lack
/// those of the computer.
class Fonts {
 public:
  /// "ja", "ko": whose Chinese characters the text has. Empty when nothing tells.
  explicit Fonts(std::string language = "");

  /// A font that can show the character if there is one, else the built-in one of this style.
  size_t index_for(char32_t character, RunStyle style);
  bool has(char32_t character, size_t font) const;
  bool joins_letters(size_t font) const { return font >= built_in; }
  float width(std::string_view text, size_t font, float size) const;

  /// The operators that show a text in the chosen font.
  std::string show(std::string_view text, bool leftwards, size_t font, float size,
                   float word_spacing);

  size_t count() const { return built_in + system_.size(); }
  /// A font's value among the resources, after all text has been shown.
  std::optional<std::string> write(size_t font, pdf::update::IncrementalUpdate& update) const;

 private:
  static constexpr size_t built_in = 6;
  struct Known {
    pdf::fonts::SystemFont font;
    RunStyle style;
  };

  std::string language_;
  std::vector<pdf::fonts::AppearanceFont> fonts_;
  std::vector<Known> system_;
  std::set<char32_t> unknown_;  ///< no font has them
};

/// For Fonts: by the letters that stand between Chinese characters.
std::string language_of(const std::vector<Block>& blocks);

}  // namespace pdf_editor::convert
