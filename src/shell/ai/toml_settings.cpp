#define TOML_HEADER_ONLY 1
#define TOML_EXCEPTIONS 0
#include <fmt/format.h>
#include <toml++/toml.h>

#include <algorithm>
#include <sstream>
#include <vector>

#include "shell/ai/assistant_settings.h"

// The library tells where things stand, but writes a file without its comments and its layout. So
// lines are taken out and added, and the library checks that nothing else has changed.

namespace shell::ai {

namespace {

constexpr std::string_view servers_key = "mcp_servers";
constexpr int64_t longest_call = 900;  // seconds

struct Lines {
  uint32_t first, last;  ///< from 1
};

/// Where a table's keys and headers stand. Each has lines of its own, except in inline tables.
void collect_lines(const toml::table& table, std::vector<Lines>& lines) {
  if (const auto& header = table.source(); header.begin.line > 0)
    lines.push_back({header.begin.line, std::max(header.begin.line, header.end.line)});
  if (table.is_inline()) return;
  for (const auto& [key, value] : table) {
    if (const toml::table* inside = value.as_table())
      collect_lines(*inside, lines);
    else
      lines.push_back({key.source().begin.line, value.source().end.line});
  }
}

std::string without_lines(const std::string& text, const std::vector<Lines>& gone) {
  std::istringstream lines(text);
  std::string kept, line;
  for (uint32_t number = 1; std::getline(lines, line); ++number)
    if (std::ranges::none_of(
            gone, [&](const Lines& it) { return it.first <= number && number <= it.last; }))
      kept += line + "\n";
  return kept;
}

toml::table new_entry(const std::string& program) {
  return toml::table{
      {"command", program}, {"args", toml::array{"--mcp"}}, {"tool_timeout_sec", longest_call}};
}

std::string quoted(const std::string& text) {
  std::ostringstream stream;
  stream << toml::toml_formatter(toml::value<std::string>(text),
                                 toml::format_flags::allow_literal_strings);
  return stream.str();
}

std::string entry_text(const std::string& name, const std::string& program) {
  return fmt::format("[{}.{}]\ncommand = {}\nargs = [\"--mcp\"]\ntool_timeout_sec = {}\n",
                     servers_key, name, quoted(program), longest_call);
}

Result<toml::table, std::string> parse(const std::string& text) {
  toml::parse_result parsed = toml::parse(text);
  if (!parsed)
    return Err(fmt::format("not valid TOML settings ({})", parsed.error().description()));
  toml::table file = std::move(parsed).table();
  if (file.contains(servers_key) && !file[servers_key].is_table())
    return Err(fmt::format("\"{}\" is not a table", servers_key));
  return file;
}

/// "mcp_servers = { ... }" on a line of its own.
std::string with_inline_entry(const std::string& text, toml::table& file, const std::string& name,
                              const std::optional<std::string>& program) {
  toml::table& servers = *file[servers_key].as_table();
  const Lines old = {servers.source().begin.line, servers.source().end.line};
  servers.erase(name);
  if (program) {
    toml::table entry = new_entry(*program);
    entry.is_inline(true);
    servers.insert(name, std::move(entry));
  }
  std::ostringstream line;
  line << toml::table{{servers_key, servers}};
  std::istringstream lines(text);
  std::string changed, next;
  for (uint32_t number = 1; std::getline(lines, next); ++number) {
    if (number == old.first) changed += line.str() + "\n";
    if (number < old.first || number > old.last) changed += next + "\n";
  }
  return changed;
}

/// Everything but the entry.
toml::table others(toml::table file, const std::string& name) {
  toml::table* servers = file[servers_key].as_table();
  if (!servers) return file;
  servers->erase(name);
  if (servers->empty()) file.erase(servers_key);
  return file;
}

}  // namespace

EditedSettings edit_toml_settings(const std::string& written, const std::string& name,
                                  const std::optional<std::string>& program) {
  std::string text = written;
  std::erase(text, '\r');  // or the file would have two kinds of line ends
  toml::table file = TRY(parse(text));
  const toml::table before = others(file, name);
  const toml::table* servers = file[servers_key].as_table();
  const toml::node* present = servers ? servers->get(name) : nullptr;
  if (!program && !present) return std::nullopt;

  std::string changed = text;
  if (servers && servers->is_inline()) {
    changed = with_inline_entry(text, file, name, program);
  } else {
    std::vector<Lines> old;
    if (present && present->is_table()) collect_lines(*present->as_table(), old);
    if (present && !present->is_table())
      old.push_back({present->source().begin.line, present->source().end.line});
    if (!old.empty()) changed = without_lines(text, old);
    if (program) {
      changed.erase(changed.find_last_not_of(" \t\r\n") + 1);
      if (!changed.empty()) changed += "\n\n";
      changed += entry_text(name, *program);
    }
  }

  auto after = parse(changed);
  const bool is_right =
      after && others(*after, name) == before &&
      (program ? (*after)[servers_key][name].as_table() != nullptr &&
                     *(*after)[servers_key][name].as_table() == new_entry(*program)
               : !(*after)[servers_key][name]);
  if (!is_right)
    return Err(std::string("the settings are written in a way that cannot be changed"));
  return changed;
}

NamedProgram program_in_toml(const std::string& text, const std::string& name) {
  const toml::table file = TRY(parse(text));
  return file[servers_key][name]["command"].value<std::string>();
}

}  // namespace shell::ai
