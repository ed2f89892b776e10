#include "pdf_engine/engine/picture_size.h"

#include <algorithm>
#include <cmath>

namespace pdf_editor::engine {

PixelSize picture_size(const PageEntry& page, uint32_t dpi) {
  constexpr float longest_side = 16384, most_pixels = 1 << 26;
  float scale = static_cast<float>(std::clamp(dpi, 36u, 1200u)) / 72;
  float width = std::max(1.f, page.width * scale), height = std::max(1.f, page.height * scale);
  float fit = std::min({longest_side / width, longest_side / height,
                        std::sqrt(most_pixels / (width * height)), 1.f});
  auto pixels = [&](float side) {
    side *= fit;
    return static_cast<uint32_t>(std::max(1.f, fit < 1 ? std::floor(side) : std::round(side)));
  };
  return {pixels(width), pixels(height)};
}

}  // namespace pdf_editor::engine
