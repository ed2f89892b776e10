#include "pdf_editor/compress/compress.h"

#include <gtest/gtest.h>

#include "pdf_engine/engine/sample.h"
#include "ui/empty_window.h"
#include "ui/notice.h"

namespace {

using namespace framework;
using namespace pdf_editor;
using document::Document;
namespace fs = std::filesystem;

TEST(Compress, SavesASmallerCopyOrSaysWhyNot) {
  TestApp desktop;
  TestWindow window = open_empty_window(desktop);
  const engine::TestFolder folder;
  const fs::path file = folder / "letter.final.pdf", copy = folder / "letter.final small.pdf";
  engine::write_file(file, engine::sample_pdf());
  const engine::Engine engine = engine::test_engine();
  const auto document =
      make_entity<Document>(engine, engine::need(engine.open_document(file).wait()), "");
  window.update([&](Window& it) {
    compress::compress.run(tool::ToolContext{.document = document, .window = it});
  });
  desktop.settle();
  const auto save_as = [&](std::optional<fs::path> target) {
    desktop.answer_paths(target ? std::optional(std::vector{*target}) : std::nullopt);
    window.click("apply");
  };
  EXPECT_TRUE(window.find(Role::RadioButton, "Medium"));
  save_as(std::nullopt);
  EXPECT_FALSE(window.has("error"));
  save_as(file);
  desktop.wait_until([&] { return window.has("error"); });
  EXPECT_EQ(window.text("error"), "Choose another name: the original stays as it is.");
  const fs::path other = folder / "other.pdf";
  engine::write_file(other, engine::sample_pdf());
  const auto open = engine::need(engine.open_document(other).wait());
  save_as(other);
  desktop.wait_until([&] { return window.has("error"); });
  EXPECT_TRUE(window.text("error").starts_with("“other.pdf” is open in another tab."));
  save_as(copy);
  desktop.wait_until([] { return ui::Notice::current() != nullptr; });
  EXPECT_TRUE(fs::exists(copy));
  EXPECT_EQ(ui::Notice::current()->text, "Saved. Before 3\u00a0KB, now 1\u00a0KB.");
}

}  // namespace
