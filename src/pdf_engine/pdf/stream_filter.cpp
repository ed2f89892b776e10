#include "pdf_engine/pdf/stream_filter.h"

#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>

#include "foundation/fatal.h"
#include "foundation/hex_digit.h"

namespace pdf_editor::pdf {

using namespace std::string_view_literals;

namespace {

struct Unpacked {
  std::string data;
  bool damaged = false;
  bool too_large = false;
};

/// zlib counts in 32 bits.
constexpr size_t most_input = 1 << 30;

struct Inflater {
  z_stream stream{};
  bool ready;
  explicit Inflater(int window_bits) : ready(inflateInit2(&stream, window_bits) == Z_OK) {}
  ~Inflater() {
    if (ready) inflateEnd(&stream);
  }
};

/// How much more the data has, up to `most`. Nothing is kept: room for all of it would take a
/// hundred times as long to get as the answer.
size_t count_rest(z_stream& stream, std::string_view rest, size_t most) {
  z_stream ahead{};
  if (inflateCopy(&ahead, &stream) != Z_OK) return most;
  std::array<Bytef, size_t{64} << 10> piece;
  size_t count = 0;
  int status = Z_OK;
  while (status == Z_OK && count < most) {
    const size_t input = std::min(most_input, rest.size());
    ahead.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(rest.data()));
    ahead.avail_in = static_cast<uInt>(input);
    ahead.next_out = piece.data();
    ahead.avail_out = static_cast<uInt>(piece.size());
    status = inflate(&ahead, Z_NO_FLUSH);
    rest.remove_prefix(input - ahead.avail_in);
    count += piece.size() - ahead.avail_out;
  }
  inflateEnd(&ahead);
  return std::min(count, most);
}

Unpacked inflate_with(int window_bits, std::string_view data, size_t limit) {
  constexpr size_t usual_size = size_t{16} << 20;
  Unpacked result;
  Inflater inflater(window_bits);
  if (!inflater.ready) return {.damaged = true};
  z_stream& stream = inflater.stream;
  size_t used = 0;
  size_t filled = 0;
  result.data.resize(std::min(limit, std::max<size_t>(data.size() * 4, 1024)));
  int status = Z_OK;
  while (status == Z_OK) {
    if (filled == result.data.size()) {
      const size_t left = limit - filled;
      size_t more = std::min(left, filled);
      // One byte of room is left over, so that the end is met.
      if (filled >= usual_size) more = count_rest(stream, data.substr(used), left) + 1;
      if (left == 0 || more > left) {
        result.too_large = true;
        break;
      }
      result.data.resize(filled + more);
    }
    const size_t input = std::min(most_input, data.size() - used);
    const size_t room = std::min(most_input, result.data.size() - filled);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data() + used));
    stream.avail_in = static_cast<uInt>(input);
    stream.next_out = reinterpret_cast<Bytef*>(result.data.data() + filled);
    stream.avail_out = static_cast<uInt>(room);
    status = inflate(&stream, Z_NO_FLUSH);
    used += input - stream.avail_in;
    filled += room - stream.avail_out;
  }
  result.data.resize(filled);
  // Some writers get the sum at the end wrong; all of the data is there then.
  const bool is_sum_wrong =
      status == Z_DATA_ERROR && stream.msg && stream.msg == "incorrect data check"sv;
  result.damaged = status != Z_STREAM_END && !is_sum_wrong;
  return result;
}

Unpacked undo_flate(std::string_view data, size_t limit) {
  Unpacked result = inflate_with(15, data, limit);
  if (!result.damaged || !result.data.empty() || data.empty()) return result;
  // Some writers leave a line end in front of the data, others write a wrong header.
  const size_t start = std::min(data.find_first_not_of("\r\n"), data.size());
  if (start > 0) result = inflate_with(15, data.substr(start), limit);
  if (result.data.empty() && data.size() > start + 2)
    result = inflate_with(-15, data.substr(start + 2), limit);
  result.damaged = true;
  return result;
}

