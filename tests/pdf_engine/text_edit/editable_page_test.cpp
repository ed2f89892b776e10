#include "pdf_engine/content/marks/edits.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/engine/sample.h"
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/fonts/liberation.h"
#include "pdf_engine/fonts/subset.h"
#include "pdf_engine/text_edit/backdrop.h"
#include "pdf_engine/text_edit/edits.h"
#include "pdf_engine/text_edit/paragraph_text.h"

namespace pdf_editor::text_edit {
namespace {

using namespace engine;
using pdf::fonts::GenericClass;
using ::testing::ElementsAre;

std::string stream(std::string_view content, std::string_view entries = "") {
  return fmt::format("<< {} /Length {} >>\nstream\n{}\nendstream", entries, content.size(),
                     content);
}

std::string page(std::string_view content, int rotate = 0) {
  return pdf::small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>",
       fmt::format("<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] /Rotate {} "
                   "/Resources << /Font << /F 5 0 R /C 7 0 R /M 8 0 R /S 9 0 R /Q 11 0 R /T 13 0 R "
                   "/K 15 0 R /Y 16 0 R /X 17 0 R /W 18 0 R /E 19 0 R >> /XObject << /Im 6 0 R >> "
                   "/ExtGState << /P << /ca 0.05 >> /B << /SMask << /S /Alpha >> >> /N << /SMask "
                   "/None >> >> >> >>",
                   rotate),
       "<< /Type /Page /Parent 2 0 R /Contents 4 0 R >>", stream(content),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
       stream("\xff",
              "/Type /XObject /Subtype /Image /Width 1 /Height 1 /ColorSpace /DeviceGray "
              "/BitsPerComponent 8"),
       "<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H "
       "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light "
       "/CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 0 >> /DW 1000 >>] >>",
       "<< /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding /WinAnsiEncoding >>",
       // Its small capitals are small letters, too, "#" says that a blank belongs to it, and "-" is
       // all signs that look like it.
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding << /BaseEncoding "
       "/WinAnsiEncoding /Differences [65 /a.sc /b.sc] >> /ToUnicode 10 0 R >>",
       stream("1 begincodespacerange <00> <ff> endcodespacerange 2 beginbfrange <41> <5a> <0061> "
              "<61> <7a> <0061> endbfrange 2 beginbfchar <23> <00780020> <2d> <002d00ad2010> "
              "endbfchar"),
       // Nothing but a quotation mark.
       "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix [0.001 0 0 0.001 0 0] "
       "/FirstChar 39 /LastChar 39 /Widths [600] /Resources << >> /Encoding << /Differences [39 "
       "/quotesingle] >> /CharProcs << /quotesingle 12 0 R >> >>",
       stream("600 0 d0 250 400 100 300 re f"),
       // The names of its letters are in its file only.
       "<< /Type /Font /Subtype /Type1 /BaseFont /CMR10 /FontDescriptor << /Type /FontDescriptor "
       "/FontName /CMR10 /Flags 4 /FontFile 14 0 R >> >>",
       stream("%!"),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Capitals /Encoding << /Differences [97 /a.sc "
       "/b.sc] >> /FontDescriptor << /Type /FontDescriptor /FontName /Capitals /Flags 4 /FontFile "
       "14 0 R >> >>",
       // Says Latin letters where it has Greek ones.
       "<< /Type /Font /Subtype /Type1 /BaseFont /OpenSymbol /Encoding /WinAnsiEncoding >>",
       // Large signs, which hang down from their place.
       "<< /Type /Font /Subtype /Type1 /BaseFont /CMEX10 /FirstChar 80 /Widths [1050 400] "
       "/Encoding << /Differences [80 /summationdisplay /bracketleftBig] >> >>",
       // Its bullet is called a blank.
       "<< /Type /Font /Subtype /Type1 /BaseFont /Wingdings /Encoding /WinAnsiEncoding >>",
       // Only its widths tell that it is a typewriter's.
       fmt::format("<< /Type /Font /Subtype /Type1 /BaseFont /Even /FirstChar 32 /Widths [{}] >>",
                   fmt::join(std::vector(95, 600), " "))});
}

class EditPage : public ::testing::Test {
 protected:
  void open(std::string_view content, int rotate = 0) {
    document = need(engine.open_bytes(page(content, rotate)).wait());
    read();
  }
  void read() {
    texts = need(editable_page(engine, document.document, document.pages->front().key).wait());
  }
  std::string apply(DocumentEdit edit) {
    auto result = engine.apply_edit(document.document, std::move(edit)).wait();
    if (!result) return result.error().message();
    document = std::move(*result);
    read();
    return "";
  }
  PageKey key() const { return document.pages->front().key; }
  /// "left baseline words" for each row.
  std::vector<std::string> rows(const TextWish& wish) {
    std::vector<std::string> list;
    for (const auto& row : need(texts->set(wish)).rows)
      list.push_back(fmt::format("{:.0f} {:.0f} {}", row.letters.empty() ? 0 : row.letters[0].x,
                                 row.baseline,
                                 wish.new_text.substr(row.start, row.end - row.start)));
    return list;
  }

  /// "left word" for each word of a line after a change.
  std::string places(std::string_view before, const std::string& after) {
    const auto& all = texts->texts();
    const auto text = std::ranges::find(all, before, &EditablePage::Text::text);
    if (text == all.end()) return "there is no such text";
    const auto set =
        texts->set({.text = static_cast<size_t>(text - all.begin()), .new_text = after});
    if (!set) return set.error().message();
    std::string list;
    for (const auto& letter : set->rows.front().letters) {
      const bool begins = letter.start == 0 || after[letter.start - 1] == ' ';
      if (begins) list += fmt::format("{}{:.0f} ", list.empty() ? "" : " ", letter.x);
      list += after[letter.start];
    }
    return list;
  }

  Engine engine = test_engine();
  DocumentSnapshot document;
  std::shared_ptr<EditablePage> texts;
};

constexpr std::string_view paragraph =
    "1 0 0 rg BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and) Tj T* "
    "(the clocks were striking thirteen.) Tj ET";

TEST_F(EditPage, ShowsBeforehandWhatTheFileWillSay) {
  open(paragraph);
  ASSERT_EQ(texts->texts().size(), 1u);
  const auto& text = texts->texts()[0];
  EXPECT_EQ(text.text, "It was a bright cold day in April, and the clocks were striking thirteen.");
  EXPECT_EQ(text.colour, (Colour{255, 0, 0}));
  EXPECT_EQ(text.family, "Helvetica");

  TextWish wish{.new_text = text.text};
  wish.new_text.replace(9, 6, "very, very bright");
  auto shown = rows(wish);
  EXPECT_THAT(shown,
              ElementsAre("20 100 It was a very, very bright cold day in ",
                          "20 112 April, and the clocks were striking ", "20 124 thirteen."));
  EXPECT_EQ(apply(ChangeText{key(), text.text, wish}), "");
  EXPECT_EQ(texts->texts()[0].text, wish.new_text);
  EXPECT_EQ(rows({.new_text = wish.new_text}), shown);
  EXPECT_EQ(apply(ChangeText{key(), "another text", wish}),
            EngineError(EngineError::Kind::PageChanged).message());
}

TEST_F(EditPage, LettersWithALineAroundThemLookBold) {
  open("0.5 w BT /F 10 Tf 2 Tr 20 300 Td (Bold) Tj ET");
  EXPECT_FLOAT_EQ(need(texts->set({.new_text = "Bolder"})).rows[0].drawn.back().outline, 0.5f);
  // A font that nobody has bold gets one, and loses it again. What follows stays as it is.
  open("2 w 1 0 0 rg BT /K 10 Tf 20 300 Td (ba) Tj 0 -50 Td (ab) Tj ET 0 0 m 9 9 l S");
  const auto outline = [&](size_t text) { return texts->model().page.shown.at(text).line_width; };
  for (const bool bold : {true, false}) {
    const std::string text = texts->texts().at(0).text;
    EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = text, .bold = bold}}), "");
    EXPECT_EQ(texts->texts().at(0).look.bold, bold);
    EXPECT_EQ(texts->model().page.shown.at(0).state.font->name(), "Capitals");
    EXPECT_NEAR(outline(0), bold ? 0.3 : 0, 0.01);
    EXPECT_EQ(outline(1), 0);
    EXPECT_EQ(texts->model().page.shown.at(1).drawn_width, 2);
  }
}

TEST_F(EditPage, WhiteLettersOnAPaleGroundAreSeen) {
  open("0.94 g 0 0 300 400 re f 1 g BT /F 40 Tf 20 300 Td (2/10) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "2/10", {.new_text = "3/10"}}), "");
}

TEST_F(EditPage, LettersDrawnTwiceAreShownTwice) {
  const std::string word = " Td (Bold) Tj ET ";
  open("0.5 g BT /F 10 Tf 20.4 300" + word + "0 g BT /F 10 Tf 20 300" + word);
  const auto drawn = need(texts->set({.new_text = "Bolder"})).rows[0].drawn;
  ASSERT_EQ(drawn.size(), 12u);
  for (size_t i = 0; i < drawn.size(); i += 2) {
    EXPECT_NEAR(drawn[i].matrix[4] - drawn[i + 1].matrix[4], 0.4, 0.01) << i;
    EXPECT_EQ(drawn[i].colour, (Colour{128, 128, 128})) << i;
    EXPECT_EQ(drawn[i + 1].colour, Colour()) << i;
  }
}

TEST_F(EditPage, MostLettersTellHowATextLooks) {
  open("1 0 0 rg BT /M 10 Tf 20 300 Td (A) Tj 0 g /F 10 Tf 10 0 Td (word and more) Tj ET");
  EXPECT_EQ(texts->texts()[0].family, "Helvetica");
  EXPECT_EQ(texts->texts()[0].colour, Colour());
}

TEST_F(EditPage, LettersOnTopGiveTheirColour) {
  const std::string word = "BT /F 10 Tf 20 300 Td (Word) Tj ET ";
  open(word + "1 0 0 rg " + word);
  EXPECT_EQ(texts->texts()[0].colour, (Colour{255, 0, 0}));
  EXPECT_EQ(need(texts->set({.new_text = "Words"})).rows[0].drawn.back().colour,
            (Colour{255, 0, 0}));
  EXPECT_EQ(apply(ChangeText{key(), "Word", {.new_text = "Word", .colour = Colour{0, 0, 255}}}),
            "");
  EXPECT_EQ(texts->texts()[0].colour, (Colour{0, 0, 255}));
}

TEST_F(EditPage, JustifiedLinesStayFull) {
  // Four lines that end at 220, and a short one.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* "
      "2.49 Tw (the clocks were striking thirteen. He) Tj T* "
      "1.62 Tw (was a bright cold It day in April, and) Tj T* "
      "2.49 Tw (were the clocks striking thirteen. He) Tj T* 0 Tw (slipped in.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Justify);
  const std::string text = texts->texts()[0].text;
  for (std::string_view word : {"bright", "He", "April,"})
    for (std::string_view other : {"a", "brilliant"}) {
      TextWish wish{.new_text = text};
      wish.new_text.replace(text.find(word), word.size(), other);
      const auto rows = need(texts->set(wish)).rows;
      for (size_t i = 0; i + 1 < rows.size(); ++i)
        EXPECT_NEAR(rows[i].right, texts->texts()[0].box.x + texts->texts()[0].box.width, 1)
            << other << " for " << word << " in row " << i;
    }
}

TEST_F(EditPage, RaggedLinesThatEndAlikeStayRagged) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "(the and bright in slipped of a and prevent) Tj T* "
      "(through victory glass though april thirteen) Tj T* (clocks thirteen doors it) Tj "
      "0 -20 Td (The it and prevent it clocks glass of glass day) Tj T* "
      "(quickly a and april thirteen) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[1].alignment, Alignment::Left);
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "(through victory glass though april thirteen all) Tj T* (clocks thirteen doors it) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
  // One line of another text ends there, too.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "(clocks thirteen doors it) Tj 0 -30 Td (Striking victory was to of though were striking) Tj "
      "T* (doors it clocks thirteen) Tj ET");
  for (const auto& text : texts->texts()) EXPECT_EQ(text.alignment, Alignment::Left) << text.text;
  // An earlier change made room for a longer word in the second one.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "(through victory ) Tj -0.5625 Tw (glass though april thirteen and) Tj T* "
      "0 Tw (clocks thirteen doors it) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
  // Or in all but the first.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (The and bright in slipped of a and prevent) Tj T* -0.142857 Tw "
      "(striking though of to was victory striking were) Tj T* (victory of to striking were though "
      "striking was) Tj T* -0.541667 Tw (through victory glass "
      "though april thirteen and) Tj T* 0 Tw (clocks thirteen doors it) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
}

TEST_F(EditPage, WideLettersAndEqualEndsTellOfFullLines) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "102.26 Tz (through victory glass though april thirteen all) Tj T* 100 Tz (clocks thirteen "
      "doors it) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Justify);
  // Entries of two lines, the first of which has the usual gaps.
  open(
      "BT /F 10 Tf 20 300 Td (Striking though of to was victory striking were) Tj 10 -12 Td "
      "(clocks thirteen) Tj -10 -20 Td 0.7383 Tw (through victory glass though april thirteen all) "
      "Tj 10 -12 Td 0 Tw (doors it) Tj -10 -20 Td 0.9662 Tw (the and bright in slipped of a and "
      "prevented) Tj 10 -12 Td 0 Tw (and) Tj ET");
  for (const auto& text : texts->texts())
    EXPECT_EQ(text.alignment, Alignment::Justify) << text.text;
  // A full line goes on below, though the next one begins as it does.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "0.7383 Tw (through victory glass though april thirteen all) Tj T* 0 Tw (through victory "
      "glass doors it) Tj ET");
  EXPECT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts().at(0).text.find('\n'), std::string::npos);
}

TEST_F(EditPage, OneFullLineAmongShortOnesStaysFull) {
  open(
      "BT /F 8 Tf 10 TL 20 300 Td (What is a clock for?) Tj T* 2.5 Tw (It was a bright cold day in "
      "April, and all of the clocks) Tj T* 0 Tw (were striking thirteen.) Tj ET");
  const auto& text = texts->texts().at(0);
  EXPECT_EQ(text.text,
            "What is a clock for?\nIt was a bright cold day in April, and all of the clocks were "
            "striking thirteen.");
  EXPECT_EQ(text.alignment, Alignment::Justify);
}

TEST_F(EditPage, ANumberInASentenceBeginsNoItem) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day, as told in section) Tj T* "
      "(4.11.  The clocks were striking thirteen.) Tj ET");
  EXPECT_THAT(rows({.new_text = "It was a very bright cold day, as told in section 4.11. The "
                                "clocks were striking thirteen."}),
              ::testing::Contains(::testing::HasSubstr("section 4.11. ")));
}

TEST_F(EditPage, ColumnsAreTextsOfTheirOwn) {
  // Ragged, with narrow gaps between them, on common base lines.
  constexpr std::string_view left[] = {"The house is open on every",   "day of the week, and on",
                                       "Saturdays it stays open for",  "those who come late. Its",
                                       "garden is older than all the", "books in it, and the trees",
                                       "are older than the garden."};
  constexpr std::string_view right[] = {
      "Members pay nothing, but",   "they bring a book each year", "that somebody else may like.",
      "Guests are welcome when a",  "member comes with them, or",  "when they ask at the door",
      "and stay until the evening."};
  std::string content = "BT /F 10 Tf ";
  for (size_t i = 0; i < std::size(left); ++i)
    content += fmt::format("1 0 0 1 15 {0} Tm ({1}) Tj 1 0 0 1 152 {0} Tm ({2}) Tj ", 300 - 12 * i,
                           left[i], right[i]);
  open(content + "ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[0].text.substr(0, 30), "The house is open on every day");
  EXPECT_EQ(texts->texts()[1].text.substr(0, 30), "Members pay nothing, but they ");
}

TEST_F(EditPage, LabelsProgramsAndShortLinesStayApart) {
  open(
      "BT /M 8 Tf 1 0 0 1 27.2 360 Tm (\\\\name) Tj 1 0 0 1 12.8 348 Tm (\\\\surname) Tj "
      "/F 10 Tf 12 TL 1 0 0 1 55 360 Tm (What people call somebody who has been) Tj "
      "T* (known for a long time by most of the) Tj T* (others around, and also by many other) Tj "
      "T* (people.) Tj "
      "/M 8 Tf 10 TL 1 0 0 1 55 280 Tm (name = names[first] + rest;) Tj T* (all = name;) Tj "
      "/F 10 Tf 12 TL 1 0 0 1 55 200 Tm (First use: one) Tj T* (Second use: two) Tj ET");
  std::vector<std::string> all;
  for (const auto& text : texts->texts()) all.push_back(text.text);
  EXPECT_THAT(all,
              ::testing::UnorderedElementsAre(
                  "\\name", "\\surname",
                  "What people call somebody who has been known for a long time by most of the "
                  "others around, and also by many other people.",
                  "name = names[first] + rest;", "all = name;", "First use: one\nSecond use: two"));
}

TEST_F(EditPage, EntriesBelowEachOtherAreNoParagraph) {
  open(
      "BT /F 10 Tf 12 TL 1 0 0 1 20 380 Tm (linegrey) Tj T* (linethickness) Tj T* (magnify) Tj "
      "1 0 0 1 160 380 Tm (a name,) Tj T* (another name,) Tj T* (a number;) Tj T* (and a date) Tj "
      // Their bullets are something else to their font, and stand apart.
      "1 0 0 1 20 320 Tm (^) Tj 1 0 0 1 34 320 Tm (A very long item of a list) Tj "
      "1 0 0 1 20 302 Tm (^) Tj 1 0 0 1 34 302 Tm (and another that is as long) Tj "
      "1 0 0 1 20 284 Tm (^) Tj 1 0 0 1 34 284 Tm (and one more) Tj ET");
  for (const auto& text : texts->texts()) EXPECT_EQ(text.lines, 1u) << text.text;
  open("BT /M 10 Tf 12 TL 20 300 Td (0 1.000 1.024) Tj T* (1 0.539 0.716) Tj ET");
  for (const auto& text : texts->texts())
    EXPECT_EQ(text.text.find("1.024 1"), std::string::npos) << "the rows of a table";
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1 Tw 0.4 Tc (Power ) Tj 2 Tc (till) Tj 0.4 Tc ( second) Tj T* "
      "0 Tw 2 Tc (rline 8 0) Tj T* 1.2 Tc (rmove 4 2) Tj T* (rmove 2 1) Tj ET");
  EXPECT_EQ(texts->texts().size(), 4u) << "a program whose words are as wide as in another font";
}

