#pragma once

#include <algorithm>
#include <optional>
#include <string_view>

#include "pdf_engine/pdf/object.h"

// The syntax of single PDF values. These functions never repair and never follow references; they
// work on a borrowed buffer and allocate only what they return.

namespace pdf_editor::pdf::parse {

enum class Syntax {
  Strict,
  /// For objects that are not well-formed: what makes no sense is skipped, a missing value is null,
  /// and a container that never closes ends before "endobj".
  Forgiving,
};

struct Cursor {
  std::string_view buffer;
  size_t position = 0;
  Syntax syntax = Syntax::Strict;
  bool keeps_line_ends = false;  ///< in strings: elsewhere each is a line feed

  bool at_end() const { return position >= buffer.size(); }
  std::string_view rest() const { return buffer.substr(std::min(position, buffer.size())); }
};

bool is_space(char byte);
bool is_delimiter(char byte);  ///< white space included

/// Skips white space and comments.
void skip_space(Cursor& cursor);

/// The run of bytes up to the next delimiter, possibly empty. Does not skip white space first.
std::string_view read_token(Cursor& cursor);

/// A number of digits alone, after white space. The token is used up even when it is none.
std::optional<uint64_t> read_unsigned(Cursor& cursor);

/// True when the next token is "obj".
bool expect_obj(Cursor& cursor);

/// "12 0 obj": the object's number and generation, or nothing.
std::optional<Reference> read_object_header(Cursor& cursor);

/// Containers may be nested this deep.
inline constexpr int max_depth = 64;

/// One value after white space; nothing when there is no well-formed one. On success the cursor
/// stands just past it.
std::optional<Spanned> parse_value(Cursor& cursor, int depth = 0);

/// The same; what is not well-formed is read again with Syntax::Forgiving.
std::optional<Spanned> parse_damaged_value(Cursor& cursor);

}  // namespace pdf_editor::pdf::parse
