#pragma once

#include "framework/text/shape.h"

namespace framework {

struct ShapedLine::Data {
  SharedString text;
  float size = 0;
  std::vector<TextRun> runs;
  std::shared_ptr<const Shape> shape;
  std::vector<ShapedLine::Part> parts;
};

/// Divides the shape's glyphs by the colours of the runs.
std::vector<ShapedLine::Part> color_parts(const Shape& shape, std::span<const TextRun> runs);

}  // namespace framework
