#pragma once

#include <functional>

#include "framework/scene.h"
#include "framework/text_system.h"

// From shaped text to primitives of a scene. `scale` is the window's: baselines and lines stand on
// whole device pixels.

namespace framework {

using AddPrimitive = std::function<void(Primitive)>;

/// Glyphs with underline and strikethrough; `origin` is the line's top left corner.
void paint_line(const ShapedLine& line, Point origin, float line_height, float scale,
                const AddPrimitive& add);
/// The backgrounds of its runs, which lie under a selection.
void paint_line_background(const ShapedLine& line, Point origin, float line_height, float scale,
                           const AddPrimitive& add);
/// All rows: backgrounds first.
void paint_text(const TextLayout& layout, Point origin, float scale, const AddPrimitive& add);

}  // namespace framework
