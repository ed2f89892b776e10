/*
 * Checks how a changed text gets on with what surrounds it on a page: other texts, drawn lines,
 * clips, pictures and fills. The tests write a page as raw PDF operators, open it and go one of
 * two ways. texts->set works out a change and hands back its rows and rules, or a refusal. apply
 * carries a change out and answers with a message that is empty on success; then texts and model()
 * show the new page, so the next change names the new wording. Most worked numbers rest on the F
 * font at 10 points, with digits 5.56 and blanks 2.78 wide.
 */
#include "pdf_engine/content/marks/edits.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/text_edit/edit_page.h"

namespace pdf_editor::text_edit {
namespace {

// The clip spans 10 to 110 in both directions and the text stands at y 300, so none of it shows.
// It is still listed, but with the lock Hidden.
TEST_F(EditPage, WhatWasCutOffStaysUnseen) {
  open("q 10 10 100 100 re W n BT /F 10 Tf 20 300 Td (a note of the printer) Tj ET Q");
  EXPECT_EQ(texts->texts().at(0).lock, EditablePage::Text::Lock::Hidden);
}

TEST_F(EditPage, ATextThatBeginsBeforeThePageDoesNotVanish) {
  open("BT /F 10 Tf -60 300 Td (It began on the page before this one) Tj ET");
  const std::string text = texts->texts().at(0).text;
  // The text starts at x -60. "It" is 5.56 wide and would end at about -54, wholly off the page,
  // so the change is refused. The longer wording in the next step is 123 wide and still reaches to
  // about 63.
  EXPECT_NE(apply(ChangeText{key(), text, {.new_text = "It"}}), "");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "It began on the page before"}}), "");
}

TEST_F(EditPage, CellsGoOnCuttingTheirTextsOff) {
  open("q 10 290 80 20 re W n BT /F 10 Tf 20 300 Td (All of the houses and the gardens) Tj ET Q");
  const std::string before = texts->texts().at(0).text;
  // The clip ends at x 90, while the line runs on to about 169. More words at its end would never
  // be seen, so they are refused rather than silently lost.
  EXPECT_NE(apply(ChangeText{key(), before, {.new_text = before + " too"}}), "") << "out of sight";
  // The sheet goes on from the page before.
  open("q 10 290 280 20 re W n BT /F 10 Tf -60 300 Td (It began before this page did) Tj ET Q");
  EXPECT_NE(apply(ChangeText{key(), "It", {.new_text = "He"}}), "");
  // A second copy of the same letters that nobody sees.
  open(
      "BT /F 10 Tf 20 300 Td (house) Tj ET q 10 320 5 5 re W n BT /F 10 Tf 20.1 300 Td (house) Tj "
      "ET Q");
  // The second copy lies 0.1 beside the first, under a clip that starts at y 320, above both.
  // Being unseen, it must not stand in the way of changing the copy that shows.
  EXPECT_EQ(apply(ChangeText{key(), "house", {.new_text = "garden"}}), "");
}

TEST_F(EditPage, LettersThatReachOverTheirWidthsTouchNothingElse) {
  // Nobody knows how far, as the font does not come with the file.
  open("BT /F 90 Tf 20 200 Td (c/ 2) Tj ET");
  // The text is alone on its page, so not knowing the shapes of such large letters must not end in
  // a refusal.
  EXPECT_EQ(apply(ChangeText{key(), "c/ 2", {.new_text = "a/ 2"}}), "");
}

TEST_F(EditPage, LinesAlongTheEdgeOfAClipStayAsThickAsTheyWere) {
  // The letters reach out of it by less than anybody sees.
  open("q 10 200 100 108.9 re W n BT /F 10 Tf 20 300 Td (house) Tj ET 10 308.9 m 110 308.9 l S Q");
  EXPECT_EQ(apply(ChangeText{key(), "house", {.new_text = "mouse"}}), "");
  // A stroke is centred on its path, so of the line at 308.9 the clip shows the lower half.
  // Raising the clip for the new letters would uncover the upper half too and make the line look
  // thicker.
  EXPECT_NEAR(texts->model().page.clips.at(0).box.top, 308.9, 0.01);
}

TEST_F(EditPage, CellsThatAreDrawnAsTheyCutOpenForNewLetters) {
  open("q 1 g 10 290 40 20 re W f 0 g BT /F 10 Tf 20 300 Td (house) Tj ET Q");
  // One path both cuts and fills here ("W f"), and the clip remembers how it was painted. That is
  // what allows it to be widened together with its colour.
  EXPECT_EQ(texts->model().page.clips.at(0).paint, "f");
  EXPECT_EQ(apply(ChangeText{key(), "house", {.new_text = "gardens and houses"}}), "");
  // From x 20 the new words are 90.6 wide and end near 111, far beyond the old edge at 50. Clip
  // and fill have to open that far, or the end of the words would be cut.
  EXPECT_GT(texts->model().page.clips.at(0).box.right, 100);
}

TEST_F(EditPage, ItemsWithTheirNumbersAtTheRightGrowBehindThem) {
  open(
      "BT /F 10 Tf 44.44 300 Td (I. lamp) Tj -2.78 -12 Td (II. lamp) Tj -2.78 -12 Td (III. lamp) "
      "Tj ET");
  // places gives the first row as the left edge of each word in whole points, followed by the
  // word. The numbers are flush right: "II." starts at 44.44 - 2.78 = 41.66, and the words of all
  // three items start at 52.78. So the number keeps its place and the new word grows to the right.
  EXPECT_EQ(places("II. lamp", "II. gardens"), "42 II. 53 gardens");
  // A typewriter's blank behind a number is no tab.
  open("BT /M 10 Tf 12 TL 20 300 Td (1134 London) Tj T* (England) Tj ET");
  // No other line starts with a number, so "London" is not held at its old place, 50, and moves to
  // the start of the line when the number goes.
  EXPECT_EQ(places("1134 London", "London"), "20 London");
  open("BT /M 10 Tf 12 TL 20 300 Td (1134 clocks) Tj T* (1135 lamps) Tj ET");
  // Here the line below has a number as well, and the words form a column: five signs of 6 points
  // put them at 20 + 30 = 50. "clocks" stays there, although behind "11" it could start at 38.
  EXPECT_EQ(places("1134 clocks", "11 clocks"), "20 11 50 clocks");
}

TEST_F(EditPage, CellsOfSeveralLinesStayOutOfTheNextColumn) {
  // Its first line has nothing beside it.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (the lamps at) Tj T* (the door) Tj 70 0 Td (Rue 8) Tj -70 -12 "
      "Td (Open) Tj 70 0 Td (Rue 9) Tj ET");
  ASSERT_EQ(texts->texts()[0].text, "the lamps at the door");
  // The next column starts at x 90, so the new words need three lines, and the third would fall on
  // "Open" at y 276. The free room to the right of the first line must not be used, since the cell
  // as a whole ends in front of that column.
  EXPECT_FALSE(texts->set({.text = 0, .new_text = "the lamps of all the gardens at the door"}));
  // Nor has its last line, below the end of that column, whose lines stand at other heights.
  open(
      "BT /F 10 Tf 1 0 0 1 150 315 Tm (Another column that is here) Tj 1 0 0 1 150 303 Tm (and "
      "goes on) Tj 1 0 0 1 20 300 Tm (The house by the river) Tj 1 0 0 1 20 288 Tm (and the old "
      "mill.) "
      "Tj /F 14 Tf 1 0 0 1 20 272 Tm (Skills) Tj ET");
  ASSERT_EQ(texts->texts()[1].text, "The house by the river and the old mill.");
  // The other column has its lines at y 315 and 303 and this text at 300 and 288, so they never
  // line up, yet the column still bounds it. A third line at 276 would run into "Skills", which is
  // set in 14 points at y 272.
  EXPECT_FALSE(texts->set(
      {.text = 1, .new_text = "The house by the river and the old mill and all the water of it."}));
}

TEST_F(EditPage, NumbersOfAnAxisStayAtTheirMarks) {
  constexpr std::string_view marks = " 42.78 312 m 42.78 318 l 58.56 312 m 58.56 318 l S";
  open("BT /F 10 Tf 40 300 Td (9) Tj 13 0 Td (11) Tj ET" + std::string(marks));
  // The marks stand over the middle of each number: 40 + 5.56 / 2 = 42.78 and 53 + 11.12 / 2 =
  // 58.56. They show that these are two labels, although the gap of 7.44 between them could also
  // occur within one text.
  EXPECT_EQ(texts->texts().size(), 2u);
  // Dots of an upright line behind one are no lines through it.
  open(
      "BT /F 10 Tf 40 300 Td (9) Tj ET 42.6 297 .4 .4 re f 42.6 300 .4 .4 re f 42.6 303 .4 .4 re "
      "f 42.6 306 .4 .4 re f");
  // The squares are 0.4 points wide and stand above each other at x 42.6, behind the digit. None
  // of them may be taken for an underline that the new word would have to carry along.
  EXPECT_TRUE(need(texts->set({.new_text = "garden"})).rules.empty());
}

TEST_F(EditPage, WordsThatOutgrowTheirColumnMoveTheNextOne) {
  open(
      "BT /F 10 Tf 20 300 Td (3.8.0) Tj 31 0 Td (Some title) Tj 59 0 Td "
      "(. . . . . . . . . . . . . . . .) Tj 92 0 Td (12) Tj ET");
  TextWish wish{.new_text = texts->texts().at(0).text, .may_overlap = true};
  ASSERT_TRUE(wish.new_text.starts_with("3.8.0 Some title . .")) << wish.new_text;
  for (const std::string begin : {"New 3.8 or 3.8.0", "Somewhere"}) {
    // "3.8.0" has five letters, so substr(5) keeps all that follows it: the title, the dots and
    // the page number.
    wish.new_text = begin + texts->texts()[0].text.substr(5);
    const auto row = need(texts->set(wish)).rows.at(0);
    // may_overlap keeps other rules from refusing the change, but inside the row the letters must
    // still follow each other. "New 3.8 or 3.8.0" is 73 wide, while the title began only 31 behind
    // the number, so the title has to make way. One point of overlap is tolerated.
    for (size_t i = 1; i < row.letters.size(); ++i)
      EXPECT_GT(row.letters[i].x, row.letters[i - 1].right - 1) << begin << i;
  }
}

