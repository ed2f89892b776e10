#include <gtest/gtest.h>

#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/engine/sample.h"
#include "ui/empty_window.h"
#include "ui/notice.h"

namespace pdf_editor::recognise {

extern const tool::ToolType recognise_text;

namespace {

using namespace framework;
using document::Document;

TEST(RecogniseText, APageGetsItsTextInOneStep) {
  TestApp desktop;
  TestWindow window = open_empty_window(desktop);
  const engine::Engine engine = engine::test_engine();
  // "HILL", in bars.
  constexpr std::string_view word =
      "30 30 5 30 re 48 30 5 30 re 35 43 13 5 re 62 30 5 30 re 76 30 5 30 re 81 30 12 5 re "
      "100 30 5 30 re 105 30 12 5 re f";
  const std::string pdf = pdf::small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 80] /Contents 4 0 R >>",
       pdf::stream_object("", word)});
  const auto document =
      make_entity<Document>(engine, engine::need(engine.open_bytes(pdf).wait()), "Scan");
  window.update([&](Window& it) {
    recognise_text.run(tool::ToolContext{.document = document, .window = it});
  });
  desktop.wait_until([&] { return window.has("pages"); });
  EXPECT_EQ(window.text("pages"), "1 page has no text yet.");
  window.press("enter");
  desktop.wait_until([] { return ui::Notice::current() != nullptr; });
  EXPECT_EQ(ui::Notice::current()->text, "Text recognised on 1 page.");
  EXPECT_EQ(document->state().undo, engine::EditKind::RecogniseText);
  EXPECT_FALSE(window.has("apply"));
}

}  // namespace
}  // namespace pdf_editor::recognise
