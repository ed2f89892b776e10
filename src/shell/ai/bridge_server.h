#pragma once

#include <memory>
#include <thread>

#include "foundation/channel.h"
#include "shell/ai/bridge.h"

namespace shell::ai {

/// A call that came over the bridge and passed its checks. It must be answered; dropping `reply`
/// tells the assistant that the application stopped it.
struct BridgeCall {
  uint64_t connection = 0;
  std::string process;  ///< the same for all connections of an assistant's process
  std::string client;
  std::string tool;
  Json arguments;
  OneshotSender<ToolReply> reply;
};
struct ClientConnected {
  uint64_t connection = 0;
  std::string client;
};
/// Its calls need no answer any more.
struct ClientGone {
  uint64_t connection = 0;
};
struct ClientRefused {
  std::string reason;  ///< for the log
};
using BridgeEvent = std::variant<BridgeCall, ClientConnected, ClientGone, ClientRefused>;

/// The application's end of the bridge, for as long as AI Connect is on. Each assistant has a
/// thread of its own, which checks who it is and what it asks before anybody else hears of it.
class BridgeServer {
 public:
  struct Options {
    Endpoint endpoint;
    std::string app, version;
    std::vector<std::string> tools;  ///< names
  };
  /// Fails with the reason. Events end when the server does.
  static Result<std::unique_ptr<BridgeServer>, std::string> start(Options options,
                                                                  Sender<BridgeEvent> events);
  /// Disconnects everybody.
  ~BridgeServer();
  BridgeServer(const BridgeServer&) = delete;

 private:
  struct State;
  explicit BridgeServer(std::shared_ptr<State> state) : state_(std::move(state)) {}
  std::shared_ptr<State> state_;
  std::thread accepting_;
};

}  // namespace shell::ai