TEST_F(EditPage, TheUpperEdgeOfATableUnderlinesNothing) {
  open(
      "BT /F 10 Tf 20 300 Td (What follows is a table that is narrower) Tj ET 20 297.5 m 120 297.5 "
      "l "
      "S 20 297.5 m 20 280 l S 120 297.5 m 120 280 l S");
  // At y 297.5 the line is as close to the words as an underline would be. But uprights lead down
  // from both of its ends, at x 20 and 120, which makes it the top of a table.
  EXPECT_TRUE(texts->underlining(0).rules.empty());
}

TEST_F(EditPage, EquationsStayBelowEachOtherThoughTheyBeginNearlyAlike) {
  open("BT /F 10 Tf 20 300 Td (max = b) Tj 2.78 -15 Td (min = c and d) Tj ET");
  // Both equal signs stand at x 41.67: 20 + 18.89 + 2.78 above and 22.78 + 16.11 + 2.78 below. The
  // sign is what the two lines share, so it stays, and the shorter "m" moves right to end in front
  // of it, at 41.67 - 2.78 - 8.33 = 30.56.
  EXPECT_EQ(places("max = b", "m = b"), "31 m 42 = 50 b");
}

TEST_F(EditPage, LabelsStayOnTheArrowBehindThem) {
  open(
      "100 220 m 100 380 l S 1 g 70 296 60 12 re f 0 g BT /F 10 Tf 77.49 330 Td (Houses) Tj 0 -30 "
      "Td (Trees and) Tj ET");
  // Both labels begin at x 77.49, which speaks for alignment at the left. But "Trees and" is 45
  // wide, so its middle is at 77.49 + 22.5 = 100, right on the upright line, and that has to win.
  EXPECT_EQ(texts->texts().at(1).alignment, Alignment::Center);
}

TEST_F(EditPage, EntriesOfAMenuKeepTheirPlaces) {
  open("BT /F 10 Tf 20 300 Td [(Your trees) -1150 (Your account) -1150 (Help)] TJ ET");
  const std::string before = texts->texts()[0].text;
  // The second entry starts at 20 + 46.13 + 11.5 = 77.63. "My trees" is shorter than "Your trees",
  // but the entries are separate, so the second must not close up behind the first.
  EXPECT_THAT(places(before, "My trees Your account Help"), ::testing::HasSubstr(" 78 Your"));
  // The parts of a sentence follow each other.
  open("BT /M 10 Tf 20 300 Td (cat --all;  cat trees;  cat trees_all;  help/1) Tj ET");
  // Signs are 6 wide here. The double blanks are kept, so the second "cat" starts at 20 + 12 * 6 =
  // 92, but what follows closes up: "trees_all" stood at 188 and comes to 140.
  EXPECT_EQ(places(texts->texts()[0].text, "cat --all; cat cat trees_all; help/1"),
            "20 cat 44 --all; 92 cat 116 cat 140 trees_all; 212 help/1");
}

TEST_F(EditPage, ExponentsStayAboveTheirIndexes) {
  open("BT /F 10 Tf 20 300 Td (man) Tj /F 6 Tf 20 -2 Td (a) Tj 0 6 Td (m) Tj ET");
  ASSERT_EQ(texts->texts()[0].text, "manam");
  for (const std::string changed : {"manan", "manem"}) {
    const auto set = texts->set({.text = 0, .new_text = changed});
    ASSERT_TRUE(set) << changed;
    const auto& letters = set->rows.front().letters;
    ASSERT_EQ(letters.size(), 5u) << changed;
    // Index and exponent both start at x 40, at y 298 and 304, and are letters 3 and 4 of the row.
    // Whichever of them is replaced, they must still stand one above the other and not side by
    // side.
    EXPECT_NEAR(letters[3].x, letters[4].x, 0.1) << changed;
  }
  // "man" as an index: both new letters stand above it.
  open("BT /F 10 Tf 20 300 Td (manna) Tj /F 6 Tf 30.5 -2 Td (man) Tj 0 6 Td (a) Tj ET");
  ASSERT_EQ(texts->texts()[0].text, "mannamana");
  const auto set = texts->set({.text = 0, .new_text = "mannamannn"});
  ASSERT_TRUE(set);
  const auto& letters = set->rows.front().letters;
  // Letters 5 to 7 are the index "man", and 8 and 9 are the two that replace the exponent "a". The
  // first must start where the index starts. The second, about 3.3 further on, must lie left of
  // the index's last letter; had the pair been put behind the index, it would lie right of it.
  EXPECT_NEAR(letters[8].x, letters[5].x, 0.1);
  EXPECT_LT(letters[9].x, letters[7].x);
}

TEST_F(EditPage, PartsOfAFormulaStayBesideEachOther) {
  // places answers with the message when a change is refused, so a refusal can be compared in the
  // same way as a row of words.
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
    // "f =" is 11.4 wide and ends at 31.4, just in front of the fraction's bar at 34. That end is
    // what stays put: a lone "f" of 2.78 starts at 28.62, and a longer left side reaches out to
    // the left instead of into the bar. A sign of the X font at x 8 takes that way out, hence the
    // refusal.
    EXPECT_EQ(places("f =", std::string(it.after)), it.places) << it.what;
  }
  // This uses the page the loop opened last. The "n" at 37 has its middle at 39.78, so an "i" of
  // 2.22 has to start at 38.67 to keep it.
  EXPECT_EQ(places("n", "i"), "39 i") << "half of a fraction stays in the middle";
}

TEST_F(EditPage, ADrawnMinusGoesWithItsNumber) {
  constexpr std::string_view number =
      "BT /F 10 Tf 60 300 Td (4) Tj ET 53 303 6 0.8 re f 0.4 w 69 303.5 m 72 303.5 l S";
  open(number);
  EXPECT_EQ(apply(ChangeText{key(), "4", {.new_text = "14"}}), "");
  // The bar in front of the number is 0.8 high and the stroke behind it 0.4, so the height alone
  // tells them apart.
  const auto is_minus = [](const ShownRule& it) { return it.box.height() > 0.7; };
  const auto& rules = texts->model().page.rules;
  ASSERT_EQ(std::ranges::count_if(rules, is_minus), 1);
  // The number gains one digit of 5.56, and the minus makes room by exactly that much, from 53 to
  // 47.44. Had it stayed, the new digit would stand on it.
  EXPECT_NEAR(std::ranges::find_if(rules, is_minus)->box.left, 53 - 5.56, 0.1);
  EXPECT_EQ(apply(ChangeText{key(), "14", {.new_text = ""}}), "");
  // A minus without its number would mean nothing, so emptying the text takes it away as well.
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
    // The shapes begin where the digits end, at about 20 + 11.12 = 31.12. With "4" they would be
    // left standing apart from the number, so the text counts as not editable. "35" is exactly as
    // wide as "45" and leaves them where they belong.
    EXPECT_EQ(places("45", "4"), EngineError(EngineError::Kind::TextNotEditable).message());
    EXPECT_EQ(places("45", "35"), "20 35");
  }
  // A soft shadow.
  open(
      "0.3 g /B gs 17 295 59 20 re f /N gs BT 0 g /F 10 Tf 20 300 Td (Download it) Tj ET "
      "BT 20 200 Td (Download) Tj ET");
  EXPECT_EQ(places("Download it", "Get it"),
            EngineError(EngineError::Kind::TextNotEditable).message());
  // The other text, at y 200, has no such fill behind it and can be changed as usual. One shadow
  // must not lock the whole page.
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
  // The sign at x 54 is stretched to 2.5 times its height and stands beside both rows, though it
  // was read with the second. "between" is far wider than the "a" it replaces and leaves "b" no
  // room in front of the sign. "e" is just as wide as "a", so that change passes.
  EXPECT_FALSE(texts->set({.new_text = "between b\nc d§"}));
  EXPECT_TRUE(texts->set({.new_text = "e b\nc d§"}));
}

