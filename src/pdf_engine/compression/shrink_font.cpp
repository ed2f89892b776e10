#include "pdf_engine/compression/shrink_font.h"

#include <algorithm>

#include "pdf_engine/fonts/encodings.h"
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

/// Which objects use which, from the font program up to the fonts that pages name.
struct FontLinks {
  std::unordered_map<Reference, std::vector<Reference>> descriptors;  ///< of each program
  std::unordered_map<Reference, std::vector<Reference>> fonts;        ///< of each descriptor
  std::unordered_map<Reference, std::vector<Reference>> composites;   ///< of each descendant
  /// Objects that a dictionary without a number of its own uses: nobody can follow that.
  std::unordered_set<Reference> unclear;

  void read(const Reader& reader, const Object& value, std::optional<Reference> id) {
    if (const auto* elements = value.array()) {
      for (const pdf::Spanned& element : *elements) read(reader, element.value, std::nullopt);
    } else if (const Dictionary* dictionary = value.dictionary()) {
      const auto link = [&](const Reference* to, auto& links) {
        if (to && id)
          links[*to].push_back(*id);
        else if (to)
          unclear.insert(*to);
      };
      for (const pdf::DictEntry& entry : dictionary->entries) {
        if (entry.key == "FontFile2") link(entry.value.reference(), descriptors);
        if (entry.key == "FontDescriptor") link(entry.value.reference(), fonts);
        if (entry.key == "DescendantFonts") {
          const Object list = reader.resolve(entry.value);
          if (const auto* parts = list.array())
            for (const pdf::Spanned& part : *parts) link(part.value.reference(), composites);
        }
        read(reader, entry.value, std::nullopt);
      }
    }
  }
};

class GlyphFinder {
 public:
  GlyphFinder(const Reader& reader, const Usage& usage, const FontLinks& links)
      : reader_(reader), usage_(usage), links_(links) {
    // A form may be filled with any letter later.
    Object value(reader.trailer());
    for (std::string_view key : {"Root", "AcroForm", "DR", "Font"})
      value = value.dictionary() ? reader.resolve(*value.dictionary(), key) : Object();
    value.collect_references(form_fonts_);
  }

  std::optional<KeptGlyphs> find(Reference program) const {
    KeptGlyphs kept;
    if (links_.unclear.contains(program)) return std::nullopt;
    for (Reference descriptor : links_.descriptors.at(program)) {
      const auto fonts = links_.fonts.find(descriptor);
      if (links_.unclear.contains(descriptor)) return std::nullopt;
      if (fonts == links_.fonts.end()) continue;
      for (Reference font : fonts->second)
        if (!add(font, kept)) return std::nullopt;
    }
    return kept.fonts.empty() ? std::nullopt : std::optional(std::move(kept));
  }

 private:
  bool is_fixed(Reference font) const {
    return usage_.whole_fonts.contains(font) || links_.unclear.contains(font) ||
           std::ranges::find(form_fonts_, font) != form_fonts_.end();
  }

  bool add(Reference id, KeptGlyphs& kept) const {
    const auto font = reader_.get_object(id);
    if (!font || !font->dictionary() || is_fixed(id)) return false;
    const Object kind = reader_.resolve(*font->dictionary(), "Subtype");
    if (kind.is_name("TrueType")) {
      kept.single_bytes = true;
      kept.fonts.push_back(id);
      return has_plain_encoding(*font->dictionary());
    }
    const auto composites = links_.composites.find(id);
    if (!kind.is_name("CIDFontType2") || composites == links_.composites.end()) return false;

    const Object map = reader_.resolve(*font->dictionary(), "CIDToGIDMap");
    std::optional<SourceBytes> glyphs;  // two bytes for each code
    if (!map.is_null() && !map.is_name("Identity")) {
      const Object* stream = font->dictionary()->get("CIDToGIDMap");
      const auto object = stream->reference() ? reader_.get_object(*stream->reference())
                                              : Result<FetchedObject, pdf::ReadError>(*font);
      auto data = object && object->is_stream
                      ? reader_.stream_data(*object)
                      : Result<SourceBytes, pdf::ReadError>(Err(pdf::ReadError()));
      if (!data) return false;
      glyphs = std::move(*data);
    }
    for (Reference composite : composites->second) {
      const auto top = reader_.get_object(composite);
      if (!top || !top->dictionary() || is_fixed(composite)) return false;
      const Object encoding = reader_.resolve(*top->dictionary(), "Encoding");
      if (!encoding.is_name("Identity-H") && !encoding.is_name("Identity-V")) return false;
      kept.fonts.push_back(composite);
      const auto codes = usage_.codes.find(composite);
      if (codes == usage_.codes.end()) continue;
      for (uint32_t code : codes->second) {
        const uint32_t glyph = !glyphs ? code
                               : 2 * size_t{code} + 2 <= glyphs->size()
                                   ? true_type::read16(*glyphs, 2 * size_t{code})
                                   : 0;
        if (glyph <= UINT16_MAX) kept.glyphs.insert(static_cast<uint16_t>(glyph));
      }
    }
    return true;
  }

