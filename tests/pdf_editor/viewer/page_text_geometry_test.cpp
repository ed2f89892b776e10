#include "pdf_editor/viewer/page_text_geometry.h"

#include <gtest/gtest.h>

namespace pdf_editor::viewer {
namespace {

TEST(PageText, IsChosenInWholeLettersThatRunLeftwards) {
  // "קִל 24", whose sign stands a little to the right of its letter's middle.
  const std::vector<engine::CharBox> text = {{{90, 0, 10, 12}, 0x5e7}, {{95, 9, 4, 3}, 0x5b4},
                                             {{80, 0, 10, 12}, 0x5dc}, {{75, 0, 5, 12}, ' '},
                                             {{55, 0, 10, 12}, '2'},   {{65, 0, 10, 12}, '4'}};
  EXPECT_EQ(place_at(text, {120, 6}), 0u);
  EXPECT_EQ(place_at(text, {98, 11}), 0u) << "on the sign";
  EXPECT_EQ(place_at(text, {92, 6}), 2u) << "never between a letter and its sign";
  EXPECT_EQ(text_areas(text, {0, 6}).size(), 1u);
  EXPECT_EQ(text_areas(text, {0, 5}).size(), 2u) << "the 4 is not chosen";
}

TEST(PageTextGeometry, DragBetweenTwoLinesStaysOnOne) {
  const std::vector<engine::CharBox> text = {{{0, 0, 10, 12}, 'm'},  {{10, 0, 10, 12}, 'm'},
                                             {{20, 0, 10, 12}, 'm'}, {{0, 12, 3, 12}, 'i'},
                                             {{3, 12, 20, 12}, 'W'}, {{23, 12, 3, 12}, 'i'}};
  for (float x = 0; x < 26; x += 0.5f) {
    EXPECT_LT(character_at(text, {x, 11.8f}), 3u) << x;
    EXPECT_GE(character_at(text, {x, 12.2f}), 3u) << x;
  }
}

}  // namespace
}  // namespace pdf_editor::viewer