TEST_F(EditPage, TitlesOfFramesStayOffTheirLine) {
  // The frame leaves room for its title.
  open(
      "q 0 0 300 400 re 30 290 42 20 re W* n 10 200 280 100 re S Q BT /F 10 Tf 32 297 Td (Parents) "
      "Tj ET");
  // The even-odd clip leaves a hole from x 30 to 72 in the frame's upper line. Starting at 32,
  // "Sisters" ends near 63 and fits, but "Grandparents" would end near 93, with the line running
  // through its last letters.
  EXPECT_EQ(apply(ChangeText{key(), "Parents", {.new_text = "Sisters"}}), "");
  EXPECT_NE(apply(ChangeText{key(), "Sisters", {.new_text = "Grandparents"}}), "");
  // Or white hides the line behind it.
  open("10 200 280 100 re S 1 g 30 296 40 8 re f 0 g BT /F 10 Tf 32 297 Td (Parents) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "Parents", {.new_text = "Grandparents"}}), "");
  // The gap is a white box of 40 points here, and unlike the hole of a clip it can be widened. The
  // new title takes 61 points, so the white must be at least about as long to keep the line out of
  // the letters.
  EXPECT_GT(texts->model().page.rules.back().box.width(), 60);
  // That may go further than the title, but must hide nothing else.
  open("10 200 100 100 re S 1 g 24 291 52 22 re f 0 g BT /F 10 Tf 32 297 Td (Parents) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "Parents", {.new_text = "My parents"}}), "");
  EXPECT_GT(texts->model().page.rules.back().box.width(), 60);
  // The frame's upper right corner is at x 110. This title is 91 long, so the white behind it
  // would reach to at least 123 and wipe out the corner, not just a stretch of the upper line.
  EXPECT_NE(apply(ChangeText{key(), "My parents", {.new_text = "Grandparents, aunts"}}), "");
}

TEST_F(EditPage, SlantedLabelsStayOnTheirSideOfTheAxis) {
  open("BT /F 10 Tf 0.866 0.5 -0.5 0.866 100 200 Tm (21:00) Tj ET 20 225 m 280 225 l S");
  // The matrix turns the text by 30 degrees, so every point of length lifts it by half a point.
  // This wording is 67 long and would rise from y 200 to 233, across the line at 225. "22:15" in
  // the next step is as long as the old text.
  EXPECT_NE(apply(ReplaceWord{key(), "21:00", "21:00 and later"}), "");
  EXPECT_EQ(apply(ReplaceWord{key(), "21:00", "22:15"}), "");
}

TEST_F(EditPage, ClipsOfWebPagesStayRectangles) {
  // What lies along their edge would be drawn paler.
  open(
      "20.3 50 200 300 re W* n 20.3 60 1 280 re f BT /F 10 Tf 206 300 Td (one) Tj -180 0 Td (two) "
      "Tj ET");
  // "one" is drawn first but is the second text of the list, as it stands at x 206 and "two" at
  // 26. The new words end at about 242, beyond the clip's right edge at 220.3, so they are seen
  // whole only if that edge moves.
  EXPECT_EQ(apply(ChangeText{key(), "one", {.text = 1, .new_text = "one and"}}), "");
}

TEST_F(EditPage, WordsBesideASumGrowAwayFromIt) {
  // They end where the lines above and below do.
  open(
      "BT /F 10 Tf 105 340 Td (one) Tj 11.67 -60 Td (it) Tj -16.67 20 Td (A . B) Tj /X 10 Tf 8 7.5 "
      "Td (P) Tj ET");
  // All three lines of words end at x 121.68, which speaks for a right edge to hold on to. With
  // the sign of the X font there, the line keeps its beginning at 100 instead, and the longer word
  // runs out to the right.
  EXPECT_EQ(places("A . B", "A . gardens"), "100 A 109 . 115 gardens");
}

TEST_F(EditPage, SignsOfATypewriterDoNotHangDownAsThoseOfFormulas) {
  for (const std::string font : {"CMEX10", "CMTEX10"}) {
    // The widths run from code 32, the blank, to 46, the full stop: 15 entries, which covers the
    // two signs that the upper row uses.
    open_with("/F 5 0 R /X 6 0 R",
              "BT /X 10 Tf 20 312 Td (. . . . . . . .) Tj /F 10 Tf 0 -12 Td (one) Tj ET",
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
               fmt::format("<< /Type /Font /Subtype /Type1 /BaseFont /{} /FirstChar 32 /Widths "
                           "[500 500 500 500 500 500 500 500 500 500 500 500 500 500 500] >>",
                           font)});
    // An empty message means success, which is expected for CMTEX10 only. CMEX10 is TeX's font of
    // large signs, whose shapes hang far down from their baseline. The row at y 312 is then taken
    // to reach down to the line at 300, where the new word would touch it.
    EXPECT_EQ(apply(ReplaceWord{key(), "one", "one and"}).empty(), font == "CMTEX10");
  }
}

TEST_F(EditPage, AnIntegralThatIsCalledALetterDoesNotBecomeOne) {
  open_with("/X 5 0 R", "BT /X 10 Tf 20 300 Td (Z) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /MT2EXA /Encoding /WinAnsiEncoding >>"});
  const std::string sign = texts->texts().at(0).text;
  // The encoding says that this code is the letter "Z", but the name of the font has to overrule
  // it. What the sign is read as instead is left open.
  EXPECT_NE(sign, "Z");
  // The wish allows overlapping and any other font, so the refusal cannot come from lack of room
  // or from a missing letter. It is the sign itself that takes no letters beside it.
  EXPECT_FALSE(
      texts->set({.new_text = sign + "a", .may_overlap = true, .any_font = true}).has_value());
}

TEST_F(EditPage, WordsInFormulasStandAsFarApartAsOthers) {
  open("BT /F 10 Tf 20 300 Td [(x) -170 (=) -170 (y) -170 (+) -170 (z)] TJ ET");
  const std::string after = "x = y or so + z";
  const auto letters = need(texts->set({.new_text = after})).rows.at(0).letters;
  // The letters of a row do not include blanks, so 4 is the "r" of "or" and 5 the "s" of "so". The
  // gaps within the formula are 1.7, but between two ordinary words there must be nearly a full
  // blank of 2.78.
  EXPECT_GT(letters.at(5).x - letters.at(4).right, 2.5);
}

TEST_F(EditPage, ColoursInPiecesHaveNoEdgesInside) {
  // A cell of a word processor: its margins, two paragraphs and what is left below.
  open(
      "0.5 0.7 0.9 rg 20 280 5 40 re f 85 280 5 40 re f 25 300 60 20 re f 25 280 60 20 re f "
      "20 260 70 20 re f 0 g 20 260 70 60 re S BT /F 10 Tf 34 306 Td (Accuracy) Tj ET");
  // A row reads as left edge, baseline counted from the top of the page, words. Both are centred
  // on 34 + 41.12 / 2 = 54.56, the middle of the old word. The second has its baseline at 400 -
  // 106 = 294, and its tall letters cross the seam of two fills at y 300, so seams must not count
  // as edges.
  EXPECT_THAT(rows({.new_text = "Accuracy of letters"}),
              ElementsAre("28 94 Accuracy of ", "41 106 letters"));
}

