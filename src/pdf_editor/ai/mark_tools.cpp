/*
 * Turns requests to highlight, redact, write a text box or add a note into edits, and hands them
 * to change together with what the user is shown and what the assistant is told. Arguments are
 * checked first, and CO_TRY leaves at the first error, before any edit is built. Highlighting and
 * redacting search the document, convert the hit rectangles into marks on page ids, and pass along
 * a check that the places found still hold. That check shares one constant search result with the
 * code that built the edit, so both speak of the same places.
 */
#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "foundation/texts.h"
#include "pdf_editor/ai/actions.h"
#include "pdf_editor/ai/change.h"
#include "pdf_editor/ai/found_places.h"
#include "pdf_editor/redact/redact_tool.h"
#include "pdf_engine/content/marks/edits.h"

namespace pdf_editor::ai {

using content::marks::Colour;

namespace {

constexpr Colour yellow = {0xff, 0xd6, 0x0a};

/// The pages of the hits, each once.
std::vector<uint32_t> pages_of(const std::vector<engine::SearchHit>& hits,
                               const std::vector<WrittenPlace>& written = {}) {
  std::vector<uint32_t> pages;
  for (const engine::SearchHit& hit : hits) pages.push_back(hit.position);
  for (const WrittenPlace& it : written) pages.push_back(it.position);
  std::ranges::sort(pages);
  // unique removes neighbouring repeats only, hence the sort before it: positions 4, 1, 4 become
  // 1, 4. The ascending order also carries over to the page lists made from the result.
  const auto repeated = std::ranges::unique(pages);
  pages.erase(repeated.begin(), repeated.end());
  return pages;
}

/// So that the user sees what is meant.
std::vector<SharedString> places_as_text(const FoundPlaces& found) {
  std::vector<SharedString> texts;
  for (const FoundPlaces::Context& it : found.contexts)
    texts.push_back(tr("ai.place", {{"page", it.position + 1}, {"context", it.shown}}));
  return texts;
}

// Rectangles are compared exactly, without tolerance, so text that moved by a fraction counts as
// changed. The position is left out: a page that kept its id may stand elsewhere.
bool is_same_place(const engine::SearchHit& a, const engine::SearchHit& b) {
  return a.page.id == b.page.id &&
         std::ranges::equal(a.rects, b.rects, [](const engine::Rect& x, const engine::Rect& y) {
           return x.x == y.x && x.y == y.y && x.width == y.width && x.height == y.height;
         });
}

/// A place counts for the page as it looked when the text was found. What the user does to other
/// things meanwhile, such as filling in a field, moves no text.
Task<Checked<void>> still_there(DocumentPtr document, engine::SearchQuery query,
                                std::shared_ptr<const FoundPlaces> found) {
  const auto& pages = *document->pages();
  // The quick way: if each hit's page has an unchanged key at its old position, no new search is
  // needed. Otherwise the search runs again and must give the same places in the same order; here
  // a page needs just the same id, not the same key. A search that fails counts as a change.
  if (std::ranges::all_of(found->hits, [&](const engine::SearchHit& hit) {
        return hit.position < pages.size() && pages[hit.position].key == hit.page;
      }))
    co_return Checked<void>();
  const auto now = co_await document->engine().find_text(document->engine_id(), query);
  if (now && std::ranges::equal(*now, found->hits, is_same_place)) co_return Checked<void>();
  co_return Err(ToolError{ToolFailure::Failed,
                          "The document changed in the meantime, so nothing was done. Try again."});
}

/// The page, and the place on it, from its top left corner.
struct PagePlace {
  engine::PageEntry page;
  content::marks::Point at;
};
// Takes a page number that counts from 1 and resolves it to the page's entry. A point exactly on
// the right or bottom edge is still accepted.
Checked<PagePlace> read_place(const DocumentPtr& document, uint32_t number, float x, float y) {
  const engine::PageEntry& page = (*document->pages())[TRY(pick_page(document, number))];
  // Must come before the range test: comparisons with NaN are false, so a NaN would pass as a
  // point on the page.
  TRY(require_finite(x, "x"));
  TRY(require_finite(y, "y"));
  if (x < 0 || y < 0 || x > page.width || y > page.height)
    return Err(invalid(fmt::format("That point is off the page, which is {:.0f} by {:.0f} points.",
                                   page.width, page.height)));
  return PagePlace{page, {x, y}};
}

}  // namespace

Task<ToolReply> highlight_text(RunPtr run, HighlightArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  engine::SearchQuery query{.match_case = args.match_case};
  if (args.page) {
    // The range is half open and counts from 0, so page 3 searches from 2 up to but not including
    // 3. Without a page, the query keeps its default range.
    query.first = CO_TRY(pick_page(document, *args.page));
    query.end = query.first + 1;
  }
  query.text = CO_TRY(require_text(args.query, "search text"));
  const Colour colour = CO_TRY(read_colour(args.color, yellow));
  const auto found =
      std::make_shared<const FoundPlaces>(CO_TRY(co_await find_places(document, query)));
  if (found->hits.empty())
    co_return ToolOutput{
        .text = fmt::format("\"{}\" was not found; nothing was highlighted.", query.text)};

  // Grouped by page, so that each page gets a single highlight holding the lines of all its hits.
  // Two hits on one page, one of them broken over two lines, give one mark with three lines.
  std::map<uint64_t, content::marks::Highlight> by_page;
  for (const engine::SearchHit& hit : found->hits)
    for (const engine::Rect& line : hit.rects) by_page[hit.page.id].lines.push_back({line});
  content::AddMarks edit;
  for (auto& [page, highlight] : by_page)
    edit.marks.push_back({page, std::move(highlight), colour});

  const auto pages = pages_of(found->hits);
  const SharedString shown = describe_pages(pages, document->page_count());
  // The note gives the full number of hits, while the items cover those with a context. With 250
  // hits, 200 are listed and 50 are reported as unlisted.
  ChangeRequest request{.summary = tr("ai.highlight", {{"text", query.text}, {"pages", shown}}),
                        .notes = {tr("ai.places", {{"count", found->hits.size()}})},
                        .items = places_as_text(*found),
                        .unlisted = found->hits.size() - found->contexts.size()};
  // The lambda captures by value, so the document, the query and the shared result stay alive for
  // as long as the check is kept.
  co_return co_await change(run, document, std::move(request), std::move(edit),
                            fmt::format("Highlighted \"{}\" on {}.", query.text, list_pages(pages)),
                            [=] { return still_there(document, query, found); });
}

namespace {

/// What the user is writing must not bring the words back.
Checked<void> check_words(const ToolRun& run, const DocumentPtr& document,
                          const redact::Words& words) {
  // take_out_of works on a copy that is then dropped. Just its answer is used, and what the user
  // is typing stays as it is.
  return check_writing(run, document, [&](const Writing& it) {
    std::string text = it.text;
    return words.take_out_of(text);
  });
}

// Handed to change as the check for a redaction. The checks on unfinished writing come first, and
// the places are compared last, which may take a whole new search.
Task<Checked<void>> may_redact(RunPtr run, DocumentPtr document, engine::SearchQuery query,
                               redact::Words words, std::shared_ptr<const FoundPlaces> found) {
  CO_TRY(check_words(*run, document, words));
  // Texts of the page that are being changed would not be found again.
  CO_TRY(check_writing(*run, document, [&](const Writing& it) {
    // Writing that belongs to a form field is passed over here, because the words in it were
    // already tested above. Other writing blocks the redaction if it is on a page with a hit,
    // whatever it says.
    return it.field.empty() && std::ranges::any_of(found->hits, [&](const engine::SearchHit& hit) {
             return hit.page.id == it.page_id;
           });
  }));
  co_return co_await still_there(document, query, found);
}

/// In English, as all that assistants read.
std::string tell_left(const std::set<redact::PlaceLeft>& places) {
  using enum redact::PlaceLeft;
  // The order of this table is the order in the sentence, so scripts and bookmarks are told as
  // "bookmarks, scripts". A place that is missing from it would go unmentioned.
  constexpr std::pair<redact::PlaceLeft, std::string_view> names[] = {
      {Bookmarks, "bookmarks"},
      {Properties, "document properties"},
      {Scripts, "scripts"},
      {Attachments, "attachments"},
      {FormFields, "form fields"}};
  std::string list;
  for (const auto& [place, name] : names)
    if (places.contains(place)) (list += list.empty() ? "" : ", ") += name;
  if (list.empty()) return list;
  return fmt::format(" The same words may also stand in: {}. These stay as they are.", list);
}

}  // namespace

Task<ToolReply> redact_text(RunPtr run, SearchArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const engine::SearchQuery query{.text = CO_TRY(require_text(args.query, "search text")),
                                  .whole_word = args.whole_word,
                                  .match_case = args.match_case};
  // Comments and form fields say it, too.
  redact::Redact edit{.words = {query.text}, .rules = {args.whole_word, args.match_case}};
  // Built from the same words and rules as the edit, so that the search in fields and comments
  // follows what the edit is told to remove.
  const redact::Words words(edit.words, edit.rules);
  // Tested before the search to refuse early, and again in may_redact, since the user may go on
  // writing in between.
  CO_TRY(check_words(*run, document, words));
  const auto found =
      std::make_shared<const FoundPlaces>(CO_TRY(co_await find_places(document, query)));
  const auto written = CO_TRY(co_await find_written(document, words));
  // Both kinds count. Words that stand just in a comment or field still lead to a redaction, one
  // that carries words but no marks on the page.
  const size_t count = found->hits.size() + written.size();
  const std::vector<uint32_t> scans = co_await unsearched_pages(document);
  if (count == 0)
    co_return ToolOutput{.text = fmt::format("\"{}\" was not found; nothing was redacted.{}",
                                             query.text, tell_unsearched(scans))};

  for (const engine::SearchHit& hit : found->hits)
    for (const engine::Rect& line : hit.rects)
      edit.marks.push_back({hit.page.id, line, query.text});
  const auto pages = pages_of(found->hits, written);
  const SharedString shown = describe_pages(pages, document->page_count());
  // The unlisted number concerns page text alone, as the places in fields and comments are all
  // appended below.
  ChangeRequest request{.summary = tr("ai.redact", {{"text", query.text}, {"pages", shown}}),
                        .notes = {tr("ai.places", {{"count", count}}), tr("ai.redact_for_good")},
                        .items = places_as_text(*found),
                        .unlisted = found->hits.size() - found->contexts.size()};
  for (const WrittenPlace& it : written)
    request.items.push_back(
        it.is_field ? tr("ai.place_field", {{"page", it.position + 1}, {"context", it.text}})
                    : tr("ai.place_comment", {{"page", it.position + 1}, {"context", it.text}}));
  if (!scans.empty()) request.notes.push_back(tr_count("redact.no_text_pages", scans.size()));
  std::string left;
  // Has to run before the edit is moved into change. If the lookup fails, neither the user nor the
  // assistant gets a hint about other places.
  if (auto places = co_await redact::places_left(document->engine(), document->engine_id(), edit)) {
    left = tell_left(*places);
    if (!left.empty()) request.notes.push_back(redact::describe(*places));
  }
  co_return co_await change(
      run, document, std::move(request), std::move(edit),
      fmt::format("Blacked out \"{}\" in {} place(s) on {}. It is removed for good when the "
                  "document is saved.{}{}",
                  query.text, count, list_pages(pages), left, tell_unsearched(scans)),
      [=] { return may_redact(run, document, query, words, found); });
}

Task<ToolReply> add_text_box(RunPtr run, TextBoxArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const PagePlace place = CO_TRY(read_place(document, args.page, args.x, args.y));
  const std::string text = CO_TRY(require_text(args.text, "text"));
  // Checked for being finite before the clamp, which would let a NaN through. A size of 100
  // becomes 72, and 12 is used if none is given.
  const float size =
      std::clamp(CO_TRY(require_finite(args.size.value_or(12), "size")), 6.0f, 72.0f);
  constexpr float narrowest = 20;
  // The space from x to the right edge, but never under 20, which also keeps the upper bound of
  // the clamp below from falling under its lower one. On a page 595 wide, x = 500 cuts the default
  // width of 200 to 95, while x = 580 gives 20 and the box reaches over the edge.
  const float room = std::max(place.page.width - args.x, narrowest);
  const float width =
      std::clamp(CO_TRY(require_finite(args.width.value_or(200), "width")), narrowest, room);
  const Colour colour = CO_TRY(read_colour(args.color, {}));
  // One line's height to start with: size 12 gives 19.2.
  content::marks::TextBox box{
      .text = text, .box = {args.x, args.y, width, 1.6f * size}, .style = {.size = size}};
  co_return co_await change(
      run, document,
      {.summary = tr("ai.text_box", {{"page", args.page}}), .items = {SharedString(text)}},
      content::AddMarks{{{place.page.key.id, std::move(box), colour}}},
      fmt::format("Added a text box on page {}.", args.page));
}

// Goes the same way as add_text_box, but a note needs just a point, so there is no size or width
// to bound. Without a colour it takes the yellow of the highlights.
Task<ToolReply> add_note(RunPtr run, NoteArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const PagePlace place = CO_TRY(read_place(document, args.page, args.x, args.y));
  const std::string text = CO_TRY(require_text(args.text, "note text"));
  const Colour colour = CO_TRY(read_colour(args.color, yellow));
  co_return co_await change(
      run, document,
      {.summary = tr("ai.note", {{"page", args.page}}), .items = {SharedString(text)}},
      content::AddMarks{{{place.page.key.id, content::marks::Note{text, place.at}, colour}}},
      fmt::format("Added a note on page {}.", args.page));
}

}  // namespace pdf_editor::ai
