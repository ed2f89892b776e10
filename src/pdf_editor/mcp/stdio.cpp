#include "pdf_editor/mcp/stdio.h"

#include <unistd.h>

#include <csignal>
#include <iostream>

#include "foundation/log.h"
#include "pdf_editor/mcp/server.h"
#include "platform/start_program.h"
#include "shell/ai/bridge_client.h"
#include "shell/instance.h"

namespace pdf_editor::mcp {

using shell::ai::BridgeClient;
using shell::ai::ToolClass;

int run_stdio(const shell::ServerIdentity& identity) {
  // Standard output belongs to the protocol, and assistants show standard error as a failure.
  foundation::set_log_sink([](const foundation::LogRecord&) {});
  std::signal(SIGPIPE, SIG_IGN);
  const auto endpoint = shell::ai::Endpoint::for_app(identity.identifier);
  // Where it runs with AI Connect turned off, its window must not come before what the user does.
  BridgeClient bridge({.endpoint = endpoint, .app = identity.title, .start_app = [] {
                         return !shell::Instance::is_running() &&
                                platform::start_on_desktop(platform::own_program());
                       }});
  BridgeClient second({.endpoint = endpoint, .app = identity.title});
  using Way = Server::Way;
  const auto by = [&](Way way) -> BridgeClient& { return way == Way::InTurn ? bridge : second; };
  constexpr Duration longest_call = 15min, longest_farewell = 1500ms;
  bool is_initialized = false;
  {
    Server server(identity,
                  {.write =
                       [](const std::string& line) {
                         std::cout << line << '\n' << std::flush;
                         if (!std::cout)
                           ::close(STDIN_FILENO);  // nobody listens: the reading ends, too
                       },
                   .call =
                       [&](const std::string& client, const ai::Tool& tool, const Json& arguments,
                           const JobControl& job, Way way) {
                         auto reply = by(way).call(client, std::string(tool.spec.name), arguments,
                                                   tool.spec.tool_class == ToolClass::Read, job,
                                                   foundation::monotonic_now() + longest_call);
                         // Others find no place while this one has two.
                         if (way == Way::Beside) second.interrupt();
                         return reply;
                       },
                   .interrupt = [&](Way way) { by(way).interrupt(); }});
    for (std::string line; std::cout && std::getline(std::cin, line);) server.receive(line);
    is_initialized = server.is_initialized();
    if (std::cout) server.finish(longest_farewell);
  }
  return is_initialized ? 0 : 1;
}

}  // namespace pdf_editor::mcp
