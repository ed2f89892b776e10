#pragma once

#include <functional>

#include "pdf_engine/conversion/page_items.h"

namespace pdf_editor::convert {

/// Items that stay together, from the top of the group down.
struct Piece {
  std::vector<Item> items;
  float height = 0;
};

/// What a paragraph is set in; `compact` in the cells of tables.
struct Look {
  float size, line_height, before, after;
  bool is_mono;
};
Look look_of(const Paragraph& paragraph, bool compact);

/// Breaks a paragraph into lines that lie between `x` and `x + width`, and hands out each as long
/// as `use` wants more.
void set_paragraph(Fonts& fonts, const Paragraph& paragraph, float x, float width, bool compact,
                   const std::function<bool(Piece)>& use);

}  // namespace pdf_editor::convert
