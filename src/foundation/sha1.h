#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace foundation {

/// Only to compare with what others have published: SHA-1 is no longer secure by itself.
class Sha1Stream {
 public:
  Sha1Stream();
  void add(std::string_view bytes);
  std::array<uint8_t, 20> finish();

 private:
  alignas(8) std::array<std::byte, 96> state_;
};

}  // namespace foundation