TEST_F(EditPage, NewLettersStayOffWhatStandsThere) {
  // The refusal has to be this one. Any other message, such as that of a text that cannot be
  // edited at all, would mean that the neighbour was not what stopped the change.
  const auto refusal = EngineError(EngineError::Kind::TextWouldMoveOthers).message();
  // Three of the cases in numbers. "a longer label" is 60 wide and would run from 20 to 80,
  // through a curve that lies between 50 and 60. "gardens", 36 wide and centred on its mark at
  // 62.78, would start at 44.7, while the "2" ends at 45.56. "1,120.00" is 38.92 wide and ends
  // with its column at 157.2, so it would start at 118.3, inside the label "Total:", which ends at
  // 125.
  const struct {
    // what completes the name of the test, "new letters stay off ...", and is printed when a case
    // fails. before must be a whole text just as the page is read, with the wrapped lines already
    // joined, and after is its complete new wording.
    std::string_view what, content, before, after;
  } cases[] = {
      {"a curve", "BT /F 10 Tf 20 300 Td (a) Tj ET 60 280 m 50 300 50 306 60 330 c S", "a",
       "a longer label"},
      {"the number below the mark beside its own, rather than leave the middle of that",
       "BT /F 10 Tf 20 300 Td (1) Tj 20 0 Td (2) Tj 20 0 Td (3) Tj ET 10 312 m 80 312 l 22.78 312 "
       "m "
       "22.78 315 l 42.78 312 m 42.78 315 l 62.78 312 m 62.78 315 l S",
       "3", "gardens"},
      {"a line that is too high for \"a\" to reach it",
       "BT /F 10 Tf 20 300 Td (a) Tj ET 10 306 m 90 306 l S", "a", "roads"},
      {"a thick slanted line, whose middle is farther away",
       "BT /F 10 Tf 20 300 Td (a) Tj ET 30 w 78 260 m 118 340 l S", "a", "a longer label"},
      {"the side of a pale box with round corners",
       "q /P gs 14 290 m 66 290 l 70 290 70 290 70 294 c 70 316 l 70 320 70 320 66 320 c 14 320 l "
       "10 320 10 320 10 316 c 10 294 l 10 290 10 290 14 290 c f Q BT /F 10 Tf 20 300 Td (a) Tj "
       "ET",
       "a", "a longer label"},
      {"the white beside a column, where the end of a full line was read by itself",
       "BT /F 10 Tf 20 300 Td (General:) Tj 53 0 Td (Added) Tj 35.8 0 Td (house) Tj 67 0 Td "
       "(General: all) Tj -140.8 -12 Td (notice) Tj 32 0 Td (and) Tj 30.64 0 Td (changed) Tj ET",
       "Added house", "Added house one"},
      {"the number of its page behind a title, which would part two of its lines",
       "BT /F 10 Tf 20 380 Td (All of the gardens) Tj 0 -80 Td (All of the rivers and trees) Tj /D "
       "10 Tf 140 0 Td (12) Tj /F 10 Tf -140 -90 Td (All of the houses) Tj ET",
       "All of the rivers and trees", "All of the other rivers and their old trees"},
      {"an icon between two texts, which would stand behind a hole",
       "q 8 0 0 8 65.3 299 cm /Im Do Q BT /F 10 Tf 20 300 Td (all of one) Tj 58.1 0 Td (to begin) "
       "Tj ET",
       "all of one", "all one"},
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
      {"the limit below a word that goes, in a part of a formula",
       "BT /F 10 Tf 20 300 Td (max S\\(i, j\\)) Tj /F 7 Tf 8 -7 Td (i) Tj ET", "max S(i, j)",
       "S(i, j)"},
      {"a piece of a large bracket, which stands a little lower",
       "BT /F 10 Tf 20 300 Td (a + b) Tj /C 10 Tf 26 -9 Td <23a4> Tj ET", "a + b",
       "a + b and more"},
      {"the exponent of a large bracket",
       "BT /F 10 Tf 20 300 Td (= [a + b]) Tj /F 7 Tf 37 14 Td (1/2) Tj ET", "= [a + b]",
       "= [a + b + c]"},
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
      {"the sides of a box over several lines, with a lower edge as close as an underline",
       "10 290 26 12 re S 40 280 m 40 305 l 44 280 m 44 306 l S 1 g 20 297 30 12 re B 0 g "
       "BT /F 10 Tf 22.8 300 Td (ShLA) Tj ET",
       "ShLA", "ShLA leaf"},
      {"the end of a block of colour, which is a picture like the white of the page",
       "q 1 g 300 0 0 400 0 0 cm BI /IM true /W 1 /H 1 /BPC 1 ID ? EI Q "
       "q 0.9 g 250 0 0 90 10 282 cm BI /IM true /W 1 /H 1 /BPC 1 ID ? EI Q BT /F 10 Tf 12 TL 20 "
       "300 "
       "Td (It was a bright cold day in April, and the) Tj T* (clocks were striking thirteen. "
       "Winston) Tj ET",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston",
       "It was a bright cold day in April, and the clocks were striking thirteen. Winston slipped "
       "quickly through the doors"},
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
      {"the next column, behind the head of one with amounts",
       "BT /F 10 Tf 1 0 0 1 46 300 Tm (Unit price) Tj 1 0 0 1 103.33 300 Tm (Tax) Tj 1 0 0 1 "
       "180 "
       "300 Tm (Total) Tj 1 0 0 1 94.98 277 Tm (15.00) Tj 1 0 0 1 100.54 254 Tm (5.00) Tj ET",
       "Tax", "Tax of it"},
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
      {"a row with wide gaps, above which some words would stand by themselves",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks) Tj "
       "45 0 Td (\\(x, y\\)) Tj 40 0 Td (\\)) Tj -85 -12 Td (slipped through the doors. It was a "
       "bright) Tj T* (day) Tj ET",
       "It was a bright cold day in April, and the clocks (x, y) )\nslipped through the doors. It "
       "was a bright day",
       "It was a bright cold and new day in April, and the clocks (x, y) )\nslipped through the "
       "doors. It was a bright day"},
      {"the sides of a cell, to which the colour of all of the page is clipped",
       "q 20 295 60 20 re W n 0.9 g 0 0 300 400 re f Q BT /F 10 Tf 30 301 Td (test two) Tj ET",
       "test two", "test two, three and four"},
      {"pictures at both sides, one of which touches it",
       "q 48.5 0 0 14 130 297 cm /Im Do Q q 40 0 0 14 202 297 cm /Im Do Q BT /F 10 Tf 171.1 340 Td "
       "(House) Tj -4.45 -20 Td "
       "(Garden) "
       "Tj 11.67 -20 Td (Look) Tj -7.22 -20 Td (House) Tj ET",
       "Look", "Look here"},
      {"the edge of a column of figures, whose rows are far apart",
       "BT /F 10 Tf 209.98 340 Td (90.00) Tj 39.44 0 Td (270.00) Tj -39.44 -20 Td (90.00) Tj 45 0 "
       "Td (18.00) Tj -45 -20 Td (90.00) Tj 39.44 0 Td (120.00) Tj -39.44 -20 Td (90.00) Tj 39.44 "
       "0 Td (178.00) Tj -39.44 -20 Td (90.00) Tj 45 0 Td (60.00) Tj ET",
       "270.00", "1270.00 k"},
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
      {"the end of a column, below its last entry",
       "BT /F 10 Tf 60 312 Td (garden) Tj 0 -12 Td (garden) Tj 0 -12 Td (garden) Tj 43.86 24 Td "
       "(linea tertia) Tj -5.01 -12 Td (linea quinta) Tj 3.34 -12 Td (linea sexta) Tj ET",
       "linea sexta", "linea sexta one"},
      {"the end of the numbers that a program shows",
       "BT /M 10 Tf 20 312 Td (14.5) Tj 0 -12 Td (14.5) Tj 0 -12 Td (14.5) Tj 46 24 Td (34.9) Tj "
       "-6 -12 Td (597.3) Tj 0 -12 Td (684.8) Tj ET",
       "684.8", "old 684.8"},
      {"the edge of the page's text, with a line in front of its number",
       "0.7 G 3 w 20 33 m 207 33 l S BT /F 10 Tf 94.38 300 Td (It was a bright cold day in April) "
       "Tj 118.94 -270 Td (199) Tj ET",
       "199", "199 house"},
      {"the next number of an axis, whose last one stays below its mark",
       "20 320 m 100 320 l 40 320 m 40 315 l 80 320 m 80 315 l S BT /F 10 Tf 28.88 300 Td (1000) "
       "Tj "
       "40 0 Td (2000) Tj ET",
       "2000", "2000 house"},
      {"the next words of a program, which are as far away as those before",
       "BT /M 10 Tf 20 300 Td (garden) Tj 60 0 Td (house) Tj 54 0 Td (river) Tj ET", "house",
       "house one"},
      {"the middle of a column",
       "BT /F 10 Tf 40 312 Td (garden) Tj 0 -12 Td (garden) Tj 0 -12 Td (garden) Tj 44.43 24 Td "
       "(garden) Tj 1.94 -12 Td (house) Tj 6.95 -12 Td (old) Tj ET",
       "old", "old and new"},
  };
  for (const auto& it : cases) {
    open(it.content);
    // Many of the pages hold several texts, and their order in the list is not always that of the
    // content. So the text is looked up by its words, and its index is worked out from the place
    // where it was found.
    const auto text = std::ranges::find(texts->texts(), it.before, &EditablePage::Text::text);
    // If the page is read differently from before, there is nothing to change. ASSERT leaves the
    // test at once, since the index below would point past the end of the list.
    ASSERT_NE(text, texts->texts().end()) << it.what;
    TextWish wish{.text = static_cast<size_t>(text - texts->texts().begin()),
                  .new_text = std::string(it.after)};
    // A refused change must leave the page as it was, because the same wording is used once more
    // below.
    EXPECT_EQ(apply(ChangeText{key(), std::string(it.before), wish}), refusal) << it.what;
    wish.may_overlap = true;
    // The same wish passes as soon as overlapping is allowed. That shows that the letters, the
    // font and the text itself were fine, and that the neighbour alone caused the refusal.
    EXPECT_EQ(apply(ChangeText{key(), std::string(it.before), wish}), "") << it.what;
  }
}

TEST_F(EditPage, WordsStayInTheirCircleHoweverManyLinesADrawingHas) {
  std::string drawing;
  // Each curve is stroked by itself, so a thousand separate paths come before the circle. The
  // circle has to be found all the same: a limit on how many paths are looked at must not drop it.
  for (int i = 0; i < 1000; ++i) drawing += fmt::format("{} 20 m 90 50 90 90 20 120 c S ", i % 99);
  open(drawing +
       "10 303 m 10 331 52.2 331 52.2 303 c 52.2 275 10 275 10 303 c S BT /F 10 Tf 28.32 300 Td "
       "(1) Tj ET");
  // The circle spans x 10 to 52.2, and its middle, 31.1, is also that of the "1": 28.32 + 2.78.
  // "12" fits easily, while "the gardens" is 52.8 wide and the circle only 42.2.
  EXPECT_TRUE(texts->set({.new_text = "12"}));
  EXPECT_FALSE(texts->set({.new_text = "the gardens"}));
}

TEST_F(EditPage, LabelsStayOnABallThatIsPaintedWithManyCircles) {
  std::string ball = "3 w ";
  // Ten rings with radii from 30 down to 3, each stroked 3 wide, so they close up into one filled
  // ball around x 50, y 303.
  for (int r = 30; r > 0; r -= 3)
    ball += fmt::format("1 0.{} 0 RG {} 303 m {} {} {} {} {} 303 c {} {} {} {} {} 303 c S ", r,
                        50 - r, 50 - r, 303 + r, 50 + r, 303 + r, 50 + r, 50 + r, 303 - r, 50 - r,
                        303 - r, 50 - r);
  open(ball + "BT /F 10 Tf 38.88 300 Td (hope) Tj ET");
  // Inner rings pass right behind the letters: "hope" is 22 wide and several rings are smaller
  // than that. They must not count as edges, and only the outermost, 60 across, bounds the label.
  // "hope for more" is 62 wide.
  EXPECT_TRUE(texts->set({.new_text = "hopes"}));
  EXPECT_FALSE(texts->set({.new_text = "hope for more"}));
}

TEST_F(EditPage, LettersStayWhereSomethingIsPaintedThroughThem) {
  open("q BT /F 10 Tf 7 Tr 20 300 Td (one) Tj ET 20 295 20 15 re f Q");
  EXPECT_TRUE(texts->set({.new_text = "on"}));
  // Text mode 7 paints nothing and only adds the letters to the clip. What is seen is the box
  // filled through them, from x 20 to 40. The longer text would run on to about 82, where nothing
  // is painted and its letters would be missing.
  EXPECT_FALSE(texts->set({.new_text = "one and more"}));
}

