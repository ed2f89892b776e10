#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <variant>
#include <vector>

#include "foundation/function_ref.h"
#include "framework/color.h"
#include "framework/geometry.h"

// What one frame looks like: a list of plain structures in painting order. Elements add to it
// through `Window`; a Renderer turns it into pixels; the window compares it with the list of the
// frame before to find what must be painted anew. Positions are logical pixels in the window.

namespace framework {

class Image;
class GlyphRun;
class IconShape;
class PathShape;

/// A filled rectangle with an optional border along its inside.
struct Quad {
  Bounds bounds;
  Fill fill;
  Corners<float> radii;
  Edges<float> border_widths;
  Hsla border_color;
  bool border_dashed = false;
  bool operator==(const Quad&) const = default;
};

/// The soft shadow of a box. It is not painted beneath the box itself.
struct Shadow {
  Bounds bounds;  ///< of the box
  Corners<float> radii;
  Point offset;
  float blur = 0;
  float spread = 0;  ///< grows the shadow, or shrinks it below 0
  Hsla color;
  bool operator==(const Shadow&) const = default;
};

struct PaintedImage {
  std::shared_ptr<const Image> image;
  Bounds bounds;  ///< the picture is stretched to it
  Corners<float> radii;
  bool multiply = false;  ///< multiplies what lies beneath, as a marker pen does
  bool operator==(const PaintedImage&) const = default;
};

/// An SVG icon in one colour; its shape is shared by all who show it.
struct PaintedIcon {
  std::shared_ptr<const IconShape> shape;
  Bounds bounds;
  Hsla color;
  float rotation = 0;  ///< in degrees, around the centre
  bool operator==(const PaintedIcon&) const = default;
};

struct PaintedPath {
  std::shared_ptr<const PathShape> shape;
  Point origin;
  Fill fill;
  bool operator==(const PaintedPath&) const = default;
};

/// Glyphs of one font in one colour.
struct PaintedGlyphs {
  std::shared_ptr<const GlyphRun> run;
  Point baseline;  ///< where the run starts
  Hsla color;
  bool operator==(const PaintedGlyphs&) const = default;
};

/// A rectangle with the blend mode of a marker pen.
struct MultiplyQuad {
  Bounds bounds;
  Hsla color;
  float radius = 0;
  bool operator==(const MultiplyQuad&) const = default;
};

/// Everything painted is cut by a mask, with round corners where radii are set.
struct ContentMask {
  Bounds bounds;
  Corners<float> radii;
  bool operator==(const ContentMask&) const = default;
};

using Primitive =
    std::variant<Quad, Shadow, PaintedImage, PaintedIcon, PaintedPath, PaintedGlyphs, MultiplyQuad>;

struct SceneItem {
  Primitive primitive;
  uint32_t mask = 0;  ///< index into the scene's masks
  float opacity = 1;  ///< of all enclosing elements, multiplied
};

struct Scene {
  /// Chains of masks: each item of `masks` may stand inside another.
  struct Mask {
    ContentMask mask;
    int32_t parent = -1;  ///< cuts too
    bool operator==(const Mask&) const = default;
  };
  std::vector<Mask> masks;
  std::vector<SceneItem> items;
  Fill background;

  void clear() {
    masks.clear();
    items.clear();
  }
};

class ShapedLine;
/// What a line of text looks like: glyphs, underlines and strikethrough, or what lies beneath them.
/// `origin` is the line's top left corner; baselines stand on whole device pixels.
void add_line(const ShapedLine& line, Point origin, float line_height, float scale,
              FunctionRef<void(Primitive)> add);
void add_line_background(const ShapedLine& line, Point origin, float line_height, float scale,
                         FunctionRef<void(Primitive)> add);

/// The area in which a primitive can leave marks, before masking.
Bounds painted_area(const Primitive& primitive);

/// Where two frames differ, as few rectangles in device pixels. Elements never report damage.
class DamageFinder {
 public:
  std::vector<Bounds> compare(const Scene& before, const Scene& after, Size window, float scale);
};

}  // namespace framework
