#include "pdf_editor/mcp/server.h"

#include <gmock/gmock.h>

#include <atomic>

namespace pdf_editor::mcp {
namespace {

using testing::HasSubstr;

/// An assistant, and an application that answers each call with its tool and arguments.
class McpTest : public testing::Test {
 protected:
  McpTest() : server({"kelvo-pdf", "Kelvo PDF", "app.kelvo.pdf", "1.0"}, connection()) {}

  Server::Connection connection() {
    return {.write =
                [this](const std::string& line) {
                  std::lock_guard lock(mutex);
                  lines.push_back(line);
                },
            .call =
                [](const std::string& client, const ai::Tool& tool, const Json& arguments,
                   const JobControl& job, Server::Way) {
                  const bool takes_long =
                      tool.spec.name == "render_page" || tool.spec.name == "extract_pages";
                  while (takes_long && !job.is_cancelled()) std::this_thread::sleep_for(1ms);
                  return ToolReply(ai::ToolOutput{
                      .text = fmt::format("{} {}", client, tool.spec.name), .data = arguments});
                },
            .interrupt = [](Server::Way) {}};
  }
  /// The answers that came since the last time.
  std::string say(std::string_view line) {
    server.receive(line);
    server.finish(5s);
    std::lock_guard lock(mutex);
    std::string all;
    for (const std::string& it : std::exchange(lines, {})) all += it + "\n";
    return all;
  }
  void initialize(const char* version = "2025-06-18") {
    say(fmt::format(R"({{"jsonrpc":"2.0","id":0,"method":"initialize","params":{{)"
                    R"("protocolVersion":"{}","clientInfo":{{"name":"c","title":"Claude"}}}}}})",
                    version));
  }

