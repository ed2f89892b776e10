#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace foundation {

/// Fills `bytes` from the operating system's secure random source. It never fails.
void fill_random(std::span<uint8_t> bytes);
std::string random_bytes(size_t count);
uint64_t random_u64();

}  // namespace foundation
