/*
 * Keeps a set of chosen page ids with an anchor and a cursor, and changes them on presses, clicks,
 * key steps and new page tables. Positions are looked up in the current table when needed, so a
 * choice survives the moving of pages. choose_only() and toggle() set anchor and cursor together,
 * while extend_to() leaves the anchor, so that successive ranges turn on the same page.
 */
#include "pdf_editor/organizer/page_selection.h"

#include <algorithm>

namespace pdf_editor::organizer {

std::optional<size_t> PageSelection::position_of(std::optional<uint64_t> page) const {
  if (!page) return std::nullopt;
  const auto found = std::ranges::find(*pages_, *page, [](auto& it) { return it.key.id; });
  if (found == pages_->end()) return std::nullopt;
  return static_cast<size_t>(found - pages_->begin());
}

void PageSelection::set_pages(engine::PageTable pages) {
  const engine::PageIds chosen_before = in_order();
  // Must be read before the table is replaced. If the last two of 10 pages were chosen and are
  // deleted, the place is 8, and the cut below to the 8 remaining pages chooses index 7.
  const size_t place = chosen_before.empty() ? 0 : *position_of(chosen_before.front());
  std::unordered_set<uint64_t> before;
  for (const auto& page : *pages_) before.insert(page.key.id);
  pages_ = std::move(pages);
  std::vector<uint64_t> added;
  std::unordered_set<uint64_t> still_chosen;
  for (const auto& page : *pages_) {
    if (!before.contains(page.key.id)) added.push_back(page.key.id);
    if (chosen_.contains(page.key.id)) still_chosen.insert(page.key.id);
  }
  chosen_ = std::move(still_chosen);
  // Keys and buttons go on with the page that takes the place of deleted ones.
  if (added.empty() && chosen_.empty() && !chosen_before.empty() && !pages_->empty())
    return choose_only((*pages_)[std::min(place, pages_->size() - 1)].key.id);
  if (added.empty()) return;
  chosen_ = {added.begin(), added.end()};
  anchor_ = added.front();
  cursor_ = added.back();
}

engine::PageIds PageSelection::in_order() const {
  engine::PageIds pages;
  for (const auto& page : *pages_)
    if (contains(page.key.id)) pages.push_back(page.key.id);
  return pages;
}

bool PageSelection::can_move_earlier() const {
  const engine::PageIds chosen = in_order();
  // Sorted, n chosen pages fill the front exactly when the last is at n - 1: 0, 1, 2 cannot move
  // earlier, 0, 1, 3 can.
  return !chosen.empty() && position_of(chosen.back()) != chosen.size() - 1;
}

bool PageSelection::can_move_later() const {
  const engine::PageIds chosen = in_order();
  return !chosen.empty() && position_of(chosen.front()) != pages_->size() - chosen.size();
}

void PageSelection::choose_all() {
  for (const auto& page : *pages_) chosen_.insert(page.key.id);
}

void PageSelection::choose_only(uint64_t page) {
  chosen_ = {page};
  anchor_ = cursor_ = page;
}

void PageSelection::toggle(uint64_t page) {
  if (!chosen_.erase(page)) chosen_.insert(page);
  anchor_ = cursor_ = page;
}

void PageSelection::extend_to(uint64_t page) {
  const auto end = position_of(page);
  if (!end) return;
  // With no anchor, or one that was deleted, the range shrinks to this page.
  const auto [first, last] = std::minmax({position_of(anchor_).value_or(*end), *end});
  chosen_.clear();
  for (size_t i = first; i <= last; ++i) chosen_.insert((*pages_)[i].key.id);
  cursor_ = page;
}

void PageSelection::move_cursor(int64_t step, bool extend) {
  if (pages_->empty()) return;
  // Without a cursor the step counts from the first page, so +1 lands on index 1.
  const auto start = static_cast<int64_t>(cursor().value_or(0));
  const auto last = static_cast<int64_t>(pages_->size()) - 1;
  const uint64_t page =
      (*pages_)[static_cast<size_t>(std::clamp(start + step, int64_t{0}, last))].key.id;
  extend ? extend_to(page) : choose_only(page);
}

void PageSelection::press(uint64_t page, const framework::Modifiers& modifiers) {
  if (modifiers.shift)
    extend_to(page);
  else if (modifiers.control)
    toggle(page);
  else if (!contains(page))
    choose_only(page);
  else
    cursor_ = page;
}

void PageSelection::click(uint64_t page, const framework::Modifiers& modifiers) {
  // press() kept the other chosen pages for a possible drag; a click shows that none took place.
  if (!modifiers.shift && !modifiers.control && count() > 1) choose_only(page);
}

}  // namespace pdf_editor::organizer
