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
  if (changed.empty()) co_return;
  std::optional<engine::Rect> place;
  if (changed.size() == 1) {
    const auto old = co_await std::move(page_before);
    const auto now =
        co_await content::marks::marks_of(document->engine(), document->engine_id(),
                                          engine::PageSelector(pages[changed.front()].key));
    const MarkEntry* mark = old && now ? changed_mark(old->marks, *now) : nullptr;
    if (mark) place = mark->box;
    const auto old_text = old_texts.find(pages[changed.front()].key.id);
    if (!place && old_text != old_texts.end()) {
      const auto text = co_await document->engine().page_text(
          document->engine_id(), pages[changed.front()].key, engine::PageLetters::Seen);
      if (text) place = changed_letters(*old_text->second, *text);
    }
    if (!place && old)
      if (auto redrawn = co_await content::redrawn_place(
              document->engine(), document->engine_id(),
              engine::PageSelector(pages[changed.front()].key), std::move(*old)))
        place = *redrawn;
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