TEST_F(EditPage, TakesTheRoomThatIsThere) {
  // The counterpart of the refusals above: pages where something near the text seems to be in the
  // way but is not, or where it is a question which edge stays put. Two cases still expect a
  // refusal, written out as the message itself.
  const struct {
    // places is the expected first row. The common "20 one 39 and 59 more" comes from 20 + 16.68 +
    // 2.78 = 39.46 and 39.46 + 16.68 + 2.78 = 58.92, so edges are rounded, not cut. Words missing
    // at the end of a row have gone on to the next one.
    std::string_view what, content, before, after, places;
  } cases[] = {
      {"white on white has no edge",
       "1 1 1 rg 10 290 40 30 re f 0 g BT /F 10 Tf 20 300 Td (one) Tj ET", "one", "one and more",
       "20 one 39 and 59 more"},
      {"nor have white lines",
       "1 G 10 290 40 30 re S 54 290 m 54 320 l S BT /F 10 Tf 20 300 Td (one) Tj ET", "one",
       "one and more", "20 one 39 and 59 more"},
      {"the key of a chart hides the grid that it lies on",
       "50 250 m 50 380 l S 1 g 10 280 100 60 re f 0 g BT /F 10 Tf 20 300 Td (one) Tj ET", "one",
       "one and more", "20 one 39 and 59 more"},
      {"a word in front of a heading's number, whose title begins above another text",
       "BT /D 14 Tf 20 300 Td (3.2) Tj 33 0 Td (History) Tj /F 10 Tf 0 60 Td (all the houses) Tj "
       "ET",
       "3.2 History", "All 3.2 History", "20 All 42 3.2 75 History"},
      {"amounts that are equally long, beside the colours of a chart",
       "1 0 0 rg 170 250 26 60 re f 0 g BT /F 10 Tf 60 300 Td (7.5) Tj 0 -20 Td (12.5) Tj 0 -20 Td "
       "(2.5) Tj 140 40 Td (70) Tj 0 -20 Td (60) Tj 0 -20 Td (50) Tj ET",
       "70", "7000", "200 7000"},
      {"the number of an axis above a bracket is no exponent of it",
       "BT /F 7 Tf 123.3 312 Td (10) Tj /F 10 Tf -23.3 -12 Td (r [kpc]) Tj ET", "r [kpc]",
       "r [kpc] one", "100 r 106 [kpc] 130 one"},
      {"a label that a line leads to",
       "0.5 w 20 303 m 120 303 l S BT /F 10 Tf 121 300 Td (a name) Tj 0 -30 Td (another) Tj ET",
       "a name", "a name that is longer than others",
       "121 a 129 name 157 that 177 is 187 longer 217 than 239 others"},
      {"the last line of an address keeps its beginning",
       "BT /F 8 Tf 17 TL 20 380 Td (A letter) Tj 1 0 0 1 200 250 Tm (Willi Weber) Tj T* "
       "(Gate 1, Office 7) Tj T* (12345 Berlin) Tj T* (Net: abc.example) Tj ET",
       "Net: abc.example", "Net: abcd-efgh.example", "200 Net: 217 abcd-efgh.example"},
      {"a line of a program that has the colour of all of it once more",
       "0.9 g 10 240 200 80 re f 10 296 26.7 13 re f 0 g BT /F 10 Tf 20 300 Td (one) Tj ET", "one",
       "one and more", "20 one 39 and 59 more"},
      {"the edge of a cell parts its text from the next one",
       "18 250 m 18 312 l 82 250 m 82 312 l 18 273 m 82 273 l 18 312 m 82 312 l S BT /F 10 Tf 12 "
       "TL 20 300 Td (all of the old) Tj T* (clocks) Tj 0 -24 Td (one) Tj ET",
       "all of the old clocks", "all of the old bright clocks of all the old",
       "20 all 33 of 44 the 61 old"},
      {"the bar at the top hides the text that runs along below it",
       "BT /F 10 Tf 20 296 Td (It was a bright cold day in April) Tj ET 0.9 g 10 290 200 20 re f 0 "
       "g BT /F 10 Tf 80 300 Td (all the clocks) Tj ET",
       "all the clocks", "all the", "95 all 108 the"},
      {"thin pieces of white behind the letters belong to no frame",
       "1 1 1 rg 37.5 297 1 12 re f 0 g BT /F 10 Tf 20 300 Td (one more) Tj ET", "one more",
       "one and more", "20 one 39 and 59 more"},
      {"lines of a map end where it does",
       "q 20 200 160 90 re W n 82 180 m 82 330 l S Q 20 200 160 90 re S BT /F 10 Tf 90.28 296 Td "
       "(map) Tj ET",
       "map", "map of all", "78 map 101 of 112 all"},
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
      {"a last line leaves no room for a text in the middle below it, however short it is",
       "BT /F 10 Tf 12 TL 20 300 Td 1.569 Tw (It was a bright cold day in April, and the clocks "
       "were) Tj 0 Tw T* (striking thirteen, so that nobody knew when the day had) Tj T* (begun, "
       "nor what was to come after the end of all of it.) Tj 1 0 0 1 110 254 Tm (All are free to "
       "come) Tj ET",
       "It was a bright cold day in April, and the clocks were striking thirteen, so that nobody "
       "knew when the day had begun, nor what was to come after the end of all of it.",
       "It was a bright cold day in April, and the clocks were striking thirteen, so that nobody "
       "knew when the day had begun, nor what was to come after the end of all of it. Really",
       "changing this text would also move other text on the page"},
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
  // How the anchor shows in the numbers: "Quantity" has its middle at 38.62, so "One", 18.9 wide,
  // starts at 29.17. The date at 213 keeps its end, so one more digit of 5.56 moves its start to
  // 207.44. The page number ends at 281.12, so "35 of 40", which is 36.14 wide, grows to the left
  // and starts at 244.98.
  for (const auto& it : cases) {
    open(it.content);
    EXPECT_EQ(places(it.before, std::string(it.after)), it.places) << it.what;
  }
  // The rest of a text goes up when its first line has gone.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and) Tj T* (the clocks) Tj "
      "ET");
  // The second line stood at y 288, which would be 112 from the top. The 100 shows that it has
  // taken the place of the first, at y 300.
  EXPECT_THAT(rows({.new_text = "the clocks"}), ElementsAre("20 100 the clocks"));
}

TEST_F(EditPage, UnderscoresGoWithTheirLetters) {
  // Printers' programs draw them as one point, stretched.
  open(
      "BT /F 10 Tf 20 300 Td (A word a) Tj ET q 3 0 0 0.4 59 299 cm BI /IM true /W 1 /H 1 /BPC 1 "
      "ID \x01 EI Q BT /F 10 Tf 63 300 Td (b) Tj ET");
  const std::string text = texts->texts().at(0).text;
  ASSERT_EQ(text, "A word a b");
  // Gives the left edge of the first line after a change, or 0 when no line is left. set does not
  // alter the page, so the calls below all start from the same text and not from each other's
  // result.
  const auto left_of_line = [&](const std::string& after) {
    const auto rules = need(texts->set({.new_text = after})).rules;
    return rules.empty() ? 0 : rules[0].box.x;
  };
  // "longer " adds 30.57 in front of the line and the extra "b" 5.56, so it goes from 59 to 95.13.
  EXPECT_NEAR(left_of_line("A longer word ab b"), 95, 1);
  EXPECT_NEAR(left_of_line("A word x b"), 59, 1) << "another letter in its place";
  // The letter beside the line has gone, and so must the line, which would otherwise be left
  // between the words that remain.
  EXPECT_EQ(left_of_line("A word b"), 0);
  // A blank to fill in begins where its label ends now.
  open("BT /F 10 Tf 20 300 Td (Name:) Tj ET 52 299 m 200 299 l S");
  // The label ended at 49.45, which is 2.55 in front of the line, and that distance is kept:
  // "First name:" ends at 70.01, so the line begins at 72.56. A shorter label does not pull the
  // line back, and it stays at 52.
  EXPECT_NEAR(left_of_line("First name:"), 72.5, 1);
  EXPECT_NEAR(left_of_line("No:"), 52, 1);
}

TEST_F(EditPage, DrawnUnderscoresHoldTheirWordsTogether) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, a name) Tj T* (and the "
      "clocks were striking.) Tj ET 166.7 299 2.8 0.4 re f");
  const std::string text = texts->texts().at(0).text;
  // The bar at x 166.7 fills the blank between "a" and "name", so the two are one word. "So "
  // makes the lines break anew, and a break in that blank would leave "a" at the end of a row,
  // torn from its name.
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
  // The word was at the very start of its row, at x 20. Beyond 35 it stands behind another word,
  // so its bars had to leave the edge of the column together with it.
  EXPECT_GT(places[0], 35);
  EXPECT_NEAR(places[1] - places[0], 3.3, 0.1);
  // The bars began at 20, 23.3, 40.2 and 43.5, which is 3.3, 20.2 and 23.5 behind the first.
  // Keeping these distances leaves the same room for "init" between the two pairs.
  EXPECT_NEAR(places[2] - places[0], 20.2, 0.1);
  EXPECT_NEAR(places[3] - places[0], 23.5, 0.1);
}

TEST_F(EditPage, StackedSignsGoWithTheirLetters) {
  // "e" goes back over "d", "m" stands below both, and the text goes on beside them.
  open("BT /F 10 Tf 20 300 Td [(ka d) 500 (e)] TJ 13.3 -12 Td (m) Tj 5.7 12 Td (na) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts()[0].text, "ka demna");
  // The adjustment of 500 takes the pen back by 5 points, so "e" starts at 33.9, over the "d" at
  // 33.34, and "m" stands 12 below at 33.3. The stack has to move as one piece by the width of the
  // added letters. If a part stayed behind, the page would no longer read as this one text.
  EXPECT_EQ(apply(ReplaceWord{key(), "ka", "kakaka"}), "");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts()[0].text, "kakaka demna");
}

