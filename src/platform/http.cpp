/*
 * Fetches one HTTP answer through libcurl, which is loaded by the first request that gets that
 * far. `fetch` sets up a handle from the request, and `run` drives it on the calling thread until
 * it ends or the job is cancelled. The bytes come back through `on_body` to `Transfer::take`,
 * which adds them to the reply or hands them to `on_data`. Whoever breaks off leaves the reason in
 * `Transfer::stopped`, and `fetch` looks there before it looks at the library's own result.
 */
#include "platform/http.h"

#include <curl/curl.h>
#include <malloc.h>
#include <strings.h>

#include <cstdlib>
#include <cstring>
#include <memory>

#include "platform/late_library.h"

namespace platform {

using foundation::Duration;

namespace {

const LateLibrary& library() {
  static const LateLibrary curl("libcurl.so.4", "libcurl4");
  return curl;
}
#define CURL_CALL(name) library().function<decltype(name)>(#name)

// The library keeps copies of logins, and gives them back as they are.

void free_wiped(void* block) {
  // The usable size may be larger than what was asked for, so the rounded-up end of the block is
  // wiped too.
  if (block) ::explicit_bzero(block, ::malloc_usable_size(block));
  std::free(block);
}

// Stands in for realloc, which could move a block and free the old one unwiped. As with realloc,
// the old block stays as it is when there is no memory for the new one.
void* move_wiped(void* block, size_t size) {
  if (!block) return std::malloc(size);
  void* grown = std::malloc(size);
  if (!grown) return nullptr;
  // From 24 usable bytes to 100 this copies 24, from 100 to 10 it copies 10.
  std::memcpy(grown, block, std::min(size, ::malloc_usable_size(block)));
  free_wiped(block);
  return grown;
}

// Runs once, also when several threads come at the same time. A failure is remembered: later
// requests fail too, until the program is started again.
bool start_library() {
  static const bool started =
      library().is_there() &&
      CURL_CALL(curl_global_init_mem)(CURL_GLOBAL_DEFAULT, std::malloc, free_wiped, move_wiped,
                                      ::strdup, std::calloc) == CURLE_OK;
  return started;
}

// The library's function takes variable arguments and converts nothing, so the value must have the
// very type that the option expects: 1L and not 1, `curl_off_t` for the large sizes.
template <class Value>
void set(CURL* handle, CURLoption option, Value value) {
  CURL_CALL(curl_easy_setopt)(handle, option, value);
}

// Rounds up, since the library takes 0 not as "at once" but as its default or as no limit: 0.2 ms
// becomes 1.
long milliseconds(Duration time) {
  return static_cast<long>(std::chrono::ceil<std::chrono::milliseconds>(time).count());
}

// The library holds a plain pointer to this, and it refers to the caller's request and job, so it
// must stay in place until `run` is back.
struct Transfer {
  const HttpRequest& request;
  const JobControl& job;
  CURL* handle;
  HttpReply reply;
  uint64_t received = 0;
  uint64_t skipped = 0;  ///< of what was there already and came once more
  std::optional<HttpError> stopped;

