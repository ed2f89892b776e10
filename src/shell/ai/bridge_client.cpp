#include "shell/ai/bridge_client.h"

#include <fmt/format.h>

#include <cerrno>
#include <thread>

#include "foundation/trim.h"
#include "platform/read_file.h"

namespace shell::ai {

using foundation::monotonic_now;
using platform::LocalSocket;

namespace {

ToolReply failed(std::string message, ToolFailure kind = ToolFailure::Failed) {
  return Err(ToolError{kind, std::move(message)});
}

std::string read_secret(const std::filesystem::path& path) {
  return std::string(foundation::trimmed(platform::read_file(path, 256).value_or("")));
}

}  // namespace

Result<void, BridgeClient::ConnectError> BridgeClient::connect(const std::string& client) {
  auto other = [](std::string message) { return Err(ConnectError{Missing::Other, message}); };
  auto nobody = [] { return Err(ConnectError{Missing::NotListening, ""}); };
  const std::string secret = read_secret(options_.endpoint.secret());
  if (secret.empty()) return nobody();
  auto opened = LocalSocket::connect(options_.endpoint.socket());
  if (!opened)
    return opened.error().code == ENOENT || opened.error().code == ECONNREFUSED
               ? nobody()
               : other(
                     fmt::format("Could not reach {}: {}", options_.app, opened.error().message()));
  auto socket = std::make_shared<LocalSocket>(std::move(*opened));
  if (auto known = socket->check_same_program(); !known)
    return other("The app could not be verified: " + known.error().message);

  socket->set_deadline(monotonic_now() + 10s);
  auto sent = send(*socket, Hello{.secret = secret, .client = client_label(client)});
  auto answer =
      sent ? receive_from_server(*socket) : Result<ServerMessage, BridgeError>(Err(sent.error()));
  if (!answer && answer.error().kind == BridgeError::Kind::Closed) return nobody();
  if (!answer)
    return other(fmt::format("Could not reach {}: {}", options_.app, answer.error().message));
  if (const Refused* refused = std::get_if<Refused>(&*answer)) return other(refused->message);
  if (!std::holds_alternative<Welcome>(*answer))
    return other(fmt::format("Could not reach {}: unexpected reply", options_.app));
  std::lock_guard lock(mutex_);
  socket_ = std::move(socket);
  last_call_ = 0;
  return {};
}

Result<void, BridgeClient::ConnectError> BridgeClient::connect_patiently(const std::string& client,
                                                                         const JobControl& job) {
  auto connected = connect(client);
  if (connected || connected.error().kind != Missing::NotListening || !options_.start_app)
    return connected;
  const auto start_app = std::exchange(options_.start_app, {});
  if (!start_app()) return connected;
  const Instant end = monotonic_now() + options_.patience;
  while (!connected && connected.error().kind == Missing::NotListening && monotonic_now() < end) {
    std::this_thread::sleep_for(500ms);
    if (job.is_cancelled()) break;
    connected = connect(client);
  }
  return connected;
}

void BridgeClient::disconnect() {
  std::lock_guard lock(mutex_);
  socket_.reset();
}

void BridgeClient::interrupt() {
  std::lock_guard lock(mutex_);
  if (socket_) socket_->shut_down();
}

ToolReply BridgeClient::call(const std::string& client, const std::string& tool,
                             const Json& arguments, bool only_reads, const JobControl& job,
                             std::optional<Instant> deadline) {
  const auto cancelled = [] {
    return failed("The request was cancelled.", ToolFailure::Cancelled);
  };
  {
    std::lock_guard lock(mutex_);
    if (socket_ && socket_->is_hung_up()) socket_.reset();
  }
  for (bool again : {false, true}) {
    if (!socket_) {
      if (auto connected = connect_patiently(client, job); !connected) {
        if (connected.error().kind == Missing::Other) return failed(connected.error().message);
        return failed(fmt::format("{0} is not listening. Ask the user to open {0}, turn on AI "
                                  "Connect for this session (AI Connect in the app menu, or "
                                  "Settings, AI Connect), and then try again.",
                                  options_.app),
                      ToolFailure::Off);
      }
    }
    if (job.is_cancelled()) return cancelled();
    const auto socket = socket_;
    socket->set_deadline(deadline);
    const Call request{++last_call_, tool, arguments};
    const auto sent = send(*socket, request);
    if (!sent && sent.error().kind == BridgeError::Kind::TooLarge)
      return failed("The arguments are too large.", ToolFailure::TooLarge);
    while (sent) {
      auto message = receive_from_server(*socket);
      Reply* reply = message ? std::get_if<Reply>(&*message) : nullptr;
      if (!reply) break;
      if (reply->id == request.id) return std::move(reply->result);
    }

    disconnect();
    if (deadline && monotonic_now() >= *deadline)
      return failed("The app did not answer in time. Ask the user to check the app.");
    if (job.is_cancelled()) return cancelled();
    if (sent && !only_reads) break;
    if (again) break;
  }
  return failed(
      fmt::format("The connection to {} broke during this request. Check with "
                  "app_status and the document whether it was carried out before you "
                  "try again.",
                  options_.app));
}

}  // namespace shell::ai
