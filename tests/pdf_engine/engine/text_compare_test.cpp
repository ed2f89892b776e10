#include "pdf_engine/engine/text_compare.h"

#include <gmock/gmock.h>

namespace pdf_editor::engine {
namespace {

using ::testing::ElementsAre;

using Pages = std::vector<std::vector<std::string>>;

TEST(TextCompare, SplitsTextIntoCleanLines) {
  EXPECT_THAT(text_lines("  Größe \t zwei\r\n\r\n\u00a0\n drei"),
              ElementsAre("Größe zwei", "drei"));
}

TEST(TextCompare, MarksTheWordsThatChanged) {
  const Pages left = {{"Dear Ann", "we meet on Monday at noon", "Bye"}};
  const Pages right = {{"Dear Ann", "we meet on Friday at noon", "Bye", "PS: cake"}};
  EXPECT_FALSE(compare_pages(left, left)[0].differs());
  auto pairs = compare_pages(left, right);
  ASSERT_EQ(pairs.size(), 1u);
  EXPECT_THAT(
      pairs[0].lines,
      ElementsAre(
          ComparedLine{Side::Both, {{"Dear Ann", false}}},
          ComparedLine{Side::Left, {{"we meet on", false}, {"Monday", true}, {"at noon", false}}},
          ComparedLine{Side::Right, {{"we meet on", false}, {"Friday", true}, {"at noon", false}}},
          ComparedLine{Side::Both, {{"Bye", false}}},
          ComparedLine{Side::Right, {{"PS: cake", true}}}));
}

TEST(TextCompare, PairsPagesAroundAnInsertedOne) {
  const Pages left = {{"a", "b"}, {"c", "d"}};
  const Pages right = {{"a", "b"}, {"new"}, {"c", "e"}};
  auto pairs = compare_pages(left, right);
  ASSERT_EQ(pairs.size(), 3u);
  EXPECT_EQ(pairs[1].left, std::nullopt);
  EXPECT_TRUE(pairs[1].differs());
  EXPECT_EQ(pairs[1].right, 1u);
  EXPECT_EQ(pairs[2].left, 1u);
  EXPECT_EQ(pairs[2].right, 2u);
  // Too many pages to compare each with each: those at the same place belong together.
  EXPECT_EQ(compare_pages(Pages(3000), Pages(2000)).size(), 3000u);
}

}  // namespace
}  // namespace pdf_editor::engine
