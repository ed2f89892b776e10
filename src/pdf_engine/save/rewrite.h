#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/pdf/byte_chain.h"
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

/// Calls `visit` once for each object that can be reached from the catalog, the document
/// information and `more`, nearest first. References to objects that do not exist are not followed.
/// Returns the lowest number above all visited objects that no reference names.
Result<uint32_t, RewriteError> visit_reachable_objects(
    const Reader& reader,
    const std::function<Result<void, RewriteError>(const FetchedObject&)>& visit,
    std::vector<Reference> more = {});

/// Takes the parts of a new file in order and remembers where each object begins.
class ObjectSink {
 public:
  /// `version` is "1.7".
  explicit ObjectSink(std::string_view version);

  void write_object(Reference id, std::string_view text);
  /// `dictionary` tells the /Length of `data`.
  void write_stream(Reference id, std::string_view dictionary, const SourceBytes& data);
  /// The cross-reference table and the trailer, which ends with the entries in `extra`.
  ByteChain finish(Reference root, std::optional<Reference> info, std::string_view extra) &&;

 private:
  struct Record {
    Reference id;
    uint64_t offset;
  };
  void begin(Reference id);

  ByteChain bytes_;
  std::vector<Record> records_;
};

}  // namespace pdf_editor::pdf::save
