#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "pdf_editor/ai/catalog.h"
#include "shell/identity.h"

namespace pdf_editor::mcp {

using ai::ToolReply;

/// Speaks the Model Context Protocol with one assistant: JSON-RPC, one message a line. It offers
/// the tools of the catalogue and hands their calls on, one after another; everything else it
/// answers at once, also while the user still thinks about a call.
class Server {
 public:
  struct Connection {
    /// Writes a line to the assistant.
    std::function<void(const std::string& line)> write;
    /// Carries out a call, however long that takes. `client` is the assistant's name.
    std::function<ToolReply(const std::string& client, const ai::Tool& tool, const Json& arguments,
                            const JobControl& job)>
        call;
    /// The job of the call that runs was cancelled.
    std::function<void()> interrupt;
  };
  Server(shell::ServerIdentity identity, Connection connection);
  /// Gives up what is still under way.
  ~Server();

  void receive(std::string_view line);
  bool is_initialized() const { return !version_.empty(); }
  /// Waits until all calls are answered, at most so long.
  void finish(Duration patience);

 private:
  struct Batch;
  using BatchPtr = std::shared_ptr<Batch>;
  struct PendingCall {
    Json id;
    const ai::Tool* tool;
    Json arguments;
    BatchPtr batch;
    JobControl job = JobControl::watched();
  };

  void receive_message(const Json& message, const BatchPtr& batch);
  void receive_batch(const Json& messages);
  void answer(const Json& id, const std::string& method, const Json& params, const BatchPtr& batch);
  void call_tool(const Json& id, const Json& params, const BatchPtr& batch);
  void cancel(const Json& id);
  Json initialize(const Json& params);
  void run_calls();

  void send_result(const Json& id, Json result, const BatchPtr& batch);
  void send_error(const Json& id, int code, std::string message, const BatchPtr& batch);
  void send(Json response, const BatchPtr& batch);

  shell::ServerIdentity identity_;
  Connection connection_;
  std::string version_;        ///< of the protocol, once both have agreed
  std::string client_ = "AI";  ///< the assistant's name

  std::mutex writing_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<PendingCall> calls_;  ///< the first one runs
  bool is_ending_ = false;
  std::thread worker_;
};

/// How a tool's answer looks in the protocol.
Json call_result(const ToolReply& reply);

}  // namespace pdf_editor::mcp