TEST_F(EditPage, ParagraphsWhoseLastLinesAreFullAreNoEntries) {
  // With the same letters in all lines, and an indent as wide as "by ".
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (The house and two gardens by the water) Tj T* (and two gardens "
      "by the house the water) Tj T* (by the water the house and two gardens.) Tj 13.34 -12 Td "
      "(Two gardens and the house the water) Tj -13.34 -12 Td (the water by the house and two "
      "gardens) Tj T* (two gardens by the water and the house.) Tj 13.34 -12 Td (The water and the "
      "house two gardens) Tj -13.34 -12 Td (two gardens and the house by the water) Tj T* (the "
      "house by the water and two gardens.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 3u);
  for (const auto& text : texts->texts()) EXPECT_EQ(text.lines, 3u) << text.text;
}

TEST_F(EditPage, ParagraphsGoOnBelowAList) {
  open(
      "BT /F 10 Tf 12 TL 33 300 Td (\\225 an item) Tj T* (\\225 another one) Tj -1 -12 Td (The "
      "house and two gardens by the) Tj -12 -12 Td (water and two gardens by the house) Tj T* (and "
      "the house by the water.) Tj 12 -12 Td (The water and the house and two) Tj -12 -12 Td "
      "(gardens by the house.) Tj ET");
  std::vector<size_t> lines;
  for (const auto& text : texts->texts()) lines.push_back(text.lines);
  EXPECT_EQ(lines, (std::vector<size_t>{1, 1, 3, 2}));
}

TEST_F(EditPage, RowsAndItemsAreTextsOfTheirOwn) {
  const struct {
    std::string_view what, content, text;
  } cases[] = {
      {"the row of a table with amounts",
       "BT /F 10 Tf 12 TL 20 300 Td (Expand to the whole width) Tj T* (reduce to half of it) Tj "
       "1 0 0 1 160 300 Tm (1) Tj 1 0 0 1 180 300 Tm (2) Tj 1 0 0 1 160 288 Tm (3) Tj "
       "1 0 0 1 180 288 Tm (4) Tj ET",
       "reduce to half of it"},
      {"cells that stand closer than words, with a line of the table between them",
       "45.5 280 m 45.5 300 l S 45.5 300 m 45.5 320 l S "
       "BT /F 10 Tf 20 305 Td [(9999) -450 (a year)] TJ ET",
       "a year"},
      {"a word in a frame", "45 301 30 14 re S BT /F 10 Tf 20 305 Td [(9999) -450 (a year)] TJ ET",
       "9999 a year"},
      {"cells at the right edge of their columns, one of which goes on below",
       "BT /F 10 Tf 70.11 300 Td (Array) Tj 39.26 0 Td (All of the modes that are availa-) Tj "
       "70.02 -12 Td (ble in the house) Tj -109.28 -38 Td (Array) Tj 117.07 0 Td (Another mode) Tj "
       "-117.07 -50 Td (Array) Tj 134.87 0 Td (The mode) Tj ET",
       "All of the modes that are available in the house"},
      {"numbers side by side", "BT /F 10 Tf 20 300 Td (0.710) Tj 36 0 Td (25.285) Tj ET", "0.710"},
      {"an entry of an index",
       "BT /F 10 Tf 12 TL 20 300 Td (Representatives of all classes of graphs, 44) Tj T* "
       "(Representatives of no class of graphs, 45) Tj T* (representatives of other ones at all, "
       "46) Tj T* (representatives of these and others, 47) Tj ET",
       "representatives of other ones at all, 46"},
      {"a line with a raised sign",
       "BT /F 10 Tf 20 300 Td (The name of the C) Tj /F 7 Tf 83 4 Td (++) Tj /F 10 Tf 11 -4 Td "
       "(class) Tj 0 -12 Td (below) Tj ET",
       "The name of the C++ class"},
      {"an address below what it is for",
       "BT /F 10 Tf 12 TL 20 300 Td (All the details of the house and garden) Tj T* "
       "(https://example.org/house) Tj ET",
       "All the details of the house and garden\nhttps://example.org/house"},
      {"labels with a colon",
       "BT /F 10 Tf 12 TL 20 300 Td (Result value: the sum of the arguments) Tj T* (Result type: a "
       "number) Tj ET",
       "Result value: the sum of the arguments\nResult type: a number"},
      {"entries whose second lines are indented",
       "BT /M 8 Tf 20 300 Td (Synonym: the binding of a) Tj 20 -10 Td (longer name of one thing "
       "to) Tj -20 -10 Td (Synonym: the binding of one) Tj ET",
       "Synonym: the binding of one"},
      {"rows with names in front",
       "BT /F 10 Tf 12 TL 40 300 Td (I saw you starting for another) Tj T* "
       "(wonderful long way, and all of us) Tj T* (You were not alone on it, as I saw) Tj T* "
       "(from the old garden wall.) Tj T* (Nobody has seen you since, except) Tj T* (for those who "
       "never talk.) Tj 1 0 0 1 20 300 Tm (ab) Tj 1 0 0 1 20 276 Tm (cd) Tj "
       "1 0 0 1 20 252 Tm (ef) Tj ET",
       "You were not alone on it, as I saw from the old garden wall."},
      {"entries that end alike",
       "BT /F 10 Tf 12 TL 20 300 Td (determinant \\(matrix\\)) Tj T* (get the row \\(matrix\\)) Tj "
       "T* (set all of it \\(matrix\\)) Tj ET",
       "get the row (matrix)"},
      {"what is explained, below a blank line",
       "BT /F 10 Tf 40 300 Td (It does not have a print statement.) Tj -20 -21 Td (read function) "
       "Tj 20 -21 Td (It does not have a read function.) Tj ET",
       "read function"},
      {"a command in a sentence, with a hyphen of its own",
       "BT /F 10 Tf 12 TL 20 300 Td (You should always call this one by saying ) Tj /M 10 Tf "
       "(custom-) Tj T* (name) Tj /F 10 Tf ( and no more.) Tj ET",
       "You should always call this one by saying custom-name and no more."},
      {"diamonds in front of items",
       "BT /C 10 Tf 20 300 Td <2666> Tj /F 10 Tf 14 0 Td (The network, and all that is in it) Tj "
       "/C 10 Tf -14 -12 Td <2666> Tj /F 10 Tf 14 0 Td (the clocks, and all that they strike) Tj "
       "ET",
       "\u2666 The network, and all that is in it"},
      {"notes that count on",
       "BT /F 10 Tf 12 TL 20 300 Td (10The first page about all of it) Tj T* (11the second page "
       "about all of it) Tj ET",
       "10The first page about all of it"},
      {"notes with raised numbers",
       "BT /F 10 Tf 12 TL 20 300 Td (\\262The first page about all of it) Tj T* (\\263the second "
       "page about all of it) Tj ET",
       "\u00b2The first page about all of it"},
      {"names in another font in front of what they are",
       "BT /M 10 Tf 20 300 Td (garden) Tj /F 10 Tf 40 0 Td (where all of the trees are) Tj /M 10 "
       "Tf -40 -12 Td (gardenhouse) Tj /F 10 Tf 40 -12 Td (where nobody is at all) Tj ET",
       "garden where all of the trees are"},
      {"two rows with names of another font in front",
       "BT /M 8 Tf 20 300 Td (ab) Tj /F 10 Tf 60 0 Td (Visit all of the houses and their gardens) "
       "Tj /M 8 Tf -60 -12 Td (report) Tj /F 10 Tf 60 0 Td (Generate a list of all of these "
       "gardens) Tj ET",
       "Generate a list of all of these gardens"},
      {"full lines of a typewriter whose gaps meet",
       "BT /M 10 Tf 12 TL 2.8 Tw 20 300 Td (ab cde fg hij kl mno pq) Tj T* (cd efg hi jkl mn opq "
       "rs) Tj ET",
       "ab cde fg hij kl mno pq cd efg hi jkl mn opq rs"},
      {"cells of one width, with lines between them",
       "37 290 m 37 315 l S 59 290 m 59 315 l S 81 290 m 81 315 l S 103 290 m 103 315 l S 125 290 "
       "m 125 315 l S BT /M 10 Tf 20 300 Td (ab) Tj 22 0 Td (cd) Tj 22 0 Td (ef) Tj 22 0 Td "
       "(gh) Tj 22 0 Td (ij) Tj 22 0 Td (kl) Tj ET",
       "ef"},
      {"a sentence whose two lines are far apart",
       "BT /F 10 Tf 20 300 Td (It was a bright cold day in April, and the clocks were there) Tj 0 "
       "-21 Td (all of the time.) Tj ET",
       "It was a bright cold day in April, and the clocks were there all of the time."},
      {"formulas in the rows of a table",
       "BT /F 10 Tf 20 300 Td (First) Tj 70 0 Td (z = a + b - c + d + e - f + g - h + i) Tj -70 "
       "-12 Td (And then) Tj 70 0 Td (the sum of z) Tj ET",
       "the sum of z"},
      {"short pieces of words in a narrow cell",
       "BT /F 10 Tf 12 TL 20 300 Td (It is) Tj T* (pro-) Tj T* (hib-) Tj T* (ited) Tj ET",
       "It is prohibited"},
      {"a quotation mark from a font of its own",
       "BT /M 10 Tf 20 300 Td (use ) Tj /Q 10 Tf (') Tj /M 10 Tf (all) Tj /Q 10 Tf (') Tj ET",
       "use 'all'"},
      {"a fraction below a sentence",
       "BT /F 10 Tf 20 300 Td (It was the same in the direction of v:) Tj 77.2 -15 Td (v) Tj -1.1 "
       "-15 Td (w) Tj ET 95 281 m 104.5 281 l S",
       "It was the same in the direction of v:"},
      {"two sentences farther apart than other lines",
       "BT /F 10 Tf 20 300 Td (It saves the name of this in the macro.) Tj 0 -17 Td (Example:) Tj "
       "0 53 Td (It was a bright cold day in April, and) Tj 0 -12 Td (the clocks were striking "
       "thirteen.) Tj ET",
       "It saves the name of this in the macro."},
      {"dots in a program",
       "BT /M 8 Tf 20 300 Td (The value of it remains valid: 48\\).) Tj 8 -10 Td (. . . . . . .) "
       "Tj ET",
       "The value of it remains valid: 48)."},
      {"a name that an arrow with a hook divides",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and my) Tj /C 7 Tf <2190> "
       "Tj /T 7 Tf (\\016) Tj /F 10 Tf T* (Name was on the list of all the others there.) Tj ET",
       "It was a bright cold day in April, and myName was on the list of all the others there."},
      {"ligatures of an embedded font", "BT /T 10 Tf 20 300 Td (of\\016ce) Tj ET", "of\ufffdce"},
      {"a label in a font of its own",
       "BT /F 10 Tf 20 300 Td (The value that all of them take) Tj /M 10 Tf 0 -16 Td (See also:) "
       "Tj /F 10 Tf 60 0 Td (the other ones that are here) Tj ET",
       "The value that all of them take\nSee also: the other ones that are here"},
      {"references that hang out",
       "BT /F 10 Tf 20 300 Td (Able, A. It was a bright cold day in April, and) Tj 12 -12 Td (the "
       "clocks.) Tj -12 -12 Td (Baker, B. They were striking thirteen in April,) Tj 12 -12 Td (as "
       "well.) Tj ET",
       "Able, A. It was a bright cold day in April, and the clocks."},
      {"the short last line of a program",
       "BT /M 8 Tf 20 300 Td (name = names[first] + rest[1];) Tj 10 -10 Td (end \\)) Tj ET",
       "name = names[first] + rest[1];"},
      {"the heading below a list",
       "BT /F 10 Tf 32 300 Td (\\225 of the house and the garden) Tj -12 -12 Td (Other things that "
       "are here) Tj ET",
       "Other things that are here"},
      {"a list inside of an item",
       "BT /F 10 Tf 20 300 Td (\\226 The house is open on every day, except:) Tj 20 -12 Td "
       "(\\225 on the other days) Tj ET",
       "\u2022 on the other days"},
      {"items behind bullets that were drawn",
       "10 302 m 10 304 14 304 14 302 c 14 300 10 300 10 302 c f "
       "10 278 m 10 280 14 280 14 278 c 14 276 10 276 10 278 c f "
       "BT /F 10 Tf 12 TL 20 300 Td (Additional words in the first item) Tj T* (of the list) Tj T* "
       "(Additional words in the second) Tj ET",
       "Additional words in the first item of the list"},
      {"a font that calls its hyphen a soft one", "BT /F 10 Tf 20 300 Td (a well\\255known) Tj ET",
       "a well-known"},
      {"bullets that touch their items",
       "BT /F 10 Tf 12 TL 20 300 Td (\\225You - the one who reads all of the books) Tj T* (and "
       "writes) Tj T* (\\225We - all of the others who only write them) Tj ET",
       "\u2022You - the one who reads all of the books and writes"},
      {"texts beside circles to tick",
       "8 303 m 8 309 16 309 16 303 c 16 297 8 297 8 303 c S "
       "8 289 m 8 295 16 295 16 289 c 16 283 8 283 8 289 c S "
       "BT /F 10 Tf 14 TL 20 300 Td (unheated garden) Tj T* (heated garden) Tj ET",
       "unheated garden\nheated garden"},
      {"a bracket apart from its line of a program",
       "BT /M 10 Tf 20 300 Td [(while \\(a\\)) -600 ({)] TJ 24 -9.9 Td (print a;) Tj ET",
       "while (a) {"},
      {"two lines of a program in another font",
       "BT /F 10 Tf 12 TL 20 300 Td (Number all[],) Tj T* (number rest\\);) Tj ET",
       "Number all[],\nnumber rest);"},
      {"a command that goes on below",
       "BT /M 10 Tf 12 TL 20 300 Td (run -a one -b two \\\\) Tj T* (-c three) Tj ET", "-c three"},
      {"lines that differ in their numbers",
       "BT /M 10 Tf 12 TL 20 300 Td (Part 1: garden/house1) Tj T* (Part 2: garden/house2) Tj ET",
       "Part 2: garden/house2"},
      {"what a function does, below its arguments",
       "BT /F 10 Tf 20 300 Td (int name_of_it \\( int first, int second,) Tj 35 -12 Td (int third, "
       "int fourth, int fifth \\)) Tj -20 -12 Td (This function returns its name, and) Tj -15 -12 "
       "Td (all of the others, too.) Tj ET",
       "This function returns its name, and all of the others, too."},
      {"two rows of equations",
       "BT /F 10 Tf 20 300 Td (P1 : DistanceToIn \\(p1,v\\) = 0, \\(normal,v\\) = 0) Tj 19.45 -12 "
       "Td (DistanceToUs \\(p1,v\\) = 0, \\(normal,v\\) = 0) Tj ET",
       "DistanceToUs (p1,v) = 0, (normal,v) = 0"},
      {"the address of an institute with a long name",
       "BT /F 10 Tf 12 TL 20 300 Td (Department of Houses, Gardens and Other Statistics) Tj T* "
       "(University of the Town) Tj T* (Garden Street 1) Tj T* (1020 Wien, Austria) Tj ET",
       "University of the Town"},
      {"a note in small letters, beside the number of the page",
       "BT /F 8 Tf 20 300 Td (All of the names are those of) Tj /F 10 Tf 107.6 0 Td (4) Tj /F 8 Tf "
       "-107.6 -10 Td (the people there.) Tj ET",
       "All of the names are those of the people there."},
      {"names above what is said about them, with an indent",
       "BT /F 10 Tf 20 300 Td (house) Tj 21 -12 Td (open, old, with trees and many lamps) Tj -21 "
       "-12 Td (garden) Tj 21 -12 Td (open, old) Tj -21 -12 Td (lamp) Tj 21 -12 Td (new, old) Tj "
       "-21 -12 Td (lake) Tj 21 -12 Td (old) Tj ET",
       "open, old, with trees and many lamps\ngarden"},
      {"a date below a title",
       "BT /F 10 Tf 60 300 Td (All of the Houses and Their Gardens) Tj 58.9 -12 Td (June 2014) Tj "
       "ET",
       "All of the Houses and Their Gardens\nJune 2014"},
      {"functions of one name in another font",
       "BT /F 10 Tf 12 TL 20 300 Td (int my_house_open\\(house it, int door\\)) Tj T* (int "
       "my_house_shut\\(house it, int door\\)) Tj ET",
       "int my_house_open(house it, int door)\nint my_house_shut(house it, int door)"},
      {"a command below the sentence that tells of it",
       "BT /M 10 Tf 35 300 Td (house) Tj /F 10 Tf ( has many other rooms; to see them, call) Tj /M "
       "10 Tf 15 -12 Td (./house --all-of-the-rooms-that-it-has) Tj /F 10 Tf -30 -30 Td (There are "
       "others as well, and some of them are) Tj ET",
       "./house --all-of-the-rooms-that-it-has"},
      {"a sentence that ends before the edge of full lines",
       "BT /F 10 Tf 12 TL 2.76 Tw 20 300 Td (It was a bright cold day in April, and) Tj T* 5.32 Tw "
       "(the clocks were striking thirteen on) Tj T* 0 Tw (this day, as on all the other days.) Tj "
       "T* 5.17 Tw (Nobody went out of the old house) Tj T* 4.59 Tw (to look for them, nor for any "
       "other) Tj T* 0 Tw (thing.) Tj ET",
       "It was a bright cold day in April, and the clocks were striking thirteen on this day, as "
       "on all the other days.\nNobody went out of the old house to look for them, nor for any "
       "other thing."},
      {"sentences that fill their lines",
       "BT /F 10 Tf 12 TL 20 300 Td (The old dog saw the cat on a bright day here.) Tj T* (The "
       "old cat saw the dog on a bright day here.) Tj T* (Nobody came.) Tj ET",
       "The old dog saw the cat on a bright day here. The old cat saw the dog on a bright day "
       "here. Nobody came."},
      {"a note behind its star",
       "BT /F 8 Tf 20 300 Td (The garden of the house is open on all days,) Tj 0 -10 Td (and so is "
       "the house.) Tj /F 7 Tf -11 3.5 Td (*1) Tj ET",
       "and so is the house."},
      {"a figure far below its line",
       "BT /F 10 Tf 20 300 Td (The garden f) Tj /F 8 Tf 57 -4 Td (n) Tj /F 10 Tf 7 4 Td (is "
       "open) Tj ET",
       "The garden fn is open"},
      {"the star behind a name", "BT /F 12 Tf 20 300 Td (A. Able) Tj /F 8 Tf 43 4 Td (*) Tj ET",
       "A. Able *"},
      {"a cell of a table that is open at the right",
       "10 314 m 150 314 l 10 286 m 150 286 l 60 286 m 60 314 l S BT /F 10 Tf 12 TL 15 298 Td "
       "(Apples) Tj 1 0 0 1 65 304 Tm (The red ones of) Tj T* (the garden) Tj ET",
       "The red ones of the garden"},
      {"the first line of the next column",
       "BT /F 10 Tf 12 TL 20 300 Td (The dog saw all of the cats) Tj T* (The cat saw all of the "
       "dogs) Tj T* (The god saw all of the cats) Tj T* (The act saw all of the dogs) Tj 165 0 Td "
       "(It was taken from the house) Tj ET",
       "It was taken from the house"},
      {"the rest of a divided word, in the middle below lines of one length",
       "BT /F 10 Tf 85.24 300 Td (It was a bright cold day in the) Tj -0.55 -12 Td (month of "
       "April, and the clocks) Tj -0.55 -12 Td (were striking for the interpola-) Tj 57.80 -12 Td "
       "(tion) Tj ET",
       "It was a bright cold day in the month of April, and the clocks were striking for the "
       "interpolation"},
      {"ragged lines that end where all of them look best",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the clocks were) Tj T* "
       "(striking thirteen, for all of the people who were in) Tj T* (it and for others that had "
       "come from farther than) Tj T* (he had been in the whole of his life, which led) Tj T* "
       "(away from here and from all that he had known in) Tj T* (those years.) Tj ET",
       "It was a bright cold day in April, and the clocks were striking thirteen, for all of the "
       "people who were in it and for others that had come from farther than he had been in the "
       "whole of his life, which led away from here and from all that he had known in those "
       "years."},
      {"a sign that ends a line, and was written",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and\\n) Tj T* (the clocks) "
       "Tj ET",
       "It was a bright cold day in April, and the clocks"},
      {"times in cells that are nearly full",
       "BT /F 10 Tf 20 300 Td (The house is open) Tj 0 -12 Td (11:00) Tj 28.5 0 Td (12:00) Tj ET",
       "11:00"},
      {"a name and its values in cells without lines",
       "BT /F 10 Tf 20 300 Td (All of it here) Tj 0 -12 Td (Column Widths) Tj 76 0 Td (12 in) Tj "
       "60 0 Td (2 in) Tj ET",
       "Column Widths"},
      {"a cell that cuts its text off, and the next one",
       "q 18 280 60 40 re W n BT /F 10 Tf 20 300 Td (All the garden) Tj ET Q "
       "q 78 280 60 40 re W n BT /F 10 Tf 80 300 Td (houses) Tj ET Q",
       "All the garden"},
      {"cells with frames that nobody sees",
       "q 18 280 53.4 40 re W n BT /F 10 Tf 20 300 Td (The garden) Tj ET Q "
       "q 71.4 280 60 40 re W n BT /F 10 Tf 73.5 300 Td (houses) Tj ET Q",
       "The garden"},
      {"two rows of a table, whose labels look the same",
       "BT /M 8 Tf 1 0 0 1 20 300 Tm (.old) Tj 1 0 0 1 60 300 Tm (All of the gardens, and the old "
       "houses \\(8\\)) Tj 1 0 0 1 20 291 Tm (.houses) Tj 1 0 0 1 60 291 Tm (Houses only, all of "
       "these \\(16\\)) Tj 1 0 0 1 20 282 Tm (.new) Tj 1 0 0 1 60 282 Tm (Others) Tj ET",
       "Houses only, all of these (16)"},
      {"two rows of a list, below one whose number and text are one",
       "BT /M 8 Tf 1 0 0 1 20 300 Tm (// 0x20  all of the gardens, with trees) Tj 1 0 0 1 20 291 "
       "Tm (// 0x40) Tj 1 0 0 1 63.2 291 Tm (the old houses of the town, and) Tj 1 0 0 1 20 282 Tm "
       "(// 0x80) Tj 1 0 0 1 63.2 282 Tm (large ones) Tj ET",
       "large ones"},
      {"half of a word that stands before another hyphen, too",
       "BT /F 10 Tf 12 TL 4.209 Tw 20 300 Td (All that is involved in excitation-) Tj T* 6.902 Tw "
       "(contraction, and excitation-things) Tj T* 1.1 Tw (are all of them in it, and others too) "
       "Tj T* 0 Tw (as well.) Tj ET",
       "All that is involved in excitation-contraction, and excitation-things are all of them in "
       "it, and others too as well."},
      {"a paragraph with an indent of its own behind the last item",
       "BT /F 10 Tf 12 TL 30 300 Td (1. All of the houses) Tj T* (2. All of the gardens) Tj -2 -12 "
       "Td (It was a bright cold day in April, and the clocks) Tj -8 -12 Td (were striking "
       "thirteen for all of the people) Tj ET",
       "2. All of the gardens"},
      {"a full line of a cell, and a longer text below the table",
       "18 280 m 18 312 l S 110 280 m 110 312 l S 18 280 m 110 280 l S BT /F 10 Tf 20 300 Td (All "
       "of the houses) Tj 0 -12 Td (and the gardens) Tj 2 -40 Td (It was a bright cold day) Tj ET",
       "All of the houses and the gardens"},
      {"an option whose hyphens end a line",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day, and --all was on, and so was --) Tj "
       "T* (old-house in it and in the garden.) Tj ET",
       "It was a bright cold day, and --all was on, and so was --old-house in it and in the "
       "garden."},
      {"a title with a tab in it, and one line below both words",
       "20 298 m 108.35 298 l S BT /F 10 Tf 20 300 Td (Houses) Tj 50 0 Td (Gardens) Tj ET",
       "Houses Gardens"},
      {"a paragraph behind one that has a single line, both indented",
       "BT /F 10 Tf 12 TL 32 300 Td (It was a bright cold day in it.) Tj T* (The clocks of all the "
       "houses in the garden) Tj -12 -12 Td (were striking.) Tj ET",
       "The clocks of all the houses in the garden were striking."},
      {"an item of another list below the last one of an inner list",
       "BT /F 10 Tf 40 300 Td (The houses in the garden) Tj -20 -12 Td (The clocks) Tj ET "
       "33 302 3 3 re f 13 290 3 3 re f",
       "The houses in the garden"},
      {"a paragraph that is narrower than the texts around it",
       "BT /F 10 Tf 12 TL 20 340 Td (It was a bright cold day in April, and the clocks were "
       "striking) Tj 0 -40 Td (It was a bright cold day) Tj T* (in April, and all of the) Tj T* "
       "(clocks in the garden of) Tj T* (the house were striking) Tj T* (thirteen.) Tj ET",
       "It was a bright cold day in April, and all of the clocks in the garden of the house were "
       "striking thirteen."},
      {"a short last line with a text beside it, behind a word that is divided",
       "BT /F 10 Tf 17 TL 20 340 Td (It was a bright cold day in April, and all of the gar-) Tj T* "
       "(den was quiet.) Tj 130 0 Td (The lamps were) Tj ET",
       "It was a bright cold day in April, and all of the garden was quiet."},
      {"a paragraph that has a text only beside its first line",
       "BT /F 10 Tf 12 TL 150 340 Td (Clocks) Tj -130 0 Td (It was a bright cold day) Tj T* (in "
       "April, and all of the) Tj T* (clocks were striking.) Tj ET",
       "It was a bright cold day in April, and all of the clocks were striking."},
      {"a line that a formula pushes further down",
       "BT /F 10 Tf 12 TL 20 340 Td (It was a bright cold day in April, and all of its old clocks) "
       "Tj T* (in the garden of the house were striking, one beside the) Tj 0 -15 Td (other one "
       "there.) Tj ET",
       "It was a bright cold day in April, and all of its old clocks in the garden of the house "
       "were striking, one beside the other one there."},
      {"rows with grounds of their own",
       "0.9 g 10 298 200 12 re f 0 g BT /F 10 Tf 12 TL 20 301 Td (Keep all of the clocks in it) Tj "
       "T* (and see to them at once) Tj ET",
       "and see to them at once"},
      {"an item that belongs to the list outside",
       "BT /F 10 Tf 34 300 Td (8. The clocks of the houses in the garden) Tj -14 -12 Td (7. The "
       "lamps) Tj ET",
       "7. The lamps"},
      {"the second line of a heading, with a word in another size",
       "BT /F 10 Tf 20 300 Td (6) Tj 15 0 Td (The clocks of all the houses in the gar-) Tj 0 -12 "
       "Td (den with) Tj /M 6 Tf 45 0 Td (LAMPS) Tj ET",
       "The clocks of all the houses in the garden with"},
      {"two lines of a title that had room for more",
       "BT /F 10 Tf 12 TL 20 340 Td (All of the Clocks by Yonder) Tj T* (Second Part) Tj ET",
       "All of the Clocks by Yonder\nSecond Part"},
      {"a label of three lines in the middle, two of which are equally long",
       "BT /F 10 Tf 50 340 Td (Water) Tj 0 -12 Td (lamps) Tj -12.50 -12 Td (everywhere) Tj ET",
       "Water lamps everywhere"},
      {"two lines that end alike, each with its own remark",
       "BT /F 10 Tf 12 TL 40 340 Td (Clocks striking \\(thirteen or more in the day and night\\)) "
       "Tj T* (Lamps burning \\(all of the time, in and out of the house\\)) Tj ET",
       "Clocks striking (thirteen or more in the day and night)\nLamps burning (all of the time, "
       "in and out of the house)"},
      {"items whose bullets are called blanks",
       "BT /W 10 Tf 20 340 Td ( ) Tj /F 10 Tf 14 0 Td (The clocks of the houses in the garden) Tj "
       "/W 10 Tf -14 -12 Td ( ) Tj /F 10 Tf 14 0 Td (The lamps of all) Tj ET",
       "The lamps of all"},
      {"a long title in the contents, with two dots only",
       "BT /F 10 Tf 12 TL 20 340 Td (How do the clocks of all houses strike? . . 76) Tj T* (Why do "
       "the lamps in the garden burn? . . . 77) Tj ET",
       "Why do the lamps in the garden burn? . . . 77"},
      {"two people and their addresses",
       "BT /F 10 Tf 20 340 Td (Winston Able \\(able@example.org\\)) Tj 8 -12 Td (Ada Baker "
       "\\(ada@example.org\\)) Tj ET",
       "Winston Able (able@example.org)\nAda Baker (ada@example.org)"},
      {"comments of a program",
       "BT /M 7 Tf 8 TL 20 300 Td ([guest]) Tj T* (; Note that the name is special here. When the "
       "code) Tj T* (; tries to find out if a call is allowed, it will) Tj T* (; look for a user "
       "by the name that it was given.) Tj ET",
       "; tries to find out if a call is allowed, it will"},
      {"two blanks behind a sentence of a full line",
       "BT /F 10 Tf 12 TL 5 Tw 20 300 Td (registers of those houses.  In such a day, the) Tj T* "
       "(registers of those houses:  In such a day, all) Tj ET",
       "registers of those houses. In such a day, the\nregisters of those houses: In such a day, "
       "all"},
      {"a row of titles below the name of a file",
       "BT /F 8 Tf 20 300 Td (C:/house/garden/water/mountain/river_prices.doc) Tj 0 -9.6 Td "
       "(Prices of the garden and water        File Format) Tj 190 0 Td (Version 1) Tj 50 0 Td "
       "(May) Tj ET",
       "C:/house/garden/water/mountain/river_prices.doc"},
      {"rows of several lines behind their names",
       "BT /F 10 Tf 12 TL 20 340 Td (clocks) Tj 0 -36 Td (lamps) Tj 0 -24 Td (the trees) Tj 80 60 "
       "Td (all of the clocks that strike thirteen in the) Tj T* (house and its garden, each of "
       "them at another) Tj T* (time of the day) Tj T* (the lamps that burn all night in front of "
       "the) Tj T* (house by the water) Tj T* (a few trees) Tj ET",
       "the lamps that burn all night in front of the house by the water"},
      {"texts whose names stand between them",
       "BT /M 8 Tf 20 340 Td (Context) Tj /F 10 Tf 30 -12 Td (the clocks in the house, the garden, "
       "and all lamps) Tj /M 8 Tf -30 -10 Td (House) Tj /F 10 Tf 30 -12 Td (by_the_water) Tj ET",
       "by_the_water"},
      {"two blanks in a line of a typewriter",
       "BT /M 8 Tf 10 TL 20 340 Td (The House, 59 Garden Place - Water 330, Town, MA  02111-1307, "
       "X.) Tj ET",
       "The House, 59 Garden Place - Water 330, Town, MA 02111-1307, X."},
      {"titles close together, over narrow columns",
       "BT /F 10 Tf 20 340 Td (Inner edge) Tj 58 0 Td (Outer edge) Tj -36.9 -14 Td (1) Tj 59.1 0 "
       "Td "
       "(2) Tj ET",
       "Outer edge"},
      {"a letter in the column before, with its row behind it",
       "BT /F 10 Tf 12 TL 60 340 Td (The address of the house in the garden \\(W\\)) Tj -25 -12 Td "
       "(b) Tj 25 0 Td "
       "(15 or more) Tj ET",
       "b"},
      {"two commands behind prompts",
       "BT /M 5 Tf 6 TL 51 340 Td (> clocks2 = "
       "allTheClocks\\(inTheGarden\\(OfTheHouse\\(April\\)\\), thirteen\\)) Tj T* (> "
       "count\\(clocks\\)) Tj ET",
       "> count(clocks)"},
      {"items whose numbers stand in brackets, with an indent",
       "BT /F 10 Tf 12 TL 20 300 Td (When the house is missing from the garden,) Tj 8 -12 Td "
       "(\\(1\\) if it has no door, the mill will be taken; but) Tj T* (\\(2\\) if it has a yellow "
       "door, the mill has to be) Tj -8 -12 Td (taken as well.) Tj ET",
       "(1) if it has no door, the mill will be taken; but"},
      {"between a label and a number",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (ab cd) Tj 1 0 0 1 80 300 Tm (the house by the river and) Tj "
       "1 0 0 1 240 300 Tm (32) Tj 1 0 0 1 20 288 Tm (ab ef) Tj 1 0 0 1 80 288 Tm (the road to the "
       "garden, the) Tj 1 0 0 1 240 288 Tm (33) Tj 1 0 0 1 20 276 Tm (ab gh) Tj 1 0 0 1 80 276 Tm "
       "(water of all the mountains) Tj 1 0 0 1 240 276 Tm (35) Tj 1 0 0 1 20 264 Tm (ab ij) Tj "
       "1 0 0 1 80 264 Tm (the letters of the morning) Tj 1 0 0 1 240 264 Tm (36) Tj "
       "1 0 0 1 20 252 Tm (ab kl) Tj 1 0 0 1 80 252 Tm (a number of large answers) Tj "
       "1 0 0 1 240 252 Tm (37) Tj ET",
       "the road to the garden, the"},
  };
  for (const auto& it : cases) {
    open(it.content);
    std::vector<std::string> all;
    for (const auto& text : texts->texts()) all.push_back(text.text);
    EXPECT_THAT(all, ::testing::Contains(it.text)) << it.what;
  }
}

