#include "ui/overflow_row.h"

#include <gtest/gtest.h>

namespace {

using ui::components::overflow::hidden_items;

TEST(OverflowRow, HidesNoMoreThanItMust) {
  std::vector<float> widths{100, 100, 100};
  std::vector<bool> all{true, true, true}, not_first{false, true, true};
  using Hidden = std::vector<bool>;
  EXPECT_EQ(hidden_items(widths, all, 8, 316, false, false), (Hidden{false, false, false}));
  EXPECT_EQ(hidden_items(widths, all, 8, 315, false, false), (Hidden{true, false, false}));
  EXPECT_EQ(hidden_items(widths, all, 8, 243, false, false), (Hidden{true, true, false}));
  EXPECT_EQ(hidden_items(widths, all, 8, 315, true, false), (Hidden{false, false, true}));
  EXPECT_EQ(hidden_items(widths, not_first, 8, 315, false, false), (Hidden{false, true, false}));
  EXPECT_EQ(hidden_items(widths, all, 8, 316, false, true), (Hidden{true, false, false}));
}

}  // namespace
