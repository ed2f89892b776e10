#include "pdf_editor/redact/redact_tool.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/app.h"
#include "pdf_editor/document/change.h"
#include "pdf_engine/engine/boxes.h"
#include "ui/notice.h"
#include "ui_component/dialog/dialog.h"

// What the tool does. How it looks stands in redact_panel.cpp.

namespace pdf_editor::redact {

using namespace framework;
using document::DocumentChanged;
using viewer::PagePoint;

RedactTool::RedactTool(const tool::ToolContext& context)
    : viewer_(context.viewer), last_step_(document()->state().undo) {
  subscribe<DocumentChanged>(document(), [this](const DocumentChanged& change) {
    const auto before = std::exchange(last_step_, document()->state().undo);
    if (!change.pages) return;
    if (was_recognised(before)) move_to_pages(marks_);
    const engine::DocumentSnapshot& now = document()->state();
    std::vector<Mark> back;
    if (now.redo && now.redo == lost_by_) back = std::move(lost_);
    lost_by_ = now.redo ? std::nullopt : now.undo;
    // Undo means the document again.
    before_.clear();
    undone_.clear();
    forget_changed_pages();
    move_to_pages(back);
    marks_.insert(marks_.end(), back.begin(), back.end());
    search_new_pages();
    notify();
  });
}

// --- Marks ---------------------------------------------------------------------------------------

engine::Rect RedactTool::Drag::area() const {
  return engine::box_between(from, to);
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
      for (const engine::Rect& area : found.hit.rects)
        areas.push_back({found.page.id, area, found.hit.text});
  return areas;
}

void RedactTool::clear_marks() {
  remember();
  marks_.clear();
  for (Found& it : found_) it.hit.ticked = false;
  notify();
}

/// The text of pages was recognised, or that was undone: they look as before.
bool RedactTool::was_recognised(const std::optional<engine::Step>& before) const {
  const auto is_it = [](const std::optional<engine::Step>& step) {
    return step && *step == engine::EditKind::RecogniseText;
  };
  const engine::DocumentSnapshot& now = document()->state();
  return (is_it(now.undo) && !now.redo) || (is_it(before) && is_it(now.redo));
}

/// The pages are new ones that look as those did on which the marks were made.
void RedactTool::move_to_pages(std::vector<Mark>& marks) const {
  for (Mark& mark : marks)
    if (auto position = document()->position_of(mark.page.id))
      mark.page = (*document()->pages())[*position].key;
}

/// On a page that was turned or edited, a mark might lie over something else.
void RedactTool::forget_changed_pages() {
  std::set<PageState> known;
  for (const engine::PageEntry& page : *document()->pages())
    known.emplace(page.key.id, page.key.revision);
  auto is_gone = [&](const auto& it) { return !known.contains({it.page.id, it.page.revision}); };
  for (const Found& it : found_)
    if (is_gone(it) && !it.hit.ticked) unticked_.emplace(it.page.id, it.hit.text);
  lost_.clear();
  std::ranges::copy_if(marks_, std::back_inserter(lost_), is_gone);
  std::erase_if(marks_, is_gone);
  std::erase_if(found_, is_gone);
  std::erase_if(search_.without_text, [&](const engine::PageKey& it) {
    return !known.contains({it.id, it.revision});
  });
  if (drag_ && is_gone(*drag_)) drag_.reset();
}

std::optional<Cursor> RedactTool::hover(std::optional<PagePoint> point, Window&) {
  const auto& pages = *document()->pages();
  if (!point || is_working_ || point->page >= pages.size()) return std::nullopt;
  return mark_at(pages[point->page].key, point->at) ? Cursor::PointingHand : Cursor::Crosshair;
}

/// The one on top, counted through those that were drawn and those that were found.
std::optional<size_t> RedactTool::mark_at(engine::PageKey page, Point at) const {
  auto is_here = [&](const engine::Rect& area) { return holds(area, at); };
  for (size_t i = found_.size(); i-- > 0;)
    if (found_[i].hit.ticked && found_[i].page == page &&
        std::ranges::any_of(found_[i].hit.rects, is_here))
      return marks_.size() + i;
  for (size_t i = marks_.size(); i-- > 0;)
    if (marks_[i].page == page && is_here(marks_[i].area)) return i;
  return std::nullopt;
}

void RedactTool::remove_mark(size_t mark) {
  if (mark < marks_.size())
    marks_.erase(marks_.begin() + static_cast<ptrdiff_t>(mark));
  else
    found_[mark - marks_.size()].hit.ticked = false;
}

RedactTool::Marked RedactTool::marked() const {
  Marked now{marks_, {}, found_count_};
  for (const Found& it : found_)
    if (!it.hit.ticked) now.unticked.insert(it.number);
  return now;
}

void RedactTool::remember() {
  before_.push_back(marked());
  undone_.clear();
}

bool RedactTool::has_step(Step step) const {
  return !is_asking_ && !(step == Step::Undo ? before_ : undone_).empty();
}

void RedactTool::take_step(Step step) {
  if (!has_step(step)) return;
  const bool is_undo = step == Step::Undo;
  auto& from = is_undo ? before_ : undone_;
  (is_undo ? undone_ : before_).push_back(marked());
  const Marked then = std::move(from.back());
  from.pop_back();
  marks_ = then.drawn;
  for (Found& it : found_)
    if (it.number < then.found_count) it.hit.ticked = !then.unticked.contains(it.number);
  notify();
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
  // Less is a click, which takes a mark away again.
  constexpr float smallest = 2;
  if (area.width >= smallest && area.height >= smallest) {
    remember();
    marks_.push_back({drag_->page, area});
  } else if (auto mark = mark_at(drag_->page, drag_->from)) {
    remember();
    remove_mark(*mark);
  }
  drag_.reset();
  notify();
}

/// They are made by hand, page after page, and look much like the black boxes that they become.
tool::Question RedactTool::before_closing() const {
  if (marked_count() == 0) return {};
  return {tr_count("redact.discard", marked_count()), tr("redact.discard_detail")};
}

// --- Redacting -----------------------------------------------------------------------------------

std::string describe(const std::set<PlaceLeft>& places) {
  static constexpr std::pair<PlaceLeft, foundation::TextKey> names[] = {
      {PlaceLeft::Bookmarks, "lost.bookmarks"_text},
      {PlaceLeft::Properties, "redact.left_properties"_text},
      {PlaceLeft::Scripts, "redact.left_scripts"_text},
      {PlaceLeft::Attachments, "lost.attachments"_text},
      {PlaceLeft::FormFields, "lost.form_fields"_text},
  };
  std::string list;
  for (const auto& [place, name] : names)
    if (places.contains(place)) list += (list.empty() ? "" : ", ") + tr(name).str();
  return list.empty() ? list : tr("redact.left", {{"places", list}}).str();
}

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
  std::string detail = tr("redact.question_detail").str();
  if (auto left = co_await places_left(document()->engine(), document()->engine_id(), {areas}))
    if (const std::string text = describe(*left); !text.empty()) detail += "\n\n" + text;
  Task<std::optional<size_t>> question;
  const bool is_open = window().update([&](Window& it) {
    question =
        ui_component::dialog::ask({.level = PromptOptions::Level::Critical,
                                   .message = tr("redact.question").str(),
                                   .detail = detail,
                                   .buttons = {{Button::Kind::Default, tr("redact.apply").str()},
                                               {Button::Kind::Cancel, tr("common.cancel").str()}}},
                                  it);
  });
  if (!is_open) co_return;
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
  searched_.clear();
  unticked_.clear();
  search_ = {.state = Search::State::Done};
  search_new_pages();
  notify();
}

