/*
 * Gives fonts that share a /BaseFont names of their own, by way of an incremental update to the
 * file. A first pass over the live objects sorts the fonts by name into embedded and plain ones
 * and notes the names in `used`; only then are names changed, because a new one must clash with
 * none in the file. Embedded fonts get a numbered ending, the others a name that means the same
 * face, and only when their encodings differ.
 */
#include "pdf_engine/fonts/distinct_names.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <vector>

#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf::fonts {
namespace {

struct Member {
  Reference id;
  std::string tag;       ///< "ABCDEF+", or empty
  std::string encoding;  ///< equal for fonts with the same encoding
};
using Groups = std::map<std::string, std::vector<Member>>;

/// Names that mean the same face to every reader, for fonts that are not embedded.
constexpr std::array<std::array<std::string_view, 3>, 12> equivalent_names = {{
    {"Helvetica", "Arial", "ArialMT"},
    {"Helvetica-Bold", "Arial,Bold", "Arial-BoldMT"},
    {"Helvetica-Oblique", "Arial,Italic", "Arial-ItalicMT"},
    {"Helvetica-BoldOblique", "Arial,BoldItalic", "Arial-BoldItalicMT"},
    {"Times-Roman", "TimesNewRoman", "TimesNewRomanPSMT"},
    {"Times-Bold", "TimesNewRoman,Bold", "TimesNewRomanPS-BoldMT"},
    {"Times-Italic", "TimesNewRoman,Italic", "TimesNewRomanPS-ItalicMT"},
    {"Times-BoldItalic", "TimesNewRoman,BoldItalic", "TimesNewRomanPS-BoldItalicMT"},
    {"Courier", "CourierNew", "CourierNewPSMT"},
    {"Courier-Bold", "CourierNew,Bold", "CourierNewPS-BoldMT"},
    {"Courier-Oblique", "CourierNew,Italic", "CourierNewPS-ItalicMT"},
    {"Courier-BoldOblique", "CourierNew,BoldItalic", "CourierNewPS-BoldItalicMT"},
}};

// Counts the tag with its plus sign: "ABCDEF+Arial" gives 7, "Arial" gives 0. Asking for 8
// characters first keeps name[6] in range and leaves at least one character for the name itself.
size_t tag_length(std::string_view name) {
  bool tagged = name.size() >= 8 && name[6] == '+' &&
                std::ranges::all_of(name.substr(0, 6), [](char c) { return c >= 'A' && c <= 'Z'; });
  return tagged ? 7 : 0;
}

// A missing /Type is let pass, a missing /Subtype is not, and is_embedded relies on that. Type3
// fonts and the descendants of Type0 fonts are left out.
bool is_font(const Dictionary& dictionary) {
  const Object* type = dictionary.get("Type");
  const Object* subtype = dictionary.get("Subtype");
  if ((type && !type->is_name("Font")) || !subtype) return false;
  return subtype->is_name("Type1") || subtype->is_name("Type0") || subtype->is_name("MMType1") ||
         subtype->is_name("TrueType");
}

// A Type0 font has no descriptor itself, so its first descendant is asked instead. is_font must
// have accepted the dictionary before, as /Subtype is used here without a check.
bool is_embedded(const Reader& reader, const Dictionary& font) {
  std::optional<Dictionary> holder = font;
  if (font.get("Subtype")->is_name("Type0")) {
    Object descendants = reader.resolve(font, "DescendantFonts");
    const auto* list = descendants.array();
    if (!list || list->empty()) return false;
    holder = reader.resolve_dictionary(list->front().value);
  }
  const Object* value = holder ? holder->get("FontDescriptor") : nullptr;
  auto descriptor = value ? reader.resolve_dictionary(*value) : std::nullopt;
  return descriptor && (descriptor->find("FontFile") || descriptor->find("FontFile2") ||
                        descriptor->find("FontFile3"));
}

/// Two encodings written at different places count as different, even when they say the same.
std::string encoding_of(const Reader& reader, const FetchedObject& font) {
  const Object* value = font.dictionary()->get("Encoding");
  if (!value) return "";
  Object resolved = reader.resolve(*value);
  if (const std::string* name = resolved.name()) return "/" + decode_name(*name);
  if (resolved.is_null()) return "";
  // A shared encoding object is told by its reference. One written inside the font has no number,
  // so the font's own id stands for it and equals that of no other font.
  return write::write_reference(value->reference() ? *value->reference() : font.id);
}

}  // namespace

std::optional<SourceBytes> make_font_names_distinct(const SourceBytes& file,
                                                    const std::string& password) {
  auto reader = Reader::open(file, {.password = password});
  if (!reader) return std::nullopt;
  auto update = update::IncrementalUpdate::open(*reader);
  if (!update) return std::nullopt;

  std::set<std::string> used;
  Groups embedded, plain;
  for (Reference id : reader->live_object_ids()) {
    auto object = reader->get_object(id);
    if (!object || object->is_stream || !object->dictionary() || !is_font(*object->dictionary()))
      continue;
    Object base_font = reader->resolve(*object->dictionary(), "BaseFont");
    if (!base_font.name()) continue;
    std::string name = decode_name(*base_font.name());
    size_t tag = tag_length(name);
    std::string base = name.substr(tag);
    used.insert(base);
    Groups& groups = is_embedded(*reader, *object->dictionary()) ? embedded : plain;
    groups[base].push_back({id, name.substr(0, tag), encoding_of(*reader, *object)});
  }

  auto rename = [&](const Member& member, const std::string& name) {
    used.insert(name);
    update->set_value(member.id, {"BaseFont"}, write::write_name(member.tag + name));
  };
  // The first font keeps its name: three that share "Foo" become "Foo", "Foo,S2" and "Foo,S3".
  // Nothing raises the number after a rename; it moves on because the name just given is now in
  // `used`. Fonts whose tags differ are in one group too, and keep their tags.
  for (const auto& [base, members] : embedded)
    for (size_t i = 1, number = 2; i < members.size(); ++i) {
      while (used.contains(fmt::format("{},S{}", base, number))) ++number;
      rename(members[i], fmt::format("{},S{}", base, number));
    }
  for (const auto& [base, members] : plain) {
    auto row = std::ranges::find_if(equivalent_names, [&](const auto& names) {
      return std::ranges::find(names, base) != names.end();
    });
    if (row == equivalent_names.end()) continue;
    for (const Member& member : members) {
      // Fonts with the encoding of the first go on sharing its name. Each other one takes the
      // first free name of the row, so a row has at most two to give, and a font that finds none
      // stays as it is.
      if (member.encoding == members.front().encoding) continue;
      auto name = std::ranges::find_if(
          *row, [&](std::string_view candidate) { return !used.contains(std::string(candidate)); });
      if (name != row->end()) rename({member.id, "", ""}, std::string(*name));
    }
  }
  if (update->empty()) return std::nullopt;
  auto result = std::move(*update).finish();
  if (!result) return std::nullopt;
  return SourceBytes::own(result->bytes.to_string());
}

}  // namespace pdf_editor::pdf::fonts
