#include "pdf_editor/forms/design_tool.h"

#include "pdf_editor/preferences/preferences.h"
#include "pdf_editor/viewer/sample.h"
#include "platform/read_file.h"
#include "shell/home.h"

namespace pdf_editor::forms::design {
namespace {

using namespace framework;
using engine::Rect;

TEST(DesignRules, GiveClicksAUsualSize) {
  struct Case {
    Pen pen;
    Point to;
    Rect box;
  };
  for (const Case& c : std::vector<Case>{
           {Pen::TextField, {10, 10}, {10, 10, 180, 20}},
           {Pen::TextField, {110, 13}, {10, 10, 100, 18}},
           {Pen::TextBox, {12, 90}, {10, 10, 220, 60}},
           {Pen::CheckBox, {15, 15}, {5.5, 5.5, 14, 14}},
           {Pen::OptionButton, {50, 30}, {20, 10, 20, 20}},
           {Pen::Link, {30, 2}, {10, 2, 20, 8}},
       })
    EXPECT_EQ(drawn_box(c.pen, {10, 10}, c.to), c.box) << static_cast<int>(c.pen);
  EXPECT_FALSE(drawn_box(Pen::Link, {10, 10}, {12, 40}));
  EXPECT_EQ(resized({10, 10, 50, 20}, Corner::TopLeft, {100, -5}), (Rect{52, 5, 8, 25}));
  EXPECT_EQ(resized({10, 10, 50, 20}, Corner::BottomRight, {-100, 5}), (Rect{10, 10, 8, 25}));
}

TEST(DesignRules, FindNamesThatNobodyHas) {
  EXPECT_EQ(new_name("forms.new_field"_text, {"Field 1", "Field 3"}), "Field 2");
  EXPECT_EQ(name_of_copy("Amount", {}), "Amount 2");
  EXPECT_EQ(name_of_copy("Total9", {"Total10"}), "Total11");
  EXPECT_EQ(name_of_copy("a.b", {}), "a_b 2");
}

TEST(DesignRules, ReadWhereALinkLeads) {
  const engine::PageTable pages = std::make_shared<const std::vector<engine::PageEntry>>(
      std::vector<engine::PageEntry>{{.key = {7, 1}}, {.key = {9, 1}}});
  EXPECT_EQ(read_target(" 2 ", pages).value(), LinkTarget(uint64_t{9}));
  EXPECT_EQ(read_target("example.org", pages).value(), LinkTarget("https://example.org"));
  EXPECT_EQ(read_target("ann@example.org", pages).value(), LinkTarget("mailto:ann@example.org"));
  EXPECT_EQ(read_target("MailTo:a@b", pages).value(), LinkTarget("MailTo:a@b"));
  for (const char* wrong : {"0", "3", "-1", "", "mailto:", "two words.org", "word"})
    EXPECT_FALSE(read_target(wrong, pages)) << wrong;
  EXPECT_EQ(target_text(uint64_t{9}, pages), "2");
}

class DesignToolTest : public HomeTest {
 protected:
  explicit DesignToolTest(std::string pdf = viewer::numbered_pages(1)) : open(std::move(pdf)) {
    shell::preferences::install(preferences::record({}));
    window.update([&](Window& it) {
      tool = make_entity<DesignTool>(
          tool::ToolContext{.document = open.document, .viewer = open.viewer, .window = it});
    });
    panel = open.desktop.open([&](Window&) { return Entity<View>(tool); }, {300, 800});
    Entity<viewer::PageLayer> layer = tool;
    open.update([&](viewer::PdfViewer& it) { it.set_tool(layer.weak()); });
    open.desktop.wait_until([&] { return tool->is_ready(); });
  }
  std::vector<NamedField> fields() {
    open.desktop.wait_until([&] { return !open.document->is_busy(); });
    return *list_fields(open.engine, open.document->engine_id()).wait();
  }
  void use_pen(Pen pen) {
    panel->click(fmt::format("form-tools/segment-{}", static_cast<int>(pen)));
  }

