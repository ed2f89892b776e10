#include "pdf_editor/viewer/image_plan.h"

#include <algorithm>
#include <cmath>

namespace pdf_editor::viewer::images {

using engine::Priority;
using framework::Bounds;

namespace {

/// One page of the frame, as its pictures cut it up.
class TiledPage {
 public:
  TiledPage(const ViewedPages& viewed, size_t page)
      : zoom_(viewed.layout.zoom()),
        device_(std::max(viewed.layout.scale(), 1.0f)),
        area_(viewed.layout.bounds(page, viewed.scroll)),
        key_{viewed.pages[page].key, scale_for(viewed.pages[page], viewed.render_scale)},
        scale_(static_cast<float>(key_.scale) / 1000),
        per_pixel_(scale_ / zoom_),
        width_(drawn(viewed.pages[page].width)),
        height_(drawn(viewed.pages[page].height)) {}

  bool fits_preview() const { return width_ <= preview_width; }
  const Bounds& area() const { return area_; }

  /// The tiles that `band`, a part of the content, meets; row by row.
  std::vector<ImageKey> tiles(const Bounds& band) const {
    auto range = [&](float from, float to, uint32_t most) {
      auto pixel = [&](float at) {
        return static_cast<uint32_t>(std::clamp(at, 0.0f, static_cast<float>(most)));
      };
      return std::pair(pixel(std::floor(from * per_pixel_)), pixel(std::ceil(to * per_pixel_)));
    };
    auto [x0, x1] = range(band.left() - area_.left(), band.right() - area_.left(), width_);
    auto [y0, y1] = range(band.top() - area_.top(), band.bottom() - area_.top(), height_);
    std::vector<ImageKey> keys;
    if (x0 >= x1 || y0 >= y1) return keys;
    for (uint32_t row = y0 / tile_size; row <= (y1 - 1) / tile_size; ++row)
      for (uint32_t col = x0 / tile_size; col <= (x1 - 1) / tile_size; ++col) {
        ImageKey& key = keys.emplace_back(key_);
        key.row = row, key.col = col;
      }
    return keys;
  }

  /// On whole device pixels, so that a tile of the right scale is copied and not stretched.
  PlacedImage place(const ImageKey& key, framework::ImagePtr image) const {
    if (key.is_preview()) return {std::move(image), {{}, area_.size}};
    // The scale is rounded, which must not stretch a tile by a pixel.
    float shrink = zoom_ * 1000 / static_cast<float>(key.scale);
    if (std::abs(shrink * device_ - 1) * tile_size < 2) shrink = 1 / device_;
    auto snap = [&](float pixel) { return std::round(pixel * shrink * device_) / device_; };
    const auto x = static_cast<float>(key.col * tile_size);
    const auto y = static_cast<float>(key.row * tile_size);
    const auto size = image->size();
    return {std::move(image),
            Bounds::from_edges(snap(x), snap(y), snap(x + size.width), snap(y + size.height))};
  }

  /// The scale is rounded, so the pictures may end a pixel before the page does, and white paper
  /// would shine beside a dark slide. Parts of the same tile, moved to the edges, fill that.
  void fill_edges(const ImageKey& key, const PlacedImage& tile,
                  std::vector<PlacedImage>& to) const {
    if (key.is_preview()) return;
    const Bounds& drawn = tile.bounds;
    const float right = area_.size.width - drawn.right();
    const float below = area_.size.height - drawn.bottom();
    const bool is_last_col = key.col == (width_ - 1) / tile_size && right * device_ > 0.5f;
    const bool is_last_row = key.row == (height_ - 1) / tile_size && below * device_ > 0.5f;
    const framework::Point by{is_last_col ? right : 0, is_last_row ? below : 0};
    const Bounds moved = drawn.moved(by);
    if (is_last_col)
      to.push_back({tile.image, moved,
                    Bounds::from_edges(drawn.right(), drawn.top(), moved.right(), moved.bottom())});
    if (is_last_row)
      to.push_back(
          {tile.image, moved,
           Bounds::from_edges(drawn.left(), drawn.bottom(), moved.right(), moved.bottom())});
  }

 private:
  /// Huge pages are drawn as large as the engine can.
  static uint32_t scale_for(const engine::PageEntry& page, uint32_t wanted) {
    const float most = most_pixels * 1000 / std::max({1.0f, page.width, page.height});
    return static_cast<float>(wanted) <= most ? wanted : std::max(1u, static_cast<uint32_t>(most));
  }
  uint32_t drawn(float points) const {
    return static_cast<uint32_t>(
        std::min(std::max(1.0f, std::round(points * scale_)), most_pixels));
  }

  static constexpr float most_pixels = 65536;
  float zoom_, device_;
  Bounds area_;
  ImageKey key_;
  float scale_;
  float per_pixel_;  ///< picture pixels for each pixel of the layout
  uint32_t width_, height_;
};

}  // namespace

std::vector<PagePlan> plan_images(PageImages& images, const ViewedPages& viewed) {
  ImageKeys wanted;
  auto want = [&](const ImageKey& key, Priority priority) {
    images.request(key, priority, Requester::Viewer);
    wanted.insert(key);
  };
  for (size_t page = viewed.near.start; page < viewed.near.end; ++page)
    want(ImageKey::preview(viewed.pages[page].key),
         viewed.visible.contains(page) ? Priority::Soon : Priority::Later);

  const Bounds view{viewed.scroll, viewed.layout.view()};
  const float around = 0.75f * view.size.height;
  const Bounds near_view = view.inset({-around, 0, -around, 0});

  std::vector<PagePlan> plans;
  for (size_t page = viewed.near.start; page < viewed.near.end; ++page) {
    const TiledPage tiled(viewed, page);
    const engine::PageEntry& entry = viewed.pages[page];
    const ImageKey preview = ImageKey::preview(entry.key);
    // The tiles just outside the view too, so that scrolling finds them ready.
    if (viewed.may_request_tiles && !tiled.fits_preview()) {
      const auto in_view = tiled.tiles(view);
      for (const ImageKey& key : in_view) want(key, Priority::Soon);
      for (const ImageKey& key : tiled.tiles(near_view))
        if (!wanted.contains(key)) want(key, Priority::Later);
    }
    if (!viewed.visible.contains(page)) continue;

    PagePlan& plan = plans.emplace_back(PagePlan{page});
    std::vector<PlacedImage> tiles;
    bool has_gap = false, is_awaited = !viewed.may_request_tiles;
    auto add = [&](const ImageKey& key) {
      if (auto image = images.find(key)) {
        PlacedImage tile = tiled.place(key, std::move(image));
        tiled.fill_edges(key, tile, tiles);
        tiles.push_back(std::move(tile));
      } else {
        has_gap = true;
        is_awaited |= !images.has_failed(key);
      }
    };
    if (tiled.fits_preview())
      add(preview);
    else
      for (const ImageKey& key : tiled.tiles(view)) add(key);

    plan.is_complete = !is_awaited;
    if (plan.is_complete && (images.find(preview) || images.has_failed(preview)))
      images.drop_outdated(entry.key.id);
    if (has_gap) {
      for (auto& [key, image] : images.substitutes(entry.key, viewed.render_scale))
        plan.images.push_back(tiled.place(key, std::move(image)));
    }
    std::ranges::move(tiles, std::back_inserter(plan.images));
  }
  images.retain_wanted(Requester::Viewer, wanted);
  return plans;
}

}  // namespace pdf_editor::viewer::images
