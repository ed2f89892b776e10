#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::joining {

/// An object whose text is being written.
struct Holder {
  uint32_t number = 0;
  bool is_stream = false;
};

/// Takes new objects, each under a number that it gave out before. Their texts refer to each other
/// by these numbers: "12 0 R".
class Sink {
 public:
  virtual ~Sink() = default;

  virtual uint32_t new_number() = 0;
  virtual void object(uint32_t number, std::string text) = 0;
  /// `entries` are those of the stream's dictionary without its brackets and without /Length.
  virtual void stream(uint32_t number, std::string entries, const pdf::SourceBytes& data) = 0;
  /// A string as it may stand in `holder`: in a protected document each object has
  /// strings of its own.
  virtual std::string string(Holder holder, std::string_view bytes) = 0;
};

/// "12 0 R"
std::string reference_to(uint32_t number);

}  // namespace pdf_editor::joining
