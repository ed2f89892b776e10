#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "pdf_editor/document/change.h"
#include "pdf_editor/workspace/workspace.h"
#include "pdf_engine/content/step_place.h"

namespace pdf_editor::workspace {

using namespace framework;
using content::marks::MarkEntry;
using engine::InsertPosition;

namespace {

/// The first mark that only one of the lists has, or has so.
const MarkEntry* changed_mark(const std::vector<MarkEntry>& before,
                              const std::vector<MarkEntry>& after) {
  const auto missing = [](const std::vector<MarkEntry>& from, const std::vector<MarkEntry>& in) {
    std::unordered_map<uint32_t, const MarkEntry*> others;
    for (const MarkEntry& it : in) others[it.id.object] = &it;
    const auto found = std::ranges::find_if(from, [&](const MarkEntry& it) {
      const auto other = others.find(it.id.object);
      return !it.hidden && (other == others.end() || other->second->box != it.box ||
                            other->second->colour != it.colour || other->second->text != it.text ||
                            other->second->modified != it.modified);
    });
    return found == from.end() ? nullptr : &*found;
  };
  const MarkEntry* mark = missing(after, before);
  return mark ? mark : missing(before, after);
}

/// What stands between the letters that both texts begin and end with.
std::optional<engine::Rect> changed_letters(const engine::PageText& before,
                                            const engine::PageText& after) {
  const auto is_same = [](const engine::CharBox& a, const engine::CharBox& b) {
    return a.codepoint == b.codepoint && std::abs(a.box.x - b.box.x) < 0.5f &&
           std::abs(a.box.y - b.box.y) < 0.5f;
  };
  const auto [old_from, new_from] = std::ranges::mismatch(before.chars, after.chars, is_same);
  const auto [old_to, new_to] =
      std::mismatch(before.chars.rbegin(), std::make_reverse_iterator(old_from),
                    after.chars.rbegin(), std::make_reverse_iterator(new_from), is_same);
  std::optional<engine::Rect> area;
  const auto add = [&](auto from, auto to) {
    for (; from != to; ++from)
      if (from->box.width > 0) area = area ? engine::united(*area, from->box) : from->box;
  };
  add(new_from, new_to.base());
  if (!area) add(old_from, old_to.base());
  return area;
}

/// Where the page is another one than before the step.
Task<std::optional<engine::Rect>> changed_place(
    DocumentPtr document, engine::PageKey page,
    Result<content::PageBeforeStep, engine::EngineError> before,
    std::shared_ptr<const engine::PageText> old_text) {
  const engine::Engine engine = document->engine();
  const engine::DocumentId id = document->engine_id();
  if (!before) co_return std::nullopt;
  const auto marks = co_await content::marks::marks_of(engine, id, engine::PageSelector(page));
  if (const MarkEntry* mark = marks ? changed_mark(before->marks, *marks) : nullptr)
    co_return mark->box;
  if (old_text)
    if (const auto text = co_await engine.page_text(id, page, engine::PageLetters::Seen))
      if (const auto place = changed_letters(*old_text, *text)) co_return place;
  const auto redrawn =
      co_await content::redrawn_place(engine, id, engine::PageSelector(page), std::move(*before));
  co_return redrawn ? *redrawn : std::nullopt;
}

/// Where pages that were moved stand now: of two groups that changed places, the smaller one.
std::optional<size_t> moved_page(const std::vector<engine::PageEntry>& before,
                                 const std::vector<engine::PageEntry>& after) {
  if (before.size() != after.size()) return std::nullopt;
  const auto is_same = [](const engine::PageEntry& a, const engine::PageEntry& b) {
    return a.key.id == b.key.id;
  };
  const auto [old, first] = std::ranges::mismatch(before, after, is_same);
  if (first == after.end()) return std::nullopt;
  const auto end =
      std::mismatch(after.rbegin(), after.rend(), before.rbegin(), is_same).first.base();
  const auto second = std::find_if(first, end, [&](const auto& it) { return is_same(it, *old); });
  return (second - first <= end - second ? first : second) - after.begin();
}

}  // namespace

void Workspace::apply(const Tab& tab, engine::DocumentEdit edit) {
  spawn(document::change(tab.document, std::move(edit), window())).detach();
}

engine::PageIds Workspace::command_pages(const Tab& tab) {
  if (const auto& tool = tab.host->tool())
    if (auto pages = tool->command_pages()) return *pages;
  return tab.sidebar->command_pages();
}

/// What it changes may lie out of sight: without a look at it nothing seems to happen.
Task<void> Workspace::take_step(DocumentPtr document, bool undo) {
  const Tab* own = find_tab(document.id());
  const bool is_typing = own && own->host->is_editing();
  const uint64_t state = document->state().number;
  if (!co_await document->finish_typing()) co_return;
  // Text that the document refused was the newest step, and is given up now.
  if (undo && is_typing && document->state().number == state) co_return;
  const engine::PageTable before = document->pages();
  auto page_before = content::page_before_step(document->engine(), document->engine_id(), undo);
  std::unordered_map<uint64_t, std::shared_ptr<const engine::PageText>> old_texts;
  if (const Tab* shown = find_tab(document.id()))
    for (size_t i = 0; i < before->size(); ++i)
      if (auto text = shown->viewer->page_text(i)) old_texts[(*before)[i].key.id] = text;
  if (!co_await (undo ? document::undo(document) : document::redo(document))) co_return;

  std::unordered_map<uint64_t, uint64_t> revisions;
  for (const engine::PageEntry& it : *before) revisions[it.key.id] = it.key.revision;
  const engine::PageTable table = document->pages();
  const auto& pages = *table;
  std::vector<size_t> changed;
  for (size_t i = 0; i < pages.size(); ++i) {
    auto old = revisions.find(pages[i].key.id);
    if (old == revisions.end() || old->second != pages[i].key.revision) changed.push_back(i);
  }
  std::optional<engine::Rect> place;
  if (changed.empty()) {
    const auto moved = moved_page(*before, pages);
    if (!moved) co_return;
    changed.push_back(*moved);
  } else if (changed.size() == 1) {
    const engine::PageKey page = pages[changed.front()].key;
    place =
        co_await changed_place(document, page, co_await std::move(page_before), old_texts[page.id]);
  }

  const Tab* tab = find_tab(document.id());
  const bool has_gone_on = document->pages() != table;
  if (!tab || has_gone_on || tab->host->covers_pages()) co_return;
  const auto is_in_sight = [&](size_t page) {
    const Bounds view = tab->viewer->view_bounds();
    if (place) return view.intersects(tab->viewer->window_bounds(page, *place));
    const Bounds all =
        tab->viewer->window_bounds(page, {0, 0, pages[page].width, pages[page].height});
    // Of a neighbour's edge nobody sees what has changed.
    return view.intersect(all).size.height * 3 > std::min(view.size.height, all.size.height);
  };
  if (std::ranges::any_of(changed, is_in_sight)) co_return;
  tab->viewer.update([&](viewer::PdfViewer& it) {
    if (!place) return it.scroll_to_page(changed.front());
    it.reveal(changed.front(), *place);
    it.flash(pages[changed.front()].key, {*place});
  });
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
