#include "shell/ai/bridge.h"

#include <fmt/format.h>

#include <array>

#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "platform/folders.h"
#include "shell/ai/plain_line.h"

namespace shell::ai {

using platform::LocalSocket;
using Kind = BridgeError::Kind;

namespace {

// --- Writing -------------------------------------------------------------------------------------

Json to_json(const ToolOutput& output) {
  Json json;
  json["text"] = output.text;
  if (output.data) json["data"] = *output.data;
  if (output.picture)
    json["image"] = {{"mime", output.picture->mime}, {"data", output.picture->data}};
  return json;
}

Json to_json(const ToolReply& reply) {
  Json json;
  if (reply)
    json["Ok"] = to_json(*reply);
  else
    json["Err"] = {{"code", name_of(reply.error().kind)}, {"message", reply.error().message}};
  return json;
}

Result<void, BridgeError> send_frame(LocalSocket& socket, std::string_view body, size_t most) {
  if (body.size() > most)
    return Err(BridgeError{Kind::TooLarge,
                           fmt::format("frame of {} bytes is over the limit", body.size())});
  std::string frame;
  for (int shift : {24, 16, 8, 0}) frame += static_cast<char>(body.size() >> shift);
  frame += body;
  if (auto sent = socket.write(frame); !sent)
    return Err(BridgeError{Kind::Failed, sent.error().message});
  return {};
}

// --- Reading -------------------------------------------------------------------------------------

BridgeError failed(const platform::SocketError& error) {
  return {error.kind == platform::SocketError::Kind::Closed ? Kind::Closed : Kind::Failed,
          error.message};
}

Result<std::string, BridgeError> receive_frame(LocalSocket& socket, size_t most) {
  const auto prefix = socket.read(4);
  if (!prefix) return Err(failed(prefix.error()));
  size_t size = 0;
  for (unsigned char byte : *prefix) size = size << 8 | byte;
  if (size > most)
    return Err(
        BridgeError{Kind::TooLarge, fmt::format("frame of {} bytes is over the limit", size)});
  auto body = socket.read(size);
  if (!body) return Err(BridgeError{Kind::Failed, "the connection broke"});
  return std::move(*body);
}

/// Takes the fields of an object and remembers the first that is missing or of another kind.
class Fields {
 public:
  explicit Fields(const Json& json) : json_(json) {
    if (!json.is_object()) wrong_ = "not an object";
  }
  std::string text(const char* key) {
    const Json* value = find(key);
    if (value && !value->is_string()) wrong_ = fmt::format("\"{}\" is no text", key);
    return value && value->is_string() ? value->get<std::string>() : std::string();
  }
  uint64_t number(const char* key) {
    const Json* value = find(key);
    if (value && !value->is_number_unsigned()) wrong_ = fmt::format("\"{}\" is no number", key);
    return value && value->is_number_unsigned() ? value->get<uint64_t>() : 0;
  }
  Json any(const char* key) {
    const Json* value = find(key);
    return value ? *value : Json();
  }
  std::optional<Json> optional(const char* key) const {
    if (!json_.is_object() || !json_.contains(key) || json_[key].is_null()) return std::nullopt;
    return json_[key];
  }
  void refuse(std::string why) { wrong_ = std::move(why); }

  template <class T>
  Result<T, BridgeError> finish(T message) const {
    if (wrong_.empty()) return message;
    return Err(BridgeError{Kind::Malformed, "malformed frame: " + wrong_});
  }

