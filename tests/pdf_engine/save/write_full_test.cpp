#include "pdf_engine/save/write_full.h"

#include <gmock/gmock.h>

#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/save/short_text.h"
#include "pdf_engine/small_pdf.h"

namespace pdf_editor::pdf::save {
namespace {

Reader smaller(const std::string& file) {
  return open_pdf(write_full(open_pdf(file))->to_string());
}

std::string data_of(const Reader& reader, uint32_t number) {
  const auto object = reader.get_object({number, 0});
  const auto data = object ? reader.stream_data(*object) : SourceBytes();
  return data ? std::string(data->view()) : data.error().message();
}

TEST(ShortText, ReadsBackAsTheSameValue) {
  const std::pair<std::string, std::string> cases[] = {
      {"<< /A [ 1 -2 .5 ( ) ]  /B << >> /C /D /E null >>", "<</A[1 -2 .5( )]/B<<>>/C/D/E null>>"},
      {"[ 1 0 R /N 2 0 R true % remark\n false ]", "[1 0 R/N 2 0 R true false]"},
      {"[ / 5 / /A ]", "[/ 5//A]"},
      {"<414243>", "(ABC)"},
      {"(a\\(b)", "(a\\(b)"},
      {"(a\\(b\\))", "(a(b))"},
      {"(\\r\\\\)", "(\\r\\\\)"},
  };
  for (const auto& [written, expected] : cases) {
    parse::Cursor cursor{written};
    const Object value = parse::parse_value(cursor)->value;
    const std::string text = short_text(value);
    EXPECT_EQ(text, expected);
    parse::Cursor again{text};
    EXPECT_TRUE(values_equal(parse::parse_value(again)->value, value)) << text;
  }
}

TEST(WriteFull, PacksStreamsAndKeepsEqualOnesOnce) {
  const std::string letters(64, 'x');
  const Reader result = smaller(small_pdf(
      {
          "<< /Type /Catalog /A [3 0 R 2 0 R] /B 5 0 R /M 4 0 R /Pictures [6 0 R 7 0 R] >>",
          stream_object("", letters),
          stream_object("/Filter /ASCIIHexDecode", "78" + std::string(126, '7') + ">"),
          stream_object("/Type /Metadata", letters),
          stream_object("", "ab"),
          stream_object("/Subtype /Image /SMask 2 0 R", "p"),
          stream_object("/Subtype /Image /SMask 8 0 R", "p"),
          stream_object("", letters),
      },
      "/ID [<01> <02>]"));
  EXPECT_EQ(text_of(result, {1, 0}),
            "<</Type/Catalog/A[3 0 R 2 0 R]/B 5 0 R/M 4 0 R/Pictures[6 0 R 6 0 R]>>");
  EXPECT_EQ(data_of(result, 2), letters);
  EXPECT_EQ(data_of(result, 3), "x" + std::string(63, 'w'));
  for (uint32_t packed : {2, 3})
    EXPECT_TRUE(
        result.get_object({packed, 0})->dictionary()->get("Filter")->is_name("FlateDecode"));
  EXPECT_EQ(text_of(result, {4, 0}), "<</Type/Metadata/Length 64>>");
  EXPECT_EQ(text_of(result, {5, 0}), "<</Length 2>>");
  EXPECT_FALSE(result.get_object({8, 0}));
}

TEST(WriteFull, ObjectsShareStreamsUnlessAStandardForbidsIt) {
  const auto version = [](const std::string& entries) {
    return smaller(small_pdf({"<< /Type /Catalog " + entries + " >>",
                              stream_object("/Type /Metadata", "<pdfaid:part>1</pdfaid:part>"),
                              stream_object("/Type /Metadata", "<title/>")}))
        .version();
  };
  EXPECT_EQ(version("/Metadata 3 0 R"), "1.5");
  EXPECT_EQ(version("/Metadata 2 0 R"), "1.4") << "for archives";
  EXPECT_EQ(version("/OutputIntents []"), "1.4") << "for print";
}

TEST(WriteFull, PicturesKeepTheirPixels) {
  std::string slope;
  for (int y = 0; y < 64; ++y)
    for (int x = 0; x < 64; ++x) slope += static_cast<char>(x * 3 + y * 7);
  const std::string picture = "/Subtype /Image /Width 64 /Height 64 /BitsPerComponent 8 ";
  const std::string packed = deflate(apply_png_predictor(slope, 64, 1));
  const Reader result = smaller(small_pdf({
      "<< /Type /Catalog /A [2 0 R 3 0 R] >>",
      stream_object(picture, slope),
      stream_object(
          picture + "/Filter /FlateDecode /DecodeParms << /Predictor 15 /Columns 64 >> /X 1",
          packed),
  }));
  for (uint32_t number : {2, 3}) {
    EXPECT_EQ(data_of(result, number), slope);
    EXPECT_LT(result.raw_stream(*result.get_object({number, 0}))->size(), 300) << number;
  }
}

TEST(WriteFull, UnusedNumbersCostNothing) {
  std::vector<std::string> objects(500, "null");
  objects[0] = "<< /Type /Catalog /A 400 0 R /Gone 2 0 R /Missing 600 0 R >>";
  objects[1] = "null";
  objects[399] = "(far)";
  const std::string file = write_full(open_pdf(small_pdf(objects, "/Info 700 0 R")))->to_string();
  EXPECT_LT(file.size(), 400);
  const Reader result = open_pdf(file);
  EXPECT_EQ(text_of(result, {1, 0}), "<</Type/Catalog/A 3 0 R/Gone 2 0 R/Missing null>>");
  EXPECT_EQ(text_of(result, {3, 0}), "(far)");
  EXPECT_FALSE(result.trailer().get("Info"));
}

TEST(WriteFull, PagesBehindALostOneKeepTheirPlace) {
  std::vector<std::string> objects(500, "null");
  objects[0] = "<< /Type /Catalog /Pages 2 0 R >>";
  objects[1] = "<< /Type /Pages /Kids [600 0 R 499 0 R] /Count 2 >>";
  objects[498] = "<< /Type /Page /Parent 2 0 R /Here true >>";
  const Reader result = smaller(small_pdf(objects));
  const auto pages = page_ids(result);
  ASSERT_TRUE(pages && pages->size() == 2);
  EXPECT_FALSE(result.get_object((*pages)[0]));
  EXPECT_TRUE(result.get_object((*pages)[1])->dictionary()->get("Here"));
}

}  // namespace
}  // namespace pdf_editor::pdf::save
