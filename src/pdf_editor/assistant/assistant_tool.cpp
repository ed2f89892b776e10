#include "pdf_editor/actions/actions.h"
#include "pdf_editor/assistant/assistant_panel.h"
#include "pdf_editor/tool/tool_type.h"

namespace pdf_editor::assistant {

extern const tool::ToolType assistant;
const tool::ToolType assistant{
    .title = "assistant.title"_text,
    .description = "assistant.about"_text,
    .icon = "icons/messages-square.svg",
    .needs = {},  // it reads for its user, and takes nothing out
    .action = ::pdf::ToggleAssistant{},
    .run = [](const tool::ToolContext& context) { context.window.dispatch(TogglePanel{}); }};

}  // namespace pdf_editor::assistant
