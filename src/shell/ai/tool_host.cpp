#include "shell/ai/tool_host.h"

#include <algorithm>
#include <array>

namespace shell::ai {

namespace {
/// In the order of the failures.
constexpr std::array<std::string_view, 13> failure_names = {
    "denied",     "expired",           "busy",         "off",       "no_document",
    "restricted", "invalid_arguments", "unknown_tool", "not_found", "rate_limited",
    "too_large",  "cancelled",         "failed"};
}  // namespace

std::string_view name_of(ToolFailure failure) {
  return failure_names[static_cast<size_t>(failure)];
}

std::optional<ToolFailure> failure_of_name(std::string_view name) {
  const auto found = std::ranges::find(failure_names, name);
  if (found == failure_names.end()) return std::nullopt;
  return static_cast<ToolFailure>(found - failure_names.begin());
}

}  // namespace shell::ai
