#include "pdf_engine/engine/glyph_texts.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/fonts/cmap.h"
#include "pdf_engine/fonts/composed_text.h"
#include "pdf_engine/fonts/encodings.h"

namespace pdf_editor::engine {

namespace {

/// Fonts of TeX that nobody told the meaning of their letters keep ligatures where other codes have
/// control characters. 0 for what is no letter there either.
char32_t tex_letter(uint32_t code) {
  constexpr char32_t first_ligature = 0xfb00;  // "ff", "fi", "fl", "ffi", "ffl"
  if (code >= 0x0b && code <= 0x0f) return first_ligature + code - 0x0b;
  if (code >= 0x1b && code <= 0x1f) return first_ligature + code - 0x1b;
  return 0;
}

/// What programs mean by control characters in a text: the bullet of TeX's fonts, else letters of
/// old Windows. 0: nothing.
char32_t printed(uint32_t control) {
  constexpr uint32_t tex_bullet = 0x88;
  return control == tex_bullet ? U'•' : (*pdf::fonts::find_encoding("WinAnsiEncoding"))[control];
}

bool is_half(uint32_t code, uint32_t first) {
  return code >= first && code < first + 0x400;
}

}  // namespace

bool is_vowel_sign(uint32_t code) {
  return code >= 0x590 && u_charType(static_cast<UChar32>(code)) == U_NON_SPACING_MARK;
}

GlyphTexts::Glyph GlyphTexts::at(int index) {
  uint32_t code = pdfium.FPDFText_GetUnicode(text_, index);
  if (code == 0xfffe || (code == line_hyphen && pdfium.FPDFText_IsHyphen(text_, index) == 1))
    return {{line_hyphen}};
  if (is_half(code, 0xd800)) {
    const uint32_t second = pdfium.FPDFText_GetUnicode(text_, index + 1);
    if (!is_half(second, 0xdc00)) return {};
    return {{static_cast<char32_t>(0x10000 + ((code - 0xd800) << 10) + (second - 0xdc00))}, 2};
  }
  if (code == ' ' && is_letter_at_blank(index)) return {own_letter(index)->text};
  if (const auto one = one_of_many(index, code)) return *one;
  // Old versions of Ghostscript took the "CR" that fonts of TeX call their "c" for the end of a
  // line.
  const bool is_line_end_in_font = code == '\r' && pdfium.FPDFText_IsGenerated(text_, index) == 0;
  if (code == 0 || is_line_end_in_font || pdfium.FPDFText_HasUnicodeMapError(text_, index) == 1) {
    const FontTexts::Letter* own = own_letter(index);
    if (own && !own->text.empty()) return {own->text};
    if (own && own->is_drawing && tex_letter(code) && is_in_word(index, code))
      return {pdf::fonts::without_ligature(tex_letter(code))};
  }
  if (pdf::fonts::is_turned_letter(code) &&
      (has_turned_letters(index, index + 1) || has_turned_letters(index, index - 1)))
    code >>= 8;
  // Word writes the marks of its lists as codes of symbol fonts. No other font has a sign for them.
  if (code == 0xf0b7) code = U'•';
  if (code == 0xf0a7) code = U'▪';
  if (code >= 0xf700 && index > 0)
    code = pdf::fonts::thai_mark(pdfium.FPDFText_GetUnicode(text_, index - 1), code);
  if (code >= 0x80 && code < 0xa0) code = printed(code);
  // Only PDFium ends lines. Some fonts say that of a letter.
  const bool ends_line =
      (code == '\n' || code == '\r') && pdfium.FPDFText_IsGenerated(text_, index) == 1;
  // What is drawn has its place and needs no tabs.
  if (code == '\t') code = ' ';
  const bool is_control = code < 0x20 && !ends_line;
  if (is_control || !is_scalar(code) || code == 0xffff) return {};
  return {pdf::fonts::without_ligature(code)};
}

bool GlyphTexts::is_letter_at_blank(int index) {
  if (!has_odd_letters_ || pdfium.FPDFText_IsGenerated(text_, index) != 0) return false;
  const FontTexts::Letter* own = own_letter(index);
  return own && own->is_drawing && !own->text.empty() && !is_white_space(own->text[0]);
}

std::vector<GlyphTexts::LeftOut> GlyphTexts::left_out_before(int index) {
  std::vector<LeftOut> left_out;
  if (!has_odd_letters_ || pdfium.FPDFText_IsGenerated(text_, index) != 0) return left_out;
  const FontTexts::Letter* const next = own_letter(index);
  const FontTexts::Letter* letter = next ? font_texts_->before(*next) : nullptr;
  if (!letter || !letter->is_at_blank) return left_out;
  int known = index - 1;
  while (known >= 0 && pdfium.FPDFText_IsGenerated(text_, known) == 1) --known;
  const FontTexts::Letter* const last = known < 0 ? nullptr : own_letter(known);
  FS_RECTF box{};
  pdfium.FPDFText_GetLooseCharBox(text_, index, &box);
  const double blank = 0.15 * std::max(box.right - box.left, box.top - box.bottom);
  const auto gap = [](const FontTexts::Letter& a, const FontTexts::Letter& b) {
    return std::hypot(b.x - a.end_x, b.y - a.end_y);
  };
  for (const FontTexts::Letter* right = next;
       letter && letter != last && letter->is_at_blank && letter->is_drawing &&
       !letter->text.empty() && !is_white_space(letter->text[0]);
       right = letter, letter = font_texts_->before(*letter)) {
    const FontTexts::Letter* left = font_texts_->before(*letter);
    const double before = left ? gap(*left, *letter) : INFINITY, behind = gap(*letter, *right);
    const bool ends_word = before < behind;
    const bool is_apart = std::max(before, behind) > blank;
    left_out.insert(left_out.begin(), {letter->text, ends_word, is_apart, letter->x, letter->y,
                                       letter->end_x, letter->end_y});
  }
  return left_out;
}

std::optional<FS_RECTF> GlyphTexts::room_with_signs(int index) {
  constexpr int most_signs = 4;
  bool has_sign = false, has_letter = false;
  const auto look_at = [&](int i) {
    const uint32_t code = pdfium.FPDFText_GetUnicode(text_, i);
    if (is_white_space(code)) return false;
    (is_vowel_sign(code) ? has_sign : has_letter) = true;
    return true;
  };
  look_at(index);
  for (const int step : {-1, 1})
    for (int i = index + step; i >= 0 && std::abs(i - index) <= most_signs;)
      i = is_same_glyph(index, i) && look_at(i) ? i + step : -1;
  if (!has_sign || !has_letter) return std::nullopt;
  FS_MATRIX matrix{};
  pdfium.FPDFText_GetMatrix(text_, index, &matrix);
  const double size = std::abs(pdfium.FPDFText_GetFontSize(text_, index) * matrix.d);
  const FontTexts::Letter* letter = own_letter(index);
  for (int i = 0; letter && i <= most_signs; ++i, letter = font_texts_->behind(*letter))
    if (letter->end_x > letter->x + 0.01)
      return FS_RECTF{static_cast<float>(letter->x), static_cast<float>(letter->y + 0.8 * size),
                      static_cast<float>(letter->end_x),
                      static_cast<float>(letter->y - 0.2 * size)};
  return std::nullopt;
}

Reach GlyphTexts::reach_of(int index, const FS_RECTF& box) {
  if (!is_read_leftwards(pdfium.FPDFText_GetUnicode(text_, index))) return {};
  const FontTexts::Letter* letter = letter_at_place_of(index);
  // Some programs write a blank where a letter does not join the next one, and go back.
  while (letter && !letter->text.empty() && is_white_space(letter->text[0])) {
    const FontTexts::Letter* next = font_texts_->behind(*letter);
    letter = next && std::abs(next->x - letter->x) < 0.01 ? next : nullptr;
  }
  if (!letter || letter->end_x < letter->x + 0.01) return {};
  const int form = letter->text.empty()
                       ? 0
                       : u_getIntPropertyValue(static_cast<UChar32>(letter->text.back()),
                                               UCHAR_DECOMPOSITION_TYPE);
  return {static_cast<float>(letter->x) - box.left, box.right - static_cast<float>(letter->end_x),
          form == U_DT_INITIAL || form == U_DT_MEDIAL, form == U_DT_MEDIAL || form == U_DT_FINAL};
}

bool GlyphTexts::is_in_word(int index, uint32_t code) const {
  const auto is_letter = [&](int i) {
    return i >= 0 && u_isalpha(static_cast<UChar32>(pdfium.FPDFText_GetUnicode(text_, i)));
  };
  const bool may_begin = code % 16 == 0x0c || code % 16 == 0x0d;
  return pdfium.FPDFText_IsGenerated(text_, index) == 0 &&
         is_letter(may_begin ? index + 1 : index - 1);
}

std::optional<GlyphTexts::Glyph> GlyphTexts::one_of_many(int index, uint32_t code) const {
  const auto sign_of = [](uint32_t it) {
    if (it == ' ' || it == 0xa0 || (it > 8 && it < 14)) return U' ';
    return it == '-' || it == 0xad || it == 0x2010 || it == 0x2011 ? U'-' : U'\0';
  };
  const char32_t sign = sign_of(code);
  const auto is_other_of_same = [&](int other) {
    return other >= 0 && sign_of(pdfium.FPDFText_GetUnicode(text_, other)) == sign &&
           pdfium.FPDFText_IsGenerated(text_, other) == 0 && is_same_glyph(index, other);
  };
  if (sign == U'\0' || pdfium.FPDFText_IsGenerated(text_, index) != 0) return std::nullopt;
  const bool is_said = is_other_of_same(index - 1);
  int count = 1;
  while (is_other_of_same(index + count)) ++count;
  if (is_said) return Glyph{{}, count, true};
  return count > 1 ? std::optional(Glyph{std::u32string(1, sign), count}) : std::nullopt;
}

bool GlyphTexts::has_turned_letters(int index, int other) const {
  for (const int i : {index, other})
    if (i < 0 || !pdf::fonts::is_turned_letter(pdfium.FPDFText_GetUnicode(text_, i))) return false;
  return is_same_glyph(index, other);
}

bool GlyphTexts::is_same_glyph(int index, int other) const {
  double x = 0, y = 0, other_x = 0, other_y = 0;
  return pdfium.FPDFText_GetCharOrigin(text_, index, &x, &y) &&
         pdfium.FPDFText_GetCharOrigin(text_, other, &other_x, &other_y) && x == other_x &&
         y == other_y;
}

const FontTexts::Letter* GlyphTexts::own_letter(int index) {
  has_odd_letters_ = true;
  return letter_at_place_of(index);
}

const FontTexts::Letter* GlyphTexts::letter_at_place_of(int index) {
  double x = 0, y = 0;
  if (!pdfium.FPDFText_GetCharOrigin(text_, index, &x, &y)) return nullptr;
  if (!font_texts_) font_texts_ = FontTexts::read(document_, engine_page_);
  const FontTexts::Letter* letter = font_texts_->at(x, y);
  // A letter without a width stands where the next one does.
  for (int other = index - 1; letter && other >= 0 && is_same_glyph(index, other); --other)
    if (const FontTexts::Letter* next = font_texts_->behind(*letter);
        next && next->x == letter->x && next->y == letter->y)
      letter = next;
  return letter;
}

}  // namespace pdf_editor::engine
