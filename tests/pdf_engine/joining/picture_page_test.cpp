#include "pdf_engine/joining/picture_page.h"

#include <gmock/gmock.h>

#include "../small_pdf.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/picture/encode.h"
#include "pdf_engine/picture/jpeg_header.h"
#include "pdf_engine/picture/picture.h"

namespace pdf_editor::joining {

using pdf::SourceBytes;

namespace {

/// Two pixels beside each other, blue and white.
constexpr std::array<uint8_t, 8> pixels = {255, 0, 0, 255, 255, 255, 255, 255};

/// The picture as a camera writes it that was held in another way.
std::string jpeg(char orientation) {
  std::string file = picture::encode_jpeg({pixels, 2, 1}).value();
  const std::string exif("Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0", 25);
  const std::string block = exif + orientation + std::string(6, '\0');
  return file.substr(0, 2) + "\xff\xe1" + '\0' + static_cast<char>(block.size() + 2) + block +
         file.substr(2);
}

/// A TIFF file with a gray pixel on each page, which is of this kind: 1 is a small copy. Its pixels
/// are higher than wide when it has fewer lines for each inch than `columns`.
std::string tiff(std::initializer_list<char> kinds, char columns = 100, char lines = 100) {
  std::string file("II*\0", 4);
  for (const char kind : kinds) {
    const auto here = static_cast<char>(file.size() + 4);
    file += {here, 0, 0, 0, 9, 0};
    // Tag, and the value behind "one number of four bytes".
    for (const auto& [tag, value] : {std::pair<int, char>{254, kind},
                                     {256, 1},
                                     {257, 1},
                                     {258, 8},
                                     {262, 1},
                                     {273, 0},
                                     {279, 1},
                                     {282, columns},
                                     {283, lines}})
      file +=
          {static_cast<char>(tag), static_cast<char>(tag >> 8), 4, 0, 1, 0, 0, 0, value, 0, 0, 0};
  }
  return file + std::string(4, '\0');
}

}  // namespace

TEST(PicturePage, IsAsLargeAsA4AndTurnedAsThePictureIs) {
  struct Case {
    std::string file;
    double width, height;
    const char* matrix;
  };
  for (const Case& c : {
           Case{picture::encode_png({pixels, 2, 1}).value(), 841.89, 420.945,
                "841.89 0 0 420.945 0 0 cm"},
           Case{jpeg(1), 841.89, 420.945, "841.89 0 0 420.945 0 0 cm"},
           Case{jpeg(3), 841.89, 420.945, "-841.89 0 0 -420.945 841.89 420.945 cm"},
           Case{jpeg(6), 420.945, 841.89, "0 -841.89 420.945 0 0 841.89 cm"},
           Case{tiff({0}, 100, 50), 420.945, 841.89, "420.945 0 0 841.89 0 0 cm"},
       }) {
    const auto bytes = picture_pages(SourceBytes::own(c.file));
    ASSERT_TRUE(bytes);
    const auto reader = pdf::open_pdf(std::string(bytes->view()));
    const auto page = pdf::page_entries(reader)->front();
    EXPECT_NEAR(page.media_box[2], c.width, 0.01);
    EXPECT_NEAR(page.media_box[3], c.height, 0.01);
    const auto object = reader.get_object(page.page);
    const auto stream = reader.get_object(*object->dictionary()->get("Contents")->reference());
    EXPECT_THAT(std::string(reader.stream_data(*stream)->view()), testing::HasSubstr(c.matrix));
  }
}

TEST(PicturePage, ColoursKeepTheirMeaning) {
  std::string profile(140, 'x');
  profile.replace(16, 4, "RGB ").replace(36, 4, "acsp");
  const auto part = [&](char number, size_t from, size_t size) {
    return std::string("\xff\xe2\0", 3) + static_cast<char>(size + 16) +
           std::string("ICC_PROFILE\0", 12) + number + '\2' + profile.substr(from, size);
  };
  const std::string file = jpeg(1);
  const std::string whole = file.substr(0, 2) + part(2, 100, 40) + part(1, 0, 100) + file.substr(2);
  EXPECT_EQ(picture::colour_profile_of(whole), profile);
  EXPECT_EQ(picture::colour_profile_of(file.substr(0, 2) + part(1, 0, 100) + file.substr(2)), "");
  const auto bytes = picture_pages(SourceBytes::own(whole));
  ASSERT_TRUE(bytes);
  EXPECT_THAT(std::string(bytes->view()), testing::HasSubstr("/ColorSpace [/ICCBased "));
}

TEST(PicturePage, ThereIsOneForEachPageOfAScannedLetter) {
  const auto count = [](std::initializer_list<char> kinds) {
    const auto bytes = picture_pages(SourceBytes::own(tiff(kinds)));
    return bytes ? pdf::page_entries(pdf::open_pdf(std::string(bytes->view())))->size() : 0;
  };
  EXPECT_EQ(count({0, 0, 0}), 3u);
  EXPECT_EQ(count({0, 1}), 1u);
  EXPECT_EQ(count({1}), 1u);
}

TEST(PicturePage, OtherFilesSayWhatTheyAre) {
  using enum engine::OpenError;
  EXPECT_EQ(picture_pages(SourceBytes::borrow("hello")).error(), NotPdfOrPicture);
  EXPECT_EQ(picture_pages(SourceBytes::borrow("\x89PNG\r\n\x1a\n")).error(), Damaged);
}

TEST(Pictures, ComeBackAsTheyWereWritten) {
  const auto png = picture::decode(picture::encode_png({pixels, 2, 1}).value());
  ASSERT_TRUE(png);
  EXPECT_THAT(png->bgra, testing::ElementsAreArray(pixels));
  const auto photo = picture::decode(jpeg(1));
  ASSERT_TRUE(photo);
  EXPECT_EQ(photo->width, 2u);
}

}  // namespace pdf_editor::joining
