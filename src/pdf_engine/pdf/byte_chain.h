#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::pdf {

/// Bytes on their way into a file, put together from pieces. Small pieces are gathered, large ones
/// are shared with whoever made them, so that a big picture is never copied on its way to the disk.
class ByteChain {
 public:
  ByteChain() = default;
  explicit ByteChain(std::string bytes) { append(SourceBytes::own(std::move(bytes))); }

  /// Copies the bytes.
  void append(std::string_view bytes);
  /// Keeps a large piece as it is. Borrowed bytes must outlive the chain.
  void append(const SourceBytes& bytes);
  void append(const ByteChain& other);

  uint64_t size() const { return size_; }
  /// What to write, in order. Valid until the chain changes.
  std::vector<std::string_view> pieces() const;
  std::vector<SourceBytes> parts() const;
  std::string to_string() const;

 private:
  void seal();

  std::vector<SourceBytes> sealed_;
  std::string gathered_;
  uint64_t size_ = 0;
};

}  // namespace pdf_editor::pdf
