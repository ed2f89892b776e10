#include "shell/ai/chat/visible_text.h"

#include "foundation/trim.h"

namespace shell::ai::chat {

namespace {

size_t skip_blanks(std::string_view text, size_t from) {
  const std::string_view rest = foundation::trimmed(text.substr(from));
  return rest.empty() ? text.size() : static_cast<size_t>(rest.data() - text.data());
}

}  // namespace

std::optional<size_t> visible_start(std::string_view output) {
  constexpr std::string_view open = "<think>", close = "</think>";
  const size_t start = skip_blanks(output, 0);
  const std::string_view rest = output.substr(start);
  if (rest.size() < open.size())
    return !rest.empty() && open.starts_with(rest) ? std::nullopt : std::optional(start);
  if (!rest.starts_with(open)) return start;
  const size_t end = output.find(close, start);
  if (end == output.npos) return std::nullopt;
  return skip_blanks(output, end + close.size());
}

std::string finished_answer(std::string_view output) {
  const std::string_view answer = output.substr(visible_start(output).value_or(output.size()));
  return std::string(foundation::trimmed(answer));
}

}  // namespace shell::ai::chat
