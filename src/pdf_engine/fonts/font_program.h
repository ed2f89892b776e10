#pragma once

#include <array>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>

namespace pdf_editor::pdf::fonts {

/// What the file of an embedded font says about its glyphs: which are there, and what they are
/// called. Files that a document brings are cut down to the letters it shows, so a letter that its
/// encoding names may well be missing.
struct FontProgram {
  enum class Glyphs : uint8_t {
    Named,     ///< Type 1: a text names them
    Numbered,  ///< composite fonts by their number in the collection, TrueType by their place
  };
  Glyphs glyphs = Glyphs::Named;
  std::set<std::string, std::less<>> names;
  std::set<uint32_t> numbers;
  std::map<uint32_t, std::string> names_of;  ///< numbered: as far as they have names

  double unit = 0.001;  ///< of its outlines; TrueType files say it elsewhere
  double height = 1;    ///< of the unit, where it is 1 wide: narrow fonts may be squeezed ones
  double slant = 0;     ///< that it adds to them: to the right, for a height of 1

  /// Named: the font's own encoding; empty when it is the standard one.
  std::map<uint8_t, std::string> encoding;
  /// The same for a byte, or nothing.
  std::string_view encoded_name(uint32_t code) const;
  bool has_standard_encoding = false;

  // TrueType: which glyph a character or a byte stands for.
  std::map<char32_t, uint16_t> unicode, symbols, mac;

  /// Nothing for a file that cannot be understood.
  static std::optional<FontProgram> read(std::string_view file);
};

}  // namespace pdf_editor::pdf::fonts
