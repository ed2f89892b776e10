#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// The tables that say where one letter ends and the next begins in the strings of a font, which
// glyph each stands for, and which text.

namespace pdf_editor::pdf::fonts {

/// Some programs write the letters of a ligature with their bytes in the wrong order: "t" as
/// U+7400, which is a letter of its own. Several of them for one glyph mean "ti" and the like.
constexpr bool is_turned_letter(char32_t character) {
  const char32_t letter = character >> 8;
  return (character & 0xff) == 0 &&
         ((letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z'));
}

class CMap {
 public:
  /// Of a font, or the installed one that a font names; null when there is none of this name.
  static std::shared_ptr<const CMap> read(std::string_view source);
  static std::shared_ptr<const CMap> find(std::string_view name);
  /// All codes have two bytes and are the numbers of their glyphs.
  static std::shared_ptr<const CMap> identity(bool vertical);

  bool is_vertical() const { return vertical_; }
  /// How many bytes the first code has; at least one, at most four.
  size_t code_length(std::string_view bytes) const;
  /// The glyph's number in its collection.
  uint32_t glyph(uint32_t code) const;
  /// Empty when the table tells none.
  std::u32string text(uint32_t code) const;
  bool has_texts() const { return !texts_.empty() || !text_ranges_.empty(); }
  /// Written by Ghostscript, which calls its tables "R18" and the like; see mixed_bytes.h.
  bool may_mix_bytes() const { return is_of_ghostscript_; }

  /// The character of each glyph of one of the common collections, "Japan1" for example; empty when
  /// it is not known.
  static const std::vector<char32_t>& characters_of(std::string_view ordering);

 private:
  struct CodeSpace {
    uint32_t first, last;
    size_t length;
    bool holds(uint32_t code) const;
  };
  struct GlyphRange {
    uint32_t first, last, glyph;
  };
  struct TextRange {
    uint32_t first, last;
    std::u32string text;  // of the first; the last character grows
  };
  void parse(std::string_view source, int depth);
  void add_text(uint32_t first, uint32_t last, std::u32string text);
  void sort();
  static std::shared_ptr<const CMap> load(std::string_view name, int depth);

  bool vertical_ = false, is_of_ghostscript_ = false;
  std::vector<CodeSpace> spaces_;
  std::vector<GlyphRange> glyphs_;
  std::unordered_map<uint32_t, std::u32string> texts_;
  std::vector<TextRange> text_ranges_;
};

}  // namespace pdf_editor::pdf::fonts
