/*
 * Gathers letter outlines and embeds them as a simple Type 1 font with a compact program. Each
 * added letter takes the next free byte, so its code is known before the font is written. Writing
 * turns the shapes into charstrings, packs them into one program, and adds the program, a
 * descriptor and the font, each pointing to the one before. Codes, widths, names and charstrings
 * all follow the order of the letters, which must not change once a code is given out.
 */
#include "pdf_engine/fonts/outline_font.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/fonts/compact_font.h"
#include "pdf_engine/fonts/compact_writer.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf::fonts {
namespace {

constexpr size_t first_code = 33;  // no blank, which word spacing would widen

// Follows Adobe's naming rules: U+0416 gives "uni0416", U+1F600 gives "u1F600". The program's
// charset and /Differences both take their names from here, and a letter is drawn only if the two
// agree.
std::string glyph_name(char32_t character) {
  return fmt::format("{}{:04X}", character > 0xffff ? "u" : "uni", uint32_t{character});
}

std::string program_of(const LetterShape& shape) {
  using Shape = LetterShape::Step::Kind;
  using Piece = CompactLetter::Piece;
  // Applied before the cast, which is undefined for a float too large. Charstrings hold distances
  // between points: two at opposite limits are 32000 apart, still below the 32767 of 16 signed
  // bits.
  constexpr float farthest = 16000;  // damaged fonts may draw anywhere
  const auto fixed = [&](float value) {
    return static_cast<Fixed>(std::clamp(std::round(1000 * value), -farthest, farthest)) *
           fixed_one;
  };
  CompactLetter letter{.width = fixed(shape.advance)};
  for (const LetterShape::Step& step : shape.steps) {
    if (step.kind == Shape::Close) continue;
    // A charstring must move before it draws. It also closes a path by itself at the next move or
    // at the end, so closing steps are left out above.
    if (letter.pieces.empty() && step.kind != Shape::Move)
      letter.pieces.push_back({Piece::Kind::Move});
    Piece piece{step.kind == Shape::Move   ? Piece::Kind::Move
                : step.kind == Shape::Line ? Piece::Kind::Line
                                           : Piece::Kind::Curve};
    for (size_t i = 0; i < (step.kind == Shape::Curve ? 3 : 1); ++i)
      piece.points[i] = {fixed(step.points[i].x), fixed(step.points[i].y)};
    letter.pieces.push_back(piece);
  }
  // A letter that can't be written gets an empty program, so that names, charset and programs stay
  // in step.
  return write_letter(letter, 0).value_or("");
}

std::string compact_font(const std::string& name,
                         const std::vector<std::pair<char32_t, LetterShape>>& letters) {
  const size_t first_own_string = standard_strings().size();
  constexpr int charset = 15, programs = 17, private_part = 18, usual_width = 20;
  // Glyph 0 is the empty one for missing letters. The charset leaves it out, so names[i] belongs
  // to shapes[i + 1].
  std::vector<std::string> names, shapes{program_of({})};
  std::string order(1, '\0');
  for (const auto& [character, shape] : letters) {
    add_bytes(order, first_own_string + names.size(), 2);
    names.push_back(glyph_name(character));
    shapes.push_back(program_of(shape));
  }
  DictionaryWriter widths;
  widths.add({0}, usual_width);
  const std::string front = std::string("\1\0\4\4", 4) + write_list({name});
  const std::string strings = write_list(names) + write_list({}), glyphs = write_list(shapes);
  // Places count from the start of the program, but the dictionary that holds them lies in front
  // of what they point to. It is built with 0 first to learn its size, then with the real start,
  // so its size must not depend on the numbers.
  const auto top = [&](size_t start) {
    DictionaryWriter dictionary;
    dictionary.add_places({start}, charset);
    dictionary.add_places({start + order.size()}, programs);
    dictionary.add_places({widths.bytes.size(), start + order.size() + glyphs.size()},
                          private_part);
    return write_list({dictionary.bytes});
  };
  const size_t start = front.size() + top(0).size() + strings.size();
  return front + top(start) + strings + order + glyphs + widths.bytes;
}

}  // namespace

