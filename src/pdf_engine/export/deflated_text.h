#pragma once

#include <zip.h>

#include <string>
#include <string_view>

namespace pdf_editor::exports {

/// A text for a ZIP archive, packed here: libzip would take five times as long for more bytes.
class DeflatedText {
 public:
  explicit DeflatedText(std::string_view text);

  /// For the archive, which must be closed before this goes. Null when there is no memory.
  zip_source_t* source(zip_error_t* error);

 private:
  static zip_int64_t answer(void* self, void* data, zip_uint64_t size, zip_source_cmd_t command);

  std::string packed_;
  zip_stat_t facts_;
  size_t read_ = 0;
};

}  // namespace pdf_editor::exports
