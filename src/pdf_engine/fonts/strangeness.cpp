#include "pdf_engine/fonts/strangeness.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pdf_engine/fonts/ink.h"
#include "pdf_engine/fonts/liberation.h"
#include "pdf_engine/fonts/outlines.h"

namespace pdf_editor::pdf::fonts {
namespace {

/// A letter stretched to a square, upright: how much ink each part of it has.
struct Sketch {
  static constexpr size_t side = 10;
  std::array<float, side * side> ink{};
  float slimness = 0;  ///< logarithm of its height, as a part of its width
};

constexpr size_t sketch_lines = 50;

struct Inks {
  std::array<Ink, sketch_lines> lines;
  double bottom = 0, step = 0;  ///< between lines
  double height_of(size_t line) const { return bottom + (static_cast<double>(line) + 0.5) * step; }
};

struct Frame {
  double left, bottom, width, height;
  double slant = 0;  ///< how far it goes to the right for each step up
};

Sketch sketch_of(const Inks& ink, const Frame& frame) {
  Sketch sketch{.slimness = static_cast<float>(std::log(frame.height / frame.width))};
  constexpr auto side = static_cast<double>(Sketch::side);
  for (size_t line = 0; line < sketch_lines; ++line) {
    const double above = ink.height_of(line) - frame.bottom;
    const double row = above / frame.height * side;
    if (!(row >= 0) || row >= side) continue;
    const auto part_at = [&](double x) {
      return (x - frame.left - frame.slant * above) / frame.width * side;
    };
    for (const auto& [from, to] : ink.lines[line])
      for (size_t column = 0; column < Sketch::side; ++column) {
        const auto left = static_cast<double>(column);
        const double length = std::min(left + 1, part_at(to)) - std::max(left, part_at(from));
        sketch.ink[static_cast<size_t>(row) * Sketch::side + column] +=
            static_cast<float>(std::max(0., length) * ink.step / frame.height * side);
      }
  }
  return sketch;
}

/// Blurred, and as if all had as much ink: thin letters look like heavy ones.
void even_out(Sketch& sketch) {
  constexpr auto side = static_cast<int>(Sketch::side);
  const auto plain = sketch.ink;
  double length = 0;
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      float sum = 0;
      for (int i = std::max(0, y - 1); i < std::min(side, y + 2); ++i)
        for (int k = std::max(0, x - 1); k < std::min(side, x + 2); ++k)
          sum += plain[static_cast<size_t>(i * side + k)] * (i == y ? 2.f : 1.f) *
                 (k == x ? 2.f : 1.f);
      sketch.ink[static_cast<size_t>(y * side + x)] = sum;
      length += double{sum} * sum;
    }
  for (float& ink : sketch.ink) ink /= static_cast<float>(std::sqrt(length));
}

/// As it fills its box, and as most of its ink lies: swashes reach far out.
using Sketches = std::array<Sketch, 2>;

std::optional<Sketches> sketches_of(const LetterShape& shape) {
  const auto edges = edges_of(shape, 1);
  float bottom = INFINITY, top = -INFINITY;
  for (const Edge& edge : edges)
    bottom = std::min(bottom, edge.to.y), top = std::max(top, edge.to.y);
  Inks ink{.lines = {}, .bottom = bottom, .step = (top - bottom) / double{sketch_lines}};
  double all = 0, x = 0, y = 0, xx = 0, xy = 0, yy = 0, left = INFINITY, right = -INFINITY;
  for (size_t line = 0; line < sketch_lines; ++line) {
    const double height = ink.height_of(line);
    ink.lines[line] = ink_at(edges, static_cast<float>(height));
    for (const auto& [from, to] : ink.lines[line]) {
      const double length = to - from, middle = (from + to) / 2;
      left = std::min<double>(left, from), right = std::max<double>(right, to);
      all += length, x += length * middle, y += length * height;
      xx += length * (middle * middle + length * length / 12);
      xy += length * middle * height, yy += length * height * height;
    }
  }
  if (!(all > 0)) return std::nullopt;
  x /= all, y /= all, yy = yy / all - y * y, xy = xy / all - x * y;
  const double slant = yy > 0 ? xy / yy : 0;
  xx = xx / all - x * x - slant * xy;
  if (!(xx > 0) || !(yy > 0)) return std::nullopt;
  constexpr double reach = 2.2;
  const double width = reach * std::sqrt(xx), height = reach * std::sqrt(yy);
  Sketches sketches{
      sketch_of(ink, {left, bottom, right - left, top - bottom}),
      sketch_of(ink, {x - width - slant * height, y - height, 2 * width, 2 * height, slant})};
  for (Sketch& sketch : sketches) even_out(sketch);
  return sketches;
}

float difference_of(const Sketches& one, const Sketches& other) {
  constexpr float of_slimness = 0.25f;
  float difference = 0;
  for (size_t kind = 0; kind < one.size(); ++kind) {
    float same = 0;
    for (size_t i = 0; i < one[kind].ink.size(); ++i) same += one[kind].ink[i] * other[kind].ink[i];
    difference += 1 - same + of_slimness * std::abs(one[kind].slimness - other[kind].slimness);
  }
  return difference;
}

constexpr size_t alphabet = 26;
using Alphabet = std::array<std::vector<Sketches>, alphabet>;

/// Of built-in fonts: the small letters, and the capitals 32 places before them.
Alphabet sketches_of(std::u32string_view letters) {
  Alphabet sketches;
  for (const FontLook& look :
       {FontLook{.generic = GenericClass::Serif},
        FontLook{.italic = true, .generic = GenericClass::Serif},
        FontLook{.generic = GenericClass::Sans}, FontLook{.generic = GenericClass::Monospace}})
    if (const auto font = Outlines::open(liberation_font_data(LiberationFont::for_look(look))))
      for (size_t i = 0; i < alphabet; ++i)
        for (const uint32_t letter : {letters[i] - 0u, letters[i] - 32u})
          if (auto sketch = sketches_of(font->letter(letter)))
            sketches[i].push_back(std::move(*sketch));
  return sketches;
}

float least_difference(const Sketches& letter, const std::vector<Sketches>& others) {
  float least = INFINITY;
  for (const Sketches& other : others) least = std::min(least, difference_of(letter, other));
  return least;
}

}  // namespace

