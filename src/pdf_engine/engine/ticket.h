#pragma once

#include "foundation/channel.h"
#include "foundation/result.h"
#include "pdf_engine/engine/error.h"

namespace pdf_editor::engine {

/// The answer to one engine request, still to come.
///
///   auto picture = co_await engine.render_page(document, request);   // in a task
///   auto picture = engine.render_page(document, request).wait();     // on a thread that may block
///
/// Dropping a ticket cancels its request as long as it has not begun; saving, undo, redo and
/// closing run all the same. A request that never ran is answered by `Cancelled`.
template <class T>
class [[nodiscard]] Ticket {
 public:
  using Reply = Result<T, EngineError>;

  Ticket() = default;
  explicit Ticket(Receiver<Reply> receiver) : receiver_(std::move(receiver)) {}

  Reply wait() const { return answer(receiver_.wait()); }
  /// Nothing when it does not come within this time.
  std::optional<Reply> wait_for(Duration time) const {
    if (auto reply = receiver_.wait_for(time)) return answer(std::move(reply));
    if (receiver_.is_closed()) return answer(std::nullopt);
    return std::nullopt;
  }
  /// The answer if it is there already.
  std::optional<Reply> poll() const {
    if (auto reply = receiver_.try_receive()) return answer(std::move(reply));
    if (receiver_.is_closed()) return answer(std::nullopt);
    return std::nullopt;
  }
  explicit operator bool() const { return static_cast<bool>(receiver_); }

  auto operator co_await() && { return receive(std::move(receiver_)).operator co_await(); }

 private:
  static Reply answer(std::optional<Reply> reply) {
    if (reply) {
      if constexpr (requires(T value) { value.receive(); })
        if (*reply) (*reply)->receive();
      return std::move(*reply);
    }
    return Err(EngineError(EngineError::Kind::Cancelled));
  }
  static Task<Reply> receive(Receiver<Reply> receiver) {
    co_return answer(co_await receiver.receive());
  }

  Receiver<Reply> receiver_;
};

}  // namespace pdf_editor::engine
