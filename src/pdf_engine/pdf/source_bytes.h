#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/result.h"

namespace pdf_editor::pdf {

/// Byte offsets [start, end) into the buffer that a value was parsed from.
struct Span {
  uint64_t start = 0;
  uint64_t end = 0;

  uint64_t size() const { return end - start; }
  friend bool operator==(const Span&, const Span&) = default;
};

/// Immutable bytes that are cheap to copy and to cut: a whole file, or a part of one. Copies share
/// one buffer; only borrowed bytes must be kept alive by their owner.
class SourceBytes {
 public:
  SourceBytes() = default;
  static SourceBytes borrow(std::string_view bytes);
  static SourceBytes own(std::string bytes);
  /// Reads the whole file into memory, so that nobody can change the bytes underneath.
  static Result<SourceBytes, std::string> read_file(const std::filesystem::path& path);
  /// Only what is touched is read. For a quick look alone: the program dies when somebody shortens
  /// the file meanwhile.
  static Result<SourceBytes, std::string> map_file(const std::filesystem::path& path);

  std::string_view view() const { return view_; }
  operator std::string_view() const { return view_; }
  size_t size() const { return view_.size(); }
  bool empty() const { return view_.empty(); }

  /// The bytes of `span`, sharing the buffer. A span outside the bytes is a programming error.
  SourceBytes slice(Span span) const;
  std::string_view text(Span span) const;

 private:
  std::string_view view_;
  std::shared_ptr<const void> owner_;
};

}  // namespace pdf_editor::pdf
