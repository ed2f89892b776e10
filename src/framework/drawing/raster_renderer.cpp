/*
 * Paints the damaged parts of a scene into the target's memory. render() cuts the damage to the
 * window and joins it through DamageRects, prepares the painter for these areas, paints them and
 * calls finish() when all are done. Small damage is painted on the calling thread, larger damage
 * in bands on Qt's pool. Threads can write to the same surface at once because areas and bands do
 * not overlap.
 */
#include <QSemaphore>
#include <QThreadPool>
#include <algorithm>
#include <atomic>

#include "framework/drawing/damage_rects.h"
#include "framework/drawing/scene_painter.h"
#include "framework/qt/drawn_image.h"

namespace framework {
namespace {

constexpr int64_t band_pixels = 64 * 1024;

class RasterRenderer : public Renderer {
 public:
  void render(const Scene& scene, const RenderTarget& target,
              std::span<const Bounds> damage) override {
    if (!target.pixels || !(target.scale > 0)) return;
    PixelRect window{0, 0, target.width, target.height};
    DamageRects rects;
    for (const Bounds& bounds : damage) rects.add(PixelRect::around(bounds).intersect(window));
    areas_ = rects.all();
    int64_t pixels = 0;
    for (const PixelRect& area : areas_)
      pixels += static_cast<int64_t>(area.width()) * area.height();
    if (areas_.empty()) return;
    painter_.prepare(scene, target.scale, areas_);
    Surface surface{target.pixels, target.width, target.height, target.stride, {}};
    if (pixels < 2 * band_pixels)
      for (const PixelRect& area : areas_) paint(surface, area);
    else
      paint_in_bands(surface);
    painter_.finish();
  }

  void release(std::span<const uint64_t> image_ids) override {
    for (uint64_t id : image_ids) forget_drawn_image(id);
  }

 private:
  void paint_in_bands(const Surface& surface) {
    bands_.clear();
    for (const PixelRect& area : areas_) {
      // An area 1920 wide gives bands of 34 rows; 16 is the least, however wide the area is.
      int rows = std::max<int>(16, static_cast<int>(band_pixels / area.width()));
      for (int top = area.top; top < area.bottom; top += rows)
        bands_.push_back({area.left, top, area.right, std::min(area.bottom, top + rows)});
    }
    // Qt splits large fills over its pool by itself, unless they come from the pool: so all bands
    // are painted there, and this thread waits.
    QThreadPool* pool = QThreadPool::globalInstance();  // none: Qt's application has ended already
    const int workers =
        pool ? std::min(pool->maxThreadCount(), static_cast<int>(bands_.size())) : 1;
    if (workers <= 1) {  // waiting for one thread would only take longer
      for (const PixelRect& band : bands_) paint(surface, band);
      return;
    }
    std::atomic<size_t> next = 0;
    QSemaphore done;
    for (int i = 0; i < workers; ++i)
      pool->start([&] {
        // Each band goes to one worker; whoever is done takes the next.
        for (size_t band = next++; band < bands_.size(); band = next++)
          paint(surface, bands_[band]);
        done.release();
      });
    // The tasks hold references to locals of this function, so it must not return before all have
    // released.
    done.acquire(workers);
  }

  // Takes the surface by value: each call sets a clip of its own.
  void paint(Surface surface, const PixelRect& area) const {
    surface.clip = area;
    painter_.paint(surface);
  }

  ScenePainter painter_;
  std::vector<PixelRect> areas_, bands_;
};

}  // namespace

std::unique_ptr<Renderer> make_raster_renderer() {
  return std::make_unique<RasterRenderer>();
}

}  // namespace framework
