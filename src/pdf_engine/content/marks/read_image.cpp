#include "pdf_engine/content/marks/read_image.h"

#include <algorithm>

#include "pdf_engine/picture/fit.h"

namespace pdf_editor::content::marks {

std::optional<Image> read_image(std::string file) {
  constexpr uint64_t most_pixels = 100'000'000;
  constexpr uint32_t longest_kept = 6000, longest = 2400;
  const auto info = picture::read_info(file);
  if (!info || uint64_t{info->width} * info->height > most_pixels) return std::nullopt;
  const bool is_upright = !info->orientation.quarter_turns && !info->orientation.mirrored;
  if (info->format == picture::Format::Jpeg && is_upright &&
      std::max(info->width, info->height) <= longest_kept)
    return Image{.jpeg = std::move(file), .width = info->width, .height = info->height};

  auto decoded = picture::decode(file);
  if (!decoded) return std::nullopt;
  auto pixels = picture::turn_upright(picture::shrink_to_fit(std::move(*decoded), longest),
                                      info->orientation);
  for (size_t i = 0; i < pixels.bgra.size(); i += 4) std::swap(pixels.bgra[i], pixels.bgra[i + 2]);
  return Image{.rgba = std::move(pixels.bgra), .width = pixels.width, .height = pixels.height};
}

}  // namespace pdf_editor::content::marks
