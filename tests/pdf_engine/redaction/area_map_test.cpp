#include "pdf_engine/redaction/area_map.h"

#include <gtest/gtest.h>

namespace pdf_editor::redact {

TEST(AreaMap, FindsWhatHoldsAPlace) {
  const double half = std::sqrt(0.5);
  Areas areas{pdf::Rect{-1e9, -1e9, 1e9, -5}, pdf::Rect{10, 3000, 20, 1e9}};
  for (int i = 0; i < 400; ++i) {
    const double x = i % 20 * 30., y = i / 20 * 40.;
    areas.push_back(pdf::Rect{x, y, x + 12, y + 6});
    areas.push_back({{half, half}, {half, half, -half, half, x, y}, {0, 0, 25, 8}});
  }
  const AreaMap map(areas);
  for (double x = -10; x < 620; x += 7.3)
    for (const double y : {-900., -6., 0., 3.3, 44.4, 99.9, 401.2, 799., 5000.}) {
      const auto holding = [&](const Areas& some) {
        return std::ranges::count_if(some, [&](const Area& area) { return area.holds({x, y}); });
      };
      EXPECT_EQ(holding(map.near({x, y, x, y})), holding(areas)) << x << ", " << y;
    }
  EXPECT_LT(map.near({100, 100, 110, 110}).size(), 10);

  areas.insert(areas.end(), areas.begin(), areas.end());
  EXPECT_EQ(distinct(areas).size(), areas.size() / 2);
}

}  // namespace pdf_editor::redact
