/*
 * Turns the outlines of letters from several system fonts into one Type 3 font. for_text collects
 * letters and syllables through make and add; take then translates text into codes, and write puts
 * the font in the file. A letter has no stored code: both take and write count it as first_code
 * plus its place in letters_, so the order must stay as it is once codes are in use.
 */
#include "pdf_engine/fonts/drawn_font.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/utf8.h"
#include "pdf_engine/fonts/composed_text.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf::fonts {
namespace {

constexpr size_t first_code = 33;  // no blank, which word spacing would widen

Reference add_packed(update::IncrementalUpdate& update, std::string_view text) {
  return update.add_stream("/Filter /FlateDecode", SourceBytes::own(deflate(text)));
}

struct Box {
  float left = 0, bottom = 0, right = 0, top = 0;
  void add(float x, float y) {
    left = std::min(left, x), bottom = std::min(bottom, y);
    right = std::max(right, x), top = std::max(top, y);
  }
  std::string text() const {
    return fmt::format("{:.0f} {:.0f} {:.0f} {:.0f}", left, bottom, right, top);
  }
};

/// The operators that draw a letter, in thousandths of its size.
std::string drawing_of(const LetterShape& shape, Box& around) {
  using Kind = LetterShape::Step::Kind;
  std::string path;
  Box box;
  for (const LetterShape::Step& step : shape.steps) {
    const size_t count = step.kind == Kind::Close ? 0 : step.kind == Kind::Curve ? 3 : 1;
    for (size_t i = 0; i < count; ++i) {
      const float x = 1000 * step.points[i].x, y = 1000 * step.points[i].y;
      // Control points of curves count too; a curve never leaves the hull of its points, so the
      // box can be too large but not too small.
      box.add(x, y), around.add(x, y);
      path += fmt::format("{:.0f} {:.0f} ", x, y);
    }
    // Indexed by Kind, so the order must follow its enumerators.
    constexpr std::string_view operators[] = {"m ", "l ", "c ", "h "};
    path += operators[static_cast<size_t>(step.kind)];
  }
  // d1 declares width and box ahead of the path and leaves the colour to the text. A blank has no
  // path to fill, so it gets no f.
  return fmt::format("{:.0f} 0 {} d1 {}{}", 1000 * shape.advance, box.text(), path,
                     path.empty() ? "" : "f");
}

// Characters above U+FFFF become two surrogates: for U+1F600 the first is d7c0 + 7d = D83D and the
// second dc00 + 200 = DE00.
std::string utf16_digits(std::string_view text) {
  std::string digits;
  while (!text.empty()) {
    const char32_t c = take_character(text);
    if (c <= 0xffff)
      digits += fmt::format("{:04X}", uint32_t{c});
    else
      digits +=
          fmt::format("{:04X}{:04X}", 0xd7c0 + (uint32_t{c} >> 10), 0xdc00 + (uint32_t{c} & 0x3ff));
  }
  return digits;
}

}  // namespace

bool DrawnFont::add(SystemFont::Syllable letter) {
  // Codes 33 to 255 leave room for 223 letters. A text that is there already succeeds even when
  // the font is full.
  constexpr size_t most = 256 - first_code;
  if (std::ranges::find(letters_, letter.text, &SystemFont::Syllable::text) != letters_.end())
    return true;
  if (letters_.size() == most) return false;
  letters_.push_back(std::move(letter));
  return true;
}

std::optional<DrawnFont> DrawnFont::for_text(std::string_view text, const FontLook& look) {
  auto font = make(text, look, true);
  // A long text may have more syllables than there is room for, but not more letters.
  return font || !needs_neighbours(text) ? std::move(font) : make(text, look, false);
}

