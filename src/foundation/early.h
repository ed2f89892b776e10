#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <thread>

namespace foundation {

/// A value that another thread begins to make before it is needed. Whoever needs it first makes it
/// himself if that thread has not started yet, which may take long on a busy machine.
template <class T>
class Early {
 public:
  explicit Early(std::function<T()> make)
      : make_(std::move(make)), thread_([this] { make_once(); }) {}
  ~Early() { thread_.join(); }
  Early(const Early&) = delete;

  T& get() {
    make_once();
    return *value_;
  }

 private:
  void make_once() {
    std::call_once(once_, [this] { value_.emplace(make_()); });
  }

  std::function<T()> make_;
  std::once_flag once_;
  std::optional<T> value_;
  std::thread thread_;  // the last one: it uses the others
};

}  // namespace foundation

using foundation::Early;
