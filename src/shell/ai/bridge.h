#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <variant>

#include "platform/local_socket.h"
#include "shell/ai/tool_host.h"

// The bridge: assistants start this program once more, with "--mcp", and that process hands their
// calls to the running application over a socket. Each message is a frame: four bytes with the
// length, the highest first, and one JSON object.

namespace shell::ai {

struct BridgeError {
  enum class Kind { Closed, TooLarge, Malformed, Failed };
  Kind kind{};
  std::string message;
};

// What the assistant's process says
struct Hello {
  uint32_t version = 1;
  std::string secret;
  std::string client;  ///< the assistant's name
};
struct Call {
  uint64_t id = 0;
  std::string tool;
  Json arguments;
};
using ClientMessage = std::variant<Hello, Call>;

// What the application says
struct Welcome {
  std::string app, version;
};
struct Refused {
  std::string message;
};
struct Reply {
  uint64_t id = 0;
  ToolReply result;
};
using ServerMessage = std::variant<Welcome, Refused, Reply>;

inline constexpr size_t largest_client_message = 262'144;
inline constexpr size_t largest_server_message = 8'388'608;

Result<void, BridgeError> send(platform::LocalSocket& socket, const ClientMessage& message);
Result<void, BridgeError> send(platform::LocalSocket& socket, const ServerMessage& message);
Result<ClientMessage, BridgeError> receive_from_client(platform::LocalSocket& socket);
Result<ServerMessage, BridgeError> receive_from_server(platform::LocalSocket& socket);

std::string encode(const ClientMessage& message);
std::string encode(const ServerMessage& message);
Result<ClientMessage, BridgeError> decode_client_message(std::string_view json);
Result<ServerMessage, BridgeError> decode_server_message(std::string_view json);

/// A name as it may be shown: at most 64 characters, none that controls anything; "AI" if nothing
/// is left.
std::string client_label(std::string_view name);

/// Where both processes meet. Assistants start theirs with hardly any environment, so it follows
/// from the user alone.
struct Endpoint {
  std::filesystem::path folder;  ///< private to the user
  std::filesystem::path socket() const { return folder / "bridge"; }
  /// Proves that a process may read this folder. It is there while AI Connect is on.
  std::filesystem::path secret() const { return folder / "secret"; }

  static Endpoint for_app(std::string_view app_id);
};

}  // namespace shell::ai
