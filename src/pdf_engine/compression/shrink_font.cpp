/*
 * Makes embedded fonts smaller, either by dropping glyphs that the document doesn't show or by
 * packing a Type 1 font better. find_glyphs walks the document once: FontLinks collects which
 * fonts use which program, then GlyphFinder turns the codes in Usage into letters and glyph
 * numbers. shrink_font works from that result and the stored stream alone, without a Reader.
 * trim_font needs no Usage, only the lengths that Type1Lengths reads. When a need can't be told
 * for certain, the answer is nothing, which has to be taken as "keep the font whole".
 */
#include "pdf_engine/compression/shrink_font.h"

#include <algorithm>

#include "pdf_engine/fonts/compact_font.h"
#include "pdf_engine/fonts/compact_type1.h"
#include "pdf_engine/fonts/encodings.h"
#include "pdf_engine/fonts/font_program.h"
#include "pdf_engine/fonts/glyph_names.h"
#include "pdf_engine/fonts/outlines.h"
#include "pdf_engine/fonts/shown_font.h"
#include "pdf_engine/fonts/trim_type1.h"
#include "pdf_engine/fonts/true_type.h"
#include "pdf_engine/save/rewrite.h"

namespace pdf_editor::compression {

using pdf::Dictionary;
using pdf::FetchedObject;
using pdf::Object;
using pdf::Reader;
using pdf::Reference;
using pdf::SourceBytes;
using pdf::save::NewStream;
namespace true_type = pdf::fonts::true_type;

namespace {

/// Which fonts show the letters of which font programs.
struct FontLinks {
  struct Font {
    Reference id;
    Dictionary dictionary;
    /// It has no number of its own: `id` is the composite font that it belongs to.
    bool is_inside = false;
  };
  std::unordered_map<Reference, std::vector<Font>> fonts;            ///< of each program
  std::unordered_map<Reference, std::vector<Reference>> composites;  ///< of each descendant
  /// Programs and fonts that a dictionary without a number of its own uses: nobody can follow that.
  std::unordered_set<Reference> unclear;

  /// `id` is the object's number, and `composite` that of the font around it.
  void read(const Reader& reader, const Object& value, std::optional<Reference> id,
            std::optional<Reference> composite = {}) {
    // Reads only what is written inside one object. A reference is neither an array nor a
    // dictionary and ends the descent; its target gets a call of its own from find_glyphs. So the
    // recursion follows nesting, not links, and can't run in circles.
    if (const auto* elements = value.array()) {
      for (const pdf::Spanned& element : *elements)
        read(reader, element.value, std::nullopt, composite);
      return;
    }
    const Dictionary* dictionary = value.dictionary();
    if (!dictionary) return;
    if (const Object* known = dictionary->get("FontDescriptor")) {
      const auto descriptor = reader.resolve_dictionary(*known);
      // TrueType programs are under FontFile2 and compact ones under FontFile3. Type 1 programs
      // under FontFile are not collected here; trim_font handles them without a list of glyphs.
      auto program = descriptor ? descriptor->reference("FontFile2") : std::nullopt;
      if (descriptor && !program) program = descriptor->reference("FontFile3");
      if (program && (id || composite))
        fonts[*program].push_back({id ? *id : *composite, *dictionary, !id});
      else if (program)
        unclear.insert(*program);
    }
    for (const pdf::DictEntry& entry : dictionary->entries) {
      const bool descends = entry.key == "DescendantFonts";
      if (descends) {
        // The list may be an object of its own, so it is resolved here, where the number of the
        // composite font is still known.
        const Object list = reader.resolve(entry.value);
        if (const auto* parts = list.array())
          for (const pdf::Spanned& part : *parts)
            if (const Reference* to = part.value.reference()) {
              if (id)
                composites[*to].push_back(*id);
              else
                unclear.insert(*to);
            }
      }
      // Nested values have no number of their own. Only below DescendantFonts is the composite
      // font's number handed on, so that a font written straight into that list can still be
      // traced to it.
      read(reader, entry.value, std::nullopt, descends ? id : std::nullopt);
    }
  }
};

class GlyphFinder {
 public:
  GlyphFinder(const Reader& reader, const Usage& usage, const FontLinks& links)
      : reader_(reader), usage_(usage), links_(links) {
    // A form may be filled with any letter later.
    Object value(reader.trailer());
    // Goes down from the trailer to the fonts in the form's default resources. When a step is
    // missing, `value` becomes null and no form font is noted.
    for (std::string_view key : {"Root", "AcroForm", "DR", "Font"})
      value = value.dictionary() ? reader.resolve(*value.dictionary(), key) : Object();
    value.collect_references(form_fonts_);
  }

