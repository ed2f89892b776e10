#include "pdf_engine/fonts/letters.h"

#include "pdf_engine/fonts/encodings.h"
#include "pdf_engine/fonts/font_program.h"
#include "pdf_engine/fonts/glyph_names.h"
#include "pdf_engine/fonts/outlines.h"
#include "pdf_engine/fonts/win_ansi.h"

namespace pdf_editor::pdf::fonts {
namespace {

bool is_space(char32_t character) {
  return character == ' ' || character == 0xa0;
}

/// Whether a simple font has the glyph of a code.
class SimpleGlyphs {
 public:
  SimpleGlyphs(const Reader& reader, const ShownFont& font)
      : reader_(reader), font_(font), program_(font.program(reader)) {
    if (program_)
      // "l.sc" is another letter than "l".
      for (const std::string& name : program_->names)
        if (name.find('.') == name.npos) texts_.insert(glyph_text(name));
  }

  bool has(uint32_t code, char32_t character) const {
    std::string_view name = font_.glyph_name(code);
    if (font_.kind() == ShownFont::Kind::Type3) return !name.empty() && is_drawn(code);
    // Readers have all letters of the standard fonts, and substitutes for what else was asked for.
    if (!font_.is_embedded()) return !name.empty() || content::winansi_code(character);
    if (!program_) return false;
    // Some programs number the glyphs, and only their file says which byte stands for which.
    if (name.empty() && !font_.dictionary().get("Encoding")) {
      // Whatever the text beside it says.
      if (program_->has_standard_encoding) return standard_encoding()[code] == character;
      name = program_->encoded_name(code);
      // Its comma may stand elsewhere.
      if (name.empty() && !program_->encoding.empty()) return false;
    }
    // TeX's fonts of other scripts have a letter where others have the blank.
    if (is_space(character) && !name.empty() && glyph_text(name) != U" " &&
        !drawn_letters(reader_, font_, {{character, code}}).empty())
      return false;
    if (program_->glyphs == FontProgram::Glyphs::Named)
      return program_->names.contains(name.empty() ? "?" : name) || texts_.contains({character});
    // A blank has no outline. Where it has no glyph either, that for missing letters is shown.
    if (is_space(character) && !program_->numbers.contains(0)) return true;
    if (is_space(character))
      return program_->unicode.contains(character) || program_->mac.contains(code);
    auto drawn = [&](const std::map<char32_t, uint16_t>& table, uint32_t key) {
      auto glyph = table.find(key);
      return glyph != table.end() && program_->numbers.contains(glyph->second);
    };
    return drawn(program_->unicode, character) || drawn(program_->symbols, 0xf000 + code) ||
           drawn(program_->symbols, code) || drawn(program_->mac, code);
  }

 private:
  /// Redaction empties letters that no page shows any more.
  bool is_drawn(uint32_t code) const {
    const auto id = font_.glyph_program(reader_, code);
    const auto program = id ? reader_.get_object(*id) : Result<FetchedObject, ReadError>();
    return !program || !program->is_stream ||
           reader_.resolve(*program->dictionary(), "Length").integer() != 0;
  }

  const Reader& reader_;
  const ShownFont& font_;
  std::optional<FontProgram> program_;
  std::set<std::u32string> texts_;
};

}  // namespace

Letters Letters::read(const Reader& reader, const ShownFont& font) {
  Letters letters;
  if (font.guesses_texts()) return letters;
  auto add = [&](char32_t character, ShownFont::Code code) {
    if (font.width(code.value) > 0) letters.codes_.emplace(character, code);
  };
  if (font.kind() != ShownFont::Kind::Composite) {
    SimpleGlyphs glyphs(reader, font);
    for (uint32_t code = 0; code < 256; ++code)
      if (auto text = font.text(code); text.size() == 1 && glyphs.has(code, text[0]))
        add(text[0], {code, 1});
    return letters;
  }
  auto program = font.program(reader);
  for (const auto& [character, code] : font.characters()) {
    auto number = font.glyph_number(code.value);
    // The first glyph is the box that stands for all missing ones.
    if (!program || is_space(character) || (number != 0 && program->numbers.contains(number)))
      add(character, code);
  }
  return letters;
}

std::optional<ShownFont::Code> Letters::find(char32_t character) const {
  auto known = codes_.find(character);
  return known == codes_.end() ? std::nullopt : std::optional(known->second);
}

std::optional<ShownFont::Code> Letters::first_form(char32_t character) const {
  const auto known = first_forms_.find(character);
  return known == first_forms_.end() ? std::nullopt : std::optional(known->second);
}

void Letters::add_shown(const ShownFont& font, ShownFont::Code code) {
  const auto text = font.text(code.value);
  if (text.size() != 1 || font.guesses_texts()) return;
  // A font may have small capitals as well, under the same letters.
  size_t& most = most_shown_[text[0]];
  if (const size_t count = ++shown_[code.value]; count > most) {
    if (const auto known = find(text[0]); known && known->value != code.value)
      first_forms_.emplace(text[0], *known);
    most = count, codes_.insert_or_assign(text[0], code);
  }
}

}  // namespace pdf_editor::pdf::fonts
