#include <gif_lib.h>

#include <algorithm>
#include <memory>

#include "pdf_engine/picture/decoders.h"

namespace pdf_editor::picture {
namespace {

int read(GifFileType* gif, GifByteType* to, int count) {
  auto& rest = *static_cast<std::string_view*>(gif->UserData);
  size_t size = std::min(rest.size(), static_cast<size_t>(std::max(count, 0)));
  std::copy_n(rest.data(), size, to);
  rest.remove_prefix(size);
  return static_cast<int>(size);
}
void close(GifFileType* gif) {
  DGifCloseFile(gif, nullptr);
}

std::optional<Facts> facts(std::string_view file, uint32_t) {
  return Facts{.width = little(file, 6, 2), .height = little(file, 8, 2)};
}

/// Puts the frame that begins here onto the canvas.
bool draw_frame(GifFileType* gif, int transparent, Bitmap& canvas) {
  if (DGifGetImageDesc(gif) == GIF_ERROR) return false;
  const GifImageDesc& frame = gif->Image;
  const ColorMapObject* colors = frame.ColorMap ? frame.ColorMap : gif->SColorMap;
  if (!colors || frame.Width <= 0 || frame.Height <= 0) return false;
  std::vector<GifPixelType> line(static_cast<size_t>(frame.Width));
  // Interlaced frames bring every eighth row first, then those between them.
  constexpr int kStarts[] = {0, 4, 2, 1}, kSteps[] = {8, 8, 4, 2};
  for (int pass = 0; pass < (frame.Interlace ? 4 : 1); ++pass)
    for (int y = frame.Interlace ? kStarts[pass] : 0; y < frame.Height;
         y += frame.Interlace ? kSteps[pass] : 1) {
      // What is missing at the end costs only that.
      if (DGifGetLine(gif, line.data(), frame.Width) == GIF_ERROR) return true;
      for (int x = 0; x < frame.Width; ++x) {
        int index = line[static_cast<size_t>(x)];
        auto column = static_cast<uint32_t>(frame.Left + x),
             row = static_cast<uint32_t>(frame.Top + y);
        if (index == transparent || index >= colors->ColorCount || column >= canvas.width ||
            row >= canvas.height)
          continue;
        const GifColorType& color = colors->Colors[index];
        uint8_t* to = &canvas.bgra[4 * (size_t{row} * canvas.width + column)];
        to[0] = color.Blue, to[1] = color.Green, to[2] = color.Red, to[3] = 255;
      }
    }
  return true;
}

/// Of moving pictures the first one.
std::optional<Bitmap> decode(std::string_view file, uint32_t, uint32_t) {
  Facts size = *facts(file, 0);
  std::unique_ptr<GifFileType, decltype(&close)> gif(DGifOpen(&file, read, nullptr), close);
  if (!gif) return std::nullopt;
  Bitmap canvas = empty_bitmap(size.width, size.height);
  int transparent = NO_TRANSPARENT_COLOR;
  GifRecordType record;
  while (DGifGetRecordType(gif.get(), &record) != GIF_ERROR) {
    if (record == TERMINATE_RECORD_TYPE) break;
    if (record == IMAGE_DESC_RECORD_TYPE) {
      if (!draw_frame(gif.get(), transparent, canvas)) return std::nullopt;
      for (size_t i = 3; i < canvas.bgra.size() && canvas.opaque; i += 4)
        canvas.opaque = canvas.bgra[i] == 255;
      return canvas;
    }
    int code = 0;
    GifByteType* block = nullptr;
    if (record != EXTENSION_RECORD_TYPE || DGifGetExtension(gif.get(), &code, &block) == GIF_ERROR)
      break;
    GraphicsControlBlock control;
    if (code == GRAPHICS_EXT_FUNC_CODE && block &&
        DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK)
      transparent = control.TransparentColor;
    while (block && DGifGetExtensionNext(gif.get(), &block) != GIF_ERROR) {
    }
  }
  return std::nullopt;
}

}  // namespace

const Decoder gif_decoder{
    Format::Gif,
    [](std::string_view file) { return file.starts_with("GIF87a") || file.starts_with("GIF89a"); },
    facts, decode};

}  // namespace pdf_editor::picture
