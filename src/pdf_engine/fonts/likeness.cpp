#include "pdf_engine/fonts/likeness.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>
#include <vector>

#include "pdf_engine/fonts/liberation.h"
#include "pdf_engine/fonts/outlines.h"
#include "pdf_engine/fonts/system_font.h"

namespace pdf_editor::pdf::fonts {
namespace {

using Point = LetterShape::Point;

struct Edge {
  Point from, to;
};

/// Curves as a few straight lines; each part of the letter closed.
std::vector<Edge> edges_of(const LetterShape& shape, float scale) {
  using Kind = LetterShape::Step::Kind;
  std::vector<Edge> edges;
  Point start, at;
  const auto go = [&](Point to) {
    edges.push_back({at, to});
    at = to;
  };
  for (const LetterShape::Step& step : shape.steps) {
    std::array<Point, 3> points = step.points;
    for (Point& point : points) point = {point.x * scale, point.y * scale};
    switch (step.kind) {
      case Kind::Move:
        go(start);
        start = at = points[0];
        break;
      case Kind::Line:
        go(points[0]);
        break;
      case Kind::Curve: {
        constexpr int parts = 6;
        const Point first = at;
        for (int i = 1; i <= parts; ++i) {
          const float t = static_cast<float>(i) / parts, u = 1 - t;
          const auto mix = [&](float a, float b, float c, float d) {
            return u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d;
          };
          go({mix(first.x, points[0].x, points[1].x, points[2].x),
              mix(first.y, points[0].y, points[1].y, points[2].y)});
        }
        break;
      }
      case Kind::Close:
        go(start);
    }
  }
  go(start);
  return edges;
}

float top_of(const LetterShape& shape) {
  float top = 0;
  for (const Edge& edge : edges_of(shape, 1)) top = std::max(top, edge.to.y);
  return top;
}

/// Where a line through a letter meets ink.
using Ink = std::vector<std::pair<float, float>>;

Ink ink_at(const std::vector<Edge>& edges, float y) {
  std::vector<std::pair<float, int>> crossings;
  for (const auto& [from, to] : edges)
    if ((from.y <= y) != (to.y <= y))
      crossings.emplace_back(from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y),
                             from.y <= y ? 1 : -1);
  std::ranges::sort(crossings);
  Ink ink;
  int turns = 0;
  float start = 0;
  for (const auto& [x, turn] : crossings) {
    if (turns == 0) start = x;
    turns += turn;
    if (turns == 0) ink.emplace_back(start, x);
  }
  return ink;
}

float length_of(const Ink& ink) {
  float length = 0;
  for (const auto& [from, to] : ink) length += to - from;
  return length;
}

float shared_length(const Ink& one, const Ink& other, float shift) {
  float length = 0;
  for (const auto& [from, to] : one)
    for (const auto& [start, end] : other)
      length += std::max(0.f, std::min(to, end + shift) - std::max(from, start + shift));
  return length;
}

float middle_of(const std::vector<Edge>& edges) {
  float left = INFINITY, right = -INFINITY;
  for (const Edge& edge : edges)
    left = std::min(left, edge.to.x), right = std::max(right, edge.to.x);
  return (left + right) / 2;
}

/// How a font would do that draws its letters with `draw`.
template <class Draw>
std::optional<StandIn> compare(const DrawnLetters& letters, const FontLook& look, Draw draw) {
  constexpr size_t fewest = 3;
  constexpr std::u32string_view low_letters = U"acemnorsuvwxz", footed = U"fhiklmnrFHIKMNPTY";
  struct Pair {
    const LetterShape* shape;
    LetterShape drawn;
    bool has_feet;
  };
  std::vector<Pair> pairs;
  float low = 0, own_low = 0, high = 0, own_high = 0, capital = 0, own_capital = 0;
  for (const auto& [character, shape] : letters) {
    LetterShape other = draw(character);
    if (other.steps.empty()) continue;
    const float top = top_of(shape), own_top = top_of(other);
    if (low_letters.find(character) != low_letters.npos) low += top, own_low += own_top;
    if (character >= U'A' && character <= U'Z') capital += top, own_capital += own_top;
    high += top, own_high += own_top;
    pairs.push_back({&shape, std::move(other), footed.find(character) != footed.npos});
  }
  if (pairs.size() < fewest || !(own_high > 0)) return std::nullopt;
  float scale = own_low > 0 ? low / own_low : high / own_high;
  // Letters of typewriters are as wide as those beside them, however high that makes them.
  const float own_advance = pairs.front().drawn.advance;
  if (look.generic == GenericClass::Monospace && own_advance > 0)
    scale = pairs.front().shape->advance / own_advance;
  constexpr float smallest = 0.6f, largest = 2.5f;
  if (!(scale > smallest && scale < largest)) return std::nullopt;
  // Small letters are higher in some fonts, beside capitals of the same height.
  constexpr float clearly = 0.03f, most = 0.25f;
  float high_scale = scale;
  if (look.generic != GenericClass::Monospace && own_capital > 0)
    if (const float other = capital / own_capital, part = std::abs(other / scale - 1);
        part > clearly && part < most)
      high_scale = other;

  float ink = 0, own_ink = 0, shared = 0, width = 0, own_width = 0;
  // How much wider stems are where they stand on the line: that makes a serif.
  float foot = 0, stem = 0, own_foot = 0, own_stem = 0;
  for (const auto& [shape, drawn, has_feet] : pairs) {
    const auto edges = edges_of(*shape, 1), other = edges_of(drawn, scale);
    const float shift = middle_of(edges) - middle_of(other);
    width += shape->advance, own_width += drawn.advance * scale;
    constexpr float foot_height = 0.01f, stem_height = 0.2f;
    if (has_feet) {
      foot += length_of(ink_at(edges, foot_height));
      stem += length_of(ink_at(edges, stem_height));
      own_foot += length_of(ink_at(other, foot_height));
      own_stem += length_of(ink_at(other, stem_height));
    }
    constexpr float step = 0.02f;
    for (float y = -0.25f + step / 3; y < 1; y += step) {
      const Ink here = ink_at(edges, y), there = ink_at(other, y);
      ink += length_of(here), own_ink += length_of(there);
      shared += 2 * shared_length(here, there, shift);
    }
  }
  if (!(ink > 0) || !(own_ink > 0)) return std::nullopt;
  // Letters that are wider or rounder meet more of a bold font, and don't look bold for that.
  // Heavier ones would stress a word that nobody wanted to stress.
  const float weight = own_ink > ink ? 1.1f : 0.5f;
  constexpr float serifs = 0.3f, room = 0.3f;
  float difference = 1 - shared / (ink + own_ink) + weight * std::abs(std::log(ink / own_ink));
  if (width > 0 && own_width > 0) difference += room * std::abs(std::log(width / own_width));
  // Without one they may be a bit narrower there, when their ends are round.
  if (stem > 0 && own_stem > 0)
    difference +=
        serifs *
        std::abs(std::log(std::max(1.f, foot / stem) / std::max(1.f, own_foot / own_stem)));
  return StandIn{look, scale, high_scale, difference};
}

/// Other fonts that the program's packages bring, or that most computers have.
constexpr std::pair<std::string_view, FontLook> usual_fonts[] = {
    {"NotoSans-Regular", {}},
    {"NotoSans-Bold", {.bold = true}},
    {"NotoSans-Italic", {.italic = true}},
    {"NotoSans-BoldItalic", {.bold = true, .italic = true}},
    {"NotoSerif-Regular", {.generic = GenericClass::Serif}},
    {"NotoSerif-Bold", {.bold = true, .generic = GenericClass::Serif}},
    {"NotoSerif-Italic", {.italic = true, .generic = GenericClass::Serif}},
    {"NotoSerif-BoldItalic", {.bold = true, .italic = true, .generic = GenericClass::Serif}},
    {"DejaVuSans", {}},
    {"DejaVuSans-Bold", {.bold = true}},
    {"DejaVuSansMono", {.generic = GenericClass::Monospace}},
    {"DejaVuSansMono-Bold", {.bold = true, .generic = GenericClass::Monospace}},
    {"NotoSansMono-Regular", {.generic = GenericClass::Monospace}},
    {"NotoSansMono-Bold", {.bold = true, .generic = GenericClass::Monospace}},
    {"Inter-ExtraLight", {}},
    {"Inter-Light", {}},
    {"Inter-Regular", {}},
    {"Inter-Medium", {}},
    {"Inter-SemiBold", {.bold = true}},
    {"Inter-LightItalic", {.italic = true}},
    {"Inter-MediumItalic", {.italic = true}},
    {"Carlito", {}},
    {"Carlito-Bold", {.bold = true}},
    {"Carlito-Italic", {.italic = true}},
    {"Carlito-BoldItalic", {.bold = true, .italic = true}},
    {"NimbusSansNarrow-Regular", {}},
    {"NimbusSansNarrow-Bold", {.bold = true}},
    {"URWGothic-Book", {}},
    {"URWGothic-Demi", {.bold = true}},
    {"P052-Roman", {.generic = GenericClass::Serif}},
    {"P052-Bold", {.bold = true, .generic = GenericClass::Serif}},
    {"P052-Italic", {.italic = true, .generic = GenericClass::Serif}},
    {"C059-Roman", {.generic = GenericClass::Serif}},
    {"C059-Bold", {.bold = true, .generic = GenericClass::Serif}},
    {"C059-Italic", {.italic = true, .generic = GenericClass::Serif}}};

}  // namespace