  // Gathers the needs of all fonts that share the program. One font that can't be followed spoils
  // the whole answer, since its glyphs might be the ones dropped. `program` must be a key of
  // links_.fonts, or at() throws.
  std::optional<KeptGlyphs> find(Reference program) const {
    KeptGlyphs kept;
    if (links_.unclear.contains(program)) return std::nullopt;
    for (const FontLinks::Font& font : links_.fonts.at(program))
      if (!add(font, kept)) return std::nullopt;
    return kept;
  }

 private:
  bool is_fixed(Reference font) const {
    return usage_.whole_fonts.contains(font) || links_.unclear.contains(font) ||
           std::ranges::find(form_fonts_, font) != form_fonts_.end();
  }

  // Adds what one font shows: letters with code, text and name for fonts with one byte a letter,
  // glyph numbers for descendants of composite fonts. On false, `kept` may be half filled, so the
  // caller must not use it.
  bool add(const FontLinks::Font& font, KeptGlyphs& kept) const {
    const Reference id = font.id;
    if (is_fixed(id)) return false;
    const Object kind = reader_.resolve(font.dictionary, "Subtype");
    if (kind.is_name("TrueType") || kind.is_name("Type1") || kind.is_name("MMType1")) {
      kept.fonts.push_back(id);
      const auto codes = usage_.codes.find(id);
      // A font without any shown codes asks for no letters, but it is no reason to give up on the
      // program.
      if (codes == usage_.codes.end()) return true;
      const auto shown = pdf::fonts::ShownFont::read(reader_, Object(id));
      if (!shown) return false;
      for (uint32_t code : codes->second)
        kept.letters.push_back({static_cast<uint8_t>(code),
                                std::u32string(shown->encoded_text(code)),
                                std::string(shown->glyph_name(code))});
      return true;
    }
    // A font inside its composite font already carries that font's number. One with a number of
    // its own may serve several composite fonts, and each of them must pass. With none known,
    // nobody can say what it shows.
    std::vector<Reference> composites{id};
    if (const auto known = links_.composites.find(id); !font.is_inside)
      composites = known == links_.composites.end() ? std::vector<Reference>() : known->second;
    if (!kind.is_name("CIDFontType2") || composites.empty()) return false;

    const Object map = reader_.resolve(font.dictionary, "CIDToGIDMap");
    std::optional<SourceBytes> glyphs;  // two bytes for each code
    // Without a map, or with Identity, the code itself is the glyph number and `glyphs` stays
    // empty.
    if (!map.is_null() && !map.is_name("Identity")) {
      const Object* stream = font.dictionary.get("CIDToGIDMap");
      if (!stream->reference()) return false;
      const auto object = reader_.get_object(*stream->reference());
      if (!object || !object->is_stream) return false;
      auto data = reader_.stream_data(*object);
      if (!data) return false;
      glyphs = std::move(*data);
    }
    for (Reference composite : composites) {
      const auto top = reader_.get_object(composite);
      if (!top || !top->dictionary() || is_fixed(composite)) return false;
      const Object encoding = reader_.resolve(*top->dictionary(), "Encoding");
      // With these two encodings the code is the character number itself, so it can index the map
      // directly. Another encoding would need its own table first.
      if (!encoding.is_name("Identity-H") && !encoding.is_name("Identity-V")) return false;
      kept.fonts.push_back(composite);
      const auto codes = usage_.codes.find(composite);
      if (codes == usage_.codes.end()) continue;
      for (uint32_t code : codes->second) {
        // Code 5 reads bytes 10 and 11, so the map needs at least 12 bytes. A code past its end
        // gives glyph 0, which shrink_font keeps anyway.
        const uint32_t glyph = !glyphs ? code
                               : 2 * size_t{code} + 2 <= glyphs->size()
                                   ? true_type::read16(*glyphs, 2 * size_t{code})
                                   : 0;
        if (glyph <= UINT16_MAX) kept.glyphs.insert(static_cast<uint16_t>(glyph));
      }
    }
    return true;
  }

