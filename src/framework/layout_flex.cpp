#include <span>

#include "framework/layout_box.h"

// Flexbox. "Main" is the axis along which items are lined up, "cross" the other one. Widths are
// known before laying out, heights come out of it, so rows and columns differ in what they may ask.

namespace framework::layout {

namespace {

struct Item {
  Box* box;
  float frame;        ///< padding and border along the main axis
  float base;         ///< main size before flexing
  float low, high;    ///< limits of the main size; `low` is none until somebody needs it
  float main, cross;  ///< border box
  float main_margin, cross_margin;                     ///< both sides, without automatic ones
  float main_start, main_end, cross_start, cross_end;  ///< margins; none: automatic
  float baseline;
  Space space;
  Align align;
  bool frozen;
  bool stretches;
};

struct Line {
  uint32_t first, count;
  float cross;
  float baseline;  ///< from the line's start, of the items that align by it
};

float or_zero(float value) {
  return known(value) ? value : 0;
}

/// Shares the free room of a line among its items by their factors, within their limits.
template <class FindLow>
void resolve_main_sizes(std::span<Item> items, float room, float gaps, const FindLow& find_low) {
  float wanted = gaps;
  for (Item& item : items) {
    item.main = clamp(item.base, or_zero(item.low), item.high);
    item.main = std::max(item.main, or_zero(item.low));
    wanted += item.main + item.main_margin;
  }
  bool growing = wanted < room;
  auto factor = [&](const Item& item) { return growing ? item.box->grow : item.box->shrink; };
  size_t unfrozen = 0;
  float initial = room - gaps;
  for (Item& item : items) {
    if (!growing && !known(item.low)) {
      find_low(item);
      item.main = std::max(std::min(item.base, item.high), item.low);
    }
    item.frozen = factor(item) == 0 || (growing ? item.base > item.main : item.base < item.main);
    unfrozen += !item.frozen;
    initial -= (item.frozen ? item.main : item.base) + item.main_margin;
  }
  while (unfrozen > 0) {
    float free = room - gaps, factors = 0, weights = 0;
    for (const Item& item : items) {
      free -= (item.frozen ? item.main : item.base) + item.main_margin;
      if (item.frozen) continue;
      factors += factor(item);
      weights += factor(item) * (item.base - item.frame);
    }
    if (factors < 1 && std::abs(initial * factors) < std::abs(free)) free = initial * factors;
    float violation = 0;
    for (Item& item : items) {
      if (item.frozen) continue;
      float share = growing       ? free * factor(item) / factors
                    : weights > 0 ? free * factor(item) * (item.base - item.frame) / weights
                                  : 0;
      float target = item.base + share;
      item.main = std::max(std::min(target, item.high), or_zero(item.low));
      item.baseline = item.main - target;  // borrowed: how far its limits moved it
      violation += item.baseline;
    }
    for (Item& item : items) {
      if (item.frozen) continue;
      bool done = violation == 0 || (violation > 0 ? item.baseline > 0 : item.baseline < 0);
      item.frozen = done;
      unfrozen -= done;
    }
  }
}

/// Where the first item starts and what stands between two of them.
struct Spread {
  float start, between;
};
Spread spread(Justify justify, float free, uint32_t count, bool reversed) {
  float n = static_cast<float>(count);
  // What is to be spread but does not fit starts at the top or left.
  if (free <= 0 && (justify == Justify::SpaceAround || justify == Justify::SpaceEvenly))
    return {reversed ? free : 0, 0};
  switch (justify) {
    case Justify::Start:
      return {0, 0};
    case Justify::Center:
      return {free / 2, 0};
    case Justify::End:
      return {free, 0};
    case Justify::SpaceBetween:
      return free > 0 && count > 1 ? Spread{0, free / (n - 1)} : Spread{0, 0};
    case Justify::SpaceAround:
      return {free / n / 2, free / n};
    case Justify::SpaceEvenly:
      return {free / (n + 1), free / (n + 1)};
  }
  return {0, 0};
}

}  // namespace

Outcome Engine::lay_out_flex(Box& box, const Space& space, bool final) {
  const bool row = box.is_row();
  const Frame frame = frame_of(box, space.whole);
  const float inner_width = std::max(0.0f, space.width - frame.x());
  const float fixed_height = known(space.height) ? std::max(0.0f, space.height - frame.y()) : none;
  /// What percentages inside refer to.
  const float whole_height = space.definite ? fixed_height : none;
  const float main_gap =
      row ? resolve_or(box.gap_x, inner_width, 0) : resolve_or(box.gap_y, whole_height, 0);
  const float cross_gap =
      row ? resolve_or(box.gap_y, whole_height, 0) : resolve_or(box.gap_x, inner_width, 0);

  // Each item's size before flexing
  Item* items = scratch.take<Item>(box.child_count);
  uint32_t count = 0;
  for (uint32_t i = 0; i < box.child_count; ++i) {
    Box& child = *box.children[i];
    if (child.absolute) continue;
    Item& item = items[count++] = Item();
    item.box = &child;
    auto margin = [&](int side) {
      return child.margin[side].is_auto() ? none : resolve(child.margin[side], inner_width);
    };
    item.main_start = margin(row ? 3 : 0), item.main_end = margin(row ? 1 : 2);
    item.cross_start = margin(row ? 0 : 3), item.cross_end = margin(row ? 2 : 1);
    if (box.is_reversed()) std::swap(item.main_start, item.main_end);
    item.main_margin = or_zero(item.main_start) + or_zero(item.main_end);
    item.cross_margin = or_zero(item.cross_start) + or_zero(item.cross_end);
    item.align = child.has_align_self ? child.align_self : box.align_items;
    item.stretches = item.align == Align::Stretch && known(item.cross_start) &&
                     known(item.cross_end) && (row ? child.height : child.width).is_auto();
    Frame own = frame_of(child, inner_width);
    item.frame = row ? own.x() : own.y();

    if (row) {
      float named = resolve(child.width, inner_width);
      if (!known(named) && child.ratio > 0) {
        float height = resolve(child.height, whole_height);
        if (!known(height) && item.stretches && !box.wraps)
          height = fixed_height - item.cross_margin;
        named = height * child.ratio;
      }
      float basis = resolve(child.basis, inner_width);
      item.base = known(basis)   ? basis
                  : known(named) ? named
                                 : content_width(child, Extent::Wide, inner_width);
      item.base = std::max(item.base, own.x());
      item.high = std::max(resolve_or(child.max_width, inner_width, infinite), own.x());
      item.low = child.min_width.is_auto() && !child.clips
                     ? none
                     : std::max(resolve_or(child.min_width, inner_width, 0), own.x());
      // Without a basis of its own an item is at least as wide as its content.
      if (!known(item.low) && known(basis)) item.low = none;
    } else {
      Unset unset = item.stretches && !box.wraps ? Unset::Stretch : Unset::Fit;
      float width =
          used_width(child, unset, inner_width - item.cross_margin, inner_width, whole_height);
      item.cross = width;
      item.space = space_for(child, width, inner_width, whole_height);
      float basis = resolve(child.basis, whole_height);
      float named = resolve(child.height, whole_height);
      if (!known(named)) named = item.space.height;
      item.high = std::max(resolve_or(child.max_height, whole_height, infinite), own.y());
      item.low = child.min_height.is_auto() && !child.clips
                     ? none
                     : std::max(resolve_or(child.min_height, whole_height, 0), own.y());
      if (known(basis)) {
        item.base = basis;
      } else if (known(named) && child.basis.is_auto()) {
        item.base = named;
      } else {
        Space by_content = item.space;
        by_content.height = none, by_content.min_height = 0, by_content.max_height = infinite;
        item.base = measure(child, by_content).height;
        if (!known(item.low)) {
          float least = known(named) ? std::min(std::max(named, item.frame), item.base) : item.base;
          item.low = std::min(least, item.high);
        }
      }
      item.base = std::max(item.base, own.y());
    }
  }

  // An item does not get smaller than its content, or than the size it names if that is less.
  auto find_low = [&](Item& item) {
    Box& child = *item.box;
    float named, content;
    if (row) {
      named = resolve(child.width, inner_width);
      content = content_width(child, Extent::Narrow, inner_width);
    } else {
      named = resolve(child.height, whole_height);
      Space by_content;
      by_content.width = item.space.width, by_content.whole = item.space.whole;
      content = measure(child, by_content).height;
      if (child.ratio > 0) content = std::max(content, item.space.width / child.ratio);
    }
    item.low = std::min(known(named) ? std::min(std::max(named, item.frame), content) : content,
                        item.high);
  };
  for (Item& item : std::span(items, count))
    if (!known(item.low) && !(row ? item.box->basis : item.box->basis).is_auto()) find_low(item);

  // Lines
  float main_room = row ? inner_width : fixed_height;
  float wrap_at =
      known(main_room) ? main_room : std::max(space.max_height, space.min_height) - frame.y();
  Line* lines = scratch.take<Line>(count + 1);
  uint32_t line_count = 0;
  float longest = 0;
  for (uint32_t i = 0; i < count;) {
    Line& line = lines[line_count++] = {i, 0, 0, 0};
    float length = 0;
    for (; i < count; ++i, ++line.count) {
      const Item& item = items[i];
      float size = std::max(std::min(item.base, item.high), or_zero(item.low)) + item.main_margin;
      if (line.count) size += main_gap;
      if (box.wraps && line.count && length + size > wrap_at + 0.001f) break;
      length += size;
    }
    longest = std::max(longest, length);
  }
  if (!known(main_room))
    main_room =
        std::max(clamp(longest + frame.y(), space.min_height, space.max_height) - frame.y(), 0.0f);

  for (const Line& line : std::span(lines, line_count))
    resolve_main_sizes(std::span(items + line.first, line.count), main_room,
                       main_gap * static_cast<float>(line.count - 1), find_low);

  // Cross sizes
  auto stretch_height = [&](Item& item, float room) {
    const Box& child = *item.box;
    float low = resolve_or(child.min_height, whole_height, 0);
    float high = resolve_or(child.max_height, whole_height, infinite);
    item.space.height =
        std::max(clamp(room - item.cross_margin, low, high), frame_of(child, inner_width).y());
    item.space.min_height = 0, item.space.max_height = infinite;
  };
  float fixed_cross = row ? fixed_height : inner_width;
  bool one_line = !box.wraps;
  float total_cross = 0;
  for (Line& line : std::span(lines, line_count)) {
    float above = -infinite, below = -infinite;
    for (Item& item : std::span(items + line.first, line.count)) {
      Box& child = *item.box;
      item.baseline = none;
      if (row) {
        item.space = space_for(child, item.main, inner_width, whole_height);
        if (item.stretches && one_line && known(fixed_cross)) stretch_height(item, fixed_cross);
        Outcome outcome = measure(child, item.space);
        item.cross = outcome.height;
        item.baseline = outcome.baseline;
        if (item.align == Align::Baseline && known(item.cross_start) && known(item.cross_end)) {
          float up = (known(item.baseline) ? item.baseline : item.cross) + item.cross_start;
          above = std::max(above, up);
          below = std::max(below, item.cross + item.cross_margin - up);
          continue;
        }
      }
      line.cross = std::max(line.cross, item.cross + item.cross_margin);
    }
    line.baseline = above;
    line.cross = std::max(line.cross, above + below);
    total_cross += line.cross;
  }
  if (line_count > 1) total_cross += cross_gap * static_cast<float>(line_count - 1);

  float height = space.height;
  if (!known(height)) {
    height = (row ? total_cross : main_room) + frame.y();
    height = std::max(clamp(height, space.min_height, space.max_height), frame.y());
  }
  float cross_room = row ? height - frame.y() : inner_width;
  if (one_line && line_count) {
    lines[0].cross = cross_room;
  } else if (line_count) {
    float extra = std::max(0.0f, cross_room - total_cross) / static_cast<float>(line_count);
    for (Line& line : std::span(lines, line_count)) line.cross += extra;
  }

  // Places
  float baseline = none;
  bool baseline_aligns = false;
  const Item* first =
      box.direction == Direction::ColumnReverse && count ? items + lines[0].count - 1 : items;
  float cross = row ? frame.top : frame.left;
  for (const Line& line : std::span(lines, line_count)) {
    std::span<Item> those(items + line.first, line.count);
    float free = main_room - main_gap * static_cast<float>(line.count - 1);
    int floating = 0;
    for (const Item& item : those) {
      free -= item.main + item.main_margin;
      floating += !known(item.main_start) + !known(item.main_end);
    }
    float margin = floating && free > 0 ? free / static_cast<float>(floating) : 0;
    auto [start, between] =
        spread(box.justify, floating && free > 0 ? 0 : free, line.count, box.is_reversed());
    float main = start;
    for (Item& item : those) {
      Box& child = *item.box;
      // The size across
      float room = line.cross - item.cross_margin;
      if (item.stretches) {
        if (row) {
          stretch_height(item, line.cross);
          item.cross = item.space.height;
        } else {
          item.cross = used_width(child, Unset::Stretch, room, inner_width, whole_height);
        }
      } else if (!row && box.wraps) {
        item.cross = used_width(child, Unset::Fit, room, inner_width, whole_height);
      }
      float move = 0, spare = room - item.cross;
      if (!known(item.cross_start) || !known(item.cross_end)) {
        if (!known(item.cross_start) && spare > 0) move = known(item.cross_end) ? spare : spare / 2;
      } else if (item.align == Align::Center) {
        move = spare / 2;
      } else if (item.align == Align::End) {
        move = spare;
      } else if (item.align == Align::Baseline && row) {
        move =
            line.baseline - item.cross_start - (known(item.baseline) ? item.baseline : item.cross);
      }
      float across = cross + or_zero(item.cross_start) + move;
      main += known(item.main_start) ? item.main_start : margin;
      float along = box.is_reversed() ? main_room - main - item.main : main;
      along += row ? frame.left : frame.top;
      if (!row) {
        item.space.width = item.cross, item.space.height = item.main;
        item.space.min_height = 0, item.space.max_height = infinite;
        item.space.definite = known(whole_height) || child.basis.unit == Length::Unit::Pixels ||
                              (child.basis.is_auto() && known(resolve(child.height, none)));
      }
      Outcome outcome{row ? item.cross : item.main, item.baseline};
      if (final) {
        outcome = place(child, item.space);
        settle(child, row ? along : across, row ? across : along, item.space.width, outcome.height,
               inner_width, whole_height);
      } else if (has_baselines && !row && &item == first) {
        outcome = measure(child, item.space);
      }
      // The container's own: of the first item, or of the first that aligns by it.
      bool aligns = row && item.align == Align::Baseline;
      if (&line == lines && (&item == first || (aligns && !baseline_aligns))) {
        baseline =
            (row ? across : along) + (known(outcome.baseline) ? outcome.baseline : outcome.height);
        baseline_aligns = aligns;
      }
      main += item.main + (known(item.main_end) ? item.main_end : margin) + between + main_gap;
    }
    cross += line.cross + cross_gap;
  }
  return {height, baseline};
}

}  // namespace framework::layout
