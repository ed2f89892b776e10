#include "pdf_engine/fonts/font_names.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>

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
  return standard_names[static_cast<size_t>(look.generic) * 4 + look.italic * 2 + look.bold];
}

}  // namespace

std::string family_key(std::string_view name) {
  if (size_t tag = name.find('+'); tag != name.npos) name.remove_prefix(tag + 1);
  std::string key = foundation::lower_case(name.substr(0, name.find(',')));
  std::erase_if(key, [](char c) { return !((c >= '0' && c <= '9') || (c >= 'a' && c <= 'z')); });
  for (std::string_view style :
       {"bolditalic", "boldoblique", "italic", "oblique", "bold", "regular", "roman"})
    for (size_t at = key.find(style); at != key.npos; at = key.find(style, at))
      key.erase(at, style.size());
  std::string_view rest = key;
  drop_ending(rest, {"psmt", "mt", "ps"});
  constexpr std::array<std::array<std::string_view, 2>, 6> equals = {
      {{"times", "timesnew"},
       {"liberationserif", "timesnew"},
       {"helvetica", "arial"},
       {"liberationsans", "arial"},
       {"couriernew", "courier"},
       {"liberationmono", "courier"}}};
  for (auto [other, common] : equals)
    if (rest == other) return std::string(common);
  return std::string(rest);
}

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
  return spaced;
}

std::optional<std::string_view> family_alias(std::string_view family) {
  constexpr std::array<std::array<std::string_view, 2>, 3> pairs = {
      {{"arial", "helvetica"}, {"times", "timesnewroman"}, {"courier", "couriernew"}}};
  for (auto [one, other] : pairs) {
    if (family == one) return other;
    if (family == other) return one;
  }
  return std::nullopt;
}

FontLook classify_font_name(std::string_view name) {
  if (auto standard = StandardFont::find(name)) return standard->look;
  std::string text = foundation::lower_case(name);
  FontLook look;
  if (contains_any(text, {"cour", "mono"}))
    look.generic = GenericClass::Monospace;
  else if (contains_any(text, {"times", "tiro"}) ||
           (contains_any(text, {"serif"}) && !contains_any(text, {"sans"})))
    look.generic = GenericClass::Serif;
  look.bold = contains_any(text, {"bold", "bd"}) || text.ends_with("bo");
  look.italic = contains_any(text, {"italic", "oblique"}) || text.ends_with("it");
  return look;
}

namespace {

/// TeX's own fonts, "SFRM1000" or "CMBX12", tell what they are by their names alone.
std::optional<FontLook> tex_look(std::string_view name) {
  constexpr FontLook serif{.generic = GenericClass::Serif},
      mono{.generic = GenericClass::Monospace};
  constexpr FontLook bold{.bold = true, .generic = GenericClass::Serif};
  constexpr FontLook italic{.italic = true, .generic = GenericClass::Serif};
  constexpr FontLook heavy{.bold = true, .italic = true, .generic = GenericClass::Serif};
  constexpr FontLook sans{.generic = GenericClass::Sans};
  constexpr FontLook bold_sans{.bold = true, .generic = GenericClass::Sans};
  constexpr FontLook slanted{.italic = true, .generic = GenericClass::Sans};
  constexpr FontLook typed{.italic = true, .generic = GenericClass::Monospace};
  constexpr std::pair<std::string_view, FontLook> looks[] = {
      {"cmr", serif},     {"sfrm", serif},   {"cmcsc", serif},      {"sfcc", serif},
      {"cmbx", bold},     {"sfbx", bold},    {"cmb", bold},         {"cmti", italic},
      {"sfti", italic},   {"cmsl", italic},  {"sfsl", italic},      {"cmtt", mono},
      {"sftt", mono},     {"cmtcsc", mono},  {"cmmi", italic},      {"cmsy", serif},
      {"cmss", sans},     {"sfss", sans},    {"cmssbx", bold_sans}, {"sfsx", bold_sans},
      {"cmssi", slanted}, {"cmitt", typed},  {"cmsltt", typed},     {"sfit", typed},
      {"cmbxti", heavy},  {"cmbxsl", heavy}, {"sfbi", heavy},       {"sfbl", heavy}};
  // "CMBX12~f" is another piece of the same font.
  const std::string key = family_key(name.substr(0, name.find('~')));
  const size_t letters = key.find_last_not_of("0123456789") + 1;
  if (letters == key.size()) return std::nullopt;
  for (const auto& [family, look] : looks)
    if (std::string_view(key).substr(0, letters) == family) return look;
  return std::nullopt;
}

}  // namespace

FontLook generic_look(const FontFacts& font) {
  if (const auto look = tex_look(font.base_name)) return *look;
  enum Flags { FixedPitch = 1, Serif = 2, Italic = 0x40, ForceBold = 0x40000 };
  std::string text = foundation::lower_case(font.base_name + " " + font.family_name);
  FontLook look;
  if ((font.flags & FixedPitch) ||
      contains_any(text, {"courier", "mono", "consolas", "menlo", "monaco", "console", "andale",
                          "inconsolata", "typewriter"}))
    look.generic = GenericClass::Monospace;
  else if (contains_any(text, {"sans", "calibri", "carlito", "verdana", "tahoma", "roboto", "segoe",
                               "gothic"}))
    look.generic = GenericClass::Sans;
  else if (contains_any(
               text, {"times", "serif", "roman", "georgia", "garamond", "cambria", "minion",
                      "palatino", "palladio", "pagella", "schola", "century", "utopia", "charter",
                      "book", "caslon", "baskerville", "libertine", "lmmath"}) ||
           ((font.flags & Serif) && !contains_any(text, {"arial", "helvetica"})))
    look.generic = GenericClass::Serif;

  bool heavy = font.weight >= 600 && font.weight <= 900 && font.weight % 100 == 0;
  look.bold =
      heavy || (font.flags & ForceBold) || contains_any(text, {"bold", "black", "heavy", "demi"});
  look.italic = (font.flags & Italic) || font.italic_angle.value_or(0) != 0 ||
                contains_any(text, {"italic", "oblique", "slant"});
  return look;
}

std::string_view StandardFont::base_font_name() const {
  return names_of(look).base;
}
std::string_view StandardFont::short_name() const {
  return names_of(look).short_name;
}

std::optional<StandardFont> StandardFont::find(std::string_view name) {
  for (size_t i = 0; i < standard_names.size(); ++i)
    if (name == standard_names[i].base || name == standard_names[i].short_name)
      return StandardFont{{(i & 1) != 0, (i & 2) != 0, static_cast<GenericClass>(i / 4)}};
  return std::nullopt;
}

}  // namespace pdf_editor::pdf::fonts
