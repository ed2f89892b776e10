/*
 * Draws random bytes from the kernel; the string and the number are both filled through
 * `fill_random`. A failure other than an interruption stops the program.
 */
#include "foundation/random.h"

#include <sys/random.h>
#include <cerrno>

#include "foundation/fatal.h"

namespace foundation {

void fill_random(std::span<uint8_t> bytes) {
  while (!bytes.empty()) {
    ssize_t got = getrandom(bytes.data(), bytes.size(), 0);
    if (got < 0 && errno == EINTR) continue;
    expect(got > 0, "the system gives no random numbers");
    // A call may give less than asked: 256 of 1000 leaves 744 for the next round.
    bytes = bytes.subspan(static_cast<size_t>(got));
  }
}

std::string random_bytes(size_t count) {
  std::string bytes(count, '\0');
  fill_random({reinterpret_cast<uint8_t*>(bytes.data()), bytes.size()});
  return bytes;
}

uint64_t random_u64() {
  uint64_t value = 0;
  fill_random({reinterpret_cast<uint8_t*>(&value), sizeof value});
  return value;
}

}  // namespace foundation
