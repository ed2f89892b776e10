#pragma once

#include <optional>
#include <vector>

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/pdf/stream_filter.h"

// Streams packed anew, without loss. A reader belongs to one thread; what it hands out here can be
// worked on by any other.

namespace pdf_editor::pdf::save {

struct StoredStream {
  Object dictionary;
  SourceBytes data;  ///< as stored
  /// Nothing when the filters cannot be read.
  std::optional<std::vector<StreamFilter>> filters;

  static Result<StoredStream, ReadError> read(const Reader& reader, const FetchedObject& stream);
  bool is_type(std::string_view key, std::string_view name) const;
};

/// What a stream becomes: its new data, and entries of its dictionary that change with it. Whoever
/// writes it adds the /Length.
struct NewStream {
  std::vector<edit::EntryEdit> entries;
  SourceBytes data;
  /// Others refer to it under another key from now on, as to a font in another format.
  struct NewKey {
    std::string_view old_key, new_key;
  };
  std::optional<NewKey> new_key = {};
};

/// Rows of samples, as a picture has them.
struct Rows {
  size_t columns, colors, bits;
  size_t bytes() const { return (columns * colors * bits + 7) / 8; }
};
/// The shortest form of plain data, with the entries that say how it is packed. Rows are also tried
/// with what PNG files do. What would clearly stay larger than `to_beat` is not worth much time.
NewStream pack(SourceBytes plain, std::optional<Rows> rows = {}, size_t to_beat = SIZE_MAX);

/// The same stream in fewer bytes, its dictionary included; nothing when it stays as it is.
std::optional<NewStream> pack_anew(const StoredStream& stream);

}  // namespace pdf_editor::pdf::save
