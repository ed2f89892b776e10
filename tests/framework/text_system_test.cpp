#include "framework/text_system.h"

#include <gmock/gmock.h>

#include <fstream>

using namespace framework;
using testing::ElementsAre;

namespace {

class TextTest : public testing::Test {
 protected:
  ShapedLine line(const std::string& text, const SharedString& family = ".SystemUIFont",
                  float size = 13) {
    TextRun run{.length = text.size(), .font = {.family = family}};
    return system_->shape_line(SharedString(text), size, {&run, 1});
  }
  TextLayoutPtr layout(const std::string& text, const WrapOptions& options) {
    TextRun run{.length = text.size()};
    return system_->layout(SharedString(text), 13, {&run, 1}, options);
  }
  static std::vector<std::string> rows(const TextLayout& layout) {
    std::vector<std::string> texts;
    for (const TextLayout::Row& row : layout.rows()) texts.push_back(row.line.text().str());
    return texts;
  }
  static std::vector<size_t> starts(const ShapedLine& line) {
    std::vector<size_t> indexes;
    for (const ShapedGlyph& glyph : line.glyphs()) indexes.push_back(glyph.index);
    return indexes;
  }
  std::unique_ptr<TextSystem> system_ = make_text_system(FontSource::Own);
};

// Soft wrap measures with a table of these positions instead of shaping each line.
TEST_F(TextTest, MonospacedTextHasExactPositionsWhateverItSays) {
  std::string zeros(4096, '0'), printable;
  for (size_t i = 0; i < 4096; ++i) printable += static_cast<char>(' ' + i % 95);
  ShapedLine a = line(zeros, "monospace"), b = line(printable, "monospace");
  ASSERT_EQ(a.glyphs().size(), 4096u);
  ASSERT_EQ(b.glyphs().size(), 4096u);
  EXPECT_EQ(a.glyphs()[0].x, 0);
  for (size_t i = 0; i < 4096; ++i) ASSERT_EQ(a.glyphs()[i].x, b.glyphs()[i].x) << i;
  for (size_t length : {1, 16, 100, 1023})
    EXPECT_EQ(line(zeros.substr(0, length), "monospace").width(), a.glyphs()[length].x);
}

TEST_F(TextTest, WidthGrowsWithTheSizeAndNotInSteps) {
  float one = line("Document", ".SystemUIFont", 10).width();
  EXPECT_NEAR(line("Document", ".SystemUIFont", 13.4f).width(), one * 1.34f, 0.001f);
  std::vector<TextRun> runs{{.length = 8}, {.length = 8, .font = {.scale = 1.34f}}};
  EXPECT_NEAR(system_->shape_line("DocumentDocument", 10, runs).width(), one * 2.34f, 0.001f);
}

TEST_F(TextTest, CaretsStandBetweenWhatUsersSeeAsCharacters) {
  EXPECT_THAT(starts(line("e\u0301a")), ElementsAre(0, 3));  // a letter with its accent
  EXPECT_THAT(starts(line("👩‍👩‍👧‍👦🇭🇺x")), ElementsAre(0, 25, 33));
  EXPECT_THAT(starts(line("中文")), ElementsAre(0, 3));
  EXPECT_THAT(starts(line("a\xff\xfe z")), ElementsAre(0, 1, 2, 3, 4));  // not UTF-8
}

TEST_F(TextTest, EveryCharacterFindsAFont) {
  for (const char* text : {"中", "あ", "한", "ş", "ש", "م", "✓", "😀"}) {
    ShapedLine shaped = line(text);
    EXPECT_GT(shaped.width(), 4) << text;
  }
}

TEST_F(TextTest, PlacesAndIndexesAnswerEachOther) {
  for (const std::string text : {"office file", "中文 abc", "שלום abc", "a\tb", "😀x"}) {
    ShapedLine shaped = line(text);
    for (const ShapedGlyph& glyph : shaped.glyphs()) {
      EXPECT_EQ(shaped.index_at_x(glyph.x + glyph.width / 2), glyph.index) << text;
      if (text[0] != '\xd7')
        EXPECT_EQ(shaped.closest_index(shaped.x_for_index(glyph.index)), glyph.index) << text;
    }
    EXPECT_EQ(shaped.index_at_x(shaped.width() + 1), std::nullopt);
    EXPECT_EQ(shaped.index_at_x(-1), std::nullopt);
    if (text[0] != '\xd7') EXPECT_EQ(shaped.x_for_index(text.size()), shaped.width());
  }
}

TEST_F(TextTest, RightToLeftTextRunsFromTheRight) {
  ShapedLine shaped = line("שלום");
  EXPECT_EQ(shaped.x_for_index(0), shaped.width());
  EXPECT_EQ(shaped.x_for_index(8), 0) << "what is typed next goes on at the left";
  EXPECT_GT(shaped.glyphs()[0].x, shaped.glyphs()[1].x);
  EXPECT_EQ(shaped.closest_index(shaped.width()), 0u);
}

TEST_F(TextTest, TabsEndAtTheNextStop) {
  std::string text = "\ta\tb";
  TextRun run{.length = text.size(), .font = {.family = "monospace"}};
  ShapedLine shaped = system_->shape_line(SharedString(text), 10, {&run, 1}, 40);
  EXPECT_FLOAT_EQ(shaped.x_for_index(1), 40);
  EXPECT_FLOAT_EQ(shaped.x_for_index(3), 80);
  EXPECT_FLOAT_EQ(shaped.with_gap(2, 15).x_for_index(3), 95);
  EXPECT_FLOAT_EQ(shaped.with_gap(2, 15).x_for_index(1), 40);
}

TEST_F(TextTest, WrapsAtSpacesAndBreaksOnlyWordsThatAreTooLong) {
  float room = line("one two three").width() + 1;
  EXPECT_THAT(rows(*layout("one two three four", {.width = room})),
              ElementsAre("one two three ", "four"));
  EXPECT_THAT(rows(*layout("a new E-Mail", {.width = line("a new E-M").width()})),
              ElementsAre("a new ", "E-Mail"));
  EXPECT_THAT(rows(*layout("is well-made", {.width = line("is well-m").width()})),
              ElementsAre("is well-", "made"));
  // A row goes on from the side from which its paragraph is read.
  const TextLayoutPtr hebrew = layout("שלום שלום ab של", {.width = line("שלום שלום").width()});
  ASSERT_EQ(hebrew->rows().size(), 2u);
  const ShapedLine& second = hebrew->rows()[1].line;
  EXPECT_GT(second.x_for_index(0), second.x_for_index(3)) << "the Latin word is the first one";
  EXPECT_THAT(rows(*layout("a\n\nb\n", {.width = room})), ElementsAre("a", "", "b", ""));
  EXPECT_THAT(rows(*layout("中文中文", {.width = line("中文中").width()})),
              ElementsAre("中文中", "文"));
  TextLayoutPtr narrow = layout("mmm mm", {.width = line("mm").width()});
  EXPECT_THAT(rows(*narrow), ElementsAre("mm", "m ", "mm"));
  EXPECT_EQ(layout("abc", {.width = 0})->rows().size(), 3u);
}

TEST_F(TextTest, CutTextEndsInDots) {
  float room = line("A long na…").width() + 0.5f;
  EXPECT_THAT(rows(*layout("A long name of a file", {.width = room, .truncate = true})),
              ElementsAre("A long na…"));
  EXPECT_THAT(rows(*layout("Short", {.width = room, .truncate = true})), ElementsAre("Short"));
  TextLayoutPtr cut =
      layout("one two three four five", {.width = line("two three").width(), .max_rows = 2});
  EXPECT_THAT(rows(*cut), ElementsAre("one two ", "three fo…"));
  EXPECT_LE(cut->size().width, line("two three").width() + 0.1f);
  EXPECT_THAT(rows(*layout("first\nsecond", {.max_rows = 1})), ElementsAre("first…"));
}

TEST_F(TextTest, PlacesInWrappedText) {
  TextLayoutPtr text = layout("one two", {.width = line("one ").width(), .line_height = 20});
  EXPECT_EQ(text->position(4), (Point{0, 20}));
  EXPECT_EQ(text->index_at({1, 25}), 4u);
  EXPECT_EQ(text->index_at({1, 45}), std::nullopt);
  EXPECT_EQ(text->closest_index({999, 999}), 7u);
}

TEST_F(TextTest, AVeryLongLineKeepsItsPlaces) {
  std::string text(1'000'000, 'm');
  ShapedLine shaped = line(text, "monospace", 10);
  EXPECT_NEAR(shaped.width(), 1e6f * line("m", "monospace", 10).width(), 100);
  EXPECT_NEAR(shaped.x_for_index(500'000), shaped.width() / 2, 10);
}

TEST_F(TextTest, FontsFromMemory) {
  std::ifstream file("/usr/share/fonts/truetype/liberation2/LiberationSerif-Italic.ttf",
                     std::ios::binary);
  std::vector<uint8_t> font{std::istreambuf_iterator<char>(file), {}};
  ASSERT_FALSE(font.empty());
  EXPECT_TRUE(system_->add_font(font));
  EXPECT_FALSE(system_->add_font({}));
  EXPECT_FALSE(system_->add_font({1, 2, 3, 4, 5, 6, 7, 8}));
  font.resize(200);
  EXPECT_FALSE(system_->add_font(font));
  EXPECT_GT(line("still here").width(), 0);
}

TEST(Highlights, LaterOnesLieOnTop) {
  Highlight red{.start = 0, .end = 6, .color = rgb(0xff0000)};
  Highlight bold{.start = 4, .end = 99, .weight = 700};
  Highlight blue{.start = 5, .end = 6, .color = rgb(0x0000ff)};
  std::vector<TextRun> runs = merge_highlights(8, {}, std::vector{red, bold, blue});
  std::vector<size_t> lengths;
  for (const TextRun& run : runs) lengths.push_back(run.length);
  EXPECT_THAT(lengths, ElementsAre(4, 1, 1, 2));
  EXPECT_EQ(runs[2].color, rgb(0x0000ff));
  EXPECT_EQ(runs[2].font.weight, 700);
  EXPECT_EQ(runs[3].color, Hsla());
}

TEST(Highlights, ColorsThatShineThroughMix) {
  auto color = [](std::vector<Highlight> looks) {
    for (Highlight& it : looks) it.end = 1;
    return color_text(merge_highlights(1, {.color = black()}, looks).front().color);
  };
  const Highlight red{.color = rgb(0xff0000)}, half_blue{.color = rgb(0x0000ff).with_alpha(0.5f)};
  EXPECT_EQ(color({red, half_blue}), "#800080ff");
  EXPECT_EQ(color({half_blue}), "#0000ff80") << "on the ground, whatever the text's own colour is";
  EXPECT_EQ(color({{.fade_out = 0.5f}, red, {.fade_out = 0.5f}}), "#ff000040");
  EXPECT_EQ(color({{.fade_out = 1}, red}), "#ff000000") << "hidden is hidden";
}

}  // namespace
