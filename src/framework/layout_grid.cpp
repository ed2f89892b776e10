/*
 * Measures the children of a box in columns of equal width, finds the heights of the rows and then
 * places the children. The first pass notes for each row how low it can go and how high its
 * content is; the rows then share the height there is, and a second pass over the same cells
 * aligns and stretches them. Cell i stands in row i / columns in both passes, so their order must
 * not change in between.
 */
#include <span>

#include "framework/layout_box.h"

// Grids of equal columns, filled row by row.

namespace framework::layout {

namespace {

struct Cell {
  Box* box;
  float left, right, top, bottom;  ///< margins
  float width;
  Space space;
  Outcome outcome;
  Align align;
  bool stretches;
};

struct Row {
  float low = 0;   ///< without what its items can scroll
  float high = 0;  ///< with all content
};

/// Rows share `free`: first until each has all its content, then alike. Their heights end in `low`.
void share(std::span<Row> rows, float free) {
  // Each round offers every row an equal part, and a row takes no more than it lacks. With lows 10
  // and 10, highs 20 and 100 and 50 free, the part is 25: the first takes 10, the second 25, and
  // the 15 left go to the second, which ends at 50.
  size_t growing = rows.size();
  while (growing > 0 && free > 0.001f) {
    float part = free / static_cast<float>(growing);
    growing = 0;
    for (Row& row : rows) {
      float more = std::min(part, row.high - row.low);
      row.low += more, free -= more;
      growing += row.low < row.high;
    }
  }
  // What is left when all rows have their content is split evenly; a negative `free` leaves them
  // as they are.
  for (Row& row : rows) row.low += std::max(0.0f, free) / static_cast<float>(rows.size());
}

/// How far down in its row a cell stands, when `free` is left above and below.
float move_down(const Cell& cell, float free) {
  // Auto margins take the free space before the alignment has a say, and never move a cell up.
  // Without them a cell too high for its row can stick out above: centered with -20 free, it moves
  // by -10.
  bool from_top = cell.box->margin[0].is_auto(), from_bottom = cell.box->margin[2].is_auto();
  if (from_top) return std::max(0.0f, free) / (from_bottom ? 2 : 1);
  if (from_bottom) return 0;
  return cell.align == Align::Center ? free / 2 : cell.align == Align::End ? free : 0;
}

}  // namespace

Outcome Engine::lay_out_grid(Box& box, const Space& space, bool final) {
  const Frame frame = frame_of(box, space.whole);
  const float inner_width = std::max(0.0f, space.width - frame.x());
  const float inner_height = known(space.height) ? std::max(0.0f, space.height - frame.y()) : none;
  const float gap_x = resolve_or(box.gap_x, inner_width, 0);
  const float gap_y = resolve_or(box.gap_y, inner_height, 0);
  // Must be at least 1, as it divides both the width and the count of cells.
  const uint32_t columns = box.grid_columns;
  const float gaps_x = gap_x * static_cast<float>(columns - 1);
  const float column = std::max(0.0f, (inner_width - gaps_x) / static_cast<float>(columns));

  // What each cell needs
  Cell* cells = scratch.take<Cell>(box.child_count);
  Row* rows = scratch.take<Row>(box.child_count / columns + 1);
  uint32_t count = 0, row_count = 0;
  for (uint32_t i = 0; i < box.child_count; ++i) {
    Box& child = *box.children[i];
    // Absolute children take no cell, so `count`, not `i`, decides where a row begins.
    if (child.absolute) continue;
    if (count % columns == 0) rows[row_count++] = Row();
    Cell& cell = cells[count++] = {&child};
    auto margin = [&](int side) { return resolve_or(child.margin[side], column, 0); };
    cell.top = margin(0), cell.right = margin(1), cell.bottom = margin(2), cell.left = margin(3);
    bool floats = child.margin[3].is_auto() || child.margin[1].is_auto();
    cell.width = used_width(child, floats ? Unset::Fit : Unset::Stretch,
                            column - cell.left - cell.right, column, none);
    cell.space = space_for(child, cell.width, column, none);
    cell.outcome = measure(child, cell.space);
    cell.align = child.has_align_self ? child.align_self : box.align_items;
    // Auto margins above or below rule out stretching, because they take the free height
    // themselves.
    cell.stretches = cell.align == Align::Stretch && !known(cell.space.height) &&
                     !child.margin[0].is_auto() && !child.margin[2].is_auto();

    // A child that clips or has a minimum height can be squeezed below its content, down to that
    // minimum or its own frame, whichever is larger. This is what sets `low` apart from `high`.
    float least = cell.outcome.height;
    if ((child.clips || !child.min_height.is_auto()) && !known(cell.space.height))
      least = std::max(cell.space.min_height, frame_of(child, column).y());
    Row& row = rows[row_count - 1];
    row.high = std::max(row.high, cell.top + cell.outcome.height + cell.bottom);
    row.low = std::max(row.low, cell.top + least + cell.bottom);
  }

  // Heights of the rows, and of the whole
  float gaps = row_count > 1 ? gap_y * static_cast<float>(row_count - 1) : 0;
  float high = gaps, low = gaps;
  for (Row& row : std::span(rows, row_count)) {
    // Rows are squeezed only into a height that is known and definite; otherwise they keep all
    // their content.
    if (!known(space.height) || !space.definite) row.low = row.high;
    high += row.high, low += row.low;
  }
  float height = space.height;
  if (!known(height))
    height = std::max(clamp(high + frame.y(), space.min_height, space.max_height), frame.y());
  if (row_count) share({rows, row_count}, height - frame.y() - low);

  // Places
  float y = frame.top, baseline = none;
  for (uint32_t i = 0; i < count; ++i) {
    Cell& cell = cells[i];
    Box& child = *cell.box;
    float row_height = rows[i / columns].low;
    float room = row_height - cell.top - cell.bottom;
    // Only now do percentages of the height mean something.
    if (is_percent(child.height) || is_percent(child.min_height) || is_percent(child.max_height)) {
      // The row keeps its height, even if the child now measures differently.
      cell.space = space_for(child, cell.width, column, row_height);
      cell.stretches = cell.stretches && !known(cell.space.height);
      cell.outcome = measure(child, cell.space);
    }
    if (cell.stretches) {
      float high = clamp(room, cell.space.min_height, cell.space.max_height);
      cell.space.fix_height(std::max(high, frame_of(child, column).y()));
      cell.outcome.height = cell.space.height;
    }
    // Placing comes before the position is worked out, since the resulting height decides how far
    // the cell moves down.
    if (final) cell.outcome = place(child, cell.space);
    float top = y + cell.top + move_down(cell, room - cell.outcome.height);
    if (!known(baseline)) baseline = top + cell.outcome.baseline;
    if (final) {
      float free = std::max(0.0f, column - cell.left - cell.right - cell.width);
      if (child.margin[3].is_auto()) cell.left = child.margin[1].is_auto() ? free / 2 : free;
      float x = frame.left + static_cast<float>(i % columns) * (column + gap_x) + cell.left;
      settle(child, x, top, cell.width, cell.outcome.height, column, row_height);
    }
    if ((i + 1) % columns == 0) y += row_height + gap_y;
  }
  return {height, baseline};
}

}  // namespace framework::layout
