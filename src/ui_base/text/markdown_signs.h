#pragma once

#include <string>
#include <string_view>

#include "foundation/function_ref.h"

// The Markdown parser knows no formulas and no expressions. These functions keep them from it:
// bytes and lines stay where they are, so that places in the text stay right.

namespace ui_base::text {

inline constexpr std::string_view kFormula = "$$";

std::string_view trimmed_line(std::string_view text, size_t start);
/// Formulas between lines of "$$" become code.
std::string with_fenced_formulas(std::string_view text);

/// What stands between dollar signs in a line stays as it was written, if `is_formula` says so, and
/// what stands in braces if there are expressions.
std::string with_kept_signs(std::string text, bool has_expressions,
                            FunctionRef<bool(std::string_view)> is_formula);
/// A text that the parser gives back; it may be missing.
std::string written(const char* text);

/// Behind the brace that closes the one at `start`; 0 if none does before a blank line.
size_t end_of_expression(std::string_view text, size_t start);

}  // namespace ui_base::text
