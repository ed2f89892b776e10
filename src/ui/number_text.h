#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace ui {

/// "12.5", "3", "120": without zeros that say nothing.
std::string format_value(double value, unsigned decimals);

/// What somebody typed for a number: a decimal comma or point, and sums such as "12+4", "2*(3+4)".
/// "50%" is a part of `current`, and so is what begins with "*" or "/". None if it is no number.
std::optional<double> parse_value(std::string_view text, double current,
                                  std::string_view unit = {});

}  // namespace ui