TEST_F(EditPage, LinesGoWithTheirLetters) {
  // "Look here" in letters of 10 points; the second word is underlined.
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET 45.6 298 m 66 298 l S 0 0 m 300 300 l S");
  std::string text = texts->texts()[0].text;
  // Only "here", which begins near x 45, has the line, so the text as a whole does not count as
  // underlined. The slanted stroke across the page is no underline at all.
  EXPECT_FALSE(texts->underlining(0).most);
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  const Rect old = texts->underlining(0).rules[0];

  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Please look here"}}), "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  // "Please " adds 33.35, and the small "l" takes 3.34 less than the capital, so the line moves by
  // about 30. It keeps its length, as the word above it is still the same.
  EXPECT_GT(texts->underlining(0).rules[0].x, old.x + 20);
  EXPECT_NEAR(texts->underlining(0).rules[0].width, old.width, 0.1);

  // Not under words that come in front of its own.
  EXPECT_EQ(apply(ChangeText{key(), "Please look here", {.new_text = "Please look over here"}}),
            "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  // "over" now stands between "look" and "here". The line must neither stretch to cover it nor
  // stay behind under it.
  EXPECT_NEAR(texts->underlining(0).rules[0].width, old.width, 0.1);

  // Its last letter is another one now. What stands in front of the line still does.
  open("BT /F 10 Tf 20 300 Td (\"Look here\") Tj ET 23.6 298 m 45 298 l S");
  EXPECT_EQ(apply(ChangeText{key(), "\"Look here\"", {.new_text = "\"Loot here\""}}), "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  EXPECT_NEAR(texts->underlining(0).rules[0].x, 23.6, 0.2);

  // The colour of the page ends where the line does.
  open(
      "0.9 0.9 1 rg 0 0 66 400 re f 0 g BT /F 10 Tf 20 300 Td (Look here) Tj ET 45.6 298 m 66 298 "
      "l S");
  // The fill ends at x 66, exactly where the line does. That shared edge must not turn the line
  // into a side of a box, or it would no longer belong to the word.
  EXPECT_EQ(texts->underlining(0).rules.size(), 1u);

  // A little below all of a heading: it stays as long as that.
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET 20 294 m 64.5 294 l S");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Please look here"}}), "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  // "Look here" is 44.47 wide, which is the line's length from 20 to 64.5. It lies 6 below the
  // baseline, more than the other lines here, but its matching length ties it to the whole text.
  EXPECT_NEAR(texts->underlining(0).rules[0].width, texts->texts()[0].box.width, 1);

  // Or below what was filled in behind a label, as in the next line.
  open(
      "BT /F 10 Tf 20 300 Td (Look here) Tj 0 -40 Td (Look here) Tj ET "
      "44.46 294 m 64.47 294 l S 44.46 254 m 64.47 254 l S");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Look"}}), "");
  EXPECT_TRUE(texts->underlining(0).rules.empty());
  // The lower text has the same words and the same line, 40 points further down. Taking "here" out
  // of the first must remove the line beneath it and no other.
  EXPECT_EQ(texts->underlining(1).rules.size(), 1u);

  // Under an entry of the contents, up to the first of the dots behind it.
  open("BT /F 10 Tf 20 300 Td (Look here..........) Tj ET 20 298.5 m 66.5 298.5 l S");
  const std::string entry = texts->texts()[0].text;
  // substr(9) drops "Look here" and keeps the dots. "Look" is 21.68 wide, and with one dot of 2.78
  // behind it the line comes to 24.46, within the limit below.
  EXPECT_EQ(apply(ChangeText{key(), entry, {.new_text = "Look" + entry.substr(9)}}), "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  EXPECT_LT(texts->underlining(0).rules[0].width, 26);

  // As thick as large letters need it.
  open("BT /F 24 Tf 20 300 Td (Look here) Tj ET 20 294 106.7 2.6 re f");
  // The line is a filled box 2.6 high, which in small type would look like a bar. At 24 points the
  // words are 2.4 * 44.47 = 106.7 wide, just the length of the box, so it is their underline.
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
  // Of the three rules, the colour is the one with a ground. It was 49 wide around words of 44.47,
  // so it keeps 4.5 more than the new text, while the two lines are as long as the words.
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
  // "Now " adds 22.78 and the small "l" takes 3.34 off again, so the shape moves by about 19. Its
  // width must not change, as the letters on it are the same.
  EXPECT_GT(colour.box.left, before.left + 10);
  EXPECT_NEAR(colour.box.width(), before.width(), 0.1);
  // The path had ten steps: a move, four lines, four curves and the closing. Finding ten
  // afterwards shows that the shape was moved as it is and not replaced by a plain box.
  EXPECT_EQ(colour.outline.size(), 10u);
  // A link in it is drawn on the same colour once more.
  open("1 1 0 rg " + rounded + "f 43 298 15.9 10 re f 0 g " + code);
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Now look here"}}), "");
  // The link's box lies within the rounded one and has the same colour. Both must go along, since
  // a box left behind would show as a patch beside the words.
  ASSERT_EQ(texts->model().page.covers.size(), 2u);
  for (const Cover& cover : texts->model().page.covers) EXPECT_GT(cover.box.left, before.left + 10);
  open("1 1 0 rg " + rounded + "f 0 g " + rounded + "S " + code);
  EXPECT_TRUE(texts->model().page.rules.empty());
  open("q /P gs " + rounded + "f Q " + code);
  EXPECT_EQ(texts->model().page.rules.size(), 1u) << "black that is hardly seen";

  // Those of two lines meet where their words do.
  open(
      "1 1 0 rg 20 297.5 174.5 11 re f 20 285.5 157.8 11 re f 0 g BT /F 10 Tf 12 TL 20 300 Td (It "
      "was a bright cold day in April, and the) Tj T* (clocks were striking thirteen when a) Tj T* "
      "(man slipped in.) Tj ET");
  std::string marked = texts->texts()[0].text;
  const std::string old_text = marked;
  marked.erase(marked.find("bright cold "), 12);
  EXPECT_EQ(apply(ChangeText{key(), old_text, {.new_text = marked}}), "");
  std::vector<pdf::Rect> upper;
  // Marks of the upper row have their lower edge at 297.5, and those of the rows below start under
  // 296.
  for (const ShownRule& rule : texts->model().page.rules)
    if (rule.box.bottom > 296) upper.push_back(rule.box);
  ASSERT_EQ(upper.size(), 2u);
  // Without "bright cold " the words from the second row move up, and their part of the mark comes
  // with them. The pieces must meet almost exactly, or a gap would show as a stripe in the colour.
  EXPECT_NEAR(upper[0].right, upper[1].left, 0.01);

  // Higher than a marker's, it is a field, which stays when its text goes.
  for (const bool is_field : {false, true}) {
    // A marker here is 12 high and goes with the letters it lies under. The field is 18 high, from
    // y 294 to 312, and belongs to the page.
    open(fmt::format("1 1 0 rg 18 {} 49 {} re f 0 g {}", is_field ? 294 : 297, is_field ? 18 : 12,
                     code));
    EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = ""}}), "");
    EXPECT_EQ(texts->model().page.covers.size(), is_field ? 1u : 0u);
  }

  // All of the page is filled, and cut to the word. The colour is chosen behind the path.
  open("q 43 297 25 12 re W n 0 0 300 400 re 1 1 0 rg f Q " + code);
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Now look here"}}), "");
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  // The rule's box is what the clip lets through, 25 wide, and not the 300 of the fill. So moving
  // the colour means moving the clip, as the fill already covers the page.
  EXPECT_GT(texts->model().page.rules[0].box.left, 43 + 10);
  EXPECT_NEAR(texts->model().page.rules[0].box.width(), 25, 0.1);

  // In one piece for the words of several lines, cut to those of each.
  open("q 43 297 25 12 re W n -700 297 1400 12 re 1 1 0 rg f Q " + code);
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Now"}}), "");
  // The strip is 1400 long, but only the part behind "here" shows. With that word gone, nothing of
  // the strip may remain, although nearly all of its length lay elsewhere.
  EXPECT_TRUE(texts->model().page.rules.empty());

  // The colours of two cells belong to no words.
  open(
      "1 1 0 rg 18 297 49 12 re f 82 297 49 12 re f 0 g BT /F 10 Tf 20 300 Td (Look here) Tj 64 0 "
      "Td (and there) Tj ET");
  // The two boxes are 49 wide and 15 apart, with a text in each. Taken for markers they would
  // shrink and grow with the words and break the look of the row.
  EXPECT_TRUE(texts->model().page.rules.empty());

  // Up to the edge of the white that the whole page is filled with.
  open(
      "1 g 0 0 64 400 re f 0 g BT /F 10 Tf 20 300 Td (Look here) Tj ET 20 298 m 64 298 l 64 297.5 "
      "l "
      "20 297.5 l h f");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Look"}}), "");
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  // The line is a closed shape 0.5 high that ends at x 64 with the white. It still counts as an
  // underline and shrinks to the 21.68 of "Look".
  EXPECT_NEAR(texts->underlining(0).rules[0].width, texts->texts()[0].box.width, 1);

  // With a gap for what hangs down.
  open(
      "BT /F 10 Tf 20 300 Td (Look here) Tj ET 20 298 m 30 298 l 30 297.5 l 20 297.5 l h "
      "32 298 m 64 298 l 64 297.5 l 32 297.5 l h f");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Look"}}), "");
  // One path holds two boxes, 20 to 30 and 32 to 64. They count as one line, so it is shortened as
  // a whole instead of losing one piece and keeping the other.
  ASSERT_EQ(texts->underlining(0).rules.size(), 1u);
  EXPECT_NEAR(texts->underlining(0).rules[0].width, texts->texts()[0].box.width, 1);

  // Or in pieces, of which each has a clip of its own.
  open(
      "BT /F 10 Tf 20 300 Td (Look nagen) Tj ET q 44 297 13 2 re W n 44.5 298 m 55.6 298 l S Q "
      "q 61 297 12 2 re W n 61.1 298 m 72.3 298 l S Q");
  EXPECT_EQ(apply(ChangeText{key(), "Look nagen", {.new_text = "Please look nagen"}}), "");
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  const ShownRule& moved = texts->model().page.rules[0];
  // The pieces lie under "na" and "en", with a gap for the "g". They come back as one line from
  // the start of the first to the end of the second: 72.3 - 44.5 = 27.8.
  EXPECT_NEAR(moved.box.width(), 27.8, 0.2);
  // Either of the old clips covers only about half of the joined line. The clip it is drawn with
  // now must hold all of it, or a part would vanish.
  EXPECT_TRUE(is_inside(moved.box, texts->model().page.clips.at(moved.clip).box));

  // What was cut off stays so.
  open("q 20 290 40 30 re W n BT /F 10 Tf 20 300 Td (Look here now) Tj ET 20 298 m 84 298 l S Q");
  const std::string whole = texts->texts()[0].text;
  EXPECT_EQ(apply(ChangeText{key(), whole, {.new_text = "My" + whole.substr(4)}}), "");
  // The clip ends at 20 + 40 = 60 and the words went on to about 84. The change must not open it,
  // or the hidden end of the text and its line would come to light.
  EXPECT_NEAR(texts->model().page.clips.at(0).box.right, 60, 0.5);

  // Its edge stays straight where a letter reaches over it by a hair: that of a shape is drawn less
  // sharply, and cuts into the lines around.
  open("q 10 297.9 200 30 re W n BT /F 10 Tf 20 300 Td (Look here) Tj ET Q");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Look up here"}}), "");
  // The new "p" hangs down about 2 points, to the clip's lower edge at 297.9. That is too little
  // to see, so the clip has to remain a plain rectangle.
  EXPECT_TRUE(texts->model().page.clips.at(0).is_box);

  // Dotted, dot by dot.
  std::string dots;
  for (int x = 45; x < 67; x += 2) dots += fmt::format("{} 298 1 1 re f ", x);
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET " + dots);
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Please look here"}}), "");
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  EXPECT_GT(texts->model().page.rules[0].box.left, 65);
  // Eleven squares of one point, from x 45 to 65, are held as a single rule, whose step is the
  // distance from one to the next. Keeping the step lets the line be drawn anew elsewhere with
  // dots as dense as before.
  EXPECT_EQ(texts->model().page.rules[0].step, 2);

  // Dashed, all at once.
  std::string dashes;
  for (int x = 20; x < 64; x += 10) dashes += fmt::format("{} 298 5 0.5 re ", x);
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET " + dashes + "f");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Please look here"}}), "");
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  // The new words end at about 94.5. Dashes of 5 that start at 20 and repeat every 10 have one
  // from 90 to 95, so the last one ends within the 2 points allowed here.
  EXPECT_NEAR(texts->model().page.rules[0].box.right, 97, 2);
  EXPECT_EQ(texts->model().page.rules[0].step, 10);

  // A dashed frame goes on beside the text, and stays.
  std::string frame;
  for (int x = 40; x < 120; x += 8)
    frame += fmt::format("q 1 0 0 1 {} 0 cm 0 298 m 5 298 l S Q ", x);
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET " + frame);
  const size_t count = texts->model().page.rules.size();
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Lo"}}), "");
  // The dashes run from x 40 to 117, while the words end at 64.5, so they cannot be an underline.
  // How many rules they make does not matter, only that a shorter text takes none of them away.
  EXPECT_EQ(texts->model().page.rules.size(), count);

  // Over the end of a row, in two pieces that meet when the words do.
  open(
      "BT /M 10 Tf 12 TL 20 300 Td (It was a cold day in April, and) Tj T* (the clocks were "
      "striking.) Tj ET 188 298 m 206 298 l S 20 286 m 80 286 l S");
  TextWish wish{.new_text = texts->texts()[0].text};
  // Signs are 6 wide, so the upper line lies under "and", from 20 + 28 * 6 = 188 to 206, and the
  // lower under "the clocks", from 20 to 80. "September" is four letters longer and sends "and"
  // down in front of "the clocks".
  wish.new_text.replace(wish.new_text.find("April"), 5, "September");
  EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, wish}), "");
  const auto& joined = texts->model().page.rules;
  ASSERT_EQ(joined.size(), 2u);
  // The two words of the link are now side by side, so its pieces must touch and leave no gap
  // under the blank between them.
  EXPECT_NEAR(joined[0].box.right, joined[1].box.left, 0.1);

  // In pieces, the last of which is right above a letter of the next row.
  open(
      "BT /M 10 Tf 12 TL 20 300 Td (cube\\(d\\) and all of the clocks) Tj T* (of the old house) Tj "
      "ET 20 298.5 m 44 298.5 l S 50 298.5 m 56 298.5 l S");
  const std::string cube = texts->texts().at(0).text;
  // The pieces lie under "cube" and, at 20 + 5 * 6 = 50, under the "d" in the brackets. Though the
  // letters of the row below come close to the second piece, it belongs to the row above, and the
  // change must still pass.
  EXPECT_EQ(apply(ChangeText{key(), cube, {.new_text = "Now " + cube}}), "");

  // Two letters have a line each.
  open("BT /F 10 Tf 20 300 Td (Look x, y) Tj ET 44.5 298 m 49.4 298 l S 55 298 m 60 298 l S");
  EXPECT_EQ(apply(ChangeText{key(), "Look x, y", {.new_text = "Please look x, y"}}), "");
  // The lines lie under "x" and "y" and leave out the comma and the blank, from 49.4 to 55. They
  // must stay two, as one joined line would underline the comma as well.
  EXPECT_EQ(texts->model().page.rules.size(), 2u);

  // The bar of a fraction is never shorter than its lower half, and no underline.
  open("BT /F 10 Tf 20 300 Td (x + y + z) Tj 0 -14 Td (y + z + x) Tj ET 20 295.6 m 61.7 295.6 l S");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_FALSE(texts->underlining(0).most);
  const std::string longer = "x + y + z + a + b + c + d + e + f + g + h + i + j + k + l + m + n";
  // The bar lies between the halves, so the upper one may not wrap: a second row would land on the
  // bar or in the lower half. Even this long wording stays in one row once overlapping is allowed.
  EXPECT_EQ(need(texts->set({.new_text = longer + " + o", .may_overlap = true})).rows.size(), 1u)
      << "it does not go on below the bar";
  EXPECT_EQ(apply(ChangeText{key(), "x + y + z", {.new_text = "x"}}), "");
  ASSERT_EQ(texts->model().page.rules.size(), 1u);
  // The lower half is unchanged, so the bar keeps its 61.7 - 20 = 41.7, although only one letter
  // is left above it.
  EXPECT_NEAR(texts->model().page.rules[0].box.width(), 41.7, 1);

  // Dashes lie under gaps, too, and over the letters of the next line.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks were "
      "striking thirteen.) Tj ET 27 297.5 m 29 297.5 l S 46 297.5 m 50 297.5 l S 56 297.5 m 61 "
      "297.5 l S");
  text = texts->texts()[0].text;
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Now " + text}}), "");

  // So do the bars over single letters and what a root is taken of, but they go with these.
  for (const auto& [below, right] : {std::pair{"E", "68.35"}, {"x/y", "74.46"}}) {
    open(
        "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks "
        "of " +
        std::string(below) + " were striking thirteen.) Tj ET 61.68 296.2 m " + right +
        " 296.2 l S");
    text = texts->texts()[0].text;
    std::string shorter = text;
    // "was" has an "s" too, so the one of "clocks" is found by the word that follows it.
    shorter.erase(text.find("s of"), 1);
    const double bar = texts->model().page.rules.at(0).box.left;
    EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = shorter}}), "");
    // The bar starts over the letter behind "clocks of ", at 20 + 41.68 = 61.68. Losing the "s"
    // moves that letter by 5, and the bar must follow. It lies just 3.8 below the upper baseline,
    // so the risk is that it is taken for an underline of the row above.
    EXPECT_NEAR(texts->model().page.rules.at(0).box.left, bar - 5, 0.1) << below;
  }

  // That of a slanted letter stands at its right.
  open("BT /F 10 Tf 20 300 Td (Look r) Tj ET 46.4 308.4 m 47.8 308.4 l S");
  EXPECT_EQ(apply(ChangeText{key(), "Look r", {.new_text = "Please look r"}}), "");
  // The letter starts at 44.46 and its bar, well above it, at 46.4. The bar has to go along by
  // about 30, from 46.4 to 76.4.
  EXPECT_GT(texts->model().page.rules.at(0).box.left, 70);

  // Two links, and the brackets between them are black.
  open(
      "BT /F 10 Tf 20 300 Td 0 0 1 rg (One) Tj 0 g (][) Tj 0 0 1 rg (Two) Tj ET 0 0 1 RG "
      "20 298 m 38.9 298 l S 44.46 298 m 63.35 298 l S");
  EXPECT_EQ(apply(ChangeText{key(), "One][Two", {.new_text = "My One][Two"}}), "");
  // The blue words end at 38.9 and start again at 44.46, with the black brackets between. Joining
  // the lines across the brackets would make one link out of two.
  EXPECT_EQ(texts->model().page.rules.size(), 2u);

  // The minus of another number is none.
  open("BT /F 10 Tf 20 300 Td (0.75) Tj 20 -6 Td (0.50) Tj ET 34 297.4 m 39.4 297.4 l S");
  EXPECT_EQ(apply(ChangeText{key(), "0.75", {.new_text = "0"}}), "");
  // The bar runs from 34 to 39.4, right below the last digit of "0.75", and looks like its
  // underline. But it stands in front of "0.50", which starts at 40, and must remain when the
  // digits above it go.
  EXPECT_EQ(texts->model().page.rules.size(), 1u);

  // A frame is not.
  open("BT /F 10 Tf 20 300 Td (Look here) Tj ET 19 297 m 67 297 l S 67 297 m 67 310 l S");
  // The line is nearly as long as the words and close below them. The upright that rises from its
  // end at x 67 shows that it is a corner of a frame.
  EXPECT_TRUE(texts->underlining(0).rules.empty());

  // Nor is a part of the drawing behind a large title.
  open("BT /F 60 Tf 20 300 Td (MW) Tj ET 30 296 m 55 296 l S");
  // At 60 points the "M" alone reaches from x 20 to 70. The line covers only 30 to 55 and matches
  // neither a letter nor the words.
  EXPECT_TRUE(texts->underlining(0).rules.empty());

  // A thick one stands upright on a page that was turned.
  open("BT /F 28 Tf 0 1 -1 0 100 50 Tm (Old) Tj ET 103.3 50 2.04 43.57 re f", 90);
  // The text runs up the page, so its underline is a box 2.04 wide and 43.57 high. "Old" at 28
  // points is 15.56 * 2.8 = 43.57 long, so the box underlines all of it. Width and height have to
  // be taken along the text and not along the page.
  EXPECT_TRUE(texts->underlining(0).most);

  // A line between two letters is one of them.
  open("BT /F 10 Tf 20 300 Td (a) Tj 8.6 0 Td (b) Tj ET 25.8 299 2.6 0.4 re f");
  // The bar fills the gap between the end of "a" at 25.56 and the "b" at 28.6, and so acts as a
  // letter. The new wording has none in that place.
  EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, {.new_text = "an ab"}}), "");
  EXPECT_TRUE(texts->model().page.rules.empty()) << "it went with its letter";

  open("BT /F 10 Tf 20 300 Td (Please look here) Tj ET");
  text = texts->texts()[0].text;
  // The words stay the same, so the wish for an underline alone has to be enough to make this a
  // change. The step below takes the line off in the same way.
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
  // The blue is set between q and Q and holds for the line alone, while the letters are black.
  // When the line is lengthened for the added word, it has to bring its colour along and not take
  // that of the text.
  EXPECT_EQ(rules[0].colour, (Colour{0, 0, 255}));
}

