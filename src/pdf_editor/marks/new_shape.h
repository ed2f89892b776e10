#pragma once

#include "framework/image.h"
#include "pdf_editor/marks/mark_tools.h"
#include "pdf_editor/marks/signature/saved_signature.h"
#include "pdf_engine/engine/boxes.h"

// What a press, a drag and a release on a page make. Places are points of the page.

namespace pdf_editor::marks {

using content::marks::LineBox;
using content::marks::Point;
using content::marks::Shape;
using engine::kept_on_page;
using engine::Rect;

/// What some tools need besides: the text of the stamp, the picture.
struct ToolOption {
  content::marks::Check::Style check = content::marks::Check::Style::Tick;
  std::string stamp_text = {};
  std::shared_ptr<const content::marks::Image> picture = {};
  framework::ImagePtr picture_shown = {};  ///< the same, to draw on the screen
  std::optional<signature::SavedSignature> signature = {};
};

struct Pull {
  Point from, to;
  framework::Size page;
};

Rect box_of(const Pull& pull);
/// A click gives a box up to the page's right edge, a drag its own width.
Rect new_text_box(const Pull& pull);
Point new_note_place(Point at, framework::Size page);

/// Nothing for what is too small to be meant, and for tools that work with text.
std::optional<Shape> new_shape(MarkTool tool, const ToolOption& option, const MarkStyle& style,
                               const Pull& pull);

/// The rectangle with one corner (clockwise from the top left) moved there.
Rect resized(const Rect& box, size_t corner, Point to, MarkKind kind);

}  // namespace pdf_editor::marks
