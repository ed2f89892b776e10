#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace pdf_editor::pdf {

/// Why a file, or one object of it, cannot be read.
struct ReadError {
  enum class Kind {
    NotAPdf,   ///< nothing in the file looks like a PDF document
    Damaged,   ///< broken beyond repair
    Missing,   ///< there is no such object, or it is free
    Password,  ///< the password does not open the file
    Unsupported,
    TooLarge,  ///< the data grows beyond all measure when unpacked
  };
  Kind kind = Kind::Damaged;
  std::string_view problem;  ///< a literal: "the page tree has no pages"
  uint32_t object = 0;       ///< 0 when no object is meant
  uint64_t offset = 0;       ///< 0 when no place is meant

  /// "object 12 at offset 3456: the value cannot be read"
  std::string message() const;
};

}  // namespace pdf_editor::pdf
