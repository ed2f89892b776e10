#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "pdf_engine/pdf/reader.h"

// Where the objects of a file lie: from its cross-reference sections, or found by searching.

namespace pdf_editor::pdf::xref {

using reader::XrefEntry;

class XrefTable {
 public:
  /// Above every number that a file on disk can reasonably use; keeps the table small.
  static constexpr uint32_t highest_number = 8'388'607;

  /// Kind None for a number that is not in the table.
  XrefEntry get(uint32_t number) const {
    return number < entries_.size() ? entries_[number] : XrefEntry{};
  }
  /// Keeps the entry that is there already: sections are read from the newest to the oldest.
  void add(uint32_t number, XrefEntry entry) {
    if (get(number).kind == XrefEntry::Kind::None) replace(number, entry);
  }
  void replace(uint32_t number, XrefEntry entry);
  /// One above the highest number in the table.
  uint32_t end() const { return static_cast<uint32_t>(entries_.size()); }

 private:
  std::vector<XrefEntry> entries_;
};

struct Xref {
  XrefTable table;
  Dictionary trailer;
  SourceBytes trailer_source;
  uint64_t startxref = 0;
  bool newest_is_stream = false;
  size_t sections = 0;
};

/// Follows the chain of sections from the last "startxref". `header_offset` is added to every
/// offset, for files with foreign bytes in front of the header.
Result<Xref, ReadError> read_xref(const SourceBytes& data, uint64_t header_offset);

struct FoundObjects {
  Xref xref;
  /// Object streams in the order of the file; their objects are not in the table yet.
  std::vector<Reference> object_streams;
  std::optional<Reference> catalog;  ///< the last dictionary with /Type /Catalog
};

/// Replaces the trailer by the dictionary in `text`.
void set_trailer(Xref& xref, std::string text);

/// Searches the whole file for objects and trailers; later ones win.
FoundObjects search_objects(const SourceBytes& data);

}  // namespace pdf_editor::pdf::xref
