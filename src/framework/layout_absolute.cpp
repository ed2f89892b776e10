#include "framework/layout_box.h"

// Boxes outside the flow: placed from the edges of their parent's padding box when its size is
// known. Without insets a box stands where it would stand as the only child.

namespace framework::layout {

namespace {

enum class Edge { Start, Center, End };

/// Where a box without insets stands on one axis: at `edge` of the room from `from` to `to`.
struct Stand {
  float from, to;
  Edge edge;

  /// The widest it may get without leaving the padding box, which is `whole` wide.
  float room(float whole) const {
    if (edge == Edge::Start) return whole - from;
    if (edge == Edge::End) return to;
    float middle = (from + to) / 2;
    return 2 * std::min(middle, whole - middle);
  }
  float start(float size) const {
    if (edge == Edge::Start) return from;
    return edge == Edge::End ? to - size : (from + to - size) / 2;
  }
};

Edge edge_of(const Box& parent) {
  bool centers = parent.justify == Justify::Center || parent.justify == Justify::SpaceAround ||
                 parent.justify == Justify::SpaceEvenly;
  if (centers) return Edge::Center;
  return (parent.justify == Justify::End) != parent.is_reversed() ? Edge::End : Edge::Start;
}

Edge edge_of(Align align) {
  return align == Align::Center ? Edge::Center : align == Align::End ? Edge::End : Edge::Start;
}

/// Both ends of one axis: insets, margins, and which of the latter are automatic.
struct Sides {
  float start, end;
  float margin_start, margin_end;
  bool auto_start, auto_end;

  float room(float whole) const {
    float between = whole - (known(start) ? start : 0) - (known(end) ? end : 0);
    return std::max(0.0f, between) - margin_start - margin_end;
  }
  float place(float size, float whole, const Stand& stand) const {
    if (known(start) && known(end)) {
      float free = room(whole) - size;
      float share = !auto_start ? 0 : auto_end ? std::max(0.0f, free) / 2 : free;
      return start + margin_start + share;
    }
    if (known(start)) return start + margin_start;
    if (known(end)) return whole - end - margin_end - size;
    return stand.start(size + margin_start + margin_end) + margin_start;
  }
};

}  // namespace

void Engine::place_absolute(Box& parent, const Frame& frame, float width, float height) {
  for (uint32_t i = 0; i < parent.child_count; ++i) {
    Box& box = *parent.children[i];
    if (!box.absolute) continue;
    const float* border = parent.border;
    float whole_x = width - border[1] - border[3], whole_y = height - border[0] - border[2];
    auto side = [&](int start, int end, float whole) {
      return Sides{resolve(box.inset[start], whole),
                   resolve(box.inset[end], whole),
                   resolve_or(box.margin[start], whole_x, 0),
                   resolve_or(box.margin[end], whole_x, 0),
                   box.margin[start].is_auto(),
                   box.margin[end].is_auto()};
    };
    Sides x = side(3, 1, whole_x), y = side(0, 2, whole_y);

    Stand stand_x{frame.left - border[3], width - frame.right - border[3], Edge::Start};
    Stand stand_y{frame.top - border[0], height - frame.bottom - border[0], Edge::Start};
    Align align = box.has_align_self ? box.align_self : parent.align_items;
    if (parent.display == Display::Flex) {
      (parent.is_row() ? stand_x : stand_y).edge = edge_of(parent);
      (parent.is_row() ? stand_y : stand_x).edge = edge_of(align);
    } else if (parent.display == Display::Grid) {
      stand_x = {0, whole_x, Edge::Start}, stand_y = {0, whole_y, edge_of(align)};
    } else {
      stand_y.from = box.y - border[0];  // left there while stacking
    }

    float room_x = x.room(whole_x);
    if (!known(x.start) && !known(x.end)) room_x += stand_x.room(whole_x) - whole_x;
    Unset unset = known(x.start) && known(x.end) ? Unset::Stretch : Unset::Fit;
    box.w = used_width(box, unset, room_x, whole_x, whole_y);
    Space space = space_for(box, box.w, whole_x, whole_y);
    if (!known(space.height) && known(y.start) && known(y.end)) {
      float height = clamp(y.room(whole_y), space.min_height, space.max_height);
      space.fix_height(std::max(height, frame_of(box, whole_x).y()));
    }
    box.h = place(box, space).height;
    box.x = border[3] + x.place(box.w, whole_x, stand_x);
    box.y = border[0] + y.place(box.h, whole_y, stand_y);
  }
}

}  // namespace framework::layout
