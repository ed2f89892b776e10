#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace pdf_editor::pdf::acroform {

/// What a field shows for its value. Many fields carry a small script that makes an amount or a
/// date of it. No script is ever run: the calls that nearly all of them consist of are known. Where
/// that does not apply, the value itself is shown.
std::string display_text(std::string_view value, std::string_view format_script);

/// What a field keeps of a typed amount: no marks between thousands. Other programs, and the sums
/// of the form itself, take them for the decimal mark: "12 500" and "12.500" for 12.5.
/// "27%" is kept as 0.27, which the format of a percentage shows as 27%.
std::string amount_to_keep(std::string_view typed, std::string_view format_script);

/// The value of a field as people type it: "12.375" is "12,375" where that is the decimal mark. Its
/// point would be taken for a mark between thousands.
std::string value_to_type(std::string_view kept, std::string_view format_script);

/// The arguments of the first call of `function`, as written and without blanks around them;
/// nothing when it is not called.
std::optional<std::vector<std::string>> script_call_args(std::string_view script,
                                                         std::string_view function);

/// The digits of a number, without its sign. `style` is the one of the format scripts: 0 1,234.50;
/// 1 1234.50; 2 1.234,50; 3 1234,50; 4 1'234.50.
std::string format_amount(double value, int64_t decimals, int64_t style);

/// A date, written as `pattern` says: "d mmm yyyy". Nothing for a value that is none.
std::optional<std::string> format_date(std::string_view value, std::string_view pattern);

}  // namespace pdf_editor::pdf::acroform
