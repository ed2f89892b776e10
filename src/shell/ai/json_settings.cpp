#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "foundation/json.h"
#include "shell/ai/assistant_settings.h"

namespace shell::ai {

using foundation::write_json;

namespace {

constexpr const char* servers_key = "mcpServers";

/// An object whose values stay as they were written.
struct RawObject {
  struct Member {
    std::string name, value;
  };
  std::vector<Member> members;

  /// `text` must be a JSON object.
  static RawObject read(std::string_view text);

  /// Of members with one name the last counts, as for everybody who reads the file.
  Member* find(const std::string& name) {
    const auto found = std::find_if(members.rbegin(), members.rend(),
                                    [&](const Member& it) { return it.name == name; });
    return found == members.rend() ? nullptr : &*found;
  }
  void set(const std::string& name, std::string value) {
    if (Member* member = find(name))
      member->value = std::move(value);
    else
      members.push_back({name, std::move(value)});
  }
  std::string text(size_t depth) const {
    if (members.empty()) return "{}";
    const std::string indent(depth + 2, ' ');
    std::string lines;
    for (const Member& member : members)
      lines += fmt::format("{}{}{}: {}", lines.empty() ? "" : ",\n", indent,
                           write_json(member.name), member.value);
    return fmt::format("{{\n{}\n{}}}", lines, std::string(depth, ' '));
  }
};

/// Behind the string or value that begins at `at`; brackets are skipped with what is in them.
size_t end_of_value(std::string_view text, size_t at) {
  int depth = 0;
  for (bool in_string = false; at < text.size(); ++at) {
    const char c = text[at];
    if (in_string) {
      if (c == '\\') ++at;
      in_string = c != '"';
      if (!in_string && depth == 0) return at + 1;
    } else if (c == '"') {
      in_string = true;
    } else if (c == '{' || c == '[') {
      ++depth;
    } else if (c == '}' || c == ']') {
      if (depth == 0) return at;
      if (--depth == 0) return at + 1;
    } else if (depth == 0 && (c == ',' || c == ':')) {
      return at;
    }
  }
  return at;
}

RawObject RawObject::read(std::string_view text) {
  constexpr std::string_view blanks = " \t\r\n";
  RawObject object;
  size_t at = text.find('{') + 1;
  while ((at = text.find_first_not_of(" \t\r\n,", at)) < text.size() && text[at] != '}') {
    const size_t name_end = end_of_value(text, at);
    const auto name = foundation::parse_json(text.substr(at, name_end - at));
    at = text.find_first_not_of(blanks, text.find(':', name_end) + 1);
    const size_t end = end_of_value(text, at);
    std::string_view value = text.substr(at, end - at);
    value = value.substr(0, value.find_last_not_of(blanks) + 1);
    object.members.push_back({name->get<std::string>(), std::string(value)});
    at = end;
  }
  return object;
}

/// The whole file as an object; an empty one counts as one without members.
Result<Json, std::string> parse(const std::string& text) {
  if (text.find_first_not_of(" \t\r\n") == std::string::npos) return Json::object();
  auto json = foundation::parse_json(text);
  if (!json) return Err(fmt::format("not valid JSON settings ({})", json.error().message));
  if (!json->is_object()) return Err(std::string("not valid JSON settings (not an object)"));
  if (json->contains(servers_key) && !(*json)[servers_key].is_object())
    return Err(fmt::format("\"{}\" is not an object", servers_key));
  return std::move(*json);
}

}  // namespace

EditedSettings edit_json_settings(const std::string& text, const std::string& name,
                                  const std::optional<std::string>& program) {
  const Json json = TRY(parse(text));
  RawObject file = json.empty() ? RawObject() : RawObject::read(text);
  const RawObject::Member* present = file.find(servers_key);
  RawObject servers = present ? RawObject::read(present->value) : RawObject();
  if (program) {
    const Json entry = {{"command", *program}, {"args", Json::array({"--mcp"})}};
    servers.set(name, write_json(entry));
  } else if (std::erase_if(servers.members, [&](const auto& it) { return it.name == name; }) == 0) {
    return std::nullopt;
  }
  file.set(servers_key, servers.text(2));
  return file.text(0) + "\n";
}

NamedProgram program_in_json(const std::string& text, const std::string& name) {
  const Json json = TRY(parse(text));
  const Json servers = json.value(servers_key, Json::object());
  const Json entry = servers.value(name, Json());
  const Json command = entry.is_object() ? entry.value("command", Json()) : Json();
  return command.is_string() ? std::optional(command.get<std::string>()) : std::nullopt;
}

}  // namespace shell::ai
