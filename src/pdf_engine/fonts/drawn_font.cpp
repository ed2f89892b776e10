#include "pdf_engine/fonts/drawn_font.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/utf8.h"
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
      box.add(x, y), around.add(x, y);
      path += fmt::format("{:.0f} {:.0f} ", x, y);
    }
    constexpr std::string_view operators[] = {"m ", "l ", "c ", "h "};
    path += operators[static_cast<size_t>(step.kind)];
  }
  return fmt::format("{:.0f} 0 {} d1 {}{}", 1000 * shape.advance, box.text(), path,
                     path.empty() ? "" : "f");
}

std::string utf16_digits(char32_t c) {
  if (c <= 0xffff) return fmt::format("{:04X}", uint32_t{c});
  return fmt::format("{:04X}{:04X}", 0xd7c0 + (uint32_t{c} >> 10), 0xdc00 + (uint32_t{c} & 0x3ff));
}

}  // namespace

std::optional<DrawnFont> DrawnFont::for_text(std::string_view text, const FontLook& look) {
  constexpr size_t most = 256 - first_code;
  DrawnFont result;
  std::vector<SystemFont> fonts;
  while (!text.empty()) {
    const char32_t character = take_character(text);
    if (character < 0x20 || result.has(character)) continue;
    auto font = std::ranges::find_if(fonts, [&](auto& it) { return it.has(character); });
    if (font == fonts.end()) {
      auto found = SystemFont::find(character, look);
      if (!found) return std::nullopt;
      font = fonts.insert(fonts.end(), std::move(*found));
    }
    if (result.letters_.size() == most) return std::nullopt;
    result.letters_.emplace_back(character, font->letter_shape(character));
  }
  return result;
}

size_t DrawnFont::find(char32_t character) const {
  const auto found =
      std::ranges::find(letters_, character, &std::pair<char32_t, LetterShape>::first);
  return static_cast<size_t>(found - letters_.begin());
}

float DrawnFont::char_width(char32_t character) const {
  const size_t letter = find(character);
  return letter < letters_.size() ? 1000 * letters_[letter].second.advance : 0;
}

std::string DrawnFont::code(char32_t character) const {
  const size_t letter = find(character);
  return letter < letters_.size() ? std::string{static_cast<char>(first_code + letter)} : "";
}

std::string DrawnFont::key() const {
  std::string key = "drawn";
  for (const auto& [character, shape] : letters_) key += fmt::format(" {}", uint32_t{character});
  return key;
}

Reference DrawnFont::write(update::IncrementalUpdate& update) const {
  Box box;
  std::string drawings, names, widths, texts;
  for (size_t i = 0; i < letters_.size(); ++i) {
    const auto& [character, shape] = letters_[i];
    drawings += fmt::format("/g{} {} ", i,
                            write::write_reference(add_packed(update, drawing_of(shape, box))));
    names += fmt::format("/g{} ", i);
    widths += fmt::format("{:.0f} ", 1000 * shape.advance);
    texts += fmt::format("1 beginbfchar <{:02X}> <{}> endbfchar\n", first_code + i,
                         utf16_digits(character));
  }
  const Reference to_unicode = add_packed(
      update,
      "/CIDInit /ProcSet findresource begin 12 dict begin begincmap /CMapName /Letters def "
      "/CMapType 2 def 1 begincodespacerange <00> <FF> endcodespacerange\n" +
          texts + "endcmap CMapName currentdict /CMap defineresource pop end end");
  return update.add_object(fmt::format(
      "<< /Type /Font /Subtype /Type3 /FontBBox [{}] /FontMatrix [0.001 0 0 0.001 0 0] /Resources "
      "<< >> /CharProcs << {}>> /Encoding << /Type /Encoding /Differences [{} {}] >> /FirstChar "
      "{} /LastChar {} /Widths [{}] /ToUnicode {} >>",
      box.text(), drawings, first_code, names, first_code, first_code + letters_.size() - 1, widths,
      write::write_reference(to_unicode)));
}

}  // namespace pdf_editor::pdf::fonts
