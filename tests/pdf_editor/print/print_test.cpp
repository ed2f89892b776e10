#include "pdf_editor/print/print.h"

#include <gtest/gtest.h>

#include "pdf_engine/engine/sample.h"

namespace pdf_editor::print {
namespace {

using engine::need;

TEST(Print, WritesAFileButNeverOverAnOpenDocument) {
  const engine::TestFolder folder;
  const auto letter = folder / "letter.pdf", sheets = folder / "sheets.pdf";
  engine::write_file(letter, engine::sample_pdf());
  const engine::Engine engine = engine::test_engine();
  const auto document = need(engine.open_document(letter).wait());
  framework::PrintChoice choice{
      .file = sheets, .pages = {3, 0}, .paper = {842, 595}, .printable = {{10, 20}, {800, 500}}};
  const auto print = [&] {
    return print_pages(engine, document, "letter", choice, printing::Fit::Enlarge);
  };
  ASSERT_TRUE(print());
  const auto printed = need(engine.open_document(sheets).wait());
  ASSERT_EQ(printed.pages->size(), 2u);
  EXPECT_EQ(printed.pages->front().width, 842);
  EXPECT_THAT(need(engine.plain_text(printed.document, 0u).wait()), ::testing::HasSubstr("four"));

  choice.file = letter;
  const auto refused = print();
  ASSERT_FALSE(refused);
  EXPECT_THAT(refused.error(), ::testing::HasSubstr("“letter.pdf” is open"));
}

}  // namespace
}  // namespace pdf_editor::print
