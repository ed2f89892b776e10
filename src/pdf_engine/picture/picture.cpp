/*
 * Chooses a decoder by a file's content, reads its facts and, where needed, decodes, shrinks and
 * turns the picture. Every path looks at the facts first, so sizes are checked before pixels are
 * decoded. Inside, facts describe the picture as stored; callers of read_facts get them upright.
 * Failures are passed on as reasons, to which reading from a path adds the file name.
 */
#include "pdf_engine/picture/picture.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/picture/decoders.h"
#include "pdf_engine/picture/upright.h"
#include "platform/read_file.h"

namespace pdf_editor::picture {
namespace {

const Decoder* decoder_of(std::string_view file) {
  for (const Decoder* decoder :
       {&jpeg_decoder, &png_decoder, &tiff_decoder, &webp_decoder, &gif_decoder, &bmp_decoder})
    if (decoder->recognises(file)) return decoder;
  return nullptr;
}

struct Known {
  const Decoder& decoder;
  Facts facts;  ///< as it is stored
};

Result<Known, Failure> look_at(std::string_view file, uint32_t page) {
  const Decoder* decoder = decoder_of(file);
  if (!decoder) return Err(Failure::NotAPicture);
  auto facts = decoder->facts(file, page);
  // A side of zero is refused here, so later steps may divide by the sides.
  if (!facts || !facts->width || !facts->height) return Err(Failure::Damaged);
  facts->format = decoder->format;
  return Known{*decoder, *facts};
}

}  // namespace

std::optional<Format> format_of(std::string_view file) {
  const Decoder* decoder = decoder_of(file);
  return decoder ? std::optional(decoder->format) : std::nullopt;
}

Result<Facts, Failure> read_facts(std::string_view file, uint32_t page) {
  Facts facts = TRY(look_at(file, page)).facts;
  if (is_sideways(facts.orientation)) {
    std::swap(facts.width, facts.height);
    // Width and height of each dot change places as well: a ratio of 2 becomes 0.5.
    facts.dot_height = 1 / facts.dot_height;
  }
  return facts;
}

Result<Bitmap, Failure> decode(std::string_view file, uint32_t shrink_to, uint32_t page) {
  Known known = TRY(look_at(file, page));
  if (uint64_t{known.facts.width} * known.facts.height > most_pixels) return Err(Failure::TooLarge);
  auto bitmap = known.decoder.decode(file, shrink_to, page);
  if (!bitmap) return Err(Failure::Damaged);
  // Shrinking first leaves fewer pixels to turn, and the longer side is the same either way. The
  // orientation must be the stored one.
  return upright(shrunk(std::move(*bitmap), shrink_to), known.facts.orientation);
}

Result<Picture, Failure> picture_from_bytes(std::string file, const Limits& limits) {
  Facts facts = TRY(read_facts(file));
  if (uint64_t{facts.width} * facts.height > most_pixels) return Err(Failure::TooLarge);
  // Such a file is kept without decoding, so damage in its pixel data is not noticed here. With
  // the default limits an upright JPEG of 5000 by 3000 stays whole, but one stored sideways is
  // decoded and becomes 1440 by 2400.
  if (facts.format == Format::Jpeg && facts.orientation == 1 &&
      std::max(facts.width, facts.height) <= limits.keep_up_to)
    return Picture{facts.width, facts.height, std::move(file), {}};
  Bitmap pixels = TRY(decode(file, limits.shrink_to));
  return Picture{pixels.width, pixels.height, {}, std::move(pixels)};
}

Result<Picture, PictureError> read_picture_file(const std::filesystem::path& path,
                                                const Limits& limits) {
  auto failed = [&](Failure reason) { return Err(PictureError{path.filename().string(), reason}); };
  auto bytes = platform::read_file(path, limits.file_size);
  if (!bytes) return failed(bytes.error().code == EFBIG ? Failure::TooLarge : Failure::Unreadable);
  auto picture = picture_from_bytes(std::move(*bytes), limits);
  if (!picture) return failed(picture.error());
  return std::move(*picture);
}

}  // namespace pdf_editor::picture
