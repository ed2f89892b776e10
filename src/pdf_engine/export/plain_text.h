#pragma once

#include "pdf_engine/export/page_content.h"

// Text files: UTF-8 with a mark at their beginning and the line ends of Windows, so that every
// program reads them right.

namespace pdf_editor::exports {

class PlainTextWriter {
 public:
  void add(PageContent page);
  std::string finish();

 private:
  std::string text_;
  bool is_first_ = true;
};

/// Tables with semicolons between their columns, and the other text line by line.
class CsvWriter {
 public:
  void add(const PageContent& page);
  std::string finish();

 private:
  void write_row(const std::vector<std::string>& cells);
  std::string text_;
};

}  // namespace pdf_editor::exports
