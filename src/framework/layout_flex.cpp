/*
 * Lays out one flex container: `Engine::lay_out_flex` builds a `Flexbox` for the call and runs it
 * once. Base sizes and limits come first; then items are broken into lines, flexed along the main
 * axis, sized across and placed, every step reading what earlier ones left in the shared items and
 * lines. Those live in the engine's scratch pool. Sizes that depend on content are asked of the
 * engine, which may lay out nested boxes meanwhile. A trial run yields just height and baseline; a
 * final one also places the children.
 */
#include <span>

#include "framework/layout_box.h"

// Flexbox. "Main" is the axis along which items are lined up, "cross" the other one. Widths are
// known before laying out, heights come out of it, so rows and columns differ in what they may ask.

namespace framework::layout {

namespace {

float or_zero(float value) {
  return known(value) ? value : 0;
}

// Filled in stages: `take_items` sets margins, base and limits, `flex` sets `main`. `cross` and
// `space` are set early for columns, but for rows not before `measure_across`, since a height
// needs the flexed width.
struct Item {
  Box* box;
  float frame;                                         ///< padding and border on the main axis
  float base;                                          ///< main size before flexing
  float low = none, high;                              ///< `low` is none until somebody needs it
  float main, cross;                                   ///< border box
  float main_start, main_end, cross_start, cross_end;  ///< margins; none: automatic
  float main_margin, cross_margin;                     ///< both sides, without automatic ones
  float baseline;                                      ///< from its top; of rows only
  float violation;                                     ///< how far limits moved it while flexing
  Space space;
  Align align;
  bool stretches;
  bool frozen;

