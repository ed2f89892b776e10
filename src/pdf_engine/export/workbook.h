#pragma once

#include "foundation/result.h"
#include "pdf_engine/export/tables.h"

namespace pdf_editor::exports {

struct SheetOptions {
  bool sheet_per_table = false;  ///< otherwise a sheet for each page
  bool text_sheet = true;        ///< for the text outside of tables
  // Names in the user's language, with {n} for the page and {t} for the table.
  std::string page_name = "Page {n}", table_name = "Page {n} table {t}", text_name = "Text";
  bool operator==(const SheetOptions&) const = default;
};

struct NumberedTables {
  uint32_t page = 0;  ///< counted from 1
  PageTables tables;
};

/// The bytes of an Excel file, or a library's message; nothing when there is not one sheet to fill.
Result<std::string, std::string> write_workbook(const std::vector<NumberedTables>& pages,
                                                const SheetOptions& options);

}  // namespace pdf_editor::exports
