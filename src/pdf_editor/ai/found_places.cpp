/*
 * Gathers the places where a query stands in a document, with a little text around each for people
 * and assistants to recognise it by. Page text is searched by the engine, and each hit's
 * rectangles are then matched against the page's characters to cut out a context. Form fields and
 * marks are searched separately with redact::Words, because what they say is not taken from the
 * page text. Page positions count from 0 throughout. A failed search, mark or form read ends the
 * call with an error, while a page whose text cannot be read merely costs its hits their context.
 */
#include "pdf_editor/ai/found_places.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "foundation/utf8.h"
#include "pdf_editor/ai/checks.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/engine/boxes.h"

namespace pdf_editor::ai {

namespace {
constexpr size_t most_contexts = 200;
constexpr size_t context_width = 40, shown_width = 28;

// Judged by the middle of the box, so a character that pokes a little over the edge of a hit still
// counts, and a neighbour that just touches it does not.
bool covers(const engine::Rect& area, const engine::Rect& box) {
  return holds(area, framework::Point{box.x + box.width / 2, box.y + box.height / 2});
}
}  // namespace

// A failed scan lookup gives an empty list, the same as a document without scans. Pages whose id
// has no position in the document are left out.
Task<std::vector<uint32_t>> unsearched_pages(DocumentPtr document) {
  std::vector<uint32_t> places;
  if (const auto scans = co_await document->engine().scanned_pages(document->engine_id()))
    for (const engine::PageKey& page : *scans)
      if (const auto place = document->position_of(page.id))
        places.push_back(static_cast<uint32_t>(*place));
  co_return places;
}

std::string tell_unsearched(const std::vector<uint32_t>& pages) {
  if (pages.empty()) return {};
  return fmt::format(
      " Not searched, as they are pictures without text: {}. recognise_text makes them searchable.",
      list_pages(pages));
}

std::string context_of(const engine::SearchHit& hit, const engine::PageText& text,
                       const std::string& query, size_t width) {
  // Start lies past the last character and end at 0, so that start >= end holds if no character
  // falls into the hit; the query itself is then the answer.
  size_t start = text.chars.size(), end = 0;
  for (size_t i = 0; i < text.chars.size(); ++i) {
    const engine::Rect& box = text.chars[i].box;
    // Boxes without an area have no meaningful middle. Such characters still appear in the context
    // if they stand between two that match, as the range runs from the first match to the last.
    if (box.width <= 0 || box.height <= 0) continue;
    if (!std::ranges::any_of(hit.rects, [&](const auto& area) { return covers(area, box); }))
      continue;
    start = std::min(start, i);
    end = i + 1;
  }
  if (start >= end) return query;
  // The inner min keeps the unsigned subtraction from wrapping near the start of the page. With a
  // width of 40, a hit on characters 100 to 104 asks for 60 up to 145, and one that starts at 10
  // begins at 0.
  const size_t before = start - std::min(start, width);
  std::string context = text.text_between(before, end + width);
  std::ranges::replace(context, '\n', ' ');
  std::ranges::replace(context, '\r', ' ');
  return "…" + context + "…";
}

namespace {

/// One for each time that the words stand there.
void add_places(const std::string& text, const redact::Words& words, WrittenPlace place,
                std::vector<WrittenPlace>& to) {
  // Decoded first, so that offsets and widths count characters and a cut cannot split a UTF-8
  // sequence. A match at 10 to 15 in 100 letters keeps 0 to 43 and gets an ellipsis only at its
  // end.
  const std::u32string letters = foundation::to_utf32(text);
  for (const auto [start, end] : words.find(letters)) {
    const size_t first = start - std::min(start, shown_width);
    const size_t last = std::min(end + shown_width, letters.size());
    place.text.clear();
    for (size_t i = first; i < last; ++i)
      add_character(place.text, letters[i] < ' ' ? U' ' : letters[i]);
    place.text =
        fmt::format("{}{}{}", first > 0 ? "…" : "", place.text, last < letters.size() ? "…" : "");
    to.push_back(place);
  }
}

}  // namespace

Task<Result<std::vector<WrittenPlace>, ToolError>> find_written(DocumentPtr document,
                                                                redact::Words words) {
  const engine::Engine engine = document->engine();
  const engine::DocumentId id = document->engine_id();
  auto failed = [](const engine::EngineError& error) {
    return ToolError{ToolFailure::Failed, fmt::format("The search failed: {}", error.message())};
  };
  const auto marks = co_await content::marks::marks_of(engine, id);
  if (!marks) co_return Err(failed(marks.error()));
  const auto form = co_await engine.form_fields(id);
  if (!form) co_return Err(failed(form.error()));

  std::vector<WrittenPlace> found;
  std::set<pdf::Reference> seen;
  for (uint32_t page = 0; page < (*form)->pages.size(); ++page) {
    for (const engine::FormField& field : (*form)->pages[page].fields) {
      const bool is_text =
          field.kind == engine::FieldKind::Text || field.kind == engine::FieldKind::Choice;
      // A field can be listed more than once, and its reference lets it count at its first listing
      // alone. The insert comes last in the condition, so that skipped fields are never recorded
      // as seen.
      if (!is_text || field.password || !seen.insert(field.field).second) continue;
      std::vector<std::string> texts = field.values;
      if (texts.empty()) texts = {field.value};
      for (std::string& text : texts) {
        // A choice may hold its exported value while the page displays another text, so the
        // displayed one is searched: an option exported as "DE" and shown as "Germany" is found by
        // "Germany". A value that matches no option is searched as it is.
        const auto option = std::ranges::find(field.options, text, &engine::FieldOption::exported);
        if (option != field.options.end()) text = option->shown;
        add_places(text, words, {page, true}, found);
      }
    }
  }
  for (const auto& mark : *marks) add_places(mark.text, words, {mark.position, false}, found);
  // Stable, so that on the same page fields stay ahead of marks and each kind keeps its own order.
  std::ranges::stable_sort(found, {}, &WrittenPlace::position);
  co_return found;
}

Task<Result<FoundPlaces, ToolError>> find_places(DocumentPtr document, engine::SearchQuery query) {
  const engine::Engine engine = document->engine();
  const engine::DocumentId id = document->engine_id();
  auto hits = co_await engine.find_text(id, query);
  if (!hits)
    co_return Err(ToolError{ToolFailure::Failed,
                            fmt::format("The search failed: {}", hits.error().message())});
  FoundPlaces found{std::move(*hits), {}};
  std::optional<engine::PageText> text;
  for (const engine::SearchHit& hit : found.hits) {
    // Contexts stop at the limit but hits stay complete. The two run in step, so callers get the
    // number of unlisted hits by subtracting the sizes.
    if (found.contexts.size() == most_contexts) break;
    // The page text is kept while successive hits share a page. A failed read stores an empty text
    // with that position, so the page is not read again for each hit and the contexts fall back to
    // the query.
    if (!text || text->position != hit.position) {
      auto read = co_await engine.page_text(id, hit.page);
      text = read ? std::move(*read) : engine::PageText{.position = hit.position};
    }
    found.contexts.push_back({hit.position, context_of(hit, *text, query.text, context_width),
                              context_of(hit, *text, query.text, shown_width)});
  }
  co_return found;
}

}  // namespace pdf_editor::ai
