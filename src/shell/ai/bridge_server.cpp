/*
 * Runs the application's end of a local socket. One thread accepts connections and hands each to a
 * detached thread, which greets the peer, registers the socket, sends a welcome and then handles
 * one call at a time. Calls that pass the checks travel to the application as events, and the
 * answer comes back through a one-shot channel that the connection's thread polls. The threads
 * share one state object, whose mutex guards the stop flag, the connection counter and the map of
 * greeted sockets.
 */
#include "shell/ai/bridge_server.h"

#include <fcntl.h>
#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <mutex>

#include "foundation/hash.h"
#include "foundation/random.h"
#include "platform/folders.h"

namespace shell::ai {

namespace fs = std::filesystem;
using foundation::monotonic_now;
using platform::LocalListener;
using platform::LocalSocket;

namespace {

constexpr size_t most_clients = 4;
constexpr Duration greeting_time = 5s, farewell_time = 2s, answer_time = 30s;
constexpr size_t longest_tool_name = 64, largest_arguments = 65536;

/// Twenty calls at once, and two more each second.
class Allowance {
 public:
  // A bucket that refills with time. After twenty calls at once `left_` is 0; a call 0.4 s later
  // finds 0.8 and is refused, one 0.1 s after that finds 1.0 and passes.
  bool take(Instant now) {
    constexpr double most = 20, each_second = 2;
    if (last_)
      left_ =
          std::min(most, left_ + each_second * std::chrono::duration<double>(now - *last_).count());
    // Moves on for refused calls too. The fraction earned so far stays in `left_`, so nothing is
    // counted twice or lost.
    last_ = now;
    if (left_ < 1) return false;
    --left_;
    return true;
  }

 private:
  double left_ = 20;
  std::optional<Instant> last_;
};

/// Takes the same time wherever the texts differ.
bool is_same_secret(std::string_view a, std::string_view b) {
  // An empty text matches nothing, not even another empty one.
  if (a.empty() || a.size() != b.size()) return false;
  unsigned char difference = 0;
  // Differences are gathered without leaving the loop early; an early exit would tell how many
  // leading characters were right.
  for (size_t i = 0; i < a.size(); ++i) difference |= static_cast<unsigned char>(a[i] ^ b[i]);
  return difference == 0;
}

/// A thread that ends by itself.
template <class F>
bool start_thread(F f) {
  try {
    // Nobody joins the thread, so `f` must own or keep alive whatever it uses.
    std::thread(std::move(f)).detach();
    return true;
  } catch (const std::system_error&) {
    return false;
  }
}

Result<std::string, std::string> write_new_secret(const fs::path& path) {
  std::array<uint8_t, 32> bytes{};
  foundation::fill_random(bytes);
  const std::string secret = foundation::to_hex(bytes);
  std::error_code error;
  // A file left by an earlier server has to go first: O_EXCL fails on a name that exists.
  fs::remove(path, error);
  platform::FileDescriptor file(
      ::open(path.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC | O_NOFOLLOW, 0600));
  // A short write counts as a failure as well, since half a secret would match no greeting.
  if (!file || ::write(file.get(), secret.data(), secret.size()) != std::ssize(secret))
    return Err(fmt::format("the secret could not be written: {}", std::strerror(errno)));
  return secret;
}

}  // namespace

// Held through shared pointers by the server and by each connection's thread, so it outlives the
// server while such a thread still runs. Options, secret and events are set before the accepting
// thread starts and are read without the lock afterwards.
struct BridgeServer::State {
  Options options;
  std::string secret;
  Sender<BridgeEvent> events;
  std::optional<LocalListener> listener;

  std::mutex mutex;
  bool is_stopping = false;
  uint64_t last_connection = 0;
  // The sockets belong to their threads. An entry must be erased before its socket is destroyed,
  // because the destructor of the server calls through these pointers.
  std::map<uint64_t, const LocalSocket*> connections;  ///< greeted, and not gone

