/*
 * Turns what an assistant sends (document ids, page numbers, texts, colours) into checked values,
 * or into errors worded so that the assistant can correct itself or knows what to ask the user.
 * Page numbers count from 1 outside and from 0 inside: `pick_pages` converts them on the way in,
 * `describe_pages` and `list_pages` on the way out. The checks change nothing in the document, so
 * a tool can run them in front of its work and stop at the first error.
 */
#include "pdf_editor/ai/checks.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/texts.h"
#include "foundation/trim.h"
#include "foundation/utf8.h"

namespace pdf_editor::ai {

namespace {
// Counts the numbers as given, before repeated ones are dropped: page 1 named 5001 times is
// refused.
constexpr size_t most_pages = 5000;
constexpr size_t longest_text = 2000;  // characters
}  // namespace

ToolError invalid(std::string message) {
  return {ToolFailure::InvalidArguments, std::move(message)};
}

// Cuts the folder out wherever it occurs. Joining with "" puts a separator at its end, so
// "/docs/in/a.pdf" becomes "a.pdf" and not "/a.pdf".
std::string reason_of(const engine::EngineError& error) {
  std::string reason = error.message();
  const std::string folder = (error.path.parent_path() / "").string();
  // An empty folder has to be kept out: it would be found at place 0 for ever. `at` stays where it
  // is after a cut, since the rest of the text has moved up to it.
  for (size_t at = 0; !folder.empty() && (at = reason.find(folder, at)) != std::string::npos;)
    reason.erase(at, folder.size());
  if (reason.ends_with('.')) reason.pop_back();
  return reason;
}

// --- Documents -----------------------------------------------------------------------------------

uint64_t number_of(const DocumentPtr& document) {
  return document.id().as_u64();
}

Checked<DocumentPtr> find_document(const ToolRun& run, DocumentNumber number) {
  if (!number) {
    if (auto shown = run.documents->active_document()) return shown;
    return Err(ToolError{ToolFailure::NoDocument,
                         "No document is open. Ask the user to open one, or use open_file."});
  }
  // An id that is unknown is an error and does not fall back to the document in view, so a stale
  // id cannot lead to work on the wrong document.
  for (const DocumentPtr& document : run.documents->documents())
    if (number_of(document) == *number) return document;
  return Err(ToolError{ToolFailure::NotFound,
                       "No open document has that id. Call list_documents for the current ids."});
}

Checked<void> allow_copying(const DocumentPtr& document) {
  if (document->allows(engine::Right::Copy)) return {};
  return Err(ToolError{ToolFailure::Restricted,
                       "The owner of this document does not allow copying from it. Ask the user to "
                       "give the owner password in the app, then try again."});
}

// --- Pages ---------------------------------------------------------------------------------------

Checked<PagePick> pick_pages(const DocumentPtr& document, const PageNumbers& numbers) {
  // One wrong number refuses the whole pick; there are no partial ones. On success there is at
  // least one page, which `pick_page` relies on.
  if (numbers.empty()) return Err(invalid("Name at least one page."));
  if (numbers.size() > most_pages)
    return Err(invalid(fmt::format("At most {} pages per call.", most_pages)));
  const auto& pages = *document->pages();
  PagePick pick;
  for (const uint32_t number : numbers) {
    // Zero must be caught before the subtraction below, where it would wrap round to 4294967295.
    // The upper bound is what makes the lookup in `pages` valid later.
    if (number == 0 || number > pages.size())
      return Err(
          invalid(fmt::format("Page {} does not exist; the document has {} pages, numbered from 1.",
                              number, pages.size())));
    pick.places.push_back(number - 1);
  }
  // `unique` finds equal neighbours only, hence the sorting. Pages 3, 1, 3 become places 2, 0, 2,
  // then 0, 2, 2, then 0, 2.
  std::ranges::sort(pick.places);
  const auto repeated = std::ranges::unique(pick.places);
  pick.places.erase(repeated.begin(), repeated.end());
  // The ids are collected last, so that they match `places` one by one.
  for (const uint32_t place : pick.places) pick.ids.push_back(pages[place].key.id);
  return pick;
}

Checked<uint32_t> pick_page(const DocumentPtr& document, uint32_t number) {
  return TRY(pick_pages(document, {number})).places.front();
}

PagePick all_pages(const DocumentPtr& document) {
  PagePick pick;
  for (const engine::PageEntry& page : *document->pages()) {
    // The size before the push is the place of this page: 0 for the first, 1 for the next.
    pick.places.push_back(static_cast<uint32_t>(pick.places.size()));
    pick.ids.push_back(page.key.id);
  }
  return pick;
}

// Only the counts are compared to recognise "all pages", so `places` must hold each page once.
// Runs are found by neighbours, so it must ascend too, as in a PagePick. The only page of a
// one-page document is named as page 1.
SharedString describe_pages(const std::vector<uint32_t>& places, size_t page_count) {
  if (places.size() == page_count && page_count > 1)
    return tr("ai.all_pages", {{"count", page_count}});
  if (places.size() == 1) return tr("ai.page", {{"n", places.front() + 1}});
  std::string list;
  // Each round takes one run from `first` up to, not including, `end`. Places 0, 1, 2, 4 give
  // "1-3" with `end` at 3, then "5".
  for (size_t first = 0; first < places.size();) {
    size_t end = first + 1;
    while (end < places.size() && places[end] == places[end - 1] + 1) ++end;
    // The second page of a pair is left for the next round, which adds it with a comma. After this
    // a run has one page or at least three.
    if (end - first == 2) end = first + 1;  // "4, 5" reads better than "4-5"
    if (!list.empty()) list += ", ";
    list += std::to_string(places[first] + 1);
    if (end - first > 2) list += fmt::format("-{}", places[end - 1] + 1);
    first = end;
  }
  return tr("ai.pages", {{"list", list}});
}

// Names each page singly, without ranges, and is not translated, unlike `describe_pages`.
std::string list_pages(const std::vector<uint32_t>& places) {
  std::string text = places.size() == 1 ? "page " : "pages ";
  for (size_t i = 0; i < places.size(); ++i)
    text += fmt::format("{}{}", i == 0 ? "" : ", ", places[i] + 1);
  return text;
}

// --- Values --------------------------------------------------------------------------------------

Checked<std::string> require_text(const std::string& text, std::string_view what) {
  // This is a view into `text`, so the result is copied into a string of its own. The length is
  // counted after trimming and in characters, so an umlaut counts once although it takes two bytes
  // in UTF-8.
  const std::string_view trimmed = foundation::trimmed(text);
  if (trimmed.empty()) return Err(invalid(fmt::format("The {} is empty.", what)));
  if (foundation::count_characters(trimmed) > longest_text)
    return Err(invalid(fmt::format("The {} is longer than {} characters.", what, longest_text)));
  return std::string(trimmed);
}

// Refuses infinities as well as NaN. A number such as 1e39 is valid JSON but beyond the range of a
// float.
Checked<float> require_finite(float number, std::string_view what) {
  if (!std::isfinite(number)) return Err(invalid(fmt::format("The {} is not a number.", what)));
  return number;
}

Checked<content::marks::Colour> read_colour(const std::optional<std::string>& text,
                                            content::marks::Colour standard) {
  if (!text) return standard;
  std::string_view digits = foundation::trimmed(*text);
  // Drops any number of leading #, so "ff8800" is accepted too. If there is nothing else,
  // `find_first_not_of` gives npos, and the minimum turns that into the whole length.
  digits.remove_prefix(std::min(digits.find_first_not_of('#'), digits.size()));
  // `isxdigit` is undefined for negative values, which a plain char may have for bytes above 127;
  // hence unsigned char.
  const bool is_hex =
      std::ranges::all_of(digits, [](unsigned char c) { return std::isxdigit(c) != 0; });
  // Has to come before `stoul`, which throws on text without digits and would accept signs and
  // "0x".
  if (digits.size() != 6 || !is_hex)
    return Err(invalid("Colours are written as #rrggbb, such as #ff0000."));
  const auto value = static_cast<uint32_t>(std::stoul(std::string(digits), nullptr, 16));
  // Each cast keeps the lowest eight bits: for ff8800 the shifts give ff, ff88 and ff8800, and so
  // 255, 136 and 0.
  return content::marks::Colour{static_cast<uint8_t>(value >> 16), static_cast<uint8_t>(value >> 8),
                                static_cast<uint8_t>(value)};
}

}  // namespace pdf_editor::ai
