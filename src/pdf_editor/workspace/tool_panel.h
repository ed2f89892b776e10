#pragma once

#include "pdf_editor/tool/tool_host.h"

namespace pdf_editor::workspace {

/// "All tools": what can be started on a document, beside its pages.
struct ToolPanel {
  static constexpr float width = 236;
  framework::Entity<tool::ToolHost> host;
  framework::ScrollHandle scroll;

  framework::Element render(framework::Window& window) const;
};

/// The open tool's title, its buttons, and what it shows beside the pages.
struct Inspector {
  static constexpr float width = 284;
  framework::Entity<tool::ToolHost> host;
  framework::ScrollHandle scroll;

  framework::Element render(framework::Window& window) const;
};

}  // namespace pdf_editor::workspace
