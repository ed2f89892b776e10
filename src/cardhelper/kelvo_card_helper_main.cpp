#include <fcntl.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <optional>

#include "cardhelper/protocol.h"
#include "cardhelper/sign.h"
#include "platform/file_descriptor.h"

// Speaks to smart cards for Kelvo PDF: one request on standard input, one reply on standard output.
// The cards' own libraries run here, where a crash costs one signature and nothing else.

namespace {

using namespace cardhelper;

/// One line without its end. Nothing when it is too long or does not end.
std::optional<Secret> read_line(size_t limit) {
  std::string line;
  line.reserve(limit);
  char byte = 0;
  bool ended = false;
  while (!ended && line.size() < limit) {
    const ssize_t count = ::read(STDIN_FILENO, &byte, 1);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) break;
    line += byte;
    ended = byte == '\n';
  }
  while (line.ends_with('\n') || line.ends_with('\r')) line.pop_back();
  Secret result = Secret::take(line);
  return ended ? std::optional(std::move(result)) : std::nullopt;
}

Reply bad_request(const char* text) {
  return Failure{FailureCode::BadRequest, text};
}

template <class T>
Reply reply_of(Result<T, Failure> result) {
  return result ? Reply(std::move(*result)) : Reply(std::move(result.error()));
}

Reply serve() {
  const auto line = read_line(65'536);
  if (!line) return bad_request("no request");
  const auto request = read_request(line->view());
  if (!request)
    return bad_request(request.error() == "bad data" ? "unreadable data" : "unreadable request");
  if (const auto* list = std::get_if<ListTokens>(&*request))
    return reply_of(list_tokens(list->module));
  const auto& signing = std::get<Sign>(*request);
  const auto pin = signing.pin ? read_line(1'024) : Secret();
  return pin ? reply_of(sign(signing, *pin)) : bad_request("no PIN line");
}

}  // namespace

int main() {
  ::prctl(PR_SET_DUMPABLE, 0);  // a crash must not leave the PIN in a file
  // When the card service or the main program goes away, a write fails and no more.
  std::signal(SIGPIPE, SIG_IGN);
  // Whatever a card's library prints does not get into the reply.
  const int output = ::dup(STDOUT_FILENO);
  ::dup2(::open("/dev/null", O_WRONLY | O_CLOEXEC), STDOUT_FILENO);

  const std::string reply = write_reply(serve()) + "\n";
  if (platform::write_all(output, reply) != 0) ::_exit(1);
  ::_exit(0);  // without the clean-up of the card's library, which may hang
}
