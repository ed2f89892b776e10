#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/result.h"
#include "pdf_engine/pdf/object.h"
#include "pdf_engine/pdf/read_error.h"
#include "pdf_engine/pdf/security.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::pdf::reader {

/// Where an object lies.
struct XrefEntry {
  enum class Kind : uint8_t { None, Free, InUse, Compressed };
  Kind kind = Kind::None;
  uint16_t generation = 0;
  uint32_t stream = 0;  ///< Compressed: the object stream that holds it
  uint64_t offset = 0;  ///< InUse: of "12 0 obj"
};

/// An object with the bytes that it was read from: the file, or an unpacked object stream.
struct FetchedObject {
  Reference id;
  Object value;  ///< strings are decrypted
  Span span;     ///< of the value in `source`; a stream's data is not part of it
  SourceBytes source;
  bool in_object_stream = false;  ///< all of it is in the clear there
  bool is_stream = false;         ///< `value` is the dictionary of a stream
  bool malformed = false;         ///< the value could only be guessed: its text must not be copied

  const Dictionary* dictionary() const { return value.dictionary(); }
  /// The source text, which is still encrypted in an encrypted file.
  std::string_view text() const { return source.text(span); }
  std::string_view text(Span part) const { return source.text(part); }
};

enum class Strings { Decrypt, LeaveEncrypted };

struct OpenOptions {
  std::string password;
  /// LeaveEncrypted also opens a protected file whose password is unknown; its strings and streams
  /// stay as they are, and objects inside encrypted object streams cannot be read.
  Strings strings = Strings::Decrypt;
};

/// Reads the objects of one PDF file, each when it is asked for. Damaged files are repaired in
/// memory as far as possible; the bytes never change. A reader belongs to one thread at a time.
class Reader {
 public:
  static Result<Reader, ReadError> open(SourceBytes data, OpenOptions options = {});
  Reader(Reader&&) noexcept;
  Reader& operator=(Reader&&) noexcept;
  ~Reader();

  /// The file, or what it was before it was sent as text.
  const SourceBytes& data() const;
  /// Of the newest cross-reference section; its spans count in `trailer_source`.
  const Dictionary& trailer() const;
  const SourceBytes& trailer_source() const;
  /// One above the highest object number: /Size, or more when /Size is too small.
  uint32_t size() const;
  /// One above the highest number that the cross-reference data lists.
  uint32_t listed_objects() const;
  /// The offset of the newest cross-reference section, for the /Prev of an appended one.
  uint64_t startxref() const;
  bool newest_is_stream() const;
  size_t section_count() const;
  /// True when the cross-reference data was damaged and the file was searched for its objects.
  bool was_repaired() const;
  /// True when objects stand somewhere else than the cross-reference data says. Others take them
  /// for lost.
  bool has_misplaced_objects() const;
  /// "1.7": the header's, or the catalog's when that is higher.
  std::string version() const;

  const security::SecurityHandler& security() const;
  bool is_encrypted() const;  ///< there is an /Encrypt dictionary, whatever the password

  std::optional<XrefEntry> entry(uint32_t number) const;
  /// Every object that is not free, in ascending order.
  std::vector<Reference> live_object_ids() const;

  Result<FetchedObject, ReadError> get_object(Reference id) const;
  Result<FetchedObject, ReadError> catalog() const;

  /// Follows a reference, and references to references, to the value; null when it is missing. Any
  /// other value is copied.
  Object resolve(const Object& value) const;
  /// The value of `key`, resolved; null when it is absent.
  Object resolve(const Dictionary& dictionary, std::string_view key) const;
  std::optional<Dictionary> resolve_dictionary(const Object& value) const;

  /// The raw data of a stream inside `object.source`: /Length when it is right, otherwise up to
  /// "endstream".
  Result<Span, ReadError> stream_span(const FetchedObject& object) const;
  /// True when the stream names a cipher of its own, which is none: also a protected file stores it
  /// as it is.
  bool is_exempt_from_encryption(const FetchedObject& object) const;
  /// That data, decrypted. It shares the file's buffer when nothing had to be decrypted.
  Result<SourceBytes, ReadError> raw_stream(const FetchedObject& object) const;
  /// The data after its filters. Fails when a picture filter remains; see decode_stream.
  Result<SourceBytes, ReadError> stream_data(const FetchedObject& object) const;

  struct Decoded {
    SourceBytes data;
    std::string picture_filter;  ///< "DCTDecode" when `data` is a JPEG picture; often empty
    Object picture_parameters;   ///< the /DecodeParms of that filter, or null
    bool damaged = false;        ///< only the beginning could be unpacked
  };
  Result<Decoded, ReadError> decode_stream(const FetchedObject& object) const;

 private:
  struct State;
  explicit Reader(std::unique_ptr<State> state);
  std::unique_ptr<State> state_;
};

}  // namespace pdf_editor::pdf::reader

namespace pdf_editor::pdf {
using reader::FetchedObject;
using reader::Reader;
}  // namespace pdf_editor::pdf
