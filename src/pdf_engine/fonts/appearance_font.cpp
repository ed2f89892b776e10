#include "pdf_engine/fonts/appearance_font.h"

#include <fmt/format.h>
#include <ft2build.h>

#include <algorithm>
#include <mutex>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_TRUETYPE_TABLES_H

#include "pdf_engine/fonts/subset.h"
#include "pdf_engine/fonts/win_ansi.h"
#include "pdf_engine/stream_filter.h"
#include "pdf_engine/text_string.h"
#include "pdf_engine/write.h"

namespace pdf_editor::pdf::fonts {
namespace {

using content::winansi_code;
using write::fmt_number;

std::unique_ptr<LoadedFont> read_measures(std::string_view file) {
  FT_Library library = nullptr;
  FT_Face face = nullptr;
  if (file.empty() || FT_Init_FreeType(&library) != 0) return nullptr;
  std::unique_ptr<LoadedFont> font;
  if (FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(file.data()),
                         static_cast<FT_Long>(file.size()), 0, &face) == 0) {
    font = std::make_unique<LoadedFont>();
    float scale = 1000.f / static_cast<float>(std::max<int>(face->units_per_EM, 1));
    std::vector<FT_Fixed> advances(static_cast<size_t>(face->num_glyphs));
    FT_Get_Advances(face, 0, static_cast<FT_UInt>(advances.size()), FT_LOAD_NO_SCALE,
                    advances.data());
    for (FT_Fixed advance : advances) font->advances.push_back(static_cast<float>(advance) * scale);
    FT_UInt glyph = 0;
    for (FT_ULong character = FT_Get_First_Char(face, &glyph); glyph != 0;
         character = FT_Get_Next_Char(face, character, &glyph))
      font->glyphs.emplace(character, static_cast<uint16_t>(glyph));
    font->ascent = static_cast<float>(face->ascender) * scale;
    font->descent = static_cast<float>(face->descender) * scale;
    font->box = {
        static_cast<float>(face->bbox.xMin) * scale, static_cast<float>(face->bbox.yMin) * scale,
        static_cast<float>(face->bbox.xMax) * scale, static_cast<float>(face->bbox.yMax) * scale};
    font->fixed_pitch = FT_IS_FIXED_WIDTH(face);
    font->cap_height = font->ascent;
    if (auto* os2 = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
        os2 && os2->version >= 2)
      font->cap_height = static_cast<float>(os2->sCapHeight) * scale;
    if (auto* post = static_cast<TT_Postscript*>(FT_Get_Sfnt_Table(face, FT_SFNT_POST)))
      font->italic_angle = static_cast<float>(post->italicAngle) / 65536;
    FT_Done_Face(face);
  }
  FT_Done_FreeType(library);
  return font;
}

/// The codes that a standard font can give to characters outside WinAnsiEncoding.
constexpr std::array<uint8_t, 37> make_extra_codes() {
  std::array<uint8_t, 37> codes{};
  for (size_t i = 0; i < 31; ++i) codes[i] = static_cast<uint8_t>(i + 1);
  size_t next = 31;
  for (uint8_t code : {0x7F, 0x81, 0x8D, 0x8F, 0x90, 0x9D}) codes[next++] = code;
  return codes;
}
constexpr auto extra_codes = make_extra_codes();

/// By which every reader of PDF files knows the character.
std::string glyph_name(char32_t character) {
  return fmt::format("{}{:04X}", character > 0xffff ? "u" : "uni", uint32_t{character});
}

}  // namespace

uint16_t LoadedFont::glyph(char32_t character) const {
  auto found = glyphs.find(character);
  return found == glyphs.end() ? 0 : found->second;
}

const LoadedFont* load_builtin_font(const LiberationFont& font) {
  static std::array<std::once_flag, 12> read;
  static std::array<std::unique_ptr<LoadedFont>, 12> fonts;
  auto all = all_liberation_fonts();
  auto index = static_cast<size_t>(std::ranges::find(all, font) - all.begin());
  std::call_once(read[index], [&] { fonts[index] = read_measures(liberation_font_data(font)); });
  return fonts[index].get();
}

