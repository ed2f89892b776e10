#include "shell/ai/assistant_settings.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "shell/home.h"

namespace shell::ai {
namespace {

using Kind = AssistantStatus::Kind;

std::string text_of(const EditedSettings& edited) {
  if (!edited) return "error: " + edited.error();
  return edited->value_or("no change");
}

TEST(AssistantSettings, JsonKeepsWhatOthersWrote) {
  auto add = [](const char* text) {
    return text_of(edit_json_settings(text, "kelvo-pdf", "/opt/kelvo \"x\""));
  };
  auto remove = [](const std::string& text) {
    return text_of(edit_json_settings(text, "kelvo-pdf", std::nullopt));
  };
  const std::string entry = R"("kelvo-pdf": {"command":"/opt/kelvo \"x\"","args":["--mcp"]})";
  EXPECT_EQ(add(""), "{\n  \"mcpServers\": {\n    " + entry + "\n  }\n}\n");
  const std::string both = add(R"({"theme" : [1,
   {"a": "}, \" {"}],"mcpServers":{ "other":{"env" : { "KEY":"s" }}, "kelvo-pdf":{"old":1}}, "x":1.50})");
  EXPECT_EQ(both, R"({
  "theme": [1,
   {"a": "}, \" {"}],
  "mcpServers": {
    "other": {"env" : { "KEY":"s" }},
    )" + entry + R"(
  },
  "x": 1.50
}
)");
  EXPECT_EQ(add(both.c_str()), both);
  EXPECT_EQ(remove(remove(both)), "no change");
  EXPECT_EQ(remove(R"({"mcpServers":{"kelvo-pdf":1}})"), "{\n  \"mcpServers\": {}\n}\n");
  EXPECT_EQ(remove(R"({"a":1})"), "no change");
  EXPECT_EQ(add(R"({"mcpServers":null})"), "error: \"mcpServers\" is not an object");
  EXPECT_EQ(add(R"({"mcpServers":1,"mcpServers":{}})"),
            "{\n  \"mcpServers\": 1,\n  \"mcpServers\": {\n    " + entry + "\n  }\n}\n");
  EXPECT_TRUE(add("[1]").starts_with("error: not valid JSON settings ("));
  EXPECT_TRUE(add("{} x").starts_with("error: not valid JSON settings ("));
}

TEST(AssistantSettings, TomlKeepsCommentsAndLayout) {
  auto edit = [](const std::string& text, std::optional<std::string> program) {
    return text_of(edit_toml_settings(text, "kelvo-pdf", program));
  };
  const std::string entry =
      "[mcp_servers.kelvo-pdf]\ncommand = '/opt/kelvo'\nargs = [\"--mcp\"]\n"
      "tool_timeout_sec = 900\n";
  EXPECT_EQ(edit("", "/opt/kelvo"), entry);
  const std::string others = R"(# mine
model = "o5"  # the best

[mcp_servers.other]
command = "x"
note = """
[mcp_servers.kelvo-pdf]
"""
)";
  const std::string both = others + "\n" + entry;
  EXPECT_EQ(edit(others, "/opt/kelvo"), both);
  EXPECT_EQ(edit(both, "/opt/kelvo"), both);
  EXPECT_EQ(edit("# mine\r\n[a]\r\n", "/opt/kelvo"), "# mine\n[a]\n\n" + entry);
  EXPECT_EQ(edit(both, std::nullopt), others + "\n");
  EXPECT_EQ(edit(others, std::nullopt), "no change");
  // Written by hand, in the middle of the file
  const std::string inside =
      "[mcp_servers.kelvo-pdf]\ncommand = \"old\"\nargs = [\n  \"--mcp\",\n]\n"
      "[mcp_servers.kelvo-pdf.env]\nA = \"1\"\n# about b\n[b]\nc = 1\n";
  EXPECT_EQ(edit(inside, std::nullopt), "# about b\n[b]\nc = 1\n");
  EXPECT_EQ(edit("[mcp_servers]\nkelvo-pdf = { command = \"old\" }\na = { command = \"b\" }\n",
                 std::nullopt),
            "[mcp_servers]\na = { command = \"b\" }\n");
  const std::string inlined = edit("mcp_servers = { a = { command = \"b\" } }\nx = 1\n", "/k");
  EXPECT_EQ(program_in_toml(inlined, "kelvo-pdf").value(), "/k") << inlined;
  EXPECT_EQ(program_in_toml(inlined, "a").value(), "b");
  EXPECT_EQ(edit("mcp_servers = 3\n", "/k"), "error: \"mcp_servers\" is not a table");
  EXPECT_TRUE(edit("a = \n", "/k").starts_with("error: not valid TOML settings ("));
}

class AssistantFiles : public HomeTest {
 protected:
  AssistantFiles() { setenv("XDG_CONFIG_HOME", (home_ / "config").c_str(), 1); }
};

TEST_F(AssistantFiles, AreSetUpAndLeftAsTheyWere) {
  const ServerEntry entry{"kelvo-pdf", "/proc/self/exe"};
  EXPECT_EQ(status_of(Assistant::ClaudeDesktop, entry).kind, Kind::NotFound);
  const auto file = settings_file(Assistant::ClaudeDesktop);
  std::filesystem::create_directories(file.parent_path());
  EXPECT_EQ(status_of(Assistant::ClaudeDesktop, entry).kind, Kind::NotSetUp);
  std::ofstream(file) << R"({"secret":"s"})";
  std::filesystem::permissions(
      file, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
  ASSERT_TRUE(set_up(Assistant::ClaudeDesktop, entry));
  EXPECT_EQ(status_of(Assistant::ClaudeDesktop, entry).kind, Kind::SetUp);
  EXPECT_EQ(status_of(Assistant::ClaudeDesktop, {"kelvo-pdf", "/opt/k"}).kind,
            Kind::SetUpElsewhere);
  for (const auto& it : std::filesystem::directory_iterator(file.parent_path()))
    EXPECT_EQ(it.status().permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write)
        << it.path();
  EXPECT_TRUE(std::filesystem::exists(file.string() + ".kelvo-pdf.bak"));
  std::ofstream(file) << "{";
  EXPECT_EQ(status_of(Assistant::ClaudeDesktop, entry).kind, Kind::Unreadable);
  EXPECT_FALSE(remove(Assistant::ClaudeDesktop, entry));
}

}  // namespace
}  // namespace shell::ai
