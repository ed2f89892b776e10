/*
 * Draws a mark on top of a page from its description alone. The geometry goes through a canvas
 * whose paint callback visits the shape with a Painter; the text of stamps and text boxes is laid
 * out as child elements above that canvas. Marks come in page units, are multiplied by the zoom,
 * and get the page's origin in the window last, at the moment of painting. The elements need no
 * origin, as they are placed relative to the layer.
 */
#include "pdf_editor/marks/shape_preview.h"

#include <algorithm>
#include <cmath>

#include "framework/path.h"
#include "framework/window.h"
#include "pdf_engine/content/marks/note_icon.h"
#include "pdf_engine/content/marks/text_rule.h"

namespace pdf_editor::marks {

using namespace framework;
using engine::Rect;
using viewer::PagePlace;
namespace marks = content::marks;

namespace {

// Visitor for std::visit, with one call operator per kind of mark, so a new kind does not compile
// until it has one here. It is built by listing the fields in order and holds the window by
// reference, so it must not outlive the paint call that makes it.
struct Painter {
  Rgb color;
  float zoom;
  ImagePtr picture;
  Point origin;  ///< of the page in the window
  Window& window;

  // Scales without adding the origin. PaintedPath takes the origin separately and the quads are
  // moved by it, so adding it here would shift shapes twice.
  Point at(marks::Point it) const { return {it.x * zoom, it.y * zoom}; }
  Bounds at(const Rect& it) const {
    return {{it.x * zoom, it.y * zoom}, {it.width * zoom, it.height * zoom}};
  }
  void paint(PathBuilder&& path, Rgb with) const {
    // A path that builds to nothing is skipped.
    if (auto shape = std::move(path).build())
      window.paint(PaintedPath{std::move(shape), origin, with.fill()});
  }
  // Thin lines stay visible when zoomed out: a width of 1 at zoom 0.25 would be 0.25 and is raised
  // to 0.5.
  PathBuilder pen(float width) const {
    return PathBuilder::stroke({.width = std::max(width * zoom, 0.5f), .round = true});
  }

  // Puts the strokes into one path. Points are scaled, then moved, then zoomed, which lets a
  // signature in its own units land in its box. The width is not multiplied by `scale`; the caller
  // does that.
  void lines(const std::vector<marks::Stroke>& strokes, float width, Rgb with,
             marks::Point move = {}, float scale = 1) const {
    PathBuilder path = pen(width);
    for (const marks::Stroke& stroke : strokes) {
      auto place = [&](marks::Point it) {
        return at(marks::Point{move.x + it.x * scale, move.y + it.y * scale});
      };
      if (stroke.empty()) continue;
      path.move_to(place(stroke[0]));
      // A lone point has no length to stroke. The nudge of 0.1, added after the zoom, gives the
      // round pen something to draw as a dot.
      if (stroke.size() == 1) path.line_to(place(stroke[0]) + Point{0.1f, 0});
      for (size_t i = 1; i < stroke.size(); ++i) path.line_to(place(stroke[i]));
    }
    paint(std::move(path), with);
  }
  // The outline needs at least one point, since the first is read unasked. It may be left open;
  // close() joins the ends.
  void area(const marks::Stroke& outline, Rgb with) const {
    PathBuilder path = PathBuilder::fill();
    path.move_to(at(outline[0]));
    for (size_t i = 1; i < outline.size(); ++i) path.line_to(at(outline[i]));
    path.close();
    paint(std::move(path), with);
  }
  void rule(const std::vector<marks::LineBox>& text, marks::RulePlace place) const {
    for (const marks::LineBox& line : text) {
      const marks::TextRule it = marks::text_rule(line, place);
      lines({{it.from, it.to}}, it.width, color);
    }
  }

