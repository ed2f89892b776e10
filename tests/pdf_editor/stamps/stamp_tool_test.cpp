#include "pdf_editor/stamps/stamp_tool.h"

#include <gmock/gmock.h>

#include "pdf_editor/tool/tool_host.h"
#include "pdf_editor/viewer/sample.h"

namespace pdf_editor::stamps {

extern const tool::ToolType watermark, header_footer, page_numbers;

namespace {

using namespace framework;
using ::testing::HasSubstr;
using ::testing::Not;

struct Panel : View {
  explicit Panel(Entity<tool::ToolHost> host) : host(std::move(host)) {}
  Element render(Window& window) override {
    auto all = column().fill().align_items(Align::Stretch);
    if (const auto& tool = host->tool()) all.child(tool).child(tool->at_the_end(window));
    return all;
  }
  Entity<tool::ToolHost> host;
};

TEST(StampTool, WritesOnEveryPageAndTakesItAway) {
  viewer::OpenViewer pages(viewer::numbered_pages(3));
  auto host = make_entity<tool::ToolHost>(pages.viewer, WeakEntity<tool::OpenDocuments>(),
                                          std::vector<tool::LayerPtr>());
  TestWindow panel =
      pages.desktop.open([&](Window&) { return make_entity<Panel>(host); }, {300, 900});
  auto start = [&](const tool::ToolType& type) {
    auto started = host.update([&](tool::ToolHost& it) { return it.start(type, panel.handle()); });
    pages.desktop.wait_until([&] { return host->type() == &type; });
    panel.update([](Window& it) { it.refresh(); });
  };
  auto apply = [&] {
    panel.update(
        [&](Window& it) { host->tool().update([&](tool::Tool& tool) { tool.apply(it); }); });
    pages.desktop.wait_until([&] { return !host->tool()->is_working(); });
  };
  auto text = [&](uint32_t page) {
    return pages.engine.plain_text(pages.document->engine_id(), page).wait().value();
  };

  start(page_numbers);
  panel.click("numbers-spot-2").click("numbers-style-2").click("stamp-skip-first");
  apply();
  EXPECT_THAT(text(0), Not(HasSubstr(" of ")));
  EXPECT_THAT(text(1), HasSubstr("2 of 3"));

  start(header_footer);
  panel.type("Offer");  // without a click before
  apply();
  EXPECT_THAT(text(1), HasSubstr("Offer"));

  start(watermark);
  EXPECT_TRUE(host->tool()->can_apply());
  apply();
  EXPECT_THAT(text(2), HasSubstr("DRAFT"));
  panel.click("stamps-remove");
  pages.desktop.wait_until([&] { return !host->tool()->is_working(); });
  EXPECT_THAT(text(2), AllOf(Not(HasSubstr("DRAFT")), Not(HasSubstr(" of ")),
                             Not(HasSubstr("Offer")), HasSubstr("Page 3")));
}

}  // namespace
}  // namespace pdf_editor::stamps
