/*
 * Holds one table of languages for the whole process and answers questions about them by name. A
 * lookup first brings the name into its canonical form, then searches the table, and falls back to
 * the usual brackets and quotes if nothing is there. The table is built on first use, and adding a
 * language changes it for later lookups. It has no lock, so additions must not overlap with
 * lookups on other threads.
 */
#include "ui_base/input/languages.h"

#include <algorithm>
#include <map>
#include <string>

#include "foundation/lower_case.h"

namespace ui_base::input {
namespace {

constexpr std::string_view kBlank = " \t\r\n\v\f";

// Blanks at the end do not count: "if x: " still ends in a colon. Text of blanks alone gives
// false.
bool ends_in(std::string_view text, std::string_view characters) {
  size_t last = text.find_last_not_of(kBlank);
  return last != std::string_view::npos && characters.find(text[last]) != std::string_view::npos;
}

bool begins_with(std::string_view text, std::string_view characters) {
  size_t first = text.find_first_not_of(kBlank);
  return first != std::string_view::npos && characters.find(text[first]) != std::string_view::npos;
}

LanguageConfig usual() {
  LanguageConfig config;
  config.brackets = {{"(", ")"}, {"[", "]"}, {"{", "}"}};
  config.auto_close_pairs = {{"(", ")"}, {"[", "]"}, {"{", "}"}, {"\"", "\""}, {"'", "'"}};
  return config;
}

using Languages = std::map<std::string, LanguageConfig, std::less<>>;

Languages make_languages() {
  Languages all;
  // The empty entry matters: without it plain text would count as unknown and get the usual
  // brackets.
  all["text"] = {};
  all["json"].brackets = {{"{", "}"}, {"[", "]"}};
  all["json"].auto_close_pairs = {{"{", "}"}, {"[", "]"}, {"\"", "\""}};
  LanguageConfig& python = all["python"] = usual();
  python.increases_indent = [](std::string_view before) { return ends_in(before, "{([:"); };
  python.decreases_indent = [](std::string_view after) { return begins_with(after, "})]"); };
  return all;
}

Languages& languages() {
  static Languages all = make_languages();
  return all;
}

}  // namespace

void add_language(std::string name, LanguageConfig config) {
  languages().insert_or_assign(std::move(name), std::move(config));
}

std::string canonical_language_name(std::string_view name) {
  static constexpr std::pair<std::string_view, std::string_view> aliases[] = {
      {"sh", "bash"},       {"cs", "csharp"},
      {"c++", "cpp"},       {"scss", "css"},
      {"ex", "elixir"},     {"js", "javascript"},
      {"jsonc", "json"},    {"kt", "kotlin"},
      {"kts", "kotlin"},    {"ktm", "kotlin"},
      {"makefile", "make"}, {"md", "markdown"},
      {"mdx", "markdown"},  {"php3", "php"},
      {"php4", "php"},      {"php5", "php"},
      {"phtml", "php"},     {"protobuf", "proto"},
      {"py", "python"},     {"pyi", "python"},
      {"rb", "ruby"},       {"rs", "rust"},
      {"plain", "text"},    {"plaintext", "text"},
      {"txt", "text"},      {"ts", "typescript"},
      {"yml", "yaml"},      {"markdown-inline", "markdown_inline"}};
  // An exact name wins over the aliases, so a language added as "js" is found as itself and not as
  // "javascript".
  if (languages().contains(name)) return std::string(name);
  std::string lower = foundation::lower_case(name);
  auto alias = std::ranges::find(aliases, lower, [](const auto& it) { return it.first; });
  // "PY" becomes "py" and then "python"; a name without an alias comes back in lower case, whether
  // or not the table has it.
  return alias == std::end(aliases) ? lower : std::string(alias->second);
}

// The reference points into the table, whose nodes stay put when others are added. Replacing the
// same language changes what it shows.
const LanguageConfig& language_config(std::string_view name) {
  static const LanguageConfig other = usual();
  auto found = languages().find(canonical_language_name(name));
  return found == languages().end() ? other : found->second;
}

std::vector<CodeWord> code_words(std::string_view code, std::string_view language) {
  const LanguageConfig& known = language_config(language);
  return known.words ? known.words(code) : std::vector<CodeWord>();
}

}  // namespace ui_base::input
