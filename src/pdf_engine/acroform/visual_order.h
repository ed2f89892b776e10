#pragma once

#include <string>
#include <string_view>

namespace pdf_editor::pdf::acroform {

/// A line as its characters stand from left to right. Only text with letters of a script that runs
/// the other way differs.
struct VisualOrder {
  std::string text;
  std::string joined;  ///< the same with Arabic letters in the forms that they take in a word
};
VisualOrder visual_order(std::string_view line);

}  // namespace pdf_editor::pdf::acroform