std::vector<StandIn> stand_ins(const DrawnLetters& all,
                               const std::function<bool(const FontLook&)>& may_be) {
  // Some are enough, small ones rather than capitals and digits. Worn ones have thousands of edges.
  constexpr size_t enough = 24, most_steps = 400;
  DrawnLetters letters;
  for (auto letter = all.rbegin(); letter != all.rend() && letters.size() < enough; ++letter)
    if (letter->second.steps.size() <= most_steps) letters.insert(*letter);
  std::optional<StandIn> built_in, installed;
  const auto keep = [](std::optional<StandIn>& best, std::optional<StandIn> found) {
    const bool is_better = found && (!best || found->difference < best->difference);
    if (is_better) best = std::move(found);
    return is_better;
  };
  for (const LiberationFont& font : all_liberation_fonts()) {
    const FontLook look{font.bold, font.italic, static_cast<GenericClass>(font.family)};
    if (!may_be(look)) continue;
    if (const auto outlines = Outlines::open(liberation_font_data(font)))
      keep(built_in, compare(letters, look, [&](char32_t c) { return outlines->letter(c); }));
  }
  if (!built_in) return {};
  // Every font is another one; what nearly fits shall not bring one more into the file.
  constexpr double nearer = 0.95, near = 0.12;
  if (built_in->difference > near)
    for (const auto& [name, look] : usual_fonts)
      if (const auto font = may_be(look) ? SystemFont::named(name, look) : std::nullopt;
          font && font->name() == name && keep(installed, compare(letters, look, [&](char32_t c) {
                                                 return font->letter_shape(c);
                                               })))
        installed->name = name;
  std::vector<StandIn> found;
  if (installed && installed->difference < nearer * built_in->difference)
    found.push_back(std::move(*installed));
  found.push_back(std::move(*built_in));
  return found;
}

}  // namespace pdf_editor::pdf::fonts
