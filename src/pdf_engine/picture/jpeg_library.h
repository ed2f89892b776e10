#pragma once

#include <cstdio>
#include <string>
#include <string_view>
#include <utility>

// After <cstdio>, which it needs but does not include.
#include <jpeglib.h>

// libjpeg for the sources of this folder. It reports errors by not coming back: they are thrown,
// and caught before they leave the folder.

namespace pdf_editor::picture {

struct JpegFailure {
  std::string message;
};

enum class JpegWarnings : bool { Ignore, Throw };  ///< a warning means damaged data

struct JpegErrors : jpeg_error_mgr {
  explicit JpegErrors(JpegWarnings warnings) {
    jpeg_std_error(this);
    error_exit = [](j_common_ptr jpeg) {
      char text[JMSG_LENGTH_MAX];
      jpeg->err->format_message(jpeg, text);
      throw JpegFailure{text};
    };
    output_message = [](j_common_ptr) {};
    if (warnings == JpegWarnings::Throw)
      emit_message = [](j_common_ptr jpeg, int level) {
        if (level < 0) jpeg->err->error_exit(jpeg);
      };
  }
};

struct JpegReader : jpeg_decompress_struct {
  explicit JpegReader(std::string_view file, JpegWarnings warnings = JpegWarnings::Ignore)
      : errors(warnings) {
    err = &errors;
    jpeg_create_decompress(this);
    jpeg_mem_src(this, reinterpret_cast<const uint8_t*>(file.data()), file.size());
  }
  ~JpegReader() { jpeg_destroy_decompress(this); }
  JpegReader(const JpegReader&) = delete;

  JpegErrors errors;
};

struct JpegWriter : jpeg_compress_struct {
  JpegWriter() : errors(JpegWarnings::Ignore) {
    err = &errors;
    jpeg_create_compress(this);
    dest = &output;
  }
  ~JpegWriter() { jpeg_destroy_compress(this); }
  JpegWriter(const JpegWriter&) = delete;

  std::string finish() {
    jpeg_finish_compress(this);
    return std::move(output.bytes);
  }

  JpegErrors errors;

 private:
  /// The library's own writer to memory leaves a stale pointer behind when it fails.
  struct Output : jpeg_destination_mgr {
    Output() {
      init_destination = [](j_compress_ptr jpeg) { of(jpeg).make_room(1 << 16); };
      empty_output_buffer = [](j_compress_ptr jpeg) -> boolean {
        of(jpeg).make_room(of(jpeg).bytes.size());
        return TRUE;
      };
      term_destination = [](j_compress_ptr jpeg) {
        of(jpeg).bytes.resize(of(jpeg).bytes.size() - jpeg->dest->free_in_buffer);
      };
    }
    static Output& of(j_compress_ptr jpeg) { return *static_cast<Output*>(jpeg->dest); }
    void make_room(size_t more) {
      const size_t used = bytes.size();
      bytes.resize(used + more);
      next_output_byte = reinterpret_cast<JOCTET*>(bytes.data() + used);
      free_in_buffer = more;
    }
    std::string bytes;
  } output;
};

}  // namespace pdf_editor::picture
