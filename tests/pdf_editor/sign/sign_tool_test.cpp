#include "pdf_editor/sign/sign_tool.h"

#include <fstream>

#include "pdf_editor/tool/tool_host.h"
#include "pdf_editor/viewer/sample.h"
#include "pdf_engine/content/pages.h"
#include "pdf_engine/signatures/read_signatures.h"
#include "shell/home.h"
#include "support/test_files.h"

namespace pdf_editor::sign {
namespace {

using namespace framework;
using tool::ToolHost;
using viewer::numbered_pages;
namespace fs = std::filesystem;

/// A document with the tool's panel in a window of its own.
class SignToolTest : public HomeTest {
 protected:
  /// The document lies in `file`.
  void open(const std::string& bytes, const fs::path& file) {
    pages.emplace(bytes);
    auto saved = pages->document.update([&](document::Document& it) { return it.save(file); });
    pages->desktop.wait_until([&] { return saved.is_finished(); });
    host = make_entity<ToolHost>(pages->viewer, WeakEntity<tool::OpenDocuments>(),
                                 std::vector<tool::LayerPtr>());
  }
  TestWindow start(const tool::ToolType& type) {
    auto started =
        host.update([&](ToolHost& it) { return it.start(type, pages->window->handle()); });
    pages->desktop.wait_until([&] { return static_cast<bool>(host->tool()); });
    return pages->desktop.show([this](Window&) -> Element { return host->tool(); }, {284, 1000});
  }

  std::optional<viewer::OpenViewer> pages;
  Entity<ToolHost> host;
};

TEST_F(SignToolTest, SignsACopyWhereTheBoxWasDrawn) {
  const fs::path copy = home_ / "copy.pdf";
  open(numbered_pages(2), home_ / "agreement.pdf");
  TestWindow panel = start(sign);
  auto& desktop = pages->desktop;

  panel.request(Role::Tab, "From a file (.p12, .pfx)");
  desktop.answer_paths({{test_file("keys/rsa.p12")}});
  panel.click("sign-choose-certificate").type("wrong").press("enter");
  desktop.wait_until([&] { return panel.text().contains("The password isn't right."); });
  panel.type("secret").press("enter");
  desktop.wait_until([&] { return panel.text().contains("Ana Nowák"); });

  EXPECT_FALSE(host->tool()->can_apply()) << "there is no box yet";
  pages->window->drag(pages->place(0, {300, 200}), pages->place(0, {100, 120}));
  EXPECT_TRUE(host->tool()->can_apply());
  EXPECT_TRUE(panel.text().contains("On page 1."));
  const auto turn_page = [&](size_t page) {
    const uint64_t id = (*pages->document->pages())[page].key.id;
    auto turned = pages->document.update(
        [&](document::Document& it) { return it.apply(content::RotatePages{{id}}); });
    desktop.wait_until([&] { return turned.is_finished(); });
  };
  turn_page(1);
  EXPECT_TRUE(panel.text().contains("On page 1."));
  turn_page(0);
  EXPECT_FALSE(panel.text().contains("On page 1.")) << "it would lie over something else";
  for (int step = 0; step < 2; ++step) {
    auto undone = pages->document.update([](document::Document& it) { return it.undo(); });
    desktop.wait_until([&] { return undone.is_finished(); });
  }
  pages->window->drag(pages->place(0, {300, 200}), pages->place(0, {100, 120}));

  const auto apply = [&] {
    desktop.answer_paths({{copy}});
    pages->window->update(
        [&](Window& it) { host->tool().update([&](tool::Tool& tool) { tool.apply(it); }); });
  };
  std::ofstream(home_ / "agreement.pdf") << numbered_pages(3);  // by another program
  apply();
  TestWindow problem =
      desktop.show([&](Window& it) { return host->tool()->below_buttons(it); }, {284, 200});
  desktop.wait_until([&] { return problem.text().contains("was changed by another program"); });
  EXPECT_FALSE(fs::exists(copy)) << "nobody has read what would be signed";
  auto saved = pages->document.update([&](document::Document& it) { return it.save(); });
  desktop.wait_until([&] { return saved.is_finished(); });
  problem.close();

  apply();
  desktop.wait_until([&] { return !host->tool(); });  // it closes itself
  const auto reports = read_signatures(pdf::SourceBytes::read_file(copy).value());
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_EQ(reports[0].status, SignatureStatus::Valid);
  EXPECT_EQ(reports[0].certificate->subject_name, "Ana Nowák");
  EXPECT_NE(pdf::SourceBytes::read_file(copy)->view().find("/Rect [100 412 300 492]"),
            std::string_view::npos);

  SigningChoices kept;  // in the background
  desktop.wait_until([&] { return (kept = SigningChoices::load()).source == KeySource::File; });
  EXPECT_EQ(kept.certificate.filename(), "rsa.p12");
}

}  // namespace
}  // namespace pdf_editor::sign