Unpacked undo_lzw(std::string_view data, bool early_change, size_t limit) {
  constexpr int clear = 256;
  constexpr int end_of_data = 257;
  constexpr int table_size = 4096;
  // Each code is an earlier piece of the output and one more byte.
  struct Piece {
    size_t start;
    uint32_t length;
  };
  std::array<Piece, table_size> table;
  Unpacked result{.damaged = true};
  std::string& output = result.data;

  int next = end_of_data + 1;
  int width = 9;
  Piece previous{0, 0};
  uint32_t bits = 0;
  int bit_count = 0;
  for (const char byte : data) {
    bits = bits << 8 | static_cast<uint8_t>(byte);
    bit_count += 8;
    if (bit_count < width) continue;
    bit_count -= width;
    const int code = static_cast<int>(bits >> bit_count & ((1u << width) - 1));
    if (code == end_of_data) {
      result.damaged = false;
      return result;
    }
    if (code == clear) {
      next = end_of_data + 1;
      width = 9;
      previous = {0, 0};
      continue;
    }
    const Piece piece{output.size(), code < clear  ? 1
                                     : code < next ? table[code].length
                                                   : previous.length + 1};
    if (code > next || (code == next && previous.length == 0)) return result;
    if (output.size() + piece.length > limit) {
      result.too_large = true;
      return result;
    }
    if (code < clear) {
      output += static_cast<char>(code);
    } else {
      // Byte by byte: the piece may reach into what is being written.
      const size_t source = code < next ? table[code].start : previous.start;
      for (uint32_t i = 0; i < piece.length; ++i) output += output[source + i];
    }
    if (previous.length > 0 && next < table_size) {
      table[next++] = {previous.start, previous.length + 1};
    }
    previous = piece;
    const int full = next + (early_change ? 1 : 0);
    width = full >= 2048 ? 12 : full >= 1024 ? 11 : full >= 512 ? 10 : 9;
  }
  return result;
}

// Many writers leave out the mark at the end: the data ends with the stream, too.

Unpacked undo_ascii_hex(std::string_view data) {
  Unpacked result;
  int high = -1;
  for (const char byte : data) {
    if (byte == '>') break;
    const int digit = foundation::hex_digit(byte);
    if (digit < 0) continue;
    if (high < 0) {
      high = digit;
    } else {
      result.data += static_cast<char>(high * 16 + digit);
      high = -1;
    }
  }
  if (high >= 0) result.data += static_cast<char>(high * 16);
  return result;
}

Unpacked undo_ascii85(std::string_view data) {
  Unpacked result;
  uint32_t group = 0;
  int count = 0;
  const auto write = [&](int bytes) {
    for (int i = 0; i < bytes; ++i) result.data += static_cast<char>(group >> (24 - 8 * i));
    group = 0;
    count = 0;
  };
  for (const char byte : data) {
    if (byte == '~') break;
    if (byte == 'z' && count == 0) {
      write(4);
    } else if (byte >= '!' && byte <= 'u') {
      group = group * 85 + static_cast<uint32_t>(byte - '!');
      if (++count == 5) write(4);
    }
  }
  if (count > 1) {
    const int bytes = count - 1;
    for (; count < 5; ++count) group = group * 85 + 84;
    write(bytes);
  }
  return result;
}

Unpacked undo_run_length(std::string_view data, size_t limit) {
  Unpacked result;
  for (size_t i = 0; i < data.size();) {
    const size_t length = static_cast<uint8_t>(data[i++]);
    if (length == 128) break;
    if (result.data.size() + 128 > limit) {
      result.too_large = true;
      break;
    }
    if (length < 128) {
      const std::string_view copied = data.substr(i, length + 1);
      result.data += copied;
      result.damaged = copied.size() <= length;
      i += copied.size();
    } else if (i < data.size()) {
      result.data.append(257 - length, data[i++]);
    }
  }
  return result;
}

uint8_t paeth(int left, int up, int up_left) {
  const int estimate = left + up - up_left;
  const int to_left = std::abs(estimate - left);
  const int to_up = std::abs(estimate - up);
  const int to_up_left = std::abs(estimate - up_left);
  if (to_left <= to_up && to_left <= to_up_left) return static_cast<uint8_t>(left);
  return static_cast<uint8_t>(to_up <= to_up_left ? up : up_left);
}

