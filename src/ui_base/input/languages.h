#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace ui_base::input {

/// What the code editor knows of a language.
struct LanguageConfig {
  struct BracketPair {
    std::string_view open, close;
  };
  /// A line that ends in an opening one indents the next.
  std::vector<BracketPair> brackets;
  /// Closed as soon as they are typed, if nothing but space or one of these characters follows.
  std::vector<BracketPair> auto_close_pairs;
  std::string_view auto_close_before = ";:.,=}])>";
  /// In place of the brackets: whether a line that goes so far indents the next.
  bool (*increases_indent)(std::string_view before) = nullptr;
  /// Whether a line that begins so stands further out.
  bool (*decreases_indent)(std::string_view after) = nullptr;
};

/// The usual name of a language: "python" for "py", "json" for "jsonc". In lower case.
std::string canonical_language_name(std::string_view name);

/// By name in any case, or an abbreviation such as "py". Unknown ones have the usual brackets.
const LanguageConfig& language_config(std::string_view name);

}  // namespace ui_base::input
