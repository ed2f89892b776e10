/*
 * Reads family, style and possible substitutes out of font names, mostly by cutting a name down
 * and looking it up in tables. family_key is the common form for comparing, and tex_kind builds on
 * it to know TeX's fonts; tex_design and generic_look ask tex_kind first and go on to wider rules
 * only when it finds nothing. Tables indexed by a look count generic class, then italic, then
 * bold, so the numbering of GenericClass matters to them. Where a table is searched by prefix, the
 * order of its rows decides.
 */
#include "pdf_engine/fonts/font_names.h"

#include <fmt/format.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <ranges>

#include "foundation/lower_case.h"
#include "foundation/utf8.h"

namespace pdf_editor::pdf::fonts {
namespace {

bool contains_any(std::string_view text, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(
      words, [&](std::string_view word) { return text.find(word) != std::string_view::npos; });
}

/// Drops the first of the endings that fits.
bool drop_ending(std::string_view& text, std::initializer_list<std::string_view> endings) {
  // Only one ending goes, so a longer one must stand before those it ends with: "psmt" before
  // "mt".
  for (std::string_view ending : endings)
    if (text.ends_with(ending)) {
      text.remove_suffix(ending.size());
      return true;
    }
  return false;
}

struct Names {
  std::string_view base, short_name;
};
/// By family, then regular, bold, italic, both.
constexpr std::array<Names, 12> standard_names = {{
    {"Helvetica", "Helv"},
    {"Helvetica-Bold", "HeBo"},
    {"Helvetica-Oblique", "HeOb"},
    {"Helvetica-BoldOblique", "HeBO"},
    {"Times-Roman", "TiRo"},
    {"Times-Bold", "TiBo"},
    {"Times-Italic", "TiIt"},
    {"Times-BoldItalic", "TiBI"},
    {"Courier", "Cour"},
    {"Courier-Bold", "CoBo"},
    {"Courier-Oblique", "CoOb"},
    {"Courier-BoldOblique", "CoBO"},
}};

const Names& names_of(const FontLook& look) {
  // The classes count as sans 0, serif 1, monospace 2: bold italic serif is 1 * 4 + 2 + 1 = 7,
  // "Times-BoldItalic".
  return standard_names[static_cast<size_t>(look.generic) * 4 + look.italic * 2 + look.bold];
}

}  // namespace

// Brings the spellings of a family down to one key. "ABCDEF+TimesNewRomanPS-BoldMT" loses its tag,
// then the hyphen, "bold" and "roman", which leaves "timesnewpsmt", and without its ending
// "timesnew"; "Times-Roman" comes to "times" and the table makes that "timesnew" as well. Digits
// stay, as tex_kind needs them.
std::string family_key(std::string_view name) {
  if (size_t tag = name.find('+'); tag != name.npos) name.remove_prefix(tag + 1);
  // Composite fonts may add how their characters are encoded.
  name = without_group(name.substr(0, name.find("-Identity-")));
  std::string key = foundation::lower_case(name.substr(0, name.find(',')));
  // Characters outside a to z and 0 to 9 vanish, so a name wholly in another script gives an empty
  // key.
  std::erase_if(key, [](char c) { return !((c >= '0' && c <= '9') || (c >= 'a' && c <= 'z')); });
  for (std::string_view style :
       {"bolditalic", "boldoblique", "italic", "oblique", "bold", "regular", "roman"})
    for (size_t at = key.find(style); at != key.npos; at = key.find(style, at))
      key.erase(at, style.size());
  std::string_view rest = key;
  // The ending can be seen only now: in "psboldmt" the style stood between its two halves.
  drop_ending(rest, {"psmt", "mt", "ps"});
  constexpr std::array<std::array<std::string_view, 2>, 7> equals = {
      {{"times", "timesnew"},
       {"liberationserif", "timesnew"},
       {"helvetica", "arial"},
       {"liberationsans", "arial"},
       {"couriernew", "courier"},
       {"liberationmono", "courier"},
       {"texpalladiolosf", "urwpalladiol"}}};  // its old figures
  for (auto [other, common] : equals)
    if (rest == other) return std::string(common);
  return std::string(rest);
}

std::string_view without_group(std::string_view name) {
  constexpr std::array<std::string_view, 10> weights = {
      "Thin",   "ExtraLight", "Light", "DemiLight", "Regular",
      "Normal", "Medium",     "Bold",  "Black",     "Heavy"};
  // Cuts the third part off names such as "Foo-Bold-Kana", which gives "Foo-Bold". This happens
  // only when the middle part is one of the weights, spelled with the same capitals; other names
  // come back whole. The result is a view into the caller's text.
  const size_t style = name.find('-');
  const size_t group = style == name.npos ? style : name.find('-', style + 1);
  if (group == name.npos) return name;
  const std::string_view weight = name.substr(style + 1, group - style - 1);
  return std::ranges::find(weights, weight) == weights.end() ? name : name.substr(0, group);
}

// Expects a name without a tag. "DejaVuSans-Bold" is cut at the hyphen, split into "Deja Vu Sans"
// and mended to "DejaVu Sans".
std::string display_family_name(std::string_view name) {
  name = name.substr(0, name.find_first_of(",-"));
  drop_ending(name, {"PSMT", "MT", "PS"});
  for (std::string_view style :
       {"BoldItalic", "BoldOblique", "Bold", "Italic", "Oblique", "Regular", "Roman"})
    if (name.size() > style.size()) drop_ending(name, {style});

  // A blank before each capital that begins a word.
  std::string spaced;
  char32_t before = 0;
  while (!name.empty()) {
    std::string_view rest = name;
    char32_t character = take_character(rest);
    std::string_view after = rest;
    char32_t next = after.empty() ? 0 : take_character(after);
    auto is_upper = [](char32_t c) { return u_isUUppercase(static_cast<UChar32>(c)) != 0; };
    auto is_lower = [](char32_t c) { return u_isULowercase(static_cast<UChar32>(c)) != 0; };
    // A capital begins a word after a small letter, or after another capital when a small letter
    // follows: "URWGothic" becomes "URW Gothic", and the capitals of "URW" stay together. `before`
    // is 0 at the start, so no blank comes first.
    if (before && is_upper(character) &&
        (is_lower(before) || (is_upper(before) && next && is_lower(next))))
      spaced += ' ';
    spaced += name.substr(0, name.size() - rest.size());
    before = character;
    name = rest;
  }
  for (const auto& [cut, whole] : std::initializer_list<std::pair<std::string_view, const char*>>{
           {"Deja Vu", "DejaVu"}, {"Open Symbol", "OpenSymbol"}})
    if (spaced.starts_with(cut)) spaced.replace(0, cut.size(), whole);
  // "NotoSerifCJKjp" is known as "Noto Serif CJK JP".
  if (const size_t at = spaced.rfind("CJ K"); at != spaced.npos) {
    // The rule for capitals has made "Noto Serif CJ Kjp" of it, since K is followed by a small
    // letter. Moving the blank gives "CJK jp", and the letters from there on are raised to
    // capitals.
    spaced.replace(at, 4, "CJK ");
    for (char& c : spaced | std::views::drop(at))
      if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
  }
  return spaced;
}

std::optional<std::string_view> family_alias(std::string_view family) {
  constexpr std::array<std::array<std::string_view, 2>, 3> pairs = {
      {{"arial", "helvetica"}, {"times", "timesnewroman"}, {"courier", "couriernew"}}};
  // Works both ways: "arial" gives "helvetica" and "helvetica" gives "arial". Names must be in
  // lower case, without blanks, and match whole.
  for (auto [one, other] : pairs) {
    if (family == one) return other;
    if (family == other) return one;
  }
  return std::nullopt;
}

FontLook classify_font_name(std::string_view name) {
  // The standard names come first, because the words below do not tell all of them: "TiBI" holds
  // neither "times" nor "tiro".
  if (auto standard = StandardFont::find(name)) return standard->look;
  std::string text = foundation::lower_case(name);
  FontLook look;
  if (contains_any(text, {"cour", "mono", "nimbusmon"}))
    look.generic = GenericClass::Monospace;
  else if (contains_any(text, {"times", "tiro"}) ||
           (contains_any(text, {"serif"}) && !contains_any(text, {"sans"})))
    look.generic = GenericClass::Serif;
  // The abbreviations "bo" and "it" count only at the end, since inside a name they may be part of
  // another word, as in "capital".
  look.bold = contains_any(text, {"bold", "bd"}) || text.ends_with("bo");
  look.italic = contains_any(text, {"italic", "oblique"}) || text.ends_with("it");
  return look;
}

namespace {

struct TexKind {
  std::string_view name;
  FontLook look;
  std::string_view design;
};

/// TeX's own fonts, "SFRM1000" or "CMBX12", tell what they are by their names alone. `size` is that
/// which they were drawn for.
const TexKind* tex_kind(std::string_view name, double* size = nullptr) {
  constexpr FontLook serif{.generic = GenericClass::Serif},
      mono{.generic = GenericClass::Monospace};
  constexpr FontLook bold{.bold = true, .generic = GenericClass::Serif};
  constexpr FontLook italic{.italic = true, .generic = GenericClass::Serif};
  constexpr FontLook heavy{.bold = true, .italic = true, .generic = GenericClass::Serif};
  constexpr FontLook sans{.generic = GenericClass::Sans};
  constexpr FontLook bold_sans{.bold = true, .generic = GenericClass::Sans};
  constexpr FontLook slanted{.italic = true, .generic = GenericClass::Sans};
  constexpr FontLook heavy_sans{.bold = true, .italic = true, .generic = GenericClass::Sans};
  constexpr FontLook typed{.italic = true, .generic = GenericClass::Monospace};
  // Static, because the caller gets a pointer into it.
  static constexpr TexKind kinds[] = {
      {"cmr", serif, "LMRoman-Regular"},        {"sfrm", serif, "LMRoman-Regular"},
      {"cmcsc", serif, "LMRomanCaps-Regular"},  {"sfcc", serif, "LMRomanCaps-Regular"},
      {"cmbx", bold, "LMRoman-Bold"},           {"sfbx", bold, "LMRoman-Bold"},
      {"cmb", bold, "LMRomanDemi-Regular"},     {"sfrb", bold, "LMRomanDemi-Regular"},
      {"cmti", italic, "LMRoman-Italic"},       {"sfti", italic, "LMRoman-Italic"},
      {"cmsl", italic, "LMRomanSlant-Regular"}, {"sfsl", italic, "LMRomanSlant-Regular"},
      {"cmtt", mono, "LMMono-Regular"},         {"sftt", mono, "LMMono-Regular"},
      {"cmtcsc", mono, "LMMonoCaps-Regular"},   {"cmmi", italic, "LMRoman-Italic"},
      {"cmsy", serif, "LMRoman-Regular"},       {"cmss", sans, "LMSans-Regular"},
      {"cmbsy", bold, "LMRoman-Bold"},          {"cmmib", heavy, "LMRoman-BoldItalic"},
      {"eurm", serif, "LMRoman-Regular"},       {"eurb", bold, "LMRoman-Bold"},
      {"sfss", sans, "LMSans-Regular"},         {"cmssbx", bold_sans, "LMSans-Bold"},
      {"sfsx", bold_sans, "LMSans-Bold"},       {"cmssi", slanted, "LMSans-Oblique"},
      {"sfsi", slanted, "LMSans-Oblique"},      {"cmitt", typed, "LMMono-Italic"},
      {"sfit", typed, "LMMono-Italic"},         {"cmsltt", typed, "LMMonoSlant-Regular"},
      {"sfst", typed, "LMMonoSlant-Regular"},   {"cmbxti", heavy, "LMRoman-BoldItalic"},
      {"sfbi", heavy, "LMRoman-BoldItalic"},    {"cmbxsl", heavy, "LMRomanSlant-Bold"},
      {"sfbl", heavy, "LMRomanSlant-Bold"},     {"sfxc", bold, "LMRoman-Bold"},
      {"grmn", serif, "LMRoman-Regular"},       {"grxn", bold, "LMRoman-Bold"},
      {"grmi", italic, "LMRoman-Italic"},       {"grxi", heavy, "LMRoman-BoldItalic"},
      {"larm", serif, "LMRoman-Regular"},       {"labx", bold, "LMRoman-Bold"},
      {"lati", italic, "LMRoman-Italic"},       {"sfso", heavy_sans, "LMSans-BoldOblique"},
      {"sfvt", serif, "LMMonoProp-Regular"},    {"sfvi", italic, "LMMonoProp-Oblique"},
      {"cmvtt", serif, "LMMonoProp-Regular"},   {"cmssdc", bold_sans, "LMSansDemiCond-Regular"},
      {"sfsc", italic, "LMRomanCaps-Oblique"},  {"csr", serif, "LMRoman-Regular"},
      {"csbx", bold, "LMRoman-Bold"},           {"csb", bold, "LMRomanDemi-Regular"},
      {"csti", italic, "LMRoman-Italic"},       {"cssl", italic, "LMRomanSlant-Regular"},
      {"cstt", mono, "LMMono-Regular"},         {"csss", sans, "LMSans-Regular"},
      {"csssbx", bold_sans, "LMSans-Bold"},     {"csssi", slanted, "LMSans-Oblique"},
      {"cscsc", serif, "LMRomanCaps-Regular"},  {"nmr", serif, "LMRoman-Regular"},
      {"nmbx", bold, "LMRoman-Bold"},           {"nmti", italic, "LMRoman-Italic"},
      {"nmss", sans, "LMSans-Regular"},         {"nmtt", mono, "LMMono-Regular"}};
  // "CMBX12~f" is another piece of the same font.
  const std::string key = family_key(name.substr(0, name.find('~')));
  // Splits "cmbx12" into 4 letters and "12". A key without digits, or with more than four, is none
  // of these fonts; the limit also keeps the number within what stoi can take.
  const size_t letters = key.find_last_not_of("0123456789") + 1;
  if (letters == key.size() || key.size() - letters > 4) return nullptr;
  // One or two digits are the size itself, three or four are hundredths of it: "CMBX12" gives 12,
  // "SFRM1000" gives 10 and "SFRM1095" 10.95. This happens before the lookup, so `size` may be set
  // though the result is null.
  if (size) {
    *size = std::stoi(key.substr(letters));
    if (key.size() - letters > 2) *size /= 100;
  }
  const auto* kind =
      std::ranges::find(kinds, std::string_view(key).substr(0, letters), &TexKind::name);
  return kind == std::end(kinds) ? nullptr : kind;
}

/// The same letters come in editions of other countries, and with more scripts: "NewCM10-Book" and
/// "PLRoman12-Regular" are "LMRoman10-Regular" and "LMRoman12-Regular".
std::string name_among_latin_modern(std::string_view name) {
  using Pair = std::pair<std::string_view, std::string_view>;
  // The first prefix that fits decides, so "NewCMSans", "NewCMMono" and "NewCMMath" stand before
  // "NewCM". An empty second name means that the font keeps its name.
  constexpr Pair families[] = {
      {"NewCMSans", "LMSans"},     {"NewCMMono", "LMMono"},    {"NewCMMath", ""},
      {"NewCM", "LMRoman"},        {"CMUSansSerif", "LMSans"}, {"CMUSerif", "LMRoman"},
      {"CMUTypewriter", "LMMono"}, {"PLRoman", "LMRoman"},     {"PLSans", "LMSans"},
      {"PLTypewriter", "LMMono"},  {"PLCaps", "LMRomanCaps"}};
  for (const auto& [other, own] : families) {
    if (!name.starts_with(other)) continue;
    if (own.empty()) break;
    name.remove_prefix(other.size());
    const size_t dash = std::min(name.find('-'), name.size());
    const std::string size(name.substr(0, dash));
    std::string_view style = name.substr(dash);
    style = style.substr(0, style.find('-', 1));
    const bool is_bold = style.contains("Bold");
    const bool is_slanted =
        style.contains("Italic") || style.contains("Oblique") || style.contains("Slant");
    // Bold letters of typewriters belong to the family of the light ones.
    const std::string_view family =
        own == "LMMono" && (is_bold || style.contains("Light")) ? "LMMonoLt" : own;
    // These two families call their sloping letters italic, the others oblique:
    // "NewCMMono10-BoldOblique" goes to LMMonoLt for being bold and becomes
    // "LMMonoLt10-BoldOblique".
    const std::string_view slanted =
        family == "LMRoman" || family == "LMMono" ? "Italic" : "Oblique";
    return fmt::format("{}{}-{}{}", family, size, is_bold ? "Bold" : "",
                       is_slanted ? slanted
                       : is_bold  ? ""
                                  : "Regular");
  }
  return std::string(name);
}

}  // namespace

TexDesign tex_design(std::string_view full_name) {
  // Without a plus sign find gives npos, and npos + 1 is 0, so nothing is cut.
  full_name.remove_prefix(full_name.find('+') + 1);
  const std::string known = name_among_latin_modern(full_name);
  std::string_view name = known;
  TexDesign design;
  if (const TexKind* kind = tex_kind(name, &design.size)) {
    design.name = kind->design;
    // These four have the signs of formulas but share their designs with fonts of text, so only
    // this flag tells them apart.
    constexpr std::array<std::string_view, 4> math = {"cmmi", "cmsy", "cmmib", "cmbsy"};
    design.is_math = std::ranges::find(math, kind->name) != math.end();
    return design;
  }
  // "LMRoman12-Regular-Identity-H"
  if (!name.starts_with("LM")) return design;
  const size_t digits = name.find_first_of("0123456789"), dash = name.find('-');
  if (dash == name.npos) return design;
  if (digits < dash) design.size = std::atoi(std::string(name.substr(digits, 2)).c_str());
  // For "LMRoman12-Regular-Identity-H" the digits are at 7 and the hyphen at 9, which gives the
  // size 12 and the name "LMRoman-Regular". Without a second hyphen the length is past the end,
  // and substr stops at the end by itself.
  design.name = std::string(name.substr(0, std::min(digits, dash))) +
                std::string(name.substr(dash, name.find('-', dash + 1) - dash));
  // Has to be asked before the loop below, which turns "LMMathItalic" into a name of LMRoman.
  design.is_math = design.name.starts_with("LMMathItalic");
  // Older editions have longer names, and letters of formulas are those of the text.
  for (const auto& [older, newer] : std::initializer_list<std::pair<std::string_view, const char*>>{
           {"LMTypewriter-LightCondensed", "LMMonoLtCond-Regular"},
           {"LMTypewriter-LightCondensedOblique", "LMMonoLtCond-Oblique"},
           {"LMTypewriter-Light", "LMMonoLt-Regular"},
           {"LMTypewriter-Regular", "LMMono-Regular"},
           {"LMMathItalic-Regular", "LMRoman-Italic"},
           {"LMMathItalic-Bold", "LMRoman-BoldItalic"}})
    if (design.name == older) design.name = newer;
  return design;
}

// Finds the fonts that LaTeX draws its pictures with, whose characters are pieces of lines and
// circles. A digit must follow the letters: "LINE10" is one of them, a font called "Line" is not.
bool is_drawing_font(std::string_view name) {
  name.remove_prefix(name.find('+') + 1);
  const std::string key = foundation::lower_case(name.substr(0, name.find_first_of("0123456789")));
  return name.size() > key.size() &&
         (key == "line" || key == "linew" || key == "lcircle" || key == "lcirclew");
}

std::string tex_name(const FontLook& look) {
  constexpr std::array<std::array<const char*, 4>, 3> names = {
      {{"LMSans10-Regular", "LMSans10-Bold", "LMSans10-Oblique", "LMSans10-BoldOblique"},
       {"LMRoman10-Regular", "LMRoman10-Bold", "LMRoman10-Italic", "LMRoman10-BoldItalic"},
       {"LMMono10-Regular", "LMMonoLt10-Bold", "LMMono10-Italic", "LMMonoLt10-BoldOblique"}}};
  // Bold of the third row comes from LMMonoLt, as in name_among_latin_modern. An italic serif look
  // picks row 1, column 2: "LMRoman10-Italic".
  return names[static_cast<size_t>(look.generic)][look.italic * 2 + look.bold];
}

std::string_view twin_family(std::string_view name) {
  name.remove_prefix(name.find('+') + 1);
  // Not family_key, which would make "arial" of "helvetica": here only the latter has a twin in
  // normal width.
  std::string key = foundation::lower_case(name);
  std::erase_if(key, [](char c) { return !((c >= '0' && c <= '9') || (c >= 'a' && c <= 'z')); });
  // The first prefix that fits wins, so special names stand before general ones: "helveticanarrow"
  // before "helvetica", and "timesnew" with its empty twin before "times", or Times New Roman
  // would get the twin of Times.
  constexpr std::pair<std::string_view, std::string_view> twins[] = {
      {"calibri", "Carlito"},
      {"cambria", "Caladea"},
      {"georgia", "Gelasio"},
      {"bitstreamverasansmono", "DejaVu Sans Mono"},
      {"bitstreamverasans", "DejaVu Sans"},
      {"bitstreamveraserif", "DejaVu Serif"},
      {"nimbusromno9l", "Nimbus Roman"},
      {"texgyretermes", "Nimbus Roman"},
      {"timesnew", ""},
      {"times", "Nimbus Roman"},
      {"helveticanarrow", "Nimbus Sans Narrow"},
      {"nimbussanlregucond", "Nimbus Sans Narrow"},
      {"nimbussanlboldcond", "Nimbus Sans Narrow"},
      {"nimbussanl", "Nimbus Sans"},
      {"helvetica", "Nimbus Sans"},
      {"texgyreheros", "Nimbus Sans"},
      {"arialnarrow", "Nimbus Sans Narrow"},
      {"liberationsansnarrow", "Nimbus Sans Narrow"},
      {"nimbusmonl", "Nimbus Mono PS"},
      {"courier", "Nimbus Mono PS"},
      {"texgyrecursor", "Nimbus Mono PS"},
      {"urwpalladio", "P052"},
      {"palatino", "P052"},
      {"bookantiqua", "P052"},
      {"texgyrepagella", "P052"},
      {"centuryschl", "C059"},
      {"newcenturyschlbk", "C059"},
      {"centuryschoolbook", "C059"},
      {"texgyreschola", "C059"},
      {"urwbookman", "URW Bookman"},
      {"itcbookman", "URW Bookman"},
      {"bookman", "URW Bookman"},
      {"texgyrebonum", "URW Bookman"},
      {"urwgothic", "URW Gothic"},
      {"avantgarde", "URW Gothic"},
      {"itcavantgarde", "URW Gothic"},
      {"centurygothic", "URW Gothic"},
      {"texgyreadventor", "URW Gothic"},
      {"urwchancery", "Z003"},
      {"zapfchancery", "Z003"},
      {"itczapfchancery", "Z003"},
      {"monotypecorsiva", "Z003"}};
  // "Helvetica Neue Condensed". Of the others, none has a narrow twin.
  const bool is_narrow = key.find("cond") != key.npos || key.find("narrow") != key.npos;
  // A condensed font does not get a twin of normal width: "helveticaneuecondensed" fits
  // "helvetica" and gets "Nimbus Sans Narrow", while a condensed "palatino" gets an empty name.
  // The views point to literals and outlive the call.
  for (const auto& [family, twin] : twins)
    if (key.starts_with(family))
      return !is_narrow                        ? twin
             : twin.starts_with("Nimbus Sans") ? "Nimbus Sans Narrow"
                                               : std::string_view();
  return {};
}

FontLook generic_look(const FontFacts& font) {
  if (const TexKind* kind = tex_kind(font.base_name)) return kind->look;
  // Bits of /Flags in the font descriptor, which counts them from 1: Italic is bit 7, so 1 << 6,
  // and ForceBold bit 19, so 1 << 18.
  enum Flags { FixedPitch = 1, Serif = 2, Italic = 0x40, ForceBold = 0x40000 };
  const std::string_view name =
      std::string_view(font.base_name).substr(font.base_name.find('+') + 1);
  // Both names are searched as one text, so a word in either is enough. The translation helps too:
  // "PLCaps10-Regular" says nothing of its class, but "LMRomanCaps10-Regular" holds "roman".
  std::string text = foundation::lower_case(name_among_latin_modern(name) + " " + font.family_name);
  FontLook look;
  // The order settles names that fit several lists: "DejaVuSansMono" is monospace although it
  // holds "sans", and "SansSerif" is sans although it holds "serif". The Serif flag is asked last,
  // so a name in the list for sans outweighs it.
  if ((font.flags & FixedPitch) ||
      contains_any(
          text, {"courier", "mono", "consolas", "menlo", "monaco", "console", "andale",
                 "inconsolata", "typewriter", "nimbusmon", "sourcecode", "firacode", "cascadia"}))
    look.generic = GenericClass::Monospace;
  else if (contains_any(
               text, {"sans",   "calibri",  "carlito", "verdana", "tahoma", "roboto",   "segoe",
                      "gothic", "simhei",   "xihei",   "zenhei",  "yahei",  "microhei", "mhei",
                      "heiti",  "jhenghei", "kaku",    "dotum",   "gulim",  "malgun",   "meiryo"}))
    look.generic = GenericClass::Sans;
  else if (contains_any(
               text,
               {"times", "serif", "roman", "georgia", "garamond", "cambria", "minion", "palatino",
                "palladio", "pagella", "schola", "century", "utopia", "charter", "book", "caslon",
                "baskerville", "csln", "venturis", "libertin", "lmmath", "plmath", "stix", "xits",
                "asana", "mtmi", "song", "kai", "simsun", "mingliu", "mincho", "hiramin", "kozmin",
                "ryumin", "batang", "myeongjo", "myungjo", "nanummj", "outbt", "gbsn", "gkai",
                "bsmi", "bkai", "uming", "ezrasil", "amiri", "gentium", "charis",
                // Ming, Song and Kai, as Chinese and Japanese computers write them
                "\xa9\xfa\xc5\xe9", "\xb7\xa2\xc5\xe9", "\xcb\xce\xcc\xe5", "\xbf\xac\xcc\xe5",
                "\x96\xbe\x92\xa9"}) ||
           family_key(font.base_name).starts_with("symbol") ||  // its Greek letters are
           ((font.flags & Serif) && !contains_any(text, {"arial", "helvetica"})))
    look.generic = GenericClass::Serif;

  bool heavy = font.weight >= 600 && font.weight <= 900 && font.weight % 100 == 0;
  // One sign is enough, so a weight of 400 does not undo "Bold" in the name. "no9l-medi" is that
  // long because "medi" alone would also fit "Medium".
  look.bold = heavy || (font.flags & ForceBold) ||
              contains_any(text, {"bold", "black", "heavy", "demi", "no9l-medi"});
  // An angle to either side counts, and a missing one is taken as upright. The short endings are
  // compared with their capitals, so that a name ending in "bandit" does not fit "It".
  look.italic = (font.flags & Italic) || font.italic_angle.value_or(0) != 0 ||
                contains_any(text, {"italic", "oblique", "slant"}) ||
                std::ranges::any_of(std::array{"Ital", "Obli", "It"},
                                    [&](const char* end) { return font.base_name.ends_with(end); });
  return look;
}

std::string_view StandardFont::base_font_name() const {
  return names_of(look).base;
}
std::string_view StandardFont::short_name() const {
  return names_of(look).short_name;
}

std::optional<StandardFont> StandardFont::find(std::string_view name) {
  // Undoes the index of names_of: "TiBI" is at 7, so bit 0 gives bold, bit 1 italic, and 7 / 4 = 1
  // serif. The name must match exactly, without a tag.
  for (size_t i = 0; i < standard_names.size(); ++i)
    if (name == standard_names[i].base || name == standard_names[i].short_name)
      return StandardFont{{(i & 1) != 0, (i & 2) != 0, static_cast<GenericClass>(i / 4)}};
  return std::nullopt;
}

}  // namespace pdf_editor::pdf::fonts
