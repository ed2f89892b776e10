#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/job_control.h"
#include "foundation/result.h"
#include "shell/ml/error.h"

namespace shell::ai::chat {

struct Message {
  enum class Role : uint8_t { System, User } role = Role::User;
  std::string content;
};

/// A language model that runs on this computer. From any thread but the UI's; one answer at a time.
class ChatModel {
 public:
  virtual ~ChatModel() = default;

  /// How much it can have in view, question and answer together, in tokens.
  virtual uint32_t context_size() const = 0;
  virtual size_t count_tokens(std::string_view text) const = 0;

  /// The answer, of at most `most_tokens`. `on_text` hears it while it grows.
  using OnText = std::function<void(std::string_view piece)>;
  virtual Result<std::string, ml::Error> generate(const std::vector<Message>& messages,
                                                  size_t most_tokens, const OnText& on_text,
                                                  const JobControl& job) = 0;
};

}  // namespace shell::ai::chat
