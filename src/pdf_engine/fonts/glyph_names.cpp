/*
 * Turns a glyph's name into the text it shows. glyph_text cuts off the variant's suffix and asks
 * part_text for the whole name, then for its parts between underscores. part_text looks into a
 * table made of both lists, and reads names like "uni0104" or "u1F600" as numbers if the table
 * does not have them.
 */
#include "pdf_engine/fonts/glyph_names.h"

#include <optional>
#include <unordered_map>

#include "foundation/read_number.h"
#include "foundation/split.h"

namespace pdf_editor::pdf::fonts {

using foundation::take_until;

namespace {

constexpr std::string_view list =
#include "glyph_names.inc"
    ;

/// Signs of TeX's fonts that the list does not have.
constexpr std::string_view tex_signs = R"(
angbracketleft;27E8
angbracketright;27E9
arrowbothv;2195
arrowdblbothv;21D5
arrowleftbothalf;21BD
arrowlefttophalf;21BC
arrownortheast;2197
arrownorthwest;2196
arrowrightbothalf;21C1
arrowrighttophalf;21C0
arrowsoutheast;2198
arrowsouthwest;2199
bardbl;2016
ceilingleft;2308
ceilingright;2309
circlecopyrt;25EF
circledivide;2298
circledot;2299
circleminus;2296
coproduct;2210
diamondmath;22C4
epsilon1;03F5
equivasymptotic;224D
flat;266D
floorleft;230A
floorright;230B
follows;227B
followsequal;2AB0
greatermuch;226B
Ifractur;2111
intersectionsq;2293
latticetop;22A4
lessmuch;226A
lscript;2113
mapsto;21A6
natural;266E
owner;220B
pi1;03D6
precedesequal;2AAF
prime;2032
Rfractur;211C
rho1;03F1
sharp;266F
similarequal;2243
star;22C6
subsetsqequal;2291
supersetsqequal;2292
triangle;25B3
triangleinv;25BD
triangleleft;25C1
triangleright;25B7
turnstileleft;22A2
turnstileright;22A3
unionmulti;228E
unionsq;2294
visiblespace;2423
wreathproduct;2240
)";

// Nothing for values that are no characters: those above 10FFFF and the surrogates D800 to DFFF.
std::optional<char32_t> read_hex(std::string_view digits) {
  const auto value = foundation::read_number<uint32_t>(digits, 16);
  if (!value || *value > 0x10ffff || (*value >= 0xd800 && *value < 0xe000)) return std::nullopt;
  return *value;
}

using Names = std::unordered_map<std::string_view, std::u32string>;

Names read_names() {
  // The keys are views into the two constant lists, which live as long as the program, so no name
  // is copied.
  Names names;
  for (std::string_view rest : {list, tex_signs})
    while (!rest.empty()) {
      std::string_view line = take_until(rest, '\n');
      // Also skips the empty line with which tex_signs begins.
      if (line.empty() || line.starts_with('#')) continue;
      // Taking the name leaves the hex numbers in the line, one or more with spaces between. A
      // name that came twice would get both texts joined, so tex_signs should have only names that
      // the list lacks.
      std::u32string& text = names[take_until(line, ';')];
      while (!line.empty())
        if (auto character = read_hex(take_until(line, ' '))) text += *character;
    }
  return names;
}

std::u32string part_text(std::string_view part) {
  // Built at the first call and kept for all later ones.
  static const Names names = read_names();
  if (auto known = names.find(part); known != names.end()) return known->second;
  std::u32string text;
  // "uni" and groups of four digits: 7 letters for one character, 11 for two. One bad group makes
  // the whole name unknown.
  if (part.starts_with("uni") && part.size() >= 7 && part.size() % 4 == 3) {
    for (size_t at = 3; at < part.size(); at += 4) {
      auto character = read_hex(part.substr(at, 4));
      if (!character) return {};
      text += *character;
    }
  } else if (part.starts_with('u') && part.size() >= 5 && part.size() <= 7) {
    // "u" and one number of four to six digits.
    if (auto character = read_hex(part.substr(1))) text += *character;
  }
  return text;
}

}  // namespace

std::u32string glyph_text(std::string_view name) {
  // The search starts at 1, so ".notdef" stays whole while "a.swash" becomes "a".
  name = name.substr(0, name.find('.', 1));
  std::u32string text = part_text(name);
  // The whole name goes first, as a listed name may itself have an underscore. Otherwise "f_i"
  // gives "f" and "i"; parts that are unknown add nothing.
  if (!text.empty() || name.find('_') == name.npos) return text;
  while (!name.empty()) text += part_text(take_until(name, '_'));
  return text;
}

}  // namespace pdf_editor::pdf::fonts
