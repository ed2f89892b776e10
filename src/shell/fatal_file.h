#pragma once

#include <cstdint>
#include <span>

namespace shell {

/// When the program fails, "last-panic.txt" in the data folder tells the next start, or whoever
/// helps the user, what happened: the version and process, where it was, and the message. The
/// second line holds code addresses for addr2line, scrambled with kPanicSeed, as hex digits.
void install_fatal_file();

inline constexpr uint64_t kPanicSeed = 0x6b656c766f706466;
/// Its own inverse.
void scramble(std::span<uint8_t> bytes, uint64_t seed);

}  // namespace shell
