#include "pdf_engine/export/plain_text.h"

#include <algorithm>

#include "pdf_engine/export/paragraphs.h"
#include "pdf_engine/export/reading_direction.h"
#include "pdf_engine/export/reading_order.h"

namespace pdf_editor::exports {
namespace {

constexpr std::string_view byte_order_mark = "\xef\xbb\xbf", line_end = "\r\n";

void trim_end(std::string& text) {
  text.erase(text.find_last_not_of(" \t\r\n") + 1);
}

void trim(std::string& text) {
  trim_end(text);
  text.erase(0, text.find_first_not_of(" \t"));
}

struct Cell {
  std::string text;
  float x, top, bottom;
  float middle() const { return (top + bottom) / 2; }
};

void read_cells(const TextLine& line, std::vector<Cell>& cells) {
  std::vector<Letter> letters = line.letters;
  const bool has_leftward_letters =
      std::ranges::any_of(letters, [](const Letter& it) { return runs_leftwards(it.code); });
  if (has_leftward_letters) std::ranges::stable_sort(letters, {}, &Letter::x);
  std::vector<std::vector<Letter>> parts;
  const Letter* last = nullptr;  // that is not blank
  for (const Letter& letter : letters) {
    if (!letter.is_blank()) {
      if (!last || letter.x - last->right() > 0.9f * std::max(last->size, 4.f))
        parts.emplace_back();
      last = &letter;
    }
    if (!parts.empty()) parts.back().push_back(letter);
  }
  for (std::vector<Letter>& part : parts) {
    Cell cell{{}, part[0].x, part[0].top, part[0].bottom()};
    bool blank = false;
    for (const Letter& letter : as_read(std::move(part))) {
      if (std::exchange(blank, letter.is_blank()) && !blank) cell.text += ' ';
      if (blank) continue;
      append_text(cell.text, letter.code);
      cell.top = std::min(cell.top, letter.top);
      cell.bottom = std::max(cell.bottom, letter.bottom());
    }
    cells.push_back(std::move(cell));
  }
}

std::string in_quotes(const std::string& text) {
  if (text.find_first_of("\";\r\n") == std::string::npos) return text;
  std::string result = "\"";
  for (const char c : text) result.append(c == '"' ? 2 : 1, c);
  return result + '"';
}

}  // namespace

void PlainTextWriter::add(PageContent page) {
  std::string text;
  for (const TextLine& line : reading_order(std::move(page.lines))) {
    std::string next = line.text();
    trim(next);
    if (!text.empty() && !join_hyphen(text, next)) text += line_end;
    text += next;
  }
  trim_end(text);
  if (!is_first_) text_.append(line_end).append(line_end);
  is_first_ = false;
  text_ += text;
}

std::string PlainTextWriter::finish() {
  return std::string(byte_order_mark) + text_ + std::string(line_end);
}

void CsvWriter::add(const PageContent& page) {
  std::vector<Cell> cells;
  for (const TextLine& line : page.lines) read_cells(line, cells);
  std::ranges::stable_sort(cells, {}, &Cell::middle);
  for (size_t first = 0; first < cells.size();) {
    float top = cells[first].top, bottom = cells[first].bottom;
    size_t end = first + 1;
    for (; end < cells.size(); ++end) {
      if (cells[end].middle() < top - 1 || cells[end].middle() > bottom + 1) break;
      top = std::min(top, cells[end].top), bottom = std::max(bottom, cells[end].bottom);
    }
    std::stable_sort(cells.begin() + static_cast<ptrdiff_t>(first),
                     cells.begin() + static_cast<ptrdiff_t>(end),
                     [](const Cell& a, const Cell& b) { return a.x < b.x; });
    for (size_t i = first; i < end; ++i) {
      if (i > first) text_ += ';';
      text_ += in_quotes(cells[i].text);
    }
    text_ += line_end;
    first = end;
  }
}

std::string CsvWriter::finish() {
  return std::string(byte_order_mark) + text_;
}

}  // namespace pdf_editor::exports
