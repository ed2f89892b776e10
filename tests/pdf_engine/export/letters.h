#pragma once

#include <string_view>

#include "pdf_engine/export/page_content.h"

namespace pdf_editor::exports {

/// A line of letters half as wide as they are high.
inline TextLine line_at(float x, float y, std::string_view text, float size = 10,
                        bool bold = false) {
  TextLine line;
  for (const char code : text) {
    line.letters.push_back({.code = static_cast<char32_t>(code),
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