  // The minimum is applied last and so beats a smaller maximum: `low` 50 and `high` 30 give 50. A
  // `low` not found yet counts as 0.
  float limited(float size) const { return std::max(std::min(size, high), or_zero(low)); }
  // Automatic margins across take the spare room themselves, so such an item neither stretches nor
  // aligns by baseline.
  bool floats_across() const { return !known(cross_start) || !known(cross_end); }
};

struct Line {
  size_t first, count;
  float cross = 0;
  float baseline = 0;  ///< from the line's start, of the items that align by it
};

/// The height that the content wants.
Space by_content(Space space) {
  // The limits go too; callers apply them to the result through `low` and `high`.
  space.height = none, space.min_height = 0, space.max_height = infinite;
  return space;
}

/// Where the first item starts and what stands between two of them.
struct Spread {
  float start, between;
};
// `free` is what items, margins and gaps leave, negative on overflow; Center and End then start
// before the edge. With 60 free and two items, SpaceBetween gives 0 and 60, SpaceAround 15 and 30,
// SpaceEvenly 20 and 20. Reversed lines are mirrored later, so an overflow of 20 starts at -20 to
// bring the last item to 0.
Spread spread(Justify justify, float free, size_t count, bool reversed) {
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

/// One flexbox being laid out: its items get their sizes along the main axis, then across, then
/// their places.
class Flexbox {
 public:
  // Members are initialized in the order of their declaration: `inner_width_` and `inner_height_`
  // need `frame_`, and `whole_height_` needs `inner_height_`. Keep that order when moving fields.
  Flexbox(Engine& engine, Box& box, const Space& space, bool final)
      : engine_(engine),
        box_(box),
        space_(space),
        final_(final),
        frame_(frame_of(box, space.whole)),
        row_(box.is_row()),
        inner_width_(std::max(0.0f, space.width - frame_.x())),
        inner_height_(known(space.height) ? std::max(0.0f, space.height - frame_.y()) : none),
        whole_height_(space.definite ? inner_height_ : none) {
    // A percentage gap between rows counts as 0 while the height is not definite.
    float gap_x = resolve_or(box.gap_x, inner_width_, 0);
    float gap_y = resolve_or(box.gap_y, whole_height_, 0);
    main_gap_ = row_ ? gap_x : gap_y, cross_gap_ = row_ ? gap_y : gap_x;
  }

  // Main sizes must be final before anything is measured across, because the height of a row's
  // item follows from its width. Placing needs the final cross size of the lines.
  Outcome run() {
    take_items();
    break_lines();
    for (const Line& line : lines_) flex(line);
    float height = size_across();
    return {height, place_items()};
  }

 private:
  void take_items();
  void size_row_item(Item& item);
  void size_column_item(Item& item);
  void find_low(Item& item);
  void break_lines();
  void flex(const Line& line);
  float size_across();
  void measure_across(Line& line);
  void stretch_height(Item& item, float line_height);
  float place_items();
  void place_line(const Line& line, float cross);
  void size_for_good(Item& item, const Line& line);
  float move_across(const Item& item, const Line& line) const;

  std::span<Item> items_of(const Line& line) const {
    return items_.subspan(line.first, line.count);
  }
  // A line holds at least one item, which `break_lines` guarantees; with none the unsigned
  // subtraction would wrap around.
  float gaps_of(const Line& line) const { return main_gap_ * static_cast<float>(line.count - 1); }

  Engine& engine_;
  Box& box_;
  // Refers to the caller's object, which has to outlive this one.
  const Space& space_;
  const bool final_;
  const Frame frame_;
  const bool row_;
  const float inner_width_;
  const float inner_height_;  ///< none: by content
  const float whole_height_;  ///< what percentages inside refer to
  float main_gap_, cross_gap_;
  // Content size of the box along the main axis; valid from `break_lines` on.
  float main_room_ = 0;

  std::span<Item> items_;
  std::span<Line> lines_;
  float baseline_ = none;
  bool baseline_aligns_ = false;  ///< it is of an item that aligns by it
};

// --- Sizes before flexing ------------------------------------------------------------------------

void Flexbox::take_items() {
  // Room for all children, though absolute ones are skipped. The pool hands out raw memory, hence
  // the assignment of a fresh `Item` below. Its chunks stay where they are when nested layouts
  // take more, so the pointers keep valid.
  Item* items = engine_.scratch.take<Item>(box_.child_count);
  size_t count = 0;
  for (uint32_t i = 0; i < box_.child_count; ++i) {
    Box& child = *box_.children[i];
    if (child.absolute) continue;
    Item& item = items[count++] = Item();
    item.box = &child;
    // Percentages refer to the width on all four sides, top and bottom included, as in CSS.
    // Automatic margins resolve to none.
    auto margin = [&](int side) { return resolve(child.margin[side], inner_width_); };
    item.main_start = margin(row_ ? 3 : 0), item.main_end = margin(row_ ? 1 : 2);
    item.cross_start = margin(row_ ? 0 : 3), item.cross_end = margin(row_ ? 2 : 1);
    // Reversed items are counted from the far edge, so the margin met first is the right or bottom
    // one.
    if (box_.is_reversed()) std::swap(item.main_start, item.main_end);
    item.main_margin = or_zero(item.main_start) + or_zero(item.main_end);
    item.cross_margin = or_zero(item.cross_start) + or_zero(item.cross_end);
    item.align = child.has_align_self ? child.align_self : box_.align_items;
    item.stretches = item.align == Align::Stretch && !item.floats_across() &&
                     (row_ ? child.height : child.width).is_auto();
    if (row_)
      size_row_item(item);
    else
      size_column_item(item);
    // What names a basis may start below its content.
    if (!known(item.low) && !child.basis.is_auto()) find_low(item);
  }
  items_ = {items, count};
}

void Flexbox::size_row_item(Item& item) {
  Box& child = *item.box;
  item.frame = frame_of(child, inner_width_).x();
  float named = resolve(child.width, inner_width_);
  // The ratio turns a height into a width. A stretched item takes the container's height if there
  // is a single line: 100 inside, margins of 20 and a ratio of 1.5 name a width of 120. An unknown
  // height carries through the product and leaves `named` unknown.
  if (!known(named) && child.ratio > 0) {
    float height = resolve(child.height, whole_height_);
    if (!known(height) && item.stretches && !box_.wraps) height = inner_height_ - item.cross_margin;
    named = height * child.ratio;
  }
  // The first that is known wins: basis, then width or ratio, then the width at which nothing
  // wraps.
  item.base = resolve(child.basis, inner_width_);
  if (!known(item.base)) item.base = named;
  if (!known(item.base)) item.base = engine_.content_width(child, Extent::Wide, inner_width_);
  item.base = std::max(item.base, item.frame);
  item.high = std::max(resolve_or(child.max_width, inner_width_, infinite), item.frame);
  // Clipping or a named minimum settles `low` here, so the content's narrowest width is not asked
  // for.
  if (child.clips || !child.min_width.is_auto())
    item.low = std::max(resolve_or(child.min_width, inner_width_, 0), item.frame);
}

void Flexbox::size_column_item(Item& item) {
  Box& child = *item.box;
  item.frame = frame_of(child, inner_width_).y();
  // The width comes first because the height by content depends on it. With wrapping, the line's
  // width is still unknown, so the item is merely fitted; `size_for_good` decides again.
  item.cross = engine_.used_width(
      child, item.stretches && !box_.wraps ? Engine::Unset::Stretch : Engine::Unset::Fit,
      inner_width_ - item.cross_margin, inner_width_, whole_height_);
  item.space = engine_.space_for(child, item.cross, inner_width_, whole_height_);
  item.high = std::max(resolve_or(child.max_height, whole_height_, infinite), item.frame);
  if (child.clips || !child.min_height.is_auto())
    item.low = std::max(resolve_or(child.min_height, whole_height_, 0), item.frame);

  float named = resolve(child.height, whole_height_);
  if (!known(named)) named = item.space.height;
  item.base = resolve(child.basis, whole_height_);
  // Just an automatic basis falls back to the named height. A percentage basis with nothing to
  // refer to goes by content instead.
  if (!known(item.base) && child.basis.is_auto()) item.base = named;
  if (!known(item.base)) {
    item.base = engine_.measure(child, by_content(item.space)).height;
    // The height just measured also yields the minimum, which saves measuring again. A content of
    // 70 with a named height of 40 gives a base of 70 and a `low` of 40, if the maximum allows it.
    if (!known(item.low)) {
      float least = known(named) ? std::min(std::max(named, item.frame), item.base) : item.base;
      item.low = std::min(least, item.high);
    }
  }
  item.base = std::max(item.base, item.frame);
}

/// An item does not get smaller than its content, or than the size it names if that is less.
void Flexbox::find_low(Item& item) {
  // For columns `item.space` must be set already. Content of 80 in an item that names 50 gives 50;
  // content of 30 gives 30. The maximum caps both.
  Box& child = *item.box;
  float named, content;
  if (row_) {
    named = resolve(child.width, inner_width_);
    content = engine_.content_width(child, Extent::Narrow, inner_width_);
  } else {
    named = resolve(child.height, whole_height_);
    content = engine_.measure(child, by_content(item.space)).height;
    // The width asks for a height too: 200 wide at a ratio of 2 needs at least 100.
    if (child.ratio > 0) content = std::max(content, item.space.width / child.ratio);
  }
  if (known(named)) content = std::min(std::max(named, item.frame), content);
  item.low = std::min(content, item.high);
}

// --- Lines ---------------------------------------------------------------------------------------

void Flexbox::break_lines() {
  // There are never more lines than items. Without items there are no lines either, and the box
  // comes out with its frame, its limits and no baseline.
  Line* lines = engine_.scratch.take<Line>(items_.size());
  main_room_ = row_ ? inner_width_ : inner_height_;
  float limit =
      known(main_room_) ? main_room_ : std::max(space_.max_height, space_.min_height) - frame_.y();
  size_t count = 0;
  float longest = 0;
  for (size_t i = 0; i < items_.size();) {
    Line& line = lines[count++] = {i, 0};
    float length = 0;
    for (; i < items_.size(); ++i, ++line.count) {
      // Lines are broken by the limited base size, before flexing. With a limit of 100 and gaps of
      // 10, two items of 45 fill a line exactly and a third opens the next. The first item of a
      // line is taken even if it is too long, or the loop would not advance; the small tolerance
      // absorbs rounding.
      float size = items_[i].limited(items_[i].base) + items_[i].main_margin;
      if (line.count) size += main_gap_;
      if (box_.wraps && line.count && length + size > limit + 0.001f) break;
      length += size;
    }
    longest = std::max(longest, length);
  }
  lines_ = {lines, count};
  // A column without a height takes that of its longest line, within the limits. A longest line of
  // 300 with a frame of 20 and a maximum of 200 leaves room for 180, so its items have to shrink.
  if (!known(main_room_)) {
    float height = clamp(longest + frame_.y(), space_.min_height, space_.max_height);
    main_room_ = std::max(height - frame_.y(), 0.0f);
  }
}

/// Shares the free room of a line among its items by their factors, within their limits.
void Flexbox::flex(const Line& line) {
  std::span<Item> items = items_of(line);
  const float room = main_room_ - gaps_of(line);
  float wanted = 0;
  for (Item& item : items) {
    item.main = item.limited(item.base);
    wanted += item.main + item.main_margin;
  }
  // Decided once for the whole line, from the limited sizes; later rounds do not switch between
  // growing and shrinking.
  const bool growing = wanted < room;
  auto factor = [&](const Item& item) { return growing ? item.box->grow : item.box->shrink; };
  size_t unfrozen = 0;
  float initial = room;
  for (Item& item : items) {
    // Content minimums are looked up just when shrinking needs them, as that may mean measuring.
    if (!growing && !known(item.low)) {
      find_low(item);
      item.main = item.limited(item.base);
    }
    // Items that cannot flex keep their size from the start: those without a factor, and those
    // whose limit already moved them against the direction of flexing.
    item.frozen = factor(item) == 0 || (growing ? item.base > item.main : item.base < item.main);
    unfrozen += !item.frozen;
    initial -= (item.frozen ? item.main : item.base) + item.main_margin;
  }
  // Each round shares the room, then freezes items that hit a limit. Take two items of base 0 and
  // grow 1 in a room of 200, one with a maximum of 60: both are offered 100, the second freezes at
  // 60, and the next round gives the first 140.
  while (unfrozen > 0) {
    float free = room, factors = 0, weights = 0;
    for (const Item& item : items) {
      free -= (item.frozen ? item.main : item.base) + item.main_margin;
      if (item.frozen) continue;
      factors += factor(item);
      weights += factor(item) * (item.base - item.frame);
    }
    // Factors that sum to less than 1 hand out just that part of the initial room: a single item
    // with grow 0.5 and 100 free gets 50.
    if (factors < 1 && std::abs(initial * factors) < std::abs(free)) free = initial * factors;
    float violation = 0;
    for (Item& item : items) {
      if (item.frozen) continue;
      float share = growing       ? free * factor(item) / factors
                    : weights > 0 ? free * factor(item) * (item.base - item.frame) / weights
                                  : 0;
      item.main = item.limited(item.base + share);
      item.violation = item.main - (item.base + share);
      violation += item.violation;
    }
    // A positive sum means minimums added more than maximums took, so the items raised are frozen;
    // a negative one freezes those cut. A sum other than zero has an item of its sign, so every
    // round freezes something and the loop ends.
    for (Item& item : items) {
      if (item.frozen) continue;
      item.frozen = violation == 0 || (violation > 0 ? item.violation > 0 : item.violation < 0);
      unfrozen -= item.frozen;
    }
  }
}

// --- Sizes across --------------------------------------------------------------------------------

/// Sizes the lines across and returns the height of the whole.
float Flexbox::size_across() {
  float total = 0;
  for (Line& line : lines_) {
    measure_across(line);
    total += line.cross;
  }
  if (lines_.size() > 1) total += cross_gap_ * static_cast<float>(lines_.size() - 1);

  // A height laid down by the parent stands even if the lines need more.
  float height = space_.height;
  if (!known(height)) {
    height = (row_ ? total : main_room_) + frame_.y();
    height = std::max(clamp(height, space_.min_height, space_.max_height), frame_.y());
  }
  float room = row_ ? height - frame_.y() : inner_width_;
  // Wrapped lines share spare room equally: lines of 40 and 60 with a gap of 10 in a room of 150
  // become 60 and 80. A box that does not wrap gives its line exactly the room, even if the
  // content is larger.
  for (Line& line : lines_) {
    if (box_.wraps)
      line.cross += std::max(0.0f, room - total) / static_cast<float>(lines_.size());
    else
      line.cross = room;
  }
  return height;
}

void Flexbox::measure_across(Line& line) {
  // Items aligned by baseline need the largest part above plus the largest below. Heights of 30
  // and 40 with baselines at 20 and 12 need 20 + 28 = 48, more than either alone. Starting at
  // minus infinity leaves the line untouched if no item aligns so.
  float above = -infinite, below = -infinite;  // the baseline that items share
  for (Item& item : items_of(line)) {
    if (row_) {
      item.space = engine_.space_for(*item.box, item.main, inner_width_, whole_height_);
      // With a single line of known height the stretched height is known already, so the item is
      // measured at it. Otherwise it waits for `size_for_good`.
      if (item.stretches && !box_.wraps && known(inner_height_))
        stretch_height(item, inner_height_);
      Outcome outcome = engine_.measure(*item.box, item.space);
      item.cross = outcome.height;
      item.baseline = known(outcome.baseline) ? outcome.baseline : outcome.height;
      if (item.align == Align::Baseline && !item.floats_across()) {
        float up = item.cross_start + item.baseline;
        above = std::max(above, up);
        below = std::max(below, item.cross + item.cross_margin - up);
        continue;
      }
    }
    line.cross = std::max(line.cross, item.cross + item.cross_margin);
  }
  // Stays minus infinity if no item aligns by it; `move_across` reads it for those that do.
  line.baseline = above;
  line.cross = std::max(line.cross, above + below);
}

void Flexbox::stretch_height(Item& item, float line_height) {
  const Box& child = *item.box;
  // The item's own limits still hold: a line of 100 with margins of 10 offers 90, and a maximum of
  // 80 makes it 80.
  float height =
      clamp(line_height - item.cross_margin, resolve_or(child.min_height, whole_height_, 0),
            resolve_or(child.max_height, whole_height_, infinite));
  item.space.fix_height(std::max(height, frame_of(child, inner_width_).y()));
}

// --- Places --------------------------------------------------------------------------------------

/// Returns the baseline of the whole.
float Flexbox::place_items() {
  float cross = row_ ? frame_.top : frame_.left;
  for (const Line& line : lines_) {
    place_line(line, cross);
    cross += line.cross + cross_gap_;
  }
  return baseline_;
}

void Flexbox::place_line(const Line& line, float cross) {
  std::span<Item> items = items_of(line);
  float free = main_room_ - gaps_of(line);
  // Counts automatic margins, not items: 60 free and three such margins give 20 each. On overflow
  // they become 0 and justifying sees the negative room.
  int floating = 0;
  for (const Item& item : items) {
    free -= item.main + item.main_margin;
    floating += !known(item.main_start) + !known(item.main_end);
  }
  // Automatic margins come first, then justifying.
  float margin = floating && free > 0 ? free / static_cast<float>(floating) : 0;
  auto [main, between] =
      spread(box_.justify, margin > 0 ? 0 : free, line.count, box_.is_reversed());

  // The topmost item of a reversed column is the last one, and the baseline goes by it.
  const Item* first = box_.direction == Direction::ColumnReverse ? &items.back() : &items.front();
  for (Item& item : items) {
    // Must precede `move_across`, which reads the final `cross`.
    size_for_good(item, line);
    main += known(item.main_start) ? item.main_start : margin;
    // Reversed lines are mirrored: in a room of 300, an item of 100 at 0 goes to 200.
    float along = box_.is_reversed() ? main_room_ - main - item.main : main;
    main += item.main + (known(item.main_end) ? item.main_end : margin) + between + main_gap_;
    float x = row_ ? frame_.left + along : cross + move_across(item, line);
    float y = row_ ? cross + move_across(item, line) : frame_.top + along;

    Outcome outcome{row_ ? item.cross : item.main, item.baseline};
    if (final_) {
      outcome = engine_.place(*item.box, item.space);
      settle(*item.box, x, y, item.space.width, outcome.height, inner_width_, whole_height_);
    } else if (engine_.has_baselines && !row_ && &item == first) {
      // Columns have no baseline from `measure_across`, so the first item is measured for it, and
      // just if some box aligns by baselines.
      outcome = engine_.measure(*item.box, item.space);
    }
    // The baseline of the whole is that of its first item, or of the first that aligns by it.
    bool aligns = row_ && item.align == Align::Baseline;
    // Only the first line counts. The first item sets the baseline, and the first one that aligns
    // by it replaces that; without a baseline of its own an item gives its bottom edge.
    if (&line == lines_.data() && (&item == first || (aligns && !baseline_aligns_))) {
      baseline_ = y + (known(outcome.baseline) ? outcome.baseline : outcome.height);
      baseline_aligns_ = aligns;
    }
  }
}

void Flexbox::size_for_good(Item& item, const Line& line) {
  // The line's cross size is final now. In a row that affects stretched items alone; the others
  // keep their measured height.
  if (row_) {
    if (!item.stretches) return;
    stretch_height(item, line.cross);
    item.cross = item.space.height;
    return;
  }
  const Box& child = *item.box;
  if (item.stretches || box_.wraps)
    item.cross =
        engine_.used_width(*item.box, item.stretches ? Engine::Unset::Stretch : Engine::Unset::Fit,
                           line.cross - item.cross_margin, inner_width_, whole_height_);
  item.space.width = item.cross;
  item.space.fix_height(item.main);
  // Percentages inside may refer to the flexed height if the container's is definite, or if the
  // item names its own in pixels, by its basis or, when that is automatic, its height. Passing
  // none makes percentage heights fail this test.
  item.space.definite = known(whole_height_) || child.basis.unit == Length::Unit::Pixels ||
                        (child.basis.is_auto() && known(resolve(child.height, none)));
}

/// From the line's start to the item.
float Flexbox::move_across(const Item& item, const Line& line) const {
  // `spare` is negative when the item overflows its line: automatic margins then add nothing,
  // while Center spills over both sides and End over the start.
  float spare = line.cross - item.cross_margin - item.cross, start = or_zero(item.cross_start);
  if (item.floats_across()) {
    if (known(item.cross_start) || spare <= 0) return start;
    // An automatic start margin alone takes all the spare room; two share it.
    return start + (known(item.cross_end) ? spare : spare / 2);
  }
  if (item.align == Align::Center) return start + spare / 2;
  if (item.align == Align::End) return start + spare;
  // The start margin is already part of the line's baseline, so it is not added again.
  if (item.align == Align::Baseline && row_) return line.baseline - item.baseline;
  return start;
}

}  // namespace

Outcome Engine::lay_out_flex(Box& box, const Space& space, bool final) {
  return Flexbox(*this, box, space, final).run();
}

}  // namespace framework::layout
