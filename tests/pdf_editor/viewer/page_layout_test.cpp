#include "pdf_editor/viewer/page_layout.h"

#include <gtest/gtest.h>

#include <cmath>

namespace pdf_editor::viewer {
namespace {

using framework::Size;

std::vector<engine::PageEntry> pages(std::initializer_list<Size> sizes) {
  std::vector<engine::PageEntry> all;
  for (Size size : sizes) all.push_back({{all.size() + 1, 1}, size.width, size.height});
  return all;
}

TEST(PageLayout, ChoosesThePageInView) {
  const PageLayout layout(pages({{600, 800}, {600, 800}, {600, 300}}), 1, {900, 700}, 1);
  EXPECT_EQ(layout.content().height, 24 + 800 + 14 + 800 + 14 + 300 + 24);
  struct Case {
    float scroll;
    size_t page;
  };
  for (Case it : {Case{0.4f, 0}, {400, 0}, {600, 1}, {1000, 1}, {layout.max_scroll().y, 2}})
    EXPECT_EQ(layout.most_visible(it.scroll, 0), it.page) << it.scroll;
  EXPECT_EQ(PageLayout({}, 1, {900, 700}, 1).most_visible(10, 7), 7) << "no pages";
}

TEST(PageLayout, KeepsNarrowPagesInTheMiddleOfTheView) {
  const PageLayout layout(pages({{600, 800}, {2000, 800}}), 1, {900, 700}, 1);
  EXPECT_EQ(layout.content().width, 2048);
  EXPECT_EQ(layout.bounds(0, {500, 0}).left() - 500, 150);
  EXPECT_EQ(layout.bounds(1, {500, 0}).left() - 500, 24 - 500);
  EXPECT_FALSE(layout.point_at({100, 100}, {500, 0})) << "beside the first page";
  EXPECT_EQ(layout.nearest_point({100, 100}, {500, 0})->at, (framework::Point{0, 76}));
}

TEST(PageLayout, StandsOnDevicePixelsWhateverTheFileSays) {
  const PageLayout layout(pages({{100.3f, 99.9f}, {NAN, -5}, {INFINITY, 50}}), 1.01f, {900, 700},
                          1.5f);
  for (size_t page = 0; page < 3; ++page) {
    const auto bounds = layout.bounds(page, {});
    for (float edge : {bounds.left(), bounds.top(), bounds.right(), bounds.bottom()})
      EXPECT_NEAR(edge * 1.5f, std::round(edge * 1.5f), 0.001f);
  }
}

TEST(PageLayout, KnowsTheUsualWidth) {
  EXPECT_EQ(typical_page_width(pages({{612, 1}, {595, 1}, {595, 1}, {612, 1}})), 612);
  EXPECT_EQ(typical_page_width(pages({{612, 1}, {595.3f, 1}, {594.6f, 1}})), 595);
  EXPECT_EQ(typical_page_width({}), 612);
}

}  // namespace
}  // namespace pdf_editor::viewer
