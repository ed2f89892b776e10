#include "pdf_engine/joining/merge_files.h"

#include "pdf_engine/engine/sample.h"

namespace pdf_editor::joining {
namespace {

using namespace engine;

TEST(MergeFiles, TakesTextsAndWebPagesToo) {
  TestFolder folder;
  write_file(folder / "a.txt", "first");
  write_file(folder / "b.pdf", sample_pdf());
  write_file(folder / "c.html", "<p>last");
  write_file(folder / "broken.docx", "no package");

  auto merged = merge_files({{folder / "a.txt"}, {folder / "b.pdf"}, {folder / "c.html"}});
  ASSERT_TRUE(merged) << merged.error().message();
  EXPECT_EQ(words(need(test_engine().open_bytes(*merged).wait())), "first one two three four last");
  EXPECT_EQ(examine_file({folder / "a.txt"})->pages, 1u);
  EXPECT_EQ(examine_file({folder / "broken.docx"}).error().open_error, OpenError::Damaged);
}

}  // namespace
}  // namespace pdf_editor::joining
