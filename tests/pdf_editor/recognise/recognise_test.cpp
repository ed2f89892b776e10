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
  const std::string pdf = pdf::small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 80] /Contents 4 0 R /Resources "
       "<< /Font << /F 5 0 R >> >> >>",
       "<< /Length 37 >>\nstream\nBT /F 40 Tf 30 30 Td (Letter) Tj ET   \nendstream",
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"});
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
