#include <gtest/gtest.h>

#include <ctime>
#include <random>

#include "framework/color.h"
#include "framework/image.h"

using namespace framework;

namespace {

const std::string head =
    R"svg(<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" viewBox="0 0 10 10">)svg";

uint32_t middle_pixel(const std::string& body) {
  auto image = render_svg(head + body + "</svg>", 10, 10);
  if (!image) return 0;
  auto pixel = (*image)->pixels().subspan((5 * 10 + 5) * 4, 4);
  return static_cast<uint32_t>(pixel[3] << 24 | pixel[2] << 16 | pixel[1] << 8 | pixel[0]);
}

TEST(Svg, DrawsWhatDrawingProgramsWrite) {
  constexpr uint32_t red = 0xffff0000;
  EXPECT_EQ(middle_pixel(R"svg(<rect width="10" height="10" fill="#f00"/>)svg"), red);
  EXPECT_EQ(middle_pixel(R"svg(<rect width="10" height="10" style="stroke:none; fill: red"/>)svg"),
            red);
  EXPECT_EQ(
      middle_pixel(
          R"svg(<style>.a, .b { fill: #f00 }</style><path class="x b" d="M0 0H10V10H0z"/>)svg"),
      red);
  EXPECT_EQ(
      middle_pixel(
          R"svg(<defs><g id="r"><rect width="10" height="10" fill="red"/></g></defs><use xlink:href="#r"/>)svg"),
      red);
  EXPECT_EQ(
      middle_pixel(
          R"svg(<linearGradient id="g"><stop stop-color="red"/></linearGradient><rect width="10" height="10" fill="url(#g)"/>)svg"),
      red);
}

TEST(Svg, NeitherReadsFilesNorRunsForEver) {
  std::string copies = R"svg(<g id="n0"><rect width="1" height="1"/></g>)svg";
  for (int i = 1; i < 40; ++i) {
    std::string use = "<use xlink:href=\"#n" + std::to_string(i - 1) + "\"/>";
    copies += "<g id=\"n" + std::to_string(i) + "\">" + use + use + "</g>";
  }
  std::string deep;
  for (int i = 0; i < 100'000; ++i) deep += "<g>";
  const std::string files[] = {
      "",
      "<",
      "<svg",
      "not a picture",
      "<html/>",
      head +
          R"svg(<image width="10" height="10" xlink:href="file:///usr/share/pixmaps/debian-logo.png"/></svg>)svg",
      head + R"svg(<image width="10" height="10" xlink:href="/etc/passwd"/></svg>)svg",
      head + copies + "</svg>",
      head + deep,
      head + R"svg(<g id="a"><use xlink:href="#a"/></g></svg>)svg",
      head +
          R"svg(<g id="a"><use xlink:href="#b"/></g><g id="b"><use xlink:href="#a"/></g></svg>)svg",
      head + R"svg(<path d="M0 0L1e38 1e38" stroke="red" stroke-dasharray="0.000001"/></svg>)svg",
      head +
          R"svg(<path d="M0 0H999999" stroke="red" stroke-dasharray="0.06" stroke-width="9"/></svg>)svg",
      head +
          R"svg(<linearGradient id="a" xlink:href="#b"/><linearGradient id="b" xlink:href="#a"/><rect width="9" height="9" fill="url(#a)"/></svg>)svg",
      R"svg(<!DOCTYPE svg [<!ENTITY a "aaaaaaaaaa"><!ENTITY b "&a;&a;&a;&a;&a;&a;&a;&a;"><!ENTITY c "&b;&b;&b;&b;&b;&b;&b;&b;">]><svg><text>&c;&c;&c;&c;</text></svg>)svg",
      R"svg(<!DOCTYPE svg [<!ENTITY x SYSTEM "file:///etc/passwd">]><svg><text>&x;</text></svg>)svg",
      R"svg(<svg viewBox="0 0 1e300 1e300" width="99999999" height="99999999"><rect width="5"/></svg>)svg"};
  for (const std::string& file : files) {
    const std::clock_t start = std::clock();  // of this process alone: others may be busy
    auto image = render_svg(file, 20, 20);
    if (image && file.contains("<image")) {
      for (uint8_t byte : (*image)->pixels()) ASSERT_EQ(byte, 0) << file.substr(0, 300);
    }
    EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC) << file.substr(0, 300);
  }
}

TEST(Svg, DamagedIconsDoNoHarm) {
  std::mt19937 random(1);
  for (const SharedString& path : list_assets("icons/")) {
    if (!path.view().ends_with(".svg")) continue;
    std::string file(*load_asset(path));
    ASSERT_NE(load_icon(path), nullptr) << path.view();
    for (int i = 0; i < 5; ++i) {
      std::string damaged = file;
      for (int change = 0; change < 4; ++change) {
        size_t at = random() % damaged.size();
        if (random() % 3 == 0)
          damaged.erase(at, random() % 20);
        else
          damaged[at] = "0123456789.-eMLCAaZz\"<>/ "[random() % 25];
        if (damaged.empty()) break;
      }
      (void)render_svg(damaged, 24, 24);
    }
  }
}

TEST(Icons, AMissingOneIsNone) {
  EXPECT_EQ(load_icon("icons/no-such-icon.svg"), nullptr);
  EXPECT_EQ(load_asset(""), std::nullopt);
}

TEST(Color, ReadsAndWritesHexadecimalText) {
  for (const char* text : {"#d70a0fff", "#00000000", "#12345678", "#ffffffff"})
    EXPECT_EQ(color_text(*parse_color(text)), text);
  EXPECT_EQ(color_text(*parse_color("#fA0")), "#ffaa00ff");
  EXPECT_EQ(color_text(*parse_color("#fA08")), "#ffaa0088");
  for (const char* text : {"", "#", "#12", "#12345", "123456", "#gggggg", "#123456789"})
    EXPECT_EQ(parse_color(text), std::nullopt) << text;
}

}  // namespace
