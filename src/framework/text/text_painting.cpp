
/*
 * Turns a shaped line into primitives and hands them to the `add` of the caller. Decorations and
 * backgrounds follow the runs, whose extent is gathered from their glyphs, while the glyphs
 * themselves come from the line's coloured parts. Heights are rounded to whole steps of `1 /
 * scale`. Backgrounds have a function of their own, so the caller chooses when they are added
 * relative to the text.
 */
#include <algorithm>
#include <cmath>

#include "framework/path.h"
#include "framework/scene.h"
#include "framework/text/shaped_line_data.h"

namespace framework {
namespace {

/// `f(run, left, right)` for each run with text; its glyphs may stand in any order.
template <class F>
void for_each_run(const ShapedLine& line, F f) {
  size_t start = 0;
  for (const TextRun& run : line.runs()) {
    size_t end = std::min(start + run.length, line.length());
    if (start < end) {
      // Starts inside out so that the first glyph sets both sides. A run without a glyph of its
      // own stays that way, and `f` is not called for it.
      float left = INFINITY, right = -INFINITY;
      std::span<const ShapedGlyph> glyphs = line.glyphs();
      auto glyph = std::ranges::lower_bound(glyphs, start, {}, &ShapedGlyph::index);
      for (; glyph != glyphs.end() && glyph->index < end; ++glyph) {
        left = std::min(left, glyph->x);
        right = std::max(right, glyph->x + glyph->width);
      }
      if (left < right) f(run, left, right);
    }
    start = end;
  }
}

// At a scale of 2, 10.3 becomes 20.6, then 21, and returns as 10.5.
float round_to(float value, float scale) {
  return std::round(value * scale) / scale;
}

// Each half wave is a curve two thicknesses long, bent up and down in turn. It is drawn if its
// middle lies within the width: at thickness 1 a width of 9 gets four and ends at 8.
void paint_wave(Point from, float width, float thickness, Hsla color,
                FunctionRef<void(Primitive)> add) {
  PathBuilder wave = PathBuilder::stroke({.width = thickness, .round = true});
  float height = thickness * 1.5f, half = thickness * 2;
  wave.move_to({0, 0});
  bool up = true;
  for (float x = 0; x + half / 2 < width; x += half, up = !up)
    wave.quad_to({x + half / 2, up ? -height : height}, {x + half, 0});
  if (auto shape = std::move(wave).build()) add(PaintedPath{std::move(shape), from, color});
}

}  // namespace

void add_line(const ShapedLine& line, Point origin, float line_height, float scale,
              FunctionRef<void(Primitive)> add) {
  const Shape& shape = *line.data().shape;
  // Centres ascent and descent in the row: with a height of 20, an ascent of 11 and a descent of
  // 3, 3 are free above and the baseline is at 14.
  float baseline =
      round_to(origin.y + (line_height - shape.ascent - shape.descent) / 2 + shape.ascent, scale);
  auto has_lines = [](const TextRun& run) { return run.underline || run.strikethrough; };
  bool decorated = std::any_of(line.runs().begin(), line.runs().end(), has_lines);
  // Underlines are added before the glyphs and strikethroughs after them, hence two passes over
  // the runs.
  if (decorated)
    for_each_run(line, [&](const TextRun& run, float left, float right) {
      if (!run.underline) return;
      Hsla color = run.underline->color.value_or(run.color);
      // At least one step of the scale, so that a thin line does not vanish.
      float thickness = std::max(run.underline->thickness, 1 / scale);
      float y = round_to(baseline + std::max(shape.underline_offset, thickness), scale);
      if (run.underline->wavy)
        paint_wave({origin.x + left, y + thickness}, right - left, thickness, color, add);
      else
        add(Quad{.bounds = {{origin.x + left, y}, {right - left, thickness}}, .fill = color});
    });
  for (const ShapedLine::Part& part : line.parts())
    if (!part.color.is_transparent() && !part.glyphs->ink.is_empty())
      add(PaintedGlyphs{part.glyphs, {origin.x + part.x, baseline}, part.color});
  if (decorated)
    for_each_run(line, [&](const TextRun& run, float left, float right) {
      if (!run.strikethrough) return;
      float thickness = std::max(run.strikethrough->thickness, 1 / scale);
      // The offset counts upwards from the baseline to the middle of the stroke, so half the
      // thickness leads to its top.
      float y = round_to(baseline - shape.strikethrough_offset - thickness / 2, scale);
      add(Quad{.bounds = {{origin.x + left, y}, {right - left, thickness}},
               .fill = run.strikethrough->color.value_or(run.color)});
    });
}

void add_line_background(const ShapedLine& line, Point origin, float line_height, float scale,
                         FunctionRef<void(Primitive)> add) {
  auto has_background = [](const TextRun& run) { return run.background.has_value(); };
  if (std::none_of(line.runs().begin(), line.runs().end(), has_background)) return;
  // Both edges are rounded, not the height, so the bottom of one row and the top of the next meet.
  float top = round_to(origin.y, scale), bottom = round_to(origin.y + line_height, scale);
  // Neighbours on the same ground are one: else a seam would show between them.
  std::optional<Quad> ground;
  auto finish = [&] {
    // Emptied as it is added, so that finishing twice adds nothing twice.
    if (ground) add(*std::exchange(ground, std::nullopt));
  };
  for_each_run(line, [&](const TextRun& run, float left, float right) {
    left += origin.x, right += origin.x;
    bool goes_on = ground && run.background && ground->fill == Fill(*run.background) &&
                   std::abs(ground->bounds.right() - left) < 0.01f;
    if (!goes_on) finish();
    if (!run.background) return;
    // The pending quad grows to the right: 0 to 10 and 10 to 25 on one ground become 0 to 25.
    if (goes_on) left = ground->bounds.left();
    ground = Quad{.bounds = {{left, top}, {right - left, bottom - top}}, .fill = *run.background};
  });
  finish();
}

}  // namespace framework
