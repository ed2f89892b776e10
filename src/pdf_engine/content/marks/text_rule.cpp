#include "pdf_engine/content/marks/text_rule.h"

#include <algorithm>

namespace pdf_editor::content::marks {

TextRule text_rule(const LineBox& text, RulePlace place) {
  const float right = text.x + text.width, bottom = text.y + text.height;
  const bool is_upright = text.turns % 2 != 0;
  const float height = is_upright ? text.width : text.height;  // of the letters
  const float width = std::max(0.07f * height, 0.8f);
  // Through the middle of small letters; a part of the height is for what hangs below the line.
  constexpr float middle = 0.43f;
  const float above = place == RulePlace::Through ? middle * height : 0.5f + width / 2;
  if (!is_upright) {
    const float y = text.turns == 2 ? text.y + above : bottom - above;
    return {{text.x, y}, {right, y}, width};
  }
  const float x = text.turns == 1 ? text.x + above : right - above;
  return {{x, text.y}, {x, bottom}, width};
}

}  // namespace pdf_editor::content::marks