TEST_F(EditPage, HighlightsGoWithTheirText) {
  using namespace content::marks;
  // Both pages show the same.
  for (const int rotate : {0, 90}) {
    // On the turned page the text runs upwards from (100, 20). Seen after the turn, that is 20
    // from the left and 100 from the top, the same as (20, 300) on the upright page, so one box
    // serves both.
    open(fmt::format("BT /F 10 Tf {} Tm (Pay 12 euros today) Tj ET",
                     rotate ? "0 1 -1 0 100 20" : "1 0 0 1 20 300"),
         rotate);
    const LineBox euros{{51.7f, 92, 26, 11}};
    EXPECT_EQ(apply(content::AddMarks{{{key().id, Highlight{{euros}}, {255, 214, 10}}}}), "");
    // Returns the single line of the single mark, or an empty box otherwise. So a highlight that
    // was lost, doubled or split fails the comparisons below.
    auto marked = [&] {
      const auto marks = need(marks_of(engine, document.document).wait());
      return marks.size() == 1 && marks[0].lines.size() == 1 ? marks[0].lines[0] : Rect();
    };
    EXPECT_EQ(apply(ChangeText{key(), "Pay 12 euros today", {.new_text = "Pay 12000 euros today"}}),
              "");
    const Rect moved = marked();
    // "12" became "12000", three digits more in front of the marked word, at 5.56 each.
    EXPECT_NEAR(moved.x, euros.x + 3 * 5.56f, 0.1);
    EXPECT_NEAR(moved.y, euros.y, 0.1);
    EXPECT_NEAR(moved.width, euros.width, 0.1);
    EXPECT_EQ(apply(ChangeText{key(), "Pay 12000 euros today", {.new_text = "Pay 12 pounds now"}}),
              "");
    // "pounds" is 32.8 wide and "euros" 25, so a mark that follows its word grows by 7.8.
    EXPECT_GT(marked().width, euros.width + 5);
    EXPECT_EQ(
        apply(ChangeText{key(), "Pay 12 pounds now", {.new_text = "Pay 12 pounds or so now"}}), "");
    // With " or so" included the mark would be about 33 wider than at first, far above this limit.
    EXPECT_LT(marked().width, euros.width + 15) << "new words beside it are not marked";
  }
}

