/*
 * Keeps the marks for a redaction and carries it out. Marks have two sources, frames dragged over
 * the pages and hits of a search for personal data; a ticked hit counts like a drawn frame. When
 * pages change, the marks move along with them and the changed pages are searched again. Applying
 * asks the user first, then hands the marked areas to the document as one change. Two flags keep
 * these tasks apart: is_asking_ blocks undo steps and holds back new hits, is_working_ keeps a
 * drag or a search from starting.
 */
#include "pdf_editor/redact/redact_tool.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/app.h"
#include "pdf_editor/document/change.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/engine/boxes.h"
#include "pdf_engine/text_edit/page_objects.h"
#include "ui_component/dialog/dialog.h"

// What the tool does. How it looks stands in redact_panel.cpp.

namespace pdf_editor::redact {

using namespace framework;
using document::DocumentChanged;
using viewer::PagePoint;

RedactTool::RedactTool(const tool::ToolContext& context) : viewer_(context.viewer) {
  subscribe<DocumentChanged>(document(), [this](const DocumentChanged& change) {
    if (!change.pages) return;
    // Undo means the document again.
    before_.clear();
    undone_.clear();
    // This has to come before the search: it takes pages out of searched_, and search_new_pages()
    // picks its pages by what is missing there.
    follow_pages();
    search_new_pages();
    notify();
  });
}

// --- Marks ---------------------------------------------------------------------------------------

engine::Rect RedactTool::Drag::area() const {
  return engine::box_between(from, to);
}

// The result points into the page list that the document holds now, so it is looked up afresh each
// time and not kept across a change or a wait.
const engine::PageEntry* RedactTool::page_now(uint64_t page_id) const {
  const auto position = document()->position_of(page_id);
  return position ? &(*document()->pages())[*position] : nullptr;
}

// Frames on deleted pages do not count. Hits need no such test, as follow_pages() puts those of
// deleted pages into away_. With 3 frames, one of them on a deleted page, and 4 ticked hits out of
// 5, the count is 6.
size_t RedactTool::marked_count() const {
  return static_cast<size_t>(
      std::ranges::count_if(marks_, [&](const Mark& it) { return page_now(it.page.key.id); }) +
      std::ranges::count_if(found_, [](const Found& it) { return it.hit.ticked; }));
}

// A hit with several rectangles gives one area for each, all with the same text, though
// marked_count() counts it once. Drawn frames carry no text.
std::vector<RedactionMark> RedactTool::areas() const {
  std::vector<RedactionMark> areas;
  for (const Mark& mark : marks_)
    if (page_now(mark.page.key.id)) areas.push_back({mark.page.key.id, mark.area});
  for (const Found& found : found_)
    if (found.hit.ticked)
      for (const engine::Rect& area : found.hit.rects)
        areas.push_back({found.page.key.id, area, found.hit.text});
  return areas;
}

// Hits are only unticked, so the list stays and they can be ticked again. Drawn frames are dropped
// and come back through the step that remember() stores.
void RedactTool::clear_marks() {
  remember();
  marks_.clear();
  for (Found& it : found_) it.hit.ticked = false;
  notify();
}

/// Marks lie over the same things when their page is turned or cropped. Where it was changed, what
/// was found there stays until the page has been searched again: nothing marked is left out
/// meanwhile.
void RedactTool::follow_pages() {
  // The move is reckoned from the page entry that the area was right for to the present one. Both
  // are renewed together, or the next change would apply the same turn again. A frame on a deleted
  // page keeps its old entry and catches up when the page returns.
  for (Mark& mark : marks_)
    if (const engine::PageEntry* now = page_now(mark.page.key.id)) {
      mark.area = engine::moved_with_page(mark.area, mark.page, *now);
      mark.page = *now;
    }
  // Both lists are emptied and dealt out anew, so a hit changes between found_ and away_ as its
  // page goes or comes back.
  std::vector<Found> all = std::exchange(found_, {});
  std::ranges::move(std::exchange(away_, {}), std::back_inserter(all));
  for (Found& it : all) {
    const engine::PageEntry* now = page_now(it.page.key.id);
    if (!now) {
      away_.push_back(std::move(it));
      continue;
    }
    for (engine::Rect& area : it.hit.rects) area = engine::moved_with_page(area, it.page, *now);
    it.page = *now;
    add(std::move(it));
  }
  // A page counts as gone when its id is missing or when it has another revision.
  std::set<PageState> known;
  for (const engine::PageEntry& page : *document()->pages())
    known.emplace(page.key.id, page.key.revision);
  const auto is_gone = [&](const engine::PageKey& it) {
    return !known.contains({it.id, it.revision});
  };
  // The note and the searched_ entry go together. If only the note went, a page that Undo brings
  // back in the same revision would pass for searched and never be noted again.
  std::erase_if(search_.without_text, [&](const engine::PageKey& it) {
    if (!is_gone(it)) return false;
    searched_.erase({it.id, it.revision});  // Undo may bring it back
    return true;
  });
  // The points of a drag belong to the page as it was when the button went down.
  if (drag_ && is_gone(drag_->page)) drag_.reset();
}

std::optional<Cursor> RedactTool::hover(std::optional<PagePoint> point, Window&) {
  const auto& pages = *document()->pages();
  if (!point || is_working_ || point->page >= pages.size()) return std::nullopt;
  // The hand shows where a click would take a mark away; release() asks the same mark_at().
  return mark_at(pages[point->page].key, point->at) ? Cursor::PointingHand : Cursor::Crosshair;
}

/// The one on top, counted through those that were drawn and those that were found.
std::optional<size_t> RedactTool::mark_at(engine::PageKey page, Point at) const {
  auto is_here = [&](const engine::Rect& area) { return holds(area, at); };
  // Both loops run backwards, so the last of several overlapping marks wins. Drawn frames have the
  // numbers below marks_.size(), hits follow: with 3 frames, found_[2] is mark 5.
  for (size_t i = found_.size(); i-- > 0;)
    if (found_[i].hit.ticked && found_[i].page.key == page &&
        std::ranges::any_of(found_[i].hit.rects, is_here))
      return marks_.size() + i;
  for (size_t i = marks_.size(); i-- > 0;)
    if (marks_[i].page.key == page && is_here(marks_[i].area)) return i;
  return std::nullopt;
}

// Takes a number from mark_at(), which holds only until marks_ or found_ changes. With 3 frames, 5
// leads back to found_[2], which is unticked but stays in the list.
void RedactTool::remove_mark(size_t mark) {
  if (mark < marks_.size())
    marks_.erase(marks_.begin() + static_cast<ptrdiff_t>(mark));
  else
    found_[mark - marks_.size()].hit.ticked = false;
}

// Hits are noted by number and not by place, because add() inserts in the middle and shifts the
// places.
RedactTool::Marked RedactTool::marked() const {
  Marked now{marks_, {}, found_count_};
  for (const Found& it : found_)
    if (!it.hit.ticked) now.unticked.insert(it.number);
  return now;
}

// A new change by the user ends what could be redone.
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
  // The present state goes onto the other stack before anything is restored, so the step can be
  // taken back in turn.
  auto& from = is_undo ? before_ : undone_;
  (is_undo ? undone_ : before_).push_back(marked());
  const Marked then = std::move(from.back());
  from.pop_back();
  marks_ = then.drawn;
  // Hits found after the snapshot have no recorded tick and keep theirs. With a found_count of 7
  // and 2 as the only unticked number, hit 2 is unticked, the others below 7 are ticked, and hit 8
  // stays as it is.
  for (Found& it : found_)
    if (it.number < then.found_count) it.hit.ticked = !then.unticked.contains(it.number);
  notify();
}

