#include "pdf_editor/export/export.h"

#include <gtest/gtest.h>

#include "pdf_engine/engine/sample.h"
#include "ui/empty_window.h"
#include "ui/notice.h"

namespace {

using namespace framework;
using namespace pdf_editor;
using document::Document;
namespace fs = std::filesystem;

TEST(Export, WritesTheChosenPagesInTheChosenFormat) {
  TestApp desktop;
  TestWindow window = open_empty_window(desktop, {800, 900});
  const engine::TestFolder folder;
  const engine::Engine engine = engine::test_engine();
  const auto document = make_entity<Document>(
      engine, engine::need(engine.open_bytes(engine::sample_pdf()).wait()), "Report.pdf");
  const auto open_sheet = [&](const tool::ToolType& type) {
    window.update(
        [&](Window& it) { type.run(tool::ToolContext{.document = document, .window = it}); });
    desktop.settle();
  };

  open_sheet(exporting::export_formats()[2]);
  window.click("export-pages/segment-2");
  EXPECT_TRUE(window.element("apply").access.disabled);
  window.type("2-3");
  desktop.answer_paths(std::vector{folder / "Report"});
  window.press("enter");
  desktop.wait_until([] { return ui::Notice::current() != nullptr; });
  EXPECT_EQ(ui::Notice::current()->text, "Saved Report.txt");
  EXPECT_EQ(engine::read_file(folder / "Report.txt"), "\xef\xbb\xbftwo\r\nAnn\r\n\r\nthree\r\n");
  ui::Notice::dismiss();

  open_sheet(exporting::export_pages);
  desktop.answer_paths(std::vector{folder.path()});
  window.click("apply");
  desktop.wait_until([] { return ui::Notice::current() != nullptr; });
  EXPECT_EQ(ui::Notice::current()->text, "4 pictures saved");
  EXPECT_TRUE(fs::exists(folder / "Report-004.png"));
}

TEST(Export, TellsWhichPageIsDamaged) {
  TestApp desktop;
  TestWindow window = open_empty_window(desktop, {800, 900});
  const engine::TestFolder folder;
  const engine::Engine engine = engine::test_engine();
  const std::string file = pdf_editor::pdf::small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>",
       "<< /Type /Pages /Kids [3 0 R 9 0 R 3 0 R] /Count 3 /MediaBox [0 0 99 99] >>",
       "<< /Type /Page /Parent 2 0 R >>"});
  const auto document =
      make_entity<Document>(engine, engine::need(engine.open_bytes(file).wait()), "Report.pdf");
  window.update([&](Window& it) {
    exporting::export_pages.run(tool::ToolContext{.document = document, .window = it});
  });
  desktop.settle();
  desktop.answer_paths(std::vector{folder.path()});
  window.click("apply");
  desktop.wait_until([] { return ui::Notice::current() != nullptr; });
  EXPECT_EQ(ui::Notice::current()->text,
            "1 picture was saved. Page 2 is damaged and cannot be drawn: leave it out to export "
            "the others.");
}

}  // namespace
