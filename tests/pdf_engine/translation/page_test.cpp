/*
 * Translates one-page documents into German with a small model and checks where the words,
 * colours, lines and links end up. The fixture loads the translator once per test; its translate()
 * opens a page built by written_page, runs PageTranslation on it and reads the plain text back.
 * The tests then look at `text`, or ask the engine about `document` for letter boxes or the
 * editable model. Both members are replaced by each translate(), so checks on one page have to
 * come before the next call.
 */
#include <gmock/gmock.h>

#include "pdf_engine/engine/sample.h"
#include "pdf_engine/text_edit/editable_page.h"
#include "pdf_engine/translation/translate_document.h"
#include "pdf_engine/translation/written_page.h"
#include "support/test_files.h"

namespace pdf_editor::translation {
namespace {

using namespace engine;
using ::testing::HasSubstr;
using ::testing::Not;

class TranslatePage : public ::testing::Test {
 protected:
  TranslatePage() {
    Translator::ModelFiles files;
    // A directory iterator promises no order, so the files reach load() in whatever order the
    // folder gives them.
    for (const auto& file : std::filesystem::directory_iterator(test_file("models/marian")))
      files.push_back(file.path());
    translator = std::move(*Translator::load({files}, Language::German));
  }
  PageReport translate(const std::string& content, std::string_view entries = {}) {
    document = need(engine.open_bytes(written_page(content, entries)).wait()).document;
    // The run changes the open document itself, so the text read two steps later under the same id
    // is the translated one.
    auto report = PageTranslation(engine, document, *translator).run(0, {});
    EXPECT_TRUE(report) << report.error().reason;
    text = need(engine.plain_text(document, 0u).wait());
    // A failed run has already been noted as a test failure; an empty report lets the test go on
    // to its own checks instead of reading a missing value.
    return report.value_or(PageReport());
  }

