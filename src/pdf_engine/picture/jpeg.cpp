/*
 * Decodes JPEG data to samples, encodes samples, and repacks a file without decoding its pixels.
 * Errors of the library arrive as JpegFailure and become the returned message, while the reader
 * and writer free their memory as they go out of scope. Inks pass through as they are stored, so
 * the two flags that decoding sets must travel with the samples to encoding.
 */
#include "pdf_engine/picture/jpeg.h"

#include "pdf_engine/picture/jpeg_library.h"

namespace pdf_editor::picture {
namespace {

/// Smaller than one pass from top to bottom with the usual tables.
void pack_well(JpegWriter& jpeg) {
  jpeg.optimize_coding = TRUE;
  jpeg_simple_progression(&jpeg);
}

// The library wants writable rows even for compressing, where it only reads them; hence the cast.
uint8_t* row_of(const Samples& samples, size_t row) {
  const char* start = samples.bytes.data() + samples.row_bytes() * row;
  return reinterpret_cast<uint8_t*>(const_cast<char*>(start));
}

}  // namespace

Result<JpegPicture, std::string> decode_jpeg(std::string_view bytes, uint64_t most_pixels) try {
  JpegReader jpeg(bytes, JpegWarnings::Throw);
  jpeg_read_header(&jpeg, TRUE);
  // Checked between header and decompression, before memory for the whole picture is taken.
  if (uint64_t{jpeg.image_width} * jpeg.image_height > most_pixels)
    return Err(std::string("the picture is too large"));
  if (jpeg.num_components == 4) jpeg.out_color_space = JCS_CMYK;
  jpeg_start_decompress(&jpeg);
  JpegPicture picture{
      {jpeg.output_width, jpeg.output_height, static_cast<uint32_t>(jpeg.output_components)}};
  picture.has_adobe_marker = jpeg.saw_Adobe_marker;
  // YCCK comes out as CMYK, so the samples alone no longer tell how the file stored them.
  picture.inks_are_luminance = jpeg.jpeg_color_space == JCS_YCCK;
  picture.samples.bytes.resize(picture.samples.row_bytes() * jpeg.output_height);
  while (jpeg.output_scanline < jpeg.output_height) {
    JSAMPROW row = row_of(picture.samples, jpeg.output_scanline);
    jpeg_read_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_decompress(&jpeg);
  return picture;
} catch (const JpegFailure& failure) {
  return Err(failure.message);
}

Result<std::string, std::string> encode_jpeg(const JpegPicture& picture, int quality) try {
  const Samples& samples = picture.samples;
  JpegWriter jpeg;
  jpeg.image_width = samples.width;
  jpeg.image_height = samples.height;
  jpeg.input_components = static_cast<int>(samples.colors);
  jpeg.in_color_space = samples.colors == 1   ? JCS_GRAYSCALE
                        : samples.colors == 3 ? JCS_RGB
                                              : JCS_CMYK;
  // The defaults follow from the input colour space and overwrite other settings, so the input
  // fields come before this call and every adjustment after it.
  jpeg_set_defaults(&jpeg);
  if (samples.colors == 4) {
    jpeg_set_colorspace(&jpeg, picture.inks_are_luminance ? JCS_YCCK : JCS_CMYK);
    // Setting the colour space switches this marker on for inks; the picture's own flag has to
    // come afterwards.
    jpeg.write_Adobe_marker = picture.has_adobe_marker;
  }
  jpeg_set_quality(&jpeg, quality, TRUE);
  if (quality >= 95)  // colours as sharp as the rest
    for (int i = 0; i < jpeg.num_components; ++i)
      jpeg.comp_info[i].h_samp_factor = jpeg.comp_info[i].v_samp_factor = 1;
  pack_well(jpeg);
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    JSAMPROW row = row_of(samples, jpeg.next_scanline);
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  return jpeg.finish();
} catch (const JpegFailure& failure) {
  return Err(failure.message);
}

Result<std::string, std::string> repack_jpeg(std::string_view bytes) try {
  JpegReader old(bytes, JpegWarnings::Throw);
  jpeg_read_header(&old, TRUE);
  jvirt_barray_ptr* coefficients = jpeg_read_coefficients(&old);
  JpegWriter jpeg;
  // This sets defaults too, so the marker and the packing must follow.
  jpeg_copy_critical_parameters(&old, &jpeg);
  jpeg.write_Adobe_marker = old.saw_Adobe_marker;
  pack_well(jpeg);
  // The coefficients belong to `old` and are only read while finishing, so `old` must outlive that
  // call.
  jpeg_write_coefficients(&jpeg, coefficients);
  return jpeg.finish();
} catch (const JpegFailure& failure) {
  return Err(failure.message);
}

}  // namespace pdf_editor::picture
