#pragma once

#include <string_view>

#include "foundation/utf8.h"
#include "pdf_engine/export/page_content.h"

namespace pdf_editor::exports {

/// A line of letters half as wide as they are high.
inline TextLine line_at(float x, float y, std::string_view text, float size = 10,
                        bool bold = false) {
  TextLine line;
  while (!text.empty()) {
    line.letters.push_back({.code = take_character(text),
                            .x = x,
                            .top = y,
                            .width = size / 2,
                            .height = size,
                            .base = y + 0.8f * size,
                            .size = size,
                            .bold = bold});
    x += size / 2;
  }
  return line;
}

}  // namespace pdf_editor::exports
