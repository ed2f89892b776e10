#include "pdf_engine/content/stamps/edits.h"
#include "pdf_engine/engine/sample.h"
#include "pdf_engine/recognition/leaders.h"
#include "pdf_engine/recognition/text_layer.h"

namespace pdf_editor::recognise {
namespace {

using namespace engine;
using ::testing::HasSubstr;

TEST(Recognition, WordsStandOnTheBaseLineOfTheirLine) {
  auto report = [](std::string_view line, std::string_view box, std::string_view text) {
    return fmt::format(
        "<span class='ocr_line' id='l' title=\"{}\">\n<span class='ocrx_word' id='w' title='bbox "
        "{}; "
        "x_wconf 96'>{}</span></span>",
        line, box, text);
  };
  struct Case {
    std::string report, text;
    float x, y, dx, dy, width;
  };
  for (const Case& c : std::vector<Case>{
           {report("bbox 10 20 110 60; baseline 0 -10; x_size 40; x_descenders 10", "30 22 80 50",
                   "<strong>a&amp;b</strong>"),
            "a&b", 30, 50, 1, 0, 50},
           {report("bbox 10 20 50 120; textangle 270; x_size 40; x_descenders 10", "12 30 48 80",
                   "c"),
            "c", 20, 30, 0, 1, 50},
           {report("bbox 10 20 110 60; textangle 180; x_size 40; x_descenders 10", "30 22 80 50",
                   "d"),
            "d", 80, 30, -1, 0, 50},
           {report("bbox 10 20 50 120; textangle 90; x_size 40; x_descenders 10", "12 30 48 80",
                   "e"),
            "e", 40, 80, 0, -1, 50},
       }) {
    auto words = read_report(c.report);
    ASSERT_EQ(words.size(), 1u) << c.text;
    const RecognisedWord& word = words[0];
    EXPECT_EQ(word.text, c.text);
    EXPECT_EQ(std::tuple(word.x, word.y, word.dx, word.dy, word.width),
              std::tuple(c.x, c.y, c.dx, c.dy, c.width))
        << c.text;
  }
  EXPECT_TRUE(read_report(report("bbox 0 0 9 9", "0 0 9 9", " ")).empty());
  EXPECT_EQ(read_report(report("bbox 0 0 99 9", "0 0 9 9", "¢") +
                        "<span class='ocrx_word' title='bbox 12 0 50 9; x_wconf 96'>Harbour</span>")
                .front()
                .text,
            "•");
}

TEST(Recognition, TheGrainOfEmptyPaperIsNoText) {
  const auto line = [](std::vector<std::pair<std::string_view, int>> words) {
    std::string report = "<span class='ocr_line' title='bbox 0 0 99 20'>";
    for (const auto& [text, certainty] : words)
      report += fmt::format("<span class='ocrx_word' title='bbox 1 1 9 9; x_wconf {}'>{}</span>",
                            certainty, text);
    return report + "</span>";
  };
  const std::string grain =
      line({{"Gal", 84}, {"q", 83}, {"eee", 21}}) + line({{"4", 86}}) + line({{"mich", 36}});
  EXPECT_TRUE(read_report(grain).empty());
  EXPECT_EQ(read_report(line({{"Harbour", 95}}) + grain).size(), 6u) << "a picture's caption";
  EXPECT_EQ(read_report(line({{"Harbour", 95}, {"eeeeeee", 12}, {"sreeees", 9}})).size(), 3u)
      << "a table of contents";
}

TEST(Recognition, ReadsWhatAPictureShows) {
  TestFolder folder;
  write_file(folder / "letter.pdf", sample_pdf());
  Engine engine = test_engine();
  auto document = need(engine.open_document(folder / "letter.pdf").wait());
  const PageEntry page = (*document.pages)[2];

  auto pages = recognise_pages(engine, document.document, {page}, Language::English);
  ASSERT_TRUE(pages);
  ASSERT_EQ(pages->size(), 1u);
  // Below the text that is there already, where it can be told apart.
  constexpr float lower = 80;
  for (RecognisedWord& word : pages->front().words) word.text = "new" + word.text, word.y += lower;
  document = need(engine.apply_edit(document.document, AddTextLayer{*pages}).wait());
  auto place = [&](std::string_view text) {
    auto hits = need(engine.find_text(document.document, {.text = std::string(text)}).wait());
    return hits.empty() ? Rect{} : hits.front().rects[0];
  };
  const Rect old_place = place("three"), new_place = place("newthree");
  EXPECT_NEAR(old_place.x, new_place.x, 3);
  EXPECT_NEAR(old_place.y + old_place.height + lower, new_place.y + new_place.height, 8);
  EXPECT_GT(new_place.width, 50);
}

TEST(Recognition, OnePageThatCannotBeReadCostsNoOther) {
  // A reader that fails once.
  TestFolder folder;
  write_file(folder / "tesseract",
             "#!/bin/sh\ncat > /dev/null\nmkdir \"$0.failed\" 2> /dev/null && exit 1\n"
             "echo \"<span class='ocr_line' title='bbox 0 0 99 20'><span class='ocrx_word' "
             "title='bbox 1 1 90 19; x_wconf 95'>Harbour</span></span>\"\n");
  std::filesystem::permissions(folder / "tesseract", std::filesystem::perms::owner_all);
  const std::string path = std::getenv("PATH");
  ::setenv("PATH", (folder.path().string() + ":" + path).c_str(), 1);
  Engine engine = test_engine();
  const auto document = need(engine.open_bytes(sample_pdf()).wait());
  const auto read = recognise_pages(engine, document.document, *document.pages, Language::English);
  ::setenv("PATH", path.c_str(), 1);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->size(), document.pages->size() - 1);
}

TEST(Recognition, LeavesOutWordsThatAreThere) {
  Engine engine = test_engine();
  for (const char* text : {"three", "Page 4 of the text", "4 of 9"}) {
    const std::string content = fmt::format("BT /F 18 Tf 60 520 Td ({}) Tj ET", text);
    const auto document = need(engine.open_bytes(with_third_page(content)).wait());
    const std::vector<PageEntry> page = {(*document.pages)[2]};
    const auto all = recognise_pages(engine, document.document, page, Language::English);
    EXPECT_TRUE(all && all->size() == 1);
    const auto missing = recognise_missing_text(engine, document.document, page, Language::English);
    EXPECT_TRUE(missing && missing->empty()) << text;
  }
}

TEST(Recognition, LeavesOutHeadersOfThisProgram) {
  Engine engine = test_engine();
  auto document = need(engine.open_bytes(sample_pdf()).wait());
  const PageEntry page = (*document.pages)[2];
  document = need(engine
                      .apply_edit(document.document,
                                  content::AddStamps{{page.key.id},
                                                     content::stamps::HeaderFooter{
                                                         .header_left = "Minutes", .size = 14}})
                      .wait());
  const auto pages =
      recognise_pages(engine, document.document, {(*document.pages)[2]}, Language::English);
  ASSERT_TRUE(pages && pages->size() == 1);
  ASSERT_EQ(pages->front().words.size(), 1u);
  EXPECT_EQ(pages->front().words[0].text, "three");
}

TEST(Recognition, LinesOfALeaningScanStayApart) {
  Engine engine = test_engine();
  auto document = need(engine.open_bytes(sample_pdf()).wait());
  const PageEntry page = (*document.pages)[2];
  std::vector<RecognisedWord> words;
  const auto add = [&](std::string_view text, float x, float y) {
    words.push_back({std::string(text), x, y, 1, 0, 30, 10});
  };
  add("The", 60, 100), add("plot", 100, 103), add("has", 140, 106), add("two", 180, 109);
  add("apple", 60, 110), add("trees", 100, 113), add("be-", 140, 116), add("side", 60, 120);
  document = need(engine.apply_edit(document.document, AddTextLayer{{{page.key, words}}}).wait());
  const std::string text = need(engine.plain_text(document.document, 2u).wait());
  EXPECT_NE(text.find("two \r\napple trees beside"), text.npos) << text;
}

TEST(Recognition, LeadersAreNotRead) {
  constexpr int width = 400, height = 60;
  std::string pixels(width * height, '\xff');
  const auto draw = [&](int x, int y, int size) {
    for (int row = y; row < y + size; ++row) pixels.replace(row * width + x, size, size, '\0');
  };
  draw(10, 10, 30);                                        // a letter
  for (int i = 0; i < 3; ++i) draw(50 + i * 12, 36, 4);    // an ellipsis
  for (int i = 0; i < 12; ++i) draw(150 + i * 15, 36, 4);  // a leader
  const std::string start = "P5\n400 60\n255\n";
  const std::string cleaned = without_leaders(start + pixels);
  ASSERT_GT(cleaned.size(), pixels.size());
  EXPECT_EQ(std::ranges::count(cleaned.substr(cleaned.size() - pixels.size()), '\0'),
            30 * 30 + 3 * 4 * 4);
}

}  // namespace
}  // namespace pdf_editor::recognise