TEST_F(EditPage, TitlePagesEndAtTheRight) {
  const auto stands_at_right = [&] {
    return std::ranges::all_of(texts->texts(), [](const EditablePage::Text& text) {
      return text.alignment == Alignment::Right;
    });
  };
  open(
      "BT /F 12 Tf 34.5 300 Td (All of the houses and the gardens that we saw) Tj 22.0 -16 Td "
      "(around the old town of England, and more) Tj ET");
  EXPECT_EQ(texts->texts().size(), 1u);
  EXPECT_TRUE(stands_at_right());
  open(
      "BT /F 14 Tf 1 0 0 1 191.4 380 Tm (The gardens) Tj 1 0 0 1 220.9 300 Tm (A. Able) Tj "
      "1 0 0 1 238.9 100 Tm (2016) Tj ET");
  EXPECT_TRUE(stands_at_right());
}

TEST_F(EditPage, LinesAtTheRightGoOnAsWideAsTheOthers) {
  open(
      "BT /F 10 Tf 150.49 300 Td (An open source font) Tj 48.38 -12 Td (by a man) Tj "
      "-11.11 -12 Td (from a town) Tj ET");
  const std::string text =
      texts->texts()[0].text + " that nobody has seen since the old days, when it was";
  EXPECT_THAT(rows({.new_text = text}),
              ElementsAre("150 100 An open source font ", "199 112 by a man",
                          "168 124 from a town that ", "164 136 nobody has seen ",
                          "157 148 since the old days, ", "188 160 when it was"));
}

TEST_F(EditPage, CompoundsGoOnBelowBehindTheirHyphen) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td .872 Tw (All of the houses and then) Tj T* 4.988 Tw (all of the "
      "gardens in it) Tj T* 6.515 Tw (is an old town, where) Tj T* 2.565 Tw (open-handedly done. "
      "It is) Tj T* 0 Tw (so.) Tj ET");
  std::string text = texts->texts()[0].text;
  text.replace(text.find(" where"), 6, "");
  EXPECT_THAT(rows({.new_text = text}),
              ElementsAre("20 100 All of the houses and then ", "20 112 all of the gardens in it ",
                          "20 124 is an old town, open-", "20 136 handedly done. It is so."));
  // So do addresses and names of files behind their parts.
  for (const auto& [first, second] :
       {std::pair{"http://", "www.a.org"}, std::pair{"/opt/park/", "new"}}) {
    std::string other = text;
    other.replace(other.find("open-handedly"), 13, std::string(first) + second);
    EXPECT_EQ(rows({.new_text = other}).at(2), fmt::format("20 124 is an old town, {}", first));
  }
  // All gaps of its line stay alike.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 6.515 Tw (is an old town, where) Tj T* 2.565 Tw (open-handedly "
      "done. It is) Tj T* 4.988 Tw (all of the gardens in it) Tj T* .872 Tw (All of the houses and "
      "then) Tj T* 0 Tw (so.) Tj ET");
  text = texts->texts()[0].text;
  text.replace(text.find(" where"), 6, "");
  EXPECT_EQ(places(texts->texts()[0].text, text), "20 is 37 an 58 old 81 town, 114 open-");
}

TEST_F(EditPage, FullLinesDivideWordsWhereOthersDo) {
  // The dictionary of hyphen-en-us tells how.
  const auto open_page = [&](std::string_view end) {
    open(
        fmt::format("BT /F 10 Tf 12 TL 20 300 Td .872 Tw (All of the houses and then) Tj T* 4.988 "
                    "Tw (all of the gardens in it) Tj T* 6.515 Tw (is an old town, where) Tj T* "
                    "2.565 Tw (information for it is) Tj T* {} Tj ET",
                    end));
    std::string text = texts->texts()[0].text;
    return text.replace(text.find(" where"), 6, "");
  };
  const std::string text = open_page("2.7 Tw (with that of the gar-) Tj T* 0 Tw (dens.)");
  EXPECT_THAT(rows({.new_text = text}), ::testing::Contains("20 124 is an old town, informa"));
  EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, {.new_text = text}}), "");
  EXPECT_EQ(texts->texts()[0].text, text);
  // Names in typewriter letters are whole.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td .872 Tw (All of the houses and then) Tj T* 4.292 Tw (is an old "
      "day, wherever) Tj T* 9.458 Tw /M 9 Tf (information) Tj /F 10 Tf ( for it is) Tj T* 2.7 Tw "
      "(with that of the gar-) Tj T* 0 Tw (dens.) Tj ET");
  std::string with_name = texts->texts()[0].text;
  with_name.replace(with_name.find(" wherever"), 9, "");
  EXPECT_THAT(rows({.new_text = with_name}), ::testing::Contains("20 112 is an old day, "));
  // No other word of this page is divided.
  EXPECT_THAT(rows({.new_text = open_page("0 Tw (with that.)")}),
              ::testing::Contains("20 124 is an old town, "));
}

TEST_F(EditPage, TitlesOfSlidesBeginAtTheLeft) {
  // Both have one middle.
  open(
      "BT /F 14 Tf 15 380 Td (All the gardens) Tj /F 10 Tf 14.17 -40 Td (of the old town) Tj "
      "ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
}

TEST_F(EditPage, LongerTitlesInTheContentsTakeTheRoomOfDots) {
  open("BT /F 10 Tf 20 300 Td 0 0 1 rg (Trees) Tj 0 g 35 0 Td (. . . . . . . . . . . . 17) Tj ET");
  const std::string dots = " . . . . . . . . . . . . 17";
  const auto row = need(texts->set({.new_text = "Trees and more" + dots})).rows.at(0);
  EXPECT_EQ(row.drawn[6].text, U"n");
  EXPECT_EQ(row.drawn[6].colour, row.drawn[0].colour);
  EXPECT_NEAR(row.letters[5].x - row.letters[4].right, 2.8, 0.1);
}

TEST_F(EditPage, ANewTitleInTheContentsBeginsWhereTheOldOneDid) {
  open("BT /F 10 Tf 20 300 Td (7. Trees) Tj 45 0 Td (. . . . . . . . . . . . 17) Tj ET");
  const auto row = need(texts->set({.new_text = "7. Gardens"})).rows.at(0);
  EXPECT_LT(row.letters.back().right, 80);
  // The number of the page stays where it is.
  const auto last = need(texts->set({.new_text = "7. Trees 17"})).rows.at(0).letters.back();
  EXPECT_NEAR(last.right, texts->texts().at(0).box.x + texts->texts().at(0).box.width, 0.1);
}

TEST_F(EditPage, AccentsAreOneWithTheirLetters) {
  // Drawn first, as many programs do.
  open("BT /F 10 Tf 20 300 Td [(all f\\250) 333 (ur it)] TJ ET");
  EXPECT_EQ(texts->texts().at(0).text, "all fu\u0308r it");
  EXPECT_NE(apply(ReplaceWord{key(), "fu", "of"}), "") << "no part of the word";
  EXPECT_EQ(apply(ReplaceWord{key(), "für", "of"}), "");
  EXPECT_EQ(texts->texts().at(0).text, "all of it");
}

TEST_F(EditPage, QuotedWordsKeepTheirFigures) {
  open("BT /F 10 Tf 20 300 Td (all of H) Tj /F 7 Tf -2 Ts (2) Tj /F 10 Tf 0 Ts (O, here) Tj ET");
  const auto row = need(texts->set({.new_text = "all of “H2O”, here"})).rows.at(0);
  EXPECT_EQ(row.drawn[7].text, U"2");
  EXPECT_NEAR(row.drawn[7].size, 7, 0.1);
  // A circle and its letter are one sign.
  open("BT /F 8 Tf 23 300 Td (c) Tj /C 10 Tf -3.5 0 Td <25ef> Tj /F 10 Tf 13 0 Td (2004) Tj ET");
  EXPECT_EQ(texts->texts().size(), 1u);
}

TEST_F(EditPage, WhatWasCutOffStaysUnseen) {
  open("q 10 10 100 100 re W n BT /F 10 Tf 20 300 Td (a note of the printer) Tj ET Q");
  EXPECT_EQ(texts->texts().at(0).lock, EditablePage::Text::Lock::Hidden);
}

TEST_F(EditPage, CellsGoOnCuttingTheirTextsOff) {
  open("q 10 290 80 20 re W n BT /F 10 Tf 20 300 Td (All of the houses and the gardens) Tj ET Q");
  const std::string before = texts->texts().at(0).text;
  EXPECT_NE(apply(ChangeText{key(), before, {.new_text = before + " too"}}), "") << "out of sight";
}

TEST_F(EditPage, CellsOfASheetWithoutLinesAreTextsOfTheirOwn) {
  // An amount that ends where the next column nearly begins, a name, and a long note.
  constexpr std::string_view rows[][3] = {
      {"14.80", "Anna Lee", "All of the clocks were striking in the garden"},
      {"7.25", "Bela", "Paid"},
      {"114.00", "Carol", "See the letter"},
      {"9.10", "Dora Fox", "All of the lamps were burning in the garden too"},
      {"3.00", "Eve", "for the house"}};
  std::string content = "BT /F 10 Tf ";
  std::vector<std::string> cells;
  for (size_t i = 0; i < std::size(rows); ++i) {
    const double digits = 5.56 * static_cast<double>(rows[i][0].size() - 1) + 2.78;
    const size_t y = 300 - 12 * i;
    content += fmt::format("1 0 0 1 {:.2f} {} Tm ({}) Tj ", 50 - digits, y, rows[i][0]);
    content += fmt::format("1 0 0 1 52 {} Tm ({}) Tj ", y, rows[i][1]);
    content += fmt::format("1 0 0 1 95 {} Tm ({}) Tj ", y, rows[i][2]);
    cells.insert(cells.end(), std::begin(rows[i]), std::end(rows[i]));
  }
  open(content + "ET");
  std::vector<std::string> all;
  for (const auto& text : texts->texts()) all.push_back(text.text);
  EXPECT_THAT(all, ::testing::UnorderedElementsAreArray(cells));
}

TEST_F(EditPage, ItemsWithTheirNumbersAtTheRightGrowBehindThem) {
  open(
      "BT /F 10 Tf 44.44 300 Td (I. lamp) Tj -2.78 -12 Td (II. lamp) Tj -2.78 -12 Td (III. lamp) "
      "Tj ET");
  EXPECT_EQ(places("II. lamp", "II. gardens"), "42 II. 53 gardens");
}

TEST_F(EditPage, CellsOfSeveralLinesStayOutOfTheNextColumn) {
  // Its first line has nothing beside it.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (the lamps at) Tj T* (the door) Tj 70 0 Td (Rue 8) Tj -70 -12 "
      "Td (Open) Tj 70 0 Td (Rue 9) Tj ET");
  ASSERT_EQ(texts->texts()[0].text, "the lamps at the door");
  EXPECT_FALSE(texts->set({.text = 0, .new_text = "the lamps of all the gardens at the door"}));
  // Nor has its last line, below the end of that column, whose lines stand at other heights.
  open(
      "BT /F 10 Tf 1 0 0 1 150 315 Tm (Another column that is here) Tj 1 0 0 1 150 303 Tm (and "
      "goes on) Tj 1 0 0 1 20 300 Tm (The house by the river) Tj 1 0 0 1 20 288 Tm (and the old "
      "mill.) "
      "Tj /F 14 Tf 1 0 0 1 20 272 Tm (Skills) Tj ET");
  ASSERT_EQ(texts->texts()[1].text, "The house by the river and the old mill.");
  EXPECT_FALSE(texts->set(
      {.text = 1, .new_text = "The house by the river and the old mill and all the water of it."}));
}

TEST_F(EditPage, WordsOnOneLineBelongTogetherWhateverStandsInOtherColumns) {
  open(
      "BT /F 10 Tf 1 0 0 1 20 300 Tm (effects) Tj 1 0 0 1 59 300 Tm (on) Tj "
      "1 0 0 1 110 297.1 Tm (a long line of another column) Tj 1 0 0 1 265 301.5 Tm (third) Tj "
      "ET");
  EXPECT_EQ(places("effects on", "effects on it"), "20 effects 59 on 73 it");
}

TEST_F(EditPage, NewWordsLookLikeTheTextAndNotLikeTheNextWord) {
  open("BT /F 10 Tf 20 300 Td (It is the command ) Tj /M 10 Tf (today) Tj ET");
  const auto row = need(texts->set({.new_text = "It is the command called today"})).rows.at(0);
  for (size_t i = 0; i < row.letters.size(); ++i)
    EXPECT_EQ(row.drawn[i].look.generic == GenericClass::Monospace, row.letters[i].start >= 25)
        << row.letters[i].start;
}

TEST_F(EditPage, NewWordsLookLikeOthersOfTheirScriptAndNotLikeASign) {
  for (const auto& [content, after] :
       {std::pair("BT /M 10 Tf 20 300 Td (PDF) Tj /C 10 Tf 20 0 Td <4E004E01> Tj ET",
                  "PDF 一丁 file"),
        std::pair("BT /F 10 Tf 20 300 Td (\\225) Tj /M 10 Tf 10 0 Td (name) Tj ET", "to name"),
        // This sign is a letter, and TeX's bullet.
        std::pair("BT /F 10 Tf 20 300 Td (\\210) Tj /M 10 Tf 10 0 Td (name) Tj ET", "to name")}) {
    open(content);
    const auto row = need(texts->set({.new_text = after})).rows.at(0);
    EXPECT_EQ(row.drawn.front().look.generic, GenericClass::Monospace) << after;
    EXPECT_EQ(row.drawn.back().look.generic, GenericClass::Monospace) << after;
  }
}

TEST_F(EditPage, NewWordsAreReadableWhateverTheFontSays) {
  open("BT /Y 10 Tf 20 300 Td (X) Tj ET");
  EXPECT_FALSE(need(texts->set({.new_text = "no"})).rows.at(0).drawn[0].font);
}

TEST_F(EditPage, NewWordsAreNotWrittenInLettersOfAnotherScript) {
  open(
      "BT /F 10 Tf 14 TL 20 300 Td (edKun idik msAi, rAelTA aAmAr TAkAr) Tj T* (jAmATA mAiT kAer "
      "idel. kAdAY mAKAm) Tj T* (heY egeC ekbAer. clet jAen nA, GAeR) Tj ET");
  std::string text = texts->texts().at(0).text;
  text.replace(text.find("clet"), 4, "then");
  const auto drawn = need(texts->set({.new_text = text})).rows.at(2).drawn;
  const auto is_new = [](const auto& letter) { return !letter.font; };
  EXPECT_EQ(std::ranges::count_if(drawn, is_new), 4);
}

TEST_F(EditPage, WordsBetweenEastAsianLettersLeaveThemAlone) {
  open("BT /C 10 Tf 20 300 Td <4ee53002> Tj ET");
  const auto row = need(texts->set({.new_text = "以 – hope。"})).rows.at(0);
  EXPECT_TRUE(row.drawn.front().font);
  EXPECT_TRUE(row.drawn.back().font);
}

TEST_F(EditPage, NewWordsBehindAFormulaLookLikeTheWordsBeforeIt) {
  open("BT /F 10 Tf 20 300 Td (Let) Tj 1 0 0 rg 17 0 Td (x) Tj 0 g 5 0 Td (,) Tj ET");
  ASSERT_EQ(texts->texts()[0].text, "Let x,");
  EXPECT_EQ(need(texts->set({.new_text = "Let x go,"})).rows[0].drawn[4].colour, Colour());
}

TEST_F(EditPage, NewWordsBehindAnIndexAreAsLargeAsItsLetter) {
  open("BT /F 10 Tf 20 300 Td (x) Tj /F 7 Tf 5 -2 Td (2) Tj ET");
  EXPECT_FLOAT_EQ(need(texts->set({.new_text = "x2 of it"})).rows.at(0).drawn.back().size, 10);
  // Behind a comma that follows a raised figure, too.
  open("BT /F 10 Tf 20 300 Td (The names) Tj /F 7 Tf 4 Ts (2) Tj /F 10 Tf 0 Ts (, and more) Tj ET");
  EXPECT_FLOAT_EQ(
      need(texts->set({.new_text = "The names2,s are more"})).rows.at(0).drawn.at(9).size, 10);
}

TEST_F(EditPage, NewLettersBehindTheBracketOfALinkHaveItsColour) {
  open("BT /F 10 Tf 0 0 1 rg 20 300 Td (The home \\(link) Tj 0 g (\\) {) Tj ET");
  for (const std::string after : {"The home (link)s {", "The home (link) so"}) {
    const auto row = need(texts->set({.new_text = after})).rows[0];
    const auto letter =
        std::ranges::find(row.letters, after.find('s'), [](auto& it) { return it.start; });
    ASSERT_NE(letter, row.letters.end());
    EXPECT_EQ(row.drawn[static_cast<size_t>(letter - row.letters.begin())].colour, Colour())
        << after;
  }
}

TEST_F(EditPage, APassageWrittenAnewLooksLikeMostOfTheOldOne) {
  for (const std::string next : {"Nobody knows what the weather is going to be like",
                                 "Everybody knew how it went when a house burnt"}) {
    open(
        "BT 20 300 Td /M 10 Tf (Note) Tj /F 10 Tf ( that it was a bright day in ) Tj "
        "/M 10 Tf (April) Tj ET");
    ASSERT_EQ(texts->texts().size(), 1u);
    EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, {.new_text = next}}), "");
    EXPECT_EQ(texts->texts()[0].text, next);
    std::set<const void*> fonts;
    const PageText& page = texts->model().page;
    for (const Glyph& glyph : page.glyphs) fonts.insert(page.shown[glyph.shown].state.font.get());
    EXPECT_EQ(fonts.size(), 1u) << next;
    EXPECT_EQ(texts->texts()[0].family, "Helvetica");
  }
}

TEST_F(EditPage, WordsThatOutgrowTheirColumnMoveTheNextOne) {
  open(
      "BT /F 10 Tf 20 300 Td (3.8.0) Tj 31 0 Td (Some title) Tj 59 0 Td "
      "(. . . . . . . . . . . . . . . .) Tj 92 0 Td (12) Tj ET");
  TextWish wish{.new_text = texts->texts().at(0).text, .may_overlap = true};
  ASSERT_TRUE(wish.new_text.starts_with("3.8.0 Some title . .")) << wish.new_text;
  for (const std::string begin : {"New 3.8 or 3.8.0", "Somewhere"}) {
    wish.new_text = begin + texts->texts()[0].text.substr(5);
    const auto row = need(texts->set(wish)).rows.at(0);
    for (size_t i = 1; i < row.letters.size(); ++i)
      EXPECT_GT(row.letters[i].x, row.letters[i - 1].right - 1) << begin << i;
  }
}

TEST_F(EditPage, VersesAddressesAndFormulasKeepTheirLines) {
  const auto lines = [](std::string all) {
    constexpr std::string_view next = ") Tj T* (";
    for (size_t at = 0; (at = all.find('\n', at)) != all.npos; at += next.size())
      all.replace(at, 1, next);
    return "BT /F 10 Tf 12 TL 20 300 Td (" + all + ") Tj ET";
  };
  for (const std::string text : {
           "the moon is up and all the birds\nare silent now\nin every tree and every house\n"
           "the lamps go out\nand nobody is left awake",
           "A ship came in from far away\nWith nothing but a load of hay\nAnd no one on the shore "
           "did know\nWhat winds had been so kind to blow",
           "x + 1\nx - 1",
           "Ann Able\nMill Lane",
           "Ann Able and all of her\nfriends\nMill Lane 12 B\n12345 Some Town",
       }) {
    open(lines(text));
    EXPECT_EQ(texts->texts().size(), std::ranges::count(text, '\n') + 1) << text;
  }
}

TEST_F(EditPage, OnlySentencesGoOnInTheNextLine) {
  const struct {
    double leading;
    std::vector<std::string> lines;
    long ends;
  } cases[] = {
      {12, {"Then go to that folder in the window and type:", "./run -r all"}, 2},
      {12, {"sim> load the other tape", "sim> run the tape", "sim> go"}, 3},
      {12,
       {"first \\226 where the text begins on its page.",
        "last \\226 where it ends, as far as anybody can tell.", "size \\226 how many there are."},
       3},
      {12,
       {"Level 1 \\(blinking red light, which warns of it\\)",
        "Level 2 \\(blinking red light, whatever it says\\)."},
       2},
      {12, {"\\227 One that takes a whole line and goes", "on below...", "\\227 Another one"}, 2},
      {24, {"Everything that was left is in the folder.", "names of those who came"}, 2},
      {7.6, {"How do I find the old house beside the", "river?"}, 1},
  };
  for (const auto& it : cases) {
    open(fmt::format("BT /F 10 Tf {} TL 20 300 Td ({}) Tj ET", it.leading,
                     fmt::join(it.lines, ") Tj T* (")));
    std::string all;
    for (const auto& text : texts->texts()) all += text.text + '\n';
    EXPECT_EQ(std::ranges::count(all, '\n'), it.ends) << all;
  }
}

TEST_F(EditPage, NewLinesBeginWhereMostDo) {
  open(
      "BT /F 10 Tf 20 300 Td (This tells what the last call that was made to) Tj 4 -12 Td "
      "(first_function has given back to all of them, if) Tj -4 -12 Td (there was one.) Tj ET");
  TextWish wish{.new_text = texts->texts().at(0).text};
  wish.new_text.replace(wish.new_text.find("there"), 5,
                        "it was called, and as far as anybody knows there");
  EXPECT_EQ(rows(wish).back().substr(0, 7), "20 136 ");
}

TEST_F(EditPage, LinesBeginWhereTheTextSays) {
  open(
      "BT /F 12 Tf 127.0 300 Td (Jon Able) Tj -19.3 -24 Td (School of Music) Tj "
      "-66.7 -24 Td (The Old University of the North, Scotland) Tj ET");
  const std::string text = texts->texts()[0].text;
  ASSERT_EQ(text, "Jon Able\nSchool of Music\nThe Old University of the North, Scotland");
  const struct {
    std::string old, now;
    std::vector<std::string> rows;
  } cases[] = {
      {"School",
       "The School",
       {"127 100 Jon Able", "96 124 The School of Music",
        "41 148 The Old University of the North, Scotland"}},
      {"School",
       "new\nSchool",
       {"127 100 Jon Able", "139 124 new", "108 148 School of Music",
        "41 172 The Old University of the North, Scotland"}},
      {"School",
       "\nSchool",
       {"127 100 Jon Able", "0 124 ", "108 148 School of Music",
        "41 172 The Old University of the North, Scotland"}},
      {"land",
       "land\n",
       {"127 100 Jon Able", "108 124 School of Music",
        "41 148 The Old University of the North, Scotland", "0 172 "}},
      {"School of Music",
       "",
       {"127 100 Jon Able", "0 124 ", "41 148 The Old University of the North, Scotland"}},
      {"Jon Able\n",
       "",
       {"108 100 School of Music", "41 124 The Old University of the North, Scotland"}},
      {"Able\nSchool of",
       "the",
       {"113 100 Jon the Music", "41 124 The Old University of the North, Scotland"}},
  };
  for (const auto& it : cases) {
    TextWish wish{.new_text = text};
    wish.new_text.replace(text.find(it.old), it.old.size(), it.now);
    EXPECT_EQ(rows(wish), it.rows) << it.now;
  }
  // And nothing stays of a line that is taken away.
  const float top = texts->texts()[0].box.y;
  EXPECT_EQ(apply(ReplaceWord{key(), "Jon Able", ""}), "");
  EXPECT_NEAR(texts->texts()[0].box.y, top, 1);
}

TEST_F(EditPage, ATypedLineBreakLeavesNoHolesBehindIt) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and) Tj T* (the clocks were "
      "striking thirteen. All) Tj T* (of them went into the house to have a) Tj T* (look at the "
      "clocks.) Tj ET");
  std::string text = texts->texts()[0].text;
  text.insert(text.find("cold"), "\nvery ");
  EXPECT_THAT(
      rows({.new_text = text}),
      ElementsAre("20 100 It was a bright ", "20 112 very cold day in April, and the clocks ",
                  "20 124 were striking thirteen. All of them ",
                  "20 136 went into the house to have a look at ", "20 148 the clocks."));
}

TEST_F(EditPage, NumberedVersesBeginWhereTheirNumbersAre) {
  open(
      "BT /F 10 Tf 12 TL 40 300 Td (I saw you starting for another) Tj T* "
      "(wonderful long way, and all of us) Tj T* (you were not alone on it, as I saw) Tj T* "
      "(from the old garden wall.) Tj T* (nobody has seen you since, except) Tj T* "
      "(for those who never talk.) Tj "
      "1 0 0 1 20 300 Tm (7) Tj 1 0 0 1 20 276 Tm (8) Tj 1 0 0 1 20 252 Tm (9) Tj ET");
  std::vector<std::string> verses;
  for (const auto& text : texts->texts())
    if (text.lines > 1) verses.push_back(text.text);
  EXPECT_THAT(verses,
              ElementsAre("I saw you starting for another wonderful long way, and all of us",
                          "you were not alone on it, as I saw from the old garden wall.",
                          "nobody has seen you since, except for those who never talk."));
  // The others would leave their numbers.
  EXPECT_EQ(places(verses[0], verses[0] + ", were here to see it as well, and to hear all of it"),
            "changing this text would also move other text on the page");
}

TEST_F(EditPage, ExplanationsBesideWordsAreOneForEach) {
  std::string content = "BT /F 10 Tf ";
  int y = 300;
  for (const std::string_view row :
       {"det) Tj 1 0 0 1 90 {} Tm (compute the determinant",
        "eigenvalue) Tj 1 0 0 1 90 {} Tm (eigenvalues and eigenvectors",
        "exp) Tj 1 0 0 1 90 {} Tm (compute the exponential", "inv) Tj 1 0 0 1 90 {} Tm (invert it"})
    content += fmt::format("1 0 0 1 20 {} Tm (", y) + fmt::format(fmt::runtime(row), y) + ") Tj ",
        y -= 12;
  open(content + "ET");
  EXPECT_EQ(texts->texts().size(), 8u);
}

TEST_F(EditPage, ShortLinesOfOneWidthAreNotJustified) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (one two three) Tj T* (two three one) Tj 0 -50 Td "
      "(three two one) Tj 0 -50 Td (one three two) Tj 0 -50 Td (two one three) Tj ET");
  for (const auto& text : texts->texts()) EXPECT_EQ(text.alignment, Alignment::Left) << text.text;
  const std::string longer =
      "two one three and many more words than there can be in a line of this page, however narrow";
  const auto rows = need(texts->set({.text = texts->texts().size() - 1, .new_text = longer})).rows;
  ASSERT_EQ(rows.size(), 2u);
  for (const auto& row : rows)
    for (size_t i = 1; i < row.letters.size(); ++i)
      EXPECT_GT(row.letters[i].x, row.letters[i - 1].right - 1);
}

