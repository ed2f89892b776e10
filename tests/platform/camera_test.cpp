/*
 * Reads a table of cameras, lists and copies pictures, and fetches their small versions, all
 * without a real camera. One test uses a folder in place of the camera; another puts a script
 * named gphoto2 first in PATH to imitate a device that fails on one picture. Working directory and
 * PATH belong to the whole process, so both tests put them back before they remove their folder.
 */
#include "platform/camera.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

namespace platform {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

TEST(Camera, IsFoundInTheTable) {
  const auto cameras = read_cameras(
      "Model                          Port                                            \n"
      "----------------------------------------------------------\n"
      "Canon EOS 80D                  usb:001,005     \n"
      "Apple iPhone (PTP mode)        usb:001,012\n");
  // The heading and the rule below it are no cameras. Names contain blanks themselves, so a line
  // cannot be split at its first one.
  ASSERT_EQ(cameras.size(), 2u);
  EXPECT_EQ(cameras[0].name, "Canon EOS 80D");
  EXPECT_EQ(cameras[1].name, "Apple iPhone (PTP mode)");
  EXPECT_EQ(cameras[1].port, "usb:001,012");
}

TEST(Camera, HandsOverItsPictures) {
  // A folder can stand for a camera.
  std::string name = testing::TempDir() + "kelvo-XXXXXX";
  // mkdtemp writes the real name over the X's, so it needs a string it may change.
  const fs::path folder = mkdtemp(name.data());
  fs::create_directories(folder / "DCIM/100");
  // Each file contains its own name, which shows later which picture has been copied.
  for (const char* file : {"IMG_1.JPG", "IMG_2.JPG", "MOV_3.MP4"})
    std::ofstream(folder / "DCIM/100" / file) << file;
  fs::create_directory(folder / "here");
  const fs::path before = fs::current_path();
  // An empty folder becomes the working directory, so anything left there by the copying can be
  // noticed at the end.
  fs::current_path(folder / "here");
  const Camera camera{"Directory Browse", "disk:" + folder.string()};
  const auto pictures = pictures_on(camera);
  ASSERT_TRUE(pictures) << pictures.error().message;
  EXPECT_THAT(*pictures, ElementsAre("/DCIM/100/IMG_1.JPG", "/DCIM/100/IMG_2.JPG"));
  // The blank and the per cent sign have to arrive in the file name unchanged.
  const fs::path target = folder / "100% sharp.jpg";
  ASSERT_TRUE(copy_picture(camera, pictures->back(), target));
  std::string content;
  std::getline(std::ifstream(target), content);
  EXPECT_EQ(content, "IMG_2.JPG");
  EXPECT_FALSE(copy_picture(camera, "/none.jpg", folder / "none.jpg"));
  // These have no small ones: that is no reason to wait for ever. Nothing is left where we run.
  copy_small_pictures(camera, *pictures, folder, [](size_t, const fs::path&) { ADD_FAILURE(); });
  EXPECT_TRUE(fs::is_empty(fs::current_path()));
  fs::current_path(before);
  fs::remove_all(folder);
}

TEST(Camera, GoesOnBehindAPictureWithoutASmallOne) {
  std::string name = testing::TempDir() + "kelvo-XXXXXX";
  const fs::path folder = mkdtemp(name.data());
  // The script reports a file for each word that is a slash and ends in a figure, but gives up at
  // /3 and so says nothing about the words behind it.
  std::ofstream(folder / "gphoto2") << R"(#!/bin/sh
for word; do
  case $word in
    /3) exit 1 ;;
    /*[0-9]) echo "Saving file as $word" ;;
  esac
done
)";
  fs::permissions(folder / "gphoto2", fs::perms::owner_all);
  // Copied into a string at once, because setenv may change what getenv points to.
  const std::string path = std::getenv("PATH");
  ::setenv("PATH", (folder.string() + ":" + path).c_str(), 1);
  std::vector<std::string> pictures;
  for (int i = 0; i < 120; ++i) pictures.push_back(fmt::format("/{}", i));
  std::vector<std::string> copied;
  copy_small_pictures({"Camera", "usb:1"}, pictures, folder,
                      [&](size_t place, const fs::path& file) {
                        // `place` counts in the whole list, even for pictures fetched after the
                        // failure.
                        EXPECT_EQ(file, pictures[place]);
                        copied.push_back(file);
                      });
  ::setenv("PATH", path.c_str(), 1);
  fs::remove_all(folder);
  // Only the fourth picture may be missing: the other 119 have to come once each and in order.
  pictures.erase(pictures.begin() + 3);
  EXPECT_EQ(copied, pictures);
}

}  // namespace
}  // namespace platform