 private:
  const Json* find(const char* key) {
    if (json_.is_object() && json_.contains(key)) return &json_[key];
    wrong_ = fmt::format("\"{}\" is missing", key);
    return nullptr;
  }
  const Json& json_;
  std::string wrong_;
};

Result<ToolReply, BridgeError> read_reply(const Json& json) {
  Fields result(json);
  const bool is_done = json.is_object() && json.contains("Ok");
  if (!json.is_object() || json.size() != 1 || (!is_done && !json.contains("Err")))
    result.refuse("neither a result nor an error");
  const Json body = is_done ? result.any("Ok") : result.any("Err");
  Fields fields(body);
  if (!is_done) {
    const std::string code = fields.text("code");
    ToolError error{ToolFailure::Failed, fields.text("message")};
    if (auto known = failure_of_name(code))
      error.kind = *known;
    else
      fields.refuse("an unknown error code");
    TRY(result.finish(true));
    return fields.finish(ToolReply(Err(std::move(error))));
  }
  TRY(result.finish(true));
  ToolOutput output{.text = fields.text("text"), .data = fields.optional("data")};
  if (const auto image = fields.optional("image")) {
    Fields picture(*image);
    output.picture = ToolPicture{picture.text("mime"), picture.text("data")};
    TRY(picture.finish(true));
  }
  return fields.finish(ToolReply(std::move(output)));
}

Result<Json, BridgeError> parse(std::string_view text) {
  auto json = foundation::parse_json(text);
  if (json) return std::move(*json);
  return Err(BridgeError{Kind::Malformed, "malformed frame: " + json.error().message});
}

}  // namespace

std::string encode(const ClientMessage& message) {
  Json json;
  if (const Hello* hello = std::get_if<Hello>(&message)) {
    json = {{"type", "hello"},
            {"version", hello->version},
            {"secret", hello->secret},
            {"client", hello->client}};
  } else {
    const Call& call = std::get<Call>(message);
    json = {{"type", "call"}, {"id", call.id}, {"tool", call.tool}};
    json["args"] = call.arguments;
  }
  return foundation::write_json(json);
}

std::string encode(const ServerMessage& message) {
  Json json;
  if (const Welcome* welcome = std::get_if<Welcome>(&message)) {
    json = {{"type", "welcome"}, {"app", welcome->app}, {"version", welcome->version}};
  } else if (const Refused* refused = std::get_if<Refused>(&message)) {
    json = {{"type", "refused"}, {"message", refused->message}};
  } else {
    const Reply& reply = std::get<Reply>(message);
    json = {{"type", "reply"}, {"id", reply.id}};
    json["result"] = to_json(reply.result);
  }
  return foundation::write_json(json);
}

Result<ClientMessage, BridgeError> decode_client_message(std::string_view text) {
  const Json json = TRY(parse(text));
  Fields fields(json);
  const std::string type = fields.text("type");
  if (type == "hello") {
    Hello hello;
    const uint64_t version = fields.number("version");
    hello.version = version > UINT32_MAX ? 0 : static_cast<uint32_t>(version);
    hello.secret = fields.text("secret");
    hello.client = fields.text("client");
    return fields.finish(ClientMessage(std::move(hello)));
  }
  if (type != "call") fields.refuse("an unknown type");
  Call call{
      .id = fields.number("id"), .tool = fields.text("tool"), .arguments = fields.any("args")};
  return fields.finish(ClientMessage(std::move(call)));
}

Result<ServerMessage, BridgeError> decode_server_message(std::string_view text) {
  const Json json = TRY(parse(text));
  Fields fields(json);
  const std::string type = fields.text("type");
  if (type == "welcome")
    return fields.finish(ServerMessage(Welcome{fields.text("app"), fields.text("version")}));
  if (type == "refused") return fields.finish(ServerMessage(Refused{fields.text("message")}));
  if (type != "reply") fields.refuse("an unknown type");
  const uint64_t id = fields.number("id");
  const Json result = fields.any("result");
  TRY(fields.finish(true));
  return ServerMessage(Reply{id, TRY(read_reply(result))});
}

Result<void, BridgeError> send(LocalSocket& socket, const ClientMessage& message) {
  return send_frame(socket, encode(message), largest_client_message);
}
Result<void, BridgeError> send(LocalSocket& socket, const ServerMessage& message) {
  return send_frame(socket, encode(message), largest_server_message);
}
Result<ClientMessage, BridgeError> receive_from_client(LocalSocket& socket) {
  return decode_client_message(TRY(receive_frame(socket, largest_client_message)));
}
Result<ServerMessage, BridgeError> receive_from_server(LocalSocket& socket) {
  return decode_server_message(TRY(receive_frame(socket, largest_server_message)));
}

std::string client_label(std::string_view name) {
  constexpr size_t longest = 64;  // characters
  std::string label;
  size_t characters = 0;
  for (std::string_view character; !name.empty(); name.remove_prefix(character.size())) {
    character = foundation::first_characters(name, 1);
    // What is not seen itself makes a name look like another.
    if (is_unseen(character)) continue;
    if (characters++ == longest) break;
    label += character;
  }
  const std::string_view trimmed = foundation::trimmed(label);
  return trimmed.empty() ? "AI" : std::string(trimmed);
}

Endpoint Endpoint::for_app(std::string_view app_id) {
  const auto runtime = platform::runtime_folder();
  return {runtime.value_or(platform::home_folder() / ".local/share") / app_id / "ai"};
}

}  // namespace shell::ai
