#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "ui_base/input/mask_pattern.h"
#include "ui_base/input/spelling.h"
#include "ui_base/input/text.h"

using namespace ui_base::input;

TEST(InputText, CountsLinesAcrossEdits) {
  Text text("ab\r\ncd");
  EXPECT_EQ(text.line(0), (TextRange{0, 3}));
  EXPECT_EQ(text.line_at(4), 1u);
  text.replace({1, 5}, "x\ny\nz\n");
  EXPECT_EQ(text.str(), "ax\ny\nz\nd");
  ASSERT_EQ(text.line_count(), 4u);
  EXPECT_EQ(text.slice(text.line(1)), "y");
  EXPECT_EQ(text.slice(text.line(3)), "d");
  text.replace({0, text.size()}, "");
  EXPECT_EQ(text.line_count(), 1u);
}

TEST(InputText, MovesByWhatUsersSeeAsCharacters) {
  // A letter with a separate accent, a family of several emoji, a flag, a line break of two bytes
  for (std::string whole : {"e\u0301", "👨‍👩‍👧", "🇭🇺", "\r\n"}) {
    Text text("a" + whole + "b");
    EXPECT_EQ(text.next_character(1), 1 + whole.size()) << whole;
    EXPECT_EQ(text.previous_character(1 + whole.size()), 1u) << whole;
  }
}

TEST(InputText, FindsWords) {
  struct Case {
    const char* text;
    size_t at;
    const char* word;
  };
  for (auto [text, at, word] : {Case{"foo_bar baz", 2, "foo_bar"},
                                {"foo_bar  baz", 7, "  "},
                                {"a+b", 1, "+"},
                                {"az árvíztűrő.", 8, "árvíztűrő"},
                                {"שלום עולם", 2, "שלום"},
                                {"a👨‍👩‍👧b", 4, "👨‍👩‍👧"}}) {
    Text it{std::string(text)};
    auto found = it.word_at(at);
    ASSERT_TRUE(found) << text;
    EXPECT_EQ(it.slice(*found), word);
  }
  EXPECT_FALSE(Text("abc").word_at(3));

  Text text("foo, bar");
  EXPECT_EQ(text.next_word_end(0), 3u);
  EXPECT_EQ(text.next_word_end(3), 4u);
  EXPECT_EQ(text.next_word_end(4), 8u);
  EXPECT_EQ(text.previous_word_start(8), 5u);
  EXPECT_EQ(text.previous_word_start(5), 3u);
}

TEST(InputText, CountsAsInputMethodsDo) {
  Text text("é😀x");
  EXPECT_EQ(text.utf16_before(6), 3u);
  EXPECT_EQ(text.offset_of_utf16(3), 6u);
  EXPECT_EQ(text.offset_of_utf16(2), 2u);  // the middle of a pair
  EXPECT_EQ(text.offset_of_utf16(99), text.size());
}

TEST(Spelling, FindsWrongWordsAndBetterOnes) {
  auto checker = desktop_spell_checker();
  ASSERT_TRUE(checker) << "the English dictionary is missing";
  std::string text = "It’s anna@exmple.com, htttp://exmple or file_nme.pdf: speling!";
  auto wrong = checker->find_misspellings(text);
  ASSERT_EQ(wrong.size(), 1u);
  EXPECT_EQ(text.substr(wrong[0].start, wrong[0].length()), "speling");
  EXPECT_THAT(checker->suggestions("speling"), testing::Contains(SharedString("spelling")));
}

TEST(MaskPattern, WritesNumbersAndDates) {
  MaskPattern money(NumberMask{",", 2}), whole(NumberMask{",", 0}), date(CharacterMask{"99.99.99"});
  EXPECT_EQ(money.apply("1234.567"), "1,234.56");
  EXPECT_EQ(money.apply("-1234"), "-1,234");
  EXPECT_EQ(whole.apply("12."), "12");
  EXPECT_EQ(date.apply("311226"), "31.12.26");
  EXPECT_EQ(date.apply("31.1"), "31.1");
  for (const char* wrong : {"1.2.3", "1-2", "12a"}) EXPECT_FALSE(money.is_valid(wrong)) << wrong;
  EXPECT_FALSE(date.is_valid("3x"));
  EXPECT_FALSE(date.is_valid("31.12.2026"));
  MaskPattern plain(NumberMask{});
  for (auto typed : {"１２．５", "12,5"}) EXPECT_EQ(plain.plain_number(typed), "12.5");
  for (auto typed : {"1.234,5", "1,234.5"}) EXPECT_EQ(plain.plain_number(typed), "1234.5");
  EXPECT_EQ(plain.plain_number("1,234,567"), "1234567");
}
