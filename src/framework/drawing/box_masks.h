#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>

#include "framework/drawing/pixels.h"

// Rounded boxes, their borders and their shadows are baked once as masks. Boxes of any size share
// one: the row and the column in its middle are stretched.

namespace framework {

struct BoxMask {
  Mask mask;
  int left = 0, top = 0;      ///< pixels before the stretched column and row
  int right = 0, bottom = 0;  ///< pixels after them
};

/// A baked box in its place.
struct PlacedBox {
  const BoxMask* box = nullptr;
  PixelRect area;  ///< what the stretched mask fills

  uint8_t coverage(int x, int y) const { return box->mask.row(row(y))[column(x)]; }
  int row(int y) const {
    return stretched(y - area.top, area.height(), box->top, box->bottom, box->mask.height);
  }
  int column(int x) const {
    return stretched(x - area.left, area.width(), box->left, box->right, box->mask.width);
  }

 private:
  static int stretched(int at, int length, int before, int after, int baked) {
    return at < before ? at : at >= length - after ? baked - (length - at) : before;
  }
};

class BoxMasks {
 public:
  // All lengths are device pixels.
  PlacedBox fill(const Bounds& bounds, const Corners<float>& radii);
  PlacedBox border(const Bounds& bounds, const Corners<float>& radii, const Edges<float>& widths);
  PlacedBox shadow(const Bounds& bounds, const Corners<float>& radii, Point offset, float blur,
                   float spread);
  /// Between frames: forgets all when much has come together.
  void trim();

 private:
  enum class Kind : int { Fill, Border, Shadow };
  /// What is baked, in 1/16 pixels.
  struct Key {
    Kind kind;
    std::array<int, 4> edges;  ///< left, top, right, bottom from the mask's corner
    std::array<int, 4> radii;
    std::array<int, 4> widths;  ///< of the border; of a shadow: offset, blur, spread
    /// Whole pixels: lengths that round to the same steps may still cover another number of them.
    std::array<int, 4> size;  ///< what is left of and above the stretched middle; width, height
    bool operator==(const Key&) const = default;
  };
  struct KeyHash {
    size_t operator()(const Key& key) const;
  };
  PlacedBox find(Kind kind, const Bounds& bounds, const Corners<float>& radii,
                 const std::array<float, 4>& widths);
  static Mask bake(const Key& key, int width, int height);

  std::unordered_map<Key, std::unique_ptr<BoxMask>, KeyHash> masks_;
  size_t bytes_ = 0;
};

/// Radii that fit the box: 9999 makes a pill.
Corners<float> fit_radii(const Corners<float>& radii, Size size);

void blend_box(const Surface& surface, const PlacedBox& box, Pixel color);
void multiply_box(const Surface& surface, const PlacedBox& box, Pixel color);

}  // namespace framework
