#include "platform/http.h"

#include <gtest/gtest.h>

#include <thread>

#include "support/http_server.h"

namespace platform {
namespace {

using Kind = HttpError::Kind;

TEST(Http, AsksAServer) {
  HttpServer server([](const std::string& request) {
    if (request.starts_with("GET /gone ")) return http_reply(404, "no");
    if (request.starts_with("POST /old ")) return http_reply(302, "", "Location: /new\r\n");
    if (request.starts_with("POST /new ")) return http_reply(200, "got " + http_body(request));
    return http_reply(200, std::string(100'000, 'x'));
  });
  const auto get = [&](const char* path) {
    return HttpRequest{.address = server.address() + path, .allow_plain_http = true};
  };
  EXPECT_EQ(fetch(get("/gone"))->status, 404);

  HttpRequest post = get("/old");
  post.body = "question";
  EXPECT_EQ(fetch(post)->body, "got question");

  HttpRequest large = get("/large");
  size_t received = 0;
  large.on_data = [&](std::string_view piece) { return received += piece.size(), true; };
  const JobControl job = JobControl::watched();
  EXPECT_TRUE(fetch(large, job));
  EXPECT_EQ(received, 100'000u);
  EXPECT_EQ(job.progress().done, 1);
  large.most_bytes = 99'999;
  EXPECT_EQ(fetch(large).error().kind, Kind::TooLong);
}

TEST(Http, SendsNothingInTheClear) {
  bool asked = false;
  HttpServer server([&](const std::string&) { return asked = true, http_reply(200, ""); });
  HttpRequest request{.address = server.address()};
  EXPECT_EQ(fetch(request).error().kind, Kind::AddressNotAllowed);
  request.allow_plain_http = true;
  request.login = HttpLogin{"ana", Secret("secret")};
  EXPECT_EQ(fetch(request).error().kind, Kind::AddressNotAllowed);
  EXPECT_FALSE(asked);
}

TEST(Http, CanBeStopped) {
  HttpServer server([](const std::string&) { return std::string(); });
  const JobControl job = JobControl::watched();
  std::thread user([&] {
    std::this_thread::sleep_for(50ms);
    job.cancel();
  });
  const Instant start = foundation::monotonic_now();
  EXPECT_EQ(fetch({.address = server.address(), .allow_plain_http = true}, job).error().kind,
            Kind::Cancelled);
  EXPECT_LT(foundation::monotonic_now() - start, 2s);
  user.join();
}

}  // namespace
}  // namespace platform
