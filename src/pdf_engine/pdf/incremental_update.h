#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/object_text.h"
#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::pdf::update {

struct AppendedUpdate {
  ByteChain bytes;                        ///< the old file as it was, then the update
  std::map<Reference, uint64_t> offsets;  ///< where each written object begins ("12 0 obj")
};

/// Collects new and changed objects and writes them after the unchanged bytes of a file, with a
/// cross-reference section of the same kind as the file's newest one. Where the file's own sections
/// are damaged, the new one lists every object: that repairs the file. An encrypted document stays
/// encrypted with the same key. The reader must outlive the update.
class IncrementalUpdate {
 public:
  /// Fails for a protected file that was not unlocked, and for a damaged one with other bytes in
  /// front of its header: readers disagree from where offsets count there.
  static Result<IncrementalUpdate, ReadError> open(const Reader& reader);

  /// A number that no object of the file has.
  Reference new_object();

  /// The whole text of an object, ready to be written: its strings are encrypted. Giving an object
  /// again replaces its text.
  void write_object(Reference id, ByteChain text);
  void write_object(Reference id, std::string text) {
    write_object(id, ByteChain(std::move(text)));
  }

  /// An existing object with some of its source bytes replaced; strings in the new text are
  /// encrypted. Unlike `write_object` with the edited source text, this also encrypts the strings
  /// that an object stream held in the clear. False when the edits overlap, and for a stream.
  [[nodiscard]] bool write_edited(const FetchedObject& object, std::vector<edit::ByteEdit> edits);

  void add_object(Reference id, const ObjectText& text,
                  std::span<const Reference> new_objects = {});
  Reference add_object(const ObjectText& text, std::span<const Reference> new_objects = {});
  /// `entries` are those of the stream's dictionary without its brackets and without /Length.
  void add_stream(Reference id, const ObjectText& entries, const SourceBytes& data,
                  std::span<const Reference> new_objects = {});
  Reference add_stream(const ObjectText& entries, const SourceBytes& data);

  // Changes to the dictionary of an existing object, or of one written before. They apply in
  // `finish`; the first change of a path counts. Streams cannot be changed this way.
  void set_value(Reference id, edit::KeyPath path, const ObjectText& value);
  void remove_value(Reference id, edit::KeyPath path);
  /// The complete array, each item as written: "12 0 R".
  void set_array(Reference id, edit::KeyPath path, const std::vector<std::string>& items);

  /// Names the document information dictionary, for a file that has none.
  void set_info(Reference id) { info_ = id; }

  /// The source text of an entry's value, as it may be written back into the same object.
  std::optional<std::string> raw_entry_text(Reference id, std::string_view key) const;
  /// An existing object's whole text, its stream included, as it may be written back under the same
  /// number; nothing when there is no such object.
  std::optional<ByteChain> copy_object_verbatim(Reference id) const;

  const Reader& reader() const { return *reader_; }
  /// The objects given so far as whole texts.
  const std::map<Reference, ByteChain>& written_objects() const { return objects_; }
  bool empty() const { return objects_.empty() && edits_.empty() && !info_; }

  Result<AppendedUpdate, ReadError> finish() &&;
  /// The whole new file, in the room behind the old one's bytes where there is any: that costs no
  /// more than the update.
  Result<SourceBytes, ReadError> append() &&;

  /// Where an object lies; without an offset, a number that no object has.
  struct Entry {
    Reference id;
    uint64_t offset;
  };

 private:
  /// What stands behind the old bytes, which ends at `start`.
  Result<AppendedUpdate, ReadError> write(uint64_t start);
  bool needs_all_objects() const;
  std::vector<Entry> entries_of_old_objects();

  explicit IncrementalUpdate(const Reader& reader);
  std::optional<std::string> stored_text(const FetchedObject& object,
                                         std::vector<edit::ByteEdit> edits) const;
  Result<std::string, ReadError> text_to_edit(Reference id);

  const Reader* reader_;
  uint32_t next_object_number_;
  std::map<Reference, ByteChain> objects_;
  std::map<Reference, std::vector<edit::PathEdit>> edits_;
  std::optional<Reference> info_;
};

/// "<< entries /Length n >> stream ... endstream", encrypted for `id`.
ByteChain write_stream_object(const security::SecurityHandler& security, Reference id,
                              const ObjectText& entries, const SourceBytes& data,
                              std::span<const Reference> new_objects = {});

}  // namespace pdf_editor::pdf::update
