#include "pdf_engine/pdf/stream_filter.h"

#include <gtest/gtest.h>

namespace pdf_editor::pdf {
namespace {

using namespace std::string_literals;

const std::string text = "The same words, the same words, the same words again.";

std::string undone(std::string_view data, const std::vector<StreamFilter>& filters) {
  const auto result = undo_filters(data, filters);
  return result ? result->data : "error: " + result.error();
}

TEST(StreamFilters, AreUndone) {
  EXPECT_EQ(undone(deflate(text), {{.name = "FlateDecode"}}), text);
  EXPECT_EQ(undone("\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01", {{.name = "LZWDecode"}}), "-----A---B");
  EXPECT_EQ(undone("61 6 2 6>", {{.name = "AHx"}}), "ab`");
  EXPECT_EQ(undone("87cUR\nD]i,\"Ebo80~>", {{.name = "ASCII85Decode"}}), "Hello World!");
  EXPECT_EQ(undone("\x02"
                   "abc\xFEx\x80junk",
                   {{.name = "RunLengthDecode"}}),
            "abcxxx");
  EXPECT_EQ(undone("789c4b4c4a0600024d0127>", {{.name = "AHx"}, {.name = "Fl"}}), "abc");
}

TEST(StreamFilters, UndoPredictors) {
  const auto predicted = [](std::string_view rows, int64_t predictor, int64_t colors = 1,
                            int64_t bits = 8) {
    return undone(deflate(rows), {{.name = "FlateDecode",
                                   .predictor = predictor,
                                   .columns = 3,
                                   .colors = colors,
                                   .bits_per_component = bits}});
  };
  // One row for each of the five filters; the last row is cut off.
  EXPECT_EQ(predicted("\0abc\1a\1\1\2\1\1\1\3\1\1\1\4\1\1\1\0zz"s, 15),
            "abc"
            "abc"
            "bcd"
            "2KX"
            "3LY"
            "zz");
  EXPECT_EQ(predicted("a\1\1A\1\1", 2), "abcABC");
  EXPECT_EQ(predicted("\x12\x30", 2, 1, 4), "\x13\x60");
  EXPECT_EQ(predicted("abc", 9), "error: unknown predictor");
}

TEST(StreamFilters, KeepWhatCameBeforeTheDamage) {
  const std::string packed = deflate(text);
  const auto cut = undo_filters(packed.substr(0, packed.size() - 8), {{.name = "FlateDecode"}});
  ASSERT_TRUE(cut);
  EXPECT_TRUE(cut->damaged);
  EXPECT_EQ(cut->data, text.substr(0, cut->data.size()));
  EXPECT_GT(cut->data.size(), 10u);
  for (const auto& [data, filter] : {std::pair("6162", "AHx"), {"87cUR", "A85"}, {"\1ab", "RL"}})
    EXPECT_FALSE(undo_filters(data, {{.name = filter}})->damaged) << filter << " without an end";
  EXPECT_TRUE(undo_filters("\2ab", {{.name = "RL"}})->damaged);
  EXPECT_EQ(undone("\r\n" + packed, {{.name = "FlateDecode"}}), text);
  EXPECT_FALSE(undo_filters("no such thing", {{.name = "FlateDecode"}}));
  EXPECT_FALSE(undo_filters("x", {{.name = "NoDecode"}}));
}

TEST(StreamFilters, StopAtTheLimit) {
  const std::string bomb = deflate(std::string(1 << 20, ' '));
  EXPECT_TRUE(undo_filters(bomb, {{.name = "Fl"}}, 1 << 20));
  EXPECT_FALSE(undo_filters(bomb, {{.name = "Fl"}}, (1 << 20) - 1));
}

TEST(StreamFilters, PassPicturesOn) {
  const auto result = undo_filters("6A7067>", {{.name = "AHx"}, {.name = "DCTDecode"}});
  ASSERT_TRUE(result);
  EXPECT_EQ(result->data, "jpg");
  EXPECT_EQ(result->picture_filter, "DCTDecode");
}

}  // namespace
}  // namespace pdf_editor::pdf
