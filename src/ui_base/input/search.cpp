/*
 * Finds a query in an input's text and keeps the matches, the current one and the view in step
 * with the text. The matches are a cache: `searched_version_` names the text version they were
 * found in, and `refresh_matches` searches again once `text_version_` has moved on. A new query or
 * case setting clears that version, because the text alone would look unchanged. Stepping and
 * replacing refresh first, so that their index and ranges belong to the present text.
 */
#include "ui_base/input/search.h"

#include <algorithm>
#include <functional>

#include "foundation/lower_case.h"
#include "ui_base/input/state.h"

namespace ui_base::input {

using namespace framework;

namespace {

struct SameLetter {
  bool operator()(char a, char b) const {
    return foundation::lower_case(a) == foundation::lower_case(b);
  }
};
// Has to fold as `SameLetter` does: the searcher looks up how far it may skip by this hash, and
// with different hashes for 'A' and 'a' it would jump over matches.
struct LetterHash {
  size_t operator()(char c) const { return static_cast<uint8_t>(foundation::lower_case(c)); }
};

}  // namespace

std::vector<TextRange> find_all(std::string_view text, std::string_view query,
                                bool case_insensitive) {
  std::vector<TextRange> found;
  // An empty query is found at `from` with no length, so the loop below would never advance.
  if (query.empty()) return found;
  auto collect = [&](const auto& searcher) {
    for (auto from = text.begin();;) {
      auto [start, end] = searcher(from, text.end());
      if (start == text.end()) break;
      found.push_back(
          {static_cast<size_t>(start - text.begin()), static_cast<size_t>(end - text.begin())});
      // Goes on behind the match, which keeps matches apart: "aa" in "aaa" gives {0, 2} alone.
      from = end;
    }
  };
  if (case_insensitive)
    collect(
        std::boyer_moore_horspool_searcher(query.begin(), query.end(), LetterHash(), SameLetter()));
  else
    collect(std::boyer_moore_horspool_searcher(query.begin(), query.end()));
  return found;
}

void InputBaseState::open_search(bool replace, Window& window) {
  if (!options_.searchable || masked_) return window.propagate();
  // Comes before the slice, as committing can change both the text and the selection.
  commit_composition();
  std::string_view selected = text_.slice(selection());
  bool is_one_line = selected.find('\n') == std::string_view::npos;
  // A selection over several lines is no query; the last one is used again.
  std::string query = selected.empty() || !is_one_line ? search_.query : std::string(selected);
  search_.open = true;
  search_.replace_mode = replace && can_edit();
  ++search_.requests;
  search_for(query, search_.case_insensitive);
  // What is selected is found already.
  if (auto here = std::ranges::find(search_.matches, selection()); here != search_.matches.end())
    search_.current_match = static_cast<size_t>(here - search_.matches.begin());
}

void InputBaseState::close_search(Window& window) {
  if (!std::exchange(search_.open, false)) return;
  // Who found something goes on there.
  if (!search_.matches.empty() && searched_version_ == text_version_)
    select(search_.matches[search_.current_match]);
  // Also sets `keeps_selection_`, so that the match selected above survives when the focus
  // arrives.
  focus(window);
  notify();
}

void InputBaseState::set_replace_mode(bool replace) {
  search_.replace_mode = replace && can_edit();
  notify();
}

void InputBaseState::search_for(std::string_view query, bool case_insensitive) {
  bool is_same = query == search_.query && case_insensitive == search_.case_insensitive;
  search_.query = query;
  search_.case_insensitive = case_insensitive;
  if (!is_same) searched_version_.reset();
  refresh_matches();
  // Asking for the same thing again leaves the current match and the view where they are.
  if (is_same || search_.matches.empty()) return notify();
  // The first one from the top of what is in view
  size_t top = rows_.is_empty() ? 0 : place_at(bounds_.origin).offset;
  // Matches are sorted and apart, so their ends ascend, too. With {0, 3} and {10, 13}, a top of 11
  // finds the second, which is still partly in view.
  auto next = std::ranges::lower_bound(search_.matches, top, {}, &TextRange::end);
  // All matches end above the view: take the last. The list is not empty here.
  if (next == search_.matches.end()) --next;
  search_.current_match = static_cast<size_t>(next - search_.matches.begin());
  reveal(*next);
}

void InputBaseState::refresh_matches() {
  // Stores the new version and compares the old one in one go; a cleared version equals none and
  // forces a search.
  if (std::exchange(searched_version_, text_version_) == text_version_) return;
  search_.matches = find_all(value(), search_.query, search_.case_insensitive);
  const size_t count = search_.matches.size();
  // Keeps the index valid when matches vanish: 4 becomes 2 if three are left.
  if (search_.current_match >= count) search_.current_match = count > 0 ? count - 1 : 0;
}

void InputBaseState::step_match(int by) {
  refresh_matches();
  auto count = static_cast<int>(search_.matches.size());
  if (count == 0) return;
  // The remainder keeps the sign of `by`, hence the added count: from match 0 of 3, a step of -1
  // gives (0 - 1 + 3) % 3 = 2.
  int next = (static_cast<int>(search_.current_match) + by % count + count) % count;
  search_.current_match = static_cast<size_t>(next);
  reveal(search_.matches[search_.current_match]);
}

void InputBaseState::replace_match(std::string_view with) {
  if (!can_edit()) return;
  refresh_matches();
  if (search_.matches.empty()) return;
  // A copy, since refreshing replaces the list it comes from.
  TextRange match = search_.matches[search_.current_match];
  replace_ranges({match}, with);
  refresh_matches();
  // On to the next one, not into what was put in.
  auto next =
      std::ranges::lower_bound(search_.matches, match.start + with.size(), {}, &TextRange::start);
  // Behind the last match it starts over at the first. Without matches both iterators are the end,
  // and the index becomes 0.
  if (next == search_.matches.end()) next = search_.matches.begin();
  search_.current_match = static_cast<size_t>(next - search_.matches.begin());
  shows_caret_next_ = false;  // the eye is at the matches
  if (next != search_.matches.end()) reveal(*next);
}

void InputBaseState::replace_all_matches(std::string_view with) {
  if (!can_edit()) return;
  refresh_matches();
  // The ranges are passed by value, so a refresh of `matches` during the edit does not disturb
  // them.
  replace_ranges(search_.matches, with);
  refresh_matches();
  shows_caret_next_ = false;
}

}  // namespace ui_base::input
