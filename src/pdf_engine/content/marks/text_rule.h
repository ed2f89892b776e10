#pragma once

#include "pdf_engine/content/marks/mark.h"

namespace pdf_editor::content::marks {

/// The line that is drawn under or through a text.
struct TextRule {
  Point from, to;
  float width;
};
enum class RulePlace : uint8_t { Under, Through };
TextRule text_rule(const LineBox& text, RulePlace place);

}  // namespace pdf_editor::content::marks