  // On a thread for each assistant
  void serve(LocalSocket& socket);
  void refuse(LocalSocket& socket, std::string message) const;
  std::optional<std::string> greet(LocalSocket& socket) const;
  void serve_calls(LocalSocket& socket, uint64_t connection, const std::string& client);
  std::optional<ToolReply> answer(LocalSocket& socket, uint64_t connection,
                                  const std::string& client, Call call, bool in_time);
};

// --- One assistant -------------------------------------------------------------------------------

/// It should be able to read why, so it may say first what it was about to say.
void BridgeServer::State::refuse(LocalSocket& socket, std::string message) const {
  // One point in time for both sending and draining, so a refusal gets about two seconds in all.
  socket.set_deadline(monotonic_now() + farewell_time);
  if (!send(socket, Refused{std::move(message)})) return;
  // Drains at most one largest message. Closing a socket with unread input can reset the
  // connection, and the peer might lose the reason just sent.
  for (size_t left = largest_client_message + 4; left > 0;) {
    const auto dropped = socket.read_some(std::min<size_t>(left, 4096));
    if (!dropped || dropped->empty()) return;
    left -= dropped->size();
  }
}

// Returns the label for the assistant, or nothing once it has been refused. The program is checked
// before a message is read from it, and the version before the secret, so that another version is
// told to restart instead of to try again.
std::optional<std::string> BridgeServer::State::greet(LocalSocket& socket) const {
  constexpr const char* try_again = "AI Connect was turned off or restarted. Try again.";
  if (auto known = socket.check_same_program(); !known) {
    events.send(ClientRefused{known.error().message});
    refuse(socket, "This program may not use the app.");
    return std::nullopt;
  }
  socket.set_deadline(monotonic_now() + greeting_time);
  const auto message = receive_from_client(socket);
  if (!message) {
    events.send(ClientRefused{message.error().message});
    refuse(socket, try_again);
    return std::nullopt;
  }
  const Hello* hello = std::get_if<Hello>(&*message);
  if (hello && hello->version != 1) {
    refuse(socket, "This copy of the app speaks another version; restart the assistant.");
    return std::nullopt;
  }
  // A first message of another kind ends here too, with the same reply as a wrong secret.
  if (!hello || !is_same_secret(hello->secret, secret)) {
    events.send(ClientRefused{"wrong session secret or no greeting"});
    refuse(socket, try_again);
    return std::nullopt;
  }
  return client_label(hello->client);
}

void BridgeServer::State::serve(LocalSocket& socket) {
  const auto client = greet(socket);
  if (!client) return;
  uint64_t connection = 0;
  bool is_full = false;
  {
    std::lock_guard lock(mutex);
    // The destructor may already have walked through the map; a socket added after that would not
    // be told to stop.
    if (is_stopping) return;
    is_full = connections.size() >= most_clients;
    // Counted and added under one lock, so two threads cannot both take the last place. Numbers
    // start at 1.
    if (!is_full) connections[connection = ++last_connection] = &socket;
  }
  // Outside the lock, since refusing may take seconds and would hold up the other threads.
  if (is_full) return refuse(socket, "Too many assistants are connected.");
  if (send(socket, Welcome{options.app, options.version}) &&
      events.send(ClientConnected{connection, *client})) {
    serve_calls(socket, connection, *client);
  }
  {
    std::lock_guard lock(mutex);
    connections.erase(connection);
  }
  // Sent even when the welcome failed, so a listener may hear of a connection going that it never
  // heard coming.
  events.send(ClientGone{connection});
}

void BridgeServer::State::serve_calls(LocalSocket& socket, uint64_t connection,
                                      const std::string& client) {
  Allowance allowance;
  while (true) {
    // Clears the deadline left by the greeting or the last reply; otherwise an assistant that
    // pauses between calls would be dropped.
    socket.set_deadline(std::nullopt);
    auto message = receive_from_client(socket);
    if (!message) {
      if (message.error().kind != BridgeError::Kind::Closed)
        events.send(ClientRefused{"dropped a connection: " + message.error().message});
      return;
    }
    Call* call = std::get_if<Call>(&*message);
    if (!call) return;
    // Kept here because the call itself is moved away before the reply is built.
    const uint64_t id = call->id;
    auto result =
        answer(socket, connection, client, std::move(*call), allowance.take(monotonic_now()));
    if (!result) return;
    // Starts after the answer is there: the user's thinking time does not count, only the sending.
    socket.set_deadline(monotonic_now() + answer_time);
    auto sent = send(socket, Reply{id, std::move(*result)});
    if (!sent && sent.error().kind == BridgeError::Kind::TooLarge)
      sent =
          send(socket, Reply{id, Err(ToolError{ToolFailure::TooLarge,
                                               "The answer was too large. Ask for fewer pages at a "
                                               "time."})});
    if (!sent) return;
  }
}

/// Nothing when nobody is there to hear it.
std::optional<ToolReply> BridgeServer::State::answer(LocalSocket& socket, uint64_t connection,
                                                     const std::string& client, Call call,
                                                     bool in_time) {
  auto refused = [](ToolFailure why, const char* message) {
    return ToolReply(Err(ToolError{why, message}));
  };
  // These refusals are ordinary replies, so the connection stays open and the assistant can try
  // again. `in_time` was decided by the caller, which means that calls refused below have used up
  // allowance too.
  if (!in_time)
    return refused(ToolFailure::RateLimited,
                   "Too many requests in a short time. Wait a moment and try again.");
  if (call.tool.size() > longest_tool_name ||
      std::ranges::find(options.tools, call.tool) == options.tools.end())
    return refused(ToolFailure::UnknownTool, "There is no tool of that name.");
  // Null passes, for tools called without arguments.
  if (!call.arguments.is_object() && !call.arguments.is_null())
    return refused(ToolFailure::InvalidArguments, "The arguments must be a JSON object.");
  if (foundation::write_json(call.arguments).size() > largest_arguments)
    return refused(ToolFailure::TooLarge, "The arguments are too large.");

  auto [sender, receiver] = oneshot<ToolReply>();
  if (!events.send(BridgeCall{connection, socket.peer_process() + client, client,
                              std::move(call.tool), std::move(call.arguments), std::move(sender)}))
    return std::nullopt;
  while (true) {
    // Waits in slices of 200 ms, with no limit on their number, to notice between them that the
    // assistant hung up or that the application dropped its sender.
    if (auto reply = receiver.wait_for(200ms)) return reply;
    // Nobody should be asked on behalf of an assistant that has gone.
    if (socket.is_hung_up()) return std::nullopt;
    if (receiver.is_closed())
      return refused(ToolFailure::Cancelled,
                     "The app stopped this request, for example because AI Connect was turned "
                     "off.");
  }
}

// --- The server ----------------------------------------------------------------------------------

Result<std::unique_ptr<BridgeServer>, std::string> BridgeServer::start(Options options,
                                                                       Sender<BridgeEvent> events) {
  if (auto made = platform::make_private_folder(options.endpoint.folder); !made)
    return Err(made.error().message());
  auto listener = LocalListener::listen(options.endpoint.socket());
  if (!listener) return Err(listener.error().message());
  auto state = std::make_shared<State>();
  // Written after listening has succeeded: a start that fails there leaves the existing secret as
  // it is.
  state->secret = TRY(write_new_secret(options.endpoint.secret()));
  state->options = std::move(options);
  state->events = std::move(events);
  state->listener.emplace(std::move(*listener));

  std::unique_ptr<BridgeServer> server(new BridgeServer(state));
  try {
    // The plain pointer is enough for this thread, because the server joins it before letting go
    // of the state. Connection threads are not joined, so each gets a shared owner from `weak`.
    server->accepting_ = std::thread([state = state.get(), weak = std::weak_ptr(state)] {
      while (auto socket = state->listener->accept())
        start_thread([state = weak.lock(), client = std::make_shared<LocalSocket>(
                                               std::move(*socket))] { state->serve(*client); });
    });
  } catch (const std::system_error& no_thread) {
    // Returning destroys `server`, which removes the secret and closes the listener; there is no
    // thread to join then.
    return Err(std::string(no_thread.what()));
  }
  return server;
}

BridgeServer::~BridgeServer() {
  std::error_code error;
  fs::remove(state_->options.endpoint.secret(), error);
  // Must come before the join, which otherwise waits for an accept that does not end.
  state_->listener->stop();
  if (accepting_.joinable()) accepting_.join();
  state_->listener.reset();  // the next server may listen there at once
  // With the accepting thread gone no new connection can start. Threads still greeting see the
  // flag, registered ones have their reading stopped, and none of them is waited for.
  std::lock_guard lock(state_->mutex);
  state_->is_stopping = true;
  for (const auto& [id, socket] : state_->connections) socket->stop_reading();
}

}  // namespace shell::ai
