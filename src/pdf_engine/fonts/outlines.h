#pragma once

#include <map>
#include <memory>
#include <optional>

#include "pdf_engine/fonts/letter_shape.h"
#include "pdf_engine/fonts/shown_font.h"
#include "pdf_engine/fonts/type1.h"

struct hb_font_t;

namespace pdf_editor::pdf::fonts {

/// As a font's file draws it. `scale` leads from its units to a size of 1.
LetterShape drawn_glyph(hb_font_t* font, uint32_t glyph, float scale);

/// The letters that a font's file draws.
class Outlines {
 public:
  /// TrueType, OpenType, Type 1 and the compact fonts of PDF files; nothing for others.
  static std::optional<Outlines> open(const SourceBytes& file);
  LetterShape glyph(uint32_t number) const;        ///< not of Type 1 fonts
  LetterShape glyph(std::string_view name) const;  ///< only of these
  LetterShape letter(char32_t character) const;
  double advance(uint32_t number) const;  ///< 0: the file does not tell, as those of Type 1
  bool is_type1() const { return type1_ != nullptr; }

 private:
  std::shared_ptr<hb_font_t> font_;  ///< null: it is a Type 1 font
  std::shared_ptr<const Type1Letters> type1_;
  float scale_ = 0.001f;
  bool tells_widths_ = false;
};

/// Some letters of an embedded font, by their codes; only those that can be drawn here. `hinted`:
/// as pages show them, see hinted_letters.h.
std::map<char32_t, LetterShape> drawn_letters(const Reader& reader, const ShownFont& font,
                                              const std::map<char32_t, uint32_t>& codes,
                                              bool hinted = false);

}  // namespace pdf_editor::pdf::fonts
