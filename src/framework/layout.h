#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "framework/element.h"
#include "framework/geometry.h"
#include "framework/style.h"

namespace framework {

/// The boxes of one frame: block stacking, flexbox and equal-column grids, by the rules of CSS
/// (an item does not shrink below its content unless its minimum size or overflow allows it). Sizes
/// include padding and border; margins never collapse.
/// Computing is re-entrant: a measuring function may add boxes and compute them.
class LayoutTree {
 public:
  using Measure = std::function<Size(std::optional<float> width, std::optional<float> height,
                                     AvailableSize available)>;
  LayoutTree();
  ~LayoutTree();

  LayoutId add(const Style& style, std::span<const LayoutId> children, float rem);
  /// `baseline`: of the first row of text, from the top of the measured content.
  LayoutId add_measured(const Style& style, Measure measure, float rem,
                        std::optional<float> baseline = {});

  /// Lays out `root` and everything in it. Only text whose room changed is measured again.
  void compute(LayoutId root, AvailableSize available, RootSize size = RootSize::Fit);
  /// Relative to the parent's top left corner, not rounded.
  Bounds bounds(LayoutId id) const;
  /// Relative to the root's top left corner.
  Bounds bounds_in_root(LayoutId id) const;
  /// How far the content reaches, from the box's padding edge: what there is to scroll.
  Size content_size(LayoutId id) const;
  /// Forgets the boxes and keeps the memory.
  void clear();

 private:
  struct Data;
  std::unique_ptr<Data> data_;
};

}  // namespace framework
