/*
 * Finds page lists in square brackets in a model's answer and tells those that name known pages
 * from the rest. for_each_list walks the brackets and hands what read_page_list can parse to a
 * callback; the public functions then keep, remove or collect these lists by comparing them with
 * `known`. A list counts as a whole: with 3 known and 9 not, "[3, 9]" is no citation. Nothing is
 * kept between calls, and positions are bytes in the text that was passed in.
 */
#include "pdf_editor/assistant/citations.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "foundation/read_number.h"
#include "foundation/trim.h"
#include "foundation/utf8.h"

namespace pdf_editor::assistant {

using foundation::trimmed;

namespace {

constexpr std::string_view digits = "0123456789";

/// "page", "p.", "S."
bool is_word_for_page(std::string_view text) {
  // An empty text passes too, which is how a bare "3" gets by without a word.
  size_t characters = 0;
  while (!text.empty()) {
    const char32_t c = take_character(text);
    if (++characters > 8 || (c != U'.' && !u_isalpha(static_cast<UChar32>(c)))) return false;
  }
  return true;
}

std::string_view without_stops(std::string_view text) {
  text = trimmed(text);
  while (text.ends_with('.')) text.remove_suffix(1);
  return trimmed(text);
}

std::optional<uint32_t> read_number(std::string_view text) {
  return foundation::read_number<uint32_t>(foundation::without_plus(without_stops(text)));
}

/// "3" or "3-5"; both ends belong to it.
std::optional<std::pair<uint32_t, uint32_t>> read_range(std::string_view text) {
  constexpr uint32_t longest = 50;
  for (const std::string_view dash : {"-", "–"}) {
    const size_t at = text.find(dash);
    if (at == text.npos) continue;
    const auto first = read_number(text.substr(0, at));
    const auto last = read_number(text.substr(at + dash.size()));
    // `*last < *first` has to be tested before the subtraction, or the unsigned difference could
    // wrap. "10-60" passes, "10-61" does not.
    if (!first || !last || *last < *first || *last - *first > longest) return std::nullopt;
    return std::pair(*first, *last);
  }
  const auto page = read_number(text);
  if (!page) return std::nullopt;
  return std::pair(*page, *page);
}

void add_once(PageNumbers& pages, uint32_t page) {
  if (std::ranges::find(pages, page) == pages.end()) pages.push_back(page);
}

bool are_known(const PageNumbers& pages, const PageNumbers& known) {
  return std::ranges::all_of(
      pages, [&](uint32_t page) { return std::ranges::find(known, page) != known.end(); });
}

/// `use(start, end, pages)` for each page list in brackets.
void for_each_list(std::string_view text, auto use) {
  size_t start = text.find('[');
  while (start != text.npos) {
    const size_t end = text.find(']', start);
    if (end == text.npos) return;
    const auto pages = read_page_list(text.substr(start + 1, end - start - 1));
    if (pages) use(start, end + 1, *pages);
    // After a list the search goes on at its end, otherwise one character on, so that an inner
    // bracket gets its turn: in "[see [3]]" the first try reads "see [3" and fails, the second
    // finds "3".
    start = text.find('[', pages ? end : start + 1);
  }
}

}  // namespace

std::optional<PageNumbers> read_page_list(std::string_view text) {
  constexpr size_t longest = 200;
  const size_t first = text.find_first_of(digits);
  if (text.size() > longest || first == text.npos) return std::nullopt;
  const std::string_view word = trimmed(text.substr(0, first));
  if (!is_word_for_page(word)) return std::nullopt;

  PageNumbers pages;
  for (std::string_view rest = text.substr(first);;) {
    const size_t end = std::min(rest.find_first_of(",;"), rest.size());
    std::string_view item = without_stops(rest.substr(0, end));
    // The word may be repeated: in "p. 3, p. 7" the second item loses its "p." and leaves "7".
    if (!word.empty() && item.starts_with(word)) item = trimmed(item.substr(word.size()));
    const auto range = read_range(item);
    // One item that is no number or range rejects the whole list, so "[3, see below]" stays
    // ordinary text.
    if (!range) return std::nullopt;
    // The last page may be the largest number there is.
    for (uint32_t i = 0; i <= range->second - range->first; ++i) add_once(pages, range->first + i);
    if (end == rest.size()) return pages;
    rest.remove_prefix(end + 1);
  }
}

std::vector<Citation> find_citations(std::string_view text, const PageNumbers& known) {
  std::vector<Citation> found;
  for_each_list(text, [&](size_t start, size_t end, const PageNumbers& pages) {
    if (are_known(pages, known)) found.push_back({pages, start, end});
  });
  return found;
}

std::string without_foreign_citations(std::string_view text, const PageNumbers& known) {
  std::string kept;
  size_t next = 0;
  // Copies what lies between the dropped lists and takes the blanks before them away too: with 9
  // unknown, "It rose [9]." becomes "It rose."
  for_each_list(text, [&](size_t start, size_t end, const PageNumbers& pages) {
    if (are_known(pages, known)) return;
    kept += text.substr(next, start - next);
    while (kept.ends_with(' ')) kept.pop_back();
    next = end;
  });
  kept += text.substr(next);
  return kept;
}

PageNumbers cited_pages(std::string_view text, const PageNumbers& known) {
  PageNumbers pages;
  for (const Citation& citation : find_citations(text, known))
    for (const uint32_t page : citation.pages) add_once(pages, page);
  return pages;
}

}  // namespace pdf_editor::assistant
