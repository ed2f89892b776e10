#include "pdf_editor/assistant/assistant_panel.h"

#include "pdf_editor/workspace/tools.h"
#include "pdf_editor/workspace/workspace.h"

// The assistant's panel beside the pages.

namespace pdf_editor::workspace {

using namespace framework;
using assistant::AssistantPanel;

void Workspace::toggle_assistant(Window& window) {
  const Tab* tab = active_tab();
  if (assistant_open_) return close_assistant();
  if (!tab) return;
  if (!assistant_) {
    assistant_ = make_entity<AssistantPanel>();
    subscribe<assistant::GoToPage>(assistant_, [this](const assistant::GoToPage& page) {
      const Tab* shown = active_tab();
      if (shown && !shown->host->tool())
        shown->viewer.update([&](viewer::PdfViewer& it) { it.scroll_to_page(page.position); });
    });
    subscribe<assistant::RecogniseText>(assistant_, [this](const assistant::RecogniseText&) {
      this->window().update(
          [this](Window& it) { start_tool(*find_tool("recognise::recognise_text"), it); });
    });
    subscribe<assistant::ClosePanel>(assistant_,
                                     [this](const assistant::ClosePanel&) { close_assistant(); });
  }
  assistant_open_ = true;
  follow_document();
  assistant_.update([&](AssistantPanel& it) { it.show(window); });
  notify();
}

void Workspace::close_assistant() {
  assistant_open_ = false;
  assistant_.update([](AssistantPanel& it) { it.hide(); });
  if (const Tab* tab = active_tab()) take_keys_back(tab->host.weak());
  notify();
}

/// The panel speaks about the document in view.
void Workspace::follow_document() {
  if (assistant_)
    assistant_.update([&](AssistantPanel& it) { it.set_document(active_document()); });
}

void Workspace::forget_conversation(DocumentId document) {
  if (assistant_) assistant_.update([&](AssistantPanel& it) { it.forget(document); });
}

}  // namespace pdf_editor::workspace