  void operator()(const marks::Highlight& it) const {
    // Each line's box grows by one page unit, which is `zoom` in the window. Multiplying darkens
    // what lies beneath instead of covering it, so the text stays readable.
    for (const Rect& line : it.lines)
      window.paint(MultiplyQuad{.bounds = at(line).expand(zoom).moved(origin),
                                .color = color.fill().with_alpha(0.4f)});
  }
  void operator()(const marks::Underline& it) const { rule(it.lines, marks::RulePlace::Under); }
  void operator()(const marks::StrikeOut& it) const { rule(it.lines, marks::RulePlace::Through); }
  void operator()(const marks::Ink& it) const { lines(it.strokes, it.width, color); }
  void operator()(const marks::Rectangle& it) const {
    PathBuilder path = pen(it.width);
    // A stroke lies half on either side of its path, so the path is drawn in by half the width to
    // keep the outer edge on the box. With width 4 at zoom 2 the path moves in by 4 and the stroke
    // of 8 reaches back out by 4.
    path.add_rect(at(it.box).expand(-it.width * zoom / 2));
    paint(std::move(path), color);
  }
  void operator()(const marks::Ellipse& it) const {
    PathBuilder path = pen(it.width);
    path.add_ellipse(at(it.box).expand(-it.width * zoom / 2));
    paint(std::move(path), color);
  }
  void operator()(const marks::Line& it) const {
    marks::Point end = it.to;
    if (it.arrow) {
      float dx = it.to.x - it.from.x, dy = it.to.y - it.from.y;
      // The lower bound avoids a division by zero when both ends coincide.
      const float length = std::max(std::hypot(dx, dy), 0.001f);
      // The head is never longer than the line: width 2 asks for 14, but a line of 10 gets a head
      // of 10.
      const float head = std::min(4 * it.width + 6, length), half = 0.4f * head;
      dx /= length, dy /= length;
      // The middle of the head's base. With (dx, dy) now of length 1, (-dy, dx) is at right angles
      // to it and leads to the two corners. From (0, 0) to (100, 0) with width 2, the neck is (86,
      // 0) and the corners are 5.6 above and below.
      const marks::Point neck{end.x - head * dx, end.y - head * dy};
      area(
          {end, {neck.x - half * dy, neck.y + half * dx}, {neck.x + half * dy, neck.y - half * dx}},
          color);
      // The shaft stops halfway into the head, at (93, 0) in that example, so its round end does
      // not blunt the tip.
      end = {end.x - head / 2 * dx, end.y - head / 2 * dy};
    }
    lines({{it.from, end}}, it.width, color);
  }
  void operator()(const marks::Note& it) const {
    // The icon's other colours are worked out from the mark's own. Painting order matters: the
    // fold, the edge and the lines go over the leaf.
    const marks::NoteIcon icon = marks::note_icon(it.at, to_mark(color));
    area(icon.leaf, color);
    area(icon.fold, to_ui(icon.back));
    marks::Stroke edge = icon.leaf;
    // The leaf's outline is open; a stroke closes only if its first point is repeated.
    edge.push_back(edge.front());
    lines({edge}, icon.edge_width, to_ui(icon.edge));
    lines(icon.lines, icon.line_width, to_ui(icon.ink));
  }
  void operator()(const marks::Stamp& it) const {
    PathBuilder path = pen(2);
    // Half of the pen's 2 units, so the frame stays inside the box. The wording is added by
    // shape_preview().
    path.add_rect(at(it.box).expand(-zoom), 8 * zoom);
    paint(std::move(path), color);
  }
  void operator()(const marks::Picture& it) const { image(it.box); }
  void operator()(const marks::Signature& it) const {
    auto* drawn = std::get_if<marks::DrawnSignature>(&it.look);
    if (!drawn) return image(it.box);
    // The smaller ratio keeps the proportions: 200 by 100 in a box of 100 by 80 gives 0.5, and a
    // pen of 2.4 becomes 1.2. Drawing starts at the box's top left corner, in the signature's own
    // ink rather than `color`.
    const float scale = std::min(it.box.width / std::max(drawn->width, 1.f),
                                 it.box.height / std::max(drawn->height, 1.f));
    lines(drawn->strokes, std::max(drawn->pen * scale, 0.3f), to_ui(drawn->ink),
          {it.box.x, it.box.y}, scale);
  }
  void operator()(const marks::Check& it) const {
    const float side = std::min(it.box.width, it.box.height), width = std::max(0.13f * side, 0.8f);
    // Leaves 6% of the shorter side plus half the stroke on every edge, so round ends stay in the
    // box. A box of 20 by 20 has a stroke of 2.6, a margin of 2.5 and 15 by 15 left.
    const Rect in = {it.box.x + 0.06f * side + width / 2, it.box.y + 0.06f * side + width / 2,
                     it.box.width - 0.12f * side - width, it.box.height - 0.12f * side - width};
    // Takes fractions of that inner box, with y growing downwards.
    auto point = [&](float x, float y) {
      return marks::Point{in.x + x * in.width, in.y + y * in.height};
    };
    if (it.style == marks::Check::Style::Tick)
      return lines({{point(0, 0.55f), point(0.36f, 0.92f), point(1, 0.08f)}}, width, color);
    if (it.style == marks::Check::Style::Cross)
      return lines({{point(0, 0), point(1, 1)}, {point(1, 0), point(0, 1)}}, width, color);
    PathBuilder dot = PathBuilder::fill();
    // The remaining style is a dot, inset by a fifth of the shorter side: 12 across in a square of
    // 20.
    dot.add_ellipse(at(it.box).expand(-0.2f * side * zoom));
    paint(std::move(dot), color);
  }
  // Nothing to paint, as shape_preview() lays the text out as an element, but std::visit needs the
  // overload.
  void operator()(const marks::TextBox&) const {}

