/*
 * Checks how damaged text is repaired and how text is cut without splitting a character. Positions
 * are in bytes and counts in characters.
 */
#include "foundation/utf8.h"

#include <gtest/gtest.h>

namespace foundation {
namespace {

// A sequence that began well and broke off gives one replacement sign. Bytes that cannot begin or
// continue one give a sign each.
TEST(Utf8, DamagedBytesTakeNothingWithThem) {
  struct {
    const char *name, *text, *read;
  } cases[] = {
      {"whole", "aé€😀", "aé€😀"},
      {"cut short", "\xe2\x82", "\ufffd"},
      {"cut short before others", "\xf0\x9f\x98zé", "\ufffdzé"},
      {"without a beginning", "a\x80\x80z", "a\ufffd\ufffdz"},
      {"longer than needed", "\xc0\xafz", "\ufffd\ufffdz"},
      {"half of a pair", "\xed\xa0\x80z", "\ufffd\ufffd\ufffdz"},
      {"beyond the last", "\xf4\x90\x80\x80z", "\ufffd\ufffd\ufffd\ufffdz"},
  };
  for (const auto& it : cases) EXPECT_EQ(to_utf8(to_utf32(it.text)), it.read) << it.name;
  EXPECT_EQ(to_utf8(U"a\xd800\x110000"), "a\ufffd\ufffd");
}

TEST(Utf8, IsCutBetweenCharacters) {
  constexpr std::string_view text = "aé€";
  EXPECT_EQ(count_characters(text), 3u);
  EXPECT_EQ(first_characters(text, 2), "aé");
  EXPECT_EQ(first_characters(text, 9), text);
  // The characters take 1, 2 and 3 bytes and begin at 0, 1 and 3. Place 2 lies inside é, so it
  // goes back to 1 or on to 3. Place 7 is past the end and gives 6.
  const size_t starts[] = {0, 1, 1, 3, 3, 3, 6, 6}, ends[] = {0, 1, 3, 3, 6, 6, 6, 6};
  for (size_t place = 0; place < std::size(starts); ++place) {
    EXPECT_EQ(character_start(text, place), starts[place]) << place;
    EXPECT_EQ(character_end(text, place), ends[place]) << place;
  }
}

}  // namespace
}  // namespace foundation
