#include <gmock/gmock.h>

#include <fstream>

#include "pdf_editor/actions/actions.h"
#include "pdf_editor/organizer/page_grid.h"
#include "pdf_editor/tool/tool_type.h"
#include "pdf_editor/viewer/sample.h"
#include "ui/notice.h"

namespace pdf_editor::organizer {

extern const tool::ToolType insert_from_file, extract_pages, split_pages;

namespace {

using engine::PageIds;
using testing::ElementsAre;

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
  EXPECT_TRUE(it.can_move_earlier() && it.can_move_later()) << "they come together";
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
  EXPECT_THAT(it.in_order(), ElementsAre(3)) << "what stands there now";
  it.set_pages(pages({2}));
  EXPECT_THAT(it.in_order(), ElementsAre(2));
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
  EXPECT_EQ(open.viewer->current_page(), 6u);
  open.viewer->document().update([](auto& it) { return it.undo(); }).detach();
  open.desktop.wait_until([&] { return !open.viewer->document()->is_busy(); });
  EXPECT_EQ(ids(), before);

  // On the way to the free room below, the pointer crosses other pages.
  window.drag(window.bounds("page-cell-1").center(), {target.center().x, 790});
  open.desktop.wait_until([&] { return !open.viewer->document()->is_busy(); });
  EXPECT_THAT(ids(), ElementsAre(before[0], before[2], before[3], before[5], before[6], before[7],
                                 before[8], before[1], before[4]));
}

TEST(PageGrid, PagesLandWhereThePointerRests) {
  viewer::OpenViewer open(viewer::numbered_pages(60));
  const uint64_t moved = open.viewer->document()->pages()->at(0).key.id;
  auto grid = framework::make_entity<PageGrid>(open.viewer);
  auto window = open.desktop.open([&](framework::Window&) { return grid; }, {600, 800});
  const framework::Point edge{window.bounds("page-cell-0").center().x - 20, 790};
  window.press_at(window.bounds("page-cell-0").center()).move_to(edge);
  open.desktop.advance(std::chrono::seconds(1));  // the grid scrolls on
  size_t below = 0;
  for (size_t page = 0; page < 60; ++page) {
    const std::string cell = "page-cell-" + std::to_string(page);
    if (window.has(cell) && window.bounds(cell).contains(edge)) below = page;
  }
  EXPECT_GT(below, 15u);
  window.release_at(edge);
  open.desktop.wait_until([&] { return !open.viewer->document()->is_busy(); });
  EXPECT_EQ(open.viewer->document()->pages()->at(below - 1).key.id, moved);
}

TEST(PageGrid, TakesNoPagesAboveItsUpperEdge) {
  viewer::OpenViewer open(viewer::numbered_pages(60));
  auto grid = framework::make_entity<PageGrid>(open.viewer);
  auto window = open.desktop.show(
      [&](framework::Window&) { return framework::column().fill().padding_top(100).child(grid); },
      {600, 800});
  window.wheel("page-organizer", {0, -300});  // a row is half in sight
  const framework::Point page = window.bounds("page-organizer").center();
  window.press_at(page).move_to({page.x, 200}).move_to({page.x, 95}).release_at({page.x, 95});
  EXPECT_FALSE(open.viewer->document()->state().undo);
}

TEST(PageGrid, GoesFarWithOneKey) {
  viewer::OpenViewer open(viewer::numbered_pages(30));
  framework::app().keymap().add({{"end", ::pdf::ScrollEnd{}, "PageGrid"},
                                 {"pageup", ::pdf::ScrollPageUp{}, "PageGrid"},
                                 {"home", ::pdf::ScrollHome{}, "PageGrid"}});
  auto grid = framework::make_entity<PageGrid>(open.viewer);
  auto window = open.desktop.open([&](framework::Window&) { return grid; }, {600, 800});
  window.click("page-cell-1").press("end");
  EXPECT_EQ(grid->selection().cursor(), 29u);
  window.press("pageup");
  EXPECT_GT(*grid->selection().cursor(), 10u);
  EXPECT_LT(*grid->selection().cursor(), 27u);
  window.press("home");
  EXPECT_EQ(grid->selection().cursor(), 0u);
}

TEST(PageGrid, OpensAtThePageInView) {
  viewer::OpenViewer open(viewer::numbered_pages(30));
  open.update([](viewer::PdfViewer& it) { it.scroll_to_page(20); });
  open.desktop.settle();
  auto grid = framework::make_entity<PageGrid>(open.viewer);
  auto window = open.desktop.open([&](framework::Window&) { return grid; }, {600, 800});
  EXPECT_TRUE(window.has("page-cell-20"));
}

/// A document of nine pages, and a file of two.
class PageFiles : public testing::Test {
 protected:
  PageFiles() {
    std::string name = std::filesystem::temp_directory_path() / "organizer-test-XXXXXX";
    folder = mkdtemp(name.data());
    std::ofstream(folder / "two.pdf") << viewer::numbered_pages(2, 300);
    std::ofstream(folder / "broken.pdf") << "%PDF-1.7";
  }
  ~PageFiles() override { std::filesystem::remove_all(folder); }