TEST_F(EditPage, WordsKeepThePlaceThatTheirLineGivesThem) {
  open(
      "BT /F 10 Tf "
      // Numbers that end at one edge, in front of words.
      "1 0 0 1 44.44 380 Tm (8) Tj 1 0 0 1 55 380 Tm (Apples) Tj "
      "1 0 0 1 38.88 368 Tm (12) Tj 1 0 0 1 55 368 Tm (Pears) Tj "
      "1 0 0 1 33.32 356 Tm (113) Tj 1 0 0 1 55 356 Tm (Plums) Tj "
      // A heading, a line of a table of contents, what stands below a table, and a note.
      "1 0 0 1 20 320 Tm (4) Tj 1 0 0 1 36 320 Tm (Fruit) Tj "
      "1 0 0 1 20 280 Tm (Trees . . . . . . . . . . .) Tj 1 0 0 1 108.88 280 Tm (17) Tj "
      "1 0 0 1 112.8 240 Tm (Table 1) Tj 1 0 0 1 157.2 240 Tm (All of it) Tj "
      "1 0 0 1 20 200 Tm (A name) Tj /F 6 Tf 4 Ts (1) Tj ET");
  EXPECT_EQ(places("12 Pears", "1234 Pears"), "28 1234 55 Pears");
  EXPECT_EQ(places("4 Fruit", "4 All the Fruit"), "20 4 36 All 50 the 67 Fruit");
  EXPECT_EQ(places("4 Fruit", "4 Fruits and nuts"), "20 4 36 Fruits 64 and 83 nuts");
  EXPECT_EQ(places("Table 1 All of it", "Table 1 Some of it"),
            "105 Table 133 1 150 Some 179 of 190 it");
  const std::string dots = "Trees . . . . . . . . . . . ";
  EXPECT_THAT(places(dots + "17", dots + "1234"), ::testing::EndsWith(" 98 1234"));
  EXPECT_EQ(places(dots + "17", "Trees . and more . . . . . . . . . . 17"),
            "20 Trees 48 . 54 and 73 more 98 . 104 . 109 17");
  EXPECT_EQ(places("A name1", "A name1 here"), "20 A 29 name1 61 here");
  // A sentence of a typewriter ends where the next line does.
  open(
      "BT /M 10 Tf 12 TL 20 300 Td (Look for all of it.  Usually) Tj T* "
      "(it is to be found around) Tj ET");
  EXPECT_THAT(places("Look for all of it. Usually it is to be found around",
                     "Look for it. Usually it is to be found around"),
              ::testing::HasSubstr("74 it. 104 Usually"));
  // The accent was drawn in front of its letter: this says nothing about other letters.
  open("BT /F 10 Tf 20 300 Td [(A \\250) 333 (o b)] TJ ET");
  EXPECT_NEAR(need(texts->set({.new_text = "A o\u0308 oo b"})).rows[0].letters.back().x, 51.7, 0.5);
  // The wide gap behind a colon is no other's.
  open("BT /F 10 Tf 20 300 Td [(Trees:) -450 (old)] TJ ET");
  EXPECT_EQ(places("Trees: old", "All the trees"), "20 All 34 the 51 trees");
  open("BT /F 10 Tf 20 300 Td (Trees..............17) Tj ET");
  EXPECT_EQ(places("Trees .............. 17", "All Trees .............. 17"),
            "20 All 34 Trees........ 84 17");
}

TEST_F(EditPage, ATextThatIsChangedBackStandsWhereItStood) {
  struct Case {
    std::string_view content, old_text, new_text;
  };
  for (const Case& it : {
           // Nearly as long as its column, among numbers that end below each other.
           Case{
               "BT /F 10 Tf 94.44 300 Td (7) Tj 50 0 Td (6) Tj 50 0 Td (8) Tj -105.56 -12 Td (15) "
               "Tj 50 0 Td (12) Tj 50 0 Td (13) Tj -94.44 -12 Td (9) Tj 50 0 Td (4) Tj 50 0 Td (5) "
               "Tj ET",
               "6", "6 garden"},
           // The number of a page, a little off its middle, which is none for a while.
           Case{"BT /F 10 Tf 20 300 Td (A title) Tj 132.22 -270 Td (2) Tj ET", "2",
                "2 large words"},
           // An entry that is the longest one for a while.
           Case{"BT /F 10 Tf 20 300 Td (flags) Tj 0 -14 Td (items) Tj 0 -14 Td (label) Tj 0 -14 Td "
                "(locked) Tj ET",
                "flags", "flags and much more"},
       }) {
    open(it.content);
    const auto places = [&] {
      std::vector<std::string> all;
      for (const auto& text : texts->texts())
        all.push_back(fmt::format("{:.1f} {:.1f} {}", text.box.x, text.box.y, text.text));
      return all;
    };
    const auto change = [&](std::string_view from, std::string_view to) {
      const auto text = std::ranges::find(texts->texts(), from, &EditablePage::Text::text);
      if (text == texts->texts().end()) return std::string("there is no such text");
      const auto number = static_cast<size_t>(text - texts->texts().begin());
      return apply(
          ChangeText{key(), std::string(from), {.text = number, .new_text = std::string(to)}});
    };
    const auto before = places();
    EXPECT_EQ(change(it.old_text, it.new_text), "");
    EXPECT_EQ(change(it.new_text, it.old_text), "");
    EXPECT_EQ(places(), before);
  }
}

TEST_F(EditPage, TheUpperEdgeOfATableUnderlinesNothing) {
  open(
      "BT /F 10 Tf 20 300 Td (What follows is a table that is narrower) Tj ET 20 297.5 m 120 297.5 "
      "l "
      "S 20 297.5 m 20 280 l S 120 297.5 m 120 280 l S");
  EXPECT_TRUE(texts->underlining(0).rules.empty());
}

TEST_F(EditPage, EntriesOfAMenuKeepTheirPlaces) {
  open("BT /F 10 Tf 20 300 Td [(Your trees) -1150 (Your account) -1150 (Help)] TJ ET");
  const std::string before = texts->texts()[0].text;
  EXPECT_THAT(places(before, "My trees Your account Help"), ::testing::HasSubstr(" 78 Your"));
}

TEST_F(EditPage, PartsOfAFormulaStayBesideEachOther) {
  const auto refusal = EngineError(EngineError::Kind::TextWouldMoveOthers).message();
  constexpr std::string_view fraction =
      "0.4 w 34 302.5 m 46 302.5 l S BT /F 10 Tf 20 300 Td (f =) Tj 17 7 Td (n) Tj 0 -14 Td (m) Tj "
      "ET ";
  const auto in_front = std::string(fraction);
  const auto between = in_front + "BT /X 10 Tf 8 307 Td (P) Tj ET";
  const struct {
    std::string_view what, content, after, places;
  } cases[] = {
      {"what stands in front of a fraction grows away from it", in_front,
       "f + g =", "5 f 10 + 18 g 26 ="},
      {"and comes back to it", in_front, "f", "29 f"},
      {"between two parts there is no room", between, "f", refusal},
  };
  for (const auto& it : cases) {
    open(it.content);
    EXPECT_EQ(places("f =", std::string(it.after)), it.places) << it.what;
  }
  EXPECT_EQ(places("n", "i"), "39 i") << "half of a fraction stays in the middle";
}

TEST_F(EditPage, ADrawnMinusGoesWithItsNumber) {
  constexpr std::string_view number =
      "BT /F 10 Tf 60 300 Td (4) Tj ET 53 303 6 0.8 re f 0.4 w 69 303.5 m 72 303.5 l S";
  open(number);
  EXPECT_EQ(apply(ChangeText{key(), "4", {.new_text = "14"}}), "");
  const auto is_minus = [](const ShownRule& it) { return it.box.height() > 0.7; };
  const auto& rules = texts->model().page.rules;
  ASSERT_EQ(std::ranges::count_if(rules, is_minus), 1);
  EXPECT_NEAR(std::ranges::find_if(rules, is_minus)->box.left, 53 - 5.56, 0.1);
  EXPECT_EQ(apply(ChangeText{key(), "14", {.new_text = ""}}), "");
  EXPECT_EQ(std::ranges::count_if(texts->model().page.rules, is_minus), 0);
}

TEST_F(EditPage, SignsThatWereDrawnAreNotLeftBehind) {
  // "45°" and "45…", whose last signs are shapes.
  constexpr std::string_view ring =
      "35 306 m 35 307 34 308 33.5 308 c 33 308 32 307 32 306 c 32 305 33 304.5 33.5 304.5 c 34 "
      "304.5 35 305 35 306 c h 34.5 306 m 34.5 306.5 34 307 33.5 307 c 33 307 32.5 306.5 32.5 306 "
      "c 32.5 305.5 33 305 33.5 305 c 34 305 34.5 305.5 34.5 306 c h f*";
  constexpr std::string_view dots =
      "31 300 m 32 300 l 32 301 l 31 301 l h 34 300 m 35 300 l 35 301 l 34 301 l h 37 300 m 38 300 "
      "l 38 301 l 37 301 l h f";
  for (const std::string_view sign : {ring, dots}) {
    open(fmt::format("BT /F 10 Tf 20 300 Td (45) Tj ET {}", sign));
    EXPECT_EQ(places("45", "4"), EngineError(EngineError::Kind::TextNotEditable).message());
    EXPECT_EQ(places("45", "35"), "20 35");
  }
  // A soft shadow.
  open(
      "0.3 g /B gs 17 295 59 20 re f /N gs BT 0 g /F 10 Tf 20 300 Td (Download it) Tj ET "
      "BT 20 200 Td (Download) Tj ET");
  EXPECT_EQ(places("Download it", "Get it"),
            EngineError(EngineError::Kind::TextNotEditable).message());
  EXPECT_EQ(places("Download", "Get"), "20 Get");
}

TEST_F(EditPage, LargeBracketsStayWhole) {
  open("BT /X 10 Tf 20 300 Td (Q) Tj 0 -12 Td (Q) Tj ET");
  EXPECT_NE(apply(ChangeText{key(), texts->texts()[0].text, {.new_text = ""}}), "");
  // That of a matrix was read with its last row.
  open(
      "BT /F 10 Tf 40 310 Td (a) Tj 8 0 Td (b) Tj -8 -12 Td (c) Tj 8 0 Td (d) Tj 1 0 0 2.5 54 301 "
      "Tm (\247) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_FALSE(texts->set({.new_text = "between b\nc d§"}));
  EXPECT_TRUE(texts->set({.new_text = "e b\nc d§"}));
}

TEST_F(EditPage, TitlesOfFramesStayOffTheirLine) {
  // The frame leaves room for its title.
  open(
      "q 0 0 300 400 re 30 290 42 20 re W* n 10 200 280 100 re S Q BT /F 10 Tf 32 297 Td (Parents) "
      "Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "Parents", {.new_text = "Sisters"}}), "");
  EXPECT_NE(apply(ChangeText{key(), "Sisters", {.new_text = "Grandparents"}}), "");
  // Or white hides the line behind it.
  open("10 200 280 100 re S 1 g 30 296 40 8 re f 0 g BT /F 10 Tf 32 297 Td (Parents) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "Parents", {.new_text = "Grandparents"}}), "");
  EXPECT_GT(texts->model().page.rules.back().box.width(), 60);
}

TEST_F(EditPage, SlantedLabelsStayOnTheirSideOfTheAxis) {
  open("BT /F 10 Tf 0.866 0.5 -0.5 0.866 100 200 Tm (21:00) Tj ET 20 225 m 280 225 l S");
  EXPECT_NE(apply(ReplaceWord{key(), "21:00", "21:00 and later"}), "");
  EXPECT_EQ(apply(ReplaceWord{key(), "21:00", "22:15"}), "");
}

TEST_F(EditPage, EquationsStayBelowEachOther) {
  open("BT /F 10 Tf 50 300 Td (a + b = c) Tj 16.96 -14 Td (a = c + d) Tj ET");
  EXPECT_EQ(places("a = c + d", "a + b = c + d"), "50 a 58 + 67 b 75 = 84 c 92 + 100 d");
  open("BT /F 10 Tf 50 300 Td (0 = c + d) Tj 8.34 -14 Td (= c) Tj ET");
  EXPECT_EQ(places("0 = c + d", "a0 = c + d"), "44 a0 58 = 67 c 75 + 83 d");
  // However close below each other they are, and whatever their signs.
  open(
      "BT /F 10 Tf 66.68 300 Td (house = yellow garden, and) Tj -16.68 -12 Td (the house = to) Tj "
      "ET");
  EXPECT_EQ(texts->texts().size(), 2u);
  // Those of a program are there by accident.
  open("BT /E 10 Tf 44 300 Td (ab = ccccccc) Tj 6 -30 Td (d = e) Tj ET");
  EXPECT_EQ(places("d = e", "dgh = e"), "50 dgh 74 = 86 e");
}

TEST_F(EditPage, FullLastLinesStayFull) {
  // The text goes on elsewhere.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
      "(the clocks were striking thirteen. He) Tj T* 1.62 Tw (was a bright cold It day in April, "
      "and) Tj ET");
  std::string text = texts->texts().at(0).text;
  text.replace(text.find("cold It"), 7, "cold I");
  const auto set = need(texts->set({.new_text = text}));
  EXPECT_NEAR(set.rows.at(2).right, set.rows.at(0).right, 0.5);
}

TEST_F(EditPage, FullLinesThatBecomeTheLastOneCloseTheirGaps) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
      "(the clocks were striking thirteen. He) Tj T* 0 Tw (went home.) Tj ET");
  const auto set = need(texts->set(
      {.new_text = "It was a bright cold day in April, and the clocks were striking thirteen."}));
  EXPECT_NEAR(set.rows.at(1).letters.at(3).x, 36.68, 0.1);
}

TEST_F(EditPage, ClipsOfWebPagesStayRectangles) {
  // What lies along their edge would be drawn paler.
  open(
      "20.3 50 200 300 re W* n 20.3 60 1 280 re f BT /F 10 Tf 206 300 Td (one) Tj -180 0 Td (two) "
      "Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "one", {.text = 1, .new_text = "one and"}}), "");
}

TEST_F(EditPage, LinesThatTheirWriterEndedStayApart) {
  const auto begins = [&](std::string_view text) {
    return std::ranges::any_of(texts->texts(), [&](const EditablePage::Text& it) {
      return it.text.starts_with(text) || it.text.contains("\n" + std::string(text));
    });
  };
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Dr. Antal Bosch) Tj T* (University Press) Tj T* (Box 9103, "
      "6500 HD Nijmegen) Tj T* (The Netherlands) Tj ET");
  EXPECT_TRUE(begins("The Netherlands"));
  // The box had room for the next word.
  open(
      "0.2 0.4 0.6 rg 150 240 140 80 re f 1 g BT /F 10 Tf 14 TL 158 300 Td (4 guests, 2 rooms) Tj "
      "T* (3 minutes to the sea) Tj T* (Dogs welcome) Tj ET");
  EXPECT_TRUE(begins("3 minutes"));
  // Rows that end at the right, others of which begin where the last one does.
  open(
      "BT /F 10 Tf 12 TL 251.1 324 Td (11) Tj -112.83 -12 Td (it was a bright cold day then) Tj "
      "112.83 -12 Td (13) Tj 0 -12 Td (14) Tj ET");
  EXPECT_TRUE(begins("13"));
  // Each ends with a sample.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (This is a sign in the first of the large fonts: x) Tj T* (This "
      "is one in another of the standard fonts: y) Tj ET");
  EXPECT_TRUE(begins("This is one"));
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (The width of it is told in millimetres, up to 9 \\(0 to F\\)) "
      "Tj "
      "T* (\\(a\\) Tape) Tj ET");
  EXPECT_TRUE(begins("(a) Tape"));
  // What two colours stand for.
  open(
      "1 0 0 rg 20 298 40 10 re f 0 1 0 rg 20 286 40 10 re f 0 g BT /F 8 Tf 12 TL 64 300 Td (made "
      "in the old house of them) Tj T* (Confidential, so do not copy) Tj ET");
  EXPECT_TRUE(begins("Confidential"));
}

TEST_F(EditPage, FullLinesGoOnWithNamesAndNumbers) {
  // Beside the last line, another column ends, too.
  open(
      "BT /F 8 Tf 10 TL 20 300 Td 2.95504 Tw (It was a bright cold day in) Tj T* 3.21281 Tw "
      "(April, and "
      "the clocks struck) Tj T* 0 Tw (1995; 7:20-23.) Tj 130 0 Td (281-292.) Tj ET");
  EXPECT_TRUE(texts->texts()[0].text.ends_with("1995; 7:20-23.")) << texts->texts()[0].text;
}

TEST_F(EditPage, FullLinesBesideABoxKeepTheirEdge) {
  open(
      "150 300 100 60 re S BT /F 10 Tf 12 TL 20 340 Td 3.946 Tw (It was a bright cold day) Tj T* "
      "5.49 Tw (in April, and the clocks) Tj T* 6.397 Tw (were striking thirteen in) Tj T* 0 Tw "
      "(all of the houses, and nobody was there to) Tj T* (hear them.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_TRUE(texts->texts()[1].text.starts_with("all of the houses"));
}

TEST_F(EditPage, AnotherTextForAListItemHasNoHole) {
  open("BT /F 10 Tf 20 300 Td (2.) Tj 18 0 Td (Two) Tj ET");
  EXPECT_EQ(places("2. Two", "House & Co."), "20 House 52 & 61 Co.");
  open("BT /F 10 Tf 20 300 Td (4.2) Tj 22 0 Td (Two) Tj ET");
  EXPECT_EQ(places("4.2 Two", "House & Co."), "20 House 52 & 61 Co.");
  EXPECT_EQ(places("4.2 Two", "4.3 Three"), "20 4.3 42 Three");
}

TEST_F(EditPage, DotsReachToAShorterNumber) {
  open("BT /F 10 Tf 20 300 Td (Soup................1250) Tj ET");
  const auto drawn = need(texts->set({.new_text = "Soup ................ 12"})).rows[0].drawn;
  EXPECT_GE(std::ranges::count(drawn, U".", &EditablePage::Drawn::text), 19);
}

TEST_F(EditPage, WordsInFormulasStandAsFarApartAsOthers) {
  open("BT /F 10 Tf 20 300 Td [(x) -170 (=) -170 (y) -170 (+) -170 (z)] TJ ET");
  const std::string after = "x = y or so + z";
  const auto letters = need(texts->set({.new_text = after})).rows.at(0).letters;
  EXPECT_GT(letters.at(5).x - letters.at(4).right, 2.5);
}

TEST_F(EditPage, WordsTakeNoWideGapsFromTheNextLine) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day, so all of the) Tj T* (clocks) Tj "
      "32.2 0 Td (struck) Tj 31.1 0 Td (there) Tj ET");
  std::string text = texts->texts()[0].text;
  text.insert(text.find("bright"), "very, very ");
  const auto letters = need(texts->set({.new_text = text})).rows.at(1).letters;
  const auto next =
      std::ranges::find(letters, text.find("clocks"), [](auto& it) { return it.start; });
  ASSERT_GT(next - letters.begin(), 0);
  EXPECT_LT(next->x - std::prev(next)->right, 3);
}

TEST_F(EditPage, KeepsSignsInsideOfWordsThatALineBreakDivides) {
  for (const auto& [first, second, text] :
       {std::array{"It was said at http://example.org/the-", "clocks, on a cold day in April",
                   "http://example.org/the-clocks"},
        std::array{"It was said at http://www.", "Clocks.org/april, on a cold day there",
                   "http://www.Clocks.org/april"},
        std::array{"It was said at http://example.org/-", "clocks/cold-days, where it is bright",
                   "http://example.org/clocks/cold-days"},
        std::array{"It was a bright cold day for the MAX_", "CLOCKS, which were striking thirteen",
                   " MAX_CLOCKS"},
        std::array{"Names of bright cold days begin with D_", "and clocks were striking thirteen",
                   " D_ and"},
        std::array{"It was a bright cold day in April, there.", "xml_clock was striking thirteen",
                   "there. xml_clock"},
        std::array{"It was a bright cold day, and a func-", "tion.NAME of the clocks struck there",
                   "function.NAME"},
        std::array{"It was a bright cold day for the format-", "ting of all of the clocks there",
                   "formatting"},
        std::array{"It was a bright cold day, seen from high-", "quality clocks, striking thirteen",
                   "high-quality"},
        std::array{"It was a bright cold day with a full-", "featured clock, striking thirteen",
                   "full-featured"},
        std::array{"The end-user of it said that all end-", "users know thirteen clocks there",
                   "all end-users"},
        std::array{"It was a bright cold day from the bottom-",
                   "right corner to the striking clocks", "bottom-right"},
        std::array{"Es war ein heller Tag im Profil, die Profil-",
                   "erstellung aber schlug dreizehn", "Profilerstellung"},
        std::array{"It was a bright cold day for the house /a/",
                   "(which is quite old) and for the garden", " /a/ (which"}}) {
    open(fmt::format("BT /F 10 Tf 12 TL 20 300 Td ({}) Tj T* ({}) Tj T* (all of them.) Tj ET",
                     first, second));
    EXPECT_THAT(texts->texts()[0].text, ::testing::HasSubstr(text));
  }
  // But a name in letters of its own ends with its sign.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (All packages of this house are kept in the ) Tj /M 10 Tf "
      "(pool/) Tj T* /F 10 Tf (directory, and others in the garden.) Tj ET");
  EXPECT_THAT(texts->texts()[0].text, ::testing::HasSubstr("pool/ directory"));
}

TEST_F(EditPage, AWordThatTakesTheStartOfADividedOneIsWhole) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day for the format-) Tj T* (ting of all "
      "of the clocks there) Tj T* (all of them.) Tj ET");
  const std::string text =
      "It was a bright cold day for the king of all of the clocks there all of them.";
  EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, {.new_text = text}}), "");
  EXPECT_EQ(texts->texts()[0].text, text);
}