  const Reader& reader_;
  const Usage& usage_;
  const FontLinks& links_;
  std::vector<Reference> form_fonts_;
};

/// Finds the glyphs of letters with one byte, as any reader may.
class LetterFinder {
 public:
  explicit LetterFinder(const pdf::fonts::FontProgram& font) : font_(font) {}

  /// False when no way leads to the letter that is certain for all readers.
  bool add(const KeptGlyphs::Letter& letter, pdf::fonts::GlyphSet& glyphs) {
    // Glyph 0 stands for a missing letter, so a map that leads there counts as no find.
    const auto keep = [&](const auto& map, char32_t key) {
      const auto found = map.find(key);
      if (found == map.end() || found->second == 0) return false;
      glyphs.insert(found->second);
      return true;
    };
    // Readers look in different ways, so the glyphs from all the ways below are kept, and
    // `is_known` only tells whether a certain one succeeded. Returning at the first find would
    // drop glyphs that another reader shows.
    bool is_known = false;
    if (!letter.name.empty())
      for (const auto& [glyph, name] : font_.names_of)
        if (name == letter.name) {
          glyphs.insert(static_cast<uint16_t>(glyph));
          is_known = needs_names_ = true;
        }
    // Looks in the Unicode map and, by way of the MacRoman code, in the Mac map. A find in the
    // symbol map is kept too, but doesn't make the letter known.
    const auto character = [&](char32_t wanted) {
      bool known = keep(font_.unicode, wanted);
      keep(font_.symbols, wanted);
      const auto& mac = *pdf::fonts::find_encoding("MacRomanEncoding");
      for (uint32_t code = 0; code < mac.size(); ++code)
        if (mac[code] == wanted && keep(font_.mac, code)) known = true;
      return known;
    };
    if (letter.text.size() == 1) {
      if (character(letter.text[0])) is_known = true;
      for (const auto& [one, other] : same_names) {
        if (letter.text[0] == one && character(other)) is_known = true;
        if (letter.text[0] == other && character(one)) is_known = true;
      }
      // A space draws nothing, so a font without a glyph for it is no obstacle.
      if (letter.text == U" ") is_known = true;
    }
    // These are guesses for readers that go by another encoding. What they find is kept, but the
    // result is ignored, so a guess alone can't make the letter known.
    for (std::string_view name : {"StandardEncoding", "WinAnsiEncoding", "MacRomanEncoding"})
      if (const char32_t other = (*pdf::fonts::find_encoding(name))[letter.code]) character(other);
    bool has_code = keep(font_.mac, letter.code);
    keep(font_.unicode, letter.code);
    // Symbol fonts often have their letters at an offset: code 0x41 may be at 0xF041.
    for (char32_t page : {0, 0xf000, 0xf100, 0xf200})
      if (keep(font_.symbols, page + letter.code)) has_code = true;
    // A find by the bare code counts only when the document gives no name. With a name, the glyph
    // at that code may be a different letter.
    return is_known || (letter.name.empty() && has_code);
  }
  /// Some letters are found by the names of their glyphs.
  bool needs_names() const { return needs_names_; }