/// Works in place: the rows lose their first byte, the filter's number.
void undo_png_predictor(std::string& data, size_t row_bytes, size_t pixel_bytes) {
  auto* bytes = reinterpret_cast<uint8_t*>(data.data());
  const std::vector<uint8_t> zeros(row_bytes, 0);
  const uint8_t* above = zeros.data();
  size_t written = 0;
  for (size_t read = 0; read + 1 < data.size(); read += row_bytes + 1) {
    const uint8_t type = bytes[read];
    // The last row may be cut off.
    const size_t length = std::min(row_bytes, data.size() - read - 1);
    uint8_t* row = bytes + written;
    std::copy_n(bytes + read + 1, length, row);
    for (size_t i = 0; i < length && type != 0; ++i) {
      const int left = i >= pixel_bytes ? row[i - pixel_bytes] : 0;
      const int up_left = i >= pixel_bytes ? above[i - pixel_bytes] : 0;
      switch (type) {
        case 1:
          row[i] += left;
          break;
        case 2:
          row[i] += above[i];
          break;
        case 3:
          row[i] += (left + above[i]) / 2;
          break;
        case 4:
          row[i] += paeth(left, above[i], up_left);
          break;
        default:
          break;  // as other readers do: the row stands as it is
      }
    }
    above = row;
    written += length;
  }
  data.resize(written);
}

void undo_tiff_predictor(std::string& data, size_t row_bytes, const StreamFilter& filter) {
  auto* bytes = reinterpret_cast<uint8_t*>(data.data());
  const size_t colors = static_cast<size_t>(filter.colors);
  const size_t bits = static_cast<size_t>(filter.bits_per_component);
  for (size_t start = 0; start + row_bytes <= data.size(); start += row_bytes) {
    uint8_t* row = bytes + start;
    if (bits == 8) {
      for (size_t i = colors; i < row_bytes; ++i) row[i] += row[i - colors];
    } else if (bits == 16) {
      for (size_t i = 2 * colors; i + 1 < row_bytes; i += 2) {
        const int before = row[i - 2 * colors] << 8 | row[i - 2 * colors + 1];
        const int sum = (row[i] << 8 | row[i + 1]) + before;
        row[i] = static_cast<uint8_t>(sum >> 8);
        row[i + 1] = static_cast<uint8_t>(sum);
      }
    } else {
      const auto sample = [&](size_t index) {
        const size_t bit = index * bits;
        return row[bit / 8] >> (8 - bits - bit % 8) & ((1u << bits) - 1);
      };
      const size_t samples = static_cast<size_t>(filter.columns) * colors;
      for (size_t i = colors; i < samples; ++i) {
        const unsigned mask = (1u << bits) - 1;
        const unsigned value = (sample(i) + sample(i - colors)) & mask;
        const size_t shift = 8 - bits - i * bits % 8;
        uint8_t& byte = row[i * bits / 8];
        byte = static_cast<uint8_t>((byte & ~(mask << shift)) | value << shift);
      }
    }
  }
}

Result<void, std::string> undo_predictor(std::string& data, const StreamFilter& filter) {
  if (filter.predictor <= 1) return {};
  const int64_t bits = filter.bits_per_component;
  // The product of the three stays far below 64 bits.
  const bool sensible = filter.columns >= 1 && filter.columns <= INT32_MAX && filter.colors >= 1 &&
                        filter.colors <= 1024 &&
                        (bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16);
  if (!sensible) return Err(std::string("the predictor's numbers make no sense"));
  const size_t row_bytes = static_cast<size_t>((filter.columns * filter.colors * bits + 7) / 8);
  if (filter.predictor >= 10) {
    const size_t pixel_bytes = static_cast<size_t>(std::max<int64_t>(filter.colors * bits / 8, 1));
    if (row_bytes > data.size() + 1) return Err(std::string("the data is shorter than one row"));
    undo_png_predictor(data, row_bytes, pixel_bytes);
  } else if (filter.predictor == 2) {
    undo_tiff_predictor(data, row_bytes, filter);
  } else {
    return Err(std::string("unknown predictor"));
  }
  return {};
}

bool is_picture_filter(std::string_view name) {
  return name == "DCTDecode" || name == "DCT" || name == "JPXDecode" || name == "JBIG2Decode" ||
         name == "CCITTFaxDecode" || name == "CCF";
}

}  // namespace

