#include "pdf_engine/text_edit/look.h"

#include <unicode/uchar.h>

#include <array>

#include "foundation/lower_case.h"
#include "pdf_engine/fonts/appearance_font.h"

namespace pdf_editor::text_edit {

using pdf::Object;
using namespace pdf::fonts;

namespace {

/// Names may end in initials, as "LibertineTB" and "LibertineTBI": B is for bold if the stems are
/// thick, too.
bool has_bold_initial(std::string_view name, double stem) {
  constexpr double thick = 105;
  if (name.ends_with('I')) name.remove_suffix(1);
  if (!name.ends_with('B') || name.size() < 2 || stem < thick) return false;
  const char before = name[name.size() - 2];
  return before >= 'A' && before <= 'Z';
}

/// And "LinLibertineOI" is italic, whatever else the file says.
bool has_italic_initial(std::string_view name) {
  if (!name.ends_with('I')) return false;
  name.remove_suffix(1);
  if (name.ends_with('B') || name.ends_with('Z')) name.remove_suffix(1);
  return name.size() > 1 && (name.ends_with('O') || name.ends_with('T')) &&
         name[name.size() - 2] >= 'a' && name[name.size() - 2] <= 'z';
}

bool has_letters(const ShownFont& font, const CodeWidths& widths) {
  return std::ranges::any_of(widths, [&](const auto& it) {
    const auto text = font.text(it.first);
    return !text.empty() && u_isUAlphabetic(static_cast<UChar32>(text[0])) != 0;
  });
}

/// Digits have one width in nearly all fonts, and so has the "/" of a date: without letters, nobody
/// knows.
bool has_one_width(const ShownFont& font, const CodeWidths& widths) {
  double least = INFINITY, most = 0;
  for (const auto& [code, width] : widths)
    if (width > 0) least = std::min(least, width), most = std::max(most, width);
  return most < 1.05 * least && has_letters(font, widths);
}

/// How far its widths are from those of a built-in font, once all letters together are equally
/// wide. Nothing for too few letters.
std::optional<double> difference(const ShownFont& font, const CodeWidths& shown,
                                 const FontLook& look) {
  const LoadedFont* measures = load_builtin_font(LiberationFont::for_look(look));
  if (!measures) return std::nullopt;
  double sum = 0, usual = 0, error = 0;
  std::vector<std::pair<double, double>> widths;
  for (const auto& [code, width] : shown)
    if (auto text = font.text(code); text.size() == 1 && measures->glyph(text[0])) {
      widths.emplace_back(width, double{measures->advance(measures->glyph(text[0]))} / 1000);
      sum += widths.back().first, usual += widths.back().second;
    }
  constexpr size_t fewest = 4;
  if (widths.size() < fewest || !(sum > 0) || !(usual > 0)) return std::nullopt;
  for (const auto& [width, built_in] : widths) error += std::abs(width / sum - built_in / usual);
  return error;
}

/// "AdvP6EC5", or no name at all.
bool says_nothing(std::string_view name) {
  name = name.substr(name.find('+') + 1);
  return name.empty() || name.starts_with("Adv");
}

/// The letters of bold fonts are not all wider by the same part. Those of TeX come near to them.
bool has_bold_widths(const ShownFont& font, const CodeWidths& widths, FontLook look) {
  constexpr double clearly = 0.6, exact = 0.015;
  look.bold = false;
  const auto plain = difference(font, widths, look);
  look.bold = true;
  const auto bold = difference(font, widths, look);
  return plain && bold && *bold < std::min(exact, clearly * *plain);
}

/// Inks on paper are duller than light, and pages are drawn that way.
content::marks::Colour colour_of_inks(const std::array<double, 4>& inks) {
  // With none, half and all of cyan, magenta, yellow and black; the amount of black changes first.
  static constexpr std::array<uint32_t, 81> known = {
      0xffffff, 0x939598, 0x231f20, 0xfff79a, 0x96915b, 0x1e1b01, 0xfff101, 0x968d00, 0x191a00,
      0xf499c2, 0x8f5973, 0x230007, 0xf6977a, 0x905645, 0x200000, 0xf7931d, 0x905500, 0x1b0000,
      0xed028c, 0x8d0052, 0x150000, 0xee1059, 0x8b012f, 0x150000, 0xee1d23, 0x8b0202, 0x170000,
      0x6bcff6, 0x3c7b93, 0x001522, 0x80ca9c, 0x47785c, 0x001504, 0x8bc63e, 0x4b7520, 0x001300,
      0x8781bd, 0x4f4a72, 0x00000d, 0x8e807c, 0x524a47, 0x000000, 0x937f3a, 0x534917, 0x000000,
      0x90268f, 0x560054, 0x000000, 0x932b60, 0x560534, 0x000000, 0x962e33, 0x550d0e, 0x000000,
      0x00aeef, 0x006991, 0x000424, 0x00a99d, 0x00665d, 0x000406, 0x00a54f, 0x00652e, 0x000400,
      0x0072bc, 0x004071, 0x00000f, 0x01707e, 0x004049, 0x000000, 0x016f45, 0x003f22, 0x000000,
      0x2e3092, 0x110658, 0x000001, 0x343464, 0x130f38, 0x000000, 0x363539, 0x161317, 0x000000};
  std::array<double, 3> seen{};
  constexpr size_t corners = 16;  // around the colour: each counts for how near it is
  for (size_t corner = 0; corner < corners; ++corner) {
    double part = 1;
    size_t entry = 0;
    for (size_t i = 0; i < inks.size(); ++i) {
      const size_t below = inks[i] < 0.5 ? 0 : 1, step = corner >> i & 1;
      const double above = 2 * inks[i] - static_cast<double>(below);
      part *= step == 1 ? above : 1 - above;
      entry = 3 * entry + below + step;
    }
    for (size_t i = 0; i < seen.size(); ++i)
      seen[i] += part * (known[entry] >> (16 - 8 * i) & 0xff);
  }
  auto byte = [](double value) { return static_cast<uint8_t>(std::lround(value)); };
  return {byte(seen[0]), byte(seen[1]), byte(seen[2])};
}

}  // namespace

FontLook nearest_look(const pdf::Reader& reader, const ShownFont& font, const CodeWidths& widths) {
  FontFacts facts{.base_name = font.name()};
  auto entry = [&](std::string_view key) { return reader.resolve(font.descriptor(), key); };
  if (Object family = entry("FontFamily"); family.string()) facts.family_name = *family.string();
  facts.flags = static_cast<int>(entry("Flags").integer().value_or(0));
  // East Asian letters are all equally wide, whatever stands beside them.
  constexpr int one_width = 1;
  constexpr char32_t first_square = 0x2E80;
  const auto squares = std::ranges::count_if(widths, [&](const auto& it) {
    const auto text = font.text(it.first);
    return !text.empty() && text[0] >= first_square;
  });
  if (2 * squares > static_cast<long>(widths.size())) facts.flags &= ~one_width;
  facts.weight = static_cast<int>(entry("FontWeight").number().value_or(-1));
  if (auto angle = entry("ItalicAngle").number()) facts.italic_angle = static_cast<int>(*angle);
  FontLook look = generic_look(facts);
  look.bold |= has_bold_initial(font.name(), entry("StemV").number().value_or(0));
  look.italic |= has_italic_initial(font.name());
  // A title of few letters would tell less than these names do.
  if (!tex_design(font.name()).name.empty()) return look;
  // Small capitals are wider than the letters that they stand for, and so are those of formulas.
  const std::string name = foundation::lower_case(font.name());
  for (const char* part : {"caps", "csc", "math", "cmmi", "sans", "serif"})
    if (name.find(part) != name.npos) return look;

  std::array<double, 3> errors{};
  for (int generic = 0; generic < 3; ++generic) {
    FontLook tried = look;
    tried.generic = static_cast<GenericClass>(generic);
    const auto error = difference(font, widths, tried);
    if (!error) return look;
    errors[static_cast<size_t>(generic)] = *error;
  }
  // Small capitals are about as wide as typewriter letters, but not all equally. Some programs say
  // of every font that it is a typewriter's.
  if (generic_look({.base_name = font.name()}).generic != GenericClass::Monospace &&
      !has_one_width(font, widths))
    errors[static_cast<size_t>(GenericClass::Monospace)] = INFINITY;
  // The names of Type 3 fonts say nothing. Others may be sure, except for "Frutiger-Roman" and
  // "Futura-Book", and digits alone say nothing against any of them.
  const bool is_named = generic_look({.base_name = font.name()}).generic == GenericClass::Serif &&
                        !name.contains("roman") && !name.contains("book");
  const bool is_known =
      look.generic == GenericClass::Serif && (is_named || !has_letters(font, widths));
  const double clearly = font.kind() == ShownFont::Kind::Type3 ? 1 : is_known ? 0 : 0.6;
  auto chosen = static_cast<size_t>(look.generic);
  for (size_t generic = 0; generic < 3; ++generic)
    if (errors[generic] < clearly * errors[static_cast<size_t>(look.generic)] &&
        errors[generic] < errors[chosen])
      chosen = generic;
  look.generic = static_cast<GenericClass>(chosen);
  if (says_nothing(font.name())) look.bold |= has_bold_widths(font, widths, look);
  return look;
}

namespace {

/// The letters of titles have the proportions of others, but are higher. Nothing if too few of them
/// are known.
bool are_of_title(const pdf::Reader& reader, const ShownFont& font,
                  const std::set<uint32_t>& shown_codes, const std::string& usual,
                  const FontLook& look) {
  constexpr size_t fewest = 3;
  // Pictures of letters are a little higher than their outlines.
  constexpr double clearly = 1.135;
  const auto plain = SystemFont::named(usual, look);
  if (!plain) return false;
  const auto slimness = [](const LetterShape& shape) {
    pdf::Rect box{INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (const LetterShape::Step& step : shape.steps)
      for (const LetterShape::Point& point : step.points)
        if (step.kind != LetterShape::Step::Kind::Close)
          box = {std::min<double>(box.left, point.x), std::min<double>(box.bottom, point.y),
                 std::max<double>(box.right, point.x), std::max<double>(box.top, point.y)};
    return box.height() / box.width();
  };
  size_t known = 0;
  double higher = 0;
  for (const uint32_t code : shown_codes) {
    const auto text = font.text(code);
    if (text.size() != 1 || text[0] < U'a' || text[0] > U'z') continue;
    const auto box = font.drawn_box(reader, code);
    if (!box || (*box)[2] <= (*box)[0]) continue;
    higher +=
        ((*box)[3] - (*box)[1]) / ((*box)[2] - (*box)[0]) / slimness(plain->letter_shape(text[0]));
    ++known;
  }
  return known >= fewest && higher > clearly * static_cast<double>(known);
}

}  // namespace

std::string tex_name_by_widths(const pdf::Reader& reader, const ShownFont& font,
                               const std::set<uint32_t>& shown_codes) {
  std::map<char32_t, double> widths;
  double sum = 0;
  size_t digits = 0;
  for (const uint32_t code : shown_codes)
    if (const auto text = font.text(code); text.size() == 1 && text[0] > U' ' && text[0] < 0x7f)
      if (widths.emplace(text[0], font.width(code)).second) {
        sum += font.width(code);
        digits += text[0] >= U'0' && text[0] <= U'9';
      }
  constexpr size_t fewest = 6;
  if (widths.size() < fewest || !(sum > 0)) return {};
  // Digits are equally wide in nearly all fonts: they tell nothing against a name.
  if (!font.name().empty() && widths.size() - digits < fewest) return {};
  CodeWidths all;
  for (const uint32_t code : shown_codes) all[code] = font.width(code);
  if (font.name().empty() && has_one_width(font, all))
    return tex_name({.generic = GenericClass::Monospace});
  constexpr double exact = 0.02;
  // The letters of titles are narrower, and not quite like the bold ones.
  constexpr double clearly = 0.7;
  double least = exact;
  std::string best;
  const auto error_of = [&](const std::string& name, const FontLook& look) {
    const auto installed = SystemFont::named(name, look);
    if (!installed) return 1.;
    double usual = 0, error = 0;
    for (const auto& [character, width] : widths) usual += installed->char_width(character);
    for (const auto& [character, width] : widths)
      error += std::abs(width / sum - installed->char_width(character) / usual);
    return error;
  };
  for (const GenericClass generic : {GenericClass::Serif, GenericClass::Sans}) {
    std::pair<double, std::string> plain;  // the last style that was not bold, with its error
    for (const int style : {0, 1, 2, 3}) {
      const FontLook look{(style & 1) != 0, (style & 2) != 0, generic};
      const std::string name = tex_name(look);
      const double error = error_of(name, look);
      if (error == 1) return {};
      if (!look.bold) plain = {error, name};
      const bool is_title =
          look.bold && generic == GenericClass::Serif && error > clearly * plain.first;
      if (error < least) least = error, best = is_title ? plain.second : name;
    }
    const std::vector<std::string> others =
        generic == GenericClass::Serif
            ? std::vector<std::string>{"LMRoman17-Regular", "LMRomanCaps10-Regular",
                                       "LMRoman12-Bold"}
            : std::vector<std::string>{"LMSans17-Regular"};
    for (const std::string& name : others)
      if (const double error = error_of(name, {.generic = generic}); error < least)
        least = error, best = name;
  }
  // Small capitals that are large or bold are not quite like these, but no other letters are nearly
  // as wide.
  constexpr double similar = 0.05, much = 0.5;
  if (best.empty())
    if (const double error = error_of("LMRomanCaps10-Regular", {.generic = GenericClass::Serif});
        error < similar && error < much * error_of("LMRoman10-Regular", {}) &&
        error < much * error_of("LMSans10-Regular", {.generic = GenericClass::Sans}))
      return "LMRomanCaps10-Regular";
  for (const auto& [usual, title, generic] :
       {std::tuple("LMRoman10-Regular", "LMRoman17-Regular", GenericClass::Serif),
        std::tuple("LMSans10-Regular", "LMSans17-Regular", GenericClass::Sans)})
    if (best == usual && are_of_title(reader, font, shown_codes, usual, {.generic = generic}))
      return title;
  return best;
}

std::map<const ShownFont*, std::set<uint32_t>> shown_codes(const PageText& page) {
  std::map<const ShownFont*, std::set<uint32_t>> codes;
  for (const Glyph& glyph : page.glyphs)
    codes[page.shown[glyph.shown].state.font.get()].insert(glyph.code.value);
  return codes;
}

content::marks::Colour seen_colour(const std::string& fill) {
  using Kind = content::lexer::Token::Kind;
  const auto tokens = content::lexer::tokenize(fill);
  std::vector<double> numbers;
  for (const auto& token : tokens.value_or(std::vector<content::lexer::Token>())) {
    if (token.kind == Kind::Number) numbers.push_back(token.number);
    // A colour may have its look in front of it, see with_look.
    if (token.kind == Kind::Operator && !numbers.empty()) break;
  }
  return plain_colour(numbers);
}

content::marks::Colour plain_colour(std::span<const double> numbers) {
  std::vector<double> n;
  for (const double number : numbers) n.push_back(std::clamp(number, 0., 1.));
  auto byte = [](double value) { return static_cast<uint8_t>(std::lround(255 * value)); };
  if (n.size() == 1) return {byte(n[0]), byte(n[0]), byte(n[0])};
  if (n.size() == 3) return {byte(n[0]), byte(n[1]), byte(n[2])};
  if (n.size() == 4) return colour_of_inks({n[0], n[1], n[2], n[3]});
  return {};
}

}  // namespace pdf_editor::text_edit
