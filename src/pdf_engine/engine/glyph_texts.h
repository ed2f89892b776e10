#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/engine/font_texts.h"
#include "pdf_engine/engine/handles.h"

namespace pdf_editor::engine {

/// Stands where a hyphen divides a word at the end of a line.
constexpr char32_t line_hyphen = 2;

/// Of Hebrew, Arabic and scripts behind them: it stands over or under its letter.
bool is_vowel_sign(uint32_t code);

/// How far the strokes of a letter go beyond its room. In Arabic they hide blanks between words.
struct Reach {
  float left = 0, right = 0;
  bool joins_next = false, joins_last = false;  ///< it has the form of one that does
};

/// What the glyphs of a page say. PDFium gives the bare code of a letter whose name it does not
/// know, and halves of those behind the first 65,536: here they are whole letters.
class GlyphTexts {
 public:
  GlyphTexts(FPDF_TEXTPAGE text, EngineDocument& document, uint32_t engine_page)
      : text_(text), document_(document), engine_page_(engine_page) {}

  struct Glyph {
    std::u32string text;   ///< several letters for "fi", none when nothing tells
    int count = 1;         ///< of PDFium's characters that it takes
    bool is_said = false;  ///< by the character before, a blank
  };
  /// At one of PDFium's characters. What ends lines and words stays as it is.
  Glyph at(int index);
  /// A letter that PDFium leaves out: it has the code of a blank, and stands behind another one.
  struct LeftOut {
    std::u32string text;
    bool ends_word;             ///< it belongs to the text before it
    bool is_apart;              ///< there is a blank on its other side
    double x, y, end_x, end_y;  ///< the ends of its base line
  };
  /// Those between one of PDFium's characters and the one that it has before that.
  std::vector<LeftOut> left_out_before(int index);
  /// Of a letter with vowel signs, or one of these, where the file says what the glyphs mean as a
  /// whole. PDFium shares out the room that the first glyph takes: often a sign.
  std::optional<FS_RECTF> room_with_signs(int index);
  /// Of a letter that is read leftwards, in PDFium's box.
  Reach reach_of(int index, const FS_RECTF& box);
  /// There were letters that PDFium does not know.
  bool has_odd_letters() const { return has_odd_letters_; }

 private:
  const FontTexts::Letter* own_letter(int index);
  const FontTexts::Letter* letter_at_place_of(int index);
  /// Fonts that draw their letters count them, and one gets the code of a blank.
  bool is_letter_at_blank(int index);
  /// Words begin with "fi" and "fl", not with the others. In formulas such codes are signs.
  bool is_in_word(int index, uint32_t code) const;
  /// Some writers give a glyph all meanings that it may have: Quartz its blank those of tab, line
  /// end, blank and fixed blank, others their hyphen those of "-" and the soft hyphen.
  std::optional<Glyph> one_of_many(int index, uint32_t code) const;
  bool is_same_glyph(int index, int other) const;
  /// Two of them for one glyph.
  bool has_turned_letters(int index, int other) const;

  FPDF_TEXTPAGE text_;
  EngineDocument& document_;
  const uint32_t engine_page_;
  std::optional<FontTexts> font_texts_;
  bool has_odd_letters_ = false;
};

}  // namespace pdf_editor::engine
