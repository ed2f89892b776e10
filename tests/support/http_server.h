#pragma once

#include <functional>
#include <string>
#include <thread>

/// Answers plain HTTP on a port of this machine, one request at a time.
///
///   HttpServer server([](const std::string& request) { return http_reply(200, "hello"); });
///   fetch({.address = server.address() + "/x", .allow_plain_http = true});
class HttpServer {
 public:
  /// `answer` gets the whole request, head and body, and gives the whole answer. An empty answer
  /// lets the client wait until the server goes.
  explicit HttpServer(std::function<std::string(const std::string& request)> answer);
  ~HttpServer();
  std::string address() const;  ///< "http://127.0.0.1:4711"

 private:
  void serve();

  std::function<std::string(const std::string&)> answer_;
  int listener_ = -1;
  int stop_[2] = {-1, -1};
  std::thread thread_;
};

std::string http_reply(int status, const std::string& body, const std::string& headers = "");
/// What follows the head of a request.
std::string http_body(const std::string& request);
