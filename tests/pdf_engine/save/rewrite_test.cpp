#include "pdf_engine/save/rewrite.h"

#include <gmock/gmock.h>

#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/protection.h"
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
    // 5 and 6 hold the others together, where the old file knew such streams.
    EXPECT_THAT(result.live_object_ids(),
                testing::IsSupersetOf({Reference{1, 0}, Reference{3, 0}, Reference{4, 0}}));
    EXPECT_FALSE(result.get_object({2, 0}));
    for (uint32_t number : {1, 3, 4}) EXPECT_EQ(text_of(result, {number, 0}), document[number - 1]);
    const auto& id = *result.trailer().get("ID")->array();
    EXPECT_EQ(*id[0].value.string(), "first");
    EXPECT_EQ(id[1].value.string()->size(), 16);
  }
}

TEST(Rewrite, ObjectsShareStreamsAgainInFilesThatAlsoServeOldReaders) {
  std::string file = small_compressed_pdf({"<< /Type /Catalog /A 2 0 R >>", "(packed)"});
  const size_t end = file.size();
  file += fmt::format(
      "xref\n0 0\ntrailer\n<< /Size 3 /Root 1 0 R /XRefStm {} >>\nstartxref\n{}\n%%EOF\n",
      open_pdf(file).startxref(), end);
  const std::string result = rewritten(file);
  EXPECT_THAT(result, testing::HasSubstr("/ObjStm"));
  EXPECT_EQ(text_of(open_pdf(result), {2, 0}), "(packed)");
}

TEST(Rewrite, DoesNotCountToAHostileSize) {
  std::string file = small_pdf({"<< /Type /Catalog >>"});
  file.replace(file.find("/Size 2"), 7, "/Size 4294967295");
  EXPECT_EQ(text_of(open_pdf(rewritten(file)), {1, 0}), "<< /Type /Catalog >>");
}

TEST(Rewrite, AnEmptyObjectDoesNotSpoilThoseThatItStandsWith) {
  const Reader result = open_pdf(rewritten(
      small_compressed_pdf({"<< /Type /Catalog /A 2 0 R /B 3 0 R >>", "endobj", "true"})));
  EXPECT_EQ(text_of(result, {2, 0}), "null");
  EXPECT_EQ(text_of(result, {3, 0}), "true");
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

TEST(Rewrite, StreamsInsideOfObjectsGetTheirOwn) {
  const Reader old =
      open_pdf(small_pdf({"<< /Type /Catalog /A [<< /N << /Length 8 /Text (words) >> stream\nits "
                          "look\nendstream >>] >>",
                          "<< /Type /Pages >>"}));
  const auto protection = security::new_protection(
      security::build_password_protection({.user_password = "", .owner_password = "owner"}));
  auto update = update::IncrementalUpdate::open(old);
  update->set_value({1, 0}, {"B"}, "true");
  for (const std::string& file :
       {rewrite(old)->to_string(), rewrite(old, protection.get())->to_string(),
        std::move(*update).finish()->bytes.to_string()}) {
    const Reader result = open_pdf(file);
    const Object first = (*result.catalog()->dictionary()->get("A")->array())[0].value;
    const auto look = result.get_object(first.dictionary()->reference("N").value());
    ASSERT_TRUE(look);
    EXPECT_EQ(result.stream_data(*look)->view(), "its look");
    EXPECT_EQ(*look->dictionary()->get("Text")->string(), "words");
  }
}

TEST(Rewrite, AnUnreadableObjectDoesNotKeepTheOthersBack) {
  const Reader result = open_pdf(
      rewritten(small_pdf({"<< /Type /Catalog /A [2 0 R 3 0 R] >>", ")>>]} )", "(good)"})));
  EXPECT_FALSE(result.get_object({2, 0}));
  EXPECT_EQ(text_of(result, {3, 0}), "(good)");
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

TEST(Rewrite, PagesBringWhatTheyHadFromTheNodesAbove) {
  std::string file = small_pdf(
      {"(lost)", "<< /Type /Pages /Kids [3 0 R] /MediaBox [0 0 9 9] /Resources << /A (a) >> >>",
       "<< /Type /Pages /Kids [4 0 R] /Parent 2 0 R /Rotate 90 >>",
       "<< /Type /Page /Parent 3 0 R>>"});
  file.resize(file.find("xref"));
  const Reader reader = open_pdf(rewritten(file));
  const auto page = reader.get_object({4, 0});
  ASSERT_TRUE(page);
  EXPECT_EQ(read_box(reader, *page->dictionary()->get("MediaBox")), (Box{0, 0, 9, 9}));
  EXPECT_EQ(page->dictionary()->get("Rotate")->integer(), 90);
  EXPECT_TRUE(page->dictionary()->get("Resources")->dictionary()->get("A")->string());
}

TEST(Rewrite, AHighObjectNumberDoesNotFillTheDisk) {
  ObjectSink sink("1.4");
  sink.write_object({1, 0}, "<< /Type /Catalog /Far 8000000 0 R >>");
  sink.write_object({8'000'000, 0}, "(far)");
  const std::string file = std::move(sink).finish({1, 0}, std::nullopt, "").to_string();
  EXPECT_LT(file.size(), 1000);
  EXPECT_EQ(text_of(open_pdf(rewritten(file)), {8'000'000, 0}), "(far)");
}

}  // namespace
}  // namespace pdf_editor::pdf::save
