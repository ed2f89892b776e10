/*
 * Turns lines of JSON-RPC into tool calls and sends back their answers. The thread that calls
 * receive parses a line and answers protocol questions itself, while a tool call is only queued.
 * Two threads, one for each Way, take calls from that queue and run them through the connection.
 * One mutex guards the queue and the ending flag, another keeps written lines whole, and a batch
 * has its own. The tool methods are refused until initialize has set the version.
 */
#include "pdf_editor/mcp/server.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

namespace pdf_editor::mcp {

using ai::ToolError;
using ai::ToolFailure;

namespace {

/// The newest first: what a client is offered that asks for another one.
constexpr std::array<std::string_view, 4> versions = {"2025-11-25", "2025-06-18", "2025-03-26",
                                                      "2024-11-05"};
/// The only one in which several messages may come together.
constexpr std::string_view version_with_batches = "2025-03-26";

constexpr int parse_error = -32700, invalid_request = -32600, method_not_found = -32601,
              invalid_params = -32602;

Json text_content(const std::string& text) {
  return {{"type", "text"}, {"text", text}};
}

Json list_tools() {
  Json list = Json::array();
  for (const ai::Tool& tool : ai::tools()) {
    const auto& spec = tool.spec;
    const bool only_reads = spec.tool_class == shell::ai::ToolClass::Read;
    list.push_back({{"name", spec.name},
                    {"title", spec.title},
                    {"description", spec.description},
                    {"inputSchema", spec.input_schema()},
                    {"annotations", {{"title", spec.title}, {"readOnlyHint", only_reads}}}});
  }
  Json result;
  result["tools"] = std::move(list);
  return result;
}

// Null and fractions are refused. An id that is present but null therefore makes a message
// invalid, while a missing id makes it a notification.
bool is_id(const Json& id) {
  return id.is_string() || id.is_number_integer();
}

}  // namespace

// A failed tool is still a result, marked with isError and carrying the message as text, and no
// JSON-RPC error. Picture and data are added only to a success.
Json call_result(const ToolReply& reply) {
  Json result;
  result["content"] = Json::array({text_content(reply ? reply->text : reply.error().message)});
  if (reply && reply->picture)
    result["content"].push_back(
        {{"type", "image"}, {"data", reply->picture->data}, {"mimeType", reply->picture->mime}});
  if (reply && reply->data) result["structuredContent"] = *reply->data;
  result["isError"] = !reply;
  return result;
}

/// The answers to messages that came together go back together.
struct Server::Batch {
  std::mutex mutex;
  Json responses = Json::array();
  // Messages not yet accounted for, those that get no answer included.
  size_t missing = 0;
};

// The threads start here and use the mutex, the condition and the queue at once. They must stay
// the last members, so that the others are built before them.
Server::Server(shell::ServerIdentity identity, Connection connection)
    : identity_(std::move(identity)),
      connection_(std::move(connection)),
      in_turn_([this] { run_calls(Way::InTurn); }),
      beside_([this] { run_calls(Way::Beside); }) {}

Server::~Server() {
  {
    // Set under the lock, so that a worker between its check and its wait cannot miss the end. A
    // running call may be blocked inside the connection, hence the interrupts before the joins.
    // Calls that have not started are dropped without an answer.
    std::lock_guard lock(mutex_);
    is_ending_ = true;
    for (const CallPtr& call : calls_) call->job.cancel();
  }
  for (const Way way : {Way::InTurn, Way::Beside}) connection_.interrupt(way);
  changed_.notify_all();
  in_turn_.join();
  beside_.join();
}

void Server::finish(Duration patience) {
  std::unique_lock lock(mutex_);
  // A call leaves the queue only after its answer has been sent, so an empty queue means that
  // nothing is left to write.
  changed_.wait_for(lock, patience, [&] { return calls_.empty(); });
}

// --- Receiving -----------------------------------------------------------------------------------

void Server::receive(std::string_view line) {
  if (line.find_first_not_of(" \t\r") == std::string_view::npos) return;
  const auto message = foundation::parse_json(line);
  if (!message)
    send_error(nullptr, parse_error, "The message is not valid JSON.", {});
  else if (message->is_array())
    receive_batch(*message);
  else
    receive_message(*message, {});
}

void Server::receive_batch(const Json& messages) {
  // Before initialize the version is empty, so a batch is refused then as well.
  if (messages.empty() || version_ != version_with_batches)
    return send_error(nullptr, invalid_request, "Messages must come one at a time.", {});
  auto batch = std::make_shared<Batch>();
  // Counted in full before the first message is handled, as answers may come at once or from a
  // worker. With a ping, a notification and a tool call it goes from 3 to 2 to 1, and the call's
  // answer sends the array.
  batch->missing = messages.size();
  for (const Json& message : messages) receive_message(message, batch);
}

/// Each message is answered once, those that want no answer with null.
void Server::receive_message(const Json& message, const BatchPtr& batch) {
  const bool is_response =
      message.is_object() && (message.contains("result") || message.contains("error"));
  // In a batch it must still be counted, or the other answers would never go out.
  if (is_response) return send(nullptr, batch);  // nothing was asked
  const Json id = message.is_object() && message.contains("id") ? message["id"] : Json();
  const bool has_id = message.is_object() && message.contains("id");
  if (!message.is_object() || message.value("jsonrpc", Json()) != "2.0" ||
      !message.value("method", Json()).is_string() || (has_id && !is_id(id)))
    return send_error(is_id(id) ? id : Json(), invalid_request, "This is no JSON-RPC request.",
                      batch);
  const std::string method = message["method"];
  const Json params = message.value("params", Json::object());
  if (has_id) return answer(id, method, params, batch);
  // Other notifications are accepted and ignored.
  if (method == "notifications/cancelled" && params.is_object())
    cancel(params.value("requestId", Json()));
  send(nullptr, batch);
}

void Server::answer(const Json& id, const std::string& method, const Json& params,
                    const BatchPtr& batch) {
  if (method == "ping") return send_result(id, Json::object(), batch);
  if (method == "initialize") {
    if (batch || !params.is_object() || !params.value("protocolVersion", Json()).is_string())
      return send_error(id, invalid_params, "The version of the protocol is missing.", batch);
    return send_result(id, initialize(params), batch);
  }
  // Unknown methods are named as such even before the session is initialized; only the two known
  // ones get as far as the check for it.
  if (method != "tools/list" && method != "tools/call")
    return send_error(id, method_not_found, fmt::format("There is no method {}.", method), batch);
  if (!is_initialized())
    return send_error(id, invalid_request, "The session has not been initialized.", batch);
  if (method == "tools/list") return send_result(id, list_tools(), batch);
  call_tool(id, params, batch);
}

Json Server::initialize(const Json& params) {
  const std::string wanted = params["protocolVersion"];
  const bool is_known = std::ranges::find(versions, wanted) != versions.end();
  // A client that asks for 2025-06-18 gets just that; one that asks for a version not in the list
  // is offered 2025-11-25.
  version_ = is_known ? wanted : std::string(versions.front());
  if (const Json client = params.value("clientInfo", Json()); client.is_object())
    for (const char* key : {"title", "name"})
      if (const Json name = client.value(key, Json()); name.is_string() && name != "") {
        client_ = name;
        break;
      }
  Json result;
  result["protocolVersion"] = version_;
  result["capabilities"]["tools"] = Json::object();
  result["serverInfo"] = {
      {"name", identity_.name}, {"title", identity_.title}, {"version", identity_.version}};
  result["instructions"] = fmt::format(
      "Tools that work in {0}, which must be running with AI Connect turned on. The user approves "
      "every change in {0}, and every change can be undone there. Page numbers start at 1. "
      "Documents are named by the ids list_documents returns; without one, a tool uses the "
      "document the user is looking at.",
      identity_.title);
  return result;
}

// --- Calls ---------------------------------------------------------------------------------------

void Server::call_tool(const Json& id, const Json& params, const BatchPtr& batch) {
  if (!params.is_object() || !params.value("name", Json()).is_string())
    return send_error(id, invalid_params, "The name of the tool is missing.", batch);
  Json arguments = params.value("arguments", Json());
  if (arguments.is_null()) arguments = Json::object();
  if (!arguments.is_object())
    return send_error(id, invalid_params, "The arguments must be an object.", batch);
  const ai::Tool* tool = ai::find_tool(params["name"].get<std::string>());
  if (!tool)
    return send_result(
        id, call_result(Err(ToolError{ToolFailure::UnknownTool, "There is no tool of that name."})),
        batch);
  {
    std::lock_guard lock(mutex_);
    calls_.push_back(
        std::make_shared<PendingCall>(PendingCall{id, tool, std::move(arguments), batch}));
  }
  // Wakes both workers: a single wake-up might reach the one that may not take this call.
  changed_.notify_all();
}

/// A cancelled request gets no answer.
void Server::cancel(const Json& id) {
  // The call stays in the queue. Its worker sees the cancelled job, sends nothing and counts it
  // off in its batch. Only a call that already runs has a way to interrupt, and that happens after
  // the lock is released, so the connection cannot hold up the queue.
  std::optional<Way> way;
  {
    std::lock_guard lock(mutex_);
    const auto call = std::ranges::find_if(calls_, [&](const CallPtr& it) { return it->id == id; });
    if (call == calls_.end()) return;
    (*call)->job.cancel();
    way = (*call)->way;
  }
  if (way) connection_.interrupt(*way);
}

// The caller must hold the mutex. InTurn takes the oldest call not yet started. Beside takes the
// oldest that only reads, and only while a changing call has been running for a second: if one
// started at 10.0 s, a read queued behind it is passed over at 10.4 s and taken from 11.0 s on.
Server::CallPtr Server::next_call(Way way) const {
  constexpr Duration patience = 1s;  // what follows a quick change is to see it
  const auto only_reads = [](const CallPtr& it) {
    return it->tool->spec.tool_class == shell::ai::ToolClass::Read;
  };
  const auto waits_for_user = [&](const CallPtr& it) {
    return it->way == Way::InTurn && !only_reads(it) &&
           foundation::monotonic_now() - it->since >= patience;
  };
  if (way == Way::Beside && std::ranges::none_of(calls_, waits_for_user)) return nullptr;
  const auto next = std::ranges::find_if(calls_, [&](const CallPtr& it) {
    return !it->way && (way == Way::InTurn || only_reads(it));
  });
  return next == calls_.end() ? nullptr : *next;
}

void Server::run_calls(Way way) {
  std::unique_lock lock(mutex_);
  while (!is_ending_) {
    const CallPtr call = next_call(way);
    if (!call) {
      // Whether Beside may start depends on the time as well, and nobody notifies when the second
      // is over, so it looks again every 200 ms while calls are queued.
      if (way == Way::InTurn || calls_.empty())
        changed_.wait(lock);
      else
        changed_.wait_for(lock, 200ms);
      continue;
    }
    // Marks the call as taken. It stays in the queue, where cancel and the other worker can see
    // it.
    call->way = way;
    call->since = foundation::monotonic_now();
    // Without this, neither new messages nor a cancellation would get through during a long call.
    lock.unlock();
    const ToolReply reply =
        call->job.is_cancelled()
            ? ToolReply()
            : connection_.call(client_, *call->tool, call->arguments, call->job, way);
    // Asked again, as the cancellation may have come during the call; the reply is then thrown
    // away.
    if (call->job.is_cancelled())
      send(nullptr, call->batch);
    else
      send_result(call->id, call_result(reply), call->batch);
    lock.lock();
    // Removed by its pointer, since the queue may have changed while it was unlocked. The
    // notification wakes finish and lets a waiting worker look again.
    std::erase(calls_, call);
    changed_.notify_all();
  }
}

// --- Sending -------------------------------------------------------------------------------------

void Server::send_result(const Json& id, Json result, const BatchPtr& batch) {
  send({{"jsonrpc", "2.0"}, {"id", id}, {"result", std::move(result)}}, batch);
}

void Server::send_error(const Json& id, int code, std::string message, const BatchPtr& batch) {
  Json error = {{"code", code}, {"message", std::move(message)}};
  send({{"jsonrpc", "2.0"}, {"id", id}, {"error", std::move(error)}}, batch);
}

/// Null: there is no answer.
void Server::send(Json response, const BatchPtr& batch) {
  if (batch) {
    std::lock_guard lock(batch->mutex);
    if (!response.is_null()) batch->responses.push_back(std::move(response));
    // Only the last message of a batch gets past this, and a batch without any answers writes
    // nothing.
    if (--batch->missing > 0 || batch->responses.empty()) return;
    response = std::move(batch->responses);
  }
  if (response.is_null()) return;
  // The receiving thread and both workers write, and their lines must not mix.
  std::lock_guard lock(writing_);
  connection_.write(foundation::write_json(response));
}

}  // namespace pdf_editor::mcp