  void image(const Rect& box) const {
    if (picture) window.paint(PaintedImage{.image = picture, .bounds = at(box).moved(origin)});
  }
};

}  // namespace

SharedString font_family(pdf::fonts::GenericClass generic) {
  switch (generic) {
    case pdf::fonts::GenericClass::Serif:
      return "Liberation Serif";
    case pdf::fonts::GenericClass::Monospace:
      return "Liberation Mono";
    case pdf::fonts::GenericClass::Sans:
      break;
  }
  // Reached for Sans and for any value without a case of its own.
  return "Liberation Sans";
}

Element shape_preview(const marks::Shape& shape, Rgb color, const PagePlace& place,
                      const ImagePtr& picture) {
  const float zoom = place.zoom;
  auto layer = div().absolute().inset(0).ignore_pointer();
  // The callback runs at paint time, when the bounds are known, so it holds copies rather than
  // references to this function's arguments.
  layer.child(canvas([](const Bounds&, Window&) {},
                     [shape, color, zoom, picture](const Bounds& bounds, Window& window) {
                       std::visit(Painter{color, zoom, picture, bounds.origin, window}, shape);
                     })
                  .absolute()
                  .inset(0));
  if (auto* stamp = std::get_if<marks::Stamp>(&shape)) {
    // Letters take half the box's height: 40 at zoom 1.5 gives a size of 30 on a line of 36.
    const float size = std::max(stamp->box.height / 2 * zoom, 1.f);
    layer.child(row()
                    .absolute()
                    .left(stamp->box.x * zoom)
                    .top(stamp->box.y * zoom)
                    .size(stamp->box.width * zoom, stamp->box.height * zoom)
                    .center()
                    .no_wrap()
                    .font_family(font_family({}))
                    .font_weight(700)
                    .text(size, size * 1.2f)
                    .text_color(color.fill())
                    .child(SharedString(stamp->text)));
  }
  if (auto* text = std::get_if<marks::TextBox>(&shape)) {
    const marks::TextStyle& look = text->style;
    const float size = std::max(look.size * zoom, 1.f);
    // The width is fixed but the height is a minimum, so longer text makes the box grow downwards
    // instead of being cut.
    auto box = div()
                   .absolute()
                   .left(text->box.x * zoom)
                   .top(text->box.y * zoom)
                   .width(text->box.width * zoom)
                   .min_height(text->box.height * zoom)
                   .padding(2 * zoom)
                   .font_family(font_family(look.font.generic))
                   .font_weight(look.font.bold ? 700 : 400)
                   .text(size, 1.25f * size)
                   .text_color(color.fill())
                   .text_align(look.alignment == marks::Alignment::Left     ? TextAlign::Start
                               : look.alignment == marks::Alignment::Centre ? TextAlign::Center
                                                                            : TextAlign::End)
                   .child(SharedString(text->text));
    // Fill and border are optional; an unset one leaves that part undrawn.
    if (look.font.italic) box.italic();
    if (look.fill) box.background(to_ui(*look.fill).fill());
    if (look.border) box.border(look.border_width * zoom).border_color(to_ui(*look.border).fill());
    layer.child(box);
  }
  return layer;
}

}  // namespace pdf_editor::marks
