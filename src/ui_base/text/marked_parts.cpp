/*
 * Moves marked parts along when the passages they belong to change. carry_over first matches
 * unchanged passages from both ends, then does the same with the letters of a changed passage; a
 * part that reaches into the changed middle is dropped.
 */
#include "ui_base/text/marked_parts.h"

#include <algorithm>

namespace ui_base::text {

using text_selection::Passages;

namespace {

/// How much two sequences have in common at their ends.
struct Common {
  size_t start = 0, end = 0;
};
template <class S, class Same>
Common common(const S& a, const S& b, Same same) {
  Common result;
  size_t shorter = std::min(a.size(), b.size());
  while (result.start < shorter && same(a[result.start], b[result.start])) ++result.start;
  // The end may not run into the start: "aa" and "aaa" share two at the start and none at the end.
  while (result.end < shorter - result.start &&
         same(a[a.size() - 1 - result.end], b[b.size() - 1 - result.end]))
    ++result.end;
  return result;
}

}  // namespace

std::vector<MarkedPart> carry_over(const std::vector<MarkedPart>& parts, const Passages& before,
                                   const Passages& now) {
  std::vector<MarkedPart> kept;
  if (parts.empty()) return kept;
  Common texts = common(before, now, [](auto& a, auto& b) { return a.text == b.text; });
  for (MarkedPart part : parts) {
    // Passages count from one; a 0 wraps to a huge place and is skipped below.
    size_t place = part.passage - 1;
    if (place >= before.size()) continue;
    if (place >= before.size() - texts.end) {
      part.passage += now.size() - before.size();
    } else if (place >= texts.start) {
      // The text itself changed: what stands before and behind the change is still there.
      if (place >= now.size() - texts.end) continue;
      // "the cat sat" made "the black cat sat" shares 4 and 7 letters: "cat" at 4 to 7 moves by 6,
      // to 10 to 13.
      std::string_view old = before[place].text.view(), fresh = now[place].text.view();
      Common letters = common(old, fresh, std::equal_to<>());
      if (part.end > letters.start) {
        if (part.start < old.size() - letters.end) continue;
        part.start += fresh.size() - old.size(), part.end += fresh.size() - old.size();
      }
    }
    kept.push_back(part);
  }
  return kept;
}

}  // namespace ui_base::text
