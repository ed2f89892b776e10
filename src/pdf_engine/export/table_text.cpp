#include "pdf_engine/export/table_text.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "pdf_engine/export/cell_value.h"
#include "pdf_engine/export/reading_direction.h"

namespace pdf_editor::exports {

bool is_same_word(const Letter& last, const Letter& next) {
  const float size = std::max(last.size, next.size), gap = next.x - last.right();
  return gap > -0.5f * size && gap < 0.15f * size &&
         std::abs(last.middle() - next.middle()) < 0.5f * size;
}

std::vector<Row> rows_of(const Letters& letters) {
  // Words stay whole where texts lie over each other.
  struct Placed {
    const Letter* letter;
    float word;  ///< where it begins
  };
  std::vector<Placed> placed;
  for (size_t i = 0; i < letters.size(); ++i)
    placed.push_back({letters[i], i > 0 && is_same_word(*letters[i - 1], *letters[i])
                                      ? placed.back().word
                                      : letters[i]->x});
  std::ranges::stable_sort(placed, {}, [](const Placed& it) { return it.letter->middle(); });
  std::vector<std::vector<Placed>> groups;
  std::vector<Row> rows;
  float first = 0;  // the middle of the row's highest letter
  for (const Placed& it : placed) {
    const Letter& letter = *it.letter;
    const float middle = letter.middle();
    // Letters may be higher than their lines, which then overlap.
    constexpr float most = 0.8f;
    if (rows.empty() || middle < rows.back().top || middle > rows.back().bottom ||
        middle - first > most * std::max(letter.size, groups.back().front().letter->size)) {
      rows.push_back({{}, letter.top, letter.bottom()});
      groups.emplace_back();
      first = middle;
    }
    Row& row = rows.back();
    row.top = std::min(row.top, letter.top), row.bottom = std::max(row.bottom, letter.bottom());
    groups.back().push_back(it);
  }
  for (size_t i = 0; i < rows.size(); ++i) {
    std::ranges::stable_sort(groups[i], {},
                             [](const Placed& it) { return std::pair(it.word, it.letter->x); });
    for (const Placed& it : groups[i]) rows[i].letters.push_back(it.letter);
  }
  return rows;
}

std::string text_of(const Letters& letters) {
  std::string text;
  for (const Row& row : rows_of(letters)) {
    if (!text.empty()) text += ' ';
    if (std::ranges::any_of(row.letters,
                            [](const Letter* it) { return runs_leftwards(it->code); })) {
      std::vector<Letter> copies;
      for (const Letter* letter : row.letters) copies.push_back(*letter);
      for (const Letter& letter : as_read(std::move(copies))) append_text(text, letter.code);
      continue;
    }
    const Letter* last = nullptr;
    for (const Letter* letter : row.letters) {
      if (last && letter->x - last->right() > 0.15f * std::max(last->size, letter->size))
        text += ' ';
      append_text(text, letter->code);
      last = letter;
    }
  }
  return text;
}

bool is_bold(const Letters& letters) {
  return !letters.empty() && std::ranges::all_of(letters, &Letter::bold);
}

uint32_t header_rows(const Table& table) {
  const auto& rows = table.rows;
  uint32_t bold = 0;
  for (; bold < rows.size(); ++bold) {
    bool has_text = false, all_bold = true;
    for (size_t column = 0; column < rows[bold].size(); ++column)
      if (!rows[bold][column].empty()) has_text = true, all_bold &= table.bold[bold][column];
    if (!has_text || !all_bold) break;
  }
  if (bold > 0 && bold < rows.size()) return std::min(bold, 3u);

  const bool comma = uses_decimal_comma(rows);
  const auto is_typed = [&](const std::string& cell) { return cell_value(cell, comma).is_typed(); };
  if (rows.empty() || std::ranges::any_of(rows.front(), is_typed) ||
      std::ranges::all_of(rows.front(), &std::string::empty))
    return 0;
  return std::any_of(rows.begin() + 1, rows.end(),
                     [&](const auto& row) { return std::ranges::any_of(row, is_typed); });
}

namespace {

/// Some programs write text twice to make it bold.
void drop_repeated(Letters& letters) {
  std::vector<size_t> sorted(letters.size());
  std::iota(sorted.begin(), sorted.end(), 0);
  std::ranges::stable_sort(sorted, {},
                           [&](size_t i) { return std::pair(letters[i]->code, letters[i]->x); });
  for (size_t i = 0; i < sorted.size(); ++i) {
    const Letter* letter = letters[sorted[i]];
    for (size_t k = i + 1; letter && k < sorted.size(); ++k) {
      const Letter*& other = letters[sorted[k]];
      if (!other) continue;
      if (other->code != letter->code || other->x - letter->x > 0.15f * letter->size) break;
      // Neighbours may share a glyph: "ff".
      if (sorted[k] > sorted[i] + 1 &&
          std::abs(other->middle() - letter->middle()) < 0.15f * letter->size)
        other = nullptr;
    }
  }
  std::erase(letters, nullptr);
}

}  // namespace

PageTables find_tables(const PageContent& page) {
  Letters letters;
  std::vector<std::string> turned;
  for (const TextLine& line : page.lines) {
    if (line.turn != 0) {
      turned.push_back(line.text());
      continue;
    }
    for (const Letter& letter : line.letters)
      if (!letter.is_blank() && letter.width > 0 && letter.height > 0) letters.push_back(&letter);
  }
  drop_repeated(letters);
  std::vector<Table> ruled = find_ruled_tables(letters, page.rulings);
  PageTables result = find_aligned_tables(letters);
  result.tables.insert(result.tables.begin(), std::make_move_iterator(ruled.begin()),
                       std::make_move_iterator(ruled.end()));
  std::ranges::stable_sort(result.tables, {}, &Table::top);
  for (std::string& text : turned) {
    result.cells.push_back({page.height, {text}});
    result.lines.push_back(std::move(text));
  }
  return result;
}

}  // namespace pdf_editor::exports
