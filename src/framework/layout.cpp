/*
 * Builds a tree of boxes for one frame and works out their sizes and positions. Children are added
 * before their parent, `compute` then lays out from a root, and the bounds can be read until
 * `clear` starts the next frame. The engine settles widths first, from the content or the room,
 * and finds heights by laying boxes out at those widths. `measure` only asks for an outcome, while
 * `place` also writes the children's positions; both keep results so that repeated questions do
 * not lay out a subtree again. Positions are relative to the parent's corner.
 */
#include "framework/layout.h"

#include "foundation/fatal.h"
#include "framework/layout_box.h"

namespace framework {

using namespace layout;

// --- Boxes ---------------------------------------------------------------------------------------

struct LayoutTree::Data {
  // Boxes are found by dividing the index: 600 is box 88 of page 2.
  static constexpr size_t kPage = 256;
  /// Boxes never move: measuring may add some while others are laid out.
  std::vector<std::unique_ptr<Box[]>> pages;
  // Boxes point at these, so each has its own allocation and stays put while the vector grows.
  std::vector<std::unique_ptr<Measure>> measures;
  // How many boxes and measures are in use this frame; the storage may hold more from earlier
  // ones.
  size_t count = 0, measure_count = 0;
  Pool children;
  Engine engine;

  Box& at(LayoutId id) {
    expect(id.index < count, "a layout box of another frame was used");
    return pages[id.index / kPage][id.index % kPage];
  }
};

LayoutTree::LayoutTree() : data_(std::make_unique<Data>()) {}
LayoutTree::~LayoutTree() = default;

namespace {

Length in_pixels(const Length& length, float rem) {
  return length.unit == Length::Unit::Rem ? Length(length.value * rem) : length;
}

// Copies a style into the form the engine works on. Rems become pixels here, so nothing later
// needs `rem`. The four sides are stored as top, right, bottom, left.
void set_style(Box& box, const Style& style, float rem) {
  auto px = [&](const Length& length) { return in_pixels(length, rem); };
  box.width = px(style.width), box.height = px(style.height);
  box.min_width = px(style.min_width), box.min_height = px(style.min_height);
  box.max_width = px(style.max_width), box.max_height = px(style.max_height);
  box.basis = px(style.basis);
  box.margin[0] = px(style.margin_top), box.margin[1] = px(style.margin_right);
  box.margin[2] = px(style.margin_bottom), box.margin[3] = px(style.margin_left);
  box.padding[0] = px(style.padding_top), box.padding[1] = px(style.padding_right);
  box.padding[2] = px(style.padding_bottom), box.padding[3] = px(style.padding_left);
  box.inset[0] = px(style.top), box.inset[1] = px(style.right);
  box.inset[2] = px(style.bottom), box.inset[3] = px(style.left);
  box.border[0] = style.border_top, box.border[1] = style.border_right;
  box.border[2] = style.border_bottom, box.border[3] = style.border_left;
  box.gap_x = px(style.gap_x), box.gap_y = px(style.gap_y);
  box.grow = style.grow, box.shrink = style.shrink, box.ratio = style.aspect_ratio;
  // At least one column, because the width of a grid counts `columns - 1` gaps.
  box.grid_columns = std::max<uint16_t>(style.grid_columns, 1);
  box.display = style.display, box.direction = style.direction;
  box.align_items = style.align_items, box.justify = style.justify;
  box.has_align_self = style.has(Style::Property::align_self);
  box.align_self = style.align_self;
  box.wraps = style.wraps, box.absolute = style.position == Position::Absolute;
  // What clips on one axis clips on the other, or scrolls there.
  box.clips = style.overflow_x != Overflow::Visible || style.overflow_y != Overflow::Visible;
  // Lets `settle` skip resolving insets for boxes that have none.
  box.has_insets = !box.inset[0].is_auto() || !box.inset[1].is_auto() || !box.inset[2].is_auto() ||
                   !box.inset[3].is_auto();
  // Only with such padding does the parent's width matter beside the box's own; `space_for` uses
  // this to keep cached results comparable.
  box.percent_padding = is_percent(box.padding[0]) || is_percent(box.padding[1]) ||
                        is_percent(box.padding[2]) || is_percent(box.padding[3]);
}

}  // namespace

// The children must have been added already, and are linked to this box here.
LayoutId LayoutTree::add(const Style& style, std::span<const LayoutId> children, float rem) {
  Data& data = *data_;
  if (data.count == data.pages.size() * Data::kPage)
    data.pages.push_back(std::make_unique<Box[]>(Data::kPage));
  LayoutId id{static_cast<uint32_t>(data.count++)};
  Box& box = data.at(id);
  // Pages are reused after `clear`, so the box may still hold results of an earlier frame.
  box = Box();
  set_style(box, style, rem);
  // One such box makes the whole tree keep track of baselines, which costs `measure` its shortcut
  // for known heights.
  if (style.align_items == Align::Baseline || style.align_self == Align::Baseline)
    data.engine.has_baselines = true;
  if (!children.empty()) {
    Box** list = data.children.take<Box*>(children.size());
    for (LayoutId child_id : children) {
      Box& child = data.at(child_id);
      // Set for hidden children too, although they are left out of the list and so out of the
      // layout.
      child.parent = &box;
      if (child.display == Display::None) continue;
      // Notes whether anything inside may depend on the height being fixed, which stops `place`
      // from reusing a layout made by content. Absolute children do not count: they are placed
      // from the finished height, which is the same either way.
      if (!child.absolute)
        box.follows_height |= child.follows_height || is_percent(child.height) ||
                              is_percent(child.min_height) || is_percent(child.max_height) ||
                              is_percent(child.basis) || is_percent(child.inset[0]) ||
                              is_percent(child.inset[2]) || child.ratio > 0;
      list[box.child_count++] = &child;
    }
    box.children = list;
  }
  return id;
}

LayoutId LayoutTree::add_measured(const Style& style, Measure measure, float rem,
                                  std::optional<float> baseline) {
  LayoutId id = add(style, {}, rem);
  Data& data = *data_;
  // Slots emptied by `clear` are filled again before new ones are made.
  if (data.measure_count == data.measures.size())
    data.measures.push_back(std::make_unique<Measure>());
  Box& box = data.at(id);
  box.measure = data.measures[data.measure_count++].get();
  *box.measure = std::move(measure);
  box.own_baseline = baseline.value_or(none);
  return id;
}

// Without a definite width the root takes its content's width, narrow or wide. With one, Fill
// stretches to it and Fit takes no more than its content needs, within the box's limits. A hidden
// root is left untouched.
void LayoutTree::compute(LayoutId root, AvailableSize available, RootSize size) {
  Engine& engine = data_->engine;
  Box& box = data_->at(root);
  if (box.display == Display::None) return;
  float room_x = available.width.definite().value_or(none);
  float room_y = available.height.definite().value_or(none);
  float width;
  if (known(room_x)) {
    width =
        engine.used_width(box, size == RootSize::Fill ? Engine::Unset::Stretch : Engine::Unset::Fit,
                          room_x, room_x, room_y);
  } else {
    bool narrow = available.width.kind == AvailableSpace::Kind::MinContent;
    width = engine.outer_width(box, narrow ? Extent::Narrow : Extent::Wide);
  }
  Space space = engine.space_for(box, width, room_x, room_y);
  // A root that fills takes the height of the room unless its style already gave one, still within
  // its minimum and maximum.
  if (!known(space.height) && known(room_y) && size == RootSize::Fill)
    space.height = clamp(room_y, space.min_height, space.max_height);
  Outcome outcome = engine.place(box, space);
  box.x = box.y = 0;
  box.w = width, box.h = outcome.height;
}

Bounds LayoutTree::bounds(LayoutId id) const {
  const Box& box = data_->at(id);
  return {{box.x, box.y}, {box.w, box.h}};
}

Bounds LayoutTree::bounds_in_root(LayoutId id) const {
  Bounds bounds = this->bounds(id);
  // Each box stores its position within its parent, so the ancestors' positions are added: 5
  // inside a parent at 10 gives 15.
  for (const Box* box = data_->at(id).parent; box; box = box->parent)
    bounds.origin += Point{box->x, box->y};
  return bounds;
}

namespace {

/// How far the boxes inside reach to the right and down, from the box's own corner.
void reach(const Box& box, float& right, float& bottom) {
  // Starts from the sizes passed in and only enlarges them. It does not look inside a box that
  // clips, since nothing in there shows beyond its edge.
  for (uint32_t i = 0; i < box.child_count; ++i) {
    const Box& child = *box.children[i];
    float child_right = child.w, child_bottom = child.h;
    if (!child.clips) reach(child, child_right, child_bottom);
    right = std::max(right, child.x + child_right);
    bottom = std::max(bottom, child.y + child_bottom);
  }
}

}  // namespace

// The size that scrolling has to cover, measured inside the borders and never smaller than the
// box's own inner area.
Size LayoutTree::content_size(LayoutId id) const {
  const Box& box = data_->at(id);
  float whole = box.parent ? box.parent->w : none;
  Frame frame = frame_of(box, whole);
  float right = 0, bottom = 0;
  for (uint32_t i = 0; i < box.child_count; ++i) {
    const Box& child = *box.children[i];
    float child_right = child.w, child_bottom = child.h;
    if (!child.clips) reach(child, child_right, child_bottom);
    // The padding and the child's margin can be scrolled into view too.
    float end_x = 0, end_y = 0;
    if (!child.absolute) {
      // With a right frame of 11, of which 1 is border, and a margin of 5, a child ending at 311
      // reaches to 326. Less a left border of 1, the content is 325 wide.
      end_x = frame.right - box.border[1] + resolve_or(child.margin[1], box.w, 0);
      end_y = frame.bottom - box.border[2] + resolve_or(child.margin[2], box.w, 0);
    }
    // The extra space follows the child's own edge, not what sticks out of it.
    right = std::max({right, child.x + child_right, child.x + child.w + end_x});
    bottom = std::max({bottom, child.y + child_bottom, child.y + child.h + end_y});
  }
  return {std::max(right - box.border[3], box.w - box.border[1] - box.border[3]),
          std::max(bottom - box.border[0], box.h - box.border[0] - box.border[2])};
}

void LayoutTree::clear() {
  // Drops whatever the callbacks captured, while their slots and the pages are kept for the next
  // frame.
  for (size_t i = 0; i < data_->measure_count; ++i) *data_->measures[i] = nullptr;
  data_->count = data_->measure_count = 0;
  data_->children.release({0, 0});
  data_->engine.has_baselines = false;
}

// --- Widths --------------------------------------------------------------------------------------

namespace layout {

// The width with padding and border but without margins, when nothing is known of the parent. Each
// box remembers it once for each extent, which keeps nested questions from repeating the whole
// subtree.
float Engine::content_width(Box& box, Extent extent) {
  float& cached = extent == Extent::Narrow ? box.narrow : box.wide;
  if (known(cached)) return cached;
  Frame frame = frame_of(box, none);
  float width = 0;
  if (box.measure) {
    auto room =
        extent == Extent::Narrow ? AvailableSpace::min_content() : AvailableSpace::max_content();
    std::optional<float> height;
    if (float h = resolve(box.height, none); known(h)) height = std::max(0.0f, h - frame.y());
    width = (*box.measure)(std::nullopt, height, {room, AvailableSpace::max_content()}).width;
  } else {
    // Items of a row add up. A wrapping row at its narrowest can put every item on its own line,
    // so there the widest one decides.
    bool side_by_side =
        box.display == Display::Flex && box.is_row() && !(box.wraps && extent == Extent::Narrow);
    uint32_t count = 0;
    for (uint32_t i = 0; i < box.child_count; ++i) {
      Box& child = *box.children[i];
      if (child.absolute) continue;
      ++count;
      float outer = side_by_side ? item_width(child, extent) : outer_width(child, extent);
      width = side_by_side ? width + outer : std::max(width, outer);
    }
    float gap = resolve_or(box.gap_x, none, 0);
    if (side_by_side && count > 1) width += gap * static_cast<float>(count - 1);
    // The wide answer must not fall below the narrow one. The frame is taken off because it is
    // added again at the end.
    if (side_by_side && box.wraps)
      width = std::max(width, content_width(box, Extent::Narrow) - frame.x());
    if (box.display == Display::Grid) {
      float columns = box.grid_columns;
      // All columns are as wide as the widest child: three at 100 with gaps of 10 make 320. At the
      // narrowest only the gaps count, here 20.
      width = (extent == Extent::Narrow ? 0 : width * columns) + gap * (columns - 1);
    }
  }
  return (extent == Extent::Narrow ? box.narrow : box.wide) = std::max(width, 0.0f) + frame.x();
}

namespace {

/// None if the box names no height.
float width_by_ratio(const Box& box, float whole_width, float whole_height) {
  // The height is limited before the ratio applies, so the width follows the height really used:
  // 100 at a ratio of 1.5 gives 150.
  float low = resolve_or(box.min_height, whole_height, 0);
  float high = resolve_or(box.max_height, whole_height, infinite);
  float height = resolve(box.height, whole_height);
  if (!known(height)) return none;
  return std::max(clamp(height, low, high), frame_of(box, whole_width).y()) * box.ratio;
}

}  // namespace

// Includes the margins, unlike `content_width` and `used_width`. A named width wins, then one from
// the ratio, then the content; padding and border are the least it can be.
float Engine::outer_width(Box& box, Extent extent) {
  Frame frame = frame_of(box, none);
  float width = resolve(box.width, none);
  if (!known(width) && box.ratio > 0) width = width_by_ratio(box, none, none);
  float low = resolve_or(box.min_width, none, 0), high = resolve_or(box.max_width, none, infinite);
  if (!known(width)) width = content_width(box, extent);
  return std::max(clamp(width, low, high), frame.x()) + resolve_or(box.margin[1], none, 0) +
         resolve_or(box.margin[3], none, 0);
}

float Engine::item_width(Box& box, Extent extent) {
  float outer = outer_width(box, extent);
  if (box.basis.unit != Length::Unit::Pixels) return outer;
  // An item that cannot grow to its content, or not shrink to it, stays at its basis.
  float frame = frame_of(box, none).x();
  float margins = resolve_or(box.margin[1], none, 0) + resolve_or(box.margin[3], none, 0);
  float basis = std::max(box.basis.value, frame), width = outer - margins;
  // If the item may move from its basis towards its content's width, that width counts. A content
  // of 200 over a basis of 120 with no grow does not, and goes on with 120.
  if (width > basis ? box.grow > 0 : box.shrink > 0) return outer;
  float low = resolve_or(box.min_width, none, 0), high = resolve_or(box.max_width, none, infinite);
  // An automatic minimum keeps an item from becoming narrower than its content can be, or than its
  // named width if that is less. A box that clips may go below it.
  if (box.min_width.is_auto()) {
    float named = std::max(resolve_or(box.width, none, infinite), frame);
    low = box.clips ? 0 : std::min({named, content_width(box, Extent::Narrow), high});
  }
  return std::max({std::min(basis, high), low, frame}) + margins;
}

float Engine::used_width(Box& box, Unset unset, float room, float whole_width, float whole_height) {
  float width = resolve(box.width, whole_width);
  if (!known(width) && box.ratio > 0) width = width_by_ratio(box, whole_width, whole_height);
  if (!known(width)) {
    if (unset == Unset::Stretch) {
      width = std::max(room, 0.0f);
    } else {
      width = content_width(box, Extent::Wide, whole_width);
      // Content shrinks to the room but not past its narrowest: wide 500 in a room of 300 gives
      // 300, or 350 if that is the narrowest.
      if (width > room) width = std::max(room, content_width(box, Extent::Narrow, whole_width));
    }
  }
  float low = resolve_or(box.min_width, whole_width, 0);
  float high = resolve_or(box.max_width, whole_width, infinite);
  return std::max(clamp(width, low, high), frame_of(box, whole_width).x());
}

// Collects what the height of the box depends on once its width is settled. The result is also the
// key under which `measure` and `place` remember outcomes.
Space Engine::space_for(Box& box, float width, float whole_width, float whole_height) {
  Space space;
  space.width = width;
  // Left at 0 when it has no effect, so that a different parent width does not make equal spaces
  // differ.
  space.whole = box.percent_padding ? whole_width : 0;
  space.min_height = resolve_or(box.min_height, whole_height, 0);
  space.max_height = resolve_or(box.max_height, whole_height, infinite);
  float height = resolve(box.height, whole_height);
  if (!known(height) && box.ratio > 0) {
    height = width / box.ratio;
    // It grows with its content unless it clips.
    if (!box.clips && box.min_height.is_auto() && (box.child_count || box.measure)) {
      // Measured before the height is fixed, to learn what the content needs. A width of 320 at
      // ratio 2 gives 160, but content of 200 makes it 200.
      Space by_content = space;
      height = std::max(height, measure(box, by_content).height);
    }
  }
  if (known(height)) {
    height = clamp(height, space.min_height, space.max_height);
    space.fix_height(std::max(height, frame_of(box, whole_width).y()));
  }
  return space;
}

// --- Running -------------------------------------------------------------------------------------

Outcome Engine::place(Box& box, const Space& space) {
  // Children's positions are relative to this box, so an earlier layout stays right wherever the
  // box itself ends up.
  if (box.placed) {
    if (box.placed_in == space) return box.placed_outcome;
    // Laid out by content it came out just as high as is now asked for.
    if (!box.follows_height && known(space.height) && !known(box.placed_in.height) &&
        box.placed_in.width == space.width && box.placed_in.whole == space.whole &&
        box.placed_outcome.height == space.height)
      return box.placed_outcome;
  }
  Outcome outcome = lay_out(box, space, true);
  box.placed = true;
  box.placed_in = space;
  return box.placed_outcome = outcome;
}

Outcome Engine::measure(Box& box, const Space& space) {
  // With the height fixed only the baseline could still be unknown, and without baselines in the
  // tree nobody needs it.
  if (known(space.height) && !has_baselines) return {space.height};
  if (box.placed && box.placed_in == space) return box.placed_outcome;
  for (int i = 0; i < box.measured_count; ++i)
    if (box.measured[i].space == space) return box.measured[i].outcome;
  Outcome outcome = lay_out(box, space, false);
  // The slots are used in a ring: when all are full, the oldest outcome is overwritten.
  box.measured[box.measured_next] = {space, outcome};
  box.measured_next = (box.measured_next + 1) % std::size(box.measured);
  box.measured_count = std::min<uint8_t>(box.measured_count + 1, std::size(box.measured));
  return outcome;
}

// `final` says whether positions are written. A trial run must leave them alone, because a placed
// layout may be reused later without running again.
Outcome Engine::lay_out(Box& box, const Space& space, bool final) {
  if (box.measure || box.child_count == 0) {
    Outcome outcome = lay_out_leaf(box, space);
    if (box.clips) outcome.baseline = std::min(outcome.baseline, outcome.height);
    return outcome;
  }
  // Gives back the scratch memory taken during this layout. Nested layouts release theirs first,
  // so the marks unwind like a stack.
  auto mark = scratch.mark();
  Outcome outcome = box.display == Display::Flex   ? lay_out_flex(box, space, final)
                    : box.display == Display::Grid ? lay_out_grid(box, space, final)
                                                   : lay_out_block(box, space, final);
  scratch.release(mark);
  if (box.clips && known(outcome.baseline))
    outcome.baseline = std::min(outcome.baseline, outcome.height);
  // Comes last because absolute children are placed against the finished height.
  if (final) place_absolute(box, frame_of(box, space.whole), space.width, outcome.height);
  return outcome;
}

Outcome Engine::lay_out_leaf(Box& box, const Space& space) {
  Frame frame = frame_of(box, space.whole);
  float baseline = known(box.own_baseline) ? frame.top + box.own_baseline : none;
  if (known(space.height)) return {space.height, baseline};
  float height = 0;
  if (box.measure) {
    // The callback gets the width inside padding and border, and the frame is added to its height
    // afterwards.
    float width = std::max(0.0f, space.width - frame.x());
    height = (*box.measure)(width, std::nullopt, {width, AvailableSpace::max_content()}).height;
  }
  height = clamp(height + frame.y(), space.min_height, space.max_height);
  return {std::max(height, frame.y()), baseline};
}

void settle(Box& box, float x, float y, float width, float height, float whole_width,
            float whole_height) {
  if (box.has_insets) {
    float left = resolve(box.inset[3], whole_width), right = resolve(box.inset[1], whole_width);
    float top = resolve(box.inset[0], whole_height), bottom = resolve(box.inset[2], whole_height);
    // Left wins over right and top over bottom. A right inset alone of 10 moves the box 10 to the
    // left. The siblings do not follow, since the caller advances without this shift.
    x += known(left) ? left : known(right) ? -right : 0;
    y += known(top) ? top : known(bottom) ? -bottom : 0;
  }
  box.x = x, box.y = y, box.w = width, box.h = height;
}

// --- Blocks --------------------------------------------------------------------------------------

Outcome Engine::lay_out_block(Box& box, const Space& space, bool final) {
  Frame frame = frame_of(box, space.whole);
  float inner_width = std::max(0.0f, space.width - frame.x());
  // A height that is not definite still serves the box itself, but the children get none to
  // resolve their own heights against.
  float inner_height = space.definite ? std::max(0.0f, space.height - frame.y()) : none;
  if (!known(space.height)) inner_height = none;
  float y = frame.top, baseline = none;
  for (uint32_t i = 0; i < box.child_count; ++i) {
    Box& child = *box.children[i];
    if (child.absolute) {
      if (final) child.y = y;  // where it would have stood
      continue;
    }
    // Vertical margins are resolved against the width as well. Neighbouring margins add up: 10
    // below one child and 20 above the next keep them 30 apart.
    float top = resolve_or(child.margin[0], inner_width, 0);
    float bottom = resolve_or(child.margin[2], inner_width, 0);
    float left = resolve_or(child.margin[3], inner_width, 0);
    float right = resolve_or(child.margin[1], inner_width, 0);
    float room = inner_width - left - right;
    float width = used_width(child, Unset::Stretch, room, inner_width, inner_height);
    Space inside = space_for(child, width, inner_width, inner_height);
    Outcome outcome = final ? place(child, inside) : measure(child, inside);
    y += top;
    if (final) {
      float free = std::max(0.0f, room - width);
      // Automatic side margins take the free space. For a child of 300 in a room of 400, both
      // automatic give 50 on the left, and the left alone gives 100.
      if (child.margin[3].is_auto()) left = child.margin[1].is_auto() ? free / 2 : free;
      settle(child, frame.left + left, y, width, outcome.height, inner_width, inner_height);
    }
    // Once a baseline is known, later children do not replace it.
    if (!known(baseline)) baseline = y + outcome.baseline;
    y += outcome.height + bottom;
  }
  if (known(space.height)) return {space.height, baseline};
  // `y` began at the top frame, so only the bottom one is missing. The limits apply to the whole
  // box, but never cut into its padding and border.
  float height = clamp(y + frame.bottom, space.min_height, space.max_height);
  return {std::max(height, frame.y()), baseline};
}

}  // namespace layout
}  // namespace framework
