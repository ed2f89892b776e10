#include "pdf_editor/actions/actions.h"
#include "pdf_editor/assistant/assistant_panel.h"
#include "pdf_editor/document/change.h"
#include "pdf_editor/export/export.h"
#include "pdf_editor/preferences/preferences.h"
#include "pdf_editor/workspace/tools.h"
#include "pdf_editor/workspace/workspace.h"
#include "ui/notice.h"

// Starting and closing tools.

namespace pdf_editor::workspace {

using namespace framework;
using tool::ToolHost;
using tool::ToolType;

void Workspace::with_tool_commands(Container& root) {
  const Tab* tab = active_tab();
  root.on_action<::pdf::StartTool>(listener([this](const ::pdf::StartTool& action, Window& window) {
    if (action.type) start_tool(*action.type, window);
  }));
  root.on_action<::pdf::ExportAs>(listener([this](const ::pdf::ExportAs& action, Window& window) {
    start_tool(exporting::export_formats()[static_cast<size_t>(action.format)], window);
  }));
  for (const ToolSection& section : tool_sections())
    for (const ToolType* type : section.tools) {
      if (!type->is_tool() || !type->action || (type->needs_document && !tab)) continue;
      root.interactivity().actions.push_back(
          {Phase::Bubble, type->action.type(),
           listener(
               [this, type](const AnyAction&, Window& window) { start_tool(*type, window); })});
    }
  if (!tab) return;
  if (tab->host->tool()) {
    root.on_action<::pdf::CloseTool>(
        listener([this, host = tab->host] { spawn(close_tool(host)).detach(); }));
  } else {
    root.on_action<assistant::TogglePanel>(listener(
        [this](const assistant::TogglePanel&, Window& window) { toggle_assistant(window); }));
    root.on_action<::pdf::ToggleToolPanel>(listener([this] { toggle_tool_panel(); }));
    root.on_action<::pdf::ToggleSidebar>(
        listener([this](const ::pdf::ToggleSidebar&, Window& window) { toggle_sidebar(window); }));
  }
}

void Workspace::start_tool(const ToolType& type, Window& window) {
  if (const Tab* tab = active_tab()) {
    if (type.open) {
      tab->find.update([&](find::FindBar& it) { it.hide(window); });
      inspector_scroll_.scroll_to_top();
    }
    auto started =
        tab->host.update([&](ToolHost& it) { return it.start(type, WindowHandle(window.id())); });
    return std::move(started).detach();
  }
  if (type.needs_document) {
    pending_tool_ = &type;
    return choose_files(window);
  }
  // Tools may use the window's documents: not while they are being changed.
  window.defer([&type, self = weak<OpenDocuments>(this)](Window& it) {
    type.run(tool::ToolContext{.documents = self, .window = it});
  });
}

Task<void> Workspace::close_tool(Entity<ToolHost> host) {
  if (co_await host.update([](ToolHost& it) { return it.close(); }))
    window().update([&](Window& it) { focus_pages(host.weak(), it); });
}

/// From a panel that closes, or a tool that was done. Some take long: meanwhile the user may have
/// begun to type elsewhere.
void Workspace::take_keys_back(const WeakEntity<ToolHost>& host) {
  window().update([&](Window& it) {
    it.on_next_frame([self = weak(this), host](Window& shown) {
      const auto contexts = shown.key_contexts();
      if (!contexts.empty() && contexts.back().has("Workspace"))
        self.update([&](const Workspace& open) { open.focus_pages(host, shown); });
    });
  });
}

/// The keys were the tool's, which has gone.
void Workspace::focus_pages(const WeakEntity<ToolHost>& host, Window& window) const {
  const Tab* tab = active_tab();
  if (tab && tab->host.weak() == host) window.focus(tab->viewer->focus());
}

// --- Escape --------------------------------------------------------------------------------------

void Workspace::dismiss(const Tab& tab, Window& window) {
  const Entity<tool::Tool>& open = tab.host->tool();
  auto gives_up = [&](const tool::LayerPtr& layer) {
    return layer.update([&](viewer::PageLayer& it) { return it.dismiss(window); });
  };
  if (open) {
    if (!gives_up(open)) spawn(close_tool(tab.host)).detach();
    return;
  }
  // Somebody who types there means the search.
  const bool is_finding = tab.find->is_shown();
  auto end_search = [&] { tab.find.update([&](find::FindBar& it) { it.hide(window); }); };
  if (is_finding && !tab.viewer->focus().contains_focused(window)) return end_search();
  const auto& layers = tab.host->layers();
  for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer)
    if (gives_up(*layer)) return;
  if (tab.viewer.update([](viewer::PdfViewer& it) { return it.dismiss(); })) return;
  if (is_finding) return end_search();
  // Last, a message: it may cover what the user wants to see, and its button is many steps away.
  const ui::Notice* shown = ui::Notice::current();
  if (shown && (!shown->window.is_open() || shown->window.id() == window.id()))
    ui::Notice::dismiss();
}

// --- The tool panel ------------------------------------------------------------------------------

bool Workspace::shows_tool_panel() const {
  const Tab* tab = active_tab();
  if (!tab || tab->host->tool() || assistant_open_) return false;
  return compact_ ? tools_in_compact_ : preferences::current().all_tools_panel;
}

void Workspace::toggle_tool_panel() {
  if (assistant_open_) {
    close_assistant();
    if (shows_tool_panel()) return;
  }
  if (compact_)
    tools_in_compact_ = !tools_in_compact_;
  else
    preferences::update([](preferences::Preferences& it) { it.all_tools_panel ^= true; });
  if (const Tab* tab = active_tab(); tab && !shows_tool_panel()) take_keys_back(tab->host.weak());
  notify();
}

}  // namespace pdf_editor::workspace
