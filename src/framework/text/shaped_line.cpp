/*
 * Answers where a byte of a shaped line's text stands and which byte lies under an x. A line is a
 * handle on constant shared data, so a line with a gap gets data of its own instead of changing
 * the old. The searches rely on glyphs sorted by text index, and on their x rising as well while
 * the shape has no right-to-left part; otherwise the glyphs are tried in turn. The free functions
 * fit the runs, which count bytes, to glyphs and to pieces of the text.
 */
#include <algorithm>
#include <cmath>

#include "framework/text/shaped_line_data.h"

namespace framework {

ShapedLine::ShapedLine() {
  // All default lines share this one, so the accessors can follow `data_` and `shape` without a
  // null check.
  static const std::shared_ptr<const Data> empty =
      std::make_shared<Data>(Data{.shape = std::make_shared<const Shape>()});
  data_ = empty;
}

const SharedString& ShapedLine::text() const {
  return data_->text;
}
size_t ShapedLine::length() const {
  return data_->text.size();
}
float ShapedLine::width() const {
  return data_->shape->width;
}
float ShapedLine::ascent() const {
  return data_->shape->ascent;
}
float ShapedLine::descent() const {
  return data_->shape->descent;
}
float ShapedLine::font_size() const {
  return data_->size;
}
std::span<const ShapedGlyph> ShapedLine::glyphs() const {
  return data_->shape->glyphs;
}
std::span<const TextRun> ShapedLine::runs() const {
  return data_->runs;
}
std::span<const ShapedLine::Part> ShapedLine::parts() const {
  return data_->parts;
}

// Gives the edge where reading of the character begins: the left one, or the right one if it runs
// leftwards. An index without a glyph of its own takes the next: with glyphs at 0 and 2, index 1
// stands where 2 does.
float ShapedLine::x_for_index(size_t index) const {
  const std::vector<ShapedGlyph>& glyphs = data_->shape->glyphs;
  auto glyph = std::lower_bound(glyphs.begin(), glyphs.end(), index,
                                [](const ShapedGlyph& g, size_t i) { return g.index < i; });
  if (glyph == glyphs.end()) {
    // What is typed next goes on where the last character ends: at its left if it runs that way.
    if (glyphs.empty() || data_->shape->right_to_left.empty()) return width();
    const ShapedGlyph& last = glyphs.back();
    return data_->shape->is_right_to_left(last.index) ? last.x : last.x + last.width;
  }
  return data_->shape->is_right_to_left(glyph->index) ? glyph->x + glyph->width : glyph->x;
}

std::optional<size_t> ShapedLine::index_at_x(float x) const {
  // Put as a negation so that NaN is refused too.
  if (!(x >= 0 && x < width())) return std::nullopt;
  const std::vector<ShapedGlyph>& glyphs = data_->shape->glyphs;
  if (data_->shape->right_to_left.empty()) {
    // One back from the first glyph behind x: with starts at 0, 10 and 20, an x of 10 finds the
    // second.
    auto after = std::upper_bound(glyphs.begin(), glyphs.end(), x,
                                  [](float value, const ShapedGlyph& g) { return value < g.x; });
    return after == glyphs.begin() ? 0 : std::prev(after)->index;
  }
  // Mixed directions break the order of x, so no binary search here; an x that no glyph covers
  // finds none.
  for (const ShapedGlyph& glyph : glyphs)
    if (x >= glyph.x && x < glyph.x + glyph.width) return glyph.index;
  return std::nullopt;
}

// Unlike `index_at_x` this also answers for an x outside the line, and `length()` is a possible
// answer.
size_t ShapedLine::closest_index(float x) const {
  const std::vector<ShapedGlyph>& glyphs = data_->shape->glyphs;
  if (glyphs.empty()) return 0;
  if (data_->shape->right_to_left.empty()) {
    if (!(x > 0)) return 0;
    if (x >= width()) return length();
    auto after = std::upper_bound(glyphs.begin(), glyphs.end(), x,
                                  [](float value, const ShapedGlyph& g) { return value < g.x; });
    if (after == glyphs.begin()) return 0;
    auto under = std::prev(after);
    // The nearer edge wins: on a glyph from 10 to 20, 14 gives its own index and 15 that of the
    // next.
    float right = after == glyphs.end() ? width() : after->x;
    if (x < (under->x + right) / 2) return under->index;
    return after == glyphs.end() ? length() : after->index;
  }
  size_t best = 0;
  float least = INFINITY;
  // One round more than there are glyphs tries the end of the text. Of equally near places the
  // first in text order stays.
  for (size_t i = 0; i <= glyphs.size(); ++i) {
    size_t index = i < glyphs.size() ? glyphs[i].index : length();
    float distance = std::abs(x_for_index(index) - x);
    if (distance < least) {
      least = distance;
      best = index;
    }
  }
  return best;
}

// Glyphs from `index` on move by `by`; if there are none, only the width grows. The copied shape
// still shares its glyph runs with this line, so a run is replaced, not edited.
ShapedLine ShapedLine::with_gap(size_t index, float by) const {
  auto shape = std::make_shared<Shape>(*data_->shape);
  auto data = std::make_shared<Data>(*data_);
  for (ShapedGlyph& glyph : shape->glyphs)
    if (glyph.index >= index) glyph.x += by;
  shape->width += by;

  // A run that the gap divides becomes two.
  std::vector<Shape::Piece> pieces;
  for (Shape::Piece& piece : shape->pieces) {
    const std::vector<GlyphRun::Glyph>& glyphs = piece.run->glyphs;
    auto moves = [&](const GlyphRun::Glyph& glyph) { return glyph.index >= index; };
    if (std::none_of(glyphs.begin(), glyphs.end(), moves)) {
      pieces.push_back(piece);
    } else if (std::all_of(glyphs.begin(), glyphs.end(), moves)) {
      pieces.push_back({piece.run, piece.x + by});
    } else {
      // Glyphs keep their positions within the piece, and only the second piece is moved. Each
      // half has fewer glyphs, so its ink is measured anew.
      for (bool moved : {false, true}) {
        auto run = std::make_shared<GlyphRun>();
        run->face = piece.run->face;
        run->size = piece.run->size;
        for (const GlyphRun::Glyph& glyph : glyphs)
          if (moves(glyph) == moved) run->glyphs.push_back(glyph);
        run->measure_ink();
        pieces.push_back({std::move(run), piece.x + (moved ? by : 0)});
      }
    }
  }
  shape->pieces = std::move(pieces);
  // The copied parts still point to the undivided runs. This must come before `shape` is moved
  // away.
  data->parts = color_parts(*shape, data->runs);
  data->shape = std::move(shape);
  return ShapedLine(std::move(data));
}

std::vector<ShapedLine::Part> color_parts(const Shape& shape, std::span<const TextRun> runs) {
  std::vector<ShapedLine::Part> parts;
  parts.reserve(shape.pieces.size());
  // Also true without runs, as nothing is compared then; hence the check for empty before
  // `runs[0]` below.
  bool one_color = std::all_of(runs.begin(), runs.end(),
                               [&](const TextRun& run) { return run.color == runs[0].color; });
  if (one_color) {
    for (const Shape::Piece& piece : shape.pieces)
      parts.push_back({piece.run, piece.x, runs.empty() ? black() : runs[0].color});
    return parts;
  }
  std::vector<size_t> ends;
  for (size_t end = 0; const TextRun& run : runs) ends.push_back(end += run.length);
  auto color_of = [&](const GlyphRun::Glyph& glyph) {
    // Runs of 3 and 4 bytes end at 3 and 7, so index 3 belongs to the second. A glyph behind the
    // last end takes the last run's colour.
    auto end = std::upper_bound(ends.begin(), ends.end(), glyph.index);
    return runs[std::min(static_cast<size_t>(end - ends.begin()), runs.size() - 1)].color;
  };
  for (const Shape::Piece& piece : shape.pieces) {
    const std::vector<GlyphRun::Glyph>& glyphs = piece.run->glyphs;
    for (size_t i = 0; i < glyphs.size();) {
      Hsla color = color_of(glyphs[i]);
      size_t end = i + 1;
      while (end < glyphs.size() && color_of(glyphs[end]) == color) ++end;
      GlyphRunPtr part = piece.run;
      // A piece of one colour shares its run. A cut copies glyphs with their positions, so
      // `piece.x` holds for each part.
      if (end - i < glyphs.size()) {
        auto cut = std::make_shared<GlyphRun>();
        cut->face = part->face;
        cut->size = part->size;
        cut->glyphs.assign(glyphs.begin() + static_cast<ptrdiff_t>(i),
                           glyphs.begin() + static_cast<ptrdiff_t>(end));
        cut->measure_ink();
        part = std::move(cut);
      }
      parts.push_back({std::move(part), piece.x, color});
      i = end;
    }
  }
  return parts;
}

// Keeps what each run has in [start, end): runs of 3 and 4 bytes, cut from 2 to 5, become 1 and 2.
std::vector<TextRun> cut_runs(std::span<const TextRun> runs, size_t start, size_t end) {
  std::vector<TextRun> result;
  size_t at = 0;
  for (const TextRun& run : runs) {
    size_t from = std::max(at, start), to = std::min(at + run.length, end);
    at += run.length;
    // Without this, `to - from` would wrap around for a run outside the range.
    if (from >= to) continue;
    result.push_back(run);
    result.back().length = to - from;
  }
  // An empty row still has the height of its font.
  if (result.empty() && !runs.empty()) {
    result.push_back(runs.back());
    result.back().length = end - start;
  }
  return result;
}

}  // namespace framework
