/*
 * Works out which pixels differ between two scenes. DamageFinder::compare() hands both to a
 * Comparison, which walks the two lists of items in step and marks the area of each item that
 * found no partner, cut to the window and to the item's masks. The areas go into DamageRects,
 * which joins them until they are few and do not overlap. Scenes with different backgrounds skip
 * all this: the whole window is damaged.
 */
#include <algorithm>
#include <limits>

#include "framework/drawing/damage_rects.h"
#include "framework/qt/shapes.h"
#include "framework/scene.h"
#include "framework/text/shape.h"

namespace framework {
namespace {

constexpr size_t most_rects = 8;
// Painting a rectangle costs about as much as this many pixels, however small it is.
constexpr int64_t rect_cost = 16 * 1024;

int64_t area_of(const PixelRect& r) {
  return static_cast<int64_t>(r.width()) * r.height();
}

PixelRect unite(const PixelRect& a, const PixelRect& b) {
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

// Pixels that only the joint rectangle would cover: two 10 by 10 squares side by side with a gap
// of 5 give 250 - 200 = 50. Negative when the two overlap by more than that.
int64_t waste(const PixelRect& a, const PixelRect& b) {
  return area_of(unite(a, b)) - area_of(a) - area_of(b);
}

template <class T>
bool same_shape(const std::shared_ptr<const T>& a, const std::shared_ptr<const T>& b) {
  return a == b || (a && b && a->looks_like(*b));
}

/// Paths and glyphs are often made anew for each frame: their content counts.
struct SameMarks {
  bool operator()(const PaintedPath& a, const PaintedPath& b) const {
    return a.origin == b.origin && a.fill == b.fill && same_shape(a.shape, b.shape);
  }
  bool operator()(const PaintedGlyphs& a, const PaintedGlyphs& b) const {
    return a.baseline == b.baseline && a.color == b.color && same_shape(a.run, b.run);
  }
  template <class T>
  bool operator()(const T& a, const T& b) const {
    return a == b;
  }
  template <class A, class B>
  bool operator()(const A&, const B&) const {
    return false;
  }
};

class Comparison {
 public:
  Comparison(const Scene& before, const Scene& after, const PixelRect& window, float scale)
      : before_(before), after_(after), window_(window), scale_(scale) {}

  std::vector<PixelRect> run() {
    const std::vector<SceneItem>&old = before_.items, &now = after_.items;
    // What both have in the same order looks the same outside the marks of everything else. After
    // a difference the lists meet again within a few items, mostly.
    constexpr size_t look_ahead = 64;
    size_t patience = 20'000;  // comparisons in vain: when everything moved, looking is a waste
    size_t i = 0, j = 0;
    while (i < old.size() && j < now.size()) {
      if (same(old[i], now[j])) {
        ++i, ++j;
        continue;
      }
      size_t removed = 0, added = 0;
      // With A B C before and B C now, A meets B: one step ahead the old list has B, so `removed`
      // is 1, only A is damaged and the walk goes on with B against B.
      for (size_t ahead = 1; ahead <= look_ahead && patience > 0 && !removed && !added; ++ahead) {
        --patience;
        if (i + ahead < old.size() && same(old[i + ahead], now[j]))
          removed = ahead;
        else if (j + ahead < now.size() && same(old[i], now[j + ahead]))
          added = ahead;
      }
      // No meeting point, or no patience left: both items count as replaced, and the walk moves
      // on.
      if (!removed && !added) removed = added = 1;
      for (; removed > 0; --removed) damage(before_, old[i++]);
      for (; added > 0; --added) damage(after_, now[j++]);
    }
    for (; i < old.size(); ++i) damage(before_, old[i]);
    for (; j < now.size(); ++j) damage(after_, now[j]);
    return rects_.all();
  }

 private:
  bool same(const SceneItem& a, const SceneItem& b) {
    return a.primitive.index() == b.primitive.index() && a.opacity == b.opacity &&
           std::visit(SameMarks(), a.primitive, b.primitive) && same_mask(a.mask, b.mask);
  }

  // Follows both chains of parents and compares them mask by mask, since the same index can mean
  // different masks in the two scenes. The answer for the last pair is kept for items that follow
  // with the same masks.
  bool same_mask(uint32_t a, uint32_t b) {
    if (a == last_old_ && b == last_new_) return last_same_;
    last_old_ = a, last_new_ = b;
    auto x = static_cast<int32_t>(a), y = static_cast<int32_t>(b);
    auto inside = [](const Scene& scene, int32_t mask) {
      return mask >= 0 && static_cast<size_t>(mask) < scene.masks.size();
    };
    while (inside(before_, x) && inside(after_, y)) {
      const Scene::Mask &old = before_.masks[static_cast<size_t>(x)],
                        &now = after_.masks[static_cast<size_t>(y)];
      if (old.mask != now.mask) return last_same_ = false;
      x = old.parent, y = now.parent;
    }
    return last_same_ = inside(before_, x) == inside(after_, y);
  }

  void damage(const Scene& scene, const SceneItem& item) {
    // Rounds outwards: at scale 1.5, edges at 1 and 3 become 1.5 and 4.5, and pixels 1 to 4 are
    // marked, those touched in part included.
    auto in_pixels = [&](const Bounds& b) {
      return PixelRect::around({b.origin * scale_, b.size * scale_});
    };
    PixelRect marks = in_pixels(painted_area(item.primitive)).intersect(window_);
    for (auto mask = static_cast<int32_t>(item.mask);
         mask >= 0 && static_cast<size_t>(mask) < scene.masks.size() && !marks.is_empty();
         mask = scene.masks[static_cast<size_t>(mask)].parent)
      marks = marks.intersect(in_pixels(scene.masks[static_cast<size_t>(mask)].mask.bounds));
    if (!marks.is_empty()) rects_.add(marks);
  }

  const Scene &before_, &after_;
  PixelRect window_;
  float scale_;
  DamageRects rects_;
  uint32_t last_old_ = std::numeric_limits<uint32_t>::max(), last_new_ = last_old_;
  bool last_same_ = false;
};

}  // namespace

void DamageRects::add(PixelRect rect) {
  if (rect.is_empty()) return;
  // What joins others may now touch the rest.
  for (size_t i = 0; i < rects_.size();) {
    const PixelRect& other = rects_[i];
    // They stay apart only if they do not overlap and joining wastes more than another rectangle
    // costs. Two 100 by 100 squares side by side, 50 apart, waste 25000 - 20000 = 5000 pixels,
    // less than 16384, and are joined.
    if (other.intersect(rect).is_empty() && waste(other, rect) > rect_cost) {
      ++i;
      continue;
    }
    if (unite(other, rect) == other) return;
    rect = unite(other, rect);
    rects_.erase(rects_.begin() + static_cast<ptrdiff_t>(i));
    i = 0;
  }
  rects_.push_back(rect);
  // Too many: the new rectangle, which is the last one, joins the partner that wastes least. Seven
  // remain, and the union goes through add() again because it may overlap some of them.
  if (rects_.size() <= most_rects) return;
  size_t best = 0;
  for (size_t i = 1; i + 1 < rects_.size(); ++i)
    if (waste(rects_[i], rect) < waste(rects_[best], rect)) best = i;
  rect = unite(rects_[best], rect);
  rects_.pop_back();
  rects_.erase(rects_.begin() + static_cast<ptrdiff_t>(best));
  add(rect);
}

// `window` is the size before scaling; the returned rectangles are in device pixels.
std::vector<Bounds> DamageFinder::compare(const Scene& before, const Scene& after, Size window,
                                          float scale) {
  PixelRect all = PixelRect::around({{}, window * scale});
  std::vector<PixelRect> rects{all};
  if (before.background == after.background) rects = Comparison(before, after, all, scale).run();
  std::vector<Bounds> damage;
  for (const PixelRect& r : rects)
    damage.push_back(Bounds::from_edges(static_cast<float>(r.left), static_cast<float>(r.top),
                                        static_cast<float>(r.right), static_cast<float>(r.bottom)));
  return damage;
}

}  // namespace framework
