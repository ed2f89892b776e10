/*
 * Chooses a font for each character and writes the operators that show text in it. One index
 * covers two lists: 0 to 5 are the built-in fonts, and from 6 on come the computer's fonts in the
 * order in which index_for found them. That index is what has, width, show and write expect.
 * Neither list is shortened or reordered, so an index stays valid as more fonts join. language_of
 * supplies the language that the constructor takes and the font search is given.
 */
#include "pdf_engine/conversion/fonts.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "foundation/utf8.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::convert {
namespace {

using pdf::fonts::FontLook;
using pdf::fonts::GenericClass;

FontLook look_of(RunStyle style) {
  return {.bold = style.bold,
          .italic = style.italic,
          .generic = style.mono ? GenericClass::Monospace : GenericClass::Sans};
}

/// From left to right what is read the other way; accents stay behind their letters.
std::string turned_round(std::string_view text) {
  std::string result;
  while (!text.empty()) {
    std::string letter;
    char32_t first = take_character(text);
    // Brackets swap their shape when the order turns: "(a" becomes "a)".
    add_character(letter, static_cast<char32_t>(u_charMirror(static_cast<UChar32>(first))));
    while (!text.empty()) {
      // Reads ahead on a copy, so that a character that is no accent is still there for the next
      // round.
      std::string_view rest = text;
      const char32_t next = take_character(rest);
      if (u_charType(static_cast<UChar32>(next)) != U_NON_SPACING_MARK) break;
      add_character(letter, next);
      text = rest;
    }
    result.insert(0, letter);
  }
  return result;
}

}  // namespace

// The order built here is what index_for computes with: regular, bold, italic, bold italic, then
// the two monospaced fonts.
Fonts::Fonts(std::string language) : language_(std::move(language)) {
  using pdf::fonts::AppearanceFont;
  for (const bool italic : {false, true})
    for (const bool bold : {false, true})
      fonts_.push_back(AppearanceFont::embedded({.bold = bold, .italic = italic}));
  for (const bool bold : {false, true})
    fonts_.push_back(AppearanceFont::embedded({.bold = bold, .generic = GenericClass::Monospace}));
}

size_t Fonts::index_for(char32_t character, RunStyle style) {
  // Bold italic is 2 + 1 = 3, bold monospaced 4 + 1 = 5. Monospaced text has no italic among the
  // built-in fonts.
  const size_t own = style.mono ? 4 + size_t{style.bold} : 2 * size_t{style.italic} + style.bold;
  if (fonts_[own].has(character)) return own;
  // Each font has signs of its own among the codes for private use.
  if (u_charType(static_cast<UChar32>(character)) == U_PRIVATE_USE_CHAR ||
      unknown_.contains(character))
    return own;
  // Underline and strike are left out, so that they do not cause a second search for the same
  // font.
  const RunStyle look{.bold = style.bold, .italic = style.italic, .mono = style.mono};
  for (size_t i = 0; i < system_.size(); ++i)
    if (system_[i].style == look && system_[i].font.has(character)) return built_in + i;
  // Each search takes half a millisecond: a file of nothing but rare signs would never end.
  constexpr size_t most_unknown = 4096;
  if (unknown_.size() >= most_unknown) return own;
  auto found = pdf::fonts::SystemFont::find(character, look_of(look), language_);
  if (!found) {
    // Remembered by character alone: after one failed search no other style is tried for it.
    unknown_.insert(character);
    return own;
  }
  system_.push_back({std::move(*found), look});
  return built_in + system_.size() - 1;
}

bool Fonts::has(char32_t character, size_t font) const {
  return font < built_in ? fonts_[font].has(character)
                         : system_[font - built_in].font.has(character);
}

float Fonts::width(std::string_view text, size_t font, float size) const {
  return font < built_in ? fonts_[font].text_width(text, size)
                         : system_[font - built_in].font.text_width(text, size);
}

std::string Fonts::show(std::string_view text, bool leftwards, size_t font, float size,
                        float word_spacing) {
  if (font >= built_in)
    return system_[font - built_in].font.show(text, leftwards, size, word_spacing);
  pdf::fonts::AppearanceFont& own = fonts_[font];
  const std::string shown = leftwards ? turned_round(text) : std::string(text);
  // The built-in fonts are given text in the order in which it is drawn, so the turning is done
  // above. Fonts of the computer get the direction instead.
  if (word_spacing == 0) return own.encode(shown) + " Tj ";
  // Fonts with two-byte codes have no word spacing of their own.
  std::string operators = "[";
  for (size_t i = 0; i < shown.size();) {
    // The piece ends behind its blank, or with the text when no blank is left: "a b" gives "a "
    // and "b".
    const size_t end = std::min(shown.find(' ', i), shown.size() - 1) + 1;
    operators += own.encode(shown.substr(i, end - i));
    // Numbers in a TJ array are thousandths of the font size and are subtracted, so a negative one
    // widens the gap. A spacing of 2 at size 10 gives -200, which moves the next piece by 2.
    if (shown[end - 1] == ' ') operators += pdf::write::fmt_number(-1000 * word_spacing / size);
    i = end;
  }
  return operators + "] TJ ";
}

std::optional<std::string> Fonts::write(size_t font, pdf::update::IncrementalUpdate& update) const {
  if (font < built_in) return fonts_[font].write(update);
  const auto written = system_[font - built_in].font.write(update);
  return written ? std::optional(pdf::write::write_reference(*written)) : std::nullopt;
}

// The first kana or Hangul syllable in reading order decides, also inside the cells of tables,
// nested ones included. Chinese characters alone tell nothing and leave the result empty.
std::string language_of(const std::vector<Block>& blocks) {
  for (const Block& block : blocks) {
    if (const auto* paragraph = std::get_if<Paragraph>(&block)) {
      const std::string text = plain_text(*paragraph);
      for (std::string_view rest = text; !rest.empty();) {
        const char32_t c = take_character(rest);
        if (c >= 0x3040 && c < 0x3100) return "ja";
        if (c >= 0xac00 && c < 0xd7b0) return "ko";
      }
    } else if (const auto* table = std::get_if<std::shared_ptr<Table>>(&block)) {
      for (const TableRow& row : (*table)->rows)
        for (const TableCell& cell : row.cells)
          if (std::string language = language_of(cell.blocks); !language.empty()) return language;
    }
  }
  return "";
}

}  // namespace pdf_editor::convert
