/*
 * Checks that formulas keep their shape when a text in them is read, changed or moved. The streams
 * put signs at odd sizes, heights and distances; a test then either compares the text that was
 * read, looks at the letters that `texts->set` or `places` would put down, or expects a refusal
 * because something else would have to move. Most expected numbers follow from the letter widths
 * of Helvetica at size 10, such as 8.33 for "m" and 5.56 for "a".
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "edit_page.h"

namespace pdf_editor::text_edit {

TEST_F(EditPage, AccentsStayOverTheMiddleOfAnotherLetter) {
  open("BT /F 10 Tf 20 300 Td (q) Tj 1.1 2 Td <88> Tj 4.5 -2 Td (s) Tj ET");
  // The accent takes two bytes in UTF-8, right behind the one byte of "q".
  const std::string accent = texts->texts().at(0).text.substr(1, 2);
  // `letters` holds places and `drawn` holds what is written there. Letter 1 is the accent, 2 the
  // "s".
  const auto letters = need(texts->set({.new_text = "m" + accent + "s"})).rows.at(0).letters;
  // "m" is 2.77 wider.
  EXPECT_NEAR(letters.at(1).x - letters[0].x, 1.1 + 2.77 / 2, 0.05);
  // The accent moves by half of the growth to stay over the middle, what follows moves by all of
  // it: 5.6 + 2.77 = 8.37.
  EXPECT_NEAR(letters.at(2).x - letters[0].x, 5.6 + 2.77, 0.05);
}

TEST_F(EditPage, SignsOfAnotherFontKeepTheirDistance) {
  // "f" is 2.78 wide and the bracket begins at 3.78, which leaves a gap of 1. The -100 behind the
  // bracket makes another gap of 1 at size 10.
  open("BT /F 10 Tf 20 300 Td (f) Tj /D 10 Tf 3.78 0 Td [(\\() -100] TJ /F 10 Tf (x) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text, "f(x");
  // First the letter before the bracket is replaced by a wider one, then the one behind it. The
  // gaps must survive both.
  for (const std::string after : {"m(x", "f(m"}) {
    const auto letters = need(texts->set({.new_text = after})).rows.at(0).letters;
    EXPECT_NEAR(letters.at(1).x - letters[0].right, 1, 0.05) << after;
    EXPECT_NEAR(letters.at(2).x - letters[1].right, 1, 0.05) << after;
  }
}

TEST_F(EditPage, LettersTypedBehindABracketLookLikeTheNextOnes) {
  open("BT /F 10 Tf 20 300 Td (f = \\() Tj /D 10 Tf (x) Tj /F 10 Tf (\\)) Tj ET");
  // Blanks are not drawn, so "f", "=" and "(" are 0 to 2, the new "a" is 3 and the old "x" is 4.
  // The "a" takes the font of the "x" and not that of the bracket at its left.
  const auto drawn = need(texts->set({.new_text = "f = (ax)"})).rows.at(0).drawn;
  EXPECT_EQ(drawn.at(3).font, drawn.at(4).font);
}

TEST_F(EditPage, DigitsInFormulasStandUpright) {
  open_with("/I 5 0 R", "BT /I 10 Tf 20 300 Td (xy) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /CMMI10 /FirstChar 97 /Widths [500 500 500 "
             "500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 "
             "500 500] >>"});
  const auto drawn = need(texts->set({.new_text = "2xy"})).rows.at(0).drawn;
  // The digit must not take over the slant of the letters beside it, while these stay together in
  // one font.
  EXPECT_FALSE(drawn.at(0).look.italic);
  EXPECT_EQ(drawn.at(1).font, drawn.at(2).font);
}

// Four of the six letters are small, so neither the most frequent size nor the average would give
// the size of the line.
TEST_F(EditPage, ManyIndexesDoNotMakeTheLineSmall) {
  open(
      "BT /F 10 Tf 20 300 Td (x) Tj /F 7 Tf -2 Ts (12) Tj /F 10 Tf 0 Ts (y) Tj /F 7 Tf -2 Ts (34) "
      "Tj ET");
  EXPECT_FLOAT_EQ(texts->texts().at(0).size, 10);
  // Nor does a large sign make it large.
  open("BT /F 17 Tf 20 300 Td (+) Tj /F 10 Tf (V) Tj /F 7 Tf -2 Ts (k) Tj ET");
  EXPECT_FLOAT_EQ(texts->texts().at(0).size, 10);
}

TEST_F(EditPage, LinesGoOnBehindRootsAndExponents) {
  const std::string helvetica =
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>";
  const std::string signs =
      "<< /Type /Font /Subtype /Type1 /BaseFont /CMSY10 /FirstChar 80 /Widths [833 1056] /Encoding "
      "<< /Differences [80 /radical /summation] >> >>";
  const struct {
    std::string_view content, text;
  } cases[] = {
      // The third root.
      {"BT /F 10 Tf 20 300 Td (and c =) Tj /F 5 Tf 39 3.8 Td (3) Tj /S 10 Tf -2 3.4 Td (P) Tj /F "
       "10 Tf 8.3 -7.2 Td (x with) Tj ET",
       "and c = 3√x with"},
      // The exponent is as large as a small letter of the words.
      {"BT /F 10 Tf 20 300 Td (and c =) Tj /F 12 Tf 36 0 Td (x) Tj /F 8.6 Tf 6 4.5 Td (2) Tj /F 12 "
       "Tf 8 -4.5 Td (with) Tj ET",
       "and c = x2 with"},
  };
  for (const auto& it : cases) {
    open_with("/F 5 0 R /S 6 0 R", it.content, {helvetica, signs});
    // The small "3" begins at 59, right of the root sign at 57, and is still read before it.
    EXPECT_EQ(texts->texts().at(0).text, it.text);
  }
}

TEST_F(EditPage, ExponentsAndIndexesStayWithTheirLetters) {
  // Both stand beside each of the first two letters, and fill the gaps of the line.
  open(
      "BT /F 10 Tf 20 300 Td [(f\\(y) -1050 (, y) -1050 (, u\\) = 0)] TJ /F 7 Tf 11.7 4.5 Td (+) "
      "Tj "
      "0 -7.7 Td (t+1) Tj 21 7.7 Td (-) Tj 0 -7.7 Td (t+2) Tj ET");
  // The gaps of 10.5 between the letters are filled by the small signs. Those that stand lower are
  // read before the higher ones, and each pair stays behind its own "y".
  EXPECT_EQ(texts->texts().at(0).text, "f(yt+1+, yt+2-, u) = 0");
}

// The font maps its codes to letters outside the basic plane, which take a surrogate pair in the
// map: D835 DC4E is U+1D44E.
TEST_F(EditPage, LettersOfFormulasStaySigns) {
  // "𝑎", "𝑏" and so on.
  open_with("/I 5 0 R", "BT /I 10 Tf 20 300 Td (ab) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Math /FirstChar 97 /Widths [500 500 500] "
             "/Encoding /WinAnsiEncoding /ToUnicode 6 0 R >>",
             stream("1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfrange <61> <63> "
                    "<d835dc4e> endbfrange")});
  ASSERT_EQ(texts->texts().at(0).text, "𝑎𝑏");
  // A plain "a" typed behind them is drawn as the slanted sign, since that is what the letters of
  // this formula are.
  EXPECT_EQ(need(texts->set({.new_text = "𝑎a"})).rows.at(0).drawn.at(1).text, U"𝑎");
}

TEST_F(EditPage, PiecesOfABracketStayAboveEachOther) {
  // The rest of the line would go on beside them.
  open_with("/F 5 0 R /B 6 0 R",
            "BT /F 10 Tf 20 300 Td (a - b) Tj /B 10 Tf 20.5 6 Td (b) Tj 0 12 Td (a) Tj /F 10 Tf 8 "
            "-18 Td (and so on, as ever) Tj -28.5 -12 Td (below) Tj 0 -12 Td (below) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
             "<< /Type /Font /Subtype /Type1 /BaseFont /Pieces /FirstChar 97 /Widths [500 500] "
             "/Encoding << /Differences [97 /bracketrighttp /bracketrightbt] >> >>"});
  std::string text = texts->texts().at(1).text;
  ASSERT_TRUE(text.starts_with("a - b")) << text;
  // Three signs in place of the "-" at byte 2 make the line about 14 wider. The two pieces of the
  // bracket would have to move with it, so this is refused.
  EXPECT_FALSE(texts->set({.text = 1, .new_text = text.replace(2, 1, "===")}));
}

TEST_F(EditPage, TextsStayBelowTheLineOfTheirRoot) {
  open(
      "BT /X 10 Tf 20 309.6 Td (Q) Tj /F 10 Tf 4 -9.6 Td (s - a) Tj ET 0.4 w 24 309.8 m 43.5 309.8 "
      "l "
      "S");
  // The root sign is a text too, so the one below the line is looked up by its words instead of by
  // a fixed number.
  const auto text = std::ranges::find(texts->texts(), "s - a", &EditablePage::Text::text);
  ASSERT_NE(text, texts->texts().end());
  const auto number = static_cast<size_t>(text - texts->texts().begin());
  // "b" is as wide as "a", so the text still ends at 43.45, below the line up to 43.5. Another " -
  // b" adds over 14 and would stick out behind the root.
  EXPECT_TRUE(texts->set({.text = number, .new_text = "s - b"}));
  EXPECT_FALSE(texts->set({.text = number, .new_text = "s - a - b"}));
}

TEST_F(EditPage, LettersInFormulasTakeThePlaceOfOthers) {
  // The large bracket is another text, and stays.
  open("BT /F 10 Tf 20 300 Td (W = E log) Tj /X 10 Tf 29 9 Td (Q) Tj ET");
  // "M" is 1.11 narrower than "W" and is set in the middle of the old place, at 20.55, so what
  // follows stays where it was. "i" is much too narrow for that and is refused.
  EXPECT_EQ(places("W = E log", "M = E log"), "21 M 32 = 41 E 50 log");
  const std::string no_room = EngineError(EngineError::Kind::TextWouldMoveOthers).message();
  EXPECT_EQ(places("W = E log", "i = E log"), no_room);
  // Moving the line by itself would leave the large bracket behind.
  EXPECT_EQ(
      apply(ChangeText{key(), "W = E log", {.text = 1, .new_text = "W = E log", .moved = {0, 50}}}),
      no_room);
}

TEST_F(EditPage, LimitsKeepToTheirSign) {
  const std::string no_room = EngineError(EngineError::Kind::TextWouldMoveOthers).message();
  // The middle of the sum is at 25.25.
  open("BT /X 10 Tf 20 310 Td (P) Tj /F 7 Tf 3.5 -22 Td (k) Tj /F 10 Tf 10 12 Td (abc) Tj ET");
  // At size 7 two "m" are 11.66 wide, and 25.25 - 5.83 is 19.42: the limit stays below the middle
  // of its sign.
  EXPECT_EQ(places("k", "mm"), "19 mm");
  EXPECT_EQ(places("k", "k and more"), no_room);
  // The upper one stands behind its sign, and above what follows.
  open("BT /X 10 Tf 20 310 Td (Q) Tj /F 7 Tf 8.6 -3 Td (k) Tj /F 10 Tf 4.4 -7 Td (abc) Tj ET");
  // This limit keeps its left edge at 28.6 instead. Three "m" would end near 46, above the letters
  // that begin at 33.
  EXPECT_EQ(places("k", "n"), "29 n");
  EXPECT_EQ(places("k", "mmm"), no_room);
}

TEST_F(EditPage, HalvesOfAFractionStayInItsMiddle) {
  // The upper one is a part of the line.
  open(
      "BT /F 10 Tf 20 300 Td (f = ) Tj 20 0 Td (a - b) Tj 22.8 0 Td (+ c) Tj -21.13 -12 Td (mm) Tj "
      "ET 0.4 w 40 297.5 m 60.03 297.5 l S");
  // "mm" stands from 41.67 to 58.33, so its middle is 50, as is that of the fraction line. "i" is
  // 2.22 wide and has to begin at 48.89.
  EXPECT_EQ(places("mm", "i"), "49 i");
}

}  // namespace pdf_editor::text_edit
