#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/shared_string.h"

namespace ui_base::input {

/// A word of source text and what it is, such as "keyword": the theme has colours for these, see
/// `theme::SyntaxColors`.
struct CodeWord {
  size_t start = 0, end = 0;
  SharedString kind;
};

/// What the code editor knows of a language.
struct LanguageConfig {
  struct BracketPair {
    std::string open, close;
  };
  /// A line that ends in an opening one indents the next.
  std::vector<BracketPair> brackets;
  /// Closed as soon as they are typed, if nothing but space or one of these characters follows.
  std::vector<BracketPair> auto_close_pairs;
  std::string auto_close_before = ";:.,=}])>";
  /// In place of the brackets: whether a line that goes so far indents the next.
  bool (*increases_indent)(std::string_view before) = nullptr;
  /// Whether a line that begins so stands further out.
  bool (*decreases_indent)(std::string_view after) = nullptr;
  /// Finds the words that have colours, sorted; on any thread.
  std::function<std::vector<CodeWord>(std::string_view code)> words = {};
};

/// Adds a language for editors and for code in texts, under exactly this name, or replaces it.
void add_language(std::string name, LanguageConfig config);

/// The usual name of a language: "python" for "py", "json" for "jsonc". In lower case, unless one
/// was added under the very name.
std::string canonical_language_name(std::string_view name);

/// By name in any case, or an abbreviation such as "py". Unknown ones have the usual brackets.
const LanguageConfig& language_config(std::string_view name);

std::vector<CodeWord> code_words(std::string_view code, std::string_view language);

}  // namespace ui_base::input
