#include "pdf_engine/content/page_ranges.h"

#include <algorithm>
#include <numeric>

#include "foundation/read_number.h"
#include "foundation/split.h"
#include "foundation/trim.h"

namespace pdf_editor::content {
namespace {

using foundation::trimmed;

std::optional<uint32_t> number(std::string_view text) {
  return foundation::read_number<uint32_t>(foundation::without_plus(trimmed(text)));
}

}  // namespace

std::optional<std::vector<uint32_t>> parse_page_ranges(std::string_view text, uint32_t page_count) {
  std::vector<bool> is_chosen(page_count);
  while (!text.empty()) {
    const std::string_view piece = trimmed(foundation::take_until(text, ",;"));
    if (piece.empty()) continue;
    const size_t dash = piece.find('-');
    const auto first = number(piece.substr(0, dash));
    auto last = first;
    if (dash != std::string_view::npos) {
      const std::string_view rest = trimmed(piece.substr(dash + 1));
      last = rest.empty() ? page_count : number(rest);
    }
    if (!first || !last || *first < 1 || *first > *last || *last > page_count) return std::nullopt;
    std::fill(is_chosen.begin() + (*first - 1), is_chosen.begin() + *last, true);
  }
  std::vector<uint32_t> pages;
  for (uint32_t page = 0; page < page_count; ++page)
    if (is_chosen[page]) pages.push_back(page);
  return pages.empty() ? std::nullopt : std::optional(std::move(pages));
}

std::vector<uint32_t> every_page(size_t page_count) {
  std::vector<uint32_t> pages(page_count);
  std::iota(pages.begin(), pages.end(), 0u);
  return pages;
}

}  // namespace pdf_editor::content