  const Engine engine = test_engine();
  std::optional<Translator> translator;
  DocumentId document = 0;
  std::string text;
};

// Td moves add up: the cells begin at 20, 20 + 180 = 200 and 200 + 100 = 300, and the sentence
// behind "1." at 20 + 12 = 32. These are the places expected after translation too.
TEST_F(TranslatePage, CellsAndMarkersStayWhereTheyAre) {
  translate(
      "BT /F 10 Tf 20 250 Td (the house) Tj 180 0 Td (books) Tj 100 0 Td (1,200) Tj ET "
      "BT /F 10 Tf 20 200 Td (1.) Tj 12 0 Td (The library is open.) Tj ET "
      "BT /F 10 Tf 20 150 Td (the@house.example) Tj ET");
  const auto letters = need(engine.page_text(document, 0u).wait()).chars;
  const auto left_of = [&](std::string_view word) {
    // Compares code points one by one, so the words looked for have to be plain ASCII. The first
    // match counts: "B" finds the translated "books" in the top row before "Bib" in the row below.
    const auto found = std::ranges::search(letters, word, {}, &CharBox::codepoint,
                                           [](char c) { return uint32_t(c); });
    // A missing word gives 0, which is far enough from each expected place to fail the check.
    return found.empty() ? 0 : found.front().box.x;
  };
  EXPECT_NEAR(left_of("der haus"), 20, 1);
  EXPECT_NEAR(left_of("B"), 200, 1.5);
  EXPECT_NEAR(left_of("1,200"), 300, 1.5);
  EXPECT_NEAR(left_of("Die Bib"), 32, 1);
  EXPECT_THAT(text, HasSubstr("the@house.example"));
}

TEST_F(TranslatePage, ItemsOfSeveralLinesAreOneText) {
  // Octal 225 is the bullet in WinAnsiEncoding. The third sentence starts at the end of the first
  // line and finishes on the second, which begins under the text and not under the bullet.
  const std::string_view item =
      "BT /F 10 Tf 20 250 Td (\\225) Tj 20 0 Td (The library is open. The library is open. The) "
      "Tj 0 -12 Td (library is open.) Tj ET";
  translate(std::string(item));
  EXPECT_THAT(text, ::testing::StartsWith("•"));
  EXPECT_THAT(text, Not(HasSubstr("library")));
  // Octal 210 is the circumflex, which here stands in front of the text as a marker and must come
  // through as it is.
  translate("BT /F 10 Tf 20 250 Td (\\210) Tj 9 0 Td (the house) Tj ET");
  EXPECT_EQ(text, "ˆ der haus");
}

TEST_F(TranslatePage, RaisedFiguresStayRaised) {
  // 4 Ts lifts the small figures above the line and 0 Ts ends that. One figure stands inside the
  // text, before a full stop, and the other at its very end.
  translate(
      "BT /F 10 Tf 20 250 Td (The income is 10) Tj /F 7 Tf 4 Ts (9) Tj /F 10 Tf 0 Ts (. The books "
      "are in the house.) Tj /F 7 Tf 4 Ts (2) Tj ET");
  EXPECT_THAT(text, ::testing::StartsWith("Die Einkommen ist 10"));
  EXPECT_THAT(text, HasSubstr(". Die Bücher sind in der haus."));
  const auto letters = need(engine.page_text(document, 0u).wait()).chars;
  // Each of these figures occurs once on the page, so the first one found is the raised one. Its
  // box has to be lower than 10, as its font size was 7.
  for (const char32_t figure : {U'9', U'2'})
    EXPECT_LT(std::ranges::find(letters, figure, &CharBox::codepoint)->box.height, 10);
  // The same with raised letters instead of figures: "max" holds the only x of the page.
  translate(
      "BT /F 10 Tf 20 250 Td (The income is 2) Tj /F 6 Tf 4 Ts (max) Tj /F 10 Tf 0 Ts ( of the "
      "books.) Tj ET");
  const auto others = need(engine.page_text(document, 0u).wait()).chars;
  EXPECT_LT(std::ranges::find(others, U'x', &CharBox::codepoint)->box.height, 10);
}

TEST_F(TranslatePage, WordsOfStretchedLinesStandBesideEachOther) {
  // Tw widens each blank, by 6 in the first line and by 1 in the second, as in justified text. The
  // translation has other words and blanks, so places reckoned with the old stretching could
  // overlap or drift apart.
  translate(
      "BT /F 10 Tf 6 Tw 20 250 Td (The library is open. The library) Tj 0 -12 Td 1 Tw "
      "(is open.) Tj ET");
  EXPECT_THAT(text, Not(HasSubstr("library")));
  const auto letters = need(engine.page_text(document, 0u).wait()).chars;
  const CharBox* before = nullptr;
  for (const CharBox& letter : letters) {
    if (letter.codepoint <= ' ') continue;
    // Only neighbours on one line are compared. The lines are 12 apart, so a difference below 4 in
    // the boxes' edges means the same line; an overlap of up to 1 is allowed.
    if (before &&
        std::abs(before->box.y + before->box.height - letter.box.y - letter.box.height) < 4)
      EXPECT_GT(letter.box.x, before->box.x + before->box.width - 1);
    before = &letter;
  }
}

TEST_F(TranslatePage, WhatHasNoRoomGetsSmallerOrStays) {
  // "contract" becomes longer than the place between its neighbours.
  const PageReport report = translate(
      "BT /F 10 Tf 20 250 Td (agreement) Tj 65 0 Td (agreement) Tj 65 0 Td (12345) Tj ET "
      "75 240 m 75 265 l S 140 240 m 140 265 l S");
  // Either outcome will do for the two words, as long as each is counted once. The number is in
  // neither count.
  EXPECT_EQ(report.replaced + report.left, 2u);
  EXPECT_THAT(text, HasSubstr("12345"));
  const auto placed = need(engine.page_text(document, 0u).wait());
  // The first word stands left of the line at x = 75, so no letter that begins before that line
  // may reach over it.
  for (const CharBox& letter : placed.chars)
    if (letter.codepoint > ' ' && letter.box.x < 75) EXPECT_LE(letter.box.x + letter.box.width, 75);
}

TEST_F(TranslatePage, RowsKeepTheirPlacesDotsAndSymbols) {
  translate(
      "BT /F 10 Tf 20 250 Td (The library is open . . . . . . . . . . . . . . . . . .) Tj "
      "0 -14 Td (the house . . . . . . . . . . . . . . . . . . . . . . . . . . .) Tj "
      "0 -14 Td (the books \\256 . . . . . . . . . . . . . . . . . . . . . . . .) Tj ET");
  // The first row must still end in dots and the second must start on a line of its own, so the
  // rows have not been joined into one paragraph.
  EXPECT_THAT(text, HasSubstr(". .\r\nder haus . "));
  // Octal 256 is the registered sign; it has to stay between the words and the dots.
  EXPECT_THAT(text, HasSubstr("® . "));
}

TEST_F(TranslatePage, OneRedWordDoesNotMakeTheRestRed) {
  translate("1 0 0 rg BT /F 10 Tf 20 250 Td (The) Tj 0 g ( library is open.) Tj ET");
  const DocumentSnapshot snapshot = need(engine.snapshot(document).wait());
  const auto texts =
      need(text_edit::editable_page(engine, document, snapshot.pages->front().key).wait());
  ASSERT_EQ(texts->texts().size(), 1u);
  // Only "The" was red. The text as a whole has to report the default colour, not that of its
  // first word.
  EXPECT_EQ(texts->texts()[0].colour, content::marks::Colour());
}

TEST_F(TranslatePage, RedSentencesAndNumbersStayRed) {
  translate(
      "1 0 0 rg BT /F 10 Tf 20 250 Td (The house.) Tj 0 g ( The library is open.) Tj "
      "0 -40 Td (The income is ) Tj 1 0 0 rg (10) Tj 0 g (.) Tj ET");
  const DocumentSnapshot snapshot = need(engine.snapshot(document).wait());
  const auto texts =
      need(text_edit::editable_page(engine, document, snapshot.pages->front().key).wait());
  const auto red_letters = [&](size_t text) {
    std::u32string letters;
    // Setting a text to what it already says gives back the pieces it is drawn in, each with its
    // colour, without changing the wording.
    const text_edit::TextWish same{.text = text, .new_text = texts->texts()[text].text};
    const auto set = need(texts->set(same));
    // Blanks are not among the drawn pieces, which is why "Die haus." is expected as "Diehaus.".
    // Only the first row is looked at, so each text has to fit on one.
    for (const auto& drawn : set.rows[0].drawn)
      if (drawn.colour != content::marks::Colour()) letters += drawn.text;
    return letters;
  };
  EXPECT_EQ(red_letters(0), U"Diehaus.");
  EXPECT_EQ(red_letters(1), U"10");
}

TEST_F(TranslatePage, OnlyTheUnderlinedBeginningStaysUnderlined) {
  // The line runs from 20 to 71, 1.5 below the baseline, under "The house:" alone.
  translate(
      "BT /F 10 Tf 20 250 Td (The house:) Tj ( The library is open.) Tj ET "
      "0.5 w 20 248.5 m 71 248.5 l S");
  EXPECT_THAT(text, Not(HasSubstr("library")));
  const DocumentSnapshot snapshot = need(engine.snapshot(document).wait());
  const auto texts =
      need(text_edit::editable_page(engine, document, snapshot.pages->front().key).wait());
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  // The line may follow the new width of its words, but an end beyond 80 would mean that it also
  // runs under the second sentence.
  EXPECT_LT(texts->model().page.rules[0].box.right, 80);
}

TEST_F(TranslatePage, NotesProgramsAndSignsStay) {
  const auto with = [](std::string_view content) {
    return fmt::format("BT /F 10 Tf 20 280 Td (The library is open. The library is open.) Tj ET {}",
                       content);
  };
  // A small raised "a" behind a raised blank is a note mark. The words before it are still
  // translated, and no underscore may turn up in the result.
  translate(
      with("BT /F 10 Tf 20 250 Td (the house) Tj /F 6 Tf 4 Ts 1 0 Td ( ) Tj 46 0 Td (a) Tj ET"));
  EXPECT_THAT(text, HasSubstr("der haus"));
  EXPECT_THAT(text, Not(HasSubstr("_")));
  // Braces and indented lines in the typewriter font make this a program. "is open" can only come
  // from there, as the line of prose above it is translated.
  translate(
      with("BT /M 10 Tf 20 250 Td (the house {) Tj 12 -12 Td (is open) Tj -12 -12 Td (}) Tj ET"));
  EXPECT_THAT(text, HasSubstr("is open"));
  // A slash between plain words does not stop the translation, but the second one belongs to a web
  // address and stays whole.
  translate(with("BT /F 10 Tf 20 250 Td (house/books) Tj 100 0 Td (house.example/books) Tj ET"));
  EXPECT_THAT(text, HasSubstr("haus/"));
  EXPECT_THAT(text, HasSubstr("house.example/books"));
  translate(with("BT /S 20 Tf 20 250 Td (books) Tj ET"));
  EXPECT_THAT(text, HasSubstr("books"));
}

TEST_F(TranslatePage, LinksGoToTheTranslationOfTheirWords) {
  struct {
    // With Helvetica at size 10, "the house" reaches from about 97.3 to 141.2 and "to" from about
    // 144 to 152.3, so each pair encloses just those words of the English line.
    double left, right;
    std::u32string words;
  } links[] = {{96, 142, U"derhaus"}, {143, 153, U"zu"}};
  for (const auto& [left, right, words] : links) {
    translate("BT /F 10 Tf 20 250 Td (The books are in the house to pay.) Tj ET",
              fmt::format("/Annots [<< /Type /Annot /Subtype /Link /Rect [{} 247 {} 259] /A << /S "
                          "/URI /URI (https://house.example) >> >>]",
                          left, right));
    const DocumentSnapshot snapshot = need(engine.snapshot(document).wait());
    const auto page =
        need(text_edit::editable_page(engine, document, snapshot.pages->front().key).wait());
    const auto& read = page->model().page;
    ASSERT_EQ(read.links.size(), 1u);
    std::u32string linked;
    // A letter belongs to the link if its middle lies within the box, so neighbours that only
    // touch the edge do not count. Blanks are left out, hence "derhaus".
    for (const auto& glyph : read.glyphs)
      if (const double middle = glyph.origin.x + glyph.width / 2;
          middle > read.links[0].box.left && middle < read.links[0].box.right && !glyph.is_blank())
        linked += glyph.text;
    EXPECT_EQ(linked, words);
  }
}

}  // namespace
}  // namespace pdf_editor::translation
