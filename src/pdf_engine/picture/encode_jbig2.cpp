#include <array>
#include <vector>

#include "pdf_engine/picture/black_and_white.h"

namespace pdf_editor::picture {
namespace {

/// The standard's table of probabilities, and which of them follows on the likely and on the
/// unlikely bit.
struct Odds {
  uint16_t unlikely;
  uint8_t after_likely, after_unlikely;
  bool turns;  ///< the unlikely bit becomes the likely one
};
constexpr std::array<Odds, 47> all_odds = {{
    {0x5601, 1, 1, true},    {0x3401, 2, 6, false},   {0x1801, 3, 9, false},
    {0x0ac1, 4, 12, false},  {0x0521, 5, 29, false},  {0x0221, 38, 33, false},
    {0x5601, 7, 6, true},    {0x5401, 8, 14, false},  {0x4801, 9, 14, false},
    {0x3801, 10, 14, false}, {0x3001, 11, 17, false}, {0x2401, 12, 18, false},
    {0x1c01, 13, 20, false}, {0x1601, 29, 21, false}, {0x5601, 15, 14, true},
    {0x5401, 16, 14, false}, {0x5101, 17, 15, false}, {0x4801, 18, 16, false},
    {0x3801, 19, 17, false}, {0x3401, 20, 18, false}, {0x3001, 21, 19, false},
    {0x2801, 22, 19, false}, {0x2401, 23, 20, false}, {0x2201, 24, 21, false},
    {0x1c01, 25, 22, false}, {0x1801, 26, 23, false}, {0x1601, 27, 24, false},
    {0x1401, 28, 25, false}, {0x1201, 29, 26, false}, {0x1101, 30, 27, false},
    {0x0ac1, 31, 28, false}, {0x09c1, 32, 29, false}, {0x08a1, 33, 30, false},
    {0x0521, 34, 31, false}, {0x0441, 35, 32, false}, {0x02a1, 36, 33, false},
    {0x0221, 37, 34, false}, {0x0141, 38, 35, false}, {0x0111, 39, 36, false},
    {0x0085, 40, 37, false}, {0x0049, 41, 38, false}, {0x0025, 42, 39, false},
    {0x0015, 43, 40, false}, {0x0009, 44, 41, false}, {0x0005, 45, 42, false},
    {0x0001, 45, 43, false}, {0x5601, 46, 46, false},
}};

/// The arithmetic coder of the standard. Each bit comes with what is known around it.
class BitCoder {
 public:
  void add(bool bit, uint32_t context) {
    State& state = states_[context];
    const Odds& odds = all_odds[state.odds];
    range_ -= odds.unlikely;
    const bool is_likely = bit == state.likely;
    if (is_likely && range_ & 0x8000) {
      code_ += odds.unlikely;
      return;
    }
    if (is_likely == (range_ < odds.unlikely))
      range_ = odds.unlikely;
    else
      code_ += odds.unlikely;
    if (!is_likely && odds.turns) state.likely = !state.likely;
    state.odds = is_likely ? odds.after_likely : odds.after_unlikely;
    do {
      range_ <<= 1;
      code_ <<= 1;
      if (--free_ == 0) write();
    } while (!(range_ & 0x8000));
  }

  std::string finish() && {
    const uint32_t end = code_ + range_;
    code_ |= 0xffff;
    if (code_ >= end) code_ -= 0x8000;
    for (int i = 0; i < 2; ++i) {
      code_ <<= free_;
      write();
    }
    bytes_ += static_cast<char>(last_);
    if (last_ != 0xff) bytes_ += '\xff';
    bytes_ += '\xac';
    return bytes_.substr(1);  // the first was there to be carried into
  }

 private:
  struct State {
    uint8_t odds = 0;
    bool likely = false;
  };

  void write() {
    if (last_ != 0xff && code_ >= 0x8000000) {
      ++last_;
      code_ &= 0x7ffffff;
    }
    bytes_ += static_cast<char>(last_);
    // Behind a full byte there is room for a carry.
    free_ = last_ == 0xff ? 7 : 8;
    const int rest = last_ == 0xff ? 20 : 19;
    last_ = static_cast<uint8_t>(code_ >> rest);
    code_ &= (1u << rest) - 1;
  }

  std::array<State, 1 << 16> states_{};
  std::string bytes_;
  uint32_t range_ = 0x8000, code_ = 0;
  int free_ = 12;
  uint8_t last_ = 0;
};

/// A row with a byte for each pixel, and blank ones around it.
using Row = std::vector<uint8_t>;
constexpr size_t margin = 4;

std::string encode_rows(std::string_view rows, BitSize size) {
  constexpr uint32_t same_row = 0x9b25;
  BitCoder coder;
  Row above(size.width + 2 * margin), before = above, row = above;
  bool was_same = false;
  for (uint32_t y = 0; y < size.height; ++y) {
    const char* bits = rows.data() + y * size.row_bytes();
    // A filter's set bits are white, those of the standard black.
    for (uint32_t x = 0; x < size.width; ++x) row[x + margin] = !(bits[x / 8] >> (7 - x % 8) & 1);
    const bool is_same = row == before;
    coder.add(is_same != was_same, same_row);
    was_same = is_same;
    if (!is_same) {
      const uint8_t *high = above.data() + margin, *low = before.data() + margin;
      uint32_t top = high[0] << 1 | high[1], middle = low[0] << 2 | low[1] << 1 | low[2], left = 0;
      for (uint32_t x = 0; x < size.width; ++x) {
        top = (top << 1 | high[x + 2]) & 0x1f;
        middle = (middle << 1 | low[x + 3]) & 0x7f;
        const uint8_t pixel = row[x + margin];
        coder.add(pixel, top << 11 | middle << 4 | left);
        left = (left << 1 | pixel) & 0xf;
      }
    }
    std::swap(above, before);
    std::swap(before, row);
  }
  return std::move(coder).finish();
}

void add_number(std::string& text, size_t number) {
  for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(number >> shift & 0xff);
}

void add_segment(std::string& text, uint32_t number, uint8_t kind, std::string_view data) {
  add_number(text, number);
  text += static_cast<char>(kind);
  text += '\0';    // refers to no other
  text += '\x01';  // of the first page
  add_number(text, data.size());
  text += data;
}

}  // namespace

std::string encode_jbig2(std::string_view rows, BitSize size) {
  constexpr uint8_t page_information = 48, lossless_region = 39;
  std::string page, region, text;
  for (std::string* part : {&page, &region}) {
    add_number(*part, size.width);
    add_number(*part, size.height);
    add_number(*part, 0);  // the resolution, or the place
    add_number(*part, 0);
  }
  page += std::string_view("\x01\0\0", 3);
  // Rows may be said to be as the one before; then come the usual places of the pixels to look at.
  region += std::string_view("\0\x08\x03\xff\xfd\xff\x02\xfe\xfe\xfe", 10);
  region += encode_rows(rows, size);
  add_segment(text, 0, page_information, page);
  add_segment(text, 1, lossless_region, region);
  return text;
}

}  // namespace pdf_editor::picture
