#pragma once

#include <optional>
#include <string>
#include <string_view>

// Some models think aloud before they answer, between "<think>" and "</think>". Nobody sees that.

namespace shell::ai::chat {

/// Where the answer begins; none as long as that can't be told.
std::optional<size_t> visible_start(std::string_view output);

/// The answer in all that a model wrote.
std::string finished_answer(std::string_view output);

}  // namespace shell::ai::chat
