#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/job_control.h"
#include "foundation/result.h"
#include "foundation/time.h"
#include "platform/secret.h"

namespace platform {

struct HttpLogin {
  std::string user;
  Secret password;
};

struct HttpRequest {
  std::string address;
  std::vector<std::string> headers;  ///< "Accept: application/json"
  std::optional<std::string> body;   ///< sent with POST
  /// Sent at once, to this server alone; the address must begin with https://.
  std::optional<HttpLogin> login;
  std::string user_agent;

  /// True lets http:// through, also in redirects. Never with a login.
  bool allow_plain_http = false;
  int most_redirects = 5;
  uint64_t most_bytes = 1 << 20;  ///< of the answer
  foundation::Duration connect_time = std::chrono::seconds(15);
  foundation::Duration silent_time = std::chrono::seconds(60);  ///< without a byte
  std::optional<foundation::Duration> whole_time;

  /// Gets the answer of a good request (status 200 or 206) piece by piece, in place of
  /// `HttpReply::body`. False ends the transfer.
  std::function<bool(std::string_view)> on_data;
  /// Goes on with an answer of which this much is there already. `on_data` gets the rest, also from
  /// a server that begins anew.
  uint64_t first_byte = 0;
};

struct HttpReply {
  int status = 0;
  std::string body;
};

struct HttpError {
  enum class Kind {
    AddressNotAllowed,
    Network,  ///< no connection, no valid certificate, no end in time
    TooLong,
    Cancelled,  ///< by the job or by `on_data`
  };
  Kind kind{};
  std::string message;
};

/// Asks a server and blocks until it has answered; any status is an answer. `job` stops it and
/// hears how much of the answer has come, when the server says how long it is.
Result<HttpReply, HttpError> fetch(const HttpRequest& request, const JobControl& job = {});

/// "https://..." in letters of any case.
bool is_https(std::string_view address);

}  // namespace platform
