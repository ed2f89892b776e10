/*
 * Builds a PDF in memory from numbered objects and then writes it to the path in one go. Objects 1
 * to 3 are the catalog, the page tree and the font that the pages share. The page at index n takes
 * object 10 + 2n and its text the number after it.
 */
#pragma once

#include <fmt/format.h>

#include <fstream>
#include <string>

#include "pdf_engine/save/rewrite.h"

/// Pages of plain text, about 3 KB each.
inline void write_text_document(const std::string& path, uint32_t pages = 2000) {
  pdf_editor::pdf::save::ObjectSink sink("1.7");
  std::string kids;
  // The kids are listed before the pages are written, so this numbering must match `number` below:
  // 10, 12, 14.
  for (uint32_t page = 0; page < pages; ++page) kids += fmt::format("{} 0 R ", 10 + 2 * page);
  sink.write_object({1, 0}, "<< /Type /Catalog /Pages 2 0 R >>");
  sink.write_object({2, 0}, fmt::format("<< /Type /Pages /Count {} /Kids [{}] >>", pages, kids));
  sink.write_object({3, 0}, "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>");
  for (uint32_t page = 0; page < pages; ++page) {
    const uint32_t number = 10 + 2 * page;
    // From 800 down in steps of 14, the last of the 42 lines stands at 226, still on the page.
    std::string text = "BT /F 10 Tf 14 TL 50 800 Td\n";
    for (int line = 0; line < 42; ++line)
      text += fmt::format("(Page {}, line {}: the quick brown fox jumps over the dog.) Tj T*\n",
                          page + 1, line + 1);
    text += "ET";
    sink.write_object({number, 0},
                      fmt::format("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents "
                                  "{} 0 R /Resources << /Font << /F 3 0 R >> >> >>",
                                  number + 1));
    sink.write_stream({number + 1, 0}, fmt::format("<< /Length {} >>", text.size()),
                      pdf_editor::pdf::SourceBytes::borrow(text));
  }
  std::ofstream(path, std::ios::binary)
      << std::move(sink).finish({1, 0}, std::nullopt, "").to_string();
}