AppearanceFont AppearanceFont::choose(const FontLook& look, std::string_view text) {
  AppearanceFont font;
  font.look_ = look;
  font.measures_ = load_builtin_font(LiberationFont::for_look(look));
  std::string shown(text);
  std::erase(shown, '\r');
  font.embedded_ = font.measures_ && !content::fits_win_ansi(shown);
  return font;
}

float AppearanceFont::char_width(char32_t character) const {
  if (measures_) return measures_->advance(measures_->glyph(character));
  return look_.generic == GenericClass::Monospace ? 600 : 556;
}

float AppearanceFont::text_width(std::string_view text, float size) const {
  float width = 0;
  while (!text.empty()) width += char_width(take_character(text));
  return width * size / 1000;
}

std::vector<std::string> AppearanceFont::wrap(std::string_view text, float size,
                                              float width) const {
  std::vector<std::string> lines;
  auto wrap_paragraph = [&](std::string_view paragraph) {
    std::string line;
    float used = 0;
    auto close = [&] {
      lines.push_back(std::move(line));
      line.clear();
      used = 0;
    };
    for (size_t start = 0; start <= paragraph.size();) {
      size_t end = std::min(paragraph.find(' ', start), paragraph.size());
      std::string_view word = paragraph.substr(start, end - start);
      std::string tried = (start == 0 || line.empty() ? "" : " ") + std::string(word);
      start = end + 1;
      if (float more = text_width(tried, size); used + more <= width) {
        line += tried;
        used += more;
        continue;
      }
      if (!line.empty()) close();
      while (!word.empty()) {
        std::string_view rest = word;
        float more = char_width(take_character(rest)) * size / 1000;
        if (used + more > width && !line.empty()) close();
        line += word.substr(0, word.size() - rest.size());
        used += more;
        word = rest;
      }
    }
    close();
  };
  while (true) {
    size_t end = text.find('\n');
    std::string_view paragraph = text.substr(0, end);
    while (paragraph.ends_with('\r')) paragraph.remove_suffix(1);
    wrap_paragraph(paragraph);
    if (end == text.npos) return lines;
    text.remove_prefix(end + 1);
  }
}

std::string AppearanceFont::encode(std::string_view text) {
  std::string hex = "<";
  while (!text.empty()) {
    char32_t character = take_character(text);
    if (embedded_) {
      uint16_t glyph = measures_->glyph(character);
      used_.emplace(glyph, character);
      hex += fmt::format("{:04X}", glyph);
      continue;
    }
    auto code = winansi_code(character);
    if (!code && character >= 0x20 && !(character >= 0x7f && character < 0xa0)) {
      auto known = static_cast<size_t>(std::ranges::find(extra_, character) - extra_.begin());
      if (known == extra_.size() && known < extra_codes.size()) extra_.push_back(character);
      if (known < extra_.size()) code = extra_codes[known];
    }
    hex += fmt::format("{:02X}", code.value_or('?'));
  }
  return hex + ">";
}

std::string AppearanceFont::key() const {
  std::string key(StandardFont{look_}.base_font_name());
  for (auto [glyph, character] : used_) key += fmt::format(" {}={}", glyph, uint32_t{character});
  for (char32_t character : extra_) key += fmt::format(" {}", uint32_t{character});
  return key;
}

