#pragma once

#include <span>

#include "pdf_editor/ai/tool_run.h"

// The tools that assistants can use. Their order, names and texts are known to programs outside.

namespace pdf_editor::ai {

struct Tool {
  shell::ai::ToolSpec spec;
  Task<ToolReply> (*run)(RunPtr run);
};

std::span<const Tool> tools();
/// By its exact name; null if there is none.
const Tool* find_tool(std::string_view name);

}  // namespace pdf_editor::ai
