#include "pdf_engine/fonts/strangeness.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pdf_engine/fonts/letter_sketch.h"
#include "pdf_engine/fonts/liberation.h"
#include "pdf_engine/fonts/outlines.h"

namespace pdf_editor::pdf::fonts {
namespace {

constexpr size_t alphabet = 26;
using Alphabet = std::array<std::vector<Sketches>, alphabet>;

/// Of built-in fonts: the small letters, and the capitals 32 places before them.
Alphabet alphabet_of(std::u32string_view letters) {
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
  static const Alphabet latin = alphabet_of(U"abcdefghijklmnopqrstuvwxyz");
  // As fonts have them that call them by Latin letters.
  static const Alphabet greek = alphabet_of(U"αβςδεφγηιθκλμνοπχρστυωωξψζ");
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
