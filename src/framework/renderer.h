#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "framework/geometry.h"
#include "framework/scene.h"

namespace framework {

/// Pixels in memory: premultiplied B, G, R, A; rows from the top.
struct RenderTarget {
  uint8_t* pixels = nullptr;
  int width = 0, height = 0;  ///< in device pixels
  int stride = 0;             ///< bytes from one row to the next
  float scale = 1;            ///< device pixels to one logical pixel
};

class Renderer {
 public:
  virtual ~Renderer() = default;
  /// Paints the scene into `damage` (device pixels) and leaves the rest of the target alone.
  virtual void render(const Scene& scene, const RenderTarget& target,
                      std::span<const Bounds> damage) = 0;
  /// Forgets what was kept for drawing these images quickly. Unknown ones are no mistake.
  virtual void release(std::span<const uint64_t> image_ids) = 0;
};

/// Qt's raster engine, in bands on several threads.
std::unique_ptr<Renderer> make_raster_renderer();

}  // namespace framework
