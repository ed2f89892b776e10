/*
 * Draws the glyphs of font files at a size of 1, and finds which glyph each code of a document's
 * font stands for. The first bytes of a file decide who reads it: Type 1 programs have their own
 * reader, the rest goes to HarfBuzz, with compact fonts wrapped in a face built for them. HarfBuzz
 * hands each piece of an outline to callbacks that scale and collect it. For a document's letters
 * the outline comes from the file but the advance from the document, and the program's slant and
 * height are applied last.
 */
#include "pdf_engine/fonts/outlines.h"

#include <hb-ot.h>

#include <algorithm>
#include <cstring>

#include "pdf_engine/fonts/compact_font.h"
#include "pdf_engine/fonts/glyph_names.h"
#include "pdf_engine/fonts/hinted_letters.h"
#include "pdf_engine/fonts/true_type.h"

namespace pdf_editor::pdf::fonts {
namespace {

// Travels through HarfBuzz as an untyped pointer, and the callbacks below turn it back. It must
// outlive the drawing of one glyph.
struct Drawing {
  LetterShape shape;
  float scale;

  using Kind = LetterShape::Step::Kind;
  static void add(void* data, Kind kind, std::initializer_list<LetterShape::Point> points) {
    auto& [shape, scale] = *static_cast<Drawing*>(data);
    // Points fill the step from its first place on: one for a move or line, three for a curve with
    // its end last, none for closing.
    auto* to = shape.steps.emplace_back(kind).points.data();
    for (const auto& [x, y] : points) *to++ = {x * scale, y * scale};
  }
};

/// HarfBuzz makes curves of the second degree ones of the third.
hb_draw_funcs_t* drawing_functions() {
  using Kind = Drawing::Kind;
  hb_draw_funcs_t* all = hb_draw_funcs_create();
  hb_draw_funcs_set_move_to_func(
      all,
      [](hb_draw_funcs_t*, void* to, hb_draw_state_t*, float x, float y, void*) {
        Drawing::add(to, Kind::Move, {{x, y}});
      },
      nullptr, nullptr);
  hb_draw_funcs_set_line_to_func(
      all,
      [](hb_draw_funcs_t*, void* to, hb_draw_state_t*, float x, float y, void*) {
        Drawing::add(to, Kind::Line, {{x, y}});
      },
      nullptr, nullptr);
  hb_draw_funcs_set_cubic_to_func(
      all,
      [](hb_draw_funcs_t*, void* to, hb_draw_state_t*, float x1, float y1, float x2, float y2,
         float x, float y, void*) {
        Drawing::add(to, Kind::Curve, {{x1, y1}, {x2, y2}, {x, y}});
      },
      nullptr, nullptr);
  hb_draw_funcs_set_close_path_func(
      all,
      [](hb_draw_funcs_t*, void* to, hb_draw_state_t*, void*) {
        Drawing::add(to, Kind::Close, {});
      },
      nullptr, nullptr);
  // One set serves every font, so nothing may change it from here on.
  hb_draw_funcs_make_immutable(all);
  return all;
}

/// Shares the bytes, and keeps them.
hb_blob_t* blob_of(const SourceBytes& bytes) {
  // The blob gets its own handle on the heap, deleted when HarfBuzz drops the last reference. The
  // address is taken from the caller's handle, so both must share the same memory.
  return hb_blob_create(bytes.view().data(), static_cast<unsigned>(bytes.size()),
                        HB_MEMORY_MODE_READONLY, new SourceBytes(bytes),
                        [](void* kept) { delete static_cast<SourceBytes*>(kept); });
}

/// A compact font by itself, as a table of a font file.
hb_face_t* face_around(const SourceBytes& compact, size_t glyphs) {
  // With only these two tables, the face knows neither characters nor widths: letter() finds
  // nothing in it, and advance() returns 0.
  hb_face_t* face = hb_face_builder_create();
  const auto add = [&](hb_tag_t tag, const SourceBytes& bytes) {
    hb_blob_t* blob = blob_of(bytes);
    hb_face_builder_add_table(face, tag, blob);
    hb_blob_destroy(blob);
  };
  // The shortest table of its kind has nothing but the number of glyphs.
  std::string profile{0, 0, 0x50, 0, static_cast<char>(glyphs >> 8), static_cast<char>(glyphs)};
  // The number of glyphs is in two bytes, the high one first: 300 becomes 1 and 44.
  add(HB_TAG('m', 'a', 'x', 'p'), SourceBytes::own(std::move(profile)));
  add(HB_TAG('C', 'F', 'F', ' '), SourceBytes::own(without_underlines(compact)));
  return face;
}

/// HarfBuzz looks tables up in the order of their names, which some programs don't keep.
SourceBytes with_sorted_tables(const SourceBytes& file) {
  struct Entry {
    std::array<char, 16> bytes;  // begins with the table's name
    auto operator<=>(const Entry&) const = default;
  };
  constexpr size_t header = 12;
  std::vector<Entry> entries(true_type::read16(file, 4));
  const size_t size = entries.size() * sizeof(Entry);
  // The directory follows 12 bytes of header with 16 bytes for each table, so ten tables need a
  // file of at least 172 bytes. A shorter one is passed on as it is.
  if (entries.empty() || file.size() < header + size) return file;
  std::memcpy(entries.data(), file.view().data() + header, size);
  if (std::ranges::is_sorted(entries)) return file;
  // Only the directory is reordered. Its entries hold places counted from the start of the file,
  // so the tables themselves can stay where they are.
  std::ranges::sort(entries);
  std::string sorted(file);
  std::memcpy(sorted.data() + header, entries.data(), size);
  return SourceBytes::own(std::move(sorted));
}

}  // namespace

LetterShape drawn_glyph(hb_font_t* font, uint32_t glyph, float scale) {
  static hb_draw_funcs_t* const functions = drawing_functions();
  Drawing drawing{{}, scale};
  hb_font_get_glyph_shape(font, glyph, functions, &drawing);
  drawing.shape.advance = static_cast<float>(hb_font_get_glyph_h_advance(font, glyph)) * scale;
  return std::move(drawing.shape);
}

std::optional<Outlines> Outlines::open(const SourceBytes& file) {
  const std::string_view bytes = file;
  hb_face_t* face = nullptr;
  std::optional<double> unit;
  // A compact font begins with its major version, 1, while a TrueType file begins with 0 or a
  // letter, so one byte tells them apart.
  if (bytes.starts_with('\1')) {
    const auto program = FontProgram::read(bytes);
    if (!program) return std::nullopt;
    // Programs list their glyphs by name or by number in a collection, so the longer list gives
    // how many there are.
    face = face_around(file, std::max(program->names.size(), program->numbers.size()));
    unit = program->unit;
  } else if (bytes.starts_with("%!") || bytes.starts_with('\x80')) {
    auto letters = Type1Letters::read(bytes);
    if (!letters) return std::nullopt;
    Outlines outlines;
    outlines.type1_ = std::make_shared<const Type1Letters>(std::move(*letters));
    return outlines;
  } else {
    hb_blob_t* blob = blob_of(with_sorted_tables(file));
    face = hb_face_create(blob, 0);
    hb_blob_destroy(blob);
  }
  if (!face) return std::nullopt;
  Outlines outlines;
  // HarfBuzz answers in the font's own units unless told otherwise: at 2048 to the em, 1024
  // becomes 0.5. A compact font brings its own unit, as the face around it has no table for that.
  // The 1u keeps a broken file from dividing by zero.
  outlines.scale_ = static_cast<float>(unit.value_or(1. / std::max(hb_face_get_upem(face), 1u)));
  // The font holds its own reference to the face, which is why the face can be released below.
  // Copies of Outlines share the font.
  outlines.font_ = {hb_font_create(face), hb_font_destroy};
  // Without them, HarfBuzz says that each letter is half as wide as high.
  hb_blob_t* widths = hb_face_reference_table(face, HB_TAG('h', 'm', 't', 'x'));
  outlines.tells_widths_ = hb_blob_get_length(widths) > 0;
  hb_blob_destroy(widths);
  hb_face_destroy(face);
  return outlines;
}

LetterShape Outlines::glyph(uint32_t number) const {
  return font_ ? drawn_glyph(font_.get(), number, scale_) : LetterShape();
}

double Outlines::advance(uint32_t number) const {
  if (!font_ || !tells_widths_) return 0;
  return scale_ * static_cast<double>(hb_font_get_glyph_h_advance(font_.get(), number));
}

LetterShape Outlines::glyph(std::string_view name) const {
  return type1_ ? type1_->letter(name) : LetterShape();
}

LetterShape Outlines::letter(char32_t character) const {
  if (!font_) return {};
  hb_codepoint_t glyph = 0;
  // Glyph 0 is the sign for missing letters, and counts as not found so that its box is not taken
  // for the letter.
  const bool known = hb_font_get_nominal_glyph(font_.get(), character, &glyph) && glyph != 0;
  return known ? this->glyph(glyph) : LetterShape();
}

std::map<char32_t, LetterShape> drawn_letters(const Reader& reader, const ShownFont& font,
                                              const std::map<char32_t, uint32_t>& codes,
                                              bool hinted) {
  std::map<char32_t, LetterShape> letters;
  const auto file = font.file(reader);
  const auto outlines = file ? Outlines::open(*file) : std::nullopt;
  const auto program = outlines ? FontProgram::read(*file) : std::nullopt;
  if (!program) return letters;
  const auto add = [&](char32_t character, uint32_t code, LetterShape shape) {
    // The document's width replaces that of the file, which may not tell any.
    shape.advance = static_cast<float>(font.width(code));
    if (program->slant != 0 || program->height != 1)
      for (LetterShape::Step& step : shape.steps)
        for (LetterShape::Point& at : step.points) {
          // Height comes first, and the slant then uses the new y: with height 0.5 and slant 0.2,
          // (0.1, 0.8) becomes (0.18, 0.4). The other way round, x would be 0.26.
          at.y *= static_cast<float>(program->height);
          at.x += static_cast<float>(program->slant) * at.y;
        }
    // Blanks and glyphs that could not be drawn have no steps, and are left out of the result.
    if (!shape.steps.empty()) letters.emplace(character, std::move(shape));
  };
  if (outlines->is_type1()) {
    const bool has_encoding = font.dictionary().get("Encoding") != nullptr;
    // "a.swash" is another letter.
    std::map<std::u32string, std::string_view> names;
    for (const std::string& name : program->names)
      if (name.find('.') == name.npos) names.emplace(glyph_text(name), name);
    for (const auto& [character, code] : codes) {
      // The document's name for the code goes first, then the program's own encoding if the
      // document has none. If the program lacks that name, a glyph whose name means the same
      // character is taken.
      std::string_view own = font.glyph_name(code);
      if (own.empty() && !has_encoding) own = program->encoded_name(code);
      const auto known = names.find({character});
      if (!own.empty() && program->names.contains(own))
        add(character, code, outlines->glyph(own));
      else if (known != names.end())
        add(character, code, outlines->glyph(known->second));
    }
    return letters;
  }
  // One map goes by what a name means, the other by the name itself. Both keep the first glyph of
  // duplicates, and the second only points to names that the program holds.
  std::map<std::u32string, uint32_t> named;
  std::map<std::string_view, uint32_t> names;
  for (const auto& [glyph, name] : program->names_of) {
    if (name.find('.') == name.npos) named.emplace(glyph_text(name), glyph);
    names.emplace(name, glyph);
  }
  // Gives the glyph's number in the file, or 0 if there is none.
  const auto find = [&](char32_t character, uint32_t code) -> uint32_t {
    if (font.kind() == ShownFont::Kind::Composite) {
      const uint32_t number = font.glyph_number(code);
      // Compact fonts list the numbers that their glyphs have in a collection.
      if (!std::string_view(*file).starts_with('\1') || !program->names.empty()) return number;
      const auto place = program->numbers.find(number);
      // The place in the list is the glyph: with numbers 0, 5 and 9, number 9 is glyph 2. A number
      // not listed gives 3, behind the last glyph.
      return static_cast<uint32_t>(std::distance(program->numbers.begin(), place));
    }
    const std::u32string_view encoded = font.encoded_text(code);
    // An encoded text of several letters can't be looked up as one, so the character asked for
    // takes its place.
    const uint32_t known_as = encoded.size() == 1 ? encoded[0] : character;
    // The first table that has the key wins, so the order matters: Unicode goes before the raw
    // code. Symbol fonts often keep their codes from 0xf000 on, where 0x41 is 0xf041.
    for (const auto& [table, key] : {std::pair(&program->unicode, known_as),
                                     {&program->unicode, uint32_t{character}},
                                     {&program->symbols, 0xf000 + code},
                                     {&program->symbols, code},
                                     {&program->mac, code}})
      if (const auto glyph = table->find(key); glyph != table->end()) return glyph->second;
    // Names that say nothing, such as "noteheads.s2", are still its names.
    if (const auto glyph = names.find(font.glyph_name(code)); glyph != names.end())
      return glyph->second;
    // Last of all, any glyph whose name means this character.
    const auto glyph = named.find({character});
    return glyph == named.end() ? 0 : glyph->second;
  };
  // Null when hints are not wanted or can't be had; the plain outlines are used then.
  const auto hints = hinted ? HintedLetters::open(*file) : nullptr;
  for (const auto& [character, code] : codes)
    if (const uint32_t glyph = find(character, code); glyph != 0)
      add(character, code, hints ? hints->glyph(glyph) : outlines->glyph(glyph));
  return letters;
}

}  // namespace pdf_editor::pdf::fonts
