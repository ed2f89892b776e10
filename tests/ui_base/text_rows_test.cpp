#include "ui_base/input/text_rows.h"

#include <gtest/gtest.h>

#include <random>

#include "framework/testing.h"

using namespace ui_base::input;

namespace {

std::string described(const TextRows& rows) {
  std::string found = fmt::format("{} wide", rows.size().width);
  for (const TextRows::Row& it : rows.rows())
    found += fmt::format("\n{}: {}-{} at {}{}{} '{}'", it.line_number, it.start, it.end, it.x,
                         it.wraps ? " wraps" : "", it.is_gap ? " gap" : "", it.line.text().view());
  return found;
}

/// Only what an edit touches is laid out anew; the outcome must be that of a new text.
TEST(TextRows, FollowEditsAsIfTheTextWereNew) {
  framework::TestApp desktop;
  const TextRows::Look look{.wraps = true, .width = 60, .align = framework::TextAlign::End};
  Text text("one\ntwo words that wrap\n\nthree\nfour\nfive\nsix");
  TextRows kept;
  TextRows::Version version;
  kept.update(text, version, look);
  std::mt19937 random(1);
  auto below = [&](size_t end) { return random() % end; };
  for (int i = 0; i < 300; ++i) {
    std::vector<TextRows::LineRange> hidden;
    if (i % 3 == 0 && text.line_count() > 3) hidden = {{1, 2 + below(2)}};
    std::vector<TextRows::Gap> gaps{
        {.line = below(text.line_count()), .rows = i % 5 == 0 ? 2u : 0u}};
    for (size_t edits = below(3); edits > 0; --edits, ++version.text) {
      size_t start = below(text.size() + 1),
             length = below(std::min<size_t>(text.size() - start, 8) + 1);
      constexpr const char* texts[] = {"", "x", "\n", "a longer one", "two\nlines\n"};
      kept.expect_edit(text, {start, start + length});
      text.replace({start, start + length}, texts[below(std::size(texts))]);
    }
    TextRows fresh;
    for (TextRows* rows : {&kept, &fresh}) {
      rows->arrange(hidden, gaps);
      rows->update(text, version, look);
    }
    ASSERT_EQ(described(kept), described(fresh)) << i;
  }
}

/// As pages do, with room between them.
TEST(TextRows, SelectionsCoverTheRoomBetweenPlacedLetters) {
  framework::TestApp desktop;
  TextRows rows;
  rows.set_breaker([](std::string_view) {
    return std::vector<TextRows::BrokenRow>{
        {.start = 0, .end = 4, .letters = {{0, 0}, {1, 30}, {2, 60}, {3, 90}}}};
  });
  rows.update(Text("abcd"), {}, {});
  const auto boxes = rows.boxes({1, 4});
  ASSERT_EQ(boxes.size(), 1u);
  EXPECT_FLOAT_EQ(boxes[0].left(), 30);
}

}  // namespace
