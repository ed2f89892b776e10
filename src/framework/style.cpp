/*
 * Combines styles by copying only the properties marked as set, either onto another partial style
 * or, for text, into values resolved to pixels.
 */
#include "framework/style.h"

#include <bit>

namespace framework {

void Style::merge(const Style& over) {
  // Each round takes the lowest set bit and clears it: bits 1 and 3 make two rounds.
  for (uint64_t rest = over.set_; rest; rest &= rest - 1) {
    switch (static_cast<Property>(std::countr_zero(rest))) {
#define X(type, name, initial) \
  case Property::name:         \
    name = over.name;          \
    break;
      KELVO_LAYOUT_PROPERTIES(X)
      KELVO_PAINT_PROPERTIES(X)
      KELVO_TEXT_PROPERTIES(X)
#undef X
      case Property::Count:
        break;
    }
  }
  set_ |= over.set_;
}

void TextStyle::refine(const Style& style, float rem) {
  using P = Style::Property;
  if (style.has(P::font_family)) font.family = style.font_family;
  if (style.has(P::font_weight)) font.weight = style.font_weight;
  if (style.has(P::font_slant)) font.slant = style.font_slant;
  // Removing the feature first keeps at most one entry and lets false switch off what the
  // surrounding text had.
  if (style.has(P::tabular_figures)) {
    std::erase_if(font.features, [](const auto& feature) { return feature.first == "tnum"; });
    if (style.tabular_figures) font.features.emplace_back("tnum", 1);
  }

  // A line height in per cent goes on following the size of the text inside.
  float factor = size > 0 ? line_height / size : 1.4f;
  // The factor was taken before the size changes: 13 with a line of 18 becomes 26 with 36.
  if (style.has(P::text_size)) {
    size = style.text_size.resolve(size, rem).value_or(size);
    if (!fixed_line_height) line_height = size * factor;
  }
  // Runs after the size, so 140 per cent of a new 20 gives 28. Auto is left out because it
  // resolves to nothing, and the dereference needs a value.
  if (style.has(P::line_height) && !style.line_height.is_auto()) {
    fixed_line_height = style.line_height.unit != Length::Unit::Percent;
    line_height = *style.line_height.resolve(size, rem);
  }

  if (style.has(P::text_color)) color = style.text_color;
  if (style.has(P::text_background)) background = style.text_background;
  if (style.has(P::underline)) underline = style.underline;
  if (style.has(P::strikethrough)) strikethrough = style.strikethrough;
  if (style.has(P::text_align)) align = style.text_align;
  if (style.has(P::white_space)) white_space = style.white_space;
  if (style.has(P::truncate)) truncate = style.truncate;
  if (style.has(P::max_lines)) max_lines = style.max_lines;
}

}  // namespace framework
