#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "pdf_engine/pdf/stream_filter.h"

// The streams of version 1.5 that hold many objects, and those that tell where all objects are.

namespace pdf_editor::pdf {

/// Objects that become one stream. Their strings are in the clear.
class ObjectPack {
 public:
  /// Objects that are nothing but a reference must stand by themselves.
  static bool may_hold(std::string_view text) { return !text.ends_with(" R"); }
  /// Answers its place among them.
  uint16_t add(uint32_t number, std::string_view text);
  bool is_empty() const { return count_ == 0; }
  /// Readers unpack a whole stream for one object in it.
  bool is_full() const;

  struct Stream {
    std::string entries;  ///< of its dictionary, all but the /Length
    std::string data;
  };
  /// Leaves an empty pack.
  Stream take(DeflateEffort effort = DeflateEffort::Most);

 private:
  uint16_t count_ = 0;
  std::string index_, bodies_;
};

/// The data of a cross-reference stream, one row an object.
class CrossReferenceRows {
 public:
  /// No offset is larger than `end`.
  explicit CrossReferenceRows(uint64_t end) : width_(end >> 32 ? 8 : 4) {}

  enum class Kind : uint8_t { Free, InFile, InPack };
  /// The offset and the generation, or the number of the stream and the place in it.
  void add(Kind kind, uint64_t first, uint16_t second);
  /// Object 0, the head of the free ones.
  void add_head() { add(Kind::Free, 0, 0xFFFF); }

  /// "/W [1 4 2]"
  std::string widths() const;
  size_t row_bytes() const { return static_cast<size_t>(width_) + 3; }
  const std::string& data() const { return data_; }

 private:
  int width_;
  std::string data_;
};

}  // namespace pdf_editor::pdf
