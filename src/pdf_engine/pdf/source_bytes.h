#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <span>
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

class AddedBytes;

/// Immutable bytes that are cheap to copy and to cut: a whole file, or a part of one. Copies share
/// one buffer; only borrowed bytes must be kept alive by their owner. A file that was read has room
/// behind it, where AddedBytes puts more without copying what is there.
class SourceBytes {
 public:
  SourceBytes() = default;
  static SourceBytes borrow(std::string_view bytes);
  static SourceBytes own(std::string bytes);
  /// Nobody can change or shorten the bytes afterwards, whatever happens to the file: they are read
  /// into memory, or, when there are very many, into a nameless file of our own.
  static Result<SourceBytes, std::string> read_file(const std::filesystem::path& path);
  /// Only what is touched is read. For a quick look alone: the program dies when somebody shortens
  /// the file meanwhile.
  static Result<SourceBytes, std::string> map_file(const std::filesystem::path& path);

  std::string_view view() const { return view_; }
  operator std::string_view() const { return view_; }
  size_t size() const { return view_.size(); }
  bool empty() const { return view_.empty(); }
  /// The same place in memory, not only the same content.
  bool is_same(const SourceBytes& other) const {
    return view_.data() == other.view_.data() && view_.size() == other.view_.size();
  }

  /// The bytes of `span`, sharing the buffer. A span outside the bytes is a programming error.
  SourceBytes slice(Span span) const;
  std::string_view text(Span span) const;

  /// Bytes of a very large file take memory once somebody has read them. This gives it back until
  /// they are read again. To be called with what `view` has, after use.
  void let_go(std::string_view part) const;

 private:
  friend AddedBytes;
  struct Buffer;

  std::string_view view_;
  std::shared_ptr<const void> owner_;
  std::shared_ptr<Buffer> buffer_;  // when there is room behind the bytes
};

/// Bytes that are put behind others. Nobody else can add any there until this is gone.
///
///   AddedBytes added(file);
///   std::string text = update_that_begins_at(added.offset());
///   file = std::move(added).finish({text});
class AddedBytes {
 public:
  explicit AddedBytes(const SourceBytes& bytes);

  /// Where they will begin: at the end of the bytes, or further on when something was added there
  /// before, which then stays between as bytes without a meaning.
  uint64_t offset() const;
  /// Everything up to the end of `pieces`. The bytes given before stay what they are.
  SourceBytes finish(std::span<const std::string_view> pieces) &&;

 private:
  std::shared_ptr<SourceBytes::Buffer> buffer_;
  std::unique_lock<std::mutex> lock_;
};

}  // namespace pdf_editor::pdf
