#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What changed in the text between two documents: pages are paired, then lines, then words.

namespace pdf_editor::engine {

struct LineSegment {
  std::string text;
  bool changed = false;
  bool operator==(const LineSegment&) const = default;
};

/// Who has a line. One that was changed stands there twice: as it was, then as it is.
enum class Side : uint8_t { Both, Left, Right };

struct ComparedLine {
  Side side;
  std::vector<LineSegment> segments;
  bool operator==(const ComparedLine&) const = default;
};

struct PagePair {
  std::vector<ComparedLine> lines;
  std::optional<uint32_t> left, right;  ///< places of the pages; one is absent for a page that has
                                        ///< no counterpart

  bool differs() const;
};

/// A page's text as lines whose words stand one blank apart; empty lines are left out.
std::vector<std::string> text_lines(const std::string& page_text);

/// The lines of two documents, page by page.
struct BothTexts {
  std::vector<std::vector<std::string>> left, right;
  bool leaves_out = false;  ///< form entries or comments, which lie upon the pages
  bool lacks_text = false;  ///< a page is a scan, or nearly
};

/// May take seconds for thousands of pages.
std::vector<PagePair> compare_pages(const std::vector<std::vector<std::string>>& left,
                                    const std::vector<std::vector<std::string>>& right);

}  // namespace pdf_editor::engine
