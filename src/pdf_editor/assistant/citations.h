#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Answers say where they know something from: "[3]", "[p. 3, 7-9]".

namespace pdf_editor::assistant {

using PageNumbers = std::vector<uint32_t>;  ///< counted from 1

/// What stands between the brackets, if it is a list of pages. Each page once.
std::optional<PageNumbers> read_page_list(std::string_view text);

struct Citation {
  PageNumbers pages;
  size_t start = 0, end = 0;  ///< in the text, with the brackets
};
/// Those that name only known pages; other brackets are ordinary text.
std::vector<Citation> find_citations(std::string_view text, const PageNumbers& known);

/// The text without citations of pages that the model has never seen.
std::string without_foreign_citations(std::string_view text, const PageNumbers& known);

/// Each page that the text cites, in the order of reading.
PageNumbers cited_pages(std::string_view text, const PageNumbers& known);

}  // namespace pdf_editor::assistant
