#include <algorithm>
#include <array>
#include <bit>

#include "pdf_engine/picture/decoders.h"

namespace pdf_editor::picture {
namespace {

enum Packing : uint32_t { kPlain = 0, kRuns8 = 1, kRuns4 = 2, kFields = 3, kAlphaFields = 6 };

struct Header {
  size_t pixels, size;  ///< where they begin; of the second header
  uint32_t width = 0, height = 0, bits = 0, packing = kPlain, colors = 0;
  bool from_above = false;

  explicit Header(std::string_view file) : pixels(little(file, 10, 4)), size(little(file, 14, 4)) {
    if (size == 12) {  // of the oldest kind
      width = little(file, 18, 2);
      height = little(file, 20, 2);
      bits = little(file, 24, 2);
      return;
    }
    auto signed_height = static_cast<int32_t>(little(file, 22, 4));
    from_above = signed_height < 0;
    width = little(file, 18, 4);
    height = from_above ? 0u - static_cast<uint32_t>(signed_height)
                        : static_cast<uint32_t>(signed_height);
    bits = little(file, 28, 2);
    packing = little(file, 30, 4);
    colors = little(file, 46, 4);
  }
  bool has_palette() const { return bits <= 8; }
};

std::optional<Facts> facts(std::string_view file, uint32_t) {
  Header header(file);
  return Facts{.width = header.width, .height = header.height};
}

/// One channel of a pixel whose bits are told by a mask.
struct Field {
  uint32_t mask = 0;
  uint8_t of(uint32_t pixel) const {
    if (!mask) return 0;
    uint64_t most = mask >> std::countr_zero(mask);
    return static_cast<uint8_t>(((pixel & mask) >> std::countr_zero(mask)) * 255ull / most);
  }
};

class Reader {
 public:
  Reader(std::string_view file, const Header& header)
      : file_(file), header_(header), bitmap_(empty_bitmap(header.width, header.height)) {}

  std::optional<Bitmap> read() {
    if (header_.has_palette() && !read_palette()) return std::nullopt;
    switch (header_.packing) {
      case kRuns8:
      case kRuns4:
        if (header_.bits != (header_.packing == kRuns8 ? 8 : 4)) return std::nullopt;
        read_runs();
        break;
      case kPlain:
      case kFields:
      case kAlphaFields:
        if (!read_rows()) return std::nullopt;
        break;
      default:
        return std::nullopt;
    }
    return std::move(bitmap_);
  }

 private:
  using Color = std::array<uint8_t, 4>;

  uint8_t* place(uint32_t x, uint32_t y) {
    uint32_t row = header_.from_above ? y : header_.height - 1 - y;
    return &bitmap_.bgra[4 * (size_t{row} * header_.width + x)];
  }
  void put(uint32_t x, uint32_t y, uint32_t index) {
    if (x >= header_.width || y >= header_.height) return;
    std::ranges::copy(palette_[index & 255], place(x, y));
  }

  bool read_palette() {
    size_t entry = header_.size == 12 ? 3 : 4;
    size_t count = header_.colors ? std::min(header_.colors, 256u) : size_t{1} << header_.bits;
    palette_.fill({0, 0, 0, 255});
    for (size_t i = 0; i < count; ++i)
      for (size_t channel = 0; channel < 3; ++channel)
        palette_[i][channel] =
            static_cast<uint8_t>(byte_at(file_, 14 + header_.size + entry * i + channel));
    return header_.bits == 1 || header_.bits == 2 || header_.bits == 4 || header_.bits == 8;
  }

  bool read_rows() {
    uint32_t bits = header_.bits;
    size_t row_size = (size_t{header_.width} * bits + 31) / 32 * 4;
    std::array<Field, 4> fields{};  // blue, green, red, alpha
    if (bits == 16) fields = {Field{0x1f}, Field{0x3e0}, Field{0x7c00}};
    if (bits == 24 || bits == 32) fields = {Field{0xff}, Field{0xff00}, Field{0xff0000}};
    if (header_.packing != kPlain) {
      for (size_t i = 0; i < 3; ++i) fields[2 - i].mask = little(file_, 54 + 4 * i, 4);
      if (header_.size >= 56 || header_.packing == kAlphaFields)
        fields[3].mask = little(file_, 66, 4);
    }
    if (!header_.has_palette() && !fields[0].mask) return false;
    for (uint32_t y = 0; y < header_.height; ++y) {
      size_t row = header_.pixels + row_size * y;
      // An end that is missing costs only those rows.
      if (row >= file_.size()) return y > 0;
      for (uint32_t x = 0; x < header_.width; ++x) {
        size_t bit = size_t{x} * bits;
        if (header_.has_palette()) {
          put(x, y, byte_at(file_, row + bit / 8) >> (8 - bits - bit % 8) & ((1u << bits) - 1));
          continue;
        }
        uint32_t pixel = little(file_, row + bit / 8, static_cast<int>(bits / 8));
        uint8_t* to = place(x, y);
        for (size_t i = 0; i < 4; ++i) to[i] = fields[i].of(pixel);
        if (!fields[3].mask) to[3] = 255;
        bitmap_.opaque &= to[3] == 255;
      }
    }
    return true;
  }

  /// Pairs of a count and a colour; a count of 0 begins something else.
  void read_runs() {
    for (size_t i = 0; i < bitmap_.bgra.size(); i += 4)
      std::ranges::copy(palette_[0], &bitmap_.bgra[i]);
    bool is_small = header_.packing == kRuns4;
    auto color = [&](uint32_t byte, uint32_t i) {
      return is_small ? (i % 2 ? byte & 15 : byte >> 4) : byte;
    };
    uint32_t x = 0, y = 0;
    for (size_t at = header_.pixels; at + 1 < file_.size() && y < header_.height; at += 2) {
      uint32_t count = byte_at(file_, at), value = byte_at(file_, at + 1);
      if (count) {
        for (uint32_t i = 0; i < count; ++i) put(x++, y, color(value, i));
      } else if (value == 0) {  // end of the row
        x = 0, ++y;
      } else if (value == 1) {  // end of the picture
        return;
      } else if (value == 2) {  // a step to the right and up
        x += byte_at(file_, at + 2), y += byte_at(file_, at + 3);
        at += 2;
      } else {  // pixels as they are
        for (uint32_t i = 0; i < value; ++i)
          put(x++, y, color(byte_at(file_, at + 2 + (is_small ? i / 2 : i)), i));
        size_t bytes = is_small ? (value + 1) / 2 : value;
        at += (bytes + 1) / 2 * 2;
      }
    }
  }

  std::string_view file_;
  const Header& header_;
  Bitmap bitmap_;
  std::array<Color, 256> palette_{};
};

std::optional<Bitmap> decode(std::string_view file, uint32_t, uint32_t) {
  Header header(file);
  return Reader(file, header).read();
}

}  // namespace

const Decoder bmp_decoder{Format::Bmp,
                          [](std::string_view file) {
                            uint32_t size = little(file, 14, 4);
                            return file.starts_with("BM") &&
                                   (size == 12 || (size >= 40 && size <= 124));
                          },
                          facts, decode};

}  // namespace pdf_editor::picture
