/*
 * Draws the logo from its SVG at the exact number of pixels that size and window scale call for,
 * and keeps the result for later renders.
 */
#include "ui/logo.h"

#include <cmath>
#include <map>

#include "foundation/log.h"
#include "framework/elements.h"
#include "framework/window.h"

namespace ui::logo {

using namespace framework;

namespace {

/// One picture for each size in pixels; null if it could not be drawn.
const ImagePtr& picture_of(int pixels) {
  static std::map<int, ImagePtr> pictures;
  // The entry exists before the drawing, so a failure stays behind as null and is neither tried
  // nor logged again.
  auto [found, is_new] = pictures.try_emplace(pixels);
  if (!is_new) return found->second;
  auto drawn = render_svg(load_asset("logo/logo.svg").value_or(""), pixels, pixels);
  if (drawn)
    found->second = *drawn;
  else
    log_error("ui::logo", "brand logo: {}", drawn.error());
  return found->second;
}

}  // namespace

Element BrandLogo::render(Window& window) const {
  // Size 16 at scale 1.5 gives 24 pixels; the lower limit of 1 avoids an empty picture.
  int pixels = std::max(1, static_cast<int>(std::lround(size * window.scale_factor())));
  const ImagePtr& image = picture_of(pixels);
  // An empty box of the same size keeps the layout in place.
  if (!image) return div().size(size).no_shrink();
  return picture(image).size(size).no_shrink();
}

}  // namespace ui::logo