TEST_F(EditPage, ReadsLettersWithBlanks) {
  open("BT /S 10 Tf 12 TL 20 300 Td (man#) Tj T* (man#) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text, "manx\nmanx");
}

TEST_F(EditPage, AHyphenIsOneSignWhateverItsFontSays) {
  open("BT /S 10 Tf 20 300 Td (may-one) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text, "may-one");
  EXPECT_EQ(apply(ReplaceWord{key(), "may-\u00ad\u2010one", "may-two"}), "");
  EXPECT_EQ(texts->texts().at(0).text, "may-two");
}

TEST_F(EditPage, NewLettersAreSmallCapitalsAndSpreadOutAsTheOthers) {
  open("BT /S 10 Tf 20 300 Td (ABBA) Tj 0 -50 Td (abba abba) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "abba", {.new_text = "baab"}}), "");
  const auto capitals = std::ranges::count_if(texts->model().page.glyphs,
                                              [](const Glyph& it) { return it.code.value < 'a'; });
  EXPECT_EQ(capitals, 5) << "and a blank";

  open(
      "BT /F 10 Tf 20 300 Td (o) Tj 6.56 0 Td (p) Tj 6.56 0 Td (e) Tj 6.56 0 Td (n) Tj 6.56 0 Td "
      "(e) Tj 6.56 0 Td (d) Tj ET");
  const auto row = need(texts->set({.new_text = "one"})).rows.at(0);
  EXPECT_NEAR(row.letters[1].x - row.letters[0].right, 1, 0.1);

  // What the font lacks is a capital, as small as the others.
  open("BT /K 10 Tf 20 300 Td (abba) Tj ET");
  const auto capital = need(texts->set({.new_text = "abba cd"})).rows.at(0).drawn.back();
  EXPECT_EQ(capital.text, U"D");
  EXPECT_LT(capital.size, 8);

  // Words that begin in small capitals are as large as the rest.
  open("BT /F 7 Tf 20 300 Td (EXP) Tj /F 10 Tf (EYES are here) Tj ET");
  EXPECT_FLOAT_EQ(need(texts->set({.new_text = "They are here"})).rows.at(0).drawn[0].size, 10);

  // Nor are there other small capitals than large ones in another size.
  open("BT /F 10 Tf 20 300 Td (O) Tj /F 8 Tf (LD ) Tj /F 10 Tf (H) Tj /F 8 Tf (OUSES) Tj ET");
  const auto scaled = need(texts->set({.new_text = "OLD Trees"})).rows.at(0).drawn;
  EXPECT_EQ(scaled.back().text, U"S");
  EXPECT_FLOAT_EQ(scaled.back().size, 8);

  // However far that is, the letters of a title are words.
  for (const std::string_view title : {"4 Tc (OLD TREES) Tj",
                                       "[(O)-400(L)-400(D)-400( )-400(T)"
                                       "-400(R)-400(E)-400(E)-400(S)] TJ"}) {
    open(fmt::format("BT /F 10 Tf 20 300 Td {} ET", title));
    ASSERT_EQ(texts->texts()[0].text, "OLD TREES");
    const auto spread = need(texts->set({.new_text = "OLDER TREES"})).rows.at(0);
    EXPECT_NEAR(spread.letters[4].x - spread.letters[3].right, 4, 0.1);
  }
  // But these have no other gap between them.
  open("BT /F 10 Tf 20 300 Td [(a)-400(b)-400(c)-400(d)] TJ ET");
  EXPECT_EQ(texts->texts()[0].text, "a b c d");
  // Here one stands for a blank, and there the dots are spread, not the words.
  open("BT /F 10 Tf 20 300 Td (An) Tj 2.5 Tc 12.2 0 Td (yn) Tj 0 Tc 13.1 0 Td (odes) Tj ET");
  EXPECT_EQ(texts->texts()[0].text, "Any nodes");
  open(
      "BT /F 10 Tf 5 Tc 20 300 Td [(O)500(n)500(e)500(s)250(w)500(e)500(r)500(e)100(.......)] TJ "
      "ET");
  EXPECT_EQ(texts->texts()[0].text.substr(0, 9), "Ones were");

  // A program that moved each letter had other widths in mind than the font.
  open("BT /F 10 Tf 20 300 Td [(n)-100(e)50(n)-100(e)50(n)-100(e)50(n)-100(e)] TJ ET");
  const auto old = need(texts->set({.new_text = "nenenene"})).rows.at(0).letters;
  const auto moved = need(texts->set({.new_text = "enen"})).rows.at(0).letters;
  EXPECT_NEAR(moved[1].x - moved[0].x, old[2].x - old[1].x, 0.01);
  EXPECT_NEAR(moved[2].x - moved[1].x, old[1].x - old[0].x, 0.01);

  // This file says that its letters are wider than they are. New ones are not.
  open("BT /F 10 Tf 20 300 Td [(n)350(u)350(m)350(b)350(e)350(r)] TJ ET");
  const auto wide = need(texts->set({.new_text = "number er"})).rows.at(0).letters;
  EXPECT_NEAR(wide.at(7).x - wide.at(6).right, 0, 0.1);

  // Only "To" stands closer.
  open("BT /F 10 Tf -0.8 Tc 20 300 Td (To c) Tj 0 Tc 17 0 Td (ustom houses) Tj ET");
  const auto word = need(texts->set({.new_text = "To cases houses"})).rows.at(0);
  EXPECT_NEAR(word.letters[5].x - word.letters[4].right, 0, 0.1);
}

TEST_F(EditPage, RulesTellWhereATextStands) {
  const std::string rule = " 20 296 m 280 296 l S";
  for (const auto& [x, alignment] :
       {std::pair{257.76, Alignment::Right}, std::pair{138.88, Alignment::Center},
        std::pair{20., Alignment::Left}}) {
    open(fmt::format("BT /F 10 Tf {} 300 Td (9999) Tj ET", x) + rule);
    EXPECT_EQ(texts->texts().at(0).alignment, alignment) << x;
  }
  const struct {
    std::string_view what, drawing;
    Alignment alignment;
  } cases[] = {
      {"above the mark of an axis", "31.1 312 m 31.1 314.7 l S", Alignment::Center},
      {"below an axis and its numbers", "1.1 340 m 61.1 340 l S", Alignment::Center},
      {"in front of the mark of an axis", "45 303.5 m 49 303.5 l S", Alignment::Right},
      {"in a box", "10 290 42.2 25 re S", Alignment::Center},
      {"in a box with an arrow at it", "10 290 42.2 25 re S 4 300 m 4 306 l 9.5 303 l f",
       Alignment::Center},
      {"in a circle", "10 303 m 10 331 52.2 331 52.2 303 c 52.2 275 10 275 10 303 c S",
       Alignment::Center},
      {"at the end of its cell", "2 290 42 25 re S", Alignment::Right},
  };
  for (const auto& it : cases) {
    open("BT /F 10 Tf 20 300 Td (9999) Tj ET " + std::string(it.drawing));
    EXPECT_EQ(texts->texts().at(0).alignment, it.alignment) << it.what;
  }
  open("BT /F 10 Tf 20 300 Td (9999) Tj 0 -30 Td (8888) Tj ET 2 290 42 25 re S 2 260 42 25 re S");
  for (const auto& price : texts->texts()) EXPECT_EQ(price.alignment, Alignment::Right);
  open(
      "BT /F 10 Tf 20 300 Td (9999 n=9) Tj -3.33 -20 Td (\\(9999 n=9\\)) Tj ET 2 270 76.56 42 re "
      "S");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Center) << "signs in the middle of a cell";
  open("BT /F 10 Tf 20 300 Td (9) Tj 60 0 Td (9) Tj -60 -12 Td (8) Tj 54.44 0 Td (99) Tj ET");
  for (const auto& number : texts->texts()) EXPECT_EQ(number.alignment, Alignment::Right);
  open("BT /F 10 Tf 20 300 Td (9) Tj 60 0 Td (9) Tj -65.56 -12 Td (99) Tj 65.56 0 Td (8) Tj ET");
  for (const auto& number : texts->texts()) EXPECT_EQ(number.alignment, Alignment::Right);
  open("5 290 55 25 re f 1 g BT /F 10 Tf 20 300 Td (9999,00) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Right) << "a sum that nearly fills its box";
  open("BT /F 20 Tf 100 300 Td (9999) Tj /F 7 Tf 44.5 0 Td (/month) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Right) << "a price in front of its unit";
  open("5 290 200 25 re S BT /F 10 Tf 158.86 300 Td (9999,00) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Right) << "a price with a wide margin";
}

TEST_F(EditPage, PartsOfAHeaderTakeNoSecondLine) {
  constexpr std::string_view icons =
      " 48 300 m 56 303 l 48 306 l f 147.4 303 m 155.4 300 l 155.4 "
      "306 l f";
  const std::string title = "BT /F 10 Tf 60 300 Td (Old Garden House) Tj ";
  open(title + "ET" + std::string(icons));
  ASSERT_EQ(texts->texts().at(0).alignment, Alignment::Center);
  EXPECT_EQ(rows({.new_text = "Old Garden Houses and more"}).size(), 2u);
  open(title + "120 0 Td (Part 1) Tj 60 0 Td (May) Tj ET" + std::string(icons));
  EXPECT_FALSE(texts->set({.new_text = "Old Garden Houses and more"}));
}

TEST_F(EditPage, FullLinesOfFewWordsAreNoTable) {
  open(
      "BT /F 10 Tf 20 300 Td [(It) -1600 (was) -1600 (wonderful) -1600 (weather) -1600 (in)] TJ "
      "0 -12 Td 6.16 Tw (the whole country, as far as we) Tj 0 Tw 0 -12 Td (for weeks.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  const std::string text = texts->texts()[0].text;
  const std::string shorter = std::string(text).replace(text.find("weather "), 8, "");
  const auto end_with = [&](const std::string& words) {
    return need(texts->set({.new_text = words})).rows.at(0).letters.back().right;
  };
  EXPECT_NEAR(end_with(shorter), end_with(text), 1);
}

TEST_F(EditPage, ColoursInPiecesHaveNoEdgesInside) {
  // A cell of a word processor: its margins, two paragraphs and what is left below.
  open(
      "0.5 0.7 0.9 rg 20 280 5 40 re f 85 280 5 40 re f 25 300 60 20 re f 25 280 60 20 re f "
      "20 260 70 20 re f 0 g 20 260 70 60 re S BT /F 10 Tf 34 306 Td (Accuracy) Tj ET");
  EXPECT_THAT(rows({.new_text = "Accuracy of letters"}),
              ElementsAre("28 94 Accuracy of ", "41 106 letters"));
}

TEST_F(EditPage, FindsTheTextBelowAWatermark) {
  open(
      "BT /F 80 Tf 0.7 0.7 -0.7 0.7 90 150 Tm (DRAFT) Tj /F 150 Tf 1 0 0 1 100 240 Tm (A) Tj "
      "/F 10 Tf 1 0 0 1 140 250 Tm (Total) Tj ET");
  const auto text_at = [&](float x, float y) {
    const auto found = texts->text_at({x, y});
    return found ? texts->texts()[*found].text : "";
  };
  EXPECT_EQ(text_at(150, 147), "Total");
  EXPECT_EQ(text_at(150, 100), "A");
  EXPECT_EQ(text_at(95, 240), "DRAFT");
  EXPECT_EQ(text_at(250, 240), "") << "in its box, but beside it";
}

TEST_F(EditPage, LabelsStayInTheirShapes) {
  open(
      "20 280 140 60 re S BT /F 10 Tf 34.69 312 Td (Do you want to configure) Tj 21.40 -12 Td "
      "(the client for it?) Tj ET");
  const auto rows =
      need(texts->set(
               {.new_text = "Do you really want to configure all of it in the client for it?"}))
          .rows;
  ASSERT_EQ(rows.size(), 3u);
  EXPECT_NEAR(rows[1].baseline - rows[0].baseline, rows[2].baseline - rows[1].baseline, 0.1);
  // White letters below a band of colour could not be seen. Its edge is that of a clip.
  open(
      "q 0 320 300 80 re W n 0 0 0.6 rg 0 0 300 400 re f Q "
      "1 g BT /F 20 Tf 20 340 Td (Annual Report) Tj ET");
  EXPECT_TRUE(texts->set({.new_text = "Annual Report of us"}));
  EXPECT_FALSE(texts->set({.new_text = "Annual Report of our small garden house"}));
  // Names that fill their boxes nearly touch each other.
  open(
      "20 290 24.6 24 re S 44.6 290 24.6 24 re S BT /F 10 Tf 21.18 300 Td (hope) Tj 24.88 0 Td "
      "(hops) Tj ET");
  EXPECT_EQ(places("hops", "op"), "51 op");
  // So does the name of a slanted line.
  open(
      "40 290 30 24 re S BT /F 10 Tf 43.88 300 Td (hope) Tj 0.7 0.7 -0.7 0.7 28 290 Tm (map) Tj "
      "ET");
  EXPECT_EQ(places("hope", "op"), "49 op");
  // An arrow with names on both sides is no fraction, nor is the box that it leads to.
  open(
      "20 303 m 68 303 l S 70 260 40 80 re S BT /F 10 Tf 42 306 Td (a) Tj 0 -12 Td (b) Tj 36.88 6 "
      "Td (hope) Tj ET");
  EXPECT_EQ(places("hope", "op"), "84 op");
  // A number keeps below its mark, however close a curve comes.
  open("100 310 m 100 316 l S 93.4 297 m 92.6 306 l S BT /F 10 Tf 97.22 300 Td (2) Tj ET");
  EXPECT_EQ(places("2", "20"), "94 20");
  // Nobody knows where a picture that a text just reaches is empty.
  open("q 60 0 0 140 60 250 cm /Im Do Q BT /F 10 Tf 45 300 Td (hope) Tj ET");
  EXPECT_FALSE(texts->set({.new_text = "hope garden"}));
}

TEST_F(EditPage, HeadingsBeginWhereTheyDid) {
  // Another line ends at the same place.
  open(
      "BT /F 20 Tf 20 300 Td (Users) Tj /F 10 Tf 21.1 -24 Td (Shyam) Tj 0 -36 Td (Navjot 2) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
  // A term below an explanation.
  open(
      "BT /F 10 Tf 30 300 Td (What the first of them does.) Tj /M 10 Tf -10 -14 Td (next = 2) Tj "
      "ET");
  EXPECT_EQ(texts->texts().size(), 2u);
  // What stands close below is no limit of a sum.
  open("BT /F 10 Tf 20 300 Td (Registration) Tj 0 -9 Td (\\(if known\\)) Tj ET");
  EXPECT_THAT(rows({.new_text = "Number"}), ElementsAre("20 100 Number"));
}

TEST_F(EditPage, OnlyWhatHasToMoveMoves) {
  // Other lines have wider holes.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks were "
      "striking thirteen when a) Tj T* (man slipped quickly through) Tj T* (all-too-heavy doors "
      "of a house.) Tj ET");
  std::string text = texts->texts().at(0).text;
  text.replace(text.find("thirteen"), 8, "two");
  EXPECT_THAT(
      rows({.new_text = text}),
      ElementsAre("20 100 It was a bright cold day in April, and the ",
                  "20 112 clocks were striking two when a ", "20 124 man slipped quickly through ",
                  "20 136 all-too-heavy doors of a house."));
  // Nor does a word leave its cell.
  open("BT /F 10 Tf 20 300 Td (one two three) Tj ET 38 295 m 38 315 l 56.4 295 m 56.4 315 l S");
  EXPECT_EQ(places("one two three", "one three"), "20 one 58 three");
  open("BT /F 10 Tf 20 300 Td [(-5.0) -400 (-2.5) -566 (0.0) -733 (2.5) -733 (5.0)] TJ ET");
  EXPECT_THAT(places("-5.0 -2.5 0.0 2.5 5.0", "-5.0 -2.5 2.5 5.0"),
              ::testing::EndsWith(" 85 2.5 107 5.0"));
  // What stands beside a word holds it there.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks "
      "which) Tj 90 0 Td (struck) Tj ET");
  EXPECT_THAT(rows({.new_text = "It was a cold day in April, and the clocks which"}),
              ElementsAre("20 100 It was a cold day in April, and the ", "20 112 clocks which"));
  // A line that was ended by hand grows, even if it becomes the longest one.
  open("BT /F 10 Tf 12 TL 55 200 Td (First use: one) Tj T* (Second use: two) Tj ET");
  EXPECT_THAT(rows({.new_text = "First use: one and a half\nSecond use: two"}),
              ElementsAre("55 200 First use: one and a half", "55 212 Second use: two"));
  // The second line of a paragraph begins where those of others do.
  open(
      "BT /F 10 Tf 35 300 Td (It was a bright cold day in April, and the clocks) Tj -15 -12 Td "
      "(were striking thirteen.) Tj 15 -36 Td (Nobody was there to see it, as all were in) Tj ET");
  const std::string indented = "Nobody was there to see it, as all were in";
  const auto found = std::ranges::find(texts->texts(), indented, &EditablePage::Text::text);
  ASSERT_NE(found, texts->texts().end());
  EXPECT_THAT(rows({.text = static_cast<size_t>(found - texts->texts().begin()),
                    .new_text = indented + " some other place"}),
              ElementsAre(::testing::StartsWith("35 "), ::testing::StartsWith("20 ")));
  // But not those behind the next heading.
  open(
      "BT /F 10 Tf 20 360 Td (Nobody was there to see it, as all were in) Tj /F 12 Tf 0 -36 Td "
      "(Sources) Tj /F 10 Tf 0 -24 Td (It was a bright cold day in April, and the clocks) Tj "
      "15 -12 Td (were striking thirteen.) Tj ET");
  EXPECT_THAT(rows({.new_text = indented + " some other place and time"}),
              ElementsAre(::testing::StartsWith("20 "), ::testing::StartsWith("20 ")));
  // A sign that ends a sentence begins no line.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, was it ?) Tj T* (The clocks "
      "were striking thirteen when a) Tj T* (man slipped through the doors.) Tj ET");
  text = texts->texts()[0].text;
  EXPECT_THAT(rows({.new_text = "So " + text}),
              ::testing::Contains(::testing::HasSubstr(" it ? The clocks")));
  // The label of a box stays in the middle of it.
  open("BT /F 10 Tf 42.2 300 Td (9999 abc) Tj ET 35 285 55.9 37 re S");
  const auto label = rows({.new_text = "9999 abc def"});
  ASSERT_EQ(label.size(), 2u);
  EXPECT_THAT(label[0], ::testing::HasSubstr(" 94 "));
  EXPECT_THAT(label[1], ::testing::HasSubstr(" 106 "));
  // Lines at the right, and in the middle, where they have no more room.
  open("BT /F 10 Tf 180 300 Td (The garden of all) Tj 22.8 -12 Td (Version two) Tj ET");
  EXPECT_THAT(rows({.new_text = "The garden and house of all Version two"}),
              ElementsAre(::testing::HasSubstr(" 100 The garden and house of all "),
                          ::testing::HasSubstr(" 112 Version two")));
  open("BT /F 20 Tf 39.38 300 Td (A heading across a page) Tj ET");
  const auto heading = rows({.new_text = "A heading across a page that is narrow"});
  ASSERT_EQ(heading.size(), 2u);
  EXPECT_GT(std::stoi(heading[1]), 80) << heading[1];
  // The title of a chapter ends at the margin, beside the number of the page.
  open("BT /F 10 Tf 20 380 Td (42) Tj 113.2 0 Td (The House and Its Old Garden) Tj ET");
  EXPECT_THAT(places("The House and Its Old Garden", "The Houses and Its Old Garden"),
              ::testing::StartsWith("128 "));
  // Two lines that end at the very same place, but begin only nearly so.
  open(
      "BT /F 10 Tf 20 380 Td (The book of all the other ones) Tj 130 -50 Td (for the house) Tj "
      "1.66 -18 Td (12 July 2014) Tj ET");
  EXPECT_THAT(places("12 July 2014", "2 July 2014"), ::testing::StartsWith("157 "));
  // The line of a word that goes stays empty.
  open("BT /F 10 Tf 12 TL 20 300 Td (Call:) Tj T* (the second, longer line of it) Tj ET");
  EXPECT_THAT(rows({.new_text = "\nthe second, longer line of it"}),
              ::testing::Contains("20 112 the second, longer line of it"));
}

TEST_F(EditPage, LongerItemsGoOnBelowTheirFirstWord) {
  open(
      "BT /F 10 Tf 20 300 Td (\\225) Tj 10 0 Td (An item of a list that is nearly as long as a "
      "line) Tj ET");
  const auto changed = rows(
      {.new_text = "• An item of a list that is nearly as long as a line, and now much longer"});
  ASSERT_EQ(changed.size(), 2u);
  EXPECT_THAT(changed[1], ::testing::StartsWith("30 "));
  EXPECT_THAT(rows({.new_text = "• An item of a list\nthat is nearly as long as a line"}),
              ElementsAre("20 100 • An item of a list", "30 112 that is nearly as long as a line"));
  open("BT /F 10 Tf 20 300 Td (label) Tj 50 0 Td (What it means, in nearly a line of text) Tj ET");
  const auto labelled =
      rows({.new_text = "label What it means, in nearly a line of text that is longer now"});
  ASSERT_EQ(labelled.size(), 2u);
  EXPECT_THAT(labelled[1], ::testing::StartsWith("70 "));
  // What comes in front of the number pushes on all of it.
  open(
      "BT /F 10 Tf 20 300 Td (2.) Tj 20 0 Td (It was a bright cold day in April, and) Tj "
      "0 -12 Td (the clocks were striking thirteen.) Tj ET");
  EXPECT_THAT(rows({.new_text = "Number " + texts->texts()[0].text}),
              ElementsAre("20 100 Number 2. It was a bright cold day in ",
                          "40 112 April, and the clocks were striking ", "40 124 thirteen."));
}

TEST_F(EditPage, EastAsianLinesEndBetweenLetters) {
  const auto line = [](char32_t first, int count) {
    std::string hex;
    for (int i = 0; i < count; ++i) hex += fmt::format("{:04x}", static_cast<int>(first) + i);
    return "<" + hex + "> Tj T* ";
  };
  // Three lines of 10 letters and one of 4: 一丁丂... 倀倁..., 刀刁..., 吀吁...
  open("BT /C 10 Tf 12 TL 20 300 Td " + line(0x4e00, 10) + line(0x5000, 10) + line(0x5200, 10) +
       line(0x5400, 4) + "ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  TextWish wish{.new_text = texts->texts()[0].text};
  EXPECT_EQ(wish.new_text.size(), 34u * 3) << "no blanks between the lines";
  wish.new_text.insert(15, "的的，");
  const auto changed = rows(wish);
  ASSERT_EQ(changed.size(), 4u);
  EXPECT_EQ(changed[0], "20 100 一丁丂七丄的的，丅丆");
  EXPECT_THAT(changed[1], ::testing::StartsWith("20 112 万丈三"));
  // No comma begins a line, though it stands apart.
  wish.new_text = std::string(texts->texts()[0].text).insert(27, "的 ，");
  EXPECT_THAT(rows(wish)[1], ::testing::StartsWith("20 112 的 ，"));
  // Blanks that are typed around a word stay.
  wish.new_text = std::string(texts->texts()[0].text).insert(15, " a ");
  const auto row = need(texts->set(wish)).rows[0];
  EXPECT_GT(row.letters[6].x, row.letters[5].right + 1.5);
  // A stop hangs out of the column, letters do not.
  open("BT /C 10 Tf 12 TL 20 300 Td " + line(0x4e00, 10) +
       "<500050015002500350045005500650075008500a3002> Tj T* " + line(0x5200, 10) +
       line(0x5400, 4) + "ET");
  wish.new_text = std::string(texts->texts().at(0).text).insert(15, "的");
  EXPECT_NEAR(need(texts->set(wish)).rows[1].letters.back().right, 120, 1);
  // Two lines tell how wide their column is.
  open("BT /C 10 Tf 12 TL 20 300 Td " + line(0x4e00, 20) + line(0x5000, 14) + "ET");
  wish.new_text = std::string(texts->texts().at(0).text).erase(0, 6);
  EXPECT_LT(need(texts->set(wish)).rows[0].letters.back().right, 221);
}

TEST_F(EditPage, EastAsianLettersFromBelowKeepTogetherBehindALatinWord) {
  const auto letters = [](int first, int count) {
    std::string hex;
    for (int i = 0; i < count; ++i) hex += fmt::format("{:04x}", first + i);
    return "<" + hex + "> Tj ";
  };
  // Fifteen letters, "ab" and one more; seventeen below them, and eight.
  open("BT /C 10 Tf 20 300 Td " + letters(0x4e00, 15) +
       "/F 10 Tf 153 0 Td (ab) Tj /C 10 Tf 14.12 0 Td " + letters(0x4e20, 1) + "-167.12 -12 Td " +
       letters(0x5000, 17) + "0 -12 Td " + letters(0x5200, 8) + "ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  std::string text = texts->texts()[0].text;
  text.erase(0, text.find("ab"));
  const auto row = need(texts->set({.new_text = text})).rows.at(0);
  ASSERT_GE(row.letters.size(), 6u);
  EXPECT_NEAR(row.letters[5].x - row.letters[3].x, 20, 2);
}

TEST_F(EditPage, EastAsianSentencesGoOnInTheirCells) {
  const std::string cells =
      "14 270 112 50 re S 126 270 60 50 re S BT /F 10 Tf 130 300 Td (a) Tj 30 -12 Td (b) Tj ";
  for (const std::string_view sentence :
       {"/C 10 Tf -140 12 Td <4e004e014e024e034e044e054e064e074e084e09> Tj 0 -12 Td "
        "<5000500150023002> Tj ET",
        "-140 12 Td (1.) Tj /C 10 Tf 8.34 0 Td <4e004e014e024e034e044e054e064e074e08> Tj 0 -12 Td "
        "<50003002> Tj ET"}) {
    open(cells + std::string(sentence));
    EXPECT_EQ(texts->texts().size(), 3u) << sentence;
  }
}

TEST_F(EditPage, NewLettersStayOffWhatStandsThere) {
  const auto refusal = EngineError(EngineError::Kind::TextWouldMoveOthers).message();
  const struct {
    std::string_view what, content, before, after;
  } cases[] = {
      {"a curve", "BT /F 10 Tf 20 300 Td (a) Tj ET 60 280 m 50 300 50 306 60 330 c S", "a",
       "a longer label"},
      {"the side of a pale box with round corners",
       "q /P gs 14 290 m 66 290 l 70 290 70 290 70 294 c 70 316 l 70 320 70 320 66 320 c 14 320 l "
       "10 320 10 320 10 316 c 10 294 l 10 290 10 290 14 290 c f Q BT /F 10 Tf 20 300 Td (a) Tj "
       "ET",
       "a", "a longer label"},
      {"the next head, above lines that begin where theirs do",
       "BT /F 10 Tf 20 300 Td (one) Tj 60 0 Td (two) Tj 60 0 Td (one) Tj /F 6 Tf -60 -9 Td (more "
       "about these two) Tj ET",
       "two", "two garden houses"},
      {"the white below, in narrow rows beside the next text",
       "BT /F 10 Tf 40 300 Td (Vol: 39) Tj 55 0 Td (No: 3) Tj ET", "Vol: 39", "Vol: 39 of river"},
      {"a picture between the text and the next one",
       "BT /F 10 Tf 20 300 Td (a script [) Tj 50 0 Td (4b59]) Tj ET 59 301 m 62 308 l 67 301 l f",
       "a script [", "a ["},
      {"the margin, behind a label",
       "BT /F 10 Tf 120 300 Td (comments) Tj 50 0 Td (:) Tj 7 0 Td (abc@de.fg) Tj ET",
       "comments : abc@de.fg", "comments : a-longer-name@and-address.org"},
      {"a line that ended at the text", "BT /F 10 Tf 20 300 Td (a) Tj ET 26 303 m 290 303 l S", "a",
       "a label"},
      {"what stands under a word that moves",
       "BT /F 10 Tf 20 300 Td (= lim x) Tj /F 7 Tf 11 -7 Td (n) Tj ET", "= lim x", "= the lim x"},
      {"the label of another text, in front of a new line",
       "BT /F 10 Tf 12 TL 60 300 Td (It was a bright cold day in April, and the) Tj T* "
       "(clocks were striking thirteen. Winston) Tj -30 -12 Td (label) Tj ET",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston slipped "
       "quickly through the doors"},
      {"the background of a word that moves",
       "1 0.9 0 rg 52 297 21 12 re f 0 g BT /F 10 Tf 20 300 Td (an old word here) Tj ET",
       "an old word here", "an older word here"},
      {"the limit below a sum that moves",
       "BT /F 10 Tf 20 300 Td (A =) Tj /X 10 Tf 17 7.5 Td (P) Tj /F 10 Tf 12 -7.5 Td (q + r) Tj "
       "/F 7 Tf -9 -15 Td (m) Tj ET",
       "A = \ufffdq + r", "A = b \ufffdq + r"},
      {"a bracket among the letters that move",
       "BT /F 10 Tf 20 300 Td (f = E log) Tj /X 10 Tf 22 9 Td (Q) Tj ET", "f = E log",
       "f = a E log"},
      {"the line of a formula",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* "
       "(clocks were striking thirteen. Winston) Tj 80 -12 Td (f = 13) Tj ET",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston slipped "
       "quickly through the doors"},
      {"the edge of a table without sides",
       "BT /F 10 Tf 20 300 Td (a cell) Tj ET 20 315 m 80 315 l 20 290 m 80 290 l S", "a cell",
       "a cell that is longer"},
      {"the sides of a frame that ends with the page",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks "
       "were striking thirteen. Winston) Tj ET 15 285 m 15 320 l 220 320 l 220 285 l S",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston slipped "
       "quickly through the doors"},
      {"the label of an amount",
       "BT /F 10 Tf 1 0 0 1 100 300 Tm (Total:) Tj 1 0 0 1 132.2 300 Tm (20.00) Tj "
       "1 0 0 1 105.5 312 Tm (Tax:) Tj 1 0 0 1 137.8 312 Tm (7.00) Tj "
       "1 0 0 1 101.7 324 Tm (Sum:) Tj 1 0 0 1 137.8 324 Tm (8.00) Tj ET",
       "20.00", "1,120.00"},
      {"the edge that long lines share",
       "BT /F 10 Tf 40 TL 20 380 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
       "(the clocks were striking thirteen. He) Tj T* 1.62 Tw (was a bright cold It day in April, "
       "and) Tj T* 0 Tw (It was a bright and cold day in April) Tj /F 14 Tf 0 -14 Td (clocks) Tj "
       "ET",
       "It was a bright and cold day in April", "It was a bright and cold day in April alone"},
      {"the next column, for a line of a program",
       "BT /F 10 Tf 40 TL 20 380 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
       "(the clocks were striking thirteen. He) Tj T* 1.62 Tw (was a bright cold It day in April, "
       "and) Tj 0 Tw /M 8 Tf 0 -20 Td (name = names[first] + rest[1];) Tj /F 10 Tf 200 -20 Td "
       "(another) Tj ET",
       "name = names[first] + rest[1];", "name = names[first] + rest[1] + rest[2];"},
      {"the next statement of a program, behind a remark",
       "BT /M 8 Tf 20 300 Td (name = the first;) Tj 130 0 Td (# the first one) Tj -130 -10 Td "
       "(next = second;) Tj ET",
       "# the first one", "# the first one of all that there are"},
      {"the next paragraph, which would be taken for its end",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks "
       "were striking thirteen. Winston) Tj 0 -24 Td (It was a bright cold day in April, and the) "
       "Tj T* (clocks) Tj ET",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston slipped "
       "quickly through the doors"},
      {"a raised sign behind a number that moves",
       "BT /F 10 Tf 20 300 Td (located at 75) Tj /F 3.5 Tf 59.5 4.5 Td (o) Tj ET", "located at 75",
       "it is located at 75"},
      {"a heading, which would lose the white above it",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks "
       "were striking thirteen. Winston) Tj /F 12 Tf 0 -28 Td (Another heading) Tj ET",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston slipped "
       "quickly through the doors"},
      {"what lies beside the line of a fraction",
       "0.4 w 26 303 m 48.8 303 l S BT /F 10 Tf 29 306 Td (one) Tj -3 -13 Td (other) Tj ET", "one",
       "one and more"},
      {"a blank to be filled in behind the last line",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks "
       "were striking) Tj ET 112 283 m 198 283 l S",
       "It was a bright cold day in April, and the clocks were striking",
       "It was a bright and very cold day in April, and the clocks were striking"},
      {"the end of a table that is open at the right",
       "10 314 m 150 314 l 60 286 m 60 314 l S BT /F 10 Tf 12 TL 15 298 Td (Apples) Tj "
       "1 0 0 1 65 304 Tm (The red ones of) Tj T* (the garden) Tj ET",
       "The red ones of the garden",
       "The red ones of the garden and the green ones of all the other gardens that are here as "
       "well as at other places"},
      {"the other rows of a table, which have a colour",
       "0.9 g 20 312 60 12 re f 20 288 60 12 re f 0 g BT /F 10 Tf 30 303 Td (test two) Tj ET",
       "test two", "test two, three and four"},
      {"the end of a full line, behind a gap as wide as between columns",
       "BT /F 10 Tf 20 300 Td (Winston Able.) Tj 189.98 0 Td (Clocks of a gar-) Tj ET",
       "Clocks of a gar-", "Clocks of gar-"},
      {"the margin, behind a line that ends with its sentence among those that fill their column",
       "BT /F 10 Tf 12 TL 2.65 Tw 32 340 Td (Left side of it. Left side of it. Left side of it. "
       "Left.) Tj 0 Tw -12 -12 Td (Left side of it. Left side of it. Left side of it.) Tj 3.212 Tw "
       "12 -12 Td (Other left side. Other left side. Other side. Other) Tj 2.578 Tw -12 -12 Td "
       "(left side. Other left side. Other left side. Other sides) Tj 0 Tw 0 -12 Td (left side. "
       "Other left side.) Tj ET",
       "Left side of it. Left side of it. Left side of it. Left.\nLeft side of it. Left side of "
       "it. Left side of it.",
       "Left side and more of it. Left side of it. Left side of it. Left.\nLeft side of it. Left "
       "side of it. Left side of it."},
  };
  for (const auto& it : cases) {
    open(it.content);
    const auto text = std::ranges::find(texts->texts(), it.before, &EditablePage::Text::text);
    ASSERT_NE(text, texts->texts().end()) << it.what;
    TextWish wish{.text = static_cast<size_t>(text - texts->texts().begin()),
                  .new_text = std::string(it.after)};
    EXPECT_EQ(apply(ChangeText{key(), std::string(it.before), wish}), refusal) << it.what;
    wish.may_overlap = true;
    EXPECT_EQ(apply(ChangeText{key(), std::string(it.before), wish}), "") << it.what;
  }
}

TEST_F(EditPage, TakesTheRoomThatIsThere) {
  const struct {
    std::string_view what, content, before, after, places;
  } cases[] = {
      {"white on white has no edge",
       "1 1 1 rg 10 290 40 30 re f 0 g BT /F 10 Tf 20 300 Td (one) Tj ET", "one", "one and more",
       "20 one 39 and 59 more"},
      {"thin pieces of white behind the letters belong to no frame",
       "1 1 1 rg 37.5 297 1 12 re f 0 g BT /F 10 Tf 20 300 Td (one more) Tj ET", "one more",
       "one and more", "20 one 39 and 59 more"},
      {"a link below another one is no half of a fraction",
       "0.4 w 20 313 m 36.7 313 l S 20 298 m 36.7 298 l S BT /F 10 Tf 20 315 Td (eon) Tj 0 -15 Td "
       "(one) Tj ET",
       "one", "one and more", "20 one 39 and 59 more"},
      {"a pattern that is hardly seen",
       "q /P gs 60 280 m 40 300 40 306 60 330 c 90 330 90 280 60 280 c f Q BT /F 10 Tf 20 300 Td "
       "(one) Tj ET",
       "one", "one and more", "20 one 39 and 59 more"},
      {"two lines that may have ended at the margin of the page",
       "BT /F 20 Tf 20 300 Td (All of these houses) Tj 0 -24 Td (surroundings) Tj ET",
       "All of these houses surroundings", "All of these old houses surroundings",
       "20 All 48 of 70 these 125 old 157 houses"},
      {"a cell that its words fill has room for shorter ones",
       "0.9 g 18 296 40.7 13 re f 0 g 18 280 m 18 330 l 58.7 280 m 58.7 330 l S BT /F 10 Tf 20 300 "
       "Td (Quantity) Tj ET",
       "Quantity", "One", "29 One"},
      {"a number may begin where the others of its column do",
       "64 250 m 64 312 l S BT /F 10 Tf 20 300 Td (644.2422) Tj 46.4 0 Td (667.2315) Tj -46.4 -14 "
       "Td (808.5127) Tj 57.52 0 Td (809.52) Tj -57.52 -14 Td (362.1139) Tj 46.4 0 Td (345.1106) "
       "Tj -40.84 -14 Td (62.1139) Tj 46.4 0 Td (45.1106) Tj ET",
       "809.52", "809.5291", "66 809.5291"},
      {"the white between two lines of the next cell is not free",
       "BT /F 10 Tf 20 300 Td (one) Tj 40 8 Td (It was a bright cold day) Tj 0 -16 Td (and nobody "
       "was there) Tj ET",
       "one", "one and more", "changing this text would also move other text on the page"},
      {"a date below ragged lines ends at the margin",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the clocks were all) "
       "Tj T* (striking thirteen in all of the houses that they had) Tj T* (seen.) Tj 193 -30 Td "
       "(4 May 2026) Tj ET",
       "4 May 2026", "14 May 2026", "207 14 221 May 243 2026"},
      {"numbers part paragraphs",
       "BT /F 10 Tf 12 TL 20 300 Td (1. It was bright, and the clocks) Tj T* (were all striking "
       "thirteen there) Tj 0 -24 Td (2. It was cold, and the clocks) Tj ET",
       "1. It was bright, and the clocks were all striking thirteen there",
       "1. It was bright, and all of the other clocks were all striking thirteen there at once",
       "20 1. 31 It 39 was 60 bright, 91 and 110 all 123 of 134 the"},
      {"at the right edge, with another text too close at the left",
       "BT /F 10 Tf 60 300 Td (1) Tj 139.4 0 Td (6) Tj 35.04 0 Td (7) Tj ET", "7", "7 on al",
       "234 7 243 on 257 al"},
      {"the next cell of a row without lines",
       "BT /F 10 Tf 20 300 Td (locked cell) Tj 56 0 Td (non locked cell) Tj ET",
       "locked cell non locked cell", "locked sell non locked cell",
       "20 locked 52 sell 76 non 95 locked 127 cell"},
      {"a title above a column that it does not stand in",
       "BT /F 20 Tf 20 340 Td (Houses and Gardens) Tj /F 7 Tf 12 TL 0 -50 Td (all of the houses "
       "and the gardens, too) Tj T* (and all of the gardens the houses, too) Tj T* (the gardens "
       "and all of the houses, too) Tj T* (the houses and all of the gardens, too) Tj ET",
       "Houses and Gardens", "Houses and my Gardens", "20 Houses 93 and 132 my 165 Gardens"},
      {"single letters stand closer than cells",
       "BT /F 10 Tf 20 300 Td "
       "[(v)-300(1)-300(2)-300(.)-300(0)-878(x)-878(v)-300(1)-300(2)-300(.)-300(0)] TJ ET",
       "v 1 2 . 0 x v 1 2 . 0", "v 1 3 . 0 x v 1 2 . 0",
       "20 v 28 1 37 3 45 . 51 0 65 x 79 v 87 1 96 2 104 . 110 0"},
      {"the middle of a circle stays its middle",
       "0 0 m 40 303 m 40 319 10 319 10 303 c 10 287 40 287 40 303 c S BT /F 10 Tf 21.7 300 Td (A) "
       "Tj ET",
       "A", "ABC", "15 ABC"},
      {"a number that no others stand above goes along",
       "BT /F 10 Tf 20 300 Td (A title that is as long as any other) Tj 165 0 Td (43) Tj ET",
       "A title that is as long as any other 43", "A title that is longer than nearly any other 43",
       "20 A 29 title 48 that 67 is 77 longer 108 than 130 nearly 160 any 179 other 219 43"},
      {"equal lines end at one place by themselves",
       "BT /F 10 Tf 40 TL 20 380 Td (All is well in part 1 of the whole) Tj T* (All is well in "
       "part 2 of the whole) Tj T* (All is well in part 3 of the whole) Tj T* (All is well in part "
       "4 of the whole) Tj ET",
       "All is well in part 2 of the whole", "All was well in part 2 of the whole",
       "20 All 34 was 54 well 74 in 85 part 105 2 113 of 124 the 141 whole"},
      {"a title grows at both sides, whatever the indent of the lines below",
       "BT /F 14 Tf 53.9 300 Td (Some words that make the title) Tj /F 10 Tf -8.9 -60 Td (A first "
       "line that begins with an indent) Tj -15 -12 Td (and one that does not, though it is as "
       "long) Tj 15 -12 Td (Another one begins with an indent) Tj 0 -12 Td (And one more begins "
       "with one) Tj ET",
       "Some words that make the title", "Some words that make the title now",
       "39 Some 80 words 121 that 148 make 186 the 210 title 235 now"},
      {"the rest of a sentence behind a sign goes over the edge of the column",
       "BT /F 10 Tf 40 TL 20 380 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
       "(the clocks were striking thirteen. He) Tj T* 1.62 Tw (was a bright cold It day in April, "
       "and) Tj 0 Tw 137.3 -20 Td (, all of it) Tj ET",
       ", all of it", ", all of them", "157 , 163 all 176 of 187 them"},
      {"a watermark has nothing to say",
       "0.75 g 60 280 m 60 320 l 65 320 l 70 300 l 75 320 l 80 320 l 80 280 l 75 280 l 75 310 l 70 "
       "295 l 65 310 l 65 280 l f 0 g BT /F 10 Tf 20 300 Td (one) Tj ET",
       "one", "one and more", "20 one 39 and 59 more"},
      {"a sign below that begins its line is in no column",
       "BT /M 8 Tf 20 300 Td (data = b) Tj 24 -20 Td (= cde) Tj ET", "data = b", "yellow = b",
       "20 yellow 54 = 63 b"},
      {"a word that touched the one before it leaves a blank",
       "BT /M 10 Tf 20 300 Td [(a house) -160 (-garden all of it)] TJ ET",
       "a house -garden all of it", "a house all of it", "20 a 32 house 68 all 92 of 110 it"},
      {"what stands behind an icon stays there",
       "BT /F 10 Tf 20 300 Td (a garden) Tj 55 0 Td (.) Tj ET 63 301 m 66 308 l 70 301 l f",
       "a garden .", "a .", "20 a 75 ."},
      {"names below a row of pictures stay there",
       "BT /F 10 Tf 20 300 Td (bane) Tj 31 0 Td (open) Tj 31 0 Td (nape) Tj 31 0 Td (bone) Tj ET",
       "bane open nape bone", "open nape bone", "51 open 82 nape 113 bone"},
      {"two short lines grow each by itself",
       "BT /F 10 Tf 20 300 Td (i = i MOD 256) Tj 0 -12 Td (return i) Tj ET",
       "i = i MOD 256 return i", "i = i + k MOD 256 return i",
       "20 i 25 = 34 i 39 + 47 k 55 MOD 81 256"},
      {"dots between two numbers lead nowhere", "BT /M 10 Tf 20 300 Td (7 .. 0) Tj ET", "7 .. 0",
       "the 7 .. 0", "20 the 44 7 56 .. 74 0"},
      {"typewritten lines keep their gaps",
       "BT /M 10 Tf 20 300 Td (It was a bright cold day in April, and all) Tj ET",
       "It was a bright cold day in April, and all",
       "It was a bright cold day in April, and all of",
       "20 It 38 was 62 a 74 bright 116 cold 146 day 170 in 188 April, 230 and 254 all"},
      {"an item whose first line has gone begins where it did",
       "BT /F 10 Tf 20 300 Td (1.) Tj 15 0 Td (It was a bright cold day in April, and all of) Tj "
       "0 -12 Td (the clocks) Tj ET",
       "1. It was a bright cold day in April, and all of the clocks", "1. the clocks",
       "20 1. 35 the 52 clocks"},
      {"names behind equal titles have lines of their own",
       "BT /F 10 Tf 12 TL 20 300 Td (prof. dr. A. House, of the garden) Tj T* (prof. dr. B. River, "
       "of the house) Tj T* (prof. dr. C. Day) Tj ET",
       "prof. dr. A. House, of the garden", "prof. dr. A. House, of all the gardens",
       "20 prof. 43 dr. 57 A. 69 House, 104 of 115 all 128 the 145 gardens"},
      {"so have the steps of a program",
       "BT /M 10 Tf 12 TL 20 300 Td (if a then override all of it) Tj 12 -12 Td (house = day) Tj "
       "ET",
       "if a then override all of it", "if a then all", "20 if 38 a 50 then 80 all"},
      {"links below each other have no line of a fraction between them",
       "BT /F 10 Tf 20 314 Td (one) Tj 0 -14 Td (eno) Tj ET 20 312 m 36.68 312 l S 20 298 m 36.68 "
       "298 l S",
       "eno", "eno and more", "20 eno 39 and 59 more"},
      {"output that is as long as the one above",
       "BT /M 10 Tf 20 340 Td ([1] +exp\\(2.92\\)) Tj 0 -40 Td ([1] +exp\\(6.31\\)) Tj ET",
       "[1] +exp(6.31)", "[1] +exp(6.3", "20 [1] 44 +exp(6.3"},
      {"two texts of a header, one at each margin",
       "BT /F 10 Tf 42.17 380 Td (It was a bright cold day in April) Tj 155.07 0 Td (Chapter 1234) "
       "Tj ET",
       "It was a bright cold day in April Chapter 1234",
       "It was a bright cold day in April Chapter 1",
       "42 It 51 was 71 a 79 bright 107 cold 128 day 147 in 158 April 214 Chapter 252 1"},
      {"a program whose words have the room of typewritten ones",
       "BT /F 10 Tf 20 300 Td [(f)-341(i)-341(t)] TJ 24 0 Td [(t)-248(i)-248(e)] TJ 24 0 Td "
       "[(r)-118(u)-118(n)] TJ 24 0 Td [(s)-63(u)-63(n)] TJ 24 0 Td [(o)-44(n)-44(e)] TJ ET",
       "fit tie run sun one", "fit mill of run sun one",
       "20 fit 44 mill 72 of 90 run 114 sun 138 one"},
      {"a page number has room on the other side",
       "BT /F 10 Tf 20 30 Td (The text of the footer) Tj 250 0 Td (35) Tj ET", "35", "35 of 40",
       "245 35 259 of 270 40"},
      {"sentences that differ in their numbers do not tell where the column ends",
       "BT /F 5 Tf 20 TL 20 340 Td (Seen in line 12 of all the clocks in April) Tj T* (Seen in "
       "line 34 of all the clocks in April) Tj T* (Seen in line 56 of all the clocks in April) Tj "
       "T* (Seen in line 78 of all the clocks in April) Tj T* (Seen in line 90 of all the clocks "
       "in April) Tj ET",
       "Seen in line 56 of all the clocks in April",
       "Seen in line 56 of all the clocks in April, there",
       "20 Seen 33 in 38 line 48 56 54 of 60 all 66 the 75 clocks 90 in 95 April, 108 there"},
      {"short lines between longer ones were ended by hand",
       "BT /F 10 Tf 12 TL 35 324 Td (It was a bright cold day in April, and all of the clocks) Tj "
       "-15 -15 Td (All the houses, and all) Tj T* (of the clocks in April,) Tj T* (were striking "
       "there all) Tj 15 -15 Td (It was a bright cold day in April, and all of the houses) Tj ET",
       "All the houses, and all of the clocks in April, were striking there all",
       "All of the other old houses, and all of the clocks in April, were striking there all",
       "20 All 34 of 45 the 62 other 87 old 103 houses, 141 and 161 all"},
      {"the edge of the cell before is no blank to fill in",
       "0.7 w 20 284 m 96 284 l S 98 284 m 280 284 l S BT /F 10 Tf 12 TL 100 300 Td (It was a "
       "bright cold day in April, and) Tj T* (all the clocks) Tj ET",
       "It was a bright cold day in April, and all the clocks",
       "It was a very bright cold day in April, and all the clocks",
       "100 It 108 was 129 a 137 very 159 bright 187 cold 208 day 227 in"},
      {"what a map hides of its marks is no shadow of the title",
       "q 0 0 300 250 re W n 20 298 m 24 298 l 28 298 l 32 299 l 36 300 l 37 303 l 37 306 l 33 307 "
       "l 29 307 l 25 307 l 21 306 l 20 303 l f Q BT /F 10 Tf 20 300 Td (one more) Tj ET",
       "one more", "two more", "20 two 38 more"},
  };
  for (const auto& it : cases) {
    open(it.content);
    EXPECT_EQ(places(it.before, std::string(it.after)), it.places) << it.what;
  }
  // The rest of a text goes up when its first line has gone.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and) Tj T* (the clocks) Tj "
      "ET");
  EXPECT_THAT(rows({.new_text = "the clocks"}), ElementsAre("20 100 the clocks"));
}

TEST_F(EditPage, UnderscoresGoWithTheirLetters) {
  // Printers' programs draw them as one point, stretched.
  open(
      "BT /F 10 Tf 20 300 Td (A word a) Tj ET q 3 0 0 0.4 59 299 cm BI /IM true /W 1 /H 1 /BPC 1 "
      "ID \x01 EI Q BT /F 10 Tf 63 300 Td (b) Tj ET");
  const std::string text = texts->texts().at(0).text;
  ASSERT_EQ(text, "A word a b");
  const auto left_of_line = [&](const std::string& after) {
    const auto rules = need(texts->set({.new_text = after})).rules;
    return rules.empty() ? 0 : rules[0].box.x;
  };
  EXPECT_NEAR(left_of_line("A longer word ab b"), 95, 1);
  EXPECT_NEAR(left_of_line("A word x b"), 59, 1) << "another letter in its place";
  EXPECT_EQ(left_of_line("A word b"), 0);
  // A blank to fill in begins where its label ends now.
  open("BT /F 10 Tf 20 300 Td (Name:) Tj ET 52 299 m 200 299 l S");
  EXPECT_NEAR(left_of_line("First name:"), 72.5, 1);
  EXPECT_NEAR(left_of_line("No:"), 52, 1);
}

TEST_F(EditPage, DrawnUnderscoresHoldTheirWordsTogether) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, a name) Tj T* (and the "
      "clocks were striking.) Tj ET 166.7 299 2.8 0.4 re f");
  const std::string text = texts->texts().at(0).text;
  for (const auto& row : rows({.new_text = "So " + text}))
    EXPECT_FALSE(row.ends_with(" a ")) << row;
  // "__init__" begins a line, and stands behind another word afterwards.
  open(
      "BT /F 10 Tf 20 300 Td (It was a bright cold day in April, and then) Tj 6.6 -12 Td (init) Tj "
      "20 0 Td (was striking.) Tj ET 20 287.6 3 0.4 re f 23.3 287.6 3 0.4 re f 40.2 287.6 3 0.4 re "
      "f 43.5 287.6 3 0.4 re f");
  const auto rules = need(texts->set({.new_text = "So " + texts->texts()[0].text})).rules;
  std::vector<double> places;
  for (const auto& rule : rules) places.push_back(rule.box.x);
  ASSERT_EQ(places.size(), 4u) << texts->texts()[0].text << "|" << texts->texts().size();
  EXPECT_GT(places[0], 35);
  EXPECT_NEAR(places[1] - places[0], 3.3, 0.1);
  EXPECT_NEAR(places[2] - places[0], 20.2, 0.1);
  EXPECT_NEAR(places[3] - places[0], 23.5, 0.1);
}

TEST_F(EditPage, JoinsCapitalsThatThePageHasInOnePiece) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It is given without any, and it comes WITH-) Tj T* (OUT A "
      "WARRANTY in any of its HOME-) Tj T* (MADE parts.) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text,
            "It is given without any, and it comes WITHOUT A WARRANTY in any of its HOME-MADE "
            "parts.");
}