  size_t pages() const { return open.document->page_count(); }
  float width(size_t page) const { return (*open.document->pages())[page].width; }
  void start(const tool::ToolType& tool) {
    open.window->handle().update([&](framework::Window& it) {
      tool.run({.document = open.document, .viewer = open.viewer, .window = it});
    });
  }
  std::string next_notice() {
    open.desktop.wait_until([] { return ui::Notice::current() != nullptr; });
    const std::string text = ui::Notice::current()->text.str();
    ui::Notice::dismiss();
    return text;
  }
  size_t pages_in(const std::filesystem::path& file) {
    return open.engine.open_document(folder / file).wait()->pages->size();
  }

  std::filesystem::path folder;
  viewer::OpenViewer open{viewer::numbered_pages(9)};
};

TEST_F(PageFiles, AreInsertedWhereTheyAreDropped) {
  auto grid = framework::make_entity<PageGrid>(open.viewer);
  auto window = open.desktop.open([&](framework::Window&) { return grid; }, {600, 800});
  window.drop_files("page-cell-3", {folder / "two.pdf", folder / "two.pdf"});
  open.desktop.wait_until([&] { return pages() == 13; });
  const size_t first = width(3) == 300 ? 3 : 4;
  for (size_t page = first; page < first + 4; ++page) EXPECT_EQ(width(page), 300);
  EXPECT_EQ(grid->selection().count(), 4u) << "what was inserted is chosen";
  EXPECT_EQ(open.viewer->current_page(), first + 3) << "the toolbar names a chosen page";

  window.drop_files("page-cell-3", {folder / "two.pdf", folder / "broken.pdf"});
  EXPECT_EQ(next_notice(), "“broken.pdf” could not be inserted. The document is unchanged.");
  EXPECT_EQ(pages(), 13u);
}

TEST_F(PageFiles, AreInsertedBehindThePageInView) {
  open.desktop.answer_paths({{folder / "two.pdf"}});
  start(insert_from_file);
  open.desktop.wait_until([&] { return open.viewer->current_page() == 1; });
  EXPECT_EQ(pages(), 11u);
  EXPECT_EQ(width(1), 300);
}

TEST_F(PageFiles, AreMadeOfPages) {
  open.desktop.answer_paths({{folder / "sample (page 1).pdf"}});
  start(extract_pages);
  EXPECT_EQ(next_notice(), "Saved as “sample (page 1).pdf”.");
  EXPECT_EQ(pages_in("sample (page 1).pdf"), 1u);

  const auto other = open.engine.open_document(folder / "two.pdf").wait();
  open.desktop.answer_paths({{folder / "two.pdf"}});
  start(extract_pages);
  EXPECT_THAT(next_notice(), testing::StartsWith("“two.pdf” is open in another tab."));

  std::ofstream(folder / "sample 02.pdf") << "mine";
  open.desktop.answer_paths({{folder}});
  start(split_pages);
  EXPECT_EQ(next_notice(), "9 files saved");
  EXPECT_EQ(pages_in("sample 02 (2).pdf"), 1u);
  EXPECT_EQ(pages_in("sample 09.pdf"), 1u);
}

}  // namespace
}  // namespace pdf_editor::organizer
