#include "pdf_engine/text_edit/rows.h"

#include <unicode/uchar.h>

#include <algorithm>

namespace pdf_editor::text_edit {

double median(std::vector<double> values, double otherwise) {
  if (values.empty()) return otherwise;
  // Of two gaps the wider one may stand after a sentence.
  auto middle = values.begin() + static_cast<long>((values.size() - 1) / 2);
  std::ranges::nth_element(values, middle);
  return *middle;
}

bool meet_two_scripts(const Word& a, const Word& b) {
  constexpr char32_t first_other = 0x2e80;
  if (a.text.empty() || b.text.empty()) return false;
  const char32_t before = a.text.back(), next = b.text.front();
  return u_isalnum(static_cast<UChar32>(before)) && u_isalnum(static_cast<UChar32>(next)) &&
         (before < first_other) != (next < first_other);
}

bool is_divided_at_end(const Row& row) {
  return !row.words.empty() && row.words.back().text.ends_with(U'-') &&
         row.words.back().letters.back().character == nothing;
}

double usual_gap_in(const Row& row, bool before) {
  std::vector<double> gaps;
  for (size_t i = 1; i < row.words.size(); ++i)
    if (const Word &word = row.words[i], &last = row.words[i - 1];
        !word.tab && !word.joined && !word.bound && !(before && word.is_new))
      gaps.push_back(before ? word.gap : word.left - last.left - last.width);
  return median(gaps, 0);
}

}  // namespace pdf_editor::text_edit