  bool has_plain_encoding(const Dictionary& font) const {
    const Object encoding = reader_.resolve(font, "Encoding");
    if (const Dictionary* own = encoding.dictionary()) return !own->find("Differences");
    return encoding.is_null() || (encoding.name() && pdf::fonts::find_encoding(*encoding.name()));
  }

  const Reader& reader_;
  const Usage& usage_;
  const FontLinks& links_;
  std::vector<Reference> form_fonts_;
};

/// Characters above U+00FF that the usual encodings with one byte can name.
constexpr char32_t named_characters[] = {
    0x131,  0x141,  0x142,  0x152,  0x153,  0x160,  0x161,  0x178,  0x17D,  0x17E,  0x192,
    0x2C6,  0x2C7,  0x2C9,  0x2D8,  0x2D9,  0x2DA,  0x2DB,  0x2DC,  0x2DD,  0x3A9,  0x3BC,
    0x3C0,  0x2013, 0x2014, 0x2018, 0x2019, 0x201A, 0x201C, 0x201D, 0x201E, 0x2020, 0x2021,
    0x2022, 0x2026, 0x2030, 0x2032, 0x2039, 0x203A, 0x2044, 0x20AC, 0x2122, 0x2126, 0x2202,
    0x2206, 0x220F, 0x2211, 0x2212, 0x2215, 0x2219, 0x221A, 0x221E, 0x222B, 0x2248, 0x2260,
    0x2264, 0x2265, 0x25CA, 0xF8FF, 0xFB01, 0xFB02, 0xFFFD};

bool can_be_named(const true_type::CharacterTable& map, char32_t character) {
  if (character < 0x100) return true;
  if (map.platform == 3 && map.encoding == 0) return character >= 0xF000 && character < 0xF300;
  return map.platform != 1 &&
         std::ranges::find(named_characters, character) != std::end(named_characters);
}

}  // namespace

std::unordered_map<Reference, KeptGlyphs> find_glyphs(const Reader& reader, const Usage& usage) {
  std::unordered_map<Reference, KeptGlyphs> result;
  if (!usage.complete) return result;
  FontLinks links;
  const auto visited = pdf::save::visit_reachable_objects(
      reader, [&](const FetchedObject& object) -> Result<void, pdf::save::RewriteError> {
        links.read(reader, object.value, object.id);
        return {};
      });
  if (!visited) return result;
  const GlyphFinder finder(reader, usage, links);
  for (const auto& [program, descriptors] : links.descriptors)
    if (auto kept = finder.find(program)) result.emplace(program, std::move(*kept));
  return result;
}

std::optional<NewStream> shrink_font(const KeptGlyphs& kept,
                                     const pdf::save::StoredStream& stream) {
  if (!stream.filters) return std::nullopt;
  const auto program = pdf::undo_filters(stream.data, *stream.filters);
  if (!program || program->damaged || !program->picture_filter.empty()) return std::nullopt;
  const std::string_view font = program->data;
  if (!font.starts_with(std::string_view("\0\1\0\0", 4)) && !font.starts_with("true"))
    return std::nullopt;
  const auto tables = true_type::read_tables(font);
  if (!tables) return std::nullopt;

  pdf::fonts::GlyphSet glyphs = kept.glyphs;
  glyphs.insert(0);  // for what is missing
  std::vector<pdf::fonts::FontTable> extra;
  if (kept.single_bytes) {
    const auto maps = true_type::read_character_tables(true_type::table(*tables, "cmap"));
    // Without one, readers look for letters by the names of their glyphs.
    if (maps.empty()) return std::nullopt;
    for (const auto& map : maps)
      for (const auto& [character, glyph] : map.glyphs)
        if (can_be_named(map, character)) glyphs.insert(glyph);
    if (const auto names = true_type::table(*tables, "post"); !names.empty())
      extra.push_back({"post", std::string(names)});
  }
  auto subset = pdf::fonts::subset_true_type(font, glyphs, std::move(extra));
  if (!subset || subset->size() * 10 >= font.size() * 9) return std::nullopt;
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
  if (clear <= 0 || secret <= 0) return std::nullopt;
  return Type1Lengths{static_cast<size_t>(clear), static_cast<size_t>(secret)};
}

std::optional<NewStream> trim_font(const Type1Lengths& lengths,
                                   const pdf::save::StoredStream& stream) {
  if (!stream.filters) return std::nullopt;
  const auto program = pdf::undo_filters(stream.data, *stream.filters);
  if (!program || program->damaged || !program->picture_filter.empty()) return std::nullopt;
  const std::string_view font = program->data;
  if (lengths.clear > font.size() || lengths.secret > font.size() - lengths.clear)
    return std::nullopt;
  const std::string_view clear = font.substr(0, lengths.clear),
                         end = font.substr(lengths.clear + lengths.secret);
  const auto secret = pdf::fonts::trim_type1(clear, font.substr(lengths.clear, lengths.secret));
  if (!secret) return std::nullopt;
  NewStream result =
      pdf::save::pack(SourceBytes::own(std::string(clear) + *secret + std::string(end)));
  if (result.data.size() >= stream.data.size()) return std::nullopt;
  result.entries.push_back({"Length2", std::to_string(secret->size())});
  return result;
}

}  // namespace pdf_editor::compression
