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

TEST(TextCompare, TakesQuotationMarksOfAScanForThePrintedOnes) {
  const Pages printed = {{"l’objet d’un avenant", "délai de 30 jours d’essai", "« 10–12 »"}};
  EXPECT_FALSE(compare_pages({{"l'objet d'un avenant", "délai de 30 jours d'essai", "« 10-12 »"}},
                             printed)[0]
                   .differs());
  EXPECT_THAT(compare_pages({{"l'objet d'un avenant", "délai de 45 jours d'essai", "« 10-12 »"}},
                            printed)[0]
                  .lines[1]
                  .segments,
              ElementsAre(LineSegment{"délai de", false}, LineSegment{"45", true},
                          LineSegment{"jours d'essai", false}));
}

TEST(TextCompare, FollowsWordsThatSlipToTheNextLine) {
  const auto changed = [](const Pages& left, const Pages& right) {
    std::vector<std::string> words;
    const auto pages = compare_pages(left, right);
    for (const ComparedLine& line : pages[0].lines)
      for (const LineSegment& segment : line.segments)
        if (segment.changed) words.push_back(segment.text);
    return words;
  };
  EXPECT_THAT(changed({{"Title", "the plot beside the wall", "with a shed", "End"}},
                      {{"Title", "the sunny plot beside the", "wall with a shed", "End"}}),
              ElementsAre("sunny"));
  // Not what stands in another row now.
  EXPECT_THAT(
      changed({{"Ann has 10 here", "Bob has 20 here"}}, {{"Ann has 20 here", "Bob has 10 here"}}),
      ElementsAre("10", "20", "20", "10"));
  EXPECT_THAT(changed({{"Name: 5", "Age:"}}, {{"Name:", "Age: 5"}}), ElementsAre("5", "5"));
  EXPECT_FALSE(compare_pages({{"Title", "a b", "c"}}, {{"Title", "a", "b c"}})[0].differs());
}

TEST(TextCompare, FindsTheFewChangesOfALargePlan) {
  std::vector<std::string> before;
  for (int label = 0; label < 6000; ++label) before.push_back("R" + std::to_string(label));
  auto after = before;
  after[5900] = "C2";
  after.insert(after.begin() + 3000, "C1");
  after.erase(after.begin() + 10);
  const auto pages = compare_pages({before}, {after});
  std::vector<std::string> changed;
  for (const ComparedLine& line : pages[0].lines)
    if (line.side != Side::Both) changed.push_back(line.segments[0].text);
  EXPECT_THAT(changed, ElementsAre("R10", "C1", "R5900", "C2"));
  // Too many to look for what has moved; what stands where it was is still the same.
  after = before;
  for (size_t label = 0; label < after.size(); label += 2) after[label] = "Q";
  EXPECT_EQ(std::ranges::count(compare_pages({before}, {after})[0].lines, Side::Both,
                               &ComparedLine::side),
            3000);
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
  EXPECT_EQ(compare_pages(Pages(3000), Pages(2000)).size(), 3000u);
  // A new title page in a book that is too large to compare each page with each.
  Pages book;
  for (int page = 0; page < 3000; ++page) book.push_back({"Page " + std::to_string(page)});
  Pages second = book;
  second.insert(second.begin(), {"Title"});
  second.back() = {"Index"};
  pairs = compare_pages(book, second);
  EXPECT_EQ(std::ranges::count_if(pairs, &PagePair::differs), 2);
}

TEST(TextCompare, FollowsTextOverPageBreaks) {
  const Pages left = {{"title", "1", "2", "3", "4"}, {"title", "5", "6", "7", "8"}};
  const Pages right = {{"title", "new", "1", "2", "3"}, {"title", "4", "5", "6", "7"}, {"8"}};
  const auto changed = [](const std::vector<PagePair>& pages) {
    std::vector<std::string> lines;
    for (const PagePair& page : pages)
      for (const ComparedLine& line : page.lines)
        if (line.side != Side::Both) lines.push_back(line.segments[0].text);
    return lines;
  };
  EXPECT_THAT(changed(compare_pages(left, right)), ElementsAre("new"));
  EXPECT_THAT(changed(compare_pages(right, left)), ElementsAre("new"));
  // A line counts once: the second "4" is new.
  EXPECT_THAT(changed(compare_pages({{"1", "2", "4"}, {"5"}}, {{"1", "2"}, {"4", "4", "5"}})),
              ElementsAre("4"));
  // Exercises that come again on the next sheet have not moved there.
  EXPECT_THAT(changed(compare_pages({{"A", "1+1", "2+2", "3+3"}, {"B", "2+1", "4+2", "6+3"}},
                                    {{"A", "2+1", "3+2", "4+3"}, {"B", "3+1", "5+2", "7+3"}})),
              ElementsAre("1+1", "2+1", "2+2", "3+2", "3+3", "4+3", "2+1", "3+1", "4+2", "5+2",
                          "6+3", "7+3"));
}

TEST(TextCompare, PutsPagesWithoutCounterpartSideBySide) {
  const auto pages = compare_pages({{"a"}, {"old"}, {"z"}}, {{"a"}, {"new"}, {"more"}, {"z"}});
  ASSERT_EQ(pages.size(), 4u);
  EXPECT_EQ(pages[1].left, 1u);
  EXPECT_EQ(pages[1].right, 1u);
  EXPECT_EQ(pages[2].left, std::nullopt);
  EXPECT_EQ(pages[2].right, 2u);
}

}  // namespace
}  // namespace pdf_editor::engine
