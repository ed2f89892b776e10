#include <algorithm>

#include "pdf_editor/document/change.h"
#include "pdf_editor/workspace/workspace.h"

namespace pdf_editor::workspace {

using namespace framework;
using engine::InsertPosition;

void Workspace::apply(const Tab& tab, engine::DocumentEdit edit) {
  spawn(document::change(tab.document, std::move(edit), window())).detach();
}

engine::PageIds Workspace::command_pages(const Tab& tab) {
  if (const auto& tool = tab.host->tool())
    if (auto pages = tool->command_pages()) return *pages;
  return tab.sidebar->command_pages();
}

void Workspace::insert_blank_page(const Tab& tab) {
  auto pages = command_pages(tab);
  if (pages.empty()) return;
  content::InsertBlankPage edit{.to = {InsertPosition::Place::After, pages.back()}};
  if (auto position = tab.document->position_of(pages.back())) {
    const engine::PageEntry& page = (*tab.document->pages())[*position];
    edit.width = page.width, edit.height = page.height;
  }
  spawn(insert_and_show(tab.document, edit)).detach();
}

/// The new page may lie below what is in view: without a look at it nothing seems to happen.
Task<void> Workspace::insert_and_show(DocumentPtr document, content::InsertBlankPage edit) {
  const engine::PageTable before = document->pages();
  if (!co_await document::change(document, std::move(edit), window())) co_return;
  const Tab* tab = find_tab(document.id());
  if (!tab) co_return;
  const auto& pages = *document->pages();
  for (size_t i = 0; i < pages.size(); ++i)
    if (std::ranges::none_of(*before, [&](const auto& it) { return it.key.id == pages[i].key.id; }))
      co_return tab->viewer.update([&](viewer::PdfViewer& it) { it.scroll_to_page(i); });
}

std::optional<content::MovePages> Workspace::moved_pages(const Tab& tab, bool down) {
  auto chosen = command_pages(tab);
  if (chosen.empty()) return std::nullopt;
  const auto& pages = *tab.document->pages();
  auto position = tab.document->position_of(down ? chosen.back() : chosen.front());
  if (!position || *position == (down ? pages.size() - 1 : 0)) return std::nullopt;
  auto place = down ? InsertPosition::Place::After : InsertPosition::Place::Before;
  uint64_t neighbour = pages[down ? *position + 1 : *position - 1].key.id;
  // Pages with gaps between them come together.
  return content::MovePages{{place, neighbour}, std::move(chosen)};
}

}  // namespace pdf_editor::workspace
