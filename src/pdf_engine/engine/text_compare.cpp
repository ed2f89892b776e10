#include "pdf_engine/engine/text_compare.h"

#include <algorithm>
#include <functional>
#include <span>
#include <string_view>
#include <unordered_map>

#include "foundation/split.h"
#include "foundation/utf8.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/engine/typed_signs.h"

namespace pdf_editor::engine {
namespace {

/// Nothing takes more steps: the answer gets coarser instead of slow.
constexpr uint64_t most_cells = 4'000'000;

using Pair = std::pair<uint32_t, uint32_t>;
using Equal = std::function<bool(uint32_t, uint32_t)>;

/// The way through two long texts in which little differs. A diagonal is how much further one is in
/// the left text than in the right one; each difference leads to the next diagonal.
struct Diagonals {
  /// For each number of differences, how far in the left text they lead on each diagonal.
  std::vector<std::vector<int32_t>> reached;

  int32_t& at(int32_t differences, int32_t diagonal) {
    return reached[static_cast<size_t>(differences)][static_cast<size_t>(diagonal + differences)];
  }
  /// Whether the last difference is something that only the right text has.
  bool is_in_right(int32_t differences, int32_t diagonal) {
    return diagonal == -differences ||
           (diagonal != differences &&
            at(differences - 1, diagonal - 1) < at(differences - 1, diagonal + 1));
  }
  /// Right behind the last difference.
  int32_t start(int32_t differences, int32_t diagonal) {
    if (differences == 0) return 0;
    return is_in_right(differences, diagonal) ? at(differences - 1, diagonal + 1)
                                              : at(differences - 1, diagonal - 1) + 1;
  }
};

/// As `match`, for two versions of a large plan: it takes as many steps as there are differences,
/// squared. Nothing when there are too many.
std::vector<Pair> match_alike(int32_t left, int32_t right, const Equal& equal) {
  Diagonals ways;
  const int32_t end = left - right;
  int32_t differences = -1;
  uint64_t steps = 0;
  for (bool is_done = false; !is_done;) {
    ways.reached.emplace_back(2 * ++differences + 1);
    for (int32_t diagonal = -differences; diagonal <= differences && !is_done; diagonal += 2) {
      int32_t& i = ways.at(differences, diagonal) = ways.start(differences, diagonal);
      for (; i < left && i - diagonal < right && equal(i, i - diagonal); ++i) ++steps;
      if (++steps > most_cells) return {};
      is_done = diagonal == end && i >= left;
    }
  }
  std::vector<Pair> pairs;
  for (int32_t i = left, diagonal = end; differences >= 0; --differences) {
    for (const int32_t start = ways.start(differences, diagonal); i > start; --i)
      pairs.emplace_back(i - 1, i - 1 - diagonal);
    if (differences == 0) break;
    const bool is_in_right = ways.is_in_right(differences, diagonal);
    i -= is_in_right ? 0 : 1;
    diagonal += is_in_right ? 1 : -1;
  }
  std::ranges::reverse(pairs);
  return pairs;
}

/// The longest common subsequence as pairs of places, ends first.
std::vector<Pair> match(uint32_t left, uint32_t right, const Equal& equal) {
  std::vector<Pair> pairs;
  uint32_t start = 0, left_end = left, right_end = right;
  while (start < left && start < right && equal(start, start))
    pairs.emplace_back(start, start), ++start;
  std::vector<Pair> tail;
  while (left_end > start && right_end > start && equal(left_end - 1, right_end - 1))
    tail.emplace_back(--left_end, --right_end);

  uint64_t rows = left_end - start, columns = right_end - start;
  if (rows && columns && rows * columns <= most_cells) {
    std::vector<uint32_t> length((rows + 1) * (columns + 1));
    std::vector<bool> same(rows * columns);
    auto cell = [&](uint64_t i, uint64_t j) -> uint32_t& { return length[i * (columns + 1) + j]; };
    for (uint64_t i = rows; i-- > 0;)
      for (uint64_t j = columns; j-- > 0;) {
        same[i * columns + j] = equal(start + i, start + j);
        cell(i, j) = same[i * columns + j] ? cell(i + 1, j + 1) + 1
                                           : std::max(cell(i + 1, j), cell(i, j + 1));
      }
    for (uint64_t i = 0, j = 0; i < rows && j < columns;) {
      if (same[i * columns + j] && cell(i, j) == cell(i + 1, j + 1) + 1)
        pairs.emplace_back(start + i++, start + j++);
      else if (cell(i + 1, j) >= cell(i, j + 1))
        ++i;
      else
        ++j;
    }
  } else if (rows && columns) {
    for (const auto& [i, j] : match_alike(
             rows, columns, [&](uint32_t i, uint32_t j) { return equal(start + i, start + j); }))
      pairs.emplace_back(start + i, start + j);
  }
  pairs.insert(pairs.end(), tail.rbegin(), tail.rend());
  return pairs;
}

using Lines = std::vector<std::string>;

/// Text that was recognised in a scan has other quotation marks and dashes than what was printed:
/// in French they would mark half of the words.
bool same_text(std::string_view left, std::string_view right) {
  while (true) {
    const auto same = std::ranges::mismatch(left, right).in1 - left.begin();
    const size_t start = foundation::character_start(left, static_cast<size_t>(same));
    left.remove_prefix(start), right.remove_prefix(start);
    if (left.empty() || right.empty()) return left.empty() && right.empty();
    if (as_typed(take_character(left)) != as_typed(take_character(right))) return false;
  }
}

std::string typed_text(std::string_view text) {
  std::string typed;
  while (!text.empty()) add_character(typed, as_typed(take_character(text)));
  return typed;
}

ComparedLine change_of(Side side, const std::vector<std::string_view>& words,
                       const std::vector<bool>& kept) {
  ComparedLine change{side, {}};
  for (size_t i = 0; i < words.size(); ++i) {
    bool changed = !kept[i];
    if (change.segments.empty() || change.segments.back().changed != changed)
      change.segments.push_back({std::string(words[i]), changed});
    else
      change.segments.back().text.append(" ").append(words[i]);
  }
  return change;
}

void compare_line_pair(const std::string& left, const std::string& right,
                       std::vector<ComparedLine>& lines) {
  // Where two large pages differ in too much, they are compared line by line.
  if (same_text(left, right)) return lines.push_back({Side::Both, {{left, false}}});
  auto old_words = foundation::split(left, ' '), new_words = foundation::split(right, ' ');
  std::vector<bool> old_kept(old_words.size()), new_kept(new_words.size());
  for (auto [i, j] : match(old_words.size(), new_words.size(), [&](uint32_t i, uint32_t j) {
         return same_text(old_words[i], new_words[j]);
       }))
    old_kept[i] = new_kept[j] = true;
  lines.push_back(change_of(Side::Left, old_words, old_kept));
  lines.push_back(change_of(Side::Right, new_words, new_kept));
}

/// A word more in a paragraph makes others slip to the next line: then all lines are compared as
/// one text. Rows of a table are not, where that finds no more: a number that both sides have in
/// different rows has changed in each.
void follow_slipped_words(std::span<ComparedLine> lines) {
  struct Word {
    size_t line, place;
  };
  std::vector<std::vector<std::string_view>> words;
  std::vector<std::vector<bool>> kept;
  std::vector<Word> old_words, new_words;
  size_t kept_so_far = 0;
  for (const ComparedLine& line : lines) {
    words.emplace_back(), kept.emplace_back();
    for (const LineSegment& segment : line.segments)
      for (std::string_view word : foundation::split(segment.text, ' ')) {
        const Word it{words.size() - 1, words.back().size()};
        if (line.side == Side::Left) old_words.push_back(it), kept_so_far += !segment.changed;
        if (line.side == Side::Right) new_words.push_back(it);
        words.back().push_back(word), kept.back().push_back(line.side == Side::Both);
      }
  }
  const auto text = [&](const Word& it) { return words[it.line][it.place]; };
  const auto pairs = match(old_words.size(), new_words.size(), [&](uint32_t i, uint32_t j) {
    return same_text(text(old_words[i]), text(new_words[j]));
  });
  if (pairs.size() <= kept_so_far) return;
  for (auto [i, j] : pairs)
    for (const Word& it : {old_words[i], new_words[j]}) kept[it.line][it.place] = true;
  std::vector<ComparedLine> result;
  for (size_t line = 0; line < lines.size(); ++line)
    result.push_back(change_of(lines[line].side, words[line], kept[line]));
  std::ranges::move(result, lines.begin());
}

/// A page's lines, and where the other document has them.
struct PageLines {
  enum class Found : uint8_t { Nowhere, Opposite, OverBreak };
  std::span<const std::string> lines;
  std::vector<Found> found = std::vector<Found>(lines.size());
};

/// Two pages side by side, either of which may be missing.
struct OppositePages {
  std::optional<uint32_t> left, right;
  PageLines old_page, new_page;
  std::vector<Pair> same;
};

/// Places of the lines that have no counterpart so far.
std::vector<uint32_t> rest_of(const PageLines& page) {
  std::vector<uint32_t> places;
  for (uint32_t i = 0; i < page.lines.size(); ++i)
    if (page.found[i] == PageLines::Found::Nowhere) places.push_back(i);
  return places;
}

/// As places in these rests.
std::vector<Pair> same_lines(const PageLines& left, const std::vector<uint32_t>& left_rest,
                             const PageLines& right, const std::vector<uint32_t>& right_rest) {
  return match(left_rest.size(), right_rest.size(), [&](uint32_t i, uint32_t j) {
    return same_text(left.lines[left_rest[i]], right.lines[right_rest[j]]);
  });
}

std::vector<Pair> match_opposite(PageLines& left, PageLines& right) {
  const auto left_rest = rest_of(left), right_rest = rest_of(right);
  auto pairs = same_lines(left, left_rest, right, right_rest);
  for (auto& [i, j] : pairs) {
    i = left_rest[i], j = right_rest[j];
    left.found[i] = right.found[j] = PageLines::Found::Opposite;
  }
  return pairs;
}

/// A text that got longer or shorter pushes lines over the break between two pages: from the end of
/// one to the beginning of the next, most of what stands there. Others only happen to be the same,
/// as in sheets of exercises.
void match_over_break(PageLines& page, PageLines& next) {
  const auto rest = rest_of(page), next_rest = rest_of(next);
  const auto pairs = same_lines(page, rest, next, next_rest);
  auto first = pairs.begin(), last = pairs.end();
  while (first != last) {
    const auto count = 2 * static_cast<size_t>(last - first);
    if (count < rest.size() - first->first)
      ++first;
    else if (count < std::prev(last)->second + 1)
      --last;
    else
      break;
  }
  for (; first != last; ++first)
    page.found[rest[first->first]] = next.found[next_rest[first->second]] =
        PageLines::Found::OverBreak;
}

/// Those from `first` on stand between two lines that both documents have.
void finish_changes(std::vector<ComparedLine>& lines, size_t first) {
  const auto from = lines.begin() + static_cast<ptrdiff_t>(first);
  const auto has_side = [](Side side) {
    return [side](const ComparedLine& it) { return it.side == side; };
  };
  if (std::none_of(from, lines.end(), has_side(Side::Left)) ||
      std::none_of(from, lines.end(), has_side(Side::Right)))
    return;
  follow_slipped_words(std::span(lines).subspan(first));
  const bool differs = std::any_of(from, lines.end(), [](const ComparedLine& it) {
    return std::ranges::any_of(it.segments, &LineSegment::changed);
  });
  if (differs) return;
  // The same words, only in other lines.
  lines.erase(std::remove_if(from, lines.end(), has_side(Side::Right)), lines.end());
  for (size_t i = first; i < lines.size(); ++i) lines[i].side = Side::Both;
}

std::vector<ComparedLine> compare_lines(const OppositePages& pages) {
  const auto &left = pages.old_page.lines, &right = pages.new_page.lines;
  const auto is_over_break = [](const PageLines& page, size_t line) {
    return page.found[line] == PageLines::Found::OverBreak;
  };
  std::vector<ComparedLine> lines;
  auto pairs = pages.same;
  pairs.emplace_back(left.size(), right.size());
  size_t i = 0, j = 0;
  for (auto [next_i, next_j] : pairs) {
    const size_t first = lines.size();
    while (i < next_i || j < next_j) {
      // Each line is told once: where the first document has it.
      if (i < next_i && is_over_break(pages.old_page, i))
        lines.push_back({Side::Both, {{left[i++], false}}});
      else if (j < next_j && is_over_break(pages.new_page, j))
        ++j;
      else if (i < next_i && j < next_j)
        compare_line_pair(left[i++], right[j++], lines);
      else if (i < next_i)
        lines.push_back({Side::Left, {{left[i++], true}}});
      else
        lines.push_back({Side::Right, {{right[j++], true}}});
    }
    finish_changes(lines, first);
    if (i < left.size() && j < right.size()) lines.push_back({Side::Both, {{left[i], false}}});
    i = next_i + 1, j = next_j + 1;
  }
  return lines;
}

/// A number for each different line: thousands of pages are compared each with each.
using LineNumbers = std::unordered_map<std::string, uint32_t>;

std::vector<uint32_t> distinct(const Lines& lines, LineNumbers& numbers) {
  std::vector<uint32_t> sorted;
  for (const std::string& line : lines)
    sorted.push_back(numbers.try_emplace(typed_text(line), numbers.size()).first->second);
  std::ranges::sort(sorted);
  sorted.erase(std::unique(sorted.begin(), sorted.end()), sorted.end());
  return sorted;
}

bool similar(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
  if (a.empty() && b.empty()) return true;
  size_t common = 0;
  for (size_t i = 0, j = 0; i < a.size() && j < b.size();) {
    const uint32_t left = a[i], right = b[j];
    common += left == right;
    i += left <= right;
    j += left >= right;
  }
  return 2 * common >= std::max(a.size(), b.size());
}

}  // namespace

std::vector<std::string> text_lines(const std::string& page_text) {
  std::vector<std::string> lines;
  std::string line;
  bool gap = false;
  auto finish = [&] {
    if (!line.empty()) lines.push_back(std::move(line));
    line.clear();
    gap = false;
  };
  for (std::string_view rest = page_text; !rest.empty();) {
    uint32_t code = take_character(rest);
    if (code == '\n' || code == '\r') {
      finish();
    } else if (is_white_space(code)) {
      gap = true;
    } else {
      if (gap && !line.empty()) line += ' ';
      gap = false;
      add_character(line, code);
    }
  }
  finish();
  return lines;
}

bool PagePair::differs() const {
  return std::ranges::any_of(lines, [](const ComparedLine& it) { return it.side != Side::Both; });
}

std::vector<PagePair> compare_pages(const std::vector<Lines>& left,
                                    const std::vector<Lines>& right) {
  LineNumbers numbers;
  std::vector<std::vector<uint32_t>> old_pages, new_pages;
  for (const auto& page : left) old_pages.push_back(distinct(page, numbers));
  for (const auto& page : right) new_pages.push_back(distinct(page, numbers));
  auto pairs = match(left.size(), right.size(),
                     [&](uint32_t i, uint32_t j) { return similar(old_pages[i], new_pages[j]); });
  pairs.emplace_back(left.size(), right.size());
  std::vector<OppositePages> pages;
  const auto put_opposite = [&](std::optional<uint32_t> i, std::optional<uint32_t> j) {
    OppositePages& it = pages.emplace_back(OppositePages{i, j, {}, {}, {}});
    if (i) it.old_page = {left[*i]};
    if (j) it.new_page = {right[*j]};
    it.same = match_opposite(it.old_page, it.new_page);
  };
  uint32_t i = 0, j = 0;
  for (auto [next_i, next_j] : pairs) {
    while (i < next_i || j < next_j)
      put_opposite(i < next_i ? std::optional(i++) : std::nullopt,
                   j < next_j ? std::optional(j++) : std::nullopt);
    if (next_i == left.size() && next_j == right.size()) break;
    put_opposite(i++, j++);
  }
  for (size_t page = 0; page + 1 < pages.size(); ++page) {
    match_over_break(pages[page].old_page, pages[page + 1].new_page);
    match_over_break(pages[page].new_page, pages[page + 1].old_page);
  }
  std::vector<PagePair> result;
  for (const OppositePages& page : pages)
    result.push_back({compare_lines(page), page.left, page.right});
  return result;
}

}  // namespace pdf_editor::engine
