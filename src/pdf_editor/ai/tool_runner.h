#pragma once

#include "pdf_editor/tool/open_documents.h"
#include "shell/ai/tool_host.h"

namespace pdf_editor::ai {

/// Runs the tools of the catalog in the main window.
///
///   ToolRunner tools(documents, window);
///   auto reply = co_await tools.run({.tool = "get_page_text", .arguments = {{"from_page", 1}}});
class ToolRunner final : public shell::ai::ToolHost {
 public:
  ToolRunner(framework::WeakEntity<tool::OpenDocuments> documents, framework::WindowHandle window)
      : documents_(std::move(documents)), window_(window) {}

  std::vector<shell::ai::ToolSpec> tools() const override;
  bool is_busy() const override;
  Task<shell::ai::ToolReply> run(shell::ai::ToolCall call) override;

 private:
  framework::WeakEntity<tool::OpenDocuments> documents_;
  framework::WindowHandle window_;
};

}  // namespace pdf_editor::ai
