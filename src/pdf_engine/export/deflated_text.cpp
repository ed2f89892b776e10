#include "pdf_engine/export/deflated_text.h"

#include <libdeflate.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "foundation/fatal.h"

namespace pdf_editor::exports {

DeflatedText::DeflatedText(std::string_view text) {
  constexpr int level = 6;
  const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
      libdeflate_alloc_compressor(level), libdeflate_free_compressor);
  expect(compressor != nullptr, "no memory to compress");
  packed_.resize(libdeflate_deflate_compress_bound(compressor.get(), text.size()));
  packed_.resize(libdeflate_deflate_compress(compressor.get(), text.data(), text.size(),
                                             packed_.data(), packed_.size()));
  packed_.shrink_to_fit();
  zip_stat_init(&facts_);
  facts_.valid = ZIP_STAT_SIZE | ZIP_STAT_COMP_SIZE | ZIP_STAT_COMP_METHOD | ZIP_STAT_CRC;
  facts_.size = text.size();
  facts_.comp_size = packed_.size();
  facts_.comp_method = ZIP_CM_DEFLATE;
  facts_.crc = libdeflate_crc32(0, text.data(), text.size());
}

zip_source_t* DeflatedText::source(zip_error_t* error) {
  return zip_source_function_create(&DeflatedText::answer, this, error);
}

zip_int64_t DeflatedText::answer(void* self, void* data, zip_uint64_t size,
                                 zip_source_cmd_t command) {
  DeflatedText& text = *static_cast<DeflatedText*>(self);
  switch (command) {
    case ZIP_SOURCE_OPEN:
      text.read_ = 0;
      return 0;
    case ZIP_SOURCE_READ: {
      const size_t count = std::min<size_t>(size, text.packed_.size() - text.read_);
      std::memcpy(data, text.packed_.data() + text.read_, count);
      text.read_ += count;
      return static_cast<zip_int64_t>(count);
    }
    case ZIP_SOURCE_STAT:
      std::memcpy(data, &text.facts_, sizeof text.facts_);
      return sizeof text.facts_;
    case ZIP_SOURCE_SUPPORTS:
      return zip_source_make_command_bitmap(ZIP_SOURCE_OPEN, ZIP_SOURCE_READ, ZIP_SOURCE_CLOSE,
                                            ZIP_SOURCE_STAT, ZIP_SOURCE_ERROR, ZIP_SOURCE_FREE, -1);
    case ZIP_SOURCE_CLOSE:
    case ZIP_SOURCE_ERROR:
    case ZIP_SOURCE_FREE:
      return 0;
    default:
      return -1;
  }
}

}  // namespace pdf_editor::exports
