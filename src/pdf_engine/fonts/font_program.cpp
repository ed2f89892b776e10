/*
 * Tells which glyphs a font's file holds and how codes lead to them. FontProgram::read picks a
 * reader by the file's first bytes. For Type 1, the text before "eexec" gives encoding and matrix,
 * the part behind it the names; for files made of tables, glyphs come from "CFF " or from the
 * outlines, and the character tables are added last. A reader that lacks what it needs returns
 * nothing instead of a half-filled program.
 */
#include "pdf_engine/fonts/font_program.h"

#include <algorithm>

#include "pdf_engine/fonts/compact_font.h"
#include "pdf_engine/fonts/subset.h"
#include "pdf_engine/fonts/true_type.h"
#include "pdf_engine/fonts/type1.h"
#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::pdf::fonts {
namespace {

using parse::Cursor;
using parse::read_token;
using parse::skip_space;

// The whole word has to be a number: "65" gives 65, but "65x" nothing, as the cursor stops before
// its end.
std::optional<uint32_t> read_number(std::string_view word) {
  Cursor cursor{word};
  auto number = parse::read_unsigned(cursor);
  return number && cursor.at_end() ? std::optional(static_cast<uint32_t>(*number)) : std::nullopt;
}

/// "dup 65 /A put" for each byte, until the array is defined.
std::map<uint8_t, std::string> read_encoding(std::string_view clear) {
  std::map<uint8_t, std::string> encoding;
  size_t start = clear.find("/Encoding");
  if (start == clear.npos) return encoding;
  Cursor cursor{clear, start + 9};
  std::optional<uint32_t> code;
  // A full array of 256 entries takes 4 words each, 1024 in all; the limit ends the search in a
  // file that never closes its array.
  for (int words = 0; words < 5000; ++words) {
    skip_space(cursor);
    if (cursor.at_end()) break;
    if (cursor.rest().front() == '/') {
      ++cursor.position;
      std::string_view name = read_token(cursor);
      if (code && *code < 256) encoding[static_cast<uint8_t>(*code)] = name;
      continue;
    }
    std::string_view word = read_token(cursor);
    // A delimiter gives an empty word; without this step the cursor would stand still.
    if (word.empty()) ++cursor.position;
    // "StandardEncoding" in place of an array leaves the map empty; read_type1 notes that case in
    // has_standard_encoding.
    if (word == "def" || word == "readonly" || word == "StandardEncoding") break;
    // Forgets the code between entries, so that a name without a number does not take the one
    // before it.
    if (word == "dup" || word == "put") code.reset();
    if (auto number = read_number(word)) code = number;
  }
  return encoding;
}

/// "/FontMatrix [0.001 0 0.00017 0.001 0 0]" leans the letters of an upright font, others squeeze
/// them.
void read_matrix(std::string_view clear, FontProgram& program) {
  const size_t start = clear.find("/FontMatrix");
  if (start == clear.npos) return;
  Cursor cursor{clear, start + 11};
  const auto matrix = parse::parse_value(cursor);
  if (!matrix || !matrix->value.array() || matrix->value.array()->size() < 4) return;
  const auto number = [&](size_t i) {
    return (*matrix->value.array())[i].value.number().value_or(0);
  };
  // Both are divisors below, so zero, negative and missing numbers leave height and slant at their
  // defaults.
  if (!(number(0) > 0) || !(number(3) > 0)) return;
  // For [0.0008 0 0.00017 0.001 0 0] the height is 1.25 and the slant 0.17. The limits keep odd
  // matrices from distorting letters without bound.
  program.height = std::clamp(number(3) / number(0), 0.5, 2.);
  program.slant = std::clamp(number(2) / number(3), -1., 1.);
}

std::optional<FontProgram> read_type1(std::string_view font) {
  const size_t border = font.find("eexec");
  if (border == font.npos) return std::nullopt;
  FontProgram program;
  program.encoding = read_encoding(font.substr(0, border));
  program.has_standard_encoding =
      font.substr(0, border).find("/Encoding StandardEncoding") != font.npos;
  read_matrix(font.substr(0, border), program);
  const std::string secret = type1_private_part(font);
  size_t start = secret.find("/CharStrings");
  if (start == secret.npos) return std::nullopt;
  // "/A 120 RD " and 120 bytes, again and again.
  Cursor cursor{secret, start + 12};
  while (true) {
    // "end" closes the list only when it comes before the next slash, so the name in "/endash"
    // does not stop the loop.
    size_t slash = secret.find('/', cursor.position);
    size_t end = secret.find("end", cursor.position);
    if (slash == secret.npos || end < slash) break;
    cursor.position = slash + 1;
    std::string_view name = read_token(cursor);
    auto length = parse::read_unsigned(cursor);
    if (!length) continue;
    skip_space(cursor);
    // Skips the word that starts the bytes, whatever the font calls it: "RD" or "-|".
    read_token(cursor);
    // Compares with what is left before adding, so a huge length cannot overflow the position. A
    // glyph that is cut off is not listed.
    if (*length > secret.size() - std::min(secret.size(), cursor.position)) break;
    // One space and then the glyph's bytes, which must be jumped over: they may contain a slash or
    // "end" by chance.
    cursor.position += 1 + *length;
    program.names.emplace(name);
  }
  if (program.names.empty()) return std::nullopt;
  return program;
}

void read_names(std::string_view post, FontProgram& program) {
  using namespace true_type;
  // Only version 2 of the table has names of its own: a count at 32, an index for each glyph from
  // 34, then the strings, each after a byte with its length.
  if (read32(post, 0) != 0x00020000) return;
  size_t count = read16(post, 32), at = 34 + 2 * count;
  std::vector<std::string_view> own;
  while (at < post.size()) {
    size_t length = static_cast<uint8_t>(post[at]);
    own.push_back(post.substr(at + 1, length));
    at += 1 + length;
  }
  constexpr uint32_t common_names = 258;
  // Indexes below 258 mean common names and are left out; 260 means the third string, own[2].
  for (uint32_t glyph = 0; glyph < count; ++glyph)
    if (uint32_t name = read16(post, 34 + 2 * size_t{glyph});
        name >= common_names && name - common_names < own.size())
      program.names_of.emplace(glyph, own[name - common_names]);
}

std::optional<FontProgram> read_sfnt(std::string_view font) {
  using namespace true_type;
  auto tables = read_tables(font);
  if (!tables) return std::nullopt;
  FontProgram program;
  if (tables->contains("CFF ")) {
    auto compact = read_compact_font(table(*tables, "CFF "));
    if (!compact) return std::nullopt;
    // Replaces the whole program, so the character tables can be merged only after this.
    program = std::move(*compact);
  } else {
    program.glyphs = FontProgram::Glyphs::Numbered;
    auto outlines = glyph_slices(font);
    if (!outlines) return std::nullopt;
    // Glyphs without an outline are not listed, be they blank or cut away.
    for (uint32_t glyph = 0; glyph < outlines->size(); ++glyph)
      if (!(*outlines)[glyph].empty()) program.numbers.insert(glyph);
    read_names(table(*tables, "post"), program);
  }
  for (CharacterTable& map : read_character_tables(table(*tables, "cmap"))) {
    auto& target = map.platform == 1                        ? program.mac
                   : map.platform == 3 && map.encoding == 0 ? program.symbols
                                                            : program.unicode;
    // Keeps entries that are already there: where two tables of one kind disagree, the first wins.
    target.merge(map.glyphs);
  }
  return program;
}

}  // namespace

std::optional<FontProgram> FontProgram::read(std::string_view file) {
  // A bare compact font begins with its major version, 1. Type 1 begins with "%!", or with the
  // byte 0x80 when it is split into segments.
  if (file.starts_with('\1')) return read_compact_font(file);
  if (file.starts_with("%!") || file.starts_with('\x80')) return read_type1(file);
  return read_sfnt(file);
}

std::string_view FontProgram::encoded_name(uint32_t code) const {
  // Without the check, the cast would turn code 321 into 65. The view that is returned points into
  // the encoding and lives no longer than it.
  const auto known = code < 256 ? encoding.find(static_cast<uint8_t>(code)) : encoding.end();
  return known == encoding.end() ? std::string_view() : known->second;
}

}  // namespace pdf_editor::pdf::fonts
