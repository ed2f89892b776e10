/*
 * Reduces letters to small grids of ink that can be compared whatever their size, weight and
 * slant. sketches_of cuts the outline into 50 level lines, gathers their ink and its mean and
 * spread, and draws two sketches from the same lines. even_out then brings them to one common
 * strength, on which difference_of relies when it multiplies them cell by cell.
 */
#include "pdf_engine/fonts/letter_sketch.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/ink.h"

namespace pdf_editor::pdf::fonts {
namespace {

constexpr size_t sketch_lines = 50;

struct Inks {
  std::array<Ink, sketch_lines> lines;
  double bottom = 0, step = 0;  ///< between lines
  double height_of(size_t line) const { return bottom + (static_cast<double>(line) + 0.5) * step; }
};

struct Frame {
  double left, bottom, width, height;
  double slant = 0;  ///< how far it goes to the right for each step up
};

Sketch sketch_of(const Inks& ink, const Frame& frame) {
  // With the logarithm, twice as high and twice as wide are equally far from square: 0.69 and
  // -0.69.
  Sketch sketch{.slimness = static_cast<float>(std::log(frame.height / frame.width))};
  constexpr auto side = static_cast<double>(Sketch::side);
  for (size_t line = 0; line < sketch_lines; ++line) {
    const double above = ink.height_of(line) - frame.bottom;
    const double row = above / frame.height * side;
    // The second frame may leave out far parts of the letter; their lines are dropped.
    if (!(row >= 0) || row >= side) continue;
    const auto part_at = [&](double x) {
      // Takes back the slant for this height, so a leaning stem falls into one column.
      return (x - frame.left - frame.slant * above) / frame.width * side;
    };
    for (const auto& [from, to] : ink.lines[line])
      for (size_t column = 0; column < Sketch::side; ++column) {
        const auto left = static_cast<double>(column);
        // The overlap of span and column, negative if they do not meet: a span from 2.5 to 3.25
        // covers 0.25 of column 3.
        const double length = std::min(left + 1, part_at(to)) - std::max(left, part_at(from));
        // Scaled so that a cell full of ink comes to 1: in a frame as high as the letter, five
        // lines add 0.2 each.
        sketch.ink[static_cast<size_t>(row) * Sketch::side + column] +=
            static_cast<float>(std::max(0., length) * ink.step / frame.height * side);
      }
  }
  return sketch;
}

/// Blurred, and as if all had as much ink: thin letters look like heavy ones.
void even_out(Sketch& sketch) {
  constexpr auto side = static_cast<int>(Sketch::side);
  // The blur needs the neighbours as they were, not those already overwritten.
  const auto plain = sketch.ink;
  double length = 0;
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      // The cell itself counts 4 times, those beside, above and below it twice, corners once. The
      // sum needs no division by 16, as the last step scales everything.
      float sum = 0;
      for (int i = std::max(0, y - 1); i < std::min(side, y + 2); ++i)
        for (int k = std::max(0, x - 1); k < std::min(side, x + 2); ++k)
          sum += plain[static_cast<size_t>(i * side + k)] * (i == y ? 2.f : 1.f) *
                 (k == x ? 2.f : 1.f);
      sketch.ink[static_cast<size_t>(y * side + x)] = sum;
      length += double{sum} * sum;
    }
  // Makes the squares add up to 1. The sketch must have some ink, or this would divide by zero.
  for (float& ink : sketch.ink) ink /= static_cast<float>(std::sqrt(length));
}

}  // namespace

std::optional<Sketches> sketches_of(const LetterShape& shape) {
  const auto edges = edges_of(shape, 1);
  float bottom = INFINITY, top = -INFINITY;
  for (const Edge& edge : edges)
    bottom = std::min(bottom, edge.to.y), top = std::max(top, edge.to.y);
  Inks ink{.lines = {}, .bottom = bottom, .step = (top - bottom) / double{sketch_lines}};
  double all = 0, x = 0, y = 0, xx = 0, xy = 0, yy = 0, left = INFINITY, right = -INFINITY;
  for (size_t line = 0; line < sketch_lines; ++line) {
    const double height = ink.height_of(line);
    ink.lines[line] = ink_at(edges, static_cast<float>(height));
    for (const auto& [from, to] : ink.lines[line]) {
      const double length = to - from, middle = (from + to) / 2;
      left = std::min<double>(left, from), right = std::max<double>(right, to);
      all += length, x += length * middle, y += length * height;
      // The last term is the spread of a span around its own middle; without it a single upright
      // stem would seem to have no width.
      xx += length * (middle * middle + length * length / 12);
      xy += length * middle * height, yy += length * height * height;
    }
  }
  // Blank letters such as a space end here, before the divisions.
  if (!(all > 0)) return std::nullopt;
  // The order matters: the spreads are taken around the means, so x and y must be divided first.
  x /= all, y /= all, yy = yy / all - y * y, xy = xy / all - x * y;
  // How far the middle of the ink moves to the right for each step up: about 0.2 for a letter
  // leaning by that much.
  const double slant = yy > 0 ? xy / yy : 0;
  // Takes away the spread that comes from the slant alone, so an italic gets the width of its
  // upright form.
  xx = xx / all - x * x - slant * xy;
  if (!(xx > 0) || !(yy > 0)) return std::nullopt;
  // In standard deviations to each side. An even bar has 0.29 of its width as deviation, so the
  // frame becomes about 1.27 times as wide as the bar.
  constexpr double reach = 2.2;
  const double width = reach * std::sqrt(xx), height = reach * std::sqrt(yy);
  // The first frame is the letter's box without slant. The second is centred on the mean; its left
  // side is given at the bottom, so it is moved back by the slant over half its height.
  Sketches sketches{
      sketch_of(ink, {left, bottom, right - left, top - bottom}),
      sketch_of(ink, {x - width - slant * height, y - height, 2 * width, 2 * height, slant})};
  for (Sketch& sketch : sketches) even_out(sketch);
  return sketches;
}

float difference_of(const Sketches& one, const Sketches& other) {
  constexpr float of_slimness = 0.25f;
  float difference = 0;
  for (size_t kind = 0; kind < one.size(); ++kind) {
    float same = 0;
    // The products add up to 1 for equal sketches and to 0 for ones without common ink. A letter
    // twice as slim adds 0.25 * 0.69, about 0.17, for each kind.
    for (size_t i = 0; i < one[kind].ink.size(); ++i) same += one[kind].ink[i] * other[kind].ink[i];
    difference += 1 - same + of_slimness * std::abs(one[kind].slimness - other[kind].slimness);
  }
  return difference;
}

}  // namespace pdf_editor::pdf::fonts
