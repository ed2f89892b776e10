#include "shell/ai/chat/placement.h"

#include <algorithm>

#include "shell/ai/chat/llama_library.h"

namespace shell::ai::chat {

namespace {

/// From the file's head; its gigabytes are not read.
std::optional<uint32_t> count_layers(const std::filesystem::path& model) {
  gguf_context* file = LLAMA_CALL(gguf_init_from_file)(model.c_str(), {.no_alloc = true});
  if (!file) return std::nullopt;
  const std::unique_ptr<gguf_context, void (*)(gguf_context*)> owned(file, LLAMA_CALL(gguf_free));
  const int64_t name = LLAMA_CALL(gguf_find_key)(file, "general.architecture");
  if (name < 0 || LLAMA_CALL(gguf_get_kv_type)(file, name) != GGUF_TYPE_STRING) return std::nullopt;
  const std::string key = LLAMA_CALL(gguf_get_val_str)(file, name) + std::string(".block_count");
  const int64_t count = LLAMA_CALL(gguf_find_key)(file, key.c_str());
  if (count < 0 || LLAMA_CALL(gguf_get_kv_type)(file, count) != GGUF_TYPE_UINT32)
    return std::nullopt;
  return LLAMA_CALL(gguf_get_val_u32)(file, count);
}

struct Card {
  size_t index = 0;
  ggml_backend_dev_props facts{};

  /// Cards of their own are faster than those that share the processor's memory.
  bool is_better_than(const Card& other) const {
    const bool own = facts.type == GGML_BACKEND_DEVICE_TYPE_GPU;
    const bool other_own = other.facts.type == GGML_BACKEND_DEVICE_TYPE_GPU;
    return own != other_own ? own : facts.memory_free >= other.facts.memory_free;
  }
};

std::optional<Card> best_card() {
  std::optional<Card> best;
  for (size_t i = 0; i < LLAMA_CALL(ggml_backend_dev_count)(); ++i) {
    Card card{.index = i};
    LLAMA_CALL(ggml_backend_dev_get_props)(LLAMA_CALL(ggml_backend_dev_get)(i), &card.facts);
    const bool is_card = card.facts.type == GGML_BACKEND_DEVICE_TYPE_GPU ||
                         card.facts.type == GGML_BACKEND_DEVICE_TYPE_IGPU;
    if (is_card && (!best || card.is_better_than(*best))) best = card;
  }
  return best;
}

}  // namespace

uint32_t layers_for(uint64_t free_memory, uint64_t model_size, std::optional<uint32_t> layers,
                    uint32_t context_size) {
  constexpr uint64_t for_each_token = 32'768, for_the_work = 3ull << 29;
  const uint64_t reserve = context_size * for_each_token + for_the_work;
  if (model_size == 0) return 0;
  if (free_memory >= model_size + reserve) return Placement::all_layers;
  if (!layers || free_memory < reserve) return 0;
  const auto share = static_cast<double>(free_memory - reserve) / static_cast<double>(model_size);
  const auto fitting = std::min(static_cast<uint32_t>(share * *layers), *layers);
  return fitting * 4 >= *layers ? fitting : 0;
}

Placement choose_placement(const std::filesystem::path& model, uint32_t context_size) {
  const auto card = best_card();
  if (!card) return {};
  std::error_code error;
  const uint64_t size = std::filesystem::file_size(model, error);
  const Placement placement{card->index, layers_for(card->facts.memory_free, error ? 0 : size,
                                                    count_layers(model), context_size)};
  log_info("assistant", "{}: {} MB free, {}", card->facts.description,
           card->facts.memory_free >> 20,
           !placement.uses_card()        ? "the processor runs the model"
           : !placement.uses_processor() ? "it runs the whole model"
                                         : fmt::format("it runs {} layers", placement.layers));
  return placement;
}

}  // namespace shell::ai::chat
