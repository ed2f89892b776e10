#include "pdf_editor/ai/tool_runner.h"

#include "framework/user_attention.h"
#include "pdf_editor/ai/catalog.h"
#include "ui_component/root.h"

namespace pdf_editor::ai {

std::vector<shell::ai::ToolSpec> ToolRunner::tools() const {
  std::vector<shell::ai::ToolSpec> all;
  for (const Tool& tool : ai::tools()) all.push_back(tool.spec);
  return all;
}

bool ToolRunner::is_busy() const {
  bool busy = false;
  window_.update([&](framework::Window& it) {
    const auto state = ui_component::root::WindowState::find(it);
    busy = framework::has_prompt(it) || (state && state->has_layers());
  });
  return busy;
}

Task<ToolReply> ToolRunner::run(shell::ai::ToolCall call) {
  auto answer = [](ToolFailure kind, const char* message) {
    return Task<ToolReply>::ready(ToolReply(Err(ToolError{kind, message})));
  };
  auto documents = documents_.upgrade();
  if (!documents) return answer(ToolFailure::Failed, "The app's window is not open.");
  const Tool* tool = find_tool(call.tool);
  if (!tool) return answer(ToolFailure::UnknownTool, "There is no tool of that name.");
  return tool->run(
      std::make_shared<ToolRun>(ToolRun{std::move(documents), window_, std::move(call)}));
}

}  // namespace pdf_editor::ai
