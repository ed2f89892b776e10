#include "support/http_server.h"

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

std::string http_reply(int status, const std::string& body, const std::string& headers) {
  return "HTTP/1.1 " + std::to_string(status) +
         " -\r\nConnection: close\r\nContent-Length: " + std::to_string(body.size()) + "\r\n" +
         headers + "\r\n" + body;
}

std::string http_body(const std::string& request) {
  return request.substr(request.find("\r\n\r\n") + 4);
}

HttpServer::HttpServer(std::function<std::string(const std::string&)> answer)
    : answer_(std::move(answer)), listener_(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in local{};
  local.sin_family = AF_INET;
  local.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  if (::bind(listener_, reinterpret_cast<sockaddr*>(&local), sizeof local) != 0 ||
      ::listen(listener_, 8) != 0 || ::pipe(stop_) != 0)
    std::abort();
  thread_ = std::thread([this] { serve(); });
}

HttpServer::~HttpServer() {
  ::close(stop_[1]);
  thread_.join();
  ::close(stop_[0]);
  ::close(listener_);
}

std::string HttpServer::address() const {
  sockaddr_in local{};
  socklen_t size = sizeof local;
  ::getsockname(listener_, reinterpret_cast<sockaddr*>(&local), &size);
  return "http://127.0.0.1:" + std::to_string(ntohs(local.sin_port));
}

namespace {

std::string read_request(int connection) {
  std::string request;
  char buffer[4096];
  for (;;) {
    const size_t head = request.find("\r\n\r\n");
    if (head != std::string::npos) {
      const char* length = ::strcasestr(request.c_str(), "content-length:");
      const size_t body = length ? std::strtoul(length + 15, nullptr, 10) : 0;
      if (request.size() >= head + 4 + body) return request;
    }
    const ssize_t count = ::read(connection, buffer, sizeof buffer);
    if (count <= 0) return request;
    request.append(buffer, static_cast<size_t>(count));
  }
}

}  // namespace

void HttpServer::serve() {
  std::vector<int> waiting;
  for (;;) {
    pollfd files[] = {{listener_, POLLIN, 0}, {stop_[0], POLLIN, 0}};
    ::poll(files, 2, -1);
    if (files[1].revents) break;
    const int connection = ::accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
    const std::string reply = answer_(read_request(connection));
    if (reply.empty()) {
      waiting.push_back(connection);
      continue;
    }
    ::send(connection, reply.data(), reply.size(), MSG_NOSIGNAL);
    ::close(connection);
  }
  for (int connection : waiting) ::close(connection);
}