  std::mutex mutex;
  std::vector<std::string> lines;
  Server server;
};

TEST_F(McpTest, SpeaksTheProtocol) {
  EXPECT_EQ(say(R"({"jsonrpc":"2.0","id":"p","method":"ping"})"),
            "{\"jsonrpc\":\"2.0\",\"id\":\"p\",\"result\":{}}\n");
  EXPECT_THAT(say(R"({"jsonrpc":"2.0","id":1,"method":"tools/list"})"), HasSubstr("-32600"));
  EXPECT_THAT(say(R"({"jsonrpc":"2.0","id":1,"method":"initialize","params":{}})"),
              HasSubstr("-32602"));
  EXPECT_FALSE(server.is_initialized());
  EXPECT_THAT(
      say(R"({"jsonrpc":"2.0","id":1,"method":"initialize",)"
          R"("params":{"protocolVersion":"2099-01-01"}})"),
      HasSubstr(R"("protocolVersion":"2025-11-25","capabilities":{"tools":{}},)"
                R"("serverInfo":{"name":"kelvo-pdf","title":"Kelvo PDF","version":"1.0"})"));
  EXPECT_EQ(say(R"({"jsonrpc":"2.0","method":"notifications/initialized"})"), "");
  const auto tools = foundation::parse_json(
      say(R"({"jsonrpc":"2.0","id":2,"method":"tools/list","params":{"cursor":"x"}})"));
  EXPECT_EQ((*tools)["result"]["tools"].size(), 27u);
  EXPECT_FALSE((*tools)["result"].contains("nextCursor"));

  EXPECT_THAT(say("{"), HasSubstr(R"("id":null,"error":{"code":-32700)"));
  EXPECT_THAT(say(R"({"id":3,"method":"ping"})"), HasSubstr(R"("id":3,"error":{"code":-32600)"));
  EXPECT_THAT(say(R"({"jsonrpc":"2.0","id":null,"method":"ping"})"), HasSubstr("-32600"));
  EXPECT_THAT(say(R"({"jsonrpc":"2.0","id":4,"method":"resources/list"})"), HasSubstr("-32601"));
  EXPECT_THAT(say(R"([{"jsonrpc":"2.0","id":4,"method":"ping"}])"), HasSubstr("-32600"));
  EXPECT_EQ(say(R"({"jsonrpc":"2.0","id":4,"result":{}})"), "") << "an answer to nothing";
}

TEST_F(McpTest, HandsCallsOn) {
  initialize();
  EXPECT_EQ(
      say(R"({"jsonrpc":"2.0","id":5,"method":"tools/call",)"
          R"("params":{"name":"rotate_pages","arguments":{"pages":[1]}}})"),
      "{\"jsonrpc\":\"2.0\",\"id\":5,\"result\":{\"content\":[{\"type\":\"text\",\"text\":"
      "\"Claude rotate_pages\"}],\"structuredContent\":{\"pages\":[1]},\"isError\":false}}\n");
  EXPECT_THAT(say(R"({"jsonrpc":"2.0","id":5,"method":"tools/call",)"
                  R"("params":{"name":"app_status","arguments":null}})"),
              HasSubstr(R"("structuredContent":{})"));
  EXPECT_THAT(say(R"({"jsonrpc":"2.0","id":5,"method":"tools/call","params":{"name":"x"}})"),
              HasSubstr(R"("text":"There is no tool of that name."}],"isError":true)"));
  EXPECT_THAT(say(R"({"jsonrpc":"2.0","id":5,"method":"tools/call","params":{"name":3}})"),
              HasSubstr("-32602"));

  // A call that takes long holds nothing up, and can be given up, which gets no answer.
  server.receive(
      R"({"jsonrpc":"2.0","id":6,"method":"tools/call","params":{"name":"render_page"}})");
  server.receive(
      R"({"jsonrpc":"2.0","id":7,"method":"tools/call","params":{"name":"app_status"}})");
  server.receive(R"({"jsonrpc":"2.0","id":8,"method":"ping"})");
  {
    std::lock_guard lock(mutex);
    EXPECT_EQ(lines.size(), 1u);
  }
  const std::string rest =
      say(R"({"jsonrpc":"2.0","method":"notifications/cancelled","params":{"requestId":6}})");
  EXPECT_EQ(rest.find("\"id\":6"), std::string::npos);
  EXPECT_THAT(rest, HasSubstr("Claude app_status"));

  say(R"({"jsonrpc":"2.0","id":9,"method":"initialize","params":{"protocolVersion":"2025-06-18",)"
      R"("clientInfo":{"name":"codex","title":""}}})");
  EXPECT_THAT(say(R"({"jsonrpc":"2.0","id":10,"method":"tools/call",)"
                  R"("params":{"name":"app_status"}})"),
              HasSubstr("codex app_status"));
}

TEST_F(McpTest, ReadsWhileAChangeWaitsForTheUser) {
  initialize();
  for (const char* tool : {"extract_pages", "rotate_pages", "app_status"})
    server.receive(fmt::format(
        R"({{"jsonrpc":"2.0","id":"{0}","method":"tools/call","params":{{"name":"{0}"}}}})", tool));
  server.finish(3s);
  {
    std::lock_guard lock(mutex);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_THAT(lines.front(), HasSubstr("Claude app_status"));
  }
  EXPECT_THAT(say(R"({"jsonrpc":"2.0","method":"notifications/cancelled",)"
                  R"("params":{"requestId":"extract_pages"}})"),
              HasSubstr("Claude rotate_pages"));
}

TEST_F(McpTest, AnswersBatchesTogetherWhereTheVersionHasThem) {
  initialize("2025-03-26");
  const std::string answers = say(
      R"([{"jsonrpc":"2.0","id":1,"method":"tools/call","params":{"name":"app_status"}},)"
      R"({"jsonrpc":"2.0","method":"notifications/x"},{"jsonrpc":"2.0","id":2,"method":"ping"},3])");
  const auto all = foundation::parse_json(answers).value();
  EXPECT_EQ(all.size(), 3u) << answers;
  EXPECT_EQ(say(R"([{"jsonrpc":"2.0","method":"notifications/x"}])"), "");
  // Whatever is wrong with one message, the others get their answers.
  const std::string mixed =
      say(R"([{"id":1},{"method":"x"},{"jsonrpc":"2.0","id":1,"method":"ping","result":{}},)"
          R"({"jsonrpc":"2.0","id":2,"method":"ping"}])");
  EXPECT_EQ(foundation::parse_json(mixed).value().size(), 3u) << mixed;
}

}  // namespace
}  // namespace pdf_editor::mcp
