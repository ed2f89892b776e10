#include "pdf_engine/picture/picture.h"

#include <gtest/gtest.h>

#include <fstream>

#include "support/test_files.h"

using namespace pdf_editor::picture;

namespace {

std::string read(const char* name) {
  std::ifstream file(test_file(std::string("pictures/") + name), std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

/// The colours in the middle of the four quarters, from the top left, a letter each.
std::string quarters(const Bitmap& bitmap) {
  std::string colors;
  for (uint32_t y : {bitmap.height / 4, bitmap.height * 3 / 4})
    for (uint32_t x : {bitmap.width / 4, bitmap.width * 3 / 4}) {
      const uint8_t* pixel = &bitmap.bgra[4 * (size_t{y} * bitmap.width + x)];
      bool blue = pixel[0] > 200, green = pixel[1] > 200, red = pixel[2] > 200;
      colors += pixel[3] != 255        ? '?'
                : red && green && blue ? 'w'
                : red                  ? 'r'
                : green                ? 'g'
                : blue                 ? 'b'
                                       : '?';
    }
  return colors;
}

TEST(Picture, AllFormatsShowTheSame) {
  for (const char* name : {"quarters.jpg", "quarters.png", "quarters.tif", "quarters.webp",
                           "quarters.gif", "quarters.bmp", "runs.bmp", "fine-inks.tif"}) {
    SCOPED_TRACE(name);
    std::string file = read(name);
    auto facts = read_facts(file);
    ASSERT_TRUE(facts);
    EXPECT_EQ(std::pair(facts->width, facts->height), std::pair(32u, 16u));
    auto bitmap = decode(file);
    ASSERT_TRUE(bitmap);
    EXPECT_EQ(quarters(*bitmap), "rgbw");
    auto small = decode(file, 8);
    ASSERT_TRUE(small);
    EXPECT_EQ(std::pair(small->width, small->height), std::pair(8u, 4u));
    EXPECT_EQ(quarters(*small), "rgbw");
    // Whatever is cut off: an answer, and no more memory than the picture needs.
    for (size_t size = 0; size < file.size(); ++size) (void)decode(file.substr(0, size));
  }
  EXPECT_EQ(read_facts(read("quarters.tif"))->pages, 2u);
  EXPECT_TRUE(decode(read("quarters.tif"), UINT32_MAX, 1));
  EXPECT_FALSE(decode(read("quarters.tif"), UINT32_MAX, 2));
}

TEST(Picture, StandsUprightHoweverTheCameraWasHeld) {
  std::string file = read("turned.jpg");
  constexpr const char* kUpright[] = {"rgbw", "grwb", "wbgr", "bwrg",
                                      "rbgw", "brwg", "wgbr", "gwrb"};
  for (uint8_t orientation = 1; orientation <= 8; ++orientation) {
    file[file.find(std::string_view("\x12\x01\x03\0", 4)) + 8] = static_cast<char>(orientation);
    auto bitmap = decode(file);
    ASSERT_TRUE(bitmap);
    EXPECT_EQ(quarters(*bitmap), kUpright[orientation - 1]) << int{orientation};
    EXPECT_EQ(bitmap->width, orientation < 5 ? 32u : 16u);
    // Only what is upright already can stay as it is.
    EXPECT_EQ(picture_from_bytes(file)->jpeg.empty(), orientation != 1);
  }
}

TEST(Picture, SaysWhyNot) {
  std::string huge = read("quarters.png");
  huge.replace(16, 8, std::string_view("\0\0\x27\x11\0\0\x27\x10", 8));  // 10,001 x 10,000
  EXPECT_EQ(decode(huge).error(), Failure::TooLarge);
  EXPECT_EQ(decode("Dear Anna,").error(), Failure::NotAPicture);
  EXPECT_EQ(decode("\x89PNG\r\n\x1a\n").error(), Failure::Damaged);
  auto missing = read_picture_file("/nowhere/photo.jpg");
  EXPECT_EQ(missing.error().file_name, "photo.jpg");
  EXPECT_EQ(missing.error().reason, Failure::Unreadable);
  EXPECT_EQ(
      read_picture_file(test_file("pictures/quarters.png"), {.file_size = 100}).error().reason,
      Failure::TooLarge);
}

}  // namespace
