#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/pdf/object_streams.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/pdf/security.h"

// Writing a document as a new file: every object that can be reached, one after another, and one
// cross-reference table. Objects keep their numbers.

namespace pdf_editor::pdf::save {

struct RewriteError {
  std::string_view reason;  ///< "the file could not be read to rewrite it"
  ReadError cause;
  std::string message() const;
};

/// The whole new file. Without an encryptor it is not protected, whatever the old one was.
Result<ByteChain, RewriteError> rewrite(const Reader& reader,
                                        security::ObjectEncryptor* encryptor = nullptr);

// The pieces of it, for writers that also change objects.

/// "the file could not be read to rewrite it", with the cause.
RewriteError unreadable_because(ReadError cause);

/// The version for the new header: the document's, but at least `minimum`.
std::string header_version(const Reader& reader, std::string_view minimum);

/// Numbers for new objects: those that no object has and no reference names.
class FreeNumbers {
 public:
  FreeNumbers() = default;
  FreeNumbers(uint32_t first, std::unordered_set<Reference> used)
      : next_(first), used_(std::move(used)) {}
  uint32_t take();
  void skip(Reference id) { used_.insert(id); }

 private:
  uint32_t next_ = 1;
  std::unordered_set<Reference> used_;
};

/// Calls `visit` once for each object that can be reached from the catalog, the document
/// information and `more`, nearest first. References to objects that do not exist are not followed.
/// Returns the free numbers above all visited objects.
Result<FreeNumbers, RewriteError> visit_reachable_objects(
    const Reader& reader,
    const std::function<Result<void, RewriteError>(const FetchedObject&)>& visit,
    std::vector<Reference> more = {});

/// Takes the parts of a new file in order and remembers where each object begins.
class ObjectSink {
 public:
  /// What is no stream goes into streams of many objects, which take far less room. Readers of
  /// version 1.4 know nothing of them.
  enum class Packing : bool { No, Yes };
  /// `version` is "1.7".
  explicit ObjectSink(std::string_view version, Packing packing = Packing::No);

  /// In a protected file, streams of many objects are protected as a whole: their strings come here
  /// in the clear.
  void protect_packs(security::ObjectEncryptor& encryptor) { encryptor_ = &encryptor; }

  void write_object(Reference id, std::string_view text) {
    may_pack(id, text) ? pack(id, text) : write_alone(id, text);
  }
  // The two ways of doing that.
  bool may_pack(Reference id, std::string_view text) const;
  void pack(Reference id, std::string_view text);
  void write_alone(Reference id, std::string_view text);
  /// `dictionary` tells the /Length of `data`.
  void write_stream(Reference id, std::string_view dictionary, const SourceBytes& data);
  /// The cross-reference table and the trailer, which ends with the entries in `extra`. `free` is
  /// for what packing adds.
  ByteChain finish(Reference root, std::optional<Reference> info, std::string_view extra,
                   FreeNumbers free = {}) &&;

 private:
  struct Record {
    Reference id;
    uint64_t offset;  ///< or its place among the objects of the container
    uint32_t container = 0;
  };
  void begin(Reference id);
  void close_pack();
  void write_packs(FreeNumbers& free);
  void append_table(const std::string& trailer);
  void append_stream_table(const std::string& trailer, uint32_t number);

  Packing packing_;
  security::ObjectEncryptor* encryptor_ = nullptr;
  ObjectPack open_pack_;
  std::vector<uint32_t> packed_numbers_;  // in the open pack
  struct ClosedPack {
    std::vector<uint32_t> numbers;
    ObjectPack::Stream stream;
  };
  std::vector<ClosedPack> packs_;

  ByteChain bytes_;
  std::vector<Record> records_;
};

}  // namespace pdf_editor::pdf::save
