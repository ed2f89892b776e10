#pragma once

#include <filesystem>
#include <memory>
#include <mutex>

#include "shell/ai/chat/chat_model.h"
#include "shell/ai/chat/placement.h"

struct llama_model;

namespace shell::ai::chat {

struct ModelOptions {
  uint32_t context_size = 8192;
  bool use_graphics_card = false;
  uint32_t threads = 0;  ///< of the processor; 0: as many as are free
  bool operator==(const ModelOptions&) const = default;
};

/// A model from a file, run by llama.cpp.
class LocalModel final : public ChatModel {
 public:
  /// `job` stops the loading.
  static Result<std::shared_ptr<LocalModel>, ml::Error> load(std::filesystem::path file,
                                                             const ModelOptions& options,
                                                             const JobControl& job);

  uint32_t context_size() const override { return context_size_; }
  size_t count_tokens(std::string_view text) const override;
  /// When the graphics card fails, the processor takes over.
  Result<std::string, ml::Error> generate(const std::vector<Message>& messages, size_t most_tokens,
                                          const OnText& on_text, const JobControl& job) override;

 private:
  LocalModel(std::filesystem::path file, const ModelOptions& options)
      : file_(std::move(file)), options_(options) {}
  Result<void, ml::Error> load_to(Placement placement, const JobControl& job);

  const std::filesystem::path file_;
  const ModelOptions options_;
  uint32_t context_size_ = 0;
  std::mutex generating_;
  Placement placement_;
  std::shared_ptr<llama_model> model_;
};

/// Keeps a loaded model for the next question. From any thread.
class ModelSlot {
 public:
  /// The model of the assistant. `on_load` is called if it has to be loaded first.
  Result<std::shared_ptr<ChatModel>, ml::Error> get(const ModelOptions& options,
                                                    const std::function<void()>& on_load,
                                                    const JobControl& job);
  /// Frees it as soon as nobody uses it.
  void release();
  /// For tests: the answer to every `get`.
  void put(std::shared_ptr<ChatModel> model);

 private:
  std::mutex mutex_;
  std::shared_ptr<ChatModel> model_;
  std::optional<ModelOptions> options_;  ///< none: whatever is asked for
};

}  // namespace shell::ai::chat