TEST_F(EditPage, TwoFullLinesWithAnIndentAreNoTextAtTheRight) {
  // "mm" is as wide as the indent.
  open(
      "BT /F 10 Tf 20 360 Td (Before it) Tj 0 -30 Td (and before that) Tj 16.66 -30 Td "
      "(the first line is indented here) Tj -16.66 -12 Td (mmthe first line is indented here) Tj "
      "ET");
  EXPECT_NE(texts->texts().back().alignment, Alignment::Right);
  open(
      "BT /F 10 Tf 20 300 Td (It was a bright cold day in April, mm and the) Tj 16.66 -12 Td (It "
      "was a bright cold day in April, and the) Tj ET");
  EXPECT_NE(texts->texts().back().alignment, Alignment::Right) << "the second one is";
}

TEST_F(EditPage, StackedSignsGoWithTheirLetters) {
  // "e" goes back over "d", "m" stands below both, and the text goes on beside them.
  open("BT /F 10 Tf 20 300 Td [(ka d) 500 (e)] TJ 13.3 -12 Td (m) Tj 5.7 12 Td (na) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts()[0].text, "ka demna");
  EXPECT_EQ(apply(ReplaceWord{key(), "ka", "kakaka"}), "");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts()[0].text, "kakaka demna");
}

TEST_F(EditPage, ALineFromMarginToMarginIsNotCentred) {
  open(
      "BT /F 10 Tf 20 300 Td 0.21 Tw (This line begins and ends where the page has its margins.) "
      "Tj ET");
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Left);
  open("BT /F 10 Tf 117.75 300 Td (Some heading) Tj ET");
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Center);
  open("BT /F 14 Tf 8 380 Td (Collisions here) Tj /F 6 Tf 44.5 -80 Td (^) Tj 0 -12 Td (^) Tj ET");
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Left) << "bullets are below its middle";
}

TEST_F(EditPage, AHeadingThatOutgrowsThePageStaysAtTheLeft) {
  open(
      "BT /F 25 Tf 20 300 Td (It was a bright cold day) Tj /F 10 Tf 0 -20 Td (The clocks were) Tj "
      "ET");
  EXPECT_THAT(rows({.new_text = "It was a bright cold day in April", .may_overlap = true}),
              ElementsAre(::testing::StartsWith("20 "), ::testing::StartsWith("20 ")));
  // As far from a header's beginning as from the end of the paragraph below it.
  open(
      "BT /F 14 Tf 20 300 Td (Minutes of the general meeting in April) Tj /F 10 Tf 12 TL 0 -18 Td "
      "0.630 Tw (It was a bright cold day in April, and all the clocks were) Tj T* 1.159 Tw (old "
      "striking thirteen. Winston Smith slipped through the) Tj T* "
      "3.223 Tw (glass doors of Victory Mansions, though not quickly) Tj 0 Tw /F 6 Tf -12 120 Td "
      "(Minutes of the Friends of the Garden) Tj ET");
  EXPECT_THAT(rows({.text = 1,
                    .new_text = "Minutes of the general meeting in April, 1984",
                    .may_overlap = true}),
              ElementsAre(::testing::StartsWith("20 "), ::testing::StartsWith("20 ")));
}