std::optional<DrawnFont> DrawnFont::make(std::string_view text, const FontLook& look,
                                         bool joins_letters) {
  DrawnFont result;
  std::vector<SystemFont> fonts;
  // Asks the fonts found so far first, and looks for another only when none of them has all the
  // letters. The pointer goes into `fonts` and holds only until the next call, which may move
  // them.
  const auto font_for = [&](std::string_view letters) -> const SystemFont* {
    const auto known = std::ranges::find_if(fonts, [&](const SystemFont& font) {
      for (std::string_view rest = letters; !rest.empty();)
        if (!font.has(take_character(rest))) return false;
      return true;
    });
    if (known != fonts.end()) return &*known;
    auto found = SystemFont::for_text(letters, look);
    return found ? &fonts.emplace_back(std::move(*found)) : nullptr;
  };
  while (!text.empty()) {
    std::string_view rest = text;
    const char32_t character = take_character(rest);
    const bool is_word =
        joins_letters && needs_neighbours(text.substr(0, text.size() - rest.size()));
    // Extends a word while the next character needs neighbours too. `rest` moves on only after a
    // character is accepted, so the one that ends the word is left for the next round.
    for (std::string_view next = rest; is_word && !next.empty(); rest = next) {
      take_character(next);
      if (!needs_neighbours(rest.substr(0, rest.size() - next.size()))) break;
    }
    const std::string_view letters = text.substr(0, text.size() - rest.size());
    text = rest;
    if (character < 0x20) continue;
    const SystemFont* font = font_for(letters);
    if (!font) return std::nullopt;
    if (!is_word && !result.add({std::string(letters), font->letter_shape(character)}))
      return std::nullopt;
    if (is_word)
      for (SystemFont::Syllable& syllable : font->syllables(letters))
        if (!result.add(std::move(syllable))) return std::nullopt;
  }
  return result;
}

bool DrawnFont::has(char32_t character) const {
  std::string text;
  add_character(text, character);
  return std::ranges::any_of(letters_, [&](auto& it) { return it.text.contains(text); });
}

// The longest match wins: with "k" and "ki" in the font, "kid" gives the code of "ki" and leaves
// "d". Where nothing fits, one character is dropped and the code is empty with width 0.
DrawnFont::Code DrawnFont::take(std::string_view& text) const {
  size_t longest = 0;
  Code code;
  for (size_t i = 0; i < letters_.size(); ++i)
    if (const auto& [shown, shape] = letters_[i];
        shown.size() > longest && text.starts_with(shown)) {
      longest = shown.size();
      code = {{static_cast<char>(first_code + i)}, 1000 * shape.advance};
    }
  if (longest == 0)
    take_character(text);
  else
    text.remove_prefix(longest);
  return code;
}

// The letters are listed in their order, because the order sets the codes.
std::string DrawnFont::key() const {
  std::string key = "drawn";
  for (const auto& [text, shape] : letters_) key += " " + text;
  return key;
}

Reference DrawnFont::write(update::IncrementalUpdate& update) const {
  Box box;
  std::string drawings, names, widths, texts;
  for (size_t i = 0; i < letters_.size(); ++i) {
    const auto& [text, shape] = letters_[i];
    drawings += fmt::format("/g{} {} ", i,
                            write::write_reference(add_packed(update, drawing_of(shape, box))));
    names += fmt::format("/g{} ", i);
    widths += fmt::format("{:.0f} ", 1000 * shape.advance);
    // A block for each letter stays under the 100 entries that a CMap allows in one. A syllable
    // maps to all its characters.
    texts +=
        fmt::format("1 beginbfchar <{:02X}> <{}> endbfchar\n", first_code + i, utf16_digits(text));
  }
  const Reference to_unicode = add_packed(
      update,
      "/CIDInit /ProcSet findresource begin 12 dict begin begincmap /CMapName /Letters def "
      "/CMapType 2 def 1 begincodespacerange <00> <FF> endcodespacerange\n" +
          texts + "endcmap CMapName currentdict /CMap defineresource pop end end");
  // The box is complete only after the loop, as drawing_of widens it letter by letter. Three
  // letters give /FirstChar 33, /LastChar 35 and /Differences [33 /g0 /g1 /g2 ].
  return update.add_object(fmt::format(
      "<< /Type /Font /Subtype /Type3 /FontBBox [{}] /FontMatrix [0.001 0 0 0.001 0 0] /Resources "
      "<< >> /CharProcs << {}>> /Encoding << /Type /Encoding /Differences [{} {}] >> /FirstChar "
      "{} /LastChar {} /Widths [{}] /ToUnicode {} >>",
      box.text(), drawings, first_code, names, first_code, first_code + letters_.size() - 1, widths,
      write::write_reference(to_unicode)));
}

}  // namespace pdf_editor::pdf::fonts