bool OutlineFont::add(char32_t character, LetterShape shape) {
  // Codes 33 to 126, which makes 94 letters.
  constexpr size_t most = 127 - first_code;
  if (letters_.size() == most) return false;
  letters_.emplace_back(character, std::move(shape));
  return true;
}

// The pointer leads into the list of letters, so it may dangle after the next add().
const LetterShape* OutlineFont::shape(char32_t character) const {
  const auto found =
      std::ranges::find(letters_, character, &std::pair<char32_t, LetterShape>::first);
  return found == letters_.end() ? nullptr : &found->second;
}

std::string OutlineFont::code(char32_t character) const {
  for (size_t i = 0; i < letters_.size(); ++i)
    if (letters_[i].first == character) return {static_cast<char>(first_code + i)};
  return "";
}

// The order of the letters counts, since it decides their codes; shapes and look are not part of
// the key.
std::string OutlineFont::key() const {
  std::string key = "outlines " + name_;
  for (const auto& [character, shape] : letters_) key += fmt::format(" {}", uint32_t{character});
  return key;
}

Reference OutlineFont::write(update::IncrementalUpdate& update) const {
  std::string widths, differences;
  GlyphTexts texts;
  float left = 0, bottom = 0, right = 0, top = 0;
  for (const auto& [character, shape] : letters_) {
    texts.emplace(static_cast<uint16_t>(character), std::u32string{character});
    widths += fmt::format("{:.0f} ", 1000 * shape.advance);
    differences += " /" + glyph_name(character);
    // Control points count too: a curve stays within them, so the box may be too large but cuts
    // nothing off.
    for (const LetterShape::Step& step : shape.steps)
      for (const auto& [x, y] : step.points) {
        left = std::min(left, 1000 * x), right = std::max(right, 1000 * x);
        bottom = std::min(bottom, 1000 * y), top = std::max(top, 1000 * y);
      }
  }
  const std::string tagged = subset_tag(texts) + name_, name = write::write_name(tagged);
  const Reference file =
      update.add_stream("/Subtype /Type1C /Filter /FlateDecode",
                        SourceBytes::own(deflate(compact_font("Letters", letters_))));
  enum Flags { FixedPitch = 1, Serif = 2, Nonsymbolic = 32, Italic = 64, ForceBold = 1 << 18 };
  // Bits as PDF numbers them: a bold serif font gets 2 + 32 + 262144 = 262178.
  const int flags = Nonsymbolic | (look_.generic == GenericClass::Monospace ? FixedPitch : 0) |
                    (look_.generic == GenericClass::Serif ? Serif : 0) |
                    (look_.italic ? Italic : 0) | (look_.bold ? ForceBold : 0);
  const Reference descriptor = update.add_object(fmt::format(
      "<< /Type /FontDescriptor /FontName {} /Flags {} /FontBBox [{:.0f} {:.0f} {:.0f} {:.0f}] "
      "/ItalicAngle {} /Ascent {:.0f} /Descent {:.0f} /CapHeight 700 /StemV {} /FontFile3 {} >>",
      name, flags, left, bottom, right, top, look_.italic ? -12 : 0, top, bottom,
      look_.bold ? 140 : 80, write::write_reference(file)));
  // Needs at least one letter. With three, the codes are 33 to 35, and the widths and names are
  // listed in that same order.
  return update.add_object(fmt::format(
      "<< /Type /Font /Subtype /Type1 /BaseFont {} /FirstChar {} /LastChar {} /Widths [{}] "
      "/Encoding << /Type /Encoding /Differences [{}{}] >> /FontDescriptor {} >>",
      name, first_code, first_code + letters_.size() - 1, widths, first_code, differences,
      write::write_reference(descriptor)));
}

}  // namespace pdf_editor::pdf::fonts