bool RedactTool::press(const viewer::PagePress& press, Window&) {
  const auto& pages = *document()->pages();
  // Both ends start at the same point, so a press without movement ends as a click in release().
  if (!is_working_ && press.page < pages.size())
    drag_ = Drag{pages[press.page].key, press.at, press.at};
  return true;
}

void RedactTool::drag(PagePoint to, Window&) {
  if (!drag_) return;
  // Only the point is taken, not its page: a frame belongs to the page where the drag began.
  drag_->to = to.at;
  notify();
}

void RedactTool::release(Window&) {
  if (!drag_) return;
  const engine::Rect area = drag_->area();
  // Less is a click, which takes a mark away again.
  constexpr float smallest = 2;
  // Both sides must reach the limit: a stroke of 40 by 1.5 is still a click, judged where it
  // began. A click beside all marks stores no undo step.
  if (area.width >= smallest && area.height >= smallest) {
    if (const engine::PageEntry* page = page_now(drag_->page.id)) {
      remember();
      marks_.push_back({*page, area});
    }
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

SharedString RedactTool::not_done_yet() const {
  return marked_count() == 0 ? SharedString() : tr_count("redact.not_done", marked_count());
}

// --- Redacting -----------------------------------------------------------------------------------

std::string describe(const std::set<PlaceLeft>& places) {
  // The order here is the order in the sentence. A place without an entry would be left out of it.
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
  // An empty result tells ask_and_redact() to add no paragraph.
  return list.empty() ? list : tr("redact.left", {{"places", list}}).str();
}

void RedactTool::apply(Window&) {
  if (is_asking_ || !can_apply()) return;
  // Set before the task starts, so that a second call cannot open a second question. The drag is
  // dropped because its release would change the marks while the user is being asked about them.
  is_asking_ = true;
  drag_.reset();
  spawn(ask_and_redact()).detach();
}

Task<void> RedactTool::ask_and_redact() {
  using Button = PromptOptions::Button;
  // Taken now, since the marks are gone by the time the count is told.
  const size_t count = marked_count();
  std::string detail = tr("redact.question_detail").str();
  // If the places cannot be found out, the question is asked without them.
  if (auto left =
          co_await places_left(document()->engine(), document()->engine_id(), {this->areas()}))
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
  // Only the first button starts the work. Cancelling gives 1 and closing the dialog without an
  // answer gives no value, and neither equals 0.
  is_working_ = co_await std::move(question) == 0u;
  notify();
  // An assistant may have turned a page meanwhile.
  const bool done =
      is_working_ && co_await document::change(document(), Redact{this->areas()}, window());
  // Both flags fall only after the change has ended; until then search() holds back what it has
  // found.
  is_asking_ = is_working_ = false;
  if (done) {
    // Frames on deleted pages were not among the areas, so they stay for the case that their page
    // returns.
    std::erase_if(marks_, [&](const Mark& it) { return page_now(it.page.key.id); });
    std::erase_if(found_, [](const Found& it) { return it.hit.ticked; });
  }
  notify();
  if (!done) co_return;
  document::tell_done(document(), tr_count("redact.done", count), window());
  // What a search finds in the rest of the document is still to be looked at.
  if (search_.state != Search::State::Searching) emit(tool::ToolDone{});
}

// --- Personal data -------------------------------------------------------------------------------

namespace {

std::set<uint64_t> ids_of(const std::vector<engine::PageKey>& pages) {
  std::set<uint64_t> ids;
  for (const engine::PageKey& page : pages) ids.insert(page.id);
  return ids;
}

}  // namespace

// Forgets all earlier hits and searches each page anew. The state is set to Done and not Idle
// because search_new_pages() starts from Done only. found_count_ runs on, so older undo steps
// never mistake a new hit for one they know.
void RedactTool::start_search() {
  if (search_.state == Search::State::Searching) return;
  found_.clear();
  searched_.clear();
  away_.clear();
  search_ = {.state = Search::State::Done};
  search_new_pages();
  notify();
}

void RedactTool::search_new_pages() {
  // Idle means that no search was asked for yet. A running search calls this again at its end, so
  // pages that change meanwhile are not missed.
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

// Works with page ids, because positions shift while it waits. The position is looked up before
// reading a page and again before its result is stored.
Task<void> RedactTool::search(std::vector<uint64_t> page_ids) {
  const auto few = co_await document()->engine().pages_without_text(document()->engine_id());
  // If this question fails, no page is noted as lacking text.
  const std::set<uint64_t> nearly_empty = few ? ids_of(*few) : std::set<uint64_t>();
  for (size_t i = 0; i < page_ids.size(); ++i) {
    const uint64_t id = page_ids[i];
    const auto position = document()->position_of(id);
    search_.page = i;
    if (!position) continue;
    auto text = co_await document()->engine().page_text(document()->engine_id(),
                                                        static_cast<uint32_t>(*position));
    const auto form = co_await document()->engine().form_fields(document()->engine_id());
    const auto comments = co_await content::marks::marks_of(
        document()->engine(), document()->engine_id(), static_cast<uint32_t>(*position));
    std::optional<std::vector<RedactHit>> hits;
    // All three sources are needed; if one could not be read, the page counts as failed. The text
    // and comments can be passed by reference because this coroutine waits for the background work
    // to end.
    if (text && form && comments)
      hits = co_await app().background([&text, &comments, form = *form] {
        const auto page = std::ranges::find(form->pages, text->page, &engine::PageForms::page);
        return find_on_page(
            *text, page == form->pages.end() ? std::vector<engine::FormField>() : page->fields,
            *comments);
      });
    // A short text, or none, is all there is, unless a picture or drawn letters may hold more.
    std::optional<engine::PageKey> unread;
    // If the objects cannot be read either, the page is noted too, rather than passing for empty.
    if (text && nearly_empty.contains(id)) {
      const auto objects = co_await text_edit::page_objects(document()->engine(),
                                                            document()->engine_id(), text->page);
      if (!objects || !objects->pictures.empty() || objects->has_shapes) unread = text->page;
    }
    // While a question is open, nothing is added to what it is about.
    while (is_asking_) co_await sleep_for(100ms);
    const auto now = document()->position_of(id);
    if (!now) continue;
    const engine::PageEntry page = (*document()->pages())[*now];
    const engine::PageKey key = page.key;
    if (text && text->page != key) continue;  // changed meanwhile: it comes again
    // A failed page is entered as well. Otherwise search_new_pages() would pick it again at the
    // end, and the search would never finish.
    searched_.emplace(key.id, key.revision);
    if (unread) search_.without_text.push_back(key);
    if (hits)
      replace_found(page, std::move(*hits));
    else
      ++search_.failed;
    search_.page = i + 1;
    notify();
  }
  // Must come first, as search_new_pages() does nothing in any other state. It starts another
  // round only if pages are left to search.
  search_.state = Search::State::Done;
  search_new_pages();
  notify();
}

// Needs found_ sorted by kind and keeps it so. A new hit goes behind those of its kind, which
// leaves pages in the order in which they were searched.
void RedactTool::add(Found found) {
  const auto place = std::ranges::upper_bound(found_, found.hit.kind, {},
                                              [](const Found& it) { return it.hit.kind; });
  found_.insert(place, std::move(found));
}

/// What was unticked stays so where it still is.
void RedactTool::replace_found(const engine::PageEntry& page, std::vector<RedactHit> hits) {
  std::vector<RedactHit> before;
  std::erase_if(found_, [&](Found& it) {
    if (it.page.key.id != page.key.id) return false;
    before.push_back(std::move(it.hit));
    return true;
  });
  // A hit starts out ticked, unless an unticked one with the same text held its centre. If the old
  // one began at x 50 and was 100 wide, one of that size at x 53 has its centre at 103 and stays
  // unticked, given the same height on the page. Each hit needs at least one rectangle.
  for (RedactHit& hit : hits) {
    const engine::Rect& place = hit.rects.front();
    hit.ticked = std::ranges::none_of(before, [&](const RedactHit& it) {
      return !it.ticked && it.text == hit.text &&
             holds(it.rects.front(), Point{place.x + place.width / 2, place.y + place.height / 2});
    });
    add({page, std::move(hit), found_count_++});
  }
}

// The range excludes its end and is cut to the list: tick(4, 9, false) with 6 hits unticks 4 and
// 5. The whole range is one undo step.
void RedactTool::tick(size_t first, size_t end, bool on) {
  remember();
  for (size_t i = first; i < std::min(end, found_.size()); ++i) found_[i].hit.ticked = on;
  notify();
}

void RedactTool::show(size_t index) {
  if (index >= found_.size()) return;
  const Found& found = found_[index];
  const auto position = document()->position_of(found.page.key.id);
  if (!position) return;
  const engine::PageKey key = (*document()->pages())[*position].key;
  // The view moves to the first rectangle, while all of them flash.
  const engine::Rect& place = found.hit.rects.front();
  viewer_.update([&](viewer::PdfViewer& it) {
    it.reveal(*position, {{place.x, place.y}, {place.width, place.height}});
    it.flash(key, found.hit.rects);
  });
}

}  // namespace pdf_editor::redact
