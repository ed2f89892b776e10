#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "shell/ai/bridge.h"

namespace shell::ai {

/// An assistant's end of the bridge. It connects when it is first needed, and again when the
/// application has been away.
class BridgeClient {
 public:
  struct Options {
    Endpoint endpoint;
    std::string app;  ///< its name, for messages
    /// Starts the application, or brings it to the front; false if it can't. Called once at most.
    std::function<bool()> start_app = {};
    Duration patience = 20s;  ///< with it
  };
  explicit BridgeClient(Options options) : options_(std::move(options)) {}

  /// Blocks until the application answers, which may take as long as its user thinks. A call whose
  /// connection breaks is sent again only if it cannot have been carried out, or only reads.
  ToolReply call(const std::string& client, const std::string& tool, const Json& arguments,
                 bool only_reads, const JobControl& job = {}, std::optional<Instant> deadline = {});
  /// From any thread, once its job was cancelled: the call that waits ends, and the application
  /// hears of that.
  void interrupt();

 private:
  enum class Missing { NotListening, Other };
  struct ConnectError {
    Missing kind = Missing::Other;
    std::string message;
  };
  Result<void, ConnectError> connect(const std::string& client);
  Result<void, ConnectError> connect_patiently(const std::string& client, const JobControl& job);
  void disconnect();

  Options options_;
  std::mutex mutex_;  ///< of the socket's place, not of what goes through it
  std::shared_ptr<platform::LocalSocket> socket_;
  uint64_t last_call_ = 0;
};

}  // namespace shell::ai
