#include <gmock/gmock.h>

#include "pdf_editor/organizer/page_grid.h"
#include "pdf_editor/viewer/sample.h"

namespace pdf_editor::organizer {
namespace {

using engine::PageIds;
using testing::ElementsAre;
using testing::IsEmpty;

engine::PageTable pages(const PageIds& ids) {
  std::vector<engine::PageEntry> entries;
  for (const uint64_t id : ids) entries.push_back({.key = {id, 1}});
  return std::make_shared<const std::vector<engine::PageEntry>>(std::move(entries));
}

TEST(PageSelection, GrowsFromWhereItBegan) {
  PageSelection it(pages({1, 2, 3, 4, 5}));
  it.press(2, {});
  it.press(4, {.shift = true});
  EXPECT_THAT(it.in_order(), ElementsAre(2, 3, 4));
  it.move_cursor(-3, true);
  EXPECT_THAT(it.in_order(), ElementsAre(1, 2));
  EXPECT_FALSE(it.can_move_earlier());
  it.press(5, {.control = true});
  EXPECT_THAT(it.in_order(), ElementsAre(1, 2, 5));
  EXPECT_FALSE(it.can_move_later());
  it.click(5, {.control = true});
  it.press(2, {});
  EXPECT_THAT(it.in_order(), ElementsAre(1, 2, 5)) << "they may be dragged";
  it.click(2, {});
  EXPECT_THAT(it.in_order(), ElementsAre(2));
  it.move_cursor(10, false);
  EXPECT_THAT(it.in_order(), ElementsAre(5));
}

TEST(PageSelection, FollowsTheDocument) {
  PageSelection it(pages({1, 2, 3}));
  it.choose_all();
  it.set_pages(pages({2, 3}));
  EXPECT_TRUE(it.has_all());
  it.set_pages(pages({2, 7, 8, 3}));
  EXPECT_THAT(it.in_order(), ElementsAre(7, 8)) << "what was inserted";
  it.set_pages(pages({2, 3}));
  EXPECT_THAT(it.in_order(), IsEmpty());
}

TEST(PageGrid, DraggedPagesMoveTogetherInOneStep) {
  viewer::OpenViewer open(viewer::numbered_pages(9));
  const auto ids = [&] {
    PageIds all;
    for (const auto& page : *open.viewer->document()->pages()) all.push_back(page.key.id);
    return all;
  };
  const PageIds before = ids();
  auto grid = framework::make_entity<PageGrid>(open.viewer);
  auto window = open.desktop.open([&](framework::Window&) { return grid; }, {600, 800});
  window.click("page-cell-1").hold({.control = true}).click("page-cell-4").hold({});
  EXPECT_THAT(grid->selection().in_order(), ElementsAre(before[1], before[4]));

  const auto target = window.bounds("page-cell-6");
  window.drag(window.bounds("page-cell-4").center(), {target.right() - 20, target.center().y});
  open.desktop.wait_until([&] { return !open.viewer->document()->is_busy(); });
  EXPECT_THAT(ids(), ElementsAre(before[0], before[2], before[3], before[5], before[6], before[1],
                                 before[4], before[7], before[8]));
  EXPECT_EQ(grid->selection().count(), 2u);
  open.viewer->document().update([](auto& it) { return it.undo(); }).detach();
  open.desktop.wait_until([&] { return !open.viewer->document()->is_busy(); });
  EXPECT_EQ(ids(), before);
}

}  // namespace
}  // namespace pdf_editor::organizer
