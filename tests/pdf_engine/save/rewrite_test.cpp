#include "pdf_engine/save/rewrite.h"

#include <gmock/gmock.h>

#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/save/write_full.h"
#include "pdf_engine/small_pdf.h"

namespace pdf_editor::pdf::save {
namespace {

std::string rewritten(const std::string& file) {
  const auto result = rewrite(open_pdf(file));
  return result ? result->to_string() : result.error().message();
}

TEST(Rewrite, KeepsWhatCanBeReached) {
  const std::vector<std::string> document = {
      "<< /Type /Catalog /Pages 4 0 R /Gone 9 0 R >>",
      "(nobody refers to this)",
      "<< /Title (T) >>",
      "<< /Type /Pages /Kids [] /Count 0 /Parent 1 0 R >>",
  };
  for (const std::string& file :
       {small_pdf(document, "/Info 3 0 R /ID [(first) (second)]"),
        small_compressed_pdf(document, "/Info 3 0 R /ID [(first) (2)]")}) {
    const Reader result = open_pdf(rewritten(file));
    EXPECT_FALSE(result.was_repaired());
    EXPECT_THAT(result.live_object_ids(),
                testing::ElementsAre(Reference{1, 0}, Reference{3, 0}, Reference{4, 0}));
    for (uint32_t number : {1, 3, 4}) EXPECT_EQ(text_of(result, {number, 0}), document[number - 1]);
    const auto& id = *result.trailer().get("ID")->array();
    EXPECT_EQ(*id[0].value.string(), "first");
    EXPECT_EQ(id[1].value.string()->size(), 16);
  }
}

TEST(Rewrite, StreamsTellTheirLength) {
  for (std::string length : {"/Length 6", "/Length 3 0 R", "/Length 99", ""}) {
    const Reader result = open_pdf(
        rewritten(small_pdf({"<< /Type /Catalog /S 2 0 R >>",
                             "<< /A (x) " + length + " >>\nstream\nabc\ndf\nendstream", "6"})));
    const auto stream = result.get_object({2, 0});
    ASSERT_TRUE(stream) << length;
    EXPECT_EQ(stream->dictionary()->get("Length")->integer(), 6);
    EXPECT_EQ(result.stream_data(*stream)->view(), "abc\ndf") << length;
  }
}

TEST(Rewrite, PagesOfALostNodeGetANewOne) {
  const std::string file =
      small_pdf({"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids 50 /Count 2 >>",
                 "<< /Type /Page /Parent 2 0 R >>", "<< /Type /Page /Parent 9 0 R >>",
                 "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] >>"});
  const auto tree = read_page_tree(open_pdf(rewritten(file)));
  ASSERT_TRUE(tree);
  EXPECT_FALSE(tree->guessed);
  ASSERT_EQ(tree->pages.size(), 2);
  EXPECT_EQ(tree->pages[1].page, (Reference{5, 0}));
}

TEST(Rewrite, AHighObjectNumberDoesNotFillTheDisk) {
  ObjectSink sink("1.4");
  sink.write_object({1, 0}, "<< /Type /Catalog /Far 8000000 0 R >>");
  sink.write_object({8'000'000, 0}, "(far)");
  const std::string file = std::move(sink).finish({1, 0}, std::nullopt, "").to_string();
  EXPECT_LT(file.size(), 1000);
  EXPECT_EQ(text_of(open_pdf(rewritten(file)), {8'000'000, 0}), "(far)");
}

TEST(WriteFull, CompressesStreamsAndKeepsEqualOnesOnce) {
  const std::string plain = "stream\n" + std::string(64, 'x') + "\nendstream";
  const std::string tiny = "<< /Length 2 >>\nstream\nab\nendstream";
  const Reader result = open_pdf(
      write_full(open_pdf(small_pdf({"<< /Type /Catalog /A [3 0 R 2 0 R] /B 5 0 R /M 4 0 R >>",
                                     "<< /Length 64 >>\n" + plain, "<< /Length 64 >>\n" + plain,
                                     "<< /Type /Metadata /Length 64 >>\n" + plain, tiny},
                                    "/ID [<01> <02>]")))
          ->to_string());
  EXPECT_EQ(text_of(result, {1, 0}), "<< /Type /Catalog /A [3 0 R 3 0 R] /B 5 0 R /M 4 0 R >>");
  EXPECT_FALSE(result.get_object({2, 0}));
  const auto packed = result.get_object({3, 0});
  EXPECT_TRUE(packed->dictionary()->get("Filter")->is_name("FlateDecode"));
  EXPECT_EQ(result.stream_data(*packed)->view(), std::string(64, 'x'));
  EXPECT_EQ(text_of(result, {4, 0}), "<< /Type /Metadata /Length 64 >>");
  EXPECT_EQ(text_of(result, {5, 0}), "<< /Length 2 >>");
}

}  // namespace
}  // namespace pdf_editor::pdf::save
