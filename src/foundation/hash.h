#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace foundation {

using Sha256 = std::array<uint8_t, 32>;

Sha256 sha256(std::string_view bytes);

/// The same for what comes piece by piece.
class Sha256Stream {
 public:
  Sha256Stream();
  void add(std::string_view bytes);
  Sha256 finish();

 private:
  alignas(8) std::array<std::byte, 112> state_;
};

/// Lower-case hexadecimal digits.
std::string to_hex(std::span<const uint8_t> bytes);
/// The form in which `to_hex` writes a Sha256.
bool is_sha256_text(std::string_view text);

/// A quick hash for tables in memory: not stable between versions, not secure.
uint64_t quick_hash(std::string_view bytes, uint64_t seed = 0);

inline uint64_t mix_hash(uint64_t a, uint64_t b) {
  return (a ^ (b + 0x9e3779b97f4a7c15ULL + (a << 6) + (a >> 2))) * 0xff51afd7ed558ccdULL;
}

}  // namespace foundation