  viewer::OpenViewer open;
  TestWindow& window = *open.window;
  std::optional<TestWindow> panel;
  Entity<DesignTool> tool;
};

TEST_F(DesignToolTest, MakesMovesAndChangesAField) {
  use_pen(Pen::TextField);
  window.drag(open.place(0, {100, 200}), open.place(0, {300, 230}));
  ASSERT_EQ(fields().size(), 1u);
  open.desktop.wait_until([&] { return panel->find(Role::TextField, "Name").has_value(); });
  EXPECT_EQ(panel->find(Role::TextField, "Name")->access.value, "Field 1") << "it is selected";

  panel->click(panel->find(Role::TextField, "Name")->bounds.center());
  panel->press("ctrl-a").type("Street").press("enter");
  EXPECT_EQ(fields()[0].name, "Street");
  panel->press("ctrl-a").press("delete").press("enter");
  EXPECT_EQ(panel->find(Role::TextField, "Name")->access.value, "Street") << "it has no other";
  panel->click(panel->find(Role::TextField, "Character limit")->bounds.center()).type("many");
  bool is_done = false;  // no limit, as before: nothing keeps the document from being saved
  app()
      .spawn([](Entity<DesignTool> it, bool& done) -> Task<void> {
        done = co_await it.update([](DesignTool& now) { return now.finish(); });
      }(tool, is_done))
      .detach();
  open.desktop.wait_until([&] { return is_done; });

  use_pen(Pen::Select);
  window.drag(open.place(0, {200, 215}), open.place(0, {220, 315}));
  open.desktop.wait_until([&] { return !open.document->is_busy(); });
  auto form = *open.engine.form_fields(open.document->engine_id()).wait();
  EXPECT_NEAR(form->pages[0].fields[0].box.x, 120, 1);
  EXPECT_NEAR(form->pages[0].fields[0].box.y, 300, 1);

  panel->click("form-duplicate");
  EXPECT_EQ(fields()[1].name, "Street 2");
  panel->click("form-delete");
  EXPECT_EQ(fields().size(), 1u);

  // A click makes one of the usual size, which has its place on the page, too.
  use_pen(Pen::TextField);
  window.click(open.place(0, {500, 400}));
  EXPECT_EQ(fields().size(), 2u);
  form = *open.engine.form_fields(open.document->engine_id()).wait();
  const auto& box = form->pages[0].fields[1].box;
  EXPECT_NEAR(box.x + box.width, open.document->pages()->front().width, 1);
}

TEST_F(DesignToolTest, SaysWhyALinkIsNotMade) {
  use_pen(Pen::Link);
  window.drag(open.place(0, {100, 200}), open.place(0, {300, 230}));
  EXPECT_TRUE(panel->find(Role::Alert, "") || panel->text().find("not valid") != std::string::npos);
  panel->click(panel->find(Role::TextField, "Link to")->bounds.center()).type("1");
  EXPECT_EQ(panel->text().find("not valid"), std::string::npos) << "it was about another text";
  window.drag(open.place(0, {100, 200}), open.place(0, {300, 230}));
  open.desktop.wait_until([&] { return !open.document->is_busy(); });
  EXPECT_EQ(list_links(open.engine, open.document->engine_id()).wait()->size(), 3u);

  // The one that was made is selected, and nothing is wrong with it.
  panel->press("ctrl-a").type("nowhere at all");
  window.drag(open.place(0, {100, 300}), open.place(0, {300, 330}));
  const std::string shown = panel->text();
  const size_t problem = shown.find("not valid");
  EXPECT_NE(problem, shown.npos);
  EXPECT_EQ(shown.find("not valid", problem + 1), shown.npos);
}

std::string locked_pages() {
  const auto file = std::filesystem::path(testing::TempDir()) / "forbids-moving.pdf";
  const auto engine = *engine::Engine::global();
  const auto opened = engine.open_bytes(viewer::numbered_pages(1)).wait();
  const security::ProtectionRequest request{.owner_password = "owner", .allow_change = false};
  EXPECT_TRUE(engine.protect(opened->document, {.protection = request, .target = file}).wait());
  engine.close_document(opened->document);
  std::string pdf = platform::read_file(file).value_or("");
  std::filesystem::remove(file);
  return pdf;
}

class LockedDesignTest : public DesignToolTest {
 protected:
  LockedDesignTest() : DesignToolTest(locked_pages()) {}
};

TEST_F(LockedDesignTest, PutsALinkBackWhenNobodyKnowsThePassword) {
  const auto link = list_links(open.engine, open.document->engine_id()).wait()->at(0).id;
  const std::string id = fmt::format("design-{}-{}", link.number, link.generation);
  const Bounds start = window.bounds(id);
  window.drag(open.place(0, {100, 200}), open.place(0, {150, 300}));
  open.desktop.settle();
  EXPECT_NE(window.bounds(id), start);
  window.press("escape");
  open.desktop.settle();
  EXPECT_EQ(window.bounds(id), start);
}

}  // namespace
}  // namespace pdf_editor::forms::design
