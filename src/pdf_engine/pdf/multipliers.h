#pragma once

#include <unordered_map>

#include "pdf_engine/pdf/reader.h"

// What is small in the file and takes gigabytes as soon as PDFium has loaded it.

namespace pdf_editor::pdf {

/// Looks at the objects that a page needs, one after another.
class Multipliers {
 public:
  explicit Multipliers(const Reader& reader) : reader_(reader) {}

  void begin_page() { fonts_ = 0; }
  /// Whether this one is too much, by itself or with those before it.
  bool is_too_much(const FetchedObject& object);

 private:
  uint64_t parts_of(const Object& value, const char* key, int depth = 0);
  bool has_endless_meaning(const Object& map);
  uint64_t size_of_font(const Object& file);

  const Reader& reader_;
  std::unordered_map<Reference, uint64_t> parts_;
  std::unordered_map<Reference, std::pair<uint64_t, uint64_t>> font_files_;  // times met, size
  uint64_t fonts_ = 0;  ///< their data, on this page
};

/// A path to which drawing is cut is kept once more for each one inside of it, and so are the marks
/// around content.
bool has_endless_nesting(std::string_view content);

}  // namespace pdf_editor::pdf
