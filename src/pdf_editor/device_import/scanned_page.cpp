#include "pdf_editor/device_import/scanned_page.h"

#include <algorithm>
#include <fstream>

#include "pdf_engine/picture/encode.h"
#include "pdf_engine/picture/jpeg.h"

namespace pdf_editor::device_import {

namespace fs = std::filesystem;

namespace {

/// The head of a PNM file: bits, grey or coloured samples.
struct Head {
  uint32_t width = 0, height = 0;
  uint32_t colors = 1;
  uint32_t bits = 8;  ///< of a sample: 1, 8 or 16
  uint64_t begin = 0;

  uint64_t row_bytes() const { return (uint64_t{width} * colors * bits + 7) / 8; }
};

std::optional<Head> read_head(std::istream& file) {
  const auto number = [&] {
    // Comments may stand between them.
    while (file && std::isspace(file.peek())) {
      file.get();
      for (std::string comment; file.peek() == '#';) std::getline(file, comment);
    }
    uint32_t value = 0;
    file >> value;
    return value;
  };
  std::string kind(2, ' ');
  file.read(kind.data(), 2);
  Head head;
  if (kind != "P4" && kind != "P5" && kind != "P6") return std::nullopt;
  head.width = number();
  head.height = number();
  head.colors = kind == "P6" ? 3 : 1;
  head.bits = kind == "P4" ? 1 : number() > 255 ? 16 : 8;
  file.get();
  if (!file || head.width == 0 || head.height == 0 || head.width > 60000 || head.height > 200000)
    return std::nullopt;
  head.begin = static_cast<uint64_t>(file.tellg());
  return head;
}

/// One sample of a row, as 8 bits; in files of bits, 1 is black.
uint8_t sample(const Head& head, const std::string& row, uint64_t index) {
  if (head.bits == 1) return (row[index / 8] >> (7 - index % 8)) & 1 ? 0 : 255;
  return static_cast<uint8_t>(row[head.bits == 16 ? 2 * index : index]);
}

}  // namespace

std::optional<Preview> preview_of(const fs::path& page, int longest_side) {
  std::ifstream file(page, std::ios::binary);
  const auto head = read_head(file);
  if (!head) return std::nullopt;
  std::error_code error;
  const uint64_t size = fs::file_size(page, error);
  if (error) return std::nullopt;
  const uint64_t rows = std::min<uint64_t>((size - head->begin) / head->row_bytes(), head->height);

  const double scale = std::min(1.0, double(longest_side) / std::max(head->width, head->height));
  const auto scaled = [&](uint32_t length) {
    return std::max<uint32_t>(1, static_cast<uint32_t>(length * scale));
  };
  const uint32_t width = scaled(head->width), height = scaled(head->height);
  std::vector<uint8_t> pixels(size_t{4} * width * height, 255);
  std::string row(head->row_bytes(), '\0');
  for (uint32_t y = 0; y < height; ++y) {
    // The mean of a few points in each field: scans are large, and this runs while they come in.
    std::vector<uint32_t> means(size_t{3} * width);
    constexpr uint32_t points = 3;
    for (uint32_t i = 0; i < points; ++i) {
      const uint64_t at = (uint64_t{y} * points + i) * head->height / (uint64_t{height} * points);
      if (at >= rows)
        return Preview{framework::Image::create(int(width), int(height), std::move(pixels), true),
                       float(rows) / float(head->height)};
      file.seekg(static_cast<std::streamoff>(head->begin + at * head->row_bytes()));
      file.read(row.data(), static_cast<std::streamsize>(row.size()));
      for (uint32_t x = 0; x < width; ++x)
        for (uint32_t j = 0; j < points; ++j) {
          const uint64_t column =
              (uint64_t{x} * points + j) * head->width / (uint64_t{width} * points);
          for (uint32_t color = 0; color < 3; ++color)
            means[3 * x + color] +=
                sample(*head, row, column * head->colors + (head->colors == 3 ? color : 0));
        }
    }
    for (uint32_t x = 0; x < width; ++x)
      for (uint32_t color = 0; color < 3; ++color)
        pixels[(size_t{y} * width + x) * 4 + 2 - color] =
            static_cast<uint8_t>(means[3 * x + color] / (points * points));
  }
  return Preview{framework::Image::create(int(width), int(height), std::move(pixels), true), 1};
}

Result<fs::path, std::string> pack_page(const fs::path& page, const std::string& name) {
  std::ifstream file(page, std::ios::binary);
  const auto head = read_head(file);
  if (!head) return Err(std::string("the scan cannot be read"));
  std::string row(head->row_bytes(), '\0');
  const auto next_row = [&] {
    file.read(row.data(), static_cast<std::streamsize>(row.size()));
    return static_cast<bool>(file);
  };
  fs::path target = page.parent_path() / name;
  std::string packed;
  if (head->bits == 1) {
    // Letters without shades stay sharp, and small.
    std::vector<uint8_t> pixels;
    pixels.reserve(size_t{4} * head->width * head->height);
    for (uint32_t y = 0; y < head->height && next_row(); ++y)
      for (uint32_t x = 0; x < head->width; ++x) {
        const uint8_t value = sample(*head, row, x);
        pixels.insert(pixels.end(), {value, value, value, 255});
      }
    pixels.resize(size_t{4} * head->width * head->height, 255);
    packed = TRY(picture::encode_png({pixels, head->width, head->height}));
    target += ".png";
  } else {
    picture::Samples samples{head->width, head->height, head->colors, {}};
    samples.bytes.reserve(samples.row_bytes() * head->height);
    for (uint32_t y = 0; y < head->height && next_row(); ++y)
      for (uint64_t i = 0; i < samples.row_bytes(); ++i)
        samples.bytes += static_cast<char>(sample(*head, row, i));
    samples.bytes.resize(samples.row_bytes() * head->height, '\xff');
    packed = TRY(picture::encode_jpeg(picture::JpegPicture{.samples = std::move(samples)}, 85));
    target += ".jpg";
  }
  std::ofstream out(target, std::ios::binary);
  if (!out.write(packed.data(), static_cast<std::streamsize>(packed.size())).flush())
    return Err("writing " + target.string() + " failed");
  std::error_code error;
  fs::remove(page, error);
  return target;
}

}  // namespace pdf_editor::device_import
