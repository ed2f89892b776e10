#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "pdf_engine/engine/requests.h"

// The text of a page with what it looks like, for exports and translations.

namespace pdf_editor::engine {

struct TextChar {
  uint32_t code = 0;
  Rect box;
  float size = 1;  ///< of the font, in points
  bool bold = false, italic = false;
  uint32_t font = 0;  ///< in StyledText::fonts
};

struct TextLine {
  std::vector<TextChar> chars;
  float top = 0, bottom = 0;
};

/// Neighbours on a line that look the same.
struct TextRun {
  std::string text;
  Rect box;
  float size = 1;
  bool bold = false, italic = false;
  uint32_t font = 0;
};

struct StyledText {
  uint32_t position = 0;
  PageKey page;
  PageTransform transform;
  std::vector<TextLine> lines;     ///< as the file has them, mostly from top to bottom
  std::vector<std::string> fonts;  ///< names, each once, in the order of their first use
  std::vector<Rect> object_boxes;  ///< of everything drawn on the page

  std::vector<TextRun> runs() const;
};

}  // namespace pdf_editor::engine
