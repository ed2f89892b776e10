#pragma once

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "foundation/task.h"

// Channels carry values between threads and tasks.
//
//   auto [sender, receiver] = channel<Progress>();     // any number of values, senders, receivers
//   auto [reply, answer] = oneshot<Picture>();         // one value
//
//   std::optional<Progress> next = co_await receiver.receive();   // in a task
//   std::optional<Progress> next = receiver.wait();               // on a thread that may block
//
// No value means: every sender is gone and nothing is left. Each value reaches one receiver.

namespace foundation {
namespace detail {

template <class T>
struct ChannelState {
  std::mutex mutex;
  std::condition_variable changed;
  std::deque<T> values;
  std::vector<Waker> waiters;
  size_t senders = 0;
  size_t receivers = 0;

  void notify(std::unique_lock<std::mutex> lock) {
    auto wake = std::exchange(waiters, {});
    lock.unlock();
    changed.notify_all();
    for (auto& waiter : wake) waiter.wake();
  }
};

/// Counts copies in one of the two counters; the last one to go wakes the other side.
template <class T, size_t ChannelState<T>::*counter>
class ChannelEnd {
 public:
  ChannelEnd() = default;
  explicit ChannelEnd(std::shared_ptr<ChannelState<T>> state) : state_(std::move(state)) { join(); }
  ChannelEnd(const ChannelEnd& other) : state_(other.state_) { join(); }
  ChannelEnd(ChannelEnd&& other) noexcept : state_(std::exchange(other.state_, nullptr)) {}
  ChannelEnd& operator=(ChannelEnd other) noexcept {
    std::swap(state_, other.state_);
    return *this;
  }
  ~ChannelEnd() {
    if (!state_) return;
    std::unique_lock lock(state_->mutex);
    if (--(*state_.*counter) == 0) state_->notify(std::move(lock));
  }
  explicit operator bool() const { return state_ != nullptr; }

 protected:
  std::shared_ptr<ChannelState<T>> state_;

 private:
  void join() {
    if (!state_) return;
    std::lock_guard lock(state_->mutex);
    ++(*state_.*counter);
  }
};

}  // namespace detail

template <class T>
class Sender : public detail::ChannelEnd<T, &detail::ChannelState<T>::senders> {
 public:
  using detail::ChannelEnd<T, &detail::ChannelState<T>::senders>::ChannelEnd;

  /// False when no receiver is left; the value is dropped then.
  bool send(T value) const {
    std::unique_lock lock(this->state_->mutex);
    if (this->state_->receivers == 0) return false;
    this->state_->values.push_back(std::move(value));
    this->state_->notify(std::move(lock));
    return true;
  }
  /// True when nobody will receive what is sent: the work behind it can be skipped.
  bool is_closed() const {
    std::lock_guard lock(this->state_->mutex);
    return this->state_->receivers == 0;
  }
};

template <class T>
class Receiver : public detail::ChannelEnd<T, &detail::ChannelState<T>::receivers> {
 public:
  using detail::ChannelEnd<T, &detail::ChannelState<T>::receivers>::ChannelEnd;

  Task<std::optional<T>> receive() const { return receive_from(this->state_); }

  std::optional<T> try_receive() const {
    std::lock_guard lock(this->state_->mutex);
    return take(*this->state_);
  }

  /// Blocks this thread; never on the UI thread.
  std::optional<T> wait() const {
    std::unique_lock lock(this->state_->mutex);
    this->state_->changed.wait(lock, [&] { return settled(*this->state_); });
    return take(*this->state_);
  }
  std::optional<T> wait_for(Duration time) const {
    std::unique_lock lock(this->state_->mutex);
    this->state_->changed.wait_for(lock, time, [&] { return settled(*this->state_); });
    return take(*this->state_);
  }
  /// True when no value is left and none can come.
  bool is_closed() const {
    std::lock_guard lock(this->state_->mutex);
    return this->state_->values.empty() && this->state_->senders == 0;
  }

 private:
  using State = detail::ChannelState<T>;

  static bool settled(State& state) { return !state.values.empty() || state.senders == 0; }
  static std::optional<T> take(State& state) {
    if (state.values.empty()) return std::nullopt;
    std::optional<T> value(std::move(state.values.front()));
    state.values.pop_front();
    return value;
  }
  static Task<std::optional<T>> receive_from(std::shared_ptr<State> state) {
    while (true) {
      {
        std::lock_guard lock(state->mutex);
        if (settled(*state)) co_return take(*state);
      }
      co_await suspend([&state](Waker waker) {
        std::unique_lock lock(state->mutex);
        if (settled(*state)) {
          lock.unlock();
          waker.wake();
        } else {
          state->waiters.push_back(std::move(waker));
        }
      });
    }
  }
};

template <class T>
std::pair<Sender<T>, Receiver<T>> channel() {
  auto state = std::make_shared<detail::ChannelState<T>>();
  return {Sender<T>(state), Receiver<T>(state)};
}

/// A channel for one value: sending uses the sender up.
template <class T>
class OneshotSender {
 public:
  explicit OneshotSender(Sender<T> sender) : sender_(std::move(sender)) {}
  OneshotSender(OneshotSender&&) noexcept = default;
  OneshotSender& operator=(OneshotSender&&) noexcept = default;

  bool send(T value) && {
    Sender<T> sender(std::move(sender_));
    return sender && sender.send(std::move(value));
  }
  bool is_closed() const { return !sender_ || sender_.is_closed(); }

 private:
  Sender<T> sender_;
};

template <class T>
std::pair<OneshotSender<T>, Receiver<T>> oneshot() {
  auto [sender, receiver] = channel<T>();
  return {OneshotSender<T>(std::move(sender)), std::move(receiver)};
}

}  // namespace foundation

using foundation::channel;
using foundation::oneshot;
using foundation::OneshotSender;
using foundation::Receiver;
using foundation::Sender;
