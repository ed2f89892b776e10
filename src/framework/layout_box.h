#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <new>
#include <vector>

#include "framework/layout.h"

// The inside of the layout engine. Widths are always known before a box is laid out: its parent
// decides them, from the content's narrowest and widest width where it must. Heights come out of
// laying out. `none` stands for "not known" or "automatic".

namespace framework::layout {

constexpr float none = std::numeric_limits<float>::quiet_NaN();
constexpr float infinite = std::numeric_limits<float>::infinity();
inline bool known(float value) {
  return value == value;
}
inline bool same(float a, float b) {
  return a == b || (!known(a) && !known(b));
}
inline float clamp(float value, float low, float high) {
  return std::max(low, std::min(value, high));
}

/// What a parent lays down for laying out a box. Sizes are of the border box.
struct Space {
  float width = 0;
  float height = none;   ///< none: by content
  float min_height = 0;  ///< holds for a height by content
  float max_height = infinite;
  float whole = 0;       ///< the width that percentages of the padding refer to, if it has any
  bool definite = true;  ///< percentages inside may refer to `height`
  void fix_height(float value) { height = value, min_height = 0, max_height = infinite; }
  bool operator==(const Space& other) const {
    return width == other.width && same(height, other.height) && min_height == other.min_height &&
           max_height == other.max_height && whole == other.whole && definite == other.definite;
  }
};

/// Content has two widths: the narrowest without overflow, and the one at which nothing wraps.
enum class Extent { Narrow, Wide };

struct Outcome {
  float height = 0;
  float baseline = none;  ///< of the first row of text, from the top
};

struct Box {
  // Style, with rem resolved
  Length width, height, min_width, min_height, max_width, max_height, basis;
  Length margin[4], padding[4], inset[4];  ///< top, right, bottom, left
  float border[4];
  Length gap_x, gap_y;
  float grow, shrink, ratio;
  uint16_t grid_columns;
  Display display;
  Direction direction;
  Align align_items, align_self;
  Justify justify;
  bool wraps, absolute;
  bool clips, has_insets, has_align_self;
  bool follows_height;  ///< something inside is arranged by a definite height
  bool percent_padding;

  Box* const* children = nullptr;
  uint32_t child_count = 0;
  Box* parent = nullptr;
  LayoutTree::Measure* measure = nullptr;
  float own_baseline = none;

  // Results
  float x = 0, y = 0, w = 0, h = 0;
  float narrow = none, wide = none;  ///< border box widths by content alone
  bool placed = false;
  Space placed_in;
  Outcome placed_outcome;
  struct Measured {
    Space space;
    Outcome outcome;
  };
  Measured measured[2];
  uint8_t measured_count = 0, measured_next = 0;

  bool is_row() const { return direction == Direction::Row || direction == Direction::RowReverse; }
  bool is_reversed() const {
    return direction == Direction::RowReverse || direction == Direction::ColumnReverse;
  }
};

inline bool is_percent(const Length& length) {
  return length.unit == Length::Unit::Percent;
}
/// `whole` is none where a percentage has nothing to refer to.
inline float resolve(const Length& length, float whole) {
  switch (length.unit) {
    case Length::Unit::Pixels:
      return length.value;
    case Length::Unit::Percent:
      return whole * length.value / 100;
    default:
      return none;
  }
}
inline float resolve_or(const Length& length, float whole, float otherwise) {
  float value = resolve(length, whole);
  return known(value) ? value : otherwise;
}

/// Padding and border of a box whose parent's content is `whole` wide.
struct Frame {
  float top, right, bottom, left;
  float x() const { return left + right; }
  float y() const { return top + bottom; }
};
inline Frame frame_of(const Box& box, float whole) {
  auto side = [&](int i) { return box.border[i] + resolve_or(box.padding[i], whole, 0); };
  return {side(0), side(1), side(2), side(3)};
}

/// Memory that is given back in the reverse order, and all at once.
class Pool {
 public:
  template <class T>
  T* take(size_t count) {
    size_t size = (count * sizeof(T) + 15) & ~size_t{15};
    if (chunk_ == chunks_.size() || used_ + size > chunks_[chunk_].size) next_chunk(size);
    void* place = chunks_[chunk_].bytes.get() + used_;
    used_ += size;
    return static_cast<T*>(place);
  }
  struct Mark {
    size_t chunk, used;
  };
  Mark mark() const { return {chunk_, used_}; }
  void release(Mark mark) { chunk_ = mark.chunk, used_ = mark.used; }

 private:
  void next_chunk(size_t size) {
    if (chunk_ < chunks_.size()) ++chunk_;
    if (chunk_ == chunks_.size() || chunks_[chunk_].size < size) {
      size_t room = std::max<size_t>(size, 256 * 1024);
      chunks_.insert(chunks_.begin() + static_cast<ptrdiff_t>(chunk_),
                     {std::make_unique_for_overwrite<std::byte[]>(room), room});
    }
    used_ = 0;
  }
  struct Chunk {
    std::unique_ptr<std::byte[]> bytes;
    size_t size;
  };
  std::vector<Chunk> chunks_;
  size_t chunk_ = 0, used_ = 0;
};

/// The algorithms. They call one another for what lies inside a box.
class Engine {
 public:
  Pool scratch;
  bool has_baselines = false;  ///< some box aligns by them

  /// Lays out `box` and everything in it for good.
  Outcome place(Box& box, const Space& space);
  /// The same answer; nothing inside changes its place.
  Outcome measure(Box& box, const Space& space);

  /// Border box width by content, as if the box named none.
  float content_width(Box& box, Extent extent);
  /// The same in a parent of known content width, to which percentages of the padding refer.
  float content_width(Box& box, Extent extent, float whole) {
    float width = content_width(box, extent);
    if (box.percent_padding) width += frame_of(box, whole).x() - frame_of(box, none).x();
    return width;
  }
  /// What the box adds to the content width of its parent, margins included.
  float outer_width(Box& box, Extent extent);
  /// The same for an item of a row, whose basis counts too.
  float item_width(Box& box, Extent extent);

  /// Width in a parent whose content box has the given size, before flexing. `room` is what
  /// margins leave.
  enum class Unset { Stretch, Fit };
  float used_width(Box& box, Unset unset, float room, float whole_width, float whole_height);
  /// The space for a box of this width: its height by its style, if that tells one.
  Space space_for(Box& box, float width, float whole_width, float whole_height);

 private:
  Outcome lay_out(Box& box, const Space& space, bool final);
  Outcome lay_out_leaf(Box& box, const Space& space);
  Outcome lay_out_block(Box& box, const Space& space, bool final);
  Outcome lay_out_flex(Box& box, const Space& space, bool final);
  Outcome lay_out_grid(Box& box, const Space& space, bool final);
  void place_absolute(Box& parent, const Frame& frame, float width, float height);
};

/// A child's final place, moved by its insets if it has any.
void settle(Box& box, float x, float y, float width, float height, float whole_width,
            float whole_height);

}  // namespace framework::layout
