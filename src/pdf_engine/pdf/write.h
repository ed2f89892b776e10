#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/pdf/object.h"

// How single values are written.

namespace pdf_editor::pdf::write {

/// "/" and the name with its escapes, from decoded bytes. A name taken from a file is copied as it
/// stands instead: it has its escapes already.
std::string write_name(std::string_view decoded);

/// At most three decimals, no exponent: 1, 0.5, 12.346. What is not finite becomes 0.
std::string fmt_number(float value);
/// The same with a chosen number of decimals, for positions that need more.
std::string fmt_number(double value, int decimals);

/// The whole value, for one whose source text cannot be copied. Strings become "<...>".
/// What is nested too deep to be read again becomes null.
std::string write_value(const Object& value, int depth = 0);

/// "0.5 12 3 ", for an operator to follow.
std::string numbers(std::initializer_list<float> values);
/// "[0.5 12 3]"
std::string write_numbers(std::span<const double> numbers, int decimals);

/// "12 0 R"
std::string write_reference(Reference id);
/// "[12 0 R 13 0 R]"
std::string write_references(const std::vector<Reference>& ids);

/// Adds "7 0 R" before the last "]" of an array's text; nothing when there is none.
std::optional<std::string> append_reference(std::string_view array_text, uint32_t number);

}  // namespace pdf_editor::pdf::write

namespace pdf_editor::pdf::date {

/// D:19700101020000+02'00'
std::string format_pdf_date(int64_t unix_seconds, int32_t offset_minutes);

/// Seconds since 1970; missing parts count as their lowest value, a missing zone as UTC.
std::optional<int64_t> parse_pdf_date(std::string_view text, int32_t* offset_minutes = nullptr);

}  // namespace pdf_editor::pdf::date
