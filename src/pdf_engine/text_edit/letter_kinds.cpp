/*
 * Sorts characters by Unicode property or code range, and estimates a letter's stroke thickness
 * from its outline. The functions keep no state between calls.
 */
#include "pdf_engine/text_edit/letter_kinds.h"

#include <unicode/uchar.h>

#include "pdf_engine/text_edit/lines.h"
#include "pdf_engine/text_edit/new_letters.h"

namespace pdf_editor::text_edit {

using namespace pdf::fonts;

bool is_square(char32_t character) {
  // There is no upper bound, so 0x1F600 passes too.
  constexpr char32_t first = 0x2E80;
  return character >= first;
}

bool is_thai_mark(char32_t character) {
  return character >= 0xe48 && character <= 0xe4c;
}

bool is_lower(char32_t character) {
  return u_isULowercase(static_cast<UChar32>(character)) != 0;
}

bool is_high(char32_t character) {
  const auto code = static_cast<UChar32>(character);
  return u_isUUppercase(code) != 0 || u_isdigit(code) != 0 || u_charType(code) == U_CURRENCY_SYMBOL;
}

// Twice the area over the outline's length comes near the thickness of a long stroke: a 100 by 10
// bar gives 2000 / 220, about 9.1.
double stroke_of(const LetterShape& shape) {
  using Kind = LetterShape::Step::Kind;
  double area = 0, length = 0;
  LetterShape::Point start, at;
  const auto go = [&](LetterShape::Point to) {
    // Signed area, so a hole wound the other way is subtracted.
    area += (double{at.x} * to.y - double{to.x} * at.y) / 2;
    length += std::hypot(to.x - at.x, to.y - at.y);
    at = to;
  };
  for (const LetterShape::Step& step : shape.steps) {
    // Must run before start moves, to close the previous contour.
    if (step.kind == Kind::Move || step.kind == Kind::Close) go(start);
    if (step.kind == Kind::Move) start = at = step.points[0];
    if (step.kind == Kind::Line) go(step.points[0]);
    if (step.kind != Kind::Curve) continue;
    const LetterShape::Point from = at;
    // Four chords replace the curve; t = 1 ends on its last point.
    for (const float t : {0.25f, 0.5f, 0.75f, 1.f}) {
      const float u = 1 - t;
      const auto mix = [&](float a, float b, float c, float d) {
        return u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d;
      };
      const auto& [first, second, last] = step.points;
      go({mix(from.x, first.x, second.x, last.x), mix(from.y, first.y, second.y, last.y)});
    }
  }
  // Closes a last contour left open; otherwise adds zero.
  go(start);
  return length > 0 ? 2 * std::abs(area) / length : 0;
}

bool has_width(const ShownFont& font, ShownFont::Code code, char32_t character) {
  // Square characters pass without asking the font.
  return is_square(character) || font.tells_width(code.value);
}

bool is_word_character(char32_t c) {
  return u_isalnum(static_cast<UChar32>(c)) != 0;
}

}  // namespace pdf_editor::text_edit
