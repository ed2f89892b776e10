#pragma once

#include "pdf_engine/conversion/document.h"

// The texts of headers and footers.

namespace pdf_editor::convert {

/// With the numbers of a page in place of `page_number` and `page_count`.
std::vector<Block> with_numbers(const std::vector<Block>& blocks, size_t page, size_t count);

/// Tabs divide such a line into left, middle and right.
std::vector<Paragraph> divide_at_tabs(const Paragraph& paragraph);

}  // namespace pdf_editor::convert
