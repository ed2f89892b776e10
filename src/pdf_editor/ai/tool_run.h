#pragma once

#include <memory>

#include "framework/window.h"
#include "pdf_editor/tool/open_documents.h"
#include "shell/ai/tool_host.h"

namespace pdf_editor::ai {

using shell::ai::Approval;
using shell::ai::ChangeRequest;
using shell::ai::ToolError;
using shell::ai::ToolFailure;
using shell::ai::ToolOutput;
using shell::ai::ToolReply;
using tool::DocumentPtr;

/// One call of a tool, as the tool sees it. Everything here is used on the UI thread.
struct ToolRun {
  framework::Entity<tool::OpenDocuments> documents;
  framework::WindowHandle window;  ///< the main window
  shell::ai::ToolCall call;
};
using RunPtr = std::shared_ptr<const ToolRun>;

}  // namespace pdf_editor::ai
