#include "pdf_engine/export/plain_text.h"

#include <algorithm>
#include <cmath>

#include "foundation/trim.h"
#include "pdf_engine/export/paragraphs.h"
#include "pdf_engine/export/reading_order.h"
#include "pdf_engine/export/tables.h"

namespace pdf_editor::exports {
namespace {

constexpr std::string_view byte_order_mark = "\xef\xbb\xbf", line_end = "\r\n";

std::string in_quotes(const std::string& text) {
  if (text.find_first_of("\";\r\n") == std::string::npos) return text;
  std::string result = "\"";
  for (const char c : text) result.append(c == '"' ? 2 : 1, c);
  return result + '"';
}

/// Spreadsheets take a cell for a formula when it begins like one. One that calls a function or
/// another program would run what a stranger wrote into a document.
bool calls_something(std::string_view cell) {
  if (cell.empty() || std::string_view("=+-@").find(cell.front()) == cell.npos) return false;
  if (cell.find('|') < cell.rfind('!') && cell.rfind('!') != cell.npos) return true;
  for (size_t i = cell.find('('); i < cell.size(); i = cell.find('(', i + 1))
    if (const char c = static_cast<char>(cell[i - 1] | 32); c >= 'a' && c <= 'z') return true;
  return false;
}

}  // namespace

void PlainTextWriter::add(PageContent page) {
  std::string text;
  for (const TextLine& line : reading_order(std::move(page.lines))) {
    const std::string next(foundation::trimmed(line.text()));
    if (!text.empty() && !join_hyphen(text, next)) text += line_end;
    text += next;
  }
  if (!is_first_) text_.append(line_end).append(line_end);
  is_first_ = false;
  text_ += foundation::trimmed(text);
}

std::string PlainTextWriter::finish() {
  return std::string(byte_order_mark) + text_ + std::string(line_end);
}

void CsvWriter::add(const PageContent& page) {
  const PageTables found = find_tables(page);
  auto line = found.cells.begin();
  const auto write_lines = [&](float end) {
    for (; line != found.cells.end() && line->top < end; ++line) write_row(line->cells);
  };
  for (const Table& table : found.tables) {
    write_lines(table.top);
    for (const auto& row : table.rows) write_row(row);
  }
  write_lines(INFINITY);
}

void CsvWriter::write_row(const std::vector<std::string>& cells) {
  if (std::ranges::all_of(cells, &std::string::empty)) return;
  for (size_t i = 0; i < cells.size(); ++i) {
    if (i > 0) text_ += ';';
    text_ += in_quotes(calls_something(cells[i]) ? "'" + cells[i] : cells[i]);
  }
  text_ += line_end;
}

std::string CsvWriter::finish() {
  return std::string(byte_order_mark) + text_;
}

}  // namespace pdf_editor::exports
