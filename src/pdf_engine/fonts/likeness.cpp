#include "pdf_engine/fonts/likeness.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <string_view>
#include <vector>

#include "foundation/split.h"
#include "pdf_engine/fonts/ink.h"
#include "pdf_engine/fonts/liberation.h"
#include "pdf_engine/fonts/outlines.h"
#include "pdf_engine/fonts/system_font.h"

namespace pdf_editor::pdf::fonts {
namespace {

float length_of(const Ink& ink) {
  float length = 0;
  for (const auto& [from, to] : ink) length += to - from;
  return length;
}

float middle_of(const Ink& ink) {
  float sum = 0;
  for (const auto& [from, to] : ink) sum += (to - from) * (from + to) / 2;
  return sum / length_of(ink);
}

float shared_length(const Ink& one, const Ink& other, float shift) {
  float length = 0;
  for (const auto& [from, to] : one)
    for (const auto& [start, end] : other)
      length += std::max(0.f, std::min(to, end + shift) - std::max(from, start + shift));
  return length;
}

/// Blurred: strokes that nearly meet look alike, thin ones, too.
Ink widened(const Ink& ink, float by) {
  Ink wide;
  for (const auto& [from, to] : ink)
    if (!wide.empty() && from - by <= wide.back().second)
      wide.back().second = std::max(wide.back().second, to + by);
    else
      wide.emplace_back(from - by, to + by);
  return wide;
}

constexpr float lowest = -0.25f, step = 0.02f;
constexpr size_t rows = 63;

/// A letter, cut into rows.
struct Cut {
  float advance = 0, top = 0, left = INFINITY, right = -INFINITY;
  float foot = 0;  ///< ink just above its lowest point
  float thin = 0;  ///< ink from the bottom to the top of its middle
  std::array<Ink, rows> ink;

  float middle() const { return (left + right) / 2; }
};

Cut cut_letter(const LetterShape& shape, float scale, float stretch) {
  auto edges = edges_of(shape, scale);
  Cut cut{.advance = shape.advance * scale * stretch, .ink = {}};
  float bottom = INFINITY;
  for (Edge& edge : edges) {
    edge.from.x *= stretch, edge.to.x *= stretch;
    cut.top = std::max(cut.top, edge.to.y), bottom = std::min(bottom, edge.to.y);
    cut.left = std::min(cut.left, edge.to.x), cut.right = std::max(cut.right, edge.to.x);
  }
  for (const float height : {0.01f, 0.025f})
    cut.foot = std::max(cut.foot, length_of(ink_at(edges, bottom + height)));
  for (size_t row = 0; row < rows; ++row)
    cut.ink[row] = ink_at(edges, lowest + step / 3 + static_cast<float>(row) * step);
  for (auto& [from, to] : edges) std::swap(from.x, from.y), std::swap(to.x, to.y);
  cut.thin = length_of(ink_at(edges, cut.middle()));
  return cut;
}

/// A letter of the page, and the same one of another font.
struct Pair {
  char32_t character;
  const Cut* shape;
  LetterShape drawn;