TEST_F(EditPage, LinesStandInTheMiddleByAccident) {
  const struct {
    std::string_view what, content, text;
  } cases[] = {
      {"a remark beside a program",
       "BT /M 8 Tf 20 300 Td (double ab;) Tj 115.6 0 Td (// one) Tj -115.6 -40 Td (this is a "
       "longer line of the program) Tj ET",
       "// one"},
      {"the words behind the number of a heading",
       "BT /F 10 Tf 20 300 Td (2) Tj 24 0 Td (section) Tj -16.4 30 Td (A first footnote) Tj -7.6 "
       "-90 Td (Here is a line that is longer than the others) Tj ET",
       "section"},
      {"two lines below another, which goes further",
       "BT /F 10 Tf 20 340 Td (It was a bright cold day in April, and the clocks were there) Tj "
       "0 -30 Td (clocks were striking thirteen, or more) Tj 27.22 -12 Td (at least for Winston "
       "here) Tj -27.22 -30 Td (It was a bright cold day in April, and the clocks were there) Tj "
       "ET",
       "clocks were striking thirteen, or more at least for Winston here"},
      {"below another line, where more begin",
       "BT /F 10 Tf 20 300 Td (xxxThe wordsxxx) Tj 15 -12 Td (The words) Tj 0 -50 Td (Other words, "
       "which are longer) Tj 0 -50 Td (More of them) Tj ET",
       "The words"},
      {"an item, above a line that begins where its words do",
       "BT /F 10 Tf 119.88 300 Td (3.) Tj 18 0 Td (Copy of it) Tj 0 -20 Td (The words that are in "
       "it) Tj ET",
       "3. Copy of it"},
      {"a word of a program, above another one that ends there",
       "BT /M 10 Tf 80 300 Td (+--ab) Tj 100 0 Td (one) Tj -82 -40 Td (ab) Tj 82 0 Td (two) Tj ET",
       "ab"},
      {"a formula, above one that ends there, where others begin close to it",
       "BT /F 10 Tf 1 0 0 1 51.67 300 Tm (+1 K | 2 + 2 K | 2 K + 2 v | K + 2 = 5 + 2 |) Tj "
       "1 0 0 1 50 288 Tm (\\(e, K\\) | \\(K, v\\) | fst \\(K\\) | snd) Tj 1 0 0 1 50 276 Tm "
       "(\\(a, "
       "K\\) | \\(K, v\\) |) Tj 1 0 0 1 50 264 Tm (\\(b, K\\) | \\(K, v\\) | any \\(K\\) |) Tj "
       "1 0 0 1 50 252 Tm (+1 K | 2 + 2 K | 2 K + 2 K | K + 2 = 5 + 2 |) Tj ET",
       "+1 K | 2 + 2 K | 2 K + 2 v | K + 2 = 5 + 2 |"},
      {"the last cell of a row whose columns are equally wide",
       "BT /F 10 Tf 20 300 Td (One) Tj 50 0 Td (Two) Tj 50 0 Td (Three) Tj 50 0 Td (Four) Tj ET",
       "Four"},
      {"at the margin, where the next line goes on",
       "BT /F 10 Tf 20 300 Td (A) Tj 251.66 0 Td (to) Tj -6.66 -12 Td (below) Tj ET", "to"},
  };
  for (const auto& it : cases) {
    open(it.content);
    const auto text = std::ranges::find(texts->texts(), it.text, &EditablePage::Text::text);
    ASSERT_NE(text, texts->texts().end()) << it.what;
    EXPECT_EQ(text->alignment, Alignment::Left) << it.what;
  }
}

TEST_F(EditPage, LabelsOfShapesStandInTheirMiddleAndItemsAtTheLeft) {
  const struct {
    std::string_view what, content, text;
    Alignment alignment;
  } cases[] = {
      {"in a circle, where another begins at the same place",
       "70 303 m 70 340 130 340 130 303 c 130 266 70 266 70 303 c S "
       "BT /F 10 Tf 88.88 300 Td (hope) Tj 0 -200 Td (hope and more of it) Tj ET",
       "hope", Alignment::Center},
      {"lines of nearly one length that end at one place",
       "BT /F 10 Tf 158.305 300 Td (individual) Tj 1.109 -12 Td (unit zone) Tj 2.788 -12 Td "
       "(modules) Tj ET",
       "individual unit zone modules", Alignment::Right},
      {"two lines that are nearly as long as each other",
       "BT /F 10 Tf 117.48 300 Td (It is a house of) Tj 0.83 -12 Td (a house for us) Tj ET",
       "It is a house of a house for us", Alignment::Center},
      {"names below the marks of an axis",
       "100 310 m 100 316 l 200 310 m 200 316 l S BT /F 10 Tf 88.88 300 Td (hope) Tj "
       "101.4 0 Td (map) Tj -101.4 -200 Td (hope and more of it) Tj ET",
       "hope", Alignment::Center},
      {"the letter of a picture, as far right as anything",
       "q 60 0 0 40 200 320 cm /Im Do Q BT /F 10 Tf 60 306 Td (a) Tj 167.22 0 Td (b) Tj ET", "b",
       Alignment::Center},
      {"names below bars",
       "BT /F 10 Tf 88.88 300 Td (hope) Tj 41.4 0 Td (map) Tj 36.1 0 Td (house) Tj 42.5 0 Td "
       "(hope) Tj -78.6 -100 Td (map of it) Tj ET",
       "map", Alignment::Center},
      {"a title in the very middle of the page, though others begin where it does",
       "BT /F 10 Tf 109.973 300 Td (The title of a page) Tj 0 -40 Td (and some of its lines, which "
       "go on) Tj 0 -12 Td (for a while and then end) Tj 0 -30 Td (somewhere else than it does) Tj "
       "-25 -30 Td (and further out, with more of them) Tj ET",
       "The title of a page", Alignment::Center},
      {"all that stands on a page, at its right margin",
       "BT /F 10 Tf 180 300 Td (The title of the page) Tj ET", "The title of the page",
       Alignment::Right},
      {"the third text of a footer, behind one in the very middle",
       "BT /F 10 Tf 40 300 Td (It was a bright cold day) Tj 69.973 -270 Td (The title of a page) "
       "Tj 110 0 Td (35 of 40) Tj ET",
       "35 of 40", Alignment::Right},
      {"an item that happens to be as far from both edges",
       "BT /F 10 Tf 135.74 300 Td (\\225 hope) Tj ET", "\u2022 hope", Alignment::Left},
      {"dates at the right of a letter, in a typewriter font",
       "BT /M 10 Tf 218 340 Td (G. Hart) Tj -18 -12 Td (University) Tj 6 -12 Td (A. Mounts) Tj -24 "
       "-12 Td (2 April, 2027) Tj ET",
       "2 April, 2027", Alignment::Right},
      {"a line of a receipt",
       "BT /M 10 Tf 138 300 Td (CAFE) Tj -15 -12 Td (Harbour 8) Tj 9 -12 Td (Tel 55) Tj ET",
       "Harbour 8", Alignment::Center},
      {"a word as long as the one above, where others stand in the middle",
       "BT /F 10 Tf 54.44 300 Td (30) Tj 71.94 0 Td (house) Tj 108.06 0 Td (12) Tj -195.28 -12 Td "
       "(more of it) Tj 87.22 0 Td (house) Tj 92.78 0 Td (more of it) Tj ET",
       "house", Alignment::Center},
      {"a line of which some words are underlined",
       "BT /F 10 Tf 40 300 Td (All of it by Oliver and Ann) Tj ET 93.3 298 m 158.9 298 l S",
       "All of it by Oliver and Ann", Alignment::Left},
      {"typewritten in a cell, above a sign that stands in the middle, too",
       "11 290 200 24 re S 11 266 200 24 re S BT /M 10 Tf 84 300 Td ([one two]) Tj 24 -24 Td (+) "
       "Tj ET",
       "[one two]", Alignment::Center},
      {"in front of a box to tick, which is no cell",
       "20 290 190 40 re S 102 300 11 11 re S BT /F 10 Tf 22.5 302 Td (Test of a textbox:) Tj ET",
       "Test of a textbox:", Alignment::Left},
      {"below the way that it is read",
       "BT /F 10 Tf 73.5 300 Td (hope) Tj /F 5 Tf 5.8 11 Td (read) Tj ET", "hope", Alignment::Left},
      {"the key of a line in a chart",
       "60 250 m 60 340 l 189.5 250 m 189.5 340 l S 3 w 80 303 m 100 303 l S "
       "BT /F 10 Tf 104 300 Td (Gardens) Tj ET",
       "Gardens", Alignment::Left},
      {"two amounts with their names, which begin nearly at one place",
       "BT /F 10 Tf 200 300 Td (bass: 899) Tj 1.67 -12 Td (bars: 499) Tj ET",
       "bass: 899\nbars: 499", Alignment::Right},
      {"a price in the middle of the page, above others and a sum that is wider than their column",
       "BT /F 10 Tf 140.27 300 Td (2.40) Tj -5.56 -30 Td (54.00) Tj -5.56 -30 Td (480.00) Tj -9.15 "
       "-30 Td (Sum of 12 with 2112.00) Tj ET",
       "2.40", Alignment::Right},
      {"the number of the page, right below a letter of the last line",
       "BT /F 10 Tf 20 50 Td (It was a bright cold day in April, and) Tj 127.84 -13 Td (7) Tj ET",
       "7", Alignment::Center},
      {"the number of a typewritten page",
       "BT /M 10 Tf 27 100 Td (It was a bright cold day in April) Tj 120 -60 Td (7) Tj ET", "7",
       Alignment::Center},
      {"the name of an axis, near the edge of a page that is painted",
       "1 g 0 0 300 400 re f 0 g 50 50 m 150 50 l S BT /F 10 Tf 88.88 20 Td (hope) Tj ET", "hope",
       Alignment::Center},
      {"below one of three groups of bars",
       "BT /F 10 Tf 48.88 300 Td (hope) Tj 67.5 0 Td (house) Tj 59.88 0 Td (hope hope) Tj ET",
       "hope", Alignment::Center},
      {"as long as the large title of the page",
       "BT /F 100 Tf 38.8 300 Td (hope) Tj /F 10 Tf 0 -60 Td (hope hope hope hope hope hope hope "
       "hope hope) Tj 100.08 -30 Td (hope) Tj ET",
       "hope hope hope hope hope hope hope hope hope", Alignment::Center},
      {"a title whose quotation mark hangs out of its line",
       "BT /F 10 Tf 76.37 325 Td (hope hope) Tj 10.13 -25 Td (\\204hope) Tj ET", "\u201ehope",
       Alignment::Center},
      {"a title that begins with a blank",
       "BT /F 10 Tf 76.37 325 Td (hope hope) Tj 11.12 -25 Td ( hope) Tj ET", "hope",
       Alignment::Center},
      {"in a box that a line leads to",
       "40 303 m 58 303 l S 58 296 28.24 14 re S BT /F 10 Tf 61 300 Td (hope) Tj ET", "hope",
       Alignment::Center},
      {"the border around a word at the right margin, in four pieces",
       "257 297 1 12 re f 280.24 297 1 12 re f 257 309 24.24 1 re f 257 296 24.24 1 re f "
       "BT /F 10 Tf 258 300 Td (hope) Tj ET",
       "hope", Alignment::Center},
      {"in a frame with round corners, at the end of a column",
       "50 297 m 70 297 l 72 297 72 299 72 299 c 72 307 l 72 309 70 309 70 309 c 50 309 l 48 309 "
       "48 307 48 307 c 48 299 l 48 297 50 297 50 297 c S BT /F 10 Tf 48.88 300 Td (hope) Tj "
       "-16.68 -30 Td (gardens) Tj ET",
       "hope", Alignment::Center},
      {"the head of entries that lead to their pages",
       "BT /F 10 Tf 17.5 330 Td (5 Menus) Tj 9.45 -15 Td (Men) Tj -6.95 -15 Td (5 Menu) Tj 249 0 "
       "Td (34) Tj -244 -12 Td (5.1 Clocks . . . . . . . . 35) Tj ET",
       "5 Menu", Alignment::Left},
  };
  for (const auto& it : cases) {
    open(it.content);
    const auto text = std::ranges::find(texts->texts(), it.text, &EditablePage::Text::text);
    ASSERT_NE(text, texts->texts().end()) << it.what;
    EXPECT_EQ(text->alignment, it.alignment) << it.what;
  }
}

TEST_F(EditPage, ALongerNumberInAnotherLookPushesItsTitle) {
  open("BT /F 10 Tf 20 300 Td (5.4) Tj 25 0 Td (The title of it) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  const auto row =
      need(texts->set({.new_text = "5.4unal The title of it", .bold = true})).rows.at(0);
  const auto title = std::ranges::find(row.letters, 8u, &EditablePage::Row::Letter::start);
  ASSERT_NE(title, row.letters.end());
  EXPECT_GT(title->x, std::prev(title)->right);
}

TEST_F(EditPage, WordsOfSeveralColoursKeepThemInAnotherLook) {
  open("BT /F 10 Tf 20 300 Td 1 0 0 rg (ab) Tj 0 g (cd) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "abcd", {.new_text = "abcd", .bold = true}}), "");
  const auto drawn = need(texts->set({.new_text = "abcd"})).rows.at(0).drawn;
  EXPECT_EQ(drawn.at(1).colour, (Colour{255, 0, 0}));
  EXPECT_EQ(drawn.at(2).colour, Colour());

  open("BT /F 12 Tf 20 300 Td (C) Tj /F 9 Tf (OMMON) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "COMMON", {.new_text = "COMMON", .italic = true}}), "");
  const auto capitals = need(texts->set({.new_text = "COMMON"})).rows.at(0).drawn;
  EXPECT_FLOAT_EQ(capitals.at(0).size, 12);
  EXPECT_FLOAT_EQ(capitals.at(1).size, 9) << "small capitals stay small";
}

TEST_F(EditPage, SetsATextInAnotherLook) {
  open(paragraph);
  std::string text = texts->texts()[0].text;
  TextWish wish{.new_text = text,
                .bold = true,
                .generic = GenericClass::Serif,
                .size = 12,
                .colour = Colour{0, 0, 255},
                .alignment = Alignment::Right,
                .width = 240.f,
                .moved = {5, 10}};
  auto shown = rows(wish);
  EXPECT_EQ(apply(ChangeText{key(), text, wish}), "");
  const auto& changed = texts->texts()[0];
  EXPECT_EQ(changed.text, text);
  EXPECT_TRUE(changed.look.bold);
  EXPECT_EQ(changed.look.generic, GenericClass::Serif);
  EXPECT_NEAR(changed.size, 12, 0.01);
  EXPECT_EQ(changed.colour, (Colour{0, 0, 255}));
  EXPECT_NEAR(changed.box.x + changed.box.width, 265, 0.5);
  EXPECT_EQ(rows({.new_text = text}), shown);
  // Others tell words by their blanks.
  const auto& glyphs = texts->model().page.glyphs;
  for (size_t i = 1; i < glyphs.size(); ++i)
    if (glyphs[i].is_blank())
      EXPECT_NEAR((glyphs[i].origin - glyphs[i - 1].origin).length(), glyphs[i - 1].width, 0.1);
}

TEST_F(EditPage, KeepsTheLinesOfARaggedTextThatIsAligned) {
  open(
      "BT /F 6 Tf 7 TL 20 300 Td (thank you for your letter of 3 May. We have looked at the "
      "figures for the second quarter and) Tj T* (found that the costs for water have gone up by "
      "12 "
      "percent, while the income from plant sales) Tj T* (has stayed the same as in the year "
      "before. The board will talk about this in its next meeting.) Tj ET");
  const std::string text = texts->texts().at(0).text;
  for (Alignment alignment : {Alignment::Center, Alignment::Right})
    EXPECT_EQ(need(texts->set({.new_text = text, .alignment = alignment})).rows.size(), 3u);
}

TEST_F(EditPage, AlignsInItsCell) {
  // 100 wide, between texts in other cells.
  const std::string table =
      "20 290 260 0.5 re 20 310 260 0.5 re 20 290 0.5 20 re 120 290 0.5 20 re 200 290 0.5 20 re "
      "280 290 0.5 20 re f BT /F 10 Tf 1 0 0 1 {} 297 Tm (Word) Tj 1 0 0 1 150 297 Tm (Next one) "
      "Tj 1 0 0 1 206 297 Tm (Last one) Tj ET";
  for (double from : {23., 58., 94.})
    for (const auto [alignment, place] :
         {std::pair{Alignment::Left, 23.f}, {Alignment::Center, 58.f}, {Alignment::Right, 94.f}}) {
      open(fmt::format(fmt::runtime(table), from));
      const auto row = need(texts->set({.new_text = "Word", .alignment = alignment})).rows.at(0);
      EXPECT_NEAR(row.letters.front().x, place, 1) << from;
    }
}

TEST_F(EditPage, ChangesOfTheLookLeaveTheRestAsItIs) {
  // A colour moves no letter, and the line under a word takes it, too.
  open("BT /F 10 Tf 2 Tr 0.3 w 20 300 Td [(Lo) 80 (ok) -500 (here)] TJ ET 45.6 298 m 66 298 l S");
  const std::string text = texts->texts().at(0).text;
  const auto places = rows({.new_text = text});
  const Colour red{255, 0, 0};
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = text, .colour = red}}), "");
  const auto now = need(texts->set({.new_text = text}));
  EXPECT_EQ(rows({.new_text = text}), places);
  EXPECT_EQ(now.rows.at(0).drawn.back().colour, red);
  EXPECT_EQ(now.rules.at(0).colour, red);
  EXPECT_EQ(texts->model().page.shown.at(0).line_colour, "1 0 0 RG") << "around the letters";

  // At the right end of its cell, not of the next one.
  open(
      "BT /F 10 Tf 24 300 Td (Name) Tj 80 0 Td (Somebody who lives there) Tj ET 20 290 m 20 312 l "
      "100 290 m 100 312 l 280 290 m 280 312 l S");
  EXPECT_LT(need(texts->set({.new_text = "Name", .alignment = Alignment::Right})).rows[0].right,
            100);

  // "a_b" keeps its line in another size.
  open("BT /F 10 Tf 20 300 Td (a) Tj 9 0 Td (b) Tj ET 26 299 2.8 0.4 re f");
  const auto larger = need(texts->set({.new_text = texts->texts().at(0).text, .size = 20}));
  ASSERT_EQ(larger.rules.size(), 1u);
  EXPECT_GT(larger.rules[0].box.x, larger.rows.at(0).letters.at(0).right - 0.5f);

  // Gaps are as wide as the blanks of the new letters.
  open("BT /M 10 Tf 20 300 Td (a b c) Tj ET");
  const auto serif = need(texts->set({.new_text = "a b c", .generic = GenericClass::Serif}));
  const auto& letters = serif.rows.at(0).letters;
  EXPECT_NEAR(letters.at(1).x - letters.at(0).right, 2.5, 0.1);
}

TEST_F(EditPage, LinesGoWithTheirLetters) {
  // "Look here" in letters of 10 points; the second word is underlined.
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET 45.6 298 m 66 298 l S 0 0 m 300 300 l S");
  std::string text = texts->texts()[0].text;
  EXPECT_FALSE(texts->underlining(0).most);
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  const Rect old = texts->underlining(0).rules[0];

  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Please look here"}}), "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  EXPECT_GT(texts->underlining(0).rules[0].x, old.x + 20);
  EXPECT_NEAR(texts->underlining(0).rules[0].width, old.width, 0.1);

  // The colour of the page ends where the line does.
  open(
      "0.9 0.9 1 rg 0 0 66 400 re f 0 g BT /F 10 Tf 20 300 Td (Look here) Tj ET 45.6 298 m 66 298 "
      "l S");
  EXPECT_EQ(texts->underlining(0).rules.size(), 1u);

  // A little below all of a heading: it stays as long as that.
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET 20 294 m 64.5 294 l S");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Please look here"}}), "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  EXPECT_NEAR(texts->underlining(0).rules[0].width, texts->texts()[0].box.width, 1);

  // As thick as large letters need it.
  open("BT /F 24 Tf 20 300 Td (Look here) Tj ET 20 294 106.7 2.6 re f");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Please look here"}}), "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  EXPECT_NEAR(texts->underlining(0).rules[0].width, texts->texts()[0].box.width, 1);

  // Two lines, and a colour behind the words.
  open(
      "1 1 0 rg 18 297 49 12 re f 0 g BT /F 10 Tf 20 300 Td (Look here) Tj ET "
      "20 298 m 64.5 298 l S 20 295.6 m 64.5 295.6 l S");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Look"}}), "");
  const auto& rules = texts->model().page.rules;
  ASSERT_EQ(rules.size(), 3u);
  for (const ShownRule& rule : rules)
    EXPECT_NEAR(rule.box.width(), texts->texts()[0].box.width + (rule.ground.empty() ? 0 : 4.5), 1);

  // The colour has round corners, which stay as they are. With a frame around it, it stays.
  const std::string rounded =
      "44 297 m 57 297 l 58 297 59 298 59 299 c 59 307 l 59 308 58 309 57 309 c 44 309 l "
      "43 309 42 308 42 307 c 42 299 l 42 298 43 297 44 297 c h ";
  const std::string code = "BT /F 10 Tf 20 300 Td (Look here) Tj ET";
  open("1 1 0 rg " + rounded + "f 0 g " + code);
  const pdf::Rect before = texts->model().page.rules.at(0).box;
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Now look here"}}), "");
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  const ShownRule& colour = texts->model().page.rules[0];
  EXPECT_GT(colour.box.left, before.left + 10);
  EXPECT_NEAR(colour.box.width(), before.width(), 0.1);
  EXPECT_EQ(colour.outline.size(), 10u);
  open("1 1 0 rg " + rounded + "f 0 g " + rounded + "S " + code);
  EXPECT_TRUE(texts->model().page.rules.empty());
  open("q /P gs " + rounded + "f Q " + code);
  EXPECT_EQ(texts->model().page.rules.size(), 1u) << "black that is hardly seen";

  // The colours of two cells belong to no words.
  open(
      "1 1 0 rg 18 297 49 12 re f 82 297 49 12 re f 0 g BT /F 10 Tf 20 300 Td (Look here) Tj 64 0 "
      "Td (and there) Tj ET");
  EXPECT_TRUE(texts->model().page.rules.empty());

  // With a gap for what hangs down.
  open(
      "BT /F 10 Tf 20 300 Td (Look here) Tj ET 20 298 m 30 298 l 30 297.5 l 20 297.5 l h "
      "32 298 m 64 298 l 64 297.5 l 32 297.5 l h f");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Look"}}), "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  EXPECT_NEAR(texts->underlining(0).rules[0].width, texts->texts()[0].box.width, 1);

  // Or in pieces, of which each has a clip of its own.
  open(
      "BT /F 10 Tf 20 300 Td (Look nagen) Tj ET q 44 297 13 2 re W n 44.5 298 m 55.6 298 l S Q "
      "q 61 297 12 2 re W n 61.1 298 m 72.3 298 l S Q");
  EXPECT_EQ(apply(ChangeText{key(), "Look nagen", {.new_text = "Please look nagen"}}), "");
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  const ShownRule& moved = texts->model().page.rules[0];
  EXPECT_NEAR(moved.box.width(), 27.8, 0.2);
  EXPECT_TRUE(is_inside(moved.box, texts->model().page.clips.at(moved.clip).box));

  // What was cut off stays so.
  open("q 20 290 40 30 re W n BT /F 10 Tf 20 300 Td (Look here now) Tj ET 20 298 m 84 298 l S Q");
  const std::string whole = texts->texts()[0].text;
  EXPECT_EQ(apply(ChangeText{key(), whole, {.new_text = "My" + whole.substr(4)}}), "");
  EXPECT_NEAR(texts->model().page.clips.at(0).box.right, 60, 0.5);

  // Dotted, dot by dot.
  std::string dots;
  for (int x = 45; x < 67; x += 2) dots += fmt::format("{} 298 1 1 re f ", x);
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET " + dots);
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Please look here"}}), "");
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  EXPECT_GT(texts->model().page.rules[0].box.left, 65);
  EXPECT_EQ(texts->model().page.rules[0].step, 2);

  // Over the end of a row, in two pieces that meet when the words do.
  open(
      "BT /M 10 Tf 12 TL 20 300 Td (It was a cold day in April, and) Tj T* (the clocks were "
      "striking.) Tj ET 188 298 m 206 298 l S 20 286 m 80 286 l S");
  TextWish wish{.new_text = texts->texts()[0].text};
  wish.new_text.replace(wish.new_text.find("April"), 5, "September");
  EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, wish}), "");
  const auto& joined = texts->model().page.rules;
  ASSERT_EQ(joined.size(), 2u);
  EXPECT_NEAR(joined[0].box.right, joined[1].box.left, 0.1);

  // Two letters have a line each.
  open("BT /F 10 Tf 20 300 Td (Look x, y) Tj ET 44.5 298 m 49.4 298 l S 55 298 m 60 298 l S");
  EXPECT_EQ(apply(ChangeText{key(), "Look x, y", {.new_text = "Please look x, y"}}), "");
  EXPECT_EQ(texts->model().page.rules.size(), 2u);

  // The bar of a fraction is never shorter than its lower half, and no underline.
  open("BT /F 10 Tf 20 300 Td (x + y + z) Tj 0 -14 Td (y + z + x) Tj ET 20 295.6 m 61.7 295.6 l S");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_FALSE(texts->underlining(0).most);
  const std::string longer = "x + y + z + a + b + c + d + e + f + g + h + i + j + k + l + m + n";
  EXPECT_EQ(need(texts->set({.new_text = longer + " + o", .may_overlap = true})).rows.size(), 1u)
      << "it does not go on below the bar";
  EXPECT_EQ(apply(ChangeText{key(), "x + y + z", {.new_text = "x"}}), "");
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  EXPECT_NEAR(texts->model().page.rules[0].box.width(), 41.7, 1);

  // Dashes lie under gaps, too, and over the letters of the next line.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks were "
      "striking thirteen.) Tj ET 27 297.5 m 29 297.5 l S 46 297.5 m 50 297.5 l S 56 297.5 m 61 "
      "297.5 l S");
  text = texts->texts()[0].text;
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Now " + text}}), "");

  // So do the bars over single letters, but they go with these.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks of E "
      "were striking thirteen.) Tj ET 61.68 296.2 m 68.35 296.2 l S");
  text = texts->texts()[0].text;
  const std::string shorter =
      "It was a bright cold day in April, and the clock of E" + text.substr(text.find(" were"));
  const double bar = texts->model().page.rules.at(0).box.left;
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = shorter}}), "");
  EXPECT_NEAR(texts->model().page.rules.at(0).box.left, bar - 5, 0.1);

  // That of a slanted letter stands at its right.
  open("BT /F 10 Tf 20 300 Td (Look r) Tj ET 46.4 308.4 m 47.8 308.4 l S");
  EXPECT_EQ(apply(ChangeText{key(), "Look r", {.new_text = "Please look r"}}), "");
  EXPECT_GT(texts->model().page.rules.at(0).box.left, 70);

  // Two links, and the brackets between them are black.
  open(
      "BT /F 10 Tf 20 300 Td 0 0 1 rg (One) Tj 0 g (][) Tj 0 0 1 rg (Two) Tj ET 0 0 1 RG "
      "20 298 m 38.9 298 l S 44.46 298 m 63.35 298 l S");
  EXPECT_EQ(apply(ChangeText{key(), "One][Two", {.new_text = "My One][Two"}}), "");
  EXPECT_EQ(texts->model().page.rules.size(), 2u);

  // The minus of another number is none.
  open("BT /F 10 Tf 20 300 Td (0.75) Tj 20 -6 Td (0.50) Tj ET 34 297.4 m 39.4 297.4 l S");
  EXPECT_EQ(apply(ChangeText{key(), "0.75", {.new_text = "0"}}), "");
  EXPECT_EQ(texts->model().page.rules.size(), 1u);

  // A frame is not.
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET 19 297 m 67 297 l S 67 297 m 67 310 l S");
  EXPECT_TRUE(texts->underlining(0).rules.empty());

  // Nor is a part of the drawing behind a large title.
  open("BT /F 60 Tf 20 300 Td (MW) Tj ET 30 296 m 55 296 l S");
  EXPECT_TRUE(texts->underlining(0).rules.empty());

  // A line between two letters is one of them.
  open("BT /F 10 Tf 20 300 Td (a) Tj 8.6 0 Td (b) Tj ET 25.8 299 2.6 0.4 re f");
  EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, {.new_text = "an ab"}}), "");
  EXPECT_TRUE(texts->model().page.rules.empty()) << "it went with its letter";

  open("BT /F 10 Tf 20 300 Td (Please look here) Tj ET");
  text = texts->texts()[0].text;
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = text, .underline = true}}), "");
  EXPECT_TRUE(texts->underlining(0).most);
  EXPECT_NEAR(texts->underlining(0).rules[0].x, 20, 0.1);
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = text, .underline = false}}), "");
  EXPECT_TRUE(texts->underlining(0).rules.empty());
}