  bool take(std::string_view piece) {
    using enum HttpError::Kind;
    received += piece.size();
    // Checked before the piece is kept or passed on. With a limit of 10, pieces of 6 and 4 pass;
    // after 6 and 5 the second one is refused whole. Skipped bytes count as well.
    if (received > request.most_bytes) return stop({TooLong, "the answer is longer than expected"});
    long status = 0;
    CURL_CALL(curl_easy_getinfo)(handle, CURLINFO_RESPONSE_CODE, &status);
    // The text of an error, such as a 404 page, goes to the body even if there is an `on_data`, so
    // it never mixes with the data.
    if (!request.on_data || (status != 200 && status != 206)) {
      reply.body += piece;
    } else {
      std::string_view rest = piece;
      // Status 206 begins at `first_byte`, 200 begins at zero. With `first_byte` 1000 and pieces
      // of 600, the first is dropped whole, and the second loses 400 and passes on 200.
      if (status == 200 && skipped < request.first_byte) {
        const uint64_t known = std::min<uint64_t>(request.first_byte - skipped, piece.size());
        skipped += known;
        rest.remove_prefix(known);
      }
      if (!rest.empty() && !request.on_data(rest)) return stop({Cancelled, "cancelled"});
    }
    curl_off_t length = -1;
    CURL_CALL(curl_easy_getinfo)(handle, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    // Stays at -1 when the server names no length. With 206 it is the length of the part that is
    // sent, so progress runs from 0 to 1 for that part.
    if (length > 0) job.report(static_cast<float>(received) / static_cast<float>(length));
    return true;
  }

  bool stop(HttpError error) {
    stopped = std::move(error);
    return false;
  }
};

// The third argument is the number of bytes, as the second is always 1. Any other number than that
// in return makes the library end the transfer.
size_t on_body(char* data, size_t, size_t size, void* transfer) {
  return static_cast<Transfer*>(transfer)->take({data, size}) ? size : CURL_WRITEFUNC_ERROR;
}

struct FreeList {
  void operator()(curl_slist* list) const { CURL_CALL(curl_slist_free_all)(list); }
};

/// The library's own waiting looks too seldom whether it is still wanted.
CURLcode run(CURLM* many, CURL* handle, const JobControl& job, std::optional<HttpError>& stopped) {
  CURL_CALL(curl_multi_add_handle)(many, handle);
  CURLcode result = CURLE_OK;
  for (int running = 1; running > 0;) {
    if (CURL_CALL(curl_multi_perform)(many, &running) != CURLM_OK) {
      result = CURLE_FAILED_INIT;
      break;
    }
    int left = 0;
    while (const CURLMsg* message = CURL_CALL(curl_multi_info_read)(many, &left))
      if (message->msg == CURLMSG_DONE) result = message->data.result;
    // Looked at after the messages: a transfer that finished in this round counts as finished,
    // even if the job was cancelled meanwhile.
    if (running > 0 && job.is_cancelled()) {
      stopped = {HttpError::Kind::Cancelled, "cancelled"};
      break;
    }
    // Returns early when something arrives; the 100 ms are the longest that a cancelled job goes
    // unnoticed here.
    if (running > 0) CURL_CALL(curl_multi_poll)(many, nullptr, 0, 100, nullptr);
  }
  CURL_CALL(curl_multi_remove_handle)(many, handle);
  return result;
}

}  // namespace

bool is_https(std::string_view address) {
  constexpr std::string_view scheme = "https://";
  return address.size() > scheme.size() &&
         ::strncasecmp(address.data(), scheme.data(), scheme.size()) == 0;
}

Result<HttpReply, HttpError> fetch(const HttpRequest& request, const JobControl& job) {
  using enum HttpError::Kind;
  const bool only_https = !request.allow_plain_http || request.login;
  if (only_https && !is_https(request.address))
    return Err(HttpError{AddressNotAllowed, "the address does not begin with https://"});

  const HttpError not_started{Network, "the network library did not start"};
  if (!start_library()) return Err(not_started);
  const std::unique_ptr<CURL, void (*)(CURL*)> owned(CURL_CALL(curl_easy_init)(),
                                                     CURL_CALL(curl_easy_cleanup));
  const std::unique_ptr<CURLM, CURLMcode (*)(CURLM*)> many(CURL_CALL(curl_multi_init)(),
                                                           CURL_CALL(curl_multi_cleanup));
  CURL* handle = owned.get();
  if (!handle || !many) return Err(not_started);

  char problem[CURL_ERROR_SIZE] = "";
  Transfer transfer{.request = request, .job = job, .handle = handle};
  // Holds for redirects as well, so an https address cannot lead on to http when only https is
  // allowed.
  const char* protocols = only_https ? "https" : "http,https";
  set(handle, CURLOPT_URL, request.address.c_str());
  set(handle, CURLOPT_PROTOCOLS_STR, protocols);
  set(handle, CURLOPT_REDIR_PROTOCOLS_STR, protocols);
  set(handle, CURLOPT_FOLLOWLOCATION, 1L);
  set(handle, CURLOPT_MAXREDIRS, static_cast<long>(request.most_redirects));
  set(handle, CURLOPT_NOSIGNAL, 1L);
  set(handle, CURLOPT_ERRORBUFFER, problem);
  set(handle, CURLOPT_WRITEFUNCTION, on_body);
  set(handle, CURLOPT_WRITEDATA, &transfer);
  set(handle, CURLOPT_CONNECTTIMEOUT_MS, milliseconds(request.connect_time));
  set(handle, CURLOPT_LOW_SPEED_LIMIT, 1L);
  set(handle, CURLOPT_LOW_SPEED_TIME, std::max(1L, milliseconds(request.silent_time) / 1000));
  if (request.whole_time) set(handle, CURLOPT_TIMEOUT_MS, milliseconds(*request.whole_time));
  if (!request.user_agent.empty()) set(handle, CURLOPT_USERAGENT, request.user_agent.c_str());
  // The library does not copy the body but reads it from the request during the transfer. Its size
  // is given apart, so it may hold zero bytes.
  if (request.body) {
    // Otherwise a redirect would turn it into a GET.
    set(handle, CURLOPT_POSTREDIR, static_cast<long>(CURL_REDIR_POST_ALL));
    set(handle, CURLOPT_POSTFIELDS, request.body->data());
    set(handle, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body->size()));
  }
  if (request.login) {
    std::string password(request.login->password.view());
    set(handle, CURLOPT_HTTPAUTH, CURLAUTH_BASIC);
    set(handle, CURLOPT_USERNAME, request.login->user.c_str());
    set(handle, CURLOPT_PASSWORD, password.c_str());
    // The library has made its own copy by now.
    wipe(password);
  }
  std::unique_ptr<curl_slist, FreeList> headers;
  auto add_header = [&](const std::string& header) {
    headers.reset(CURL_CALL(curl_slist_append)(headers.release(), header.c_str()));
  };
  for (const std::string& header : request.headers) add_header(header);
  // Bytes count from zero: with 1000 there already, "bytes=1000-" asks for the 1001st and all
  // after it.
  if (request.first_byte > 0) add_header(fmt::format("Range: bytes={}-", request.first_byte));
  set(handle, CURLOPT_HTTPHEADER, headers.get());

  const CURLcode result = run(many.get(), handle, job, transfer.stopped);
  if (transfer.stopped) return Err(std::move(*transfer.stopped));
  // Also the result of a redirect to a protocol that was not allowed above.
  if (result == CURLE_UNSUPPORTED_PROTOCOL)
    return Err(HttpError{AddressNotAllowed, "the address is not allowed"});
  if (result != CURLE_OK)
    return Err(HttpError{Network, *problem ? problem : CURL_CALL(curl_easy_strerror)(result)});
  long status = 0;
  CURL_CALL(curl_easy_getinfo)(handle, CURLINFO_RESPONSE_CODE, &status);
  transfer.reply.status = static_cast<int>(status);
  return std::move(transfer.reply);
}

}  // namespace platform
