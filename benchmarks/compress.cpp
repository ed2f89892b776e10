/*
 * Writes test documents and has the probe's compress command make them smaller, once beside qpdf
 * and once beside itself with fewer pictures. The documents and the results lie in one WorkFolder.
 * Both probe comparisons write to the same output path, so the size against qpdf must be taken
 * before the photographs are compressed.
 */
#include <filesystem>
#include <random>
#include <string>

#include "figures/programs.h"
#include "figures/text_document.h"
#include "pdf_engine/picture/jpeg.h"

// Making files smaller, beside the tool of the field that does it without loss.

namespace {

using pdf_editor::pdf::SourceBytes;

/// One photograph a page, 9 megapixels each.
void write_photographs(const std::string& path, uint32_t pages) {
  using namespace pdf_editor;
  constexpr uint32_t width = 3600, height = 2500;
  // The fixed seed gives the same noise, and so the same picture, in each run.
  std::mt19937 random(1);
  picture::JpegPicture picture{{width, height, 3}};
  // The sum stays within a byte: at most 10799 / 90 + 2499 / 25 + 15 = 119 + 99 + 15 = 233.
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t x = 0; x < width * 3; ++x)
      picture.samples.bytes += static_cast<char>(x / 90 + y / 25 + random() % 16);
  const std::string jpeg = picture::encode_jpeg(picture, 92).value();

  pdf::save::ObjectSink sink("1.7");
  std::string kids;
  for (uint32_t page = 0; page < pages; ++page) {
    // Objects 1 and 2 are the catalog and the page tree, and each page takes three more: page 0
    // has 3, 4 and 5, page 1 has 6, 7 and 8.
    const uint32_t number = 3 + 3 * page;
    kids += fmt::format("{} 0 R ", number);
    sink.write_object({number, 0},
                      fmt::format("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 720 500] /Contents "
                                  "{} 0 R /Resources << /XObject << /P {} 0 R >> >> >>",
                                  number + 1, number + 2));
    // The length must match the content below, 25 bytes with the last space. Its matrix stretches
    // the picture over the whole page of 720 by 500.
    sink.write_stream({number + 1, 0}, "<< /Length 25 >>",
                      SourceBytes::borrow("720 0 0 500 0 0 cm /P Do "));
    // The page number under /Number makes the picture dictionaries differ, although the JPEG data
    // is the same on each page.
    sink.write_stream({number + 2, 0},
                      fmt::format("<< /Type /XObject /Subtype /Image /Width {} /Height {} /Number "
                                  "{} /BitsPerComponent 8 /ColorSpace /DeviceRGB /Filter "
                                  "/DCTDecode /Length {} >>",
                                  width, height, page, jpeg.size()),
                      SourceBytes::borrow(jpeg));
  }
  sink.write_object({1, 0}, "<< /Type /Catalog /Pages 2 0 R >>");
  sink.write_object({2, 0}, fmt::format("<< /Type /Pages /Count {} /Kids [{}] >>", pages, kids));
  std::ofstream(path, std::ios::binary)
      << std::move(sink).finish({1, 0}, std::nullopt, "").to_string();
}

void beside_other_tools() {
  const std::string probe = program_beside("pdf-probe");
  const WorkFolder folder;
  const std::string file = folder / "text.pdf", out = folder / "out.pdf";
  write_text_document(file);
  const std::string theirs = folder / "qpdf.pdf";
  compare("2000 pages of text, checked", {{probe, "compress", file, out}},
          {{"qpdf", "--object-streams=disable", "--recompress-flate", "--compression-level=9", file,
            theirs}},
          4);
  figure("size, times qpdf's",
         static_cast<double>(std::filesystem::file_size(out)) /
             static_cast<double>(std::filesystem::file_size(theirs)),
         "x", 1);

  // Several pictures take hardly longer than one while there are cores for them.
  const std::string one = folder / "one.pdf", four = folder / "four.pdf";
  write_photographs(one, 1);
  write_photographs(four, 4);
  compare("4 photographs", {{probe, "compress", four, out}}, {{probe, "compress", one, out}}, 2.5);
}
MEASURE(beside_other_tools);

}  // namespace