std::optional<double> strangeness(const DrawnLetters& letters) {
  static const Alphabet latin = sketches_of(U"abcdefghijklmnopqrstuvwxyz");
  // As fonts have them that call them by Latin letters.
  static const Alphabet greek = sketches_of(U"αβςδεφγηιθκλμνοπχρστυωωξψζ");
  std::vector<std::pair<size_t, Sketches>> sketches;  // with the letter's number
  // Whole fonts may be narrow or wide.
  std::array<float, 2> slimmer{};
  for (const auto& [character, shape] : letters) {
    const char32_t small = character >= U'A' && character <= U'Z' ? character + 32 : character;
    const auto sketch = small >= U'a' && small <= U'z' ? sketches_of(shape) : std::nullopt;
    if (!sketch) continue;
    const auto& usual = latin[sketches.emplace_back(small - U'a', *sketch).first];
    for (size_t kind = 0; kind < slimmer.size(); ++kind)
      for (const Sketches& it : usual)
        slimmer[kind] +=
            ((*sketch)[kind].slimness - it[kind].slimness) / static_cast<float>(usual.size());
  }
  constexpr size_t fewest = 5;
  if (sketches.size() < fewest) return std::nullopt;
  size_t nearer = 0;
  float as_latin = 0, as_greek = 0;
  for (auto& [letter, sketch] : sketches) {
    for (size_t kind = 0; kind < slimmer.size(); ++kind)
      sketch[kind].slimness -= slimmer[kind] / static_cast<float>(sketches.size());
    const float own = least_difference(sketch, latin[letter]);
    nearer += static_cast<size_t>(std::ranges::count_if(
        latin, [&](const auto& other) { return least_difference(sketch, other) < own; }));
    as_latin += own, as_greek += least_difference(sketch, greek[letter]);
  }
  constexpr double by_chance = 0.5;
  if (as_greek < as_latin) return by_chance;
  return static_cast<double>(nearer) / static_cast<double>(sketches.size() * (alphabet - 1));
}

}  // namespace pdf_editor::pdf::fonts
