#include "pdf_engine/content/change_check.h"

#include <gtest/gtest.h>

namespace pdf_editor::content {
namespace {

using namespace engine;

/// A white page of 60 by 60 points that may change in its middle, with black pixels from (x, y) on.
CheckedLook look(int black, uint32_t x = 0, uint32_t y = 0) {
  CheckedLook result{{std::vector<uint8_t>(60 * 60 * 4, 255), 60, 60}, 1, {{25, 25, 10, 10}}};
  for (int i = 0; i < black; ++i)
    for (int channel = 0; channel < 3; ++channel)
      // Every third one: neighbours would pass for an edge that moved a little.
      result.picture.pixels[4 * (60 * (y + 3 * (i / 10)) + x + 3 * (i % 10)) + channel] = 0;
  return result;
}

TEST(ChangeCheck, RefusesWhatChangesElsewhere) {
  const auto check = [](const CheckedLook& after, MustChange must_change = MustChange::No) {
    auto checked = check_change(look(0), after, must_change);
    return checked ? "" : checked.error().message();
  };
  EXPECT_EQ(check(look(0)), "");
  EXPECT_EQ(check(look(12)), "");
  EXPECT_EQ(check(look(13)), "changing this text would also move other text on the page");
  EXPECT_EQ(check(look(0), MustChange::Yes),
            "something lies over the text, so the change would not be seen");
  EXPECT_EQ(check(look(3, 26, 26), MustChange::Yes), "");
  CheckedLook smaller = look(0);
  smaller.picture.height = 59;
  EXPECT_EQ(check(smaller), "this text cannot be edited here");
}

TEST(ChangeCheck, AcceptsThinLinesThatMoveByHalfADot) {
  const auto stem = [](uint32_t from, uint8_t first, uint8_t second) {
    CheckedLook result = look(0);
    for (uint32_t y = 0; y < 20; ++y)
      for (int channel = 0; channel < 3; ++channel) {
        result.picture.pixels[4 * (60 * y + from) + channel] = first;
        result.picture.pixels[4 * (60 * y + from + 1) + channel] = second;
      }
    return result;
  };
  EXPECT_TRUE(check_change(stem(5, 128, 127), stem(5, 0, 255), MustChange::No));
  EXPECT_FALSE(check_change(stem(5, 128, 127), stem(5, 0, 127), MustChange::No));
}

TEST(ChangeCheck, FindsWhatNewLettersTouch) {
  // Text is black on white, where the page may change; other things are grey.
  const auto draw = [](CheckedLook& look, engine::Rect box, uint8_t grey) {
    for (auto y = static_cast<uint32_t>(box.y); y < box.y + box.height; ++y)
      for (auto x = static_cast<uint32_t>(box.x); x < box.x + box.width; ++x)
        for (int channel = 0; channel < 3; ++channel)
          look.picture.pixels[4 * (60 * y + x) + channel] = grey;
  };
  const Rect old_text{10, 25, 10, 10};
  const struct {
    const char* what;
    Rect other, letter;
    bool touches;
    std::vector<Rect> others = {};
  } cases[] = {
      {"a line at the side", {30, 10, 1, 40}, {25, 28, 5, 4}, true},
      {"a line below the letter", {30, 10, 1, 40}, {28, 28, 6, 4}, true},
      {"clear of it", {33, 10, 1, 40}, {25, 28, 5, 4}, false},
      {"a line below the old text, too", {5, 33, 50, 1}, {25, 29, 5, 4}, false},
      {"a letter of the line below", {12, 33, 3, 4}, {11, 30, 5, 6}, true, {{12, 33, 3, 4}}},
  };
  for (const auto& it : cases) {
    CheckedLook before = look(0);
    before.allowed = {{10, 25, 30, 10}};
    draw(before, it.other, 100);
    draw(before, {12, 28, 3, 4}, 0);
    CheckedLook after = before;
    draw(after, it.letter, 0);
    EXPECT_EQ(touches_others(before, after, {old_text}, it.others), it.touches) << it.what;
  }
}

}  // namespace
}  // namespace pdf_editor::content
