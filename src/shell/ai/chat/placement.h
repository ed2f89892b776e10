#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

namespace shell::ai::chat {

/// How much of a model a graphics card takes.
struct Placement {
  static constexpr uint32_t all_layers = 999;
  size_t device = 0;    ///< in the library's list
  uint32_t layers = 0;  ///< 0: the processor runs all of it

  bool uses_card() const { return layers > 0; }
  bool uses_processor() const { return layers != all_layers; }
};

/// How many layers find room beside what the work itself needs. Less than a quarter of them is not
/// worth the way.
uint32_t layers_for(uint64_t free_memory, uint64_t model_size, std::optional<uint32_t> layers,
                    uint32_t context_size);

/// For the best card that is free enough; the processor without one.
Placement choose_placement(const std::filesystem::path& model, uint32_t context_size);

}  // namespace shell::ai::chat