TEST_F(EditPage, HighlightsStayAsStrongAsTheyWere) {
  using namespace content::marks;
  for (const float opacity : {0.4f, 1.f}) {
    open(paragraph);
    // One highlight over two rows, 12 points apart, counted from the top of the page. The words
    // put in front move the marked ones, so the highlight has to be drawn anew.
    const std::vector<LineBox> lines{{{150, 92, 30, 11}}, {{20, 104, 40, 11}}};
    EXPECT_EQ(apply(content::AddMarks{{{key().id, Highlight{lines, opacity}, {255, 214, 10}}}}),
              "");
    const std::string text = texts->texts().at(0).text;
    EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = "Oh, " + text}}), "");
    const pdf::Reader& reader = texts->file().reader();
    const auto annotations = pdf::references_of(
        reader,
        reader.resolve(*reader.get_object(texts->model().page.page)->dictionary(), "Annots"));
    ASSERT_EQ(annotations->size(), 1u);
    pdf::Object at = reader.get_object(annotations->at(0))->value;
    // Walks from the annotation to the graphics state that its appearance is painted with. Every
    // step resolves references, so it does not matter which of the dictionaries are stored as
    // objects of their own.
    for (const char* key : {"AP", "N", "Resources", "ExtGState", "Highlight"})
      at = reader.resolve(*reader.resolve_dictionary(at), key);
    // "ca" is the opacity for fills. A missing entry reads as 0, which is neither of the tested
    // values, so a highlight that lost its opacity fails here.
    EXPECT_FLOAT_EQ(static_cast<float>(reader.resolve(*at.dictionary(), "ca").number().value_or(0)),
                    opacity);
  }
}

TEST_F(EditPage, TextsThatLaterBackgroundsHideGoToTheTopWithTheirTag) {
  open("/P << /MCID 0 >> BDC BT /F 10 Tf 20 300 Td (short) Tj ET EMC 0.9 g 0 250 300 46 re f");
  EXPECT_EQ(apply(ReplaceWord{key(), "short", "short, then much longer", true}), "");
  // A glyph refers by index to the piece of content that shows it. Letters taken out of their BDC
  // and EMC to be drawn above the fill need a tag of their own, or the words would drop out of the
  // page's structure.
  for (const Glyph& glyph : texts->model().page.glyphs)
    EXPECT_GT(texts->model().page.shown[glyph.shown].tag.size(), 0u);
}

TEST_F(EditPage, WordsMoveFreelyUnderAWatermark) {
  std::string shape = "0.8 G ";
  for (int x = 20; x < 80; x += 4)
    shape += fmt::format("{} 298 m {} 302 {} 306 {} 309 c S ", x, x + 3, x + 6, x + 9);
  std::vector<float> ends;
  // The first round, without any drawing, gives the place to compare with.
  for (const std::string& watermark : {std::string(), shape}) {
    open(watermark + "BT /F 10 Tf 4 Tw 20 300 Td (one two three) Tj ET");
    ends.push_back(need(texts->set({.new_text = "I two three"})).rows[0].letters.back().x);
  }
  // "I" is 13.9 narrower than "one", so the other words move left, across the pale curves. They
  // must end up in exactly the same place as on the empty page, neither stopped nor shifted by the
  // drawing.
  EXPECT_EQ(ends[0], ends[1]);
}

TEST_F(EditPage, LinesWithoutRoomBelowStayInTheirColumn) {
  // Four rows of 27 signs, 6 points each, all end at 20 + 162 = 182 and break in the middle of
  // words. So 182 is the edge of the column and no accident of the wording.
  const std::string column =
      "(Many of the houses had gard) Tj T* (ens and trees with yellow l) Tj T* (eaves between "
      "them, and thi) Tj T* (s is why the people came by) Tj";
  struct Case {
    std::string above;
    std::string_view text;
    bool fits;
  };
  for (const auto& [above, text_now, fits] :
       {Case{column, "It is time to go home to the garden", true},
        {column, "It is time to go home to the old garden", false},
        {"", "It is time to go home to the old garden now and then", true},
        {"", "It is time to go home to the old garden now and then, as always", false}}) {
    open(
        fmt::format("BT /M 10 Tf 12 TL 20 300 Td {} /F 10 Tf 0 -30 Td (It is time to go) Tj /M 10 "
                    "Tf 20 -12 Td (if late: go;) Tj ET",
                    above));
    // The index depends on the rows above, which only some of the cases have, so the text is
    // looked up by its words.
    const auto text =
        std::ranges::find(texts->texts(), "It is time to go", &EditablePage::Text::text);
    ASSERT_NE(text, texts->texts().end());
    const auto set = texts->set({.text = static_cast<size_t>(text - texts->texts().begin()),
                                 .new_text = std::string(text_now)});
    // "if late: go;" stands 12 points below, so the line cannot wrap. With the column above, 182
    // is the limit: the first wording ends at about 172 and the second at 188. Without it the
    // page's width of 300 counts: the third ends near 251 and the last at 300, right at the
    // paper's edge.
    EXPECT_EQ(set.has_value(), fits) << text_now;
  }
}

TEST_F(EditPage, WordsDoNotLeaveSignsThatAreDrawnAmongThem) {
  open(std::string(paragraph) + " 54.2 300 2 5 re B 82 300 2 5 re B 103.2 300 2 5 re B");
  const std::string text = texts->texts().at(0).text;
  TextWish wish{.new_text = text};
  wish.new_text.replace(text.find("was"), 3, "is");
  // "is" is narrower than "was", so the words behind it would slide, while the small boxes drawn
  // between them stay at fixed places.
  EXPECT_EQ(apply(ChangeText{key(), text, wish}),
            EngineError(EngineError::Kind::TextNotEditable).message());
  wish.new_text = text + " He slipped in.";
  // Words added at the end leave the others where they are, so the boxes still stand between the
  // same words.
  EXPECT_EQ(apply(ChangeText{key(), text, wish}), "");
}

}  // namespace
TEST_F(EditPage, EntriesOfAnIndexStayInTheirColumn) {
  open(
      "BT /F 10 Tf 52.2 312 Td (... 12, 14) Tj -32.2 -12 Td (toggle . . . .) Tj 32.2 -12 Td (... "
      "18, "
      "19) Tj ET");
  ASSERT_EQ(texts->texts().at(1).text, "toggle . . . .");
  EXPECT_TRUE(texts->set({.text = 1, .new_text = "toggles . . . ."}).has_value());
  // The entries above and below start at 52.2, are 38.92 wide and end at 91.12. "toggles" takes
  // this one from 69.48 to 74.48 and stays inside, but " silver" would take it to 95.59, beyond
  // that edge.
  EXPECT_FALSE(texts->set({.text = 1, .new_text = "toggle . . . . silver"}).has_value());
}

}  // namespace pdf_editor::text_edit
