/*
 * Makes a scanned page, translates it into a new file and compares both the text and the rendered
 * pixels with what was printed. scan() draws bars into a grey picture and lays invisible words
 * over them; translate_document writes the result to a test folder, from where it is opened again.
 * Page, picture and rendering all measure 400 by 300, so one pixel is one unit and the bars'
 * coordinates serve for the pixel counts too. The test runs once with words on a level line and
 * once with each word 2 lower than the last.
 */
#include <gmock/gmock.h>

#include "pdf_engine/engine/sample.h"
#include "pdf_engine/translation/translate_document.h"
#include "support/test_files.h"

namespace pdf_editor::translation {
namespace {

using namespace engine;
using ::testing::HasSubstr;
using ::testing::Not;

/// A page of grey paper with a black bar for each printed word, and the same words invisibly. Each
/// stands this much lower than the one before it. The last one is found wider than its height
/// tells.
std::string scan(int width, int height, int step) {
  std::string pixels(static_cast<size_t>(width * height), '\xe6');
  const auto print = [&](int left, int right, int baseline) {
    // A bar fills the seven rows above its baseline; `right` is not part of it.
    for (int y = baseline - 7; y < baseline; ++y)
      std::fill_n(pixels.begin() + y * width + left, right - left, '\0');
  };
  // Rows count from the top and PDF heights from the bottom, so row 50 is height 300 - 50 = 250,
  // where the invisible text starts.
  int baseline = 50;
  // The left edges 20, 40, 70 and 80 match the Td moves of 20, 30 and 10 below, and the baseline
  // sinks by `step` just as they do.
  for (const auto& [left, right] : {std::pair(20, 37), {40, 67}, {70, 77}, {80, 105}})
    print(left, right, baseline), baseline += step;
  print(20, 48, 100);
  print(20, 101, 150);
  // 3 Tr makes text that is neither filled nor stroked, so it can be read but not seen. "house"
  // has size 30 though its bar is only 7 high.
  const std::string content = fmt::format(
      "BT 3 Tr /F 10 Tf 20 250 Td (The ) Tj 20 -{0} Td (library ) Tj 30 -{0} Td (is ) Tj 10 -{0} "
      "Td "
      "(open.) Tj 1 0 0 1 20 200 Tm (12345) Tj /F 30 Tf 1 0 0 1 20 150 Tm (house) Tj ET q 400 0 0 "
      "300 0 0 cm /I Do Q",
      step);
  // The page size and the picture's matrix are fixed at 400 by 300, so bars and words only
  // coincide for a picture of that size.
  return pdf::small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
       "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 300] /Contents 4 0 R /Resources "
       "<< /Font << /F 5 0 R >> /XObject << /I 6 0 R >> >> >>",
       fmt::format("<< /Length {} >>\nstream\n{}\nendstream", content.size(), content),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
       fmt::format("<< /Type /XObject /Subtype /Image /Width {} /Height {} /ColorSpace /DeviceGray "
                   "/BitsPerComponent 8 /Length {} >>\nstream\n{}\nendstream",
                   width, height, pixels.size(), pixels)});
}

class TranslateScan : public ::testing::TestWithParam<int> {};
// The parameter is the step between words: 0 keeps them at 50, while 2 puts them at 50, 52, 54 and
// 56.
INSTANTIATE_TEST_SUITE_P(Straight, TranslateScan, ::testing::Values(0));
INSTANTIATE_TEST_SUITE_P(Leaning, TranslateScan, ::testing::Values(2));

TEST_P(TranslateScan, CoversOnlyWhatItTranslates) {
  const Engine engine = test_engine();
  const TestFolder folder;
  // Models are asked for through a function that may fail or be cancelled. Its answer has one
  // entry, that is, one model from source to target.
  const auto models =
      [](const JobControl&) -> Result<std::vector<Translator::ModelFiles>, Failure> {
    Translator::ModelFiles files;
    for (const auto& file : std::filesystem::directory_iterator(test_file("models/marian")))
      files.push_back(file.path());
    return std::vector<Translator::ModelFiles>{std::move(files)};
  };
  const DocumentId original = need(engine.open_bytes(scan(400, 300, GetParam())).wait()).document;
  const Options options{.pages = {0},
                        .to = Language::German,
                        .models = models,
                        .target = folder / "translated.pdf",
                        .temporary = folder.path()};
  const auto report = translate_document(engine, original, options, {});
  ASSERT_TRUE(report) << report.error().reason;
  // The sentence of four bars and "house" are replaced; the number is not counted.
  EXPECT_EQ(report->replaced, 2u);

  const DocumentId translated = need(engine.open_document(options.target).wait()).document;
  const std::string text = need(engine.plain_text(translated, 0u).wait());
  EXPECT_THAT(text, HasSubstr("Die Bibliothek"));
  EXPECT_THAT(text, Not(HasSubstr("library")));
  EXPECT_THAT(text, HasSubstr("12345"));
  // The letters must follow the height of the bar, not the size 30 of the invisible word.
  for (const CharBox& letter : need(engine.page_text(translated, 0u).wait()).chars)
    if (letter.codepoint == U'h') EXPECT_LT(letter.box.height, 16);

  const PageBitmap page =
      need(engine.render_page(translated, {.page = 0u, .target_width = 400, .target_height = 300})
               .wait());
  // Counts the pixels of a rectangle whose first channel lies within both limits. Each pixel takes
  // four bytes, and `right` and `bottom` are left out, so the last check covers 26 by 5 pixels
  // inside the number's bar.
  const auto count = [&](int left, int top, int right, int bottom, int least, int most) {
    int found = 0;
    for (int y = top; y < bottom; ++y)
      for (int x = left; x < right; ++x) {
        const int value = page.pixels[4 * static_cast<size_t>(y * 400 + x)];
        found += value >= least && value <= most;
      }
    return found;
  };
  // Letters on paper of the same colour, in place of the bars.
  EXPECT_GT(count(41, 43, 66, 50, 0, 120), 20);
  // The paper is 0xe6, with 2 either way for rounding. The bar of "library" filled this whole
  // area, so paper showing here means that it has been covered.
  EXPECT_GT(count(41, 43, 66, 50, 0xe4, 0xe8), 10);
  // Nothing may be lighter than the paper, so a white patch behind the new letters would fail.
  EXPECT_EQ(count(0, 0, 400, 300, 0xe9, 0xff), 0);
  // The number is the printed one.
  EXPECT_EQ(count(21, 94, 47, 99, 0, 2), 26 * 5);
}

}  // namespace
}  // namespace pdf_editor::translation
