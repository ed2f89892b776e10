#pragma once

#include "framework/element.h"

// The inside of global element ids; everybody else only compares and prints them.

namespace framework {

/// Spreads two numbers over 64 bits, well enough to stand for what they came from.
constexpr uint64_t mix_hash(uint64_t a, uint64_t b) {
  uint64_t x = a * 0x9e3779b97f4a7c15 ^ (b + 0x7f4a7c159e3779b9);
  x = (x ^ x >> 30) * 0xbf58476d1ce4e5b9;
  x = (x ^ x >> 27) * 0x94d049bb133111eb;
  return x ^ x >> 31;
}

struct GlobalElementId::Node {
  std::shared_ptr<const Node> parent;
  ElementId id;
  uint64_t hash = 0;  ///< of the whole path
};

}  // namespace framework