Result<FilteredData, std::string> undo_filters(std::string_view data,
                                               const std::vector<StreamFilter>& filters,
                                               size_t limit) {
  FilteredData result;
  bool unpacked = false;
  // A long chain of filters is a trap, not a document.
  if (filters.size() > 16) return Err(std::string("too many filters"));
  for (size_t i = 0; i < filters.size(); ++i) {
    const StreamFilter& filter = filters[i];
    if (is_picture_filter(filter.name)) {
      result.picture_filter = filter.name;
      result.picture_filter_index = i;
      break;
    }
    const std::string_view input = unpacked ? std::string_view(result.data) : data;
    Unpacked step;
    bool predicted = false;
    if (filter.name == "FlateDecode" || filter.name == "Fl") {
      step = undo_flate(input, limit);
      predicted = true;
    } else if (filter.name == "LZWDecode" || filter.name == "LZW") {
      step = undo_lzw(input, filter.early_change != 0, limit);
      predicted = true;
    } else if (filter.name == "ASCIIHexDecode" || filter.name == "AHx") {
      step = undo_ascii_hex(input);
    } else if (filter.name == "ASCII85Decode" || filter.name == "A85") {
      step = undo_ascii85(input);
    } else if (filter.name == "RunLengthDecode" || filter.name == "RL") {
      step = undo_run_length(input, limit);
    } else if (filter.name == "Crypt") {
      continue;  // undone when the data was decrypted
    } else {
      return Err(std::string(unknown_filter) + filter.name);
    }
    if (step.too_large) return Err(std::string(too_large));
    if (step.damaged && step.data.empty() && !input.empty())
      return Err("nothing of the data can be unpacked by " + filter.name);
    if (predicted && !step.data.empty()) TRY(undo_predictor(step.data, filter));
    result.data = std::move(step.data);
    result.damaged |= step.damaged;
    unpacked = true;
  }
  if (!unpacked) result.data = data;
  return result;
}

std::string apply_png_predictor(std::string_view data, size_t row_bytes, size_t pixel_bytes) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(data.data());
  const std::vector<uint8_t> zeros(row_bytes);
  std::array<std::string, 5> tried;
  for (std::string& row : tried) row.resize(row_bytes);
  std::string result;
  result.reserve(data.size() + data.size() / std::max<size_t>(row_bytes, 1) + 1);
  const uint8_t* above = zeros.data();
  for (size_t start = 0; start + row_bytes <= data.size(); start += row_bytes) {
    const uint8_t* row = bytes + start;
    std::array<uint64_t, 5> sums{};
    for (size_t i = 0; i < row_bytes; ++i) {
      const int left = i >= pixel_bytes ? row[i - pixel_bytes] : 0;
      const int up_left = i >= pixel_bytes ? above[i - pixel_bytes] : 0;
      const int up = above[i];
      const std::array<int, 5> guesses = {0, left, up, (left + up) / 2, paeth(left, up, up_left)};
      for (size_t kind = 0; kind < guesses.size(); ++kind) {
        const auto difference = static_cast<uint8_t>(row[i] - guesses[kind]);
        tried[kind][i] = static_cast<char>(difference);
        sums[kind] += difference < 128 ? difference : 256 - difference;
      }
    }
    // Small differences pack well: the usual way to choose.
    const size_t best = static_cast<size_t>(std::ranges::min_element(sums) - sums.begin());
    result += static_cast<char>(best);
    result += tried[best];
    above = row;
  }
  return result;
}

std::string deflate(std::string_view data, DeflateEffort effort) {
  const int level = effort == DeflateEffort::Utmost ? 12 : effort == DeflateEffort::Most ? 10 : 9;
  const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
      libdeflate_alloc_compressor(level), libdeflate_free_compressor);
  expect(compressor != nullptr, "no memory to compress");
  std::string result(libdeflate_zlib_compress_bound(compressor.get(), data.size()), '\0');
  result.resize(libdeflate_zlib_compress(compressor.get(), data.data(), data.size(), result.data(),
                                         result.size()));
  result.shrink_to_fit();
  return result;
}

}  // namespace pdf_editor::pdf
