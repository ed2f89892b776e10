#include "pdf_engine/fonts/mixed_bytes.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <vector>

#include "pdf_engine/fonts/letter_sketch.h"
#include "pdf_engine/fonts/liberation.h"
#include "pdf_engine/fonts/outlines.h"

namespace pdf_editor::pdf::fonts {
namespace {

/// What stands on top of each other in a letter, such as "e", "^" and a dot below, and where the
/// whole stands: "’" and "," differ only in that. "1" is wider than "ı".
struct Form {
  std::vector<Sketches> parts;
  float bottom, top, advance;
};

/// The outline of a letter in pieces, the lowest first, with white between them.
std::vector<LetterShape> parts_of(const LetterShape& shape) {
  struct Part {
    float bottom = INFINITY, top = -INFINITY;
    LetterShape shape = {};
  };
  std::vector<Part> outlines, parts;
  for (const LetterShape::Step& step : shape.steps) {
    using Kind = LetterShape::Step::Kind;
    if (step.kind == Kind::Move || outlines.empty()) outlines.emplace_back();
    Part& outline = outlines.back();
    outline.shape.steps.push_back(step);
    if (step.kind == Kind::Close) continue;
    const float y = step.points[step.kind == Kind::Curve ? 2 : 0].y;
    outline.bottom = std::min(outline.bottom, y), outline.top = std::max(outline.top, y);
  }
  std::ranges::sort(outlines, {}, &Part::bottom);
  for (Part& outline : outlines)
    if (parts.empty() || outline.bottom > parts.back().top) {
      parts.push_back(std::move(outline));
    } else {
      std::ranges::move(outline.shape.steps, std::back_inserter(parts.back().shape.steps));
      parts.back().top = std::max(parts.back().top, outline.top);
    }
  std::vector<LetterShape> shapes;
  for (Part& part : parts) shapes.push_back(std::move(part.shape));
  return shapes;
}

std::optional<Form> form_of(const LetterShape& shape) {
  Form form{{}, INFINITY, -INFINITY, shape.advance};
  for (const LetterShape& part : parts_of(shape))
    if (const auto sketches = sketches_of(part)) form.parts.push_back(*sketches);
  if (form.parts.empty()) return std::nullopt;
  for (const LetterShape::Step& step : shape.steps) {
    if (step.kind == LetterShape::Step::Kind::Close) continue;
    const float y = step.points[step.kind == LetterShape::Step::Kind::Curve ? 2 : 0].y;
    form.bottom = std::min(form.bottom, y), form.top = std::max(form.top, y);
  }
  return form;
}

float difference_of(const Form& one, const Form& other) {
  if (one.parts.size() != other.parts.size()) return INFINITY;
  float difference = std::abs(one.bottom - other.bottom) + std::abs(one.top - other.top) +
                     std::abs(one.advance - other.advance);
  for (size_t i = 0; i < one.parts.size(); ++i)
    difference +=
        difference_of(one.parts[i], other.parts[i]) / static_cast<float>(one.parts.size());
  return difference;
}

float least_difference(const Form& letter, const std::vector<Form>& others) {
  float least = INFINITY;
  for (const Form& other : others) least = std::min(least, difference_of(letter, other));
  return least;
}

using Forms = std::map<char32_t, std::vector<Form>>;

/// Of built-in fonts: letters with accents, Greek, Cyrillic, Hebrew and signs of punctuation.
Forms usual_forms() {
  Forms forms;
  for (const FontLook& look :
       {FontLook{.generic = GenericClass::Serif},
        FontLook{.italic = true, .generic = GenericClass::Serif},
        FontLook{.generic = GenericClass::Sans}, FontLook{.generic = GenericClass::Monospace}})
    if (const auto font = Outlines::open(liberation_font_data(LiberationFont::for_look(look))))
      for (const auto& [first, last] : {std::pair(U'!', U'\u017f'),
                                        {U'\u01a0', U'\u01b0'},
                                        {U'\u0386', U'\u03ce'},
                                        {U'\u0401', U'\u045f'},
                                        {U'\u0490', U'\u0491'},
                                        {U'\u05d0', U'\u05ea'},
                                        {U'\u1ea0', U'\u1ef9'},
                                        {U'\u2013', U'\u203a'},
                                        {U'\u20ac', U'\u20ac'},
                                        {U'\u2116', U'\u2122'}})
        for (char32_t c = first; c <= last; ++c)
          if (auto form = form_of(font->letter(c))) forms[c].push_back(std::move(*form));
  return forms;
}

/// Whether one may have become the other. In a row of letters, only the bytes of the first were
/// mixed, and the others counted on from there.
bool may_become(char32_t character, char32_t said) {
  const char32_t high = character >> 8, low = character & 0xff;
  return high > 0 && said >= low && said <= low + high;
}

bool is_first(char32_t character, char32_t said) {
  return ((character >> 8) | (character & 0xff)) == said;
}

/// From this difference on, it is another letter.
constexpr float same = 0.45f;

struct Guess {
  float difference;
  uint32_t code;
  char32_t character;
};

struct Letter {
  uint32_t code;
  char32_t said;
  double width;
  float difference;  ///< from what it is said to be
  bool is_repeated;  ///< others are said to be the same
  bool has_guesses = false;
};

bool is_figure(char32_t character) {
  return character >= U'0' && character <= U'9';
}

/// Of a script whose letters are not known here, "स" and many others have become "9".
bool is_of_unknown_script(const std::vector<Letter>& letters) {
  const auto strange = std::ranges::count_if(
      letters, [](const Letter& it) { return it.difference > same && !it.has_guesses; });
  const auto repeated = std::ranges::count_if(letters, &Letter::is_repeated);
  return std::min(3 * strange, 3 * repeated) > static_cast<long>(letters.size());
}

/// What looks most like a sign stays that sign; nobody can tell what the others are.
std::map<uint32_t, std::u32string> texts_of_unknown_script(std::vector<Letter> letters) {
  std::ranges::sort(letters, {}, &Letter::difference);
  std::set<double> widths_of_figures;
  std::set<char32_t> known;
  std::map<uint32_t, std::u32string> texts;
  constexpr float alike = 0.3f;
  // There are only Arabic letters at FExx, and none has this code.
  constexpr char32_t arabic = 0xfe, unknown_arabic = 0xfefd, unknown = 0xfffd;
  const bool is_arabic =
      4 * std::ranges::count_if(letters, [](const Letter& it) { return it.said >= arabic; }) >
      static_cast<long>(letters.size());
  for (const Letter& it : letters) {
    // Not all fonts draw "1" with a foot.
    const bool is_like_figures = is_figure(it.said) && widths_of_figures.contains(it.width);
    if ((it.difference < alike || is_like_figures) && known.insert(it.said).second) {
      if (is_figure(it.said)) widths_of_figures.insert(it.width);
      continue;
    }
    texts[it.code] = {is_arabic && it.said >= arabic ? unknown_arabic : unknown};
  }
  return texts;
}

}  // namespace

std::map<uint32_t, std::u32string> unmixed_texts(const Reader& reader, const ShownFont& font) {
  static const Forms usual = usual_forms();
  constexpr char32_t end_of_mixed = 0x200;
  constexpr uint32_t end_of_codes = 0x10000;
  std::map<char32_t, uint32_t> codes;
  std::map<char32_t, size_t> sayings;
  for (uint32_t code = 0; code < end_of_codes; ++code)
    if (const auto text = font.text(code); text.size() == 1 && text[0] < end_of_mixed)
      codes.emplace(code, code), ++sayings[text[0]];

  std::vector<Letter> letters;
  std::vector<Guess> guesses;
  for (const auto& [code, shape] : drawn_letters(reader, font, codes)) {
    const auto form = form_of(shape);
    if (!form) continue;
    const char32_t said = font.text(code)[0];
    const auto own = usual.find(said);
    Letter& letter = letters.emplace_back(
        Letter{.code = code,
               .said = said,
               .width = font.width(code),
               .difference = own == usual.end() ? INFINITY : least_difference(*form, own->second),
               .is_repeated = said < U' ' || sayings[said] > 1});
    constexpr float clearly = 0.5f, clearly_repeated = 0.65f, counted_on = 0.1f;
    const float most =
        std::min(same, (letter.is_repeated ? clearly_repeated : clearly) * letter.difference);
    for (const auto& [character, forms] : usual)
      if (may_become(character, said))
        if (const float difference =
                least_difference(*form, forms) + (is_first(character, said) ? 0 : counted_on);
            difference < most)
          guesses.push_back({difference, code, character}), letter.has_guesses = true;
  }
  if (is_of_unknown_script(letters)) return texts_of_unknown_script(std::move(letters));
  // "ử" and "ứ" look much alike, and have become the same: a font has each of them once.
  std::map<uint32_t, std::u32string> texts;
  std::ranges::sort(guesses, {}, &Guess::difference);
  std::set<char32_t> taken;
  for (const Guess& guess : guesses)
    if (!texts.contains(guess.code) && taken.insert(guess.character).second)
      texts[guess.code] = {guess.character};
  return texts;
}

}  // namespace pdf_editor::pdf::fonts
