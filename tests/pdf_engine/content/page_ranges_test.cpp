#include "pdf_engine/content/page_ranges.h"

#include <gtest/gtest.h>

namespace pdf_editor::content {

TEST(PageRanges, MeanWhatPeopleType) {
  using Pages = std::vector<uint32_t>;
  struct Case {
    const char* text;
    std::optional<Pages> pages;
  };
  for (const Case& c : {
           Case{"5; 1-3", Pages{0, 1, 2, 4}},
           Case{"8-", Pages{7, 8, 9}},
           Case{" 2 - 4 ,,", Pages{1, 2, 3}},
           Case{"1,1,1-2", Pages{0, 1}},
           Case{"+3", Pages{2}},
           Case{"3-1", {}},
           Case{"0", {}},
           Case{"2-11", {}},
           Case{"-4", {}},
           Case{"2 4", {}},
           Case{"1-3-5", {}},
           Case{", ;", {}},
       })
    EXPECT_EQ(parse_page_ranges(c.text, 10), c.pages) << c.text;
}

}  // namespace pdf_editor::content
