#include "ui_base/popup.h"

#include <gtest/gtest.h>

#include "framework/testing.h"

using namespace framework;
using namespace ui_base::popup;
using enum OverlaySide;
using enum OverlayAlign;

namespace {

TEST(Popup, StandsBesideItsAnchorAndInsideTheWindow) {
  TestApp desktop;
  struct Case {
    const char* what;
    Bounds anchor;
    Size content;
    Placement placement;
    Point expected;
    OverlaySide side;
  } cases[] = {
      {"below", {{50, 50}, {40, 20}}, {100, 30}, {.gap = 4}, {50, 74}, Bottom},
      {"its end", {{150, 50}, {40, 20}}, {100, 30}, {.align = End}, {90, 70}, Bottom},
      {"no room at the right", {{150, 50}, {40, 20}}, {100, 30}, {}, {92, 70}, Bottom},
      {"no room below", {{50, 170}, {40, 20}}, {100, 30}, {}, {50, 140}, Top},
      {"must not flip", {{50, 170}, {40, 20}}, {100, 30}, {.flips = false}, {50, 162}, Bottom},
      {"no room above", {{50, 20}, {40, 20}}, {60, 30}, {.side = Top}, {50, 40}, Bottom},
      {"no room at all", {{50, 90}, {40, 20}}, {60, 500}, {.side = Top}, {50, 8}, Bottom},
      {"beside", {{50, 50}, {40, 20}}, {60, 30}, {.side = Right, .align = Center}, {90, 45}, Right},
      {"beside, at the edge", {{150, 50}, {40, 20}}, {60, 30}, {.side = Right}, {90, 50}, Left},
      {"inside a boundary",
       {{50, 50}, {40, 20}},
       {60, 30},
       {.boundary = Bounds{{60, 0}, {100, 200}}},
       {60, 70},
       Bottom},
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.what);
    PlacedBounds placed = place(it.anchor, it.content, it.placement, {200, 200});
    EXPECT_EQ(placed.bounds.origin.x, it.expected.x);
    EXPECT_EQ(placed.bounds.origin.y, it.expected.y);
    EXPECT_EQ(placed.side, it.side);
  }
}

}  // namespace
