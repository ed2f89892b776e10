#pragma once

#include "shell/ai/chat/chat_model.h"

struct llama_model;

namespace shell::ai::chat {

/// Which model, and how much it may have in view.
struct Generation {
  const llama_model* model;
  uint32_t context_size;
  uint32_t threads;
};

/// One answer, word by word.
Result<std::string, ml::Error> generate(const Generation& options,
                                        const std::vector<Message>& messages, size_t most_tokens,
                                        const ChatModel::OnText& on_text, const JobControl& job);

size_t count_tokens(const llama_model* model, std::string_view text);

}  // namespace shell::ai::chat
