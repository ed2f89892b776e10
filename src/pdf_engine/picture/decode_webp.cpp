#include <webp/decode.h>
#include <webp/demux.h>

#include <memory>

#include "pdf_engine/picture/decoders.h"

namespace pdf_editor::picture {
namespace {

const uint8_t* bytes_of(std::string_view file) {
  return reinterpret_cast<const uint8_t*>(file.data());
}
auto open(std::string_view file) {
  WebPData data{bytes_of(file), file.size()};
  return std::unique_ptr<WebPDemuxer, decltype(&WebPDemuxDelete)>(WebPDemux(&data),
                                                                  WebPDemuxDelete);
}

std::optional<Facts> facts(std::string_view file, uint32_t) {
  auto parts = open(file);
  if (!parts) return std::nullopt;
  Facts facts{.width = WebPDemuxGetI(parts.get(), WEBP_FF_CANVAS_WIDTH),
              .height = WebPDemuxGetI(parts.get(), WEBP_FF_CANVAS_HEIGHT)};
  WebPChunkIterator chunk;
  if (WebPDemuxGetChunk(parts.get(), "EXIF", 1, &chunk)) {
    std::string_view exif(reinterpret_cast<const char*>(chunk.chunk.bytes), chunk.chunk.size);
    if (exif.starts_with(std::string_view("Exif\0\0", 6))) exif.remove_prefix(6);
    facts.orientation = exif_orientation(exif);
    WebPDemuxReleaseChunkIterator(&chunk);
  }
  return facts;
}

/// Of moving pictures the first one.
std::optional<Bitmap> decode(std::string_view file, uint32_t, uint32_t) {
  auto parts = open(file);
  WebPIterator frame;
  if (!parts || !WebPDemuxGetFrame(parts.get(), 1, &frame)) return std::nullopt;
  Bitmap bitmap = empty_bitmap(WebPDemuxGetI(parts.get(), WEBP_FF_CANVAS_WIDTH),
                               WebPDemuxGetI(parts.get(), WEBP_FF_CANVAS_HEIGHT));
  size_t start = size_t{4} * (size_t{bitmap.width} * static_cast<size_t>(frame.y_offset) +
                              static_cast<size_t>(frame.x_offset));
  bool fills = static_cast<uint32_t>(frame.width) == bitmap.width &&
               static_cast<uint32_t>(frame.height) == bitmap.height;
  bitmap.opaque = fills && !frame.has_alpha;
  bool done = start < bitmap.bgra.size() &&
              WebPDecodeBGRAInto(frame.fragment.bytes, frame.fragment.size, &bitmap.bgra[start],
                                 bitmap.bgra.size() - start, static_cast<int>(4 * bitmap.width));
  WebPDemuxReleaseIterator(&frame);
  if (!done) return std::nullopt;
  return bitmap;
}

}  // namespace

const Decoder webp_decoder{
    Format::WebP,
    [](std::string_view file) { return file.starts_with("RIFF") && part(file, 8, 4) == "WEBP"; },
    facts, decode};

}  // namespace pdf_editor::picture
