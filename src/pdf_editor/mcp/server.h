#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include "pdf_editor/ai/catalog.h"
#include "shell/identity.h"

namespace pdf_editor::mcp {

using ai::ToolReply;

/// Speaks the Model Context Protocol with one assistant: JSON-RPC, one message a line. It offers
/// the tools of the catalogue and hands their calls on, one after another. What only reads does not
/// wait for the user, and everything else is answered at once.
class Server {
 public:
  /// Calls have their turn, or go beside one that waits for the user.
  enum class Way : uint8_t { InTurn, Beside };
  struct Connection {
    /// Writes a line to the assistant.
    std::function<void(const std::string& line)> write;
    /// Carries out a call, however long that takes. `client` is the assistant's name.
    std::function<ToolReply(const std::string& client, const ai::Tool& tool, const Json& arguments,
                            const JobControl& job, Way way)>
        call;
    /// The job of the call that runs this way was cancelled.
    std::function<void(Way way)> interrupt;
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
    std::optional<Way> way = {};  ///< while it runs
    Instant since = {};
  };
  using CallPtr = std::shared_ptr<PendingCall>;

  void receive_message(const Json& message, const BatchPtr& batch);
  void receive_batch(const Json& messages);
  void answer(const Json& id, const std::string& method, const Json& params, const BatchPtr& batch);
  void call_tool(const Json& id, const Json& params, const BatchPtr& batch);
  void cancel(const Json& id);
  Json initialize(const Json& params);
  void run_calls(Way way);
  CallPtr next_call(Way way) const;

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
  std::deque<CallPtr> calls_;  ///< until they are answered
  bool is_ending_ = false;
  std::thread in_turn_, beside_;
};

/// How a tool's answer looks in the protocol.
Json call_result(const ToolReply& reply);

}  // namespace pdf_editor::mcp