 private:
  /// Characters that fonts and encodings take for each other.
  static constexpr std::pair<char32_t, char32_t> same_names[] = {
      {0xB5, 0x3BC},  {0x394, 0x2206}, {0x3A9, 0x2126}, {0x2044, 0x2215},
      {0xB7, 0x2219}, {' ', 0xA0},     {'-', 0xAD},     {0xAF, 0x2C9}};
  const pdf::fonts::FontProgram& font_;
  bool needs_names_ = false;
};

/// Of a compact font, which knows its glyphs by their names.
std::optional<NewStream> shrink_compact_font(const KeptGlyphs& kept, const SourceBytes& font,
                                             size_t old_size) {
  const auto program = pdf::fonts::FontProgram::read(font);
  // Glyphs are chosen by name here, so a request by glyph number, as composite fonts make it, is
  // turned down.
  if (!program || program->names_of.empty() || !kept.glyphs.empty()) return std::nullopt;
  std::map<std::u32string, std::vector<uint32_t>> by_text;
  for (const auto& [glyph, name] : program->names_of)
    by_text[pdf::fonts::glyph_text(name)].push_back(glyph);
  std::set<uint32_t> glyphs{0};
  for (const KeptGlyphs::Letter& letter : kept.letters) {
    const size_t before = glyphs.size();
    // The font's own encoding can name the glyph as well, which helps when the document gives no
    // name.
    const auto own = program->encoding.find(letter.code);
    bool is_known = letter.text == U" ";
    for (const auto& [glyph, name] : program->names_of)
      if (name == letter.name || (own != program->encoding.end() && name == own->second))
        glyphs.insert(glyph), is_known = true;
    const auto add = [&](const std::u32string& text) {
      const auto found = text.empty() ? by_text.end() : by_text.find(text);
      if (found == by_text.end()) return false;
      glyphs.insert(found->second.begin(), found->second.end());
      return true;
    };
    if (add(letter.text)) is_known = true;
    for (std::string_view name : {"StandardEncoding", "WinAnsiEncoding", "MacRomanEncoding"})
      add({(*pdf::fonts::find_encoding(name))[letter.code]});
    // Gives up when no sure way led to the letter and the guesses added nothing new either.
    if (!is_known && glyphs.size() == before) return std::nullopt;
  }
  auto smaller = pdf::fonts::keep_glyphs(font, glyphs);
  if (!smaller) return std::nullopt;
  const SourceBytes bytes = SourceBytes::own(std::move(*smaller));
  NewStream result = pdf::save::pack(bytes);
  // A gain of a tenth or less is not worth it: for 1000 stored bytes, 899 pass and 900 don't.
  if (result.data.size() * 10 >= old_size * 9) return std::nullopt;
  // A letter may be made of others.
  const auto old = pdf::fonts::Outlines::open(font), now = pdf::fonts::Outlines::open(bytes);
  // The same glyph number is looked up in both fonts, so keep_glyphs must not renumber. `old &&
  // now` has to be tested before this runs, because it dereferences both.
  const auto is_same = [&](uint32_t glyph) {
    return old->glyph(glyph).steps == now->glyph(glyph).steps;
  };
  return old && now && std::ranges::all_of(glyphs, is_same) ? std::optional(std::move(result))
                                                            : std::nullopt;
}

}  // namespace

std::unordered_map<Reference, KeptGlyphs> find_glyphs(const Reader& reader, const Usage& usage) {
  std::unordered_map<Reference, KeptGlyphs> result;
  // If uses may be missing from `usage`, no glyph can be called unused. The empty map then names
  // no program to shrink, just as it does when the walk below fails.
  if (!usage.complete) return result;
  FontLinks links;
  const auto visited = pdf::save::visit_reachable_objects(
      reader, [&](const FetchedObject& object) -> Result<void, pdf::save::RewriteError> {
        links.read(reader, object.value, object.id);
        return {};
      });
  if (!visited) return result;
  const GlyphFinder finder(reader, usage, links);
  for (const auto& [program, fonts] : links.fonts)
    if (auto kept = finder.find(program)) result.emplace(program, std::move(*kept));
  return result;
}

std::optional<NewStream> shrink_font(const KeptGlyphs& kept,
                                     const pdf::save::StoredStream& stream) {
  if (!stream.filters) return std::nullopt;
  const auto program = pdf::undo_filters(stream.data, *stream.filters);
  if (!program || program->damaged || !program->picture_filter.empty()) return std::nullopt;
  const std::string_view font = program->data;
  // The first bytes tell the format: compact fonts begin with their major version 1, TrueType
  // fonts with 0x00010000 or `true`. The length 4 in the next test is needed because that text
  // begins with a zero byte.
  if (font.starts_with('\1'))
    return shrink_compact_font(kept, SourceBytes::own(std::string(font)), stream.data.size());
  if (!font.starts_with(std::string_view("\0\1\0\0", 4)) && !font.starts_with("true"))
    return std::nullopt;
  const auto tables = true_type::read_tables(font);
  if (!tables) return std::nullopt;

  // A copy, because the letters add their glyphs to it while `kept` stays untouched.
  pdf::fonts::GlyphSet glyphs = kept.glyphs;
  glyphs.insert(0);  // for what is missing
  std::vector<pdf::fonts::FontTable> extra;
  if (!kept.letters.empty()) {
    const auto names = pdf::fonts::FontProgram::read(font);
    // Without a map of characters, readers look for letters by the names of their glyphs.
    if (!names || (names->unicode.empty() && names->symbols.empty() && names->mac.empty()))
      return std::nullopt;
    LetterFinder finder(*names);
    for (const KeptGlyphs::Letter& letter : kept.letters)
      if (!finder.add(letter, glyphs)) return std::nullopt;
    // Letters that were found by glyph name can only be found again if the names, which are in
    // `post`, go along.
    if (const auto post = true_type::table(*tables, "post"); finder.needs_names() && !post.empty())
      extra.push_back({"post", std::string(post)});
  }
  if (kept.letters.empty()) {
    // Composite fonts don't need the map, but some readers take their texts from it.
    pdf::fonts::CharacterMap characters;
    // Only characters whose glyph is kept go into the new map. If the font can't be read here, no
    // map is added, and that is no failure.
    if (const auto known = pdf::fonts::FontProgram::read(font))
      for (const auto& [character, glyph] : known->unicode)
        if (glyphs.contains(glyph)) characters.emplace(character, glyph);
    if (!characters.empty()) extra.push_back({"cmap", pdf::fonts::character_table(characters)});
  }
  auto subset = pdf::fonts::subset_true_type(font, glyphs, std::move(extra));
  if (!subset) return std::nullopt;
  // Taken before the next line moves the subset away. Length1 is the size of the unpacked font, so
  // the old value no longer fits.
  const std::string length = std::to_string(subset->size());
  NewStream result = pdf::save::pack(SourceBytes::own(std::move(*subset)));
  if (result.data.size() * 10 >= stream.data.size() * 9) return std::nullopt;
  result.entries.push_back({"Length1", length});
  return result;
}

std::optional<Type1Lengths> Type1Lengths::read(const Reader& reader, const FetchedObject& stream) {
  const auto length = [&](std::string_view key) {
    return reader.resolve(*stream.dictionary(), key).integer().value_or(0);
  };
  const int64_t clear = length("Length1"), secret = length("Length2");
  // A missing length counts as 0. TrueType streams have Length1 but no Length2, so they end here
  // as well.
  if (clear <= 0 || secret <= 0) return std::nullopt;
  return Type1Lengths{static_cast<size_t>(clear), static_cast<size_t>(secret)};
}

std::optional<NewStream> trim_font(const Type1Lengths& lengths,
                                   const pdf::save::StoredStream& stream) {
  if (!stream.filters) return std::nullopt;
  const auto program = pdf::undo_filters(stream.data, *stream.filters);
  if (!program || program->damaged || !program->picture_filter.empty()) return std::nullopt;
  const std::string_view font = program->data;
  // Subtracting avoids a sum that could overflow. Of 100 bytes with `clear` 60, a `secret` of 50
  // is refused because only 40 are left; with 40, `end` is simply empty.
  if (lengths.clear > font.size() || lengths.secret > font.size() - lengths.clear)
    return std::nullopt;
  // The compact format is tried first. It has no clear and secret parts, so the lengths are
  // emptied, and it belongs under FontFile3, which `new_key` asks for. If it comes out no smaller
  // than the stored stream, the trimming below gets its turn.
  if (auto compact = pdf::fonts::compact_type1(font)) {
    NewStream result = pdf::save::pack(SourceBytes::own(std::move(*compact)));
    if (result.data.size() < stream.data.size()) {
      result.entries.push_back({"Subtype", "/Type1C"});
      for (std::string_view key : {"Length1", "Length2", "Length3"})
        result.entries.push_back({key, {}});
      result.new_key = {"FontFile", "FontFile3"};
      return result;
    }
  }
  const std::string_view clear = font.substr(0, lengths.clear),
                         end = font.substr(lengths.clear + lengths.secret);
  const auto secret = pdf::fonts::trim_type1(clear, font.substr(lengths.clear, lengths.secret));
  if (!secret) return std::nullopt;
  NewStream result =
      pdf::save::pack(SourceBytes::own(std::string(clear) + *secret + std::string(end)));
  // Any gain is enough here, while shrink_font asks for more than a tenth.
  if (result.data.size() >= stream.data.size()) return std::nullopt;
  // Only the secret part was changed, so Length1 and Length3 still hold.
  result.entries.push_back({"Length2", std::to_string(secret->size())});
  return result;
}

}  // namespace pdf_editor::compression