  bool is_among(std::u32string_view letters) const { return letters.contains(character); }
};

/// How large and how wide the other font must be set.
struct Fit {
  float scale, high_scale, stretch;
};

std::optional<Fit> fit_of(const std::vector<Pair>& pairs, bool is_typewriter) {
  constexpr size_t fewest = 3;
  // Most digits may be as low as small letters.
  constexpr std::u32string_view low_letters = U"acemnorsuvwxzαεικνοπστυωавгезиклмнопстхцчшэюя",
                                low_digits = U"01234579";
  float low = 0, own_low = 0, high = 0, own_high = 0, capital = 0, own_capital = 0;
  float width = 0, own_width = 0;
  for (const Pair& pair : pairs) {
    const float top = pair.shape->top, own_top = pair.drawn.top();
    if (pair.is_among(low_letters)) low += top, own_low += own_top;
    if (pair.character >= U'A' && pair.character <= U'Z') capital += top, own_capital += own_top;
    if (!pair.is_among(low_digits))
      high = std::max(high, top), own_high = std::max(own_high, own_top);
    width += pair.shape->advance, own_width += pair.drawn.advance;
  }
  if (pairs.size() < fewest || !(own_high > 0) || !(width > 0) || !(own_width > 0))
    return std::nullopt;
  float scale = own_low > 0 ? low / own_low : high / own_high;
  // Letters of typewriters are exactly as wide as those beside them. What makes them a bit higher
  // or lower than these is no reason to make them wider or narrower, too.
  constexpr float same = 1.06f, narrowest = 0.4f, widest = 1.5f;
  float stretch = width / own_width / scale;
  if (std::max(stretch, 1 / stretch) < same) {
    if (is_typewriter) scale *= stretch;
    stretch = 1;
  }
  constexpr float smallest = 0.35f, largest = 2.5f;
  if (!(scale > smallest && scale < largest) || !(stretch > narrowest && stretch < widest))
    return std::nullopt;
  // Small letters are higher in some fonts, beside capitals of the same height.
  constexpr float clearly = 0.03f, most = 0.8f;
  float high_scale = scale;
  if (!is_typewriter && own_capital > 0)
    if (const float other = capital / own_capital, part = std::abs(other / scale - 1);
        part > clearly && part < most)
      high_scale = other;
  return Fit{scale, high_scale, stretch};
}

/// As a part of the ink; nothing if there is none.
std::optional<float> difference_of(const std::vector<Pair>& pairs, const Fit& fit,
                                   GenericClass generic) {
  constexpr std::u32string_view round = U"bcdeopqCGOQ0θορσφΘΟΦеорсфэОСФЭ";
  // Some letters of any typewriter have feet.
  const std::u32string_view footed = generic == GenericClass::Monospace
                                         ? U"hkmnHKMNPTY"
                                         : U"fhiklmnrFHIKMNPTYΗΙΚΜΝΠΡΤΥгийкмнпцшщГИЙКМНПРТШ";
  float ink = 0, own_ink = 0, shared = 0;
  // How much wider stems are where they stand on the line: that makes a serif.
  float foot = 0, stem = 0, own_foot = 0, own_stem = 0;
  // The round strokes of serif fonts are thin at the top and at the bottom, slanted ones, too.
  float thin = 0, own_thin = 0;
  // How much further to the right one lies than the other, the higher, the more.
  float slant = 0, reach = 0;
  for (const Pair& pair : pairs) {
    const Cut &shape = *pair.shape, other = cut_letter(pair.drawn, fit.scale, fit.stretch);
    const float shift = shape.middle() - other.middle();
    constexpr size_t stem_row = 22;
    if (pair.is_among(footed)) {
      foot += shape.foot, stem += length_of(shape.ink[stem_row]);
      own_foot += other.foot, own_stem += length_of(other.ink[stem_row]);
    }
    if (pair.is_among(round)) thin += shape.thin, own_thin += other.thin;
    const float half = std::min(shape.top, other.top) / 2;
    for (size_t row = 0; row < rows; ++row) {
      const Ink &here = shape.ink[row], &there = other.ink[row];
      const float length = length_of(here), own_length = length_of(there);
      ink += length, own_ink += own_length;
      shared += 2 * shared_length(here, there, shift);
      const float y = lowest + step * static_cast<float>(row);
      if (!(length > 0) || !(own_length > 0) || y < 0 || y > 2 * half) continue;
      slant += (middle_of(here) - middle_of(there) - shift) * (y - half);
      reach += (y - half) * (y - half);
    }
  }
  if (!(ink > 0) || !(own_ink > 0) || !(reach > 0)) return std::nullopt;
  // Letters that are wider or rounder meet more of a bold font, and don't look bold for that.
  // Heavier ones would stress a word that nobody wanted to stress.
  const float weight = own_ink > ink ? 1.1f : 0.5f;
  constexpr float serifs = 0.3f, widths = 0.25f, slants = 0.8f, straight = 0.04f, even = 0.08f;
  float difference = 1 - shared / (ink + own_ink) + weight * std::abs(std::log(ink / own_ink)) +
                     widths * std::abs(std::log(fit.stretch)) +
                     slants * std::max(0.f, std::abs(slant / reach) - straight);
  // Without one they may be a bit narrower there, when their ends are round.
  if (stem > 0 && own_stem > 0)
    difference +=
        serifs *
        std::abs(std::log(std::max(1.f, foot / stem) / std::max(1.f, own_foot / own_stem)));
  // Slanted ones have theirs at the top.
  constexpr float certain = 1.6f, another = 0.15f;
  if (generic == GenericClass::Sans && foot > certain * stem) difference += another;
  if (thin > 0 && own_thin > 0)
    difference +=
        serifs *
        std::max(0.f, std::abs(std::log(thin / own_thin) - std::log(ink / own_ink)) - even);
  return difference;
}

/// How a font would do that draws its letters with `draw`.
template <class Draw>
std::optional<StandIn> compare(const std::map<char32_t, Cut>& letters, const FontLook& look,
                               double surprise, Draw draw) {
  std::vector<Pair> pairs;
  for (const auto& [character, shape] : letters)
    if (LetterShape drawn = draw(character); !drawn.steps.empty())
      pairs.push_back({character, &shape, std::move(drawn)});
  const auto fit = fit_of(pairs, look.generic == GenericClass::Monospace);
  auto difference = fit ? difference_of(pairs, *fit, look.generic) : std::nullopt;
  if (!difference) return std::nullopt;
  // The worse they fit, the less their shapes tell.
  constexpr float good = 0.3f, much = 10;
  *difference += static_cast<float>(surprise) * (1 + much * std::max(0.f, *difference - good));
  return StandIn{look, fit->scale, fit->high_scale, fit->stretch, *difference};
}

/// Other fonts that the program's packages bring, or that most computers have.
constexpr std::pair<GenericClass, std::string_view> usual_fonts[] = {
    {GenericClass::Sans,
     "NotoSans-Regular NotoSans-Bold NotoSans-Italic NotoSans-BoldItalic DejaVuSans "
     "DejaVuSans-Bold DejaVuSans-Oblique DejaVuSans-BoldOblique DejaVuSans-ExtraLight Inter-Thin "
     "Inter-ExtraLight Inter-Light Inter-Regular Inter-Medium Inter-SemiBold Inter-Bold "
     "Inter-ExtraBold Inter-Black Inter-ThinItalic Inter-ExtraLightItalic Inter-LightItalic "
     "Inter-Italic Inter-MediumItalic Inter-SemiBoldItalic Inter-BoldItalic Inter-BlackItalic "
     "Carlito Carlito-Bold Carlito-Italic Carlito-BoldItalic NimbusSansNarrow-Regular "
     "NimbusSans-Regular NimbusSans-Bold NimbusSans-Italic NimbusSans-BoldItalic "
     "NimbusSansNarrow-Bold NimbusSansNarrow-Oblique NimbusSansNarrow-BoldOblique URWGothic-Book "
     "URWGothic-Demi URWGothic-BookOblique URWGothic-DemiOblique LMSans10-Regular LMSans10-Bold "
     "LMSans10-Oblique LMSans10-BoldOblique LMSans17-Regular LMSansDemiCond10-Regular"},
    {GenericClass::Serif,
     "NimbusRoman-Regular NimbusRoman-Bold NimbusRoman-Italic NimbusRoman-BoldItalic "
     "NotoSerif-Regular NotoSerif-Bold NotoSerif-Italic NotoSerif-BoldItalic DejaVuSerif "
     "DejaVuSerif-Bold Caladea-Regular Caladea-Bold Caladea-Italic Caladea-BoldItalic P052-Roman "
     "P052-Bold P052-Italic P052-BoldItalic C059-Roman C059-Bold C059-Italic C059-BdIta "
     "LMRoman10-Regular LMRoman10-Bold LMRoman10-Italic LMRoman10-BoldItalic LMRoman17-Regular "
     "LMRoman12-Bold LMRomanDemi10-Regular LMRomanSlant10-Regular "
     "LMRomanSlant10-Bold"},
    {GenericClass::Monospace,
     "DejaVuSansMono DejaVuSansMono-Bold DejaVuSansMono-Oblique DejaVuSansMono-BoldOblique "
     "NotoSansMono-Regular NotoSansMono-Bold NimbusMonoPS-Regular NimbusMonoPS-Bold "
     "NimbusMonoPS-Italic NimbusMonoPS-BoldItalic LMMono10-Regular LMMono10-Italic "
     "LMMonoLt10-Regular LMMonoLt10-Bold LMMonoLt10-Oblique LMMonoLt10-BoldOblique "
     "LMMonoSlant10-Regular"}};

FontLook look_of(std::string_view name, GenericClass generic) {
  const auto says = [&](std::initializer_list<std::string_view> words) {
    return std::ranges::any_of(words, [&](auto word) { return name.find(word) != name.npos; });
  };
  return {says({"Bold", "Bd", "Demi", "Black"}), says({"Ita", "Oblique", "Slant"}), generic};
}

/// Some are enough, small ones rather than capitals and digits. Worn ones have thousands of edges.
std::map<char32_t, Cut> cut_letters(const DrawnLetters& all) {
  constexpr size_t enough = 24, most_steps = 1500;
  std::map<char32_t, Cut> letters;
  for (auto letter = all.rbegin(); letter != all.rend() && letters.size() < enough; ++letter)
    if (letter->second.steps.size() <= most_steps || letter->second.is_dotted)
      letters.emplace(letter->first, cut_letter(letter->second, 1, 1));
  return letters;
}

}  // namespace

std::optional<StandIn> likeness(const DrawnLetters& letters, std::string_view name,
                                const FontLook& look) {
  const auto font = SystemFont::named(name, look);
  if (!font) return std::nullopt;
  return compare(cut_letters(letters), look, 0, [&](char32_t c) { return font->letter_shape(c); });
}

double seen_difference(const DrawnLetters& all, const StandIn& other) {
  const auto installed =
      other.name.empty() ? std::nullopt : SystemFont::named(other.name, other.look);
  const auto built_in =
      installed ? std::nullopt
                : Outlines::open(liberation_font_data(LiberationFont::for_look(other.look)));
  constexpr float blur = 0.03f, lighter = 0.15f, of_weight = 0.6f, upright = 0.06f, of_slant = 0.8f;
  float ink = 0, own_ink = 0, blurred = 0, shared = 0, slant = 0, reach = 0;
  size_t strokes = 0, own_strokes = 0;
  for (const auto& [character, shape] : cut_letters(all)) {
    // Digits may go below the line, or not, in the same font.
    if (character <= U'9') continue;
    const LetterShape drawn = installed  ? installed->letter_shape(character)
                              : built_in ? built_in->letter(character)
                                         : LetterShape();
    if (drawn.steps.empty()) continue;
    const bool is_capital = character >= U'A' && character <= U'Z';
    const Cut cut =
        cut_letter(drawn, static_cast<float>(is_capital ? other.high_scale : other.scale),
                   static_cast<float>(other.stretch));
    const float shift = shape.middle() - cut.middle();
    const float half = std::min(shape.top, cut.top) / 2;
    for (size_t row = 0; row < rows; ++row) {
      const Ink &here = shape.ink[row], &there = cut.ink[row];
      const Ink wide = widened(here, blur), own_wide = widened(there, blur);
      ink += length_of(here), own_ink += length_of(there);
      strokes += here.size(), own_strokes += there.size();
      blurred += length_of(wide) + length_of(own_wide);
      shared += 2 * shared_length(wide, own_wide, shift);
      const float y = lowest + step * static_cast<float>(row);
      if (here.empty() || there.empty() || y < 0 || y > 2 * half) continue;
      slant += (middle_of(here) - middle_of(there) - shift) * (y - half);
      reach += (y - half) * (y - half);
    }
  }
  if (!(ink > 0) || !(own_ink > 0) || !(reach > 0)) return 0;
  // Hollow letters, as those for sets of numbers.
  constexpr double more = 1.45;
  if (static_cast<double>(strokes) > more * static_cast<double>(own_strokes)) return 1;
  return 1 - shared / blurred +
         of_weight * std::max(0.f, std::abs(std::log(own_ink / ink)) - lighter) +
         of_slant * std::max(0.f, std::abs(slant / reach) - upright);
}

std::optional<double> evenness_of_strokes(const DrawnLetters& letters) {
  constexpr float between = 0.02f;
  constexpr size_t fewest = 60;
  constexpr char32_t kana = 0x3040, behind_kana = 0x3100;  // these are round in all fonts
  std::vector<float> standing, lying;
  for (const auto& [character, shape] : letters) {
    if (character >= kana && character < behind_kana) continue;
    auto edges = edges_of(shape, 1);
    for (auto* strokes : {&standing, &lying}) {
      for (float at = -0.2f; at < 1; at += between)
        for (const auto& [from, to] : ink_at(edges, at)) strokes->push_back(to - from);
      for (auto& [from, to] : edges) std::swap(from.x, from.y), std::swap(to.x, to.y);
    }
  }
  if (std::min(standing.size(), lying.size()) < fewest) return std::nullopt;
  // Those that are cut lengthwise are much longer.
  const auto usual = [](std::vector<float>& strokes) {
    const auto third = strokes.begin() + static_cast<ptrdiff_t>(strokes.size() / 3);
    std::ranges::nth_element(strokes, third);
    return *third;
  };
  return usual(lying) / usual(standing);
}

std::vector<StandIn> stand_ins(const DrawnLetters& all, const Surprise& surprise) {
  const auto letters = cut_letters(all);
  std::optional<StandIn> built_in;
  for (const LiberationFont& font : all_liberation_fonts()) {
    const FontLook look{font.bold, font.italic, static_cast<GenericClass>(font.family)};
    const auto doubt = surprise(look);
    if (!doubt) continue;
    if (const auto outlines = Outlines::open(liberation_font_data(font)))
      if (auto found =
              compare(letters, look, *doubt, [&](char32_t c) { return outlines->letter(c); });
          found && (!built_in || found->difference < built_in->difference))
        built_in = std::move(found);
  }
  if (!built_in) return {};
  // Every font is another one; what nearly fits shall not bring one more into the file.
  constexpr double nearer = 0.95, near = 0.15;
  std::vector<StandIn> found;
  if (built_in->difference > near)
    for (const auto& [generic, names] : usual_fonts)
      for (const std::string_view name : foundation::split(names, ' ')) {
        const FontLook look = look_of(name, generic);
        const auto doubt = surprise(look);
        const auto font = doubt ? SystemFont::named(name, look) : std::nullopt;
        if (!font || font->name() != name) continue;
        auto other =
            compare(letters, look, *doubt, [&](char32_t c) { return font->letter_shape(c); });
        if (!other || !(other->difference < nearer * built_in->difference)) continue;
        other->name = name;
        found.push_back(std::move(*other));
      }
  std::ranges::sort(found, {}, &StandIn::difference);
  // Those behind the first are for letters that it lacks.
  constexpr size_t enough = 8;
  found.resize(std::min(found.size(), enough));
  found.push_back(std::move(*built_in));
  return found;
}

}  // namespace pdf_editor::pdf::fonts
