#include <algorithm>

#include "foundation/log.h"
#include "foundation/texts.h"
#include "pdf_editor/workspace/messages.h"
#include "pdf_editor/workspace/workspace.h"
#include "ui/notice.h"

namespace pdf_editor::workspace {

using namespace framework;
using document::Document;
using engine::EditKind;
using engine::InsertPosition;

void Workspace::apply(const DocumentPtr& document, engine::DocumentEdit edit) {
  if (!may_change(document)) return;
  EditKind kind = edit.traits().kind;
  auto before = document->pages();
  auto change = document.update([&](Document& it) { return it.apply(std::move(edit)); });
  spawn(report_change(document, std::move(change), kind, std::move(before))).detach();
}

void Workspace::step_history(const DocumentPtr& document, bool forward) {
  auto kind = forward ? document->state().redo : document->state().undo;
  if (!kind || !may_change(document)) return;
  auto change = document.update([&](Document& it) { return forward ? it.redo() : it.undo(); });
  spawn(report_change(document, std::move(change), *kind, {})).detach();
}

Task<void> Workspace::report_change(DocumentPtr document, Task<Document::Reply> change,
                                    EditKind kind, engine::PageTable before) {
  auto reply = co_await std::move(change);
  if (!reply) {
    log_warn("pdf_editor::workspace", "edit {} failed: {}", static_cast<int>(kind),
             reply.error().message());
    SharedString message = change_failure(reply.error());
    if (!message.empty()) ui::Notice::show({.text = message, .tone = ui::Notice::Tone::Failure});
    co_return;
  }
  // A new blank page may lie below what is in view: without a look at it nothing seems to happen.
  const Tab* tab = find_tab(document.id());
  if (!tab || !before || kind != EditKind::InsertBlank) co_return;
  const auto& pages = *document->pages();
  for (size_t i = 0; i < pages.size(); ++i)
    if (std::ranges::none_of(*before, [&](const auto& it) { return it.key.id == pages[i].key.id; }))
      co_return tab->viewer.update([&](viewer::PdfViewer& it) { it.scroll_to_page(i); });
}

bool Workspace::may_change(const DocumentPtr& document) {
  if (!document->is_restricted()) return true;
  spawn(unlock(document)).detach();
  return false;
}

void Workspace::insert_blank_page(const Tab& tab) {
  auto pages = tab.sidebar->command_pages();
  if (pages.empty()) return;
  content::InsertBlankPage edit{.to = {InsertPosition::Place::After, pages.back()}};
  if (auto position = tab.document->position_of(pages.back())) {
    const engine::PageEntry& page = (*tab.document->pages())[*position];
    edit.width = page.width, edit.height = page.height;
  }
  apply(tab.document, edit);
}

std::optional<content::MovePages> Workspace::moved_pages(const Tab& tab, bool down) {
  auto chosen = tab.sidebar->command_pages();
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
