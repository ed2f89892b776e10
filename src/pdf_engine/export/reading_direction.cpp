#include "pdf_engine/export/reading_direction.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/engine/leftward_text.h"
#include "pdf_engine/export/reading_order.h"

namespace pdf_editor::exports {
namespace {

bool has_leftward_letters(const TextLine& line) {
  return std::ranges::any_of(line.letters,
                             [](const Letter& it) { return runs_leftwards(it.code); });
}

/// Below 0: leftwards, above 0: the other way. 0: it only has numbers and signs.
int direction_of(const TextLine& line) {
  int votes = 0;
  for (const Letter& letter : line.letters) {
    if (runs_leftwards(letter.code))
      --votes;
    else if (u_isalpha(static_cast<UChar32>(letter.code)))
      ++votes;
  }
  return votes;
}

/// The pieces of a line: PDFium cuts it where the direction changes.
bool belong_together(const LineBox& a, const LineBox& b) {
  const float size = std::max(a.size, b.size);
  const float shared = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
  const float gap = std::max(a.left - b.right, b.left - a.right);
  return shared > 0.5f * std::min(a.height(), b.height()) && gap < 0.8f * size;
}

}  // namespace

bool runs_leftwards(const TextLine& line) {
  return direction_of(line) < 0;
}

std::vector<Letter> as_read(std::vector<Letter> letters) {
  if (std::ranges::none_of(letters, [](const Letter& it) { return runs_leftwards(it.code); }))
    return letters;
  std::vector<engine::PlacedLetter> line;
  for (size_t i = 0; i < letters.size(); ++i)
    // Blanks that nobody drew stand where the line had been cut: the gaps tell better.
    if (const Letter& it = letters[i]; !it.is_blank())
      line.push_back({it.code, it.x, it.width, it.size, i, it.reach});
  std::vector<Letter> result;
  for (const engine::PlacedLetter& read : engine::as_read(line)) {
    const bool is_gap = read.place == engine::PlacedLetter::no_place;
    Letter letter = !is_gap ? letters[read.place] : result.empty() ? letters[0] : result.back();
    letter.code = read.code, letter.x = read.x, letter.width = read.width;
    result.push_back(letter);
  }
  return result;
}

void put_in_reading_direction(std::vector<TextLine>& lines) {
  if (std::ranges::none_of(lines, has_leftward_letters)) return;
  std::vector<LineBox> boxes;
  for (const TextLine& line : lines) boxes.push_back(box_of(line));
  // Each line takes in the pieces around it, which may take a few rounds.
  constexpr size_t reach = 40;
  for (size_t i = 0; i < lines.size(); ++i) {
    if (boxes[i].size == 0 || !has_leftward_letters(lines[i])) continue;
    for (bool found = true; found;) {
      found = false;
      for (size_t k = i > reach ? i - reach : 0; k < std::min(lines.size(), i + reach); ++k) {
        if (k == i || boxes[k].size == 0 || lines[k].turn != lines[i].turn ||
            !belong_together(boxes[i], boxes[k]))
          continue;
        std::ranges::move(lines[k].letters, std::back_inserter(lines[i].letters));
        lines[k].letters.clear(), boxes[k] = {};
        boxes[i] = box_of(lines[i]);
        found = true;
      }
    }
    lines[i].letters = as_read(std::move(lines[i].letters));
  }
  std::erase_if(lines, [](const TextLine& line) { return line.letters.empty(); });

  // Columns beside each other are read from the right one on.
  const auto leftwards =
      std::ranges::count_if(lines, [](const TextLine& it) { return direction_of(it) < 0; });
  const auto others =
      std::ranges::count_if(lines, [](const TextLine& it) { return direction_of(it) > 0; });
  if (leftwards <= others) return;
  const auto before = [](const TextLine& a, const TextLine& b) {
    const LineBox left = box_of(a), right = box_of(b);
    const float shared = std::min(left.bottom, right.bottom) - std::max(left.top, right.top);
    return a.turn == b.turn && left.right < right.left && direction_of(a) <= 0 &&
           direction_of(b) <= 0 && shared > 0.5f * std::min(left.height(), right.height());
  };
  for (size_t i = 1; i < lines.size(); ++i)
    for (size_t k = i; k > 0 && before(lines[k - 1], lines[k]); --k)
      std::swap(lines[k - 1], lines[k]);
}

/// Numbers and Latin words lie on their side among the letters of a column.
static void join_turned_words(std::vector<TextLine>& lines, std::vector<TextLine>& columns) {
  const auto is_turned = [](const TextLine& line) { return line.turn == 1; };
  const auto words = std::ranges::stable_partition(lines, std::not_fn(is_turned));
  std::ranges::move(words, std::back_inserter(columns));
  lines.erase(words.begin(), words.end());
  const auto goes_on = [](const TextLine& line, const TextLine& next) {
    const Letter &last = line.letters.back(), &first = next.letters.front();
    const float size = std::max(last.size, first.size), gap = first.x - last.right();
    return std::abs(last.middle() - first.middle()) < 0.4f * size && gap > -0.5f * size &&
           gap < 0.8f * size;
  };
  for (size_t i = 0; i < columns.size(); ++i)
    for (size_t k = 0; k < columns.size() && !columns[i].letters.empty();) {
      if (k == i || columns[k].letters.empty() || !goes_on(columns[i], columns[k])) {
        ++k;
        continue;
      }
      std::ranges::move(columns[k].letters, std::back_inserter(columns[i].letters));
      columns[k].letters.clear();
      k = 0;
    }
  std::erase_if(columns, [](const TextLine& line) { return line.letters.empty(); });
}

bool join_columns(std::vector<TextLine>& lines, float page_width) {
  // Large brackets are made of pieces above each other, too, with codes for private use.
  const auto is_single = [](const TextLine& line) {
    if (line.turn != 0 || line.letters.size() != 1) return false;
    const char32_t code = line.letters[0].code;
    return code >= 0x2e80 && u_charType(static_cast<UChar32>(code)) != U_PRIVATE_USE_CHAR;
  };
  const auto goes_on = [](const Letter& above, const Letter& below) {
    const float size = std::max(above.size, below.size), gap = below.top - above.bottom();
    return std::abs(above.x + above.width / 2 - below.x - below.width / 2) < 0.4f * size &&
           gap > -0.5f * size && gap < 0.8f * size;
  };
  std::vector<TextLine> others, columns;
  for (size_t i = 0; i < lines.size();) {
    size_t end = i + 1;
    while (is_single(lines[i]) && end < lines.size() && is_single(lines[end]) &&
           goes_on(lines[end - 1].letters[0], lines[end].letters[0]))
      ++end;
    constexpr size_t fewest = 3;
    if (end - i < fewest) {
      others.push_back(std::move(lines[i++]));
      continue;
    }
    TextLine column{{}, 1};
    for (; i < end; ++i) {
      Letter letter = lines[i].letters[0];
      letter.x = std::exchange(letter.top, page_width - letter.right());
      std::swap(letter.width, letter.height);
      letter.base = letter.bottom();
      column.letters.push_back(letter);
    }
    columns.push_back(std::move(column));
  }
  lines = std::move(others);
  if (columns.empty()) return false;
  join_turned_words(lines, columns);
  // One page may have several rows of columns.
  std::vector<std::pair<float, float>> rows;
  const auto start_of = [](const TextLine& it) { return it.letters.front().x; };
  std::ranges::stable_sort(columns, {}, start_of);
  for (const TextLine& column : columns) {
    if (rows.empty() || start_of(column) > rows.back().second)
      rows.emplace_back(start_of(column), column.letters.back().right());
    rows.back().second = std::max(rows.back().second, column.letters.back().right());
  }
  std::ranges::stable_sort(columns, {}, [&](const TextLine& it) {
    const auto row =
        std::ranges::find_if(rows, [&](auto& ends) { return start_of(it) <= ends.second; });
    return std::pair(row - rows.begin(), it.letters[0].top);
  });
  std::ranges::move(columns, std::back_inserter(lines));
  return true;
}

}  // namespace pdf_editor::exports