void RedactTool::search_new_pages() {
  if (search_.state != Search::State::Done || is_working_) return;
  std::vector<uint64_t> ids;
  for (const engine::PageEntry& page : *document()->pages())
    if (!searched_.contains({page.key.id, page.key.revision})) ids.push_back(page.key.id);
  if (ids.empty()) return;
  search_.state = Search::State::Searching;
  search_.page = 0;
  search_.total = ids.size();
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
    const auto form = co_await document()->engine().form_fields(document()->engine_id());
    std::optional<std::vector<RedactHit>> hits;
    if (text && form)
      hits = co_await app().background([&text, form = *form] {
        const auto page = std::ranges::find(form->pages, text->page, &engine::PageForms::page);
        return find_on_page(
            *text, page == form->pages.end() ? std::vector<engine::FormField>() : page->fields);
      });
    // While a question is open, nothing is added to what it is about.
    while (is_asking_) co_await sleep_for(100ms);
    const auto now = document()->position_of(id);
    if (!now) continue;
    const engine::PageKey key = (*document()->pages())[*now].key;
    if (text && text->page != key) continue;  // changed meanwhile: it comes again
    searched_.emplace(key.id, key.revision);
    if (hits)
      add(key, std::move(*hits));
    else
      ++search_.failed;
    search_.page = i + 1;
    notify();
  }
  search_.state = Search::State::Done;
  search_new_pages();
  notify();
}

void RedactTool::add(engine::PageKey page, std::vector<RedactHit> hits) {
  for (RedactHit& hit : hits) {
    hit.ticked = !unticked_.contains({page.id, hit.text});
    const auto place =
        std::ranges::upper_bound(found_, hit.kind, {}, [](const Found& it) { return it.hit.kind; });
    found_.insert(place, {page, std::move(hit), found_count_++});
  }
}

void RedactTool::tick(size_t first, size_t end, bool on) {
  remember();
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
