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
  const auto first = tab.document->position_of(chosen.front());
  const auto last = tab.document->position_of(chosen.back());
  if (!first || !last) return std::nullopt;
  if (down ? *first + chosen.size() == pages.size() : *last + 1 == chosen.size())
    return std::nullopt;  // all at that end
  // Pages with gaps between them come together.
  using Place = InsertPosition::Place;
  InsertPosition to;
  if (down)
    to = *last + 1 < pages.size() ? InsertPosition{Place::After, pages[*last + 1].key.id}
                                  : InsertPosition{Place::End};
  else
    to = *first > 0 ? InsertPosition{Place::Before, pages[*first - 1].key.id}
                    : InsertPosition{Place::Start};
  return content::MovePages{to, std::move(chosen)};
}

}  // namespace pdf_editor::workspace
