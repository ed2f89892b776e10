#pragma once

#include "foundation/channel.h"

namespace foundation {

/// Tasks that must not run side by side:
///
///   const auto turn = co_await turns_.next();   // ends with the task, however that ends
class Turns {
 public:
  using Turn = Sender<char>;

  Task<Turn> next() {
    auto [turn, is_over] = channel<char>();
    const auto before = std::exchange(last_, is_over);
    if (before) co_await before.receive();
    co_return std::move(turn);
  }

 private:
  Receiver<char> last_;
};

}  // namespace foundation
