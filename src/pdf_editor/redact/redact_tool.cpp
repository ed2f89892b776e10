#include "pdf_editor/redact/redact_tool.h"

#include <algorithm>
#include <set>

#include "foundation/texts.h"
#include "framework/app.h"
#include "pdf_editor/document/change.h"
#include "ui/notice.h"
#include "ui_component/dialog/dialog.h"

// What the tool does. How it looks stands in redact_panel.cpp.

namespace pdf_editor::redact {

using namespace framework;
using document::DocumentChanged;
using viewer::PagePoint;

RedactTool::RedactTool(const tool::ToolContext& context) : viewer_(context.viewer) {
  subscribe<DocumentChanged>(document(), [this](const DocumentChanged& change) {
    if (!change.pages) return;
    forget_changed_pages();
    search_new_text();
    notify();
  });
}

// --- Marks ---------------------------------------------------------------------------------------

engine::Rect RedactTool::Drag::area() const {
  return {std::min(from.x, to.x), std::min(from.y, to.y), std::abs(from.x - to.x),
          std::abs(from.y - to.y)};
}

size_t RedactTool::marked_count() const {
  return marks_.size() + static_cast<size_t>(std::ranges::count_if(
                             found_, [](const Found& it) { return it.hit.ticked; }));
}

std::vector<RedactionMark> RedactTool::areas() const {
  std::vector<RedactionMark> areas;
  for (const Mark& mark : marks_) areas.push_back({mark.page.id, mark.area});
  for (const Found& found : found_)
    if (found.hit.ticked)
      for (const engine::Rect& area : found.hit.rects) areas.push_back({found.page.id, area});
  return areas;
}

void RedactTool::clear_marks() {
  marks_.clear();
  tick(0, found_.size(), false);
}

/// On a page that was turned or edited, a mark might lie over something else.
void RedactTool::forget_changed_pages() {
  std::set<std::pair<uint64_t, uint64_t>> known;
  for (const engine::PageEntry& page : *document()->pages())
    known.emplace(page.key.id, page.key.revision);
  auto is_gone = [&](const auto& it) { return !known.contains({it.page.id, it.page.revision}); };
  std::erase_if(marks_, is_gone);
  std::erase_if(found_, is_gone);
  if (drag_ && is_gone(*drag_)) drag_.reset();
}

std::optional<Cursor> RedactTool::hover(std::optional<PagePoint> point, Window&) {
  return point && !is_working_ ? std::optional(Cursor::Crosshair) : std::nullopt;
}

bool RedactTool::press(const viewer::PagePress& press, Window&) {
  const auto& pages = *document()->pages();
  if (!is_working_ && press.page < pages.size())
    drag_ = Drag{pages[press.page].key, press.at, press.at};
  return true;
}

void RedactTool::drag(PagePoint to, Window&) {
  if (!drag_) return;
  drag_->to = to.at;
  notify();
}

void RedactTool::release(Window&) {
  if (!drag_) return;
  const engine::Rect area = drag_->area();
  // Less is a click, under which nobody would see a mark.
  constexpr float smallest = 2;
  if (area.width >= smallest && area.height >= smallest) marks_.push_back({drag_->page, area});
  drag_.reset();
  notify();
}

// --- Redacting -----------------------------------------------------------------------------------

void RedactTool::apply(Window&) {
  if (is_asking_ || !can_apply()) return;
  is_asking_ = true;
  drag_.reset();
  spawn(ask_and_redact()).detach();
}

Task<void> RedactTool::ask_and_redact() {
  using Button = PromptOptions::Button;
  const size_t count = marked_count();
  const std::vector<RedactionMark> areas = this->areas();
  Task<std::optional<size_t>> question;
  window().update([&](Window& it) {
    question =
        ui_component::dialog::ask({.level = PromptOptions::Level::Critical,
                                   .message = tr("redact.question").str(),
                                   .detail = tr("redact.question_detail").str(),
                                   .buttons = {{Button::Kind::Default, tr("redact.apply").str()},
                                               {Button::Kind::Cancel, tr("common.cancel").str()}}},
                                  it);
  });
  is_working_ = co_await std::move(question) == 0u;
  notify();
  const bool done = is_working_ && co_await document::change(document(), Redact{areas}, window());
  is_asking_ = is_working_ = false;
  notify();
  if (!done) co_return;
  ui::Notice::show(
      {.text = tr_count("redact.done", count), .tone = ui::Notice::Tone::Done, .window = window()});
  // What a search finds in the rest of the document is still to be looked at.
  if (search_.state != Search::State::Searching) emit(tool::ToolDone{});
}

// --- Personal data -------------------------------------------------------------------------------

void RedactTool::start_search() {
  if (search_.state == Search::State::Searching) return;
  found_.clear();
  std::vector<uint64_t> ids;
  for (const engine::PageEntry& page : *document()->pages()) ids.push_back(page.key.id);
  search_ = {.state = Search::State::Searching, .total = ids.size()};
  searching_ = spawn(search(std::move(ids)));
  notify();
}

void RedactTool::search_new_text() {
  if (search_.state != Search::State::Done || is_working_) return;
  std::vector<uint64_t> ids;
  for (const engine::PageEntry& page : *document()->pages()) {
    auto known = std::ranges::find(search_.without_text, page.key.id, &engine::PageKey::id);
    if (known != search_.without_text.end() && *known != page.key) ids.push_back(page.key.id);
  }
  if (ids.empty()) return;
  search_ = {.state = Search::State::Searching, .total = ids.size(), .failed = search_.failed};
  searching_ = spawn(search(std::move(ids)));
}

Task<void> RedactTool::search(std::vector<uint64_t> page_ids) {
  const auto empty = co_await document()->engine().pages_without_text(document()->engine_id());
  if (empty) search_.without_text = *empty;
  for (size_t i = 0; i < page_ids.size(); ++i) {
    const uint64_t id = page_ids[i];
    const auto position = document()->position_of(id);
    search_.page = i;
    if (!position) continue;
    auto text = co_await document()->engine().page_text(document()->engine_id(),
                                                        static_cast<uint32_t>(*position));
    std::optional<std::vector<RedactHit>> hits;
    if (text) hits = co_await app().background([&text] { return find_on_page(*text); });
    // While a question is open, nothing is added to what it is about.
    while (is_asking_) co_await sleep_for(100ms);
    const auto now = document()->position_of(id);
    if (!now) continue;
    if (!hits || (*document()->pages())[*now].key != text->page)
      ++search_.failed;
    else
      add(text->page, std::move(*hits));
    search_.page = i + 1;
    notify();
  }
  search_.state = Search::State::Done;
  notify();
}

void RedactTool::add(engine::PageKey page, std::vector<RedactHit> hits) {
  for (RedactHit& hit : hits) {
    const auto place =
        std::ranges::upper_bound(found_, hit.kind, {}, [](const Found& it) { return it.hit.kind; });
    found_.insert(place, {page, std::move(hit)});
  }
}

void RedactTool::tick(size_t first, size_t end, bool on) {
  for (size_t i = first; i < std::min(end, found_.size()); ++i) found_[i].hit.ticked = on;
  notify();
}

void RedactTool::show(size_t index) {
  if (index >= found_.size()) return;
  const Found& found = found_[index];
  const auto position = document()->position_of(found.page.id);
  if (!position) return;
  const engine::Rect& place = found.hit.rects.front();
  viewer_.update([&](viewer::PdfViewer& it) {
    it.reveal(*position, {{place.x, place.y}, {place.width, place.height}});
    it.flash(found.page.id, found.hit.rects);
  });
}

}  // namespace pdf_editor::redact
