#include <gmock/gmock.h>

#include "pdf_editor/crop/crop_frame.h"
#include "pdf_editor/crop/crop_layer.h"
#include "pdf_editor/crop/crop_sheet.h"
#include "pdf_editor/viewer/sample.h"

namespace pdf_editor::crop {
namespace {

using framework::Bounds;
using framework::Point;

TEST(CropFrame, FollowsThePointer) {
  struct Case {
    const char* what;
    Point from, to;
    Bounds becomes;
  };
  // A page of 200 x 400 points; the frame begins 12 points inside.
  for (const Case& c : {
           Case{"moves, and stops at the edge", {100, 100}, {300, 110}, {{24, 22}, {176, 376}}},
           Case{"left edge, not beyond the right one", {12, 200}, {500, 0}, {{168, 12}, {20, 376}}},
           Case{"corner", {188, 388}, {90, 300}, {{12, 12}, {78, 288}}},
           Case{"corner, beyond the page", {188, 12}, {250, -9}, {{12, 0}, {188, 388}}},
           Case{"a new one", {2, 2}, {60, 80}, {{2, 2}, {58, 78}}},
           Case{"a new one that is too small", {2, 2}, {60, 12}, {{12, 12}, {176, 376}}},
       }) {
    CropFrame frame({200, 400});
    frame.press(c.from, 4);
    frame.drag(c.to);
    frame.release();
    const auto& area = frame.area();
    EXPECT_NEAR(area.left(), c.becomes.left(), 0.01) << c.what;
    EXPECT_NEAR(area.top(), c.becomes.top(), 0.01) << c.what;
    EXPECT_NEAR(area.size.width, c.becomes.size.width, 0.01) << c.what;
    EXPECT_NEAR(area.size.height, c.becomes.size.height, 0.01) << c.what;
  }
}

TEST(CropSheet, CropsWhatTheFrameShows) {
  viewer::OpenViewer open(viewer::numbered_pages(3), {700, 800});
  engine::PageIds pages;
  for (const auto& page : *open.document->pages()) pages.push_back(page.key.id);
  auto sheet = ui::open_sheet<CropSheet>(open.window->handle(), open.document, pages);
  open.desktop.advance(1s);
  auto& window = *open.window;
  const float left = sheet->edit().area.x;
  window.press("right");
  EXPECT_GT(sheet->edit().area.x, left) << "the keys move the frame at once";
  window.press("left");
  // The page is 612 points wide and 440 pixels here.
  const Bounds page = window.bounds("crop-view");
  const Point corner = window.bounds("crop-frame").bottom_right();
  window.drag(corner, page.center());
  const auto edit = sheet->edit();
  EXPECT_EQ(edit.pages, pages);
  EXPECT_NEAR(edit.area.x + edit.area.width, 306, 2);
  EXPECT_EQ(window.text("crop-size"), "95 × 95 mm");
  window.click("crop-all");
  EXPECT_EQ(sheet->edit().pages, engine::PageIds{pages.front()});
  // By keyboard, in millimetres.
  window.press("shift-tab left left down shift-up shift-up shift-right");
  EXPECT_EQ(window.text("crop-size"), "96 × 93 mm");
  EXPECT_NEAR(sheet->edit().area.x, edit.area.x - 2 * 72 / 25.4, 0.1);
}

TEST(CropSheet, TellsTrueMillimetresOfLargePlans) {
  viewer::OpenViewer open(
      pdf::small_pdf({"<< /Type /Catalog /Pages 2 0 R >>",
                      "<< /Type /Pages /Count 1 /Kids [3 0 R] >>",
                      "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 400] /UserUnit 10 >>"}),
      {700, 800});
  const engine::PageIds pages{open.document->pages()->front().key.id};
  auto sheet = ui::open_sheet<CropSheet>(open.window->handle(), open.document, pages);
  open.desktop.advance(1s);
  // The frame begins 12 units inside.
  open.desktop.wait_until([&] { return open.window->text("crop-size") != "62 × 133 mm"; });
  EXPECT_EQ(open.window->text("crop-size"), "621 × 1326 mm");
}

TEST(CropLayer, BringsBackWhatACropHides) {
  viewer::OpenViewer open(
      pdf::small_pdf(
          {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Count 2 /Kids [3 0 R 4 0 R] >>",
           "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] >>",
           "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /CropBox [0 0 200 90] >>"}),
      {700, 800});
  const tool::LayerPtr layer = framework::make_entity<CropLayer>(open.viewer);
  open.update([&](viewer::PdfViewer& it) { it.set_layers({layer.weak()}); });
  const auto click = [&](size_t page) {
    open.window->click(open.place(page, {20, 50}));
    open.finish_page();
    open.desktop.advance(1s);  // the next one is no double click
  };
  click(0);
  EXPECT_FALSE(open.window->has("remove-crop"));
  click(1);
  EXPECT_TRUE(open.window->has("remove-crop"));
  click(1);
  EXPECT_FALSE(open.window->has("remove-crop"));
  click(1);
  open.window->click("remove-crop");
  open.desktop.wait_until([&] { return (*open.document->pages())[1].height == 200; });
  EXPECT_FALSE(open.window->has("remove-crop"));
}

}  // namespace
}  // namespace pdf_editor::crop
