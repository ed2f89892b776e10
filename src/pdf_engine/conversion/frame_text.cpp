/*
 * Fills page numbers into copies of header and footer blocks, and splits a tabbed line into at
 * most three aligned paragraphs.
 */
#include "pdf_engine/conversion/frame_text.h"

namespace pdf_editor::convert {

std::vector<Block> with_numbers(const std::vector<Block>& blocks, size_t page, size_t count) {
  // Copying a block copies only the pointer to its table. Tables are therefore made anew below, or
  // the numbers of one page would stay in the document for the next.
  std::vector<Block> result = blocks;
  for (Block& block : result) {
    if (auto* paragraph = std::get_if<Paragraph>(&block)) {
      for (TextRun& run : paragraph->runs)
        for (size_t at = 0;
             (at = run.text.find_first_of({page_number, page_count}, at)) != std::string::npos;)
          run.text.replace(at, 1, std::to_string(run.text[at] == page_number ? page : count));
    } else if (auto* table = std::get_if<std::shared_ptr<Table>>(&block)) {
      *table = std::make_shared<Table>(**table);
      for (TableRow& row : (*table)->rows)
        for (TableCell& cell : row.cells) cell.blocks = with_numbers(cell.blocks, page, count);
    }
  }
  return result;
}

std::vector<Paragraph> divide_at_tabs(const Paragraph& paragraph) {
  std::vector<Paragraph> parts{paragraph};
  parts[0].runs.clear();
  for (const TextRun& run : paragraph.runs) {
    std::string_view rest = run.text;
    // Two tabs make three parts; further tabs stay in the text of the last. With one tab there is
    // no middle: the second part ends up on the right.
    for (size_t tab; parts.size() < 3 && (tab = rest.find('\t')) != rest.npos;) {
      push_run(parts.back(), rest.substr(0, tab), run.style, run.link);
      rest.remove_prefix(tab + 1);
      parts.push_back({.align = Align::Centre});
    }
    push_run(parts.back(), rest, run.style, run.link);
  }
  if (parts.size() > 1) parts.back().align = Align::Right;
  return parts;
}

}  // namespace pdf_editor::convert
