#include "pdf_editor/export/export.h"

#include <gtest/gtest.h>

#include "framework/testing.h"
#include "pdf_engine/engine/sample.h"
#include "ui/brand.h"
#include "ui/notice.h"
#include "ui_component/init.h"
#include "ui_kit/open_window.h"

namespace {

using namespace framework;
using namespace pdf_editor;
using document::Document;
namespace fs = std::filesystem;

struct Content : View {
  Element render(Window&) override { return div(); }
};

TEST(Export, WritesTheChosenPagesInTheChosenFormat) {
  TestApp desktop;
  ui_component::init();
  ui::brand::install_themes("Test");
  ui_kit::open_window({.size = {800, 900}}, [](Window&) { return make_entity<Content>(); });
  desktop.set_reduced_motion(true);
  const engine::TestFolder folder;
  const engine::Engine engine = engine::test_engine();
  const auto document = make_entity<Document>(
      engine, engine::need(engine.open_bytes(engine::sample_pdf()).wait()), "Report.pdf");
  TestWindow window = desktop.window();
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

}  // namespace