std::optional<std::string> AppearanceFont::write(update::IncrementalUpdate& update) const {
  if (!embedded_) {
    std::string encoding = "/WinAnsiEncoding";
    if (!extra_.empty()) {
      encoding = "<< /Type /Encoding /BaseEncoding /WinAnsiEncoding /Differences [";
      for (size_t i = 0; i < extra_.size(); ++i)
        encoding += fmt::format(" {} /{}", extra_codes[i], glyph_name(extra_[i]));
      encoding += " ] >>";
    }
    return fmt::format("<< /Type /Font /Subtype /Type1 /BaseFont /{} /Encoding {} >>",
                       StandardFont{look_}.base_font_name(), encoding);
  }

  LiberationFont file = LiberationFont::for_look(look_);
  GlyphSet glyphs{0};
  for (auto [glyph, character] : used_) glyphs.insert(glyph);
  std::string name = styled_base_font_name(file, used_);
  auto subset = build_font_subset(liberation_font_data(file), glyphs,
                                  {file.family_name(), file.style_name(), name});
  if (!subset) return std::nullopt;
  auto add_packed = [&](std::string_view entries, std::string_view data) {
    return write::write_reference(update.add_stream(fmt::format("{}/Filter /FlateDecode", entries),
                                                    SourceBytes::own(deflate(data))));
  };
  std::string program = add_packed(fmt::format("/Length1 {} ", subset->size()), *subset);
  std::string to_unicode = add_packed("", to_unicode_cmap(used_));

  enum Flags { FixedPitch = 1, Serif = 2, Nonsymbolic = 32, Italic = 64 };
  int flags = Nonsymbolic | (file.family == LiberationFamily::Serif ? Serif : 0) |
              (measures_->fixed_pitch ? FixedPitch : 0) | (file.italic ? Italic : 0);
  const auto& box = measures_->box;
  Reference descriptor = update.add_object(fmt::format(
      "<< /Type /FontDescriptor /FontName /{} /Flags {} /FontBBox [{} {} {} {}] /ItalicAngle {} "
      "/Ascent {} /Descent {} /CapHeight {} /StemV 80 /FontFile2 {} >>",
      name, flags, fmt_number(box[0]), fmt_number(box[1]), fmt_number(box[2]), fmt_number(box[3]),
      fmt_number(measures_->italic_angle), fmt_number(measures_->ascent),
      fmt_number(measures_->descent), fmt_number(measures_->cap_height), program));
  std::string widths;
  for (auto [glyph, character] : used_)
    widths += fmt::format("{} [{}] ", glyph, fmt_number(measures_->advance(glyph)));
  ObjectText font(fmt::format(
      "<< /Type /Font /Subtype /Type0 /BaseFont /{0} /Encoding /Identity-H /ToUnicode {1} "
      "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /{0} /CIDSystemInfo "
      "<< /Registry ",
      name, to_unicode));
  font.string("Adobe").literal(" /Ordering ").string("Identity");
  font.literal(
      fmt::format(" /Supplement 0 >> /FontDescriptor {} /CIDToGIDMap /Identity /DW 1000 "
                  "/W [{}] >>] >>",
                  write::write_reference(descriptor), widths));
  return write::write_reference(update.add_object(font));
}

std::string styled_base_font_name(const LiberationFont& font,
                                  const std::map<uint16_t, char32_t>& used_glyphs) {
  uint32_t hash = 0x811C9DC5;
  auto add = [&](uint32_t byte) { hash = (hash ^ byte) * 16777619; };
  for (auto [glyph, character] : used_glyphs) add(glyph >> 8), add(glyph & 0xff);
  std::string name;
  for (int i = 0; i < 6; ++i) name += static_cast<char>('A' + (hash >> (5 * i)) % 26);
  std::string styled = liberation_postscript_name(font);
  if (styled.ends_with("-Regular")) styled.resize(styled.size() - 8);
  return name + "+" + styled;
}

std::string to_unicode_cmap(const std::map<uint16_t, char32_t>& used_glyphs) {
  std::string text =
      "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
      "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
      "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n1 begincodespacerange\n"
      "<0000> <FFFF>\nendcodespacerange\n";
  constexpr size_t longest_block = 100;
  size_t left = used_glyphs.size() - used_glyphs.count(0), in_block = 0;
  for (auto [glyph, character] : used_glyphs) {
    if (glyph == 0) continue;
    if (in_block == 0) {
      in_block = std::min(left, longest_block);
      left -= in_block;
      text += fmt::format("{} beginbfchar\n", in_block);
    }
    uint32_t code = character;
    text += code > 0xffff ? fmt::format("<{:04X}> <{:04X}{:04X}>\n", glyph, 0xd7c0 + (code >> 10),
                                        0xdc00 + (code & 0x3ff))
                          : fmt::format("<{:04X}> <{:04X}>\n", glyph, code);
    if (--in_block == 0) text += "endbfchar\n";
  }
  return text + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

}  // namespace pdf_editor::pdf::fonts
