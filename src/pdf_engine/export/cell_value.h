#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace pdf_editor::exports {

/// What a person would type for a text into a spreadsheet.
struct CellValue {
  enum class Kind : uint8_t { Empty, Text, Number, Date };
  Kind kind = Kind::Empty;
  std::string text;    ///< of a Text, without blanks around it
  double number = 0;   ///< a Date counts days as spreadsheets do
  std::string format;  ///< that shows the number as it was printed

  bool is_typed() const { return kind == Kind::Number || kind == Kind::Date; }
};

CellValue cell_value(std::string_view text, bool decimal_comma);

/// Whether "1,234" is a little more than one, by all the numbers of a table. A tie says yes.
bool uses_decimal_comma(std::span<const std::vector<std::string>> rows);

}  // namespace pdf_editor::exports
