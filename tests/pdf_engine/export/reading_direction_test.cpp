#include "pdf_engine/export/reading_direction.h"

#include <gtest/gtest.h>

namespace {

using namespace pdf_editor::exports;

/// Letters from left to right, as a page shows them.
std::vector<Letter> shown(std::u32string_view text) {
  std::vector<Letter> letters;
  float x = 50;
  for (const char32_t code : text) {
    letters.push_back(
        {.code = code, .x = x, .top = 20, .width = 5, .height = 10, .base = 28, .size = 10});
    x += 5;
  }
  return letters;
}

TEST(ReadingDirection, TurnsOnlyWhatRunsLeftwards) {
  for (const auto& [page, text] : std::vector<std::pair<std::u32string_view, std::string>>{
           {U"plain (1) text", "plain (1) text"},
           {U"\u05d3\u05d2 1948 \u05d1\u05d0", "\u05d0\u05d1 1948 \u05d2\u05d3"},
           {U"a \u05d1\u05d0 z", "a \u05d0\u05d1 z"},
           {U")\u05d1\u05d0( \u05d3\u05d2", "\u05d2\u05d3 (\u05d0\u05d1)"},
           {U"\u062d\ue827\u0633", "\u0633\ue827\u062d"},  // an accent with a code of the font's
       })
    EXPECT_EQ(TextLine{as_read(shown(page))}.text(), text);
}

TEST(ReadingDirection, ArabicWordsStandCloserThanOthers) {
  // The letter on the right is read first.
  for (const auto& [first, next, read] : std::vector<std::tuple<char32_t, char32_t, std::string>>{
           {U'\u0646', U'\u0622', "\u0646 \u0622"},  // it would have joined the next one
           {U'\u0631', U'\u0622', "\u0631\u0622"},   // it never does
           {U'\u05d0', U'\u05d1', "\u05d0\u05d1"}}) {
    std::vector<Letter> letters = shown(std::u32string{next, first});
    letters[1].x += 1;
    EXPECT_EQ(TextLine{as_read(letters)}.text(), read);
  }
}

TEST(ReadingDirection, StrokesOfArabicReachOverBlanks) {
  const auto read = [](float gap, pdf_editor::engine::Reach left, pdf_editor::engine::Reach right) {
    std::vector<Letter> letters = shown(U"\u0628\u0631");
    letters[1].x += gap;
    letters[0].reach = left, letters[1].reach = right;
    return TextLine{as_read(letters)}.text();
  };
  const std::string word = "\u0631\u0628", words = "\u0631 \u0628";
  EXPECT_EQ(read(0.5f, {}, {}), word);
  EXPECT_EQ(read(0.5f, {}, {.left = 1}), words);
  EXPECT_EQ(read(0, {}, {.left = 1.5f}), word) << "they touch";
  // A line is drawn between them.
  EXPECT_EQ(read(4, {.joins_last = true}, {.joins_next = true}), word);
  EXPECT_EQ(read(4, {}, {.joins_next = true}), words);
}

TEST(ReadingDirection, ReadsColumnsFromTheRight) {
  std::vector<TextLine> lines;
  for (const float x : {100.f, 120.f})
    for (int i = 0; i < 4; ++i)
      lines.push_back({{{.code = U'\u3042' + static_cast<char32_t>(i),
                         .x = x,
                         .top = 20.f + 10 * static_cast<float>(i),
                         .width = 10,
                         .height = 10,
                         .size = 10}}});
  lines.back().letters[0].code = U'\u3093';
  // A number lies on its side.
  lines.push_back({{{.code = '1', .x = 60, .top = 70, .width = 5, .height = 10, .size = 10}}, 1});
  ASSERT_TRUE(join_columns(lines, 200));
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[0].text(), "\u3042\u3043\u3044\u30931");
}

}  // namespace