TEST_F(EditPage, LinesKeepTheirColour) {
  open("BT /F 10 Tf 20 300 Td (It was) Tj ET q 0 0 1 RG 20 298 m 50 298 l S Q");
  const auto rules = need(texts->set({.new_text = "It was it"})).rules;
  ASSERT_EQ(rules.size(), 1u);
  EXPECT_EQ(rules[0].colour, (Colour{0, 0, 255}));
}

TEST_F(EditPage, HighlightsGoWithTheirText) {
  using namespace content::marks;
  // Both pages show the same.
  for (const int rotate : {0, 90}) {
    open(fmt::format("BT /F 10 Tf {} Tm (Pay 12 euros today) Tj ET",
                     rotate ? "0 1 -1 0 100 20" : "1 0 0 1 20 300"),
         rotate);
    const LineBox euros{{51.7f, 92, 26, 11}};
    EXPECT_EQ(apply(content::AddMarks{{{key().id, Highlight{{euros}}, {255, 214, 10}}}}), "");
    auto marked = [&] {
      const auto marks = need(marks_of(engine, document.document).wait());
      return marks.size() == 1 && marks[0].lines.size() == 1 ? marks[0].lines[0] : Rect();
    };
    EXPECT_EQ(apply(ChangeText{key(), "Pay 12 euros today", {.new_text = "Pay 12000 euros today"}}),
              "");
    const Rect moved = marked();
    EXPECT_NEAR(moved.x, euros.x + 3 * 5.56f, 0.1);
    EXPECT_NEAR(moved.y, euros.y, 0.1);
    EXPECT_NEAR(moved.width, euros.width, 0.1);
    // A comment is not lost with its text.
    EXPECT_EQ(apply(ChangeText{key(), "Pay 12000 euros today", {}}), "");
    EXPECT_EQ(marked(), moved);
  }
}

TEST_F(EditPage, TakesNewTexts) {
  for (int rotate : {0, 90, 180, 270}) {
    open("2 0 0 2 0 0 cm q BT /F 5 Tf (old) Tj", rotate);
    EXPECT_EQ(apply(AddText{key(), "A new to\u030bxt, wrapped", {50, 60, 60, 0}}), "");
    ASSERT_EQ(texts->texts().size(), 2u) << rotate;
    const auto& text = texts->texts()[texts->texts()[0].text == "old" ? 1 : 0];
    EXPECT_EQ(text.lock, EditablePage::Text::Lock::None);
    EXPECT_EQ(text.text, "A new t\xc5\x91xt, wrapped");
    EXPECT_NEAR(text.box.x, 50, 0.1);
    EXPECT_NEAR(text.box.y, 60, 1);
  }
  for (const char* end : {"(never ends", "BT [(a (b) c", "[(a) Tj ET", "/P << /A (b)",
                          "BI /W 90 /H 90 /BPC 8 /CS /G ID abc"}) {
    open(std::string("BT /F 5 Tf 20 200 Td (old) Tj ET ") + end);
    EXPECT_EQ(apply(AddText{key(), "new", {50, 60}}), "");
    EXPECT_THAT(need(engine.plain_text(document.document, 0u).wait()), ::testing::HasSubstr("new"))
        << end;
  }
  open("BT ET");
  EXPECT_EQ(apply(AddText{key(), "cafe\u0301\u200b\u200e", {50, 60}}), "");
  EXPECT_EQ(texts->texts().at(0).text, "café");
  EXPECT_NE(apply(AddText{key(), " \n", {50, 60}}), "");
  EXPECT_NE(apply(AddText{key(), "far out", {390, 60}}), "");
  EXPECT_EQ(apply(AddText{key(), "שלום", {50, 60}}), "no font here can write this text");
}

TEST_F(EditPage, NewTextsCanHaveTheFontsOfThePage) {
  open("BT /F 10 Tf 20 300 Td (old) Tj ET");
  const std::string family = texts->family_key_of("Helvetica");
  EXPECT_EQ(apply(AddText{.page = key(), .text = "new", .box = {50, 200}, .family = family}), "");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[1].family, "Helvetica");
}

/// Two pages, each with a subset of one font that has only the letters of its text.
std::string pages_with_subsets(std::string_view first, std::string_view second) {
  std::vector<std::string> objects = {
      "<< /Type /Catalog /Pages 2 0 R >>",
      "<< /Type /Pages /Kids [3 0 R 7 0 R] /Count 2 /MediaBox [0 0 300 400] >>"};
  for (const std::string_view text : {first, second}) {
    const size_t page = objects.size() + 1;
    pdf::fonts::CharacterMap characters;
    pdf::fonts::GlyphSet glyphs{0};
    for (const char letter : text)
      glyphs.insert(characters[static_cast<char32_t>(letter)] =
                        pdf::fonts::load_builtin_font({})->glyph(static_cast<char32_t>(letter)));
    const auto program = pdf::fonts::build_font_subset(pdf::fonts::liberation_font_data({}), glyphs,
                                                       {"Own", "Regular", "Own"}, &characters);
    std::string widths;
    for (int code = 'a'; code <= 'z'; ++code) widths += "500 ";
    objects.push_back(
        fmt::format("<< /Type /Page /Parent 2 0 R /Contents {} 0 R /Resources << /Font << /F {} 0 "
                    "R >> >> >>",
                    page + 1, page + 2));
    objects.push_back(stream(fmt::format("BT /F 10 Tf 20 300 Td ({}) Tj ET", text)));
    objects.push_back(
        fmt::format("<< /Type /Font /Subtype /TrueType /BaseFont /SUBSE{0}+Own /Encoding "
                    "/WinAnsiEncoding /FirstChar 97 /LastChar 122 /Widths [{1}] /FontDescriptor << "
                    "/Type /FontDescriptor /FontName /SUBSE{0}+Own /Flags 32 /FontFile2 {2} 0 R >> "
                    ">>",
                    text == first ? 'A' : 'B', widths, page + 3));
    objects.push_back(stream(program.value_or("")));
  }
  return pdf::small_pdf(objects);
}

TEST_F(EditPage, ShowsTheCapitalsOfFontsThatCallThemSmall) {
  const std::string file(pdf::fonts::liberation_font_data({}).view());
  const auto show = [&](std::string_view content, std::string_view names) {
    document =
        need(engine
                 .open_bytes(pdf::small_pdf(
                     {"<< /Type /Catalog /Pages 2 0 R >>",
                      "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] >>",
                      "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << /Font << /F 5 0 "
                      "R >> >> "
                      ">>",
                      stream(content),
                      "<< /Type /Font /Subtype /TrueType /BaseFont /Own /Encoding << /BaseEncoding "
                      "/WinAnsiEncoding /Differences [1 /C /D /E /H /K /O /a /b /d] >> "
                      "/FirstChar 0 /LastChar 255 /FontDescriptor 6 0 R /ToUnicode 8 0 R >>",
                      "<< /Type /FontDescriptor /FontName /Own /Flags 32 /FontFile2 7 0 R "
                      "/MissingWidth 500 >>",
                      stream(file), stream(names)}))
                 .wait());
    read();
  };
  show("BT /F 10 Tf 20 300 Td (Ll) Tj ET", "1 beginbfchar <4c> <006c> endbfchar");
  ASSERT_EQ(texts->texts().at(0).text, "ll");
  const auto drawn = need(texts->set({.new_text = "ll"})).rows.at(0).drawn;
  ASSERT_TRUE(drawn.at(0).shape && drawn.at(1).shape);
  EXPECT_NE(drawn[0].shape->steps, drawn[1].shape->steps);

  // "Z" has none as small as the others.
  show(
      "BT /F 10 Tf 20 300 Td <010203040506> Tj /F 8 Tf 0 -50 Td (checked hook old hook deck) Tj ET",
      "6 beginbfchar <01> <0063> <02> <0064> <03> <0065> <04> <0068> <05> <006b> <06> <006f> "
      "endbfchar");
  ASSERT_EQ(texts->texts().at(0).text, "cdehko");
  EXPECT_EQ(need(texts->set({.new_text = "cdehkoz"})).rows.at(0).drawn.back().text, U"Z");

  // It may have a "z", but nobody says how wide that is: the page has codes of its own.
  show("BT /F 10 Tf 20 300 Td <070809> Tj ET", "");
  ASSERT_EQ(texts->texts().at(0).text, "abd");
  EXPECT_FALSE(need(texts->set({.new_text = "abd zz"})).rows.at(0).drawn.back().font);

  // No other font has such letters, but accents for them.
  show("BT /F 10 Tf 20 300 Td (XKWX) Tj ET",
       "3 beginbfchar <58> <0065> <4b> <0061> <57> <006f> endbfchar");
  ASSERT_EQ(texts->texts().at(0).text, "eaoe");
  EXPECT_EQ(apply(ReplaceWord{key(), "eaoe", "eaoé"}), "");
  EXPECT_EQ(texts->texts().at(0).text, "eaoé");
  const auto letters = need(texts->set({.new_text = "eaoéoe"})).rows.at(0).drawn;
  ASSERT_EQ(letters.size(), 6u);
  for (const EditablePage::Drawn& letter : letters)
    EXPECT_TRUE(letter.font && letter.font->name().ends_with("Own")) << "as if it had been there";
}

/// It leaves out the fractions of a thousandth that letters are wide.
TEST_F(EditPage, ShowsLettersWhereThePageRendererPutsThem) {
  document = need(
      engine
          .open_bytes(pdf::small_pdf(
              {"<< /Type /Catalog /Pages 2 0 R >>",
               "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] >>",
               "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << /Font << /F 5 0 R >> >> "
               ">>",
               stream("BT /F 100 Tf 20 300 Td (aaa) Tj ET"),
               "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 97 /Widths [500.9] "
               ">>"}))
          .wait());
  read();
  const auto row = need(texts->set({.new_text = "aaaa"})).rows.at(0);
  EXPECT_NEAR(row.letters.at(3).x, 170.27, 0.01);
  EXPECT_NEAR(row.drawn.at(3).matrix[4], 170, 0.01);
}

TEST_F(EditPage, TakesMissingLettersFromOtherPages) {
  document = need(engine.open_bytes(pages_with_subsets("abc", "xyz")).wait());
  read();
  const auto set = need(texts->set({.new_text = "abz"}));
  ASSERT_EQ(set.rows.at(0).drawn.size(), 3u);
  const auto& letter = set.rows[0].drawn[2];
  ASSERT_TRUE(letter.font && letter.shape) << "the window can draw it";
  EXPECT_EQ(letter.font->name(), "SUBSEB+Own");
  EXPECT_EQ(apply(ChangeText{key(), "abc", {.new_text = "abz"}}), "");
  EXPECT_EQ(texts->texts().at(0).text, "abz");
  // The box that the first font draws for "z" is none.
  const auto shapes =
      need(backdrop(engine, document.document,
                    {key(), {0, 0, 9, 9}, {}, {}, 1, {{"SUBSEA+Own", U"abcdefghz"}}})
               .wait())
          .fonts.at("SUBSEA+Own");
  std::u32string known;
  for (const auto& [character, shape] : shapes) known += character;
  EXPECT_EQ(known, U"abcz");
}

TEST_F(EditPage, ShowsTheHyphenThatDividesAWord) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (A line of text that is long enough to be in-) Tj T* "
      "(cluded in a paragraph.) Tj ET");
  const auto rows = need(texts->set({.new_text = texts->texts().at(0).text})).rows;
  EXPECT_EQ(rows.at(0).drawn.back().text, U"-");
  EXPECT_EQ(rows[0].letters.size() + 1, rows[0].drawn.size());
}

TEST_F(EditPage, NumbersOfLinesAreNoPartOfTheProgram) {
  open(
      "BT /F 7 Tf 20 300 Td (7) Tj 0 -12 Td (8) Tj 0 -12 Td (9) Tj ET "
      "BT /F 9 Tf 26 300 Td (begin) Tj 0 -12 Td (middle) Tj 0 -12 Td (end) Tj ET");
  EXPECT_EQ(std::ranges::count(texts->texts(), "8", &EditablePage::Text::text), 1);
}

TEST_F(EditPage, TheBackdropLacksOneCellOfARowThatIsDrawnAtOnce) {
  open("BT /F 10 Tf 20 300 Td [(left) -15000 (right)] TJ ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  const Rect cell = texts->texts()[1].box;
  const auto shown = need(backdrop(engine, document.document, {key(), cell, {cell}}).wait());
  EXPECT_TRUE(std::ranges::all_of(shown.picture.pixels, [](uint8_t it) { return it == 0xff; }));
}

TEST_F(EditPage, TheBackdropKeepsCellsThatAreDrawnWithThisText) {
  open("BT /F 10 Tf 20 300 Td [(one) -6000 (two)] TJ ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  const Rect area{0, 80, 300, 40};
  const auto ink = [&](std::vector<Rect> kept) {
    const BackdropRequest request{
        .page = key(), .area = area, .hidden = {texts->texts()[0].box}, .kept = std::move(kept)};
    const auto shown = need(backdrop(engine, document.document, request).wait()).picture;
    return std::ranges::count_if(shown.pixels, [](uint8_t it) { return it < 0x80; });
  };
  EXPECT_EQ(ink({}), 0);
  EXPECT_GT(ink(texts->others_drawn_with(0)), 0);
}

TEST_F(EditPage, TheBackdropKeepsOtherTextsThatRunIntoThisOne) {
  open("BT /F 10 Tf 20 300 Td (It was a bright cold day) Tj 30 -3 Td (others) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  const Rect box = texts->texts()[0].box;
  const auto is_empty = [&](std::vector<content::marks::Point> others) {
    const BackdropRequest request{
        .page = key(), .area = box, .hidden = {box}, .others = std::move(others)};
    const auto shown = need(backdrop(engine, document.document, request).wait());
    return std::ranges::all_of(shown.picture.pixels, [](uint8_t it) { return it == 0xff; });
  };
  EXPECT_TRUE(is_empty({}));
  EXPECT_FALSE(is_empty(texts->beginnings_of_others(0)));

  open("BT /F 10 Tf 20 300 Td ( ) Tj 0.05 0 Td (It was a bright cold day) Tj ET");
  EXPECT_TRUE(is_empty(texts->beginnings_of_others(0))) << "the blank is no other text";
}

TEST_F(EditPage, TellsThatATextWasDraggedOverAnother) {
  open("BT /F 10 Tf 20 300 Td (above) Tj 0 -100 Td (below) Tj ET");
  const std::string text = texts->texts()[0].text;
  EXPECT_TRUE(texts->set({.new_text = text, .moved = {0, 50}}));
  EXPECT_FALSE(texts->set({.new_text = text, .moved = {0, 100}}));
  EXPECT_TRUE(texts->set({.new_text = text, .moved = {0, 100}, .may_overlap = true}));

  open("BT /F 10 Tf 20 300 Td (a text of some words) Tj /F 16 Tf 0 -20 Td (below) Tj ET");
  const std::string words = texts->texts()[0].text;
  EXPECT_FALSE(texts->set({.new_text = words, .width = 40}));
  EXPECT_TRUE(texts->set({.new_text = words, .width = 40, .moved = {0, -80}}))
      << "nothing is there";

  open("BT /F 10 Tf 20 300 Td (a cell) Tj 40 0 Td (the next cell) Tj ET");
  const auto set = texts->set({.new_text = "a cell with more in it", .moved = {0, -80}});
  EXPECT_TRUE(set && set->rows.size() == 1) << "none is beside it there";
}

TEST_F(EditPage, LettersOfAnotherLookMustBeWished) {
  document = need(engine
                      .open_bytes(pdf::small_pdf(
                          {"<< /Type /Catalog /Pages 2 0 R >>",
                           "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] >>",
                           "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << /Font << /B "
                           "5 0 R >> >> >>",
                           stream("BT /B 20 Tf 20 300 Td (cab) Tj ET"),
                           // All its letters are blocks.
                           "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix "
                           "[0.001 0 0 0.001 0 0] /FirstChar 97 /LastChar 99 /Widths [600 600 600] "
                           "/Resources << >> /Encoding << /Differences [97 /a /b /c] >> /CharProcs "
                           "<< /a 6 0 R /b 6 0 R /c 6 0 R >> >>",
                           stream("600 0 d0 0 0 600 700 re f")}))
                      .wait());
  read();
  EXPECT_TRUE(texts->set({.new_text = "abba"}));
  const auto refused = texts->set({.new_text = "cow!"});
  ASSERT_FALSE(refused);
  EXPECT_EQ(refused.error(), EngineError::Kind::NoLikeFont);
  EXPECT_EQ(refused.error().text, "ow") << "nobody minds the other sign";
  EXPECT_NE(apply(ReplaceWord{key(), "cab", "cow"}), "");
  EXPECT_EQ(apply(ReplaceWord{key(), "cab", "cow", true}), "");
  EXPECT_EQ(texts->texts().at(0).text, "cow");
}

TEST_F(EditPage, TextsThatLaterBackgroundsHideGoToTheTopWithTheirTag) {
  open("/P << /MCID 0 >> BDC BT /F 10 Tf 20 300 Td (short) Tj ET EMC 0.9 g 0 250 300 46 re f");
  EXPECT_EQ(apply(ReplaceWord{key(), "short", "short, then much longer", true}), "");
  for (const Glyph& glyph : texts->model().page.glyphs)
    EXPECT_GT(texts->model().page.shown[glyph.shown].tag.size(), 0u);
}

TEST_F(EditPage, MovesPicturesOutOfTheirClip) {
  open("q 20 20 40 40 re W n q 40 0 0 40 20 20 cm /Im Do Q Q 0 g 0 0 1 1 re f");
  Rect old = texts->pictures().at(0).box, wanted{100, 50, 80, 60};
  EXPECT_EQ(old, (Rect{20, 340, 40, 40}));
  EXPECT_EQ(apply(ChangePicture{.page = key(), .old_box = old, .new_box = wanted}), "");
  Rect moved = texts->pictures().at(0).box;
  EXPECT_EQ(moved, wanted);
  EXPECT_GT(texts->model().page.pictures[0].clip.width(), 100);

  auto image = std::make_shared<content::marks::Image>();
  image->rgba = {1, 2, 3, 255, 1, 2, 3, 255};
  image->width = 2, image->height = 1, image->dot_height = 2;
  EXPECT_EQ(apply(ChangePicture{.page = key(), .old_box = moved, .image = image}), "");
  const Rect square{110, 50, 60, 60};
  EXPECT_EQ(texts->pictures().at(0).box, square) << "it keeps its proportions";
  EXPECT_EQ(apply(ChangePicture{.page = key(), .old_box = square, .remove = true}), "");
  EXPECT_TRUE(texts->pictures().empty());
  document = need(engine.undo(document.document).wait());
  read();
  EXPECT_EQ(texts->pictures().size(), 1u);
}

TEST_F(EditPage, ColumnsEndBesideTheLastLineOfTheNextOne) {
  std::string column = "BT /F 10 Tf 12 TL 20 300 Td ";
  for (int i = 0; i < 4; ++i) column += "(the old house beside the river) Tj T* ";
  open(column + "ET");
  const Rect box = texts->texts()[0].box;
  open(column +
       fmt::format("ET BT /F 10 Tf {} 264 Td (Taken from a book) Tj ET", box.x + box.width + 25));
  EXPECT_EQ(texts->texts().back().text, "Taken from a book");
}

TEST_F(EditPage, ItemsInsideOfItemsAreTextsOfTheirOwn) {
  open(
      "BT /F 10 Tf 20 300 Td (\\225 Books that are open or lost:) Tj 6.3 -12 Td /C 10 Tf <25a1> Tj "
      "/F 10 Tf 12 0 Td (the old ones and the new) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[1].text, "□ the old ones and the new");
}

TEST_F(EditPage, WordsMoveFreelyUnderAWatermark) {
  std::string shape = "0.8 G ";
  for (int x = 20; x < 80; x += 4)
    shape += fmt::format("{} 298 m {} 302 {} 306 {} 309 c S ", x, x + 3, x + 6, x + 9);
  std::vector<float> ends;
  for (const std::string& watermark : {std::string(), shape}) {
    open(watermark + "BT /F 10 Tf 4 Tw 20 300 Td (one two three) Tj ET");
    ends.push_back(need(texts->set({.new_text = "I two three"})).rows[0].letters.back().x);
  }
  EXPECT_EQ(ends[0], ends[1]);
}

TEST_F(EditPage, MovedPicturesStayCropped) {
  const Rect old{30, 340, 20, 20}, wanted{100, 50, 40, 20};
  for (const char* frame : {"30 40 20 20 re W n", "40 40 m 50 50 l 40 60 l 30 50 l h W* n"}) {
    open(std::string("q ") + frame + " q /Pale gs 40 0 0 40 20 20 cm /Im Do Q Q 0 g 0 0 1 1 re f");
    EXPECT_EQ(texts->pictures().at(0).box, old);
    EXPECT_EQ(apply(ChangePicture{.page = key(), .old_box = old, .new_box = wanted}), "");
    EXPECT_EQ(texts->pictures().at(0).box, wanted);
    const ShownPicture& picture = texts->model().page.pictures[0];
    EXPECT_EQ(picture.box().width(), 80);
    EXPECT_LT(picture.setting, texts->model().page.settings.size()) << "as transparent as before";
    EXPECT_EQ(texts->model().page.clips[picture.inside].is_box, frame[0] == '3');
  }
}

TEST_F(EditPage, SignsThatAreCalledLettersStaySigns) {
  open("BT /Y 10 Tf 20 300 Td (q) Tj /F 10 Tf 12 0 Td (Books) Tj ET");
  const std::string text = texts->texts().at(0).text;
  for (const TextWish& wish :
       {TextWish{.new_text = text, .size = 20}, TextWish{.new_text = text, .bold = true}}) {
    const auto row = need(texts->set(wish)).rows.at(0);
    ASSERT_TRUE(row.drawn.at(0).font);
    EXPECT_EQ(row.drawn[0].font->name(), "OpenSymbol");
  }
}

TEST_F(EditPage, NarrowBlanksOfFullLinesPartWords) {
  open(
      "BT /F 10 Tf 20 300 Td [(We) -130 (can) -130 (use) -130 (the) -130 (combination) -130 (of) "
      "-130 (both) -130 (filters) -130 (right here)] TJ ET");
  EXPECT_EQ(texts->texts().at(0).text, "We can use the combination of both filters right here");
}

TEST_F(EditPage, StripesOfAGroundAreNoLines) {
  std::string content;
  for (int i = 0; i < 100; ++i)
    content += fmt::format("0.9 0.9 {} rg 0 {} 300 1.5 re f ", 0.9 + i * 0.001, 200 + i * 1.5);
  open(content +
       "0 g BT /F 10 Tf 20 300 Td (A sentence that goes on below itself, as it is) Tj 0 -14 Td "
       "(longer than the line.) Tj ET");
  EXPECT_EQ(texts->texts().size(), 1u);
}

TEST_F(EditPage, EqualNumbersStayAtTheEndOfTheirCells) {
  std::string content = "1 w 20 100 m 20 350 l 100 100 m 100 350 l S BT /F 10 Tf 75.5 320 Td ";
  for (int i = 0; i < 5; ++i) content += "(0.05) Tj 0 -12 Td ";
  open(content + "ET BT /F 10 Tf 75.5 60 Td (A text that begins there by accident) Tj ET");
  for (size_t i = 0; i < 5; ++i) EXPECT_EQ(texts->texts().at(i).alignment, Alignment::Right);
}

TEST(ParagraphText, KoreanWordsGoOnInTheNextLine) {
  std::vector<Line> lines(3);
  lines[0].text = U"한글폰트", lines[1].text = U"가 글자를", lines[2].text = U"찾아";
  for (Line& line : lines) line.sources.resize(line.text.size());
  const Paragraph paragraph{.lines = {0, 1, 2}, .ends_early = {false, false, true}};
  EXPECT_EQ(ParagraphText::read(lines, paragraph).text, U"한글폰트가 글자를 찾아");
}

}  // namespace
}  // namespace pdf_editor::text_edit
