/*
 * These tests ask how a text is set again after a change: where its rows break, how wide the gaps
 * become, and whether it stands at the left, at the right, in the middle or fills its column. A
 * test opens a page of raw content operators, then reads the alignment of the texts that were
 * found or asks set() for the rows of a wish. set() only works out rows and leaves the page as it
 * is, so one opened page can answer several wishes; apply() changes the page, and the texts read
 * after it are new. Rows are written as x, the distance of the baseline from the top, and the
 * words, so text at 300 on the page, which is 400 high, has 100. The coordinates follow from the
 * widths of Helvetica and are often exact to a hundredth, because small differences decide between
 * two alignments.
 */
#include "pdf_engine/text_edit/edit_page.h"

namespace pdf_editor::text_edit {
namespace {

// A line is stretched by the width that Tw adds to each of its blanks. Lines with different
// additions that still end at one edge can only come from a justified column, and after a change
// the new rows have to reach that edge again.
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
  // Three words in different rows are replaced by a shorter and by a longer one, so that rows both
  // gain and lose words.
  for (std::string_view word : {"bright", "He", "April,"})
    for (std::string_view other : {"a", "brilliant"}) {
      TextWish wish{.new_text = text};
      wish.new_text.replace(text.find(word), word.size(), other);
      const auto rows = need(texts->set(wish)).rows;
      // The last row is left out, since the end of a paragraph is not stretched. The others have
      // to end within a point of the right edge that the text had.
      for (size_t i = 0; i + 1 < rows.size(); ++i)
        EXPECT_NEAR(rows[i].right, texts->texts()[0].box.x + texts->texts()[0].box.width, 1)
            << other << " for " << word << " in row " << i;
    }
  // Hyphens hang out of the column a little.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* "
      "2.49 Tw (the clocks were striking thirteen. He) Tj T* "
      "1.62 Tw (was a bright cold It day in April, and) Tj T* 0 Tw (slipped in.) Tj 0 -20 Td "
      "4.525 Tw (the clocks were striking thirteen or four-) Tj T* "
      "2.695 Tw (teen. It was a bright cold day, and some-) Tj T* 0 Tw (how more.) Tj ET");
  // Index 1 is the second paragraph, the one with hyphens at its line ends.
  EXPECT_EQ(texts->texts().at(1).alignment, Alignment::Justify);
  // The line with the hyphen ends at 221.65 and the next one at 220. The difference is half of the
  // 3.33 points of the hyphen, which hangs out of the column, so both lines still count as full.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 4.525 Tw (the clocks were striking thirteen or four-) Tj T* "
      "4.711 Tw (teen. It was a bright cold day, and all) Tj T* 0 Tw (how more.) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Justify);
  // Full lines are no centred ones where one of them begins with a blank.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* "
      "2.49 Tw (the clocks were striking thirteen. He) Tj T* "
      "1.13 Tw ( was a bright cold It day in April, and) Tj T* "
      "2.2 Tw (the clocks were striking thirteen. He) Tj ET");
  // The third line begins with a blank, which makes its first letter stand further in than those
  // of the others, while the right ends agree. That must not be taken for lines around one middle.
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Justify);
  // Quotation marks hang out, too, where the paragraph above tells of the column.
  open(
      "BT /F 10 Tf 12 TL 30 300 Td 0.37 Tw (It was a bright cold day in April, and) Tj T* 0.49 Tw "
      "(the clocks were striking thirteen. He) Tj T* 0.37 Tw (was a bright cold It day in April, "
      "and) Tj T* 0 Tw (slipped in.) Tj -10 -20 Td -0.07 Tw (It was a bright cold day in April, "
      "and all) Tj T* 2.384 Tw (the clocks were striking thirteen. He\\224) Tj T* 0 Tw (slipped in "
      "there.) Tj ET");
  // The second paragraph has a line that ends at 190 and one at 193.1, further out by nearly the
  // width of the quotation mark. Two lines alone would look ragged; the paragraph above, whose
  // lines end near 190, shows the edge.
  EXPECT_EQ(texts->texts().at(1).alignment, Alignment::Justify);
  // Letters of an address are rounded, so that it ends a little behind the others. And no line by
  // itself has such gaps that was not to fill the column.
  for (std::string_view next :
       {"0.7 Tw (All of it found at ) Tj /M 10 Tf 0 Tw (www.example.net/) Tj T* (doors.html) Tj",
        "6.85 Tw (bright clocks are striking thirteen) Tj"}) {
    // The second text is put in after a paragraph that shows where the column ends, so its single
    // full line can be compared with that edge.
    open(
        fmt::format("BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) "
                    "Tj T* 2.49 Tw (the clocks were striking thirteen. He) Tj T* 1.62 Tw (was a "
                    "bright cold It day in April, and) Tj T* 0 Tw (slipped in.) Tj 0 -20 Td {} ET",
                    next));
    EXPECT_EQ(texts->texts().at(1).alignment, Alignment::Justify) << next;
  }
  // What is drawn above is as wide as the column.
  for (const auto& [right, alignment] :
       {std::pair{"192.43", Alignment::Justify}, {"230", Alignment::Left}}) {
    // The first line is 172.43 wide with its stretched blanks and so ends at 192.43, exactly where
    // the first of the two rules does. Against the rule that goes on to 230 the same line is just
    // short.
    open(
        "BT /F 10 Tf 12 TL 20 300 Td 0.2 Tw (It was a bright cold day in April, and all) Tj T* "
        "0 Tw (the clocks were striking.) Tj ET 20 340 m " +
        std::string(right) + " 340 l S");
    EXPECT_EQ(texts->texts().at(0).alignment, alignment);
  }
}

// The second line has gaps of 2.8 + 3.6 points. With two words gone, its row must not keep such
// gaps but has to take as many words from below as fit at usual gaps.
TEST_F(EditPage, WideGapsOfFullLinesMakeRoomForTheNextWords) {
  // Those of the second line are twice as wide as a blank.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.597 Tw (It was a bright cold day in April, and all) Tj T* "
      "3.602 Tw (the clocks were old and were striking) Tj T* 0.751 Tw (at thirteen for all of the "
      "houses around it,) Tj T* 0 Tw (and nobody knew it.) Tj ET");
  std::string text = texts->texts()[0].text;
  text.erase(text.find("and were "), 9);
  // A row that goes on below keeps the blank at its end in this form of the rows; the last one has
  // none.
  EXPECT_THAT(rows({.new_text = text}),
              ElementsAre("20 100 It was a bright cold day in April, and all ",
                          "20 112 the clocks were old striking at thirteen for ",
                          "20 124 all of the houses around it, and nobody ", "20 136 knew it."));
}

// The second text is one line and so shows no right edge of its own. It takes that of the
// paragraph above: 170.6 points of letters and 9 blanks with 1.597 more each end at 205.
TEST_F(EditPage, ALineThatTakesASecondOneIsAsFullAsThoseAround) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.597 Tw (It was a bright cold day in April, and all) Tj T* "
      "3.602 Tw (the clocks were old and were striking) Tj T* 0.751 Tw (at thirteen for all of the "
      "houses around it,) Tj T* 0 Tw (and nobody knew it.) Tj 0 -24 Td (He slipped in through the "
      "doors.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  // The index chooses the text that is changed; without it a wish is for the first one on the
  // page.
  const auto rows = need(texts->set({.text = 1,
                                     .new_text = "He slipped in through the glass doors of "
                                                 "Victory Mansions."}))
                        .rows;
  ASSERT_EQ(rows.size(), 2u);
  EXPECT_NEAR(rows[0].right, 205, 0.1);
}

// When the words before it go, the first letter of the second row may be one that stood elsewhere
// in its old line. It has to begin at the left edge, not at a place that its old neighbours gave
// it.
TEST_F(EditPage, RowsBeginAtTheLeftWhenTheirFirstWordHasGone) {
  // "He" would nearly have fitted behind "thirteen."
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and) Tj T* "
      "(the clocks were striking thirteen.) Tj T* (He slipped in through the doors) Tj ET");
  std::string text = texts->texts()[0].text;
  text.erase(text.find("bright "), 7);
  const auto rows = need(texts->set({.new_text = text})).rows;
  ASSERT_GT(rows.size(), 1u);
  EXPECT_NEAR(rows[1].letters[0].x, 20, 0.1);
}

// The first line was squeezed by one point at each blank, and one gap has 0.8 points more by its
// kerning. Without "of to " the row is loose: its gaps have to be wide and even, apart from that
// small difference.
TEST_F(EditPage, LooseLinesHaveEvenGapsThoughTheyWereTight) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td -1 Tw (striking though of to was victory) Tj [( we)-80( are "
      "all)] TJ T* 1.2525 Tw (slippedthroughtheglass of victory and it) Tj T* -0.6262 Tw (though "
      "they "
      "were all in the gardens of old) Tj T* 0 Tw (clocks) Tj ET");
  std::string text = texts->texts().at(0).text;
  text.erase(text.find("of to "), 6);
  const auto row = need(texts->set({.new_text = text})).rows.at(0);
  // The white between a letter and the one before it. Blanks are no letters of a row, so the
  // distance across a blank is its gap.
  const auto gap_before = [&](size_t letter) {
    return row.letters.at(letter).x - row.letters.at(letter - 1).right;
  };
  const std::string_view first = "striking though was victory we are all";
  size_t blanks = 0;
  std::vector<double> gaps;
  // The place in the string counts the blanks, the place in the row does not. Taking off the
  // blanks seen so far gives the first letter behind this one: the blank at 8 leads to letter 8,
  // the "t" of "though".
  for (size_t i = 0; i < first.size(); ++i)
    if (first[i] == ' ') gaps.push_back(gap_before(i - blanks++));
  EXPECT_GT(gaps[0], 4.5);
  // The gap before "are" had 80 thousandths of 10 points more than the others, and this 0.8 has to
  // remain after stretching.
  EXPECT_NEAR(gaps[4] - gaps[0], 0.8, 0.1);
}

// Five lines, made of the same words or with other blanks, end at 225.4; the fourth and fifth go
// further by 5.6 and 7.2 points. Ends that agree so exactly say more than the two that stick out.
TEST_F(EditPage, LinesThatEndExactlyAlikeAreFullThoughOthersAreTooLong) {
  open(
      "BT /F 10 Tf 12 TL 1 Tw 20 300 Td (striking though of to was victory striking were) Tj T* "
      "1.63 Tw (victory ofto striking were though striking saw) Tj T* 1 Tw (though to was victory "
      "of striking were striking) Tj T* (striking victory of to were though striking wash) Tj T* "
      "(striking to victory of were though was strikingly) Tj T* 1.63 Tw (ofto was victory though "
      "striking were striking) Tj T* 1 Tw (was striking of victory to though striking were) Tj T* "
      "0 Tw (clocks thirteen doors) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Justify);
}

// Here the ends agree by accident or by an earlier edit, and no text may be stretched for it. Each
// page below takes away a bit of the evidence that would make its lines full ones.
TEST_F(EditPage, RaggedLinesThatEndAlikeStayRagged) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "(the and bright in slipped of a and prevent) Tj T* "
      "(through victory glass though april thirteen) Tj T* (clocks thirteen doors it) Tj "
      "0 -20 Td (The it and prevent it clocks glass of glass day) Tj T* "
      "(quickly a and april thirteen) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[1].alignment, Alignment::Left);
  // The first line ends at 220.1 and the second at 215.6. More than four points apart is no common
  // edge, though both are far longer than the last line.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "(through victory glass though april thirteen all) Tj T* (clocks thirteen doors it) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
  // One line of another text ends there, too.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "(clocks thirteen doors it) Tj 0 -30 Td (Striking victory was to of though were striking) Tj "
      "T* (doors it clocks thirteen) Tj ET");
  // The first lines of both texts have the same words in another order and so end at one place.
  // One line in each of two texts is not enough to make a column.
  for (const auto& text : texts->texts()) EXPECT_EQ(text.alignment, Alignment::Left) << text.text;
  // An earlier change made room for a longer word in the second one.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "(through victory ) Tj -0.5625 Tw (glass though april thirteen and) Tj T* "
      "0 Tw (clocks thirteen doors it) Tj ET");
  // The second line would be 202.32 wide. Four blanks that are 0.5625 narrower bring it to 200.07,
  // the width of the first line, as if an edit had squeezed it in. One line that was pressed to
  // the edge of another makes no full lines.
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
  // Or in all but the first.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (The and bright in slipped of a and prevent) Tj T* -0.142857 Tw "
      "(striking though of to was victory striking were) Tj T* (victory of to striking were though "
      "striking was) Tj T* -0.541667 Tw (through victory glass "
      "though april thirteen and) Tj T* 0 Tw (clocks thirteen doors it) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
}

// Letters may be stretched instead of blanks. The second line is 195.64 wide by itself, and at
// 102.26 per cent it has the 200.07 of the first one; nobody gets that by accident.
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
  // The first lines of the three entries end at 220.07, two of them by blanks of 0.7383 and 0.9662
  // more. The entry without any addition has to count as full because of the other two.
  for (const auto& text : texts->texts())
    EXPECT_EQ(text.alignment, Alignment::Justify) << text.text;
  // A full line goes on below, though the next one begins as it does.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Striking though of to was victory striking were) Tj T* "
      "0.7383 Tw (through victory glass though april thirteen all) Tj T* 0 Tw (through victory "
      "glass doors it) Tj ET");
  // The third line begins with the same words as the second, which might look like a list. As the
  // second is full, the sentence goes on, and there is one text without a line break.
  EXPECT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts().at(0).text.find('\n'), std::string::npos);
}

// The words "get", "take" and "have" stand on grey grounds with white around them. These gaps are
// wide because of the grounds, so they must not count as the stretched blanks of a full line.
TEST_F(EditPage, WideGapsAroundNamesAndFiguresFillNoLine) {
  // The names on the second line have grounds of their own, with room around them.
  open(
      "0.9 g 20 285 26 12 re f 61 285 32 12 re f 108 285 32 12 re f 0 g BT /F 10 Tf 20 300 Td (The "
      "block of memory that was taken for it by) Tj /M 10 Tf 4 -12 Td (get) Tj /F 10 Tf 25 0 Td "
      "(or) Tj /M 10 Tf 16 0 Td (take) Tj /F 10 Tf 31 0 Td (or) Tj /M 10 Tf 16 0 Td (have) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
  EXPECT_THAT(rows({.new_text = "The block of large memory that was taken for it by all of the "
                                "others and the house by get or take or have"}),
              ElementsAre(::testing::StartsWith("20 100 "), ::testing::StartsWith("20 112 "),
                          "24 124 get or take or have"));
  // That room goes with them.
  const std::string longer =
      "The block of large memory that was taken for it by all of the others by get or take or have";
  const auto set = need(texts->set({.new_text = longer}));
  // Letters know the byte of the text where they start, so the name can be found again in the rows
  // by its place in the string.
  const size_t name = longer.find("get");
  double end = 0, next = 0;
  for (const auto& row : set.rows)
    for (const auto& letter : row.letters) {
      // Two bytes before the name is the "y" of "by", with the blank between them. The letter is 5
      // points wide at this size, which gives its right end.
      if (letter.start == name - 2) end = letter.x + 5;
      if (letter.start == name) next = letter.x;
    }
  // A usual blank is 2.8 wide. The room around the ground of the name has to come along when the
  // name moves to another place.
  EXPECT_GT(next - end, 6);
  // Other rows of the table end where this one does.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (DS18, DS1920 temperature) Tj T* (sensors.) Tj 0 -20 Td (DS20 "
      "the old pressures 240) Tj 0 -20 Td (DS22 the old pressures 240) Tj ET");
  // Equal ends in the other rows of a table belong to the table. They do not make the two lines of
  // this entry full.
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
}

// The short question above keeps its line break, while the stretched line below flows on into the
// last one. So the text has full lines even though only one of its three lines is stretched.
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

// Lines that begin at different places and end at one are set at the right, also where they are
// far apart or of different sizes.
TEST_F(EditPage, TitlePagesEndAtTheRight) {
  const auto stands_at_right = [&] {
    return std::ranges::all_of(texts->texts(), [](const EditablePage::Text& text) {
      return text.alignment == Alignment::Right;
    });
  };
  // Each page is opened and then asked as a whole: one text that is not at the right is enough to
  // fail.
  open(
      "BT /F 12 Tf 34.5 300 Td (All of the houses and the gardens that we saw) Tj 22.0 -16 Td "
      "(around the old town of England, and more) Tj ET");
  EXPECT_EQ(texts->texts().size(), 1u);
  EXPECT_TRUE(stands_at_right());
  open(
      "BT /F 14 Tf 1 0 0 1 191.4 380 Tm (The gardens) Tj 1 0 0 1 220.9 300 Tm (A. Able) Tj "
      "1 0 0 1 238.9 100 Tm (2016) Tj ET");
  EXPECT_TRUE(stands_at_right());
  // Both end in the left half of the page, but at the very same place.
  open("BT /F 14 Tf 78.136 300 Td (Old town) Tj -38.136 -18 Td (All the gardens) Tj ET");
  // "Old town" begins at 78.1 and "All the gardens" at 40; both end at 133.4. This is left of the
  // middle of the page, so only the exact agreement of the ends tells.
  EXPECT_TRUE(stands_at_right());
}

// The three lines end at 240, and the first, 89.5 wide, is the longest. New rows have to stay
// within that width and end at 240: "since the old days," is 82.8 wide and so begins at 157.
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

// The hyphen only divided the word. Without "Temperature" its halves come together, and a text at
// the right has to handle this as one at the left does.
TEST_F(EditPage, AWordThatWasDividedAtTheRightIsWholeAgain) {
  open("BT /F 10 Tf 117.75 300 Td (Temperature measure-) Tj 56.12 -12 Td (ment units) Tj ET");
  ASSERT_EQ(texts->texts()[0].alignment, Alignment::Right);
  EXPECT_THAT(rows({.new_text = "measurement units"}),
              ElementsAre(::testing::HasSubstr("measurement units")));
}

// A compound may be parted behind the hyphen that it has anyway. "open-" fills the room that
// "where" left, and "handedly" begins the next row, with no second hyphen added.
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
       {std::pair{"http://www.", "a.org"}, std::pair{"/opt/park/", "new"}}) {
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
  // The column is 120 wide and the five words take 81.2, so each of the four gaps gets 9.7.
  // "open-" was brought from the next line and must not keep the narrower gap that it had there.
  EXPECT_EQ(places(texts->texts()[0].text, text), "20 is 37 an 58 old 81 town, 114 open-");
}

// With "other" the words of the second line need 119.5 points at usual blanks, and the column has
// 120. The wide gaps have to close so far that no word goes to the next row.
TEST_F(EditPage, WideGapsOfFullLinesCloseForMoreWords) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td .872 Tw (All of the houses and then) Tj T* 6.515 Tw (is an old "
      "town, where) Tj T* 4.988 Tw (in it the gardens of all) Tj T* 0 Tw (are so green.) Tj ET");
  std::string text = texts->texts()[0].text;
  text.insert(text.find("old"), "other ");
  EXPECT_EQ(rows({.new_text = text}).at(1), "20 112 is an other old town, where ");
}

// The tilde is drawn as a sign with blanks around it, in the middle of an address. The first row
// has room for more, but must not take only the front part of the address.
TEST_F(EditPage, AddressesStayWholeAroundATilde) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (The clocks of the old house, and all of the garden) Tj T* "
      "(http://a.org/ \\230 clocks/old.pdf) Tj ET");
  std::string text = texts->texts()[0].text;
  text.replace(text.find(" and all of the"), 15, "");
  EXPECT_EQ(rows({.new_text = text}).at(0), "20 100 The clocks of the old house, garden ");
}

// The address is so long that it ran past the right edge of the page. After the cut it may not
// follow "striking" again, although that is how the line was before.
TEST_F(EditPage, NoWordFollowsOneThatRanOffThePage) {
  open(
      "BT /F 10 Tf 12 TL 20 336 Td (It was a bright cold day in April, and the clocks) Tj T* (of "
      "the old house were striking http://www.example.org/old/clocks) Tj T* (as always. Winston "
      "Smith "
      "slipped quickly through) Tj T* (the doors of the house) Tj ET");
  std::string text = texts->texts()[0].text;
  text.replace(text.find("old house "), 10, "");
  for (const std::string& row : rows({.new_text = text}))
    EXPECT_FALSE(row.contains("striking http")) << row;
}

// A page where words are divided at line ends allows it for new rows, too. Where nothing shows
// this, words stay whole.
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
  // The row ends with "informa". The hyphen is drawn, but it is no letter of the text and so does
  // not show up here.
  EXPECT_THAT(rows({.new_text = text}), ::testing::Contains("20 124 is an old town, informa"));
  // After the change the page is read again. The hyphen that was added at the line end must not
  // turn up in the text, or the next edit would take it for a sign that somebody typed.
  EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, {.new_text = text}}), "");
  EXPECT_EQ(texts->texts()[0].text, text);
  // Names in typewriter letters are whole.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td .872 Tw (All of the houses and then) Tj T* 4.292 Tw (is an old "
      "day, wherever) Tj T* 9.458 Tw /M 9 Tf (information) Tj /F 10 Tf ( for it is) Tj T* 2.7 Tw "
      "(with that of the gar-) Tj T* 0 Tw (dens.) Tj ET");
  std::string with_name = texts->texts()[0].text;
  with_name.replace(with_name.find(" wherever"), 9, "");
  // A word in typewriter letters is often a name that has to be copied exactly, so it goes to the
  // next row as a whole and leaves the gap before it.
  EXPECT_THAT(rows({.new_text = with_name}), ::testing::Contains("20 112 is an old day, "));
  // No other word of this page is divided, and "end-repair" is not.
  for (const char* end :
       {"0 Tw (with that.)",
        "2.7 Tw (with that of an end-) Tj T* 0 Tw (repair, a repair at its end.)"})
    EXPECT_THAT(rows({.new_text = open_page(end)}),
                ::testing::Contains("20 136 information for it is"));
}

// The title goes from 15 to 108.4 and the line below from 29.2 to 94.2, both around 61.7. Two
// lines around one middle would be centred, but on a slide, this far at the left, the title begins
// at its margin.
TEST_F(EditPage, TitlesOfSlidesBeginAtTheLeft) {
  // Both have one middle.
  open(
      "BT /F 14 Tf 15 380 Td (All the gardens) Tj /F 10 Tf 14.17 -40 Td (of the old town) Tj "
      "ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
}

// The number stands 20 points behind the title in all three entries, wherever the title ends. A
// longer title therefore pushes it: "Trees and" ends at 65, and 12 goes to 85.
TEST_F(EditPage, PagesInTheContentsStayAsFarBehindTheirTitles) {
  open(
      "BT /F 10 Tf 20 300 Td (Trees) Tj 45.56 0 Td (12) Tj -45.56 -30 Td (Trees and) Tj 65.02 0 Td "
      "(15) Tj -65.02 -30 Td (Trees and gates) Tj 92.26 0 Td (23) Tj ET");
  EXPECT_EQ(places("Trees 12", "Trees and 12"), "20 Trees 48 and 85 12");
}

// The blanks before the brackets are only 1.67 points of kerning. New words that have nothing to
// do with them get the 2.78 of the font, so "and" begins at 55.6.
TEST_F(EditPage, NarrowAndDrawnBlanksTellNothingAboutNewWords) {
  open(
      "BT /F 10 Tf 20 300 Td [(lamp) -167 (\\(1\\), gate) -167 (\\(1\\), tree) -167 (\\(1\\))] TJ "
      "ET");
  EXPECT_EQ(places("lamp (1), gate (1), tree (1)", "old and new"), "20 old 36 and 56 new");
  open("BT /F 10 Tf 2.5 Tc 143 380 Td (-8-) Tj ET");
  // The old letters were 2.5 points apart to spread three signs. In the longer text the "a" has to
  // touch the "P" again.
  const auto row = need(texts->set({.new_text = "Page - 8 -"})).rows.at(0);
  EXPECT_NEAR(row.letters[1].x, row.letters[0].right, 0.1) << "no letters of it are spread out";
}

// The dots are a filling that can give way. The new words take their room, while the number at the
// end keeps its place.
TEST_F(EditPage, LongerTitlesInTheContentsTakeTheRoomOfDots) {
  open("BT /F 10 Tf 20 300 Td 0 0 1 rg (Trees) Tj 0 g 35 0 Td (. . . . . . . . . . . . 17) Tj ET");
  const std::string dots = " . . . . . . . . . . . . 17";
  const auto row = need(texts->set({.new_text = "Trees and more" + dots})).rows.at(0);
  // Blanks are not drawn, so the sixth sign behind "T" is the "n" of "and". It has to have the
  // colour of the title, not that of the dots whose room it takes.
  EXPECT_EQ(row.drawn[6].text, U"n");
  EXPECT_EQ(row.drawn[6].colour, row.drawn[0].colour);
  // The dots began 9.4 points behind the title. The new word gets a plain blank and not this gap.
  EXPECT_NEAR(row.letters[5].x - row.letters[4].right, 2.8, 0.1);
}

// Letters of 16 points need room that has to come from the dots. More than five of them have to be
// left, and the number still ends at the old right edge.
TEST_F(EditPage, LargerTitlesInTheContentsTakeTheRoomOfDots) {
  open(
      "BT /F 10 Tf 20 300 Td (7.) Tj 15 0 Td (Trees) Tj 30 0 Td (. . . . . . . . . . . . 17) Tj "
      "ET");
  const std::string text = texts->texts().at(0).text;
  const auto row = need(texts->set({.new_text = text, .bold = true, .size = 16})).rows.at(0);
  EXPECT_EQ(row.drawn.back().text, U"7");
  EXPECT_GT(std::ranges::count(row.drawn, U".", &EditablePage::Drawn::text), 5);
  const auto& box = texts->texts().at(0).box;
  EXPECT_NEAR(row.letters.back().right, box.x + box.width, 0.1);
}

// Here the new text has neither dots nor a number, so nothing reaches to the right edge any more.
// The title is 49.5 points wide and has to stay at 20 instead of being pulled to the place of the
// number.
TEST_F(EditPage, ANewTitleInTheContentsBeginsWhereTheOldOneDid) {
  open("BT /F 10 Tf 20 300 Td (7. Trees) Tj 45 0 Td (. . . . . . . . . . . . 17) Tj ET");
  const auto row = need(texts->set({.new_text = "7. Gardens"})).rows.at(0);
  EXPECT_LT(row.letters.back().right, 80);
  // The number of the page stays where it is.
  const auto last = need(texts->set({.new_text = "7. Trees 17"})).rows.at(0).letters.back();
  EXPECT_NEAR(last.right, texts->texts().at(0).box.x + texts->texts().at(0).box.width, 0.1);
}

// Lines below each other are one text only if a sentence runs on. Commands, definitions, entries
// and prompts end where their line does.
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
    // A line break is added behind each text, so separate texts and breaks within one text count
    // alike. Two lines give 2 when they are kept apart, however that is done, and 1 when they are
    // one sentence.
    EXPECT_EQ(std::ranges::count(all, '\n'), it.ends) << all;
  }
}

// The lines begin at 20, 24 and 20, the second one further in by accident of its name. A new
// fourth row takes the place where most begin.
TEST_F(EditPage, NewLinesBeginWhereMostDo) {
  open(
      "BT /F 10 Tf 20 300 Td (This tells what the last call that was made to) Tj 4 -12 Td "
      "(first_function has given back to all of them, if) Tj -4 -12 Td (there was one.) Tj ET");
  TextWish wish{.new_text = texts->texts().at(0).text};
  wish.new_text.replace(wish.new_text.find("there"), 5,
                        "it was called, and as far as anybody knows there");
  EXPECT_EQ(rows(wish).back().substr(0, 7), "20 136 ");
}

// Each of the three lines has its middle at about 150. The cases type, remove and join line
// breaks, and the rows have to stay in the middle line by line, 24 points apart.
TEST_F(EditPage, LinesBeginWhereTheTextSays) {
  open(
      "BT /F 12 Tf 127.0 300 Td (Jon Able) Tj -19.3 -24 Td (School of Music) Tj "
      "-66.7 -24 Td (The Old University of the North, Scotland) Tj ET");
  const std::string text = texts->texts()[0].text;
  ASSERT_EQ(text, "Jon Able\nSchool of Music\nThe Old University of the North, Scotland");
  // Each case replaces one piece of the same text; the rows are the whole result. An empty line is
  // a row, too, with 0 for its place as it has no letter. Removing the words but not their break
  // leaves such a row, removing both moves the lines below up by 24.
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
    // The place is looked up in the original text and the wish is new for each case, so the cases
    // do not depend on their order.
    wish.new_text.replace(text.find(it.old), it.old.size(), it.now);
    EXPECT_EQ(rows(wish), it.rows) << it.now;
  }
  // And nothing stays of a line that is taken away.
  const float top = texts->texts()[0].box.y;
  // This one changes the page. The whole first line goes, and the remaining text has to move up to
  // where the first line was instead of leaving a hole.
  EXPECT_EQ(apply(ReplaceWord{key(), "Jon Able", ""}), "");
  EXPECT_NEAR(texts->texts()[0].box.y, top, 1);
}

// The typed break ends the first row early. What follows flows on as one piece: the words of the
// old lines close up, and the old line ends leave neither a break nor a wide gap.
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

// The numbers 7, 8 and 9 stand beside the first, third and fifth of six equally spaced lines. Only
// they show that there are three texts of two lines.
TEST_F(EditPage, NumberedVersesBeginWhereTheirNumbersAre) {
  open(
      "BT /F 10 Tf 12 TL 40 300 Td (I saw you starting for another) Tj T* "
      "(wonderful long way, and all of us) Tj T* (you were not alone on it, as I saw) Tj T* "
      "(from the old garden wall.) Tj T* (nobody has seen you since, except) Tj T* "
      "(for those who never talk.) Tj "
      "1 0 0 1 20 300 Tm (7) Tj 1 0 0 1 20 276 Tm (8) Tj 1 0 0 1 20 252 Tm (9) Tj ET");
  std::vector<std::string> verses;
  // The numbers are texts of one line, which this leaves out.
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

// The texts are the same three words in another order and so have one width. Equal ends without
// any stretched blank are no sign of a full column.
TEST_F(EditPage, ShortLinesOfOneWidthAreNotJustified) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (one two three) Tj T* (two three one) Tj 0 -50 Td "
      "(three two one) Tj 0 -50 Td (one three two) Tj 0 -50 Td (two one three) Tj ET");
  for (const auto& text : texts->texts()) EXPECT_EQ(text.alignment, Alignment::Left) << text.text;
  const std::string longer =
      "two one three and many more words than there can be in a line of this page, however narrow";
  // The last text gets more words than fit in one line. A stretched or squeezed row would show in
  // the gaps.
  const auto rows = need(texts->set({.text = texts->texts().size() - 1, .new_text = longer})).rows;
  ASSERT_EQ(rows.size(), 2u);
  // No letter may begin more than a point before the end of the one in front of it, as those of a
  // row squeezed into a narrow column would.
  for (const auto& row : rows)
    for (size_t i = 1; i < row.letters.size(); ++i)
      EXPECT_GT(row.letters[i].x, row.letters[i - 1].right - 1);
}

// What stands on one line may be several things with places of their own. A change moves only the
// words whose place depends on it; the expected strings give x and word in turn.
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
  // The numbers 8, 12 and 113 all end at 50. "1234" is 22.2 wide and so begins at 27.8, while
  // "Pears" stays at 55.
  EXPECT_EQ(places("12 Pears", "1234 Pears"), "28 1234 55 Pears");
  // The gap between the number of a heading and its title is not a blank between words: new words
  // begin at 36 and have usual gaps among themselves.
  EXPECT_EQ(places("4 Fruit", "4 All the Fruit"), "20 4 36 All 50 the 67 Fruit");
  EXPECT_EQ(places("4 Fruit", "4 Fruits and nuts"), "20 4 36 Fruits 64 and 83 nuts");
  // The whole line stands around 150, so its beginning moves from 113 to 105. The gap of 11 points
  // between the number of the table and its title goes along unchanged.
  EXPECT_EQ(places("Table 1 All of it", "Table 1 Some of it"),
            "105 Table 133 1 150 Some 179 of 190 it");
  const std::string dots = "Trees . . . . . . . . . . . ";
  // The number ends at 120 and grows to the left: 120 less 22.2 gives 98, with the dots giving
  // way.
  EXPECT_THAT(places(dots + "17", dots + "1234"), ::testing::EndsWith(" 98 1234"));
  // Dots can also be text. The words are put among them, and the filling is laid out again so that
  // 17 keeps its place at 109.
  EXPECT_EQ(places(dots + "17", "Trees . and more . . . . . . . . . . 17"),
            "20 Trees 48 . 54 and 73 more 98 . 104 . 109 17");
  // The raised 1 ends at 57.8, and a blank of 10 points follows. The word behind it has to be of
  // the size of the line and not of the note.
  EXPECT_EQ(places("A name1", "A name1 here"), "20 A 29 name1 61 here");
  // A sentence of a typewriter ends where the next line does.
  open(
      "BT /M 10 Tf 12 TL 20 300 Td (Look for all of it.  Usually) Tj T* "
      "(it is to be found around) Tj ET");
  // Two blanks follow the stop, 12 points in this font. When the line gets shorter, the new end of
  // the sentence has them, too: "it." ends at 92 and "Usually" begins at 104.
  EXPECT_THAT(places("Look for all of it. Usually it is to be found around",
                     "Look for it. Usually it is to be found around"),
              ::testing::HasSubstr("74 it. 104 Usually"));
  // The accent was drawn in front of its letter: this says nothing about other letters.
  open("BT /F 10 Tf 20 300 Td [(A \\250) 333 (o b)] TJ ET");
  // The kerning of 333 goes back over the accent to put the letter below it. Taken as a narrow
  // gap, it would pull the new words together; with plain blanks "b" begins at 51.7.
  EXPECT_NEAR(need(texts->set({.new_text = "A o\u0308 oo b"})).rows[0].letters.back().x, 51.7, 0.5);
  // The wide gap behind a colon is no other's.
  open("BT /F 10 Tf 20 300 Td [(Trees:) -450 (old)] TJ ET");
  // The blank behind the colon was 4.5 points. In a text without the colon, the words get 2.8.
  EXPECT_EQ(places("Trees: old", "All the trees"), "20 All 34 the 51 trees");
  // Nor is the one behind a bullet.
  open("BT /F 10 Tf 20 300 Td [(\\225) -420 (Trees:) -560 (old so)] TJ ET");
  // Each wide gap stays with the sign that it follows, the bullet or the colon. The new word
  // further on gets plain blanks on both sides.
  EXPECT_THAT(places("• Trees: old so", "• Trees: old or so"),
              ::testing::EndsWith("62 old 78 or 89 so"));
  // Nor are those between spread letters.
  open("BT /F 10 Tf 20 300 Td [(boolean)-700(r)-150(e)-150(q)-150(u)-150(i)-150(r)-150(e)] TJ ET");
  // The letters behind "boolean" are spread by 1.5 points each. The word in front of them gets
  // none of this.
  EXPECT_THAT(places(texts->texts()[0].text, "boolean start" + texts->texts()[0].text.substr(7)),
              ::testing::StartsWith("20 boolean 58 start"));
  open("BT /F 10 Tf 20 300 Td (Trees..............17) Tj ET");
  // The title grows into the row of dots, which loses some of them, and the number stays at 84.
  EXPECT_EQ(places("Trees .............. 17", "All Trees .............. 17"),
            "20 All 34 Trees........ 84 17");
}

// The first change can make a text look like another kind, the longest entry or the fullest line,
// and its alignment is found anew from the page. The way back has to lead to the same places all
// the same.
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
    // Place and words of each text, rounded to a tenth of a point: enough to see a text that was
    // moved, without failing for the rounding of numbers in the file.
    const auto places = [&] {
      std::vector<std::string> all;
      for (const auto& text : texts->texts())
        all.push_back(fmt::format("{:.1f} {:.1f} {}", text.box.x, text.box.y, text.text));
      return all;
    };
    // Finds the text by its words, since its number may have changed with the edit before, and
    // returns the message of apply(), which is empty when it worked.
    const auto change = [&](std::string_view from, std::string_view to) {
      const auto text = std::ranges::find(texts->texts(), from, &EditablePage::Text::text);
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

// A last line that reaches the edge belongs to a paragraph that goes on in another column or page,
// so it is stretched as the others are.
TEST_F(EditPage, FullLastLinesStayFull) {
  // The text goes on elsewhere.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
      "(the clocks were striking thirteen. He) Tj T* 1.62 Tw (was a bright cold It day in April, "
      "and) Tj ET");
  std::string text = texts->texts().at(0).text;
  text.replace(text.find("cold It"), 7, "cold I");
  const auto set = need(texts->set({.new_text = text}));
  // Before the change the lines end at 190.81, 190.78 and 190.81. Without the "t" the third has to
  // get wider gaps to reach the edge again.
  EXPECT_NEAR(set.rows.at(2).right, set.rows.at(0).right, 0.5);

  // So does the only line of an item, but none that ends with its sentence.
  const auto right_of_item = [&](std::string_view end, const std::string& after) {
    open(
        "BT /F 8 Tf 10 TL 20 300 Td 3.306 Tw (It was a bright cold day in April, and the clocks "
        "were) Tj T* 2.657 Tw (striking thirteen. He slipped in by the door of the house) Tj T* 0 "
        "Tw (at once.) Tj 0 -20 Td 3.306 Tw (It was a bright cold day in April, and the clocks "
        "were) Tj T* 0 Tw (striking.) Tj 0 -20 Td " +
        std::string(end) + " Tj ET");
    return need(texts->set({.text = texts->texts().size() - 1, .new_text = after}))
        .rows.at(0)
        .right;
  };
  constexpr std::string_view open_end =
      "2.411 Tw (\\225 It was a bright cold day in April, and all the clocks or)";
  const std::string item = "\u2022 It was a bright cold ";
  // A letter less and a letter more: the gaps have to widen in one case and to shrink in the
  // other, and the row ends at 240 both times.
  EXPECT_NEAR(right_of_item(open_end, item + "da in April, and all the clocks or"), 240, 0.5);
  EXPECT_NEAR(right_of_item(open_end, item + "days in April, and all the clocks or"), 240, 0.5);
  // The same line with a stop at its end is finished. When it gets shorter, nothing may stretch it
  // back to the edge.
  EXPECT_LT(right_of_item("2.19 Tw (\\225 It was a bright cold day in April, and all the clocks "
                          "or.)",
                          item + "da in April, and all the clocks or."),
            238);

  // Nor one that ended at the edge by accident, with gaps as no full line has.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
      "(the clocks were striking thirteen. He) Tj T* 0 Tw [(was a bright cold It day in April,) "
      "-185 ( for us.)] TJ ET");
  text = texts->texts().at(0).text;
  text.replace(text.find("cold It"), 7, "cold I");
  const auto ended = need(texts->set({.new_text = text}));
  // The third line reached the edge with one wider gap before " for us." and usual blanks
  // elsewhere. A full line has even gaps, so this one stays short when a letter goes.
  EXPECT_LT(ended.rows.at(2).right, ended.rows.at(0).right - 2);
}

// The gaps of a full line are only as wide as the column asks. When it becomes the last row, they
// go back to plain blanks.
TEST_F(EditPage, FullLinesThatBecomeTheLastOneCloseTheirGaps) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
      "(the clocks were striking thirteen. He) Tj T* 0 Tw (went home.) Tj ET");
  const auto set = need(texts->set(
      {.new_text = "It was a bright cold day in April, and the clocks were striking thirteen."}));
  // Letter 3 is the "c" of "clocks": 20 and the 13.9 of "the" and one blank of 2.78 make 36.68.
  EXPECT_NEAR(set.rows.at(1).letters.at(3).x, 36.68, 0.1);
  // But not those that ended there before.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
      "(the clocks were striking thirteen. He) Tj T* 1 Tw (went home at once.) Tj T* 1.62 Tw (It "
      "was a bright cold day in April, and) Tj T* 0 Tw (all went home.) Tj ET");
  std::string text = texts->texts().at(0).text;
  ASSERT_EQ(texts->texts().at(0).lines, 5u);
  text.replace(text.find("home"), 4, "hone");
  const auto ended = need(texts->set({.new_text = text})).rows.at(2);
  // The third line was the end of a paragraph before, with blanks of 2.78 + 1. It was not
  // stretched by the column, so the gap between "went" and the next word stays at 3.78.
  EXPECT_NEAR(ended.letters.at(4).x - ended.letters.at(3).right, 3.78, 0.1);
}

// The text goes on with a line of figures, because the line above it is full. The figures at 150
// on the same height belong to another column and must not be taken into the line.
TEST_F(EditPage, FullLinesGoOnWithNamesAndNumbers) {
  // Beside the last line, another column ends, too.
  open(
      "BT /F 8 Tf 10 TL 20 300 Td 2.95504 Tw (It was a bright cold day in) Tj T* 3.21281 Tw "
      "(April, and "
      "the clocks struck) Tj T* 0 Tw (1995; 7:20-23.) Tj 130 0 Td (281-292.) Tj ET");
  EXPECT_TRUE(texts->texts()[0].text.ends_with("1995; 7:20-23.")) << texts->texts()[0].text;
}

// The first three lines are stretched to end at 142, in front of the box that begins at 150. The
// fourth line has no stretched blanks and goes on beyond that edge, so it begins another text.
TEST_F(EditPage, FullLinesBesideABoxKeepTheirEdge) {
  open(
      "150 300 100 60 re S BT /F 10 Tf 12 TL 20 340 Td 3.946 Tw (It was a bright cold day) Tj T* "
      "5.49 Tw (in April, and the clocks) Tj T* 6.397 Tw (were striking thirteen in) Tj T* 0 Tw "
      "(all of the houses, and nobody was there to) Tj T* (hear them.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_TRUE(texts->texts()[1].text.starts_with("all of the houses"));
}

// The gap behind a number holds the words of an item at one place. A new text that begins with no
// number has no use for it: "House" ends at 48.9 and "&" follows at 51.7.
TEST_F(EditPage, AnotherTextForAListItemHasNoHole) {
  open("BT /F 10 Tf 20 300 Td (2.) Tj 18 0 Td (Two) Tj ET");
  EXPECT_EQ(places("2. Two", "House & Co."), "20 House 52 & 61 Co.");
  open("BT /F 10 Tf 20 300 Td (4.2) Tj 22 0 Td (Two) Tj ET");
  EXPECT_EQ(places("4.2 Two", "House & Co."), "20 House 52 & 61 Co.");
  // With another number in front, the words keep the place where those of the item began.
  EXPECT_EQ(places("4.2 Two", "4.3 Three"), "20 4.3 42 Three");
  open("BT /F 10 Tf 20 300 Td (3) Tj 16 0 Td (Two gardens) Tj ET");
  EXPECT_EQ(places("3 Two gardens", "House of trees"), "20 House 52 of 63 trees");
  EXPECT_EQ(places("3 Two gardens", "4 Three trees"), "20 4 36 Three 65 trees");
}

// Two digits less leave 11.1 points, the room of four dots of 2.8 each. The leader has to fill it
// and not end at the place where the longer number began.
TEST_F(EditPage, DotsReachToAShorterNumber) {
  open("BT /F 10 Tf 20 300 Td (Soup................1250) Tj ET");
  const auto drawn = need(texts->set({.new_text = "Soup ................ 12"})).rows[0].drawn;
  EXPECT_GE(std::ranges::count(drawn, U".", &EditablePage::Drawn::text), 19);
  // In an index, two of them may lead to several numbers.
  open("BT /F 10 Tf 20 300 Td (backup) Tj 40 0 Td (. .) Tj 12 0 Td (45, 71) Tj ET");
  // A shorter word leaves a wide hole in front of two dots. They are a leader as well and have to
  // become at least four.
  const auto index = need(texts->set({.new_text = "all . . 45, 71"})).rows[0].drawn;
  EXPECT_GE(std::ranges::count(index, U".", &EditablePage::Drawn::text), 4);
}

// Each gap has a reason where it stands: words that come up from the next line, or new ones beside
// it, must not bring it to a place without that reason.
TEST_F(EditPage, WordsTakeNoWideGapsFromTheNextLine) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day, so all of the) Tj T* (clocks) Tj "
      "32.2 0 Td (struck) Tj 31.1 0 Td (there) Tj ET");
  std::string text = texts->texts()[0].text;
  text.insert(text.find("bright"), "very, very ");
  const auto letters = need(texts->set({.new_text = text})).rows.at(1).letters;
  // Looks for the letter that starts where "clocks" does in the new text. It must not be the first
  // of its row, as the gap in front of it is wanted.
  const auto next =
      std::ranges::find(letters, text.find("clocks"), [](auto& it) { return it.start; });
  ASSERT_GT(next - letters.begin(), 0);
  EXPECT_LT(next->x - std::prev(next)->right, 3);
  // Nor that between two sentences.
  open(
      "BT /F 10 Tf 20 300 Td (It was so \\(2009\\).) Tj 79.5 0 Td (The day was cold and bright.) "
      "Tj ET");
  const auto day = need(texts->set({.new_text = "It was so (2009). Or not The day was cold"}));
  const auto& words = day.rows.at(0).letters;
  // Without blanks, the 19 letters of "It was so (2009). Or not" come first, so index 19 is the
  // "T". The wide gap behind the sentence before does not go with it.
  EXPECT_NEAR(words.at(19).x - words[18].right, 2.8, 0.1);
  // Nor one of a typewriter, from what stands behind them.
  open("BT /F 10 Tf 20 300 Td (Name:) Tj 33.5 0 Td /M 10 Tf (string) Tj ET");
  const auto label = need(texts->set({.new_text = "Name string"})).rows.at(0).letters;
  // "Name" has lost its colon, and its gap is the blank of its own font, although a typewriter
  // font follows, whose blank is 6 wide.
  EXPECT_NEAR(label.at(4).x - label[3].right, 2.8, 0.1);
  // But one of its own, where the narrow one stays behind the number.
  open("BT /F 10 Tf 20 300 Td (1.2) Tj 16.7 0 Td /M 10 Tf (name) Tj ET");
  const auto name = need(texts->set({.new_text = "1.2 name new"})).rows.at(0).letters;
  // Two gaps of one row: the one behind "1.2" stays narrow as it was, and the one in front of the
  // new word is the typewriter's blank of 6 points.
  EXPECT_NEAR(name.at(3).x - name[2].right, 2.8, 0.1);
  EXPECT_NEAR(name.at(7).x - name[6].right, 6, 0.1);
}

// Each case has the end of one line, the start of the next and what the text has to say where they
// meet. The sign at the break is kept, dropped or followed by a blank, depending on the words
// around it.
TEST_F(EditPage, KeepsSignsInsideOfWordsThatALineBreakDivides) {
  for (const auto& [first, second, text] :
       {std::array{"It was said at http://example.org/the-", "clocks, on a cold day in April",
                   "http://example.org/the-clocks"},
        std::array{"At http://a.org/clocks it said http://a.org/clo-", "cks, on a cold day there",
                   "http://a.org/clocks,"},
        std::array{"It was said at http://www.", "Clocks.org/april, on a cold day there",
                   "http://www.Clocks.org/april"},
        std::array{"It was said in house.garden.", "clocks, on a cold day in April",
                   "house.garden.clocks"},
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
        std::array{"It was a bright cold day, and all were comput-",
                   "ing-intensive clocks, striking thirteen", "computing-intensive"},
        std::array{"Il y a beaucoup d'horloges dans la table ci-", "dessous, et toutes sonnent",
                   "ci-dessous"},
        std::array{"It was a bright cold day with a full-", "featured clock, striking thirteen",
                   "full-featured"},
        std::array{"The end-user of it said that all end-", "users know thirteen clocks there",
                   "all end-users"},
        std::array{"It was a bright cold day from the bottom-",
                   "right corner to the striking clocks", "bottom-right"},
        std::array{"It was set to default=13 there, and de-", "fault=4 it was in April",
                   "default=4"},
        std::array{"It was in day_1.0.deb, where the cold da-", "y_1.0.deb is, in April",
                   "cold day_1.0.deb"},
        std::array{"It was a part of the day, or part_of_clo-", "ck_par-, which tells a clock",
                   "part_of_clock_par"},
        std::array{"It was a bright cold day, and the floating-", "point clocks were striking",
                   "floating-point"},
        std::array{"Re clocks, the main ones in April, re-", "main bright and cold, as they were",
                   " remain "},
        std::array{"It was a cold day in April of cold Re-", "search,1 and the clocks were there",
                   " Research,1 "},
        std::array{"It was a cold day WITHOUT MERCHANTABIL-", "ITY, AND THE CLOCKS WERE STRIKING",
                   "MERCHANTABILITY"},
        std::array{"It was a bright cold day for the open-", "source clocks, striking thirteen",
                   "open-source"},
        std::array{"It was a bright cold day, and on the y-", "axis there are clocks of all kinds",
                   " y-axis "},
        std::array{"It was a bright cold day with all the func-",
                   "tions1 of the clocks in the garden", " functions1 "},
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
  // The slash ends a name in typewriter letters, and the next line begins in the other font. So a
  // blank comes between them, unlike the addresses above that go on.
  EXPECT_THAT(texts->texts()[0].text, ::testing::HasSubstr("pool/ directory"));
}

// "king" is made of new and old letters around the place where "formatting" was divided. The
// hyphen must not stay in the middle of the new word, and the text that is read after the edit
// shows whether it did.
TEST_F(EditPage, AWordThatTakesTheStartOfADividedOneIsWhole) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day for the format-) Tj T* (ting of all "
      "of the clocks there) Tj T* (all of them.) Tj ET");
  const std::string text =
      "It was a bright cold day for the king of all of the clocks there all of them.";
  EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, {.new_text = text}}), "");
  EXPECT_EQ(texts->texts()[0].text, text);
}

// A short text has no lines of its own that could tell how it stands. What is drawn near it does:
// the text is compared with the ends and the middle of rules, marks and boxes.
TEST_F(EditPage, RulesTellWhereATextStands) {
  const std::string rule = " 20 296 m 280 296 l S";
  // The number is 22.24 wide and the rule goes from 20 to 280. So 257.76 ends with the rule,
  // 138.88 is around its middle at 150, and 20 begins with it.
  for (const auto& [x, alignment] :
       {std::pair{257.76, Alignment::Right}, std::pair{138.88, Alignment::Center},
        std::pair{20., Alignment::Left}}) {
    open(fmt::format("BT /F 10 Tf {} 300 Td (9999) Tj ET", x) + rule);
    EXPECT_EQ(texts->texts().at(0).alignment, alignment) << x;
  }
  // The number stays from 20 to 42.24, with its middle at 31.12, and only the drawing differs. The
  // mark at 31.1 and the box from 10 to 52.2 have the same middle; the cell from 2 to 44 leaves 18
  // points at the left and less than 2 at the right.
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
  // Two cells with numbers of one length: the lines begin and end alike, and the walls decide.
  open("BT /F 10 Tf 20 300 Td (9999) Tj 0 -30 Td (8888) Tj ET 2 290 42 25 re S 2 260 42 25 re S");
  for (const auto& price : texts->texts()) EXPECT_EQ(price.alignment, Alignment::Right);
  open(
      "BT /F 10 Tf 20 300 Td (9999 n=9) Tj -3.33 -20 Td (\\(9999 n=9\\)) Tj ET 2 270 76.56 42 re "
      "S");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Center) << "signs in the middle of a cell";
  // "8" and "9" at the left would fit any alignment. In the other column "9" and "99" both end at
  // 85.56, and this has to count for the neighbours, too. The next page has it the other way
  // round.
  open("BT /F 10 Tf 20 300 Td (9) Tj 60 0 Td (9) Tj -60 -12 Td (8) Tj 54.44 0 Td (99) Tj ET");
  for (const auto& number : texts->texts()) EXPECT_EQ(number.alignment, Alignment::Right);
  open("BT /F 10 Tf 20 300 Td (9) Tj 60 0 Td (9) Tj -65.56 -12 Td (99) Tj 65.56 0 Td (8) Tj ET");
  for (const auto& number : texts->texts()) EXPECT_EQ(number.alignment, Alignment::Right);
  // The sum goes from 20 to 56.1 in a box from 5 to 60, so it is nearer to the right wall.
  open("5 290 55 25 re f 1 g BT /F 10 Tf 20 300 Td (9999,00) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Right) << "a sum that nearly fills its box";
  open("BT /F 20 Tf 100 300 Td (9999) Tj /F 7 Tf 44.5 0 Td (/month) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Right) << "a price in front of its unit";
  // The price ends at 195, ten points before the wall at 205 and far from the other one.
  open("5 290 200 25 re S BT /F 10 Tf 158.86 300 Td (9999,00) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Right) << "a price with a wide margin";
}

// Texts of one line among other things on a page. What is around them has to tell how they stand,
// and with it to which side they grow.
TEST_F(EditPage, SingleLinesKeepTheirPlace) {
  const std::string above = "BT /F 10 Tf 20 200 Td (It was a cold day) Tj ET ";
  // Each case has its reason, the page, the text that is meant and its alignment. In the first one
  // "Page 1" is 31.7 wide and begins at 134.14, which puts its middle at 150, half of the page.
  const Standing cases[] = {
      {"a page number in the middle",
       "BT /F 10 Tf 20 200 Td (A cold day) Tj 114.14 -170 Td (Page 1) Tj ET", "Page 1",
       Alignment::Center},
      {"the name of an axis, near the frame around all of it",
       "BT /F 10 Tf 186.94 300 Td (Years) Tj ET 140 322 m 260 322 l S 60 293 m 290 293 l S",
       "Years", Alignment::Center},
      {"a title in typewriter letters above a chart",
       "BT /M 10 Tf 139 296 Td (plot\\(t\\)) Tj /F 10 Tf 7.94 -116 Td (Years) Tj ET 60 200 200 90 "
       "re S",
       "plot(t)", Alignment::Center},
      {"in front of the page's number, at the end of a header",
       "BT /F 10 Tf 20 380 Td (One) Tj 180 0 Td (Years) Tj 45 0 Td (7) Tj -225 -30 Td (It was a "
       "cold day) Tj ET",
       "Years", Alignment::Right},
      {"a letter as far from the others of its row as these are from each other",
       "BT /F 10 Tf 36.665 300 Td (A) Tj 19.725 0 Td (C) Tj 20.555 0 Td (F) Tj 19.72 0 Td (E) Tj "
       "ET",
       "F", Alignment::Center},
      {"above a bar of colours", "BT /F 10 Tf 180 300 Td (Years) Tj ET 189 230 8 66 re S", "Years",
       Alignment::Center},
      {"in a box with round ends, and begins where another text does",
       "BT /F 10 Tf 80 300 Td (Years) Tj 0 -90 Td (Months) Tj ET 43.06 312 m 143.06 312 l S 43.06 "
       "294 m 143.06 294 l S",
       "Years", Alignment::Center},
  };
  expect_alignments(cases);
  // A footer has room at its left, but none below.
  open(above + "BT /F 10 Tf 170 30 Td (Old Garden House) Tj ET");
  // The footer ended at 253.4 and still does, so the new words go to the left. A second row would
  // have to stand below it, where the page ends.
  EXPECT_EQ(places("Old Garden House", "Very Old Garden House in May"),
            "114 Very 138 Old 156 Garden 192 House 224 in 234 May");
  // With the number of the page beside it, it takes no second row.
  open(above + "BT /F 10 Tf 20 370 Td (12) Tj 80 0 Td (Old Garden House) Tj ET");
  // The number of the page shares its line. A longer title may fill that line, but when it does
  // not fit any more the change is refused, as a second row would not belong to a header.
  EXPECT_EQ(rows({.text = 1, .new_text = "Old Garden House and all of it"}).size(), 1u);
  EXPECT_FALSE(
      texts->set({.text = 1, .new_text = "Old Garden House and all that is old around the house"}));
  // A term stands in a row of its own, not beside the explanations above and below.
  open(
      "BT /F 10 Tf 50 300 Td (All of the house) Tj -30 -10 Td (Years) Tj 30 -10 Td (All of the "
      "garden) Tj ET");
  // The explanations stand ten points above and below and further in. The term has to stay at 20
  // and not join them.
  EXPECT_EQ(places("Years", "Years of"), "20 Years 49 of");
  // A title that is wider than the text below it goes over both its edges.
  open(
      "BT /F 10 Tf 70 300 Td 12 TL (It was a bright cold day in April and) Tj T* (the clocks were "
      "striking thirteen in it) Tj T* (and in all of the houses around them) Tj T* (as it was a "
      "cold day and a bright one) Tj ET BT /F 14 Tf 106.1 315 Td (Garden House) Tj ET");
  // The title has its middle at 151.6 and keeps it: 182.9 points wide at this size, it begins at
  // 60.2, which is outside of the text below at 70.
  EXPECT_EQ(places("Garden House", "An Old Garden House in May"),
            "60 An 81 Old 107 Garden 157 House 202 in 217 May");
  // A number may come as close to its title as others do.
  open(
      "BT /F 10 Tf 20 300 Td (8) Tj 15 0 Td (Garden) Tj -15 -14 Td (9) Tj 15 0 Td (House . . . . . "
      ". . .) Tj ET");
  // "10" ends at 31.1 and leaves 3.9 points to its title at 35. That is closer than before, but
  // still apart, so the number need not move.
  EXPECT_EQ(places("9", "10"), "20 10");
  // "©" is no bullet: a second row begins below it.
  open("BT /F 10 Tf 20 300 Td (\\251 2027 Old Garden House and all that stands around it) Tj ET");
  // A bullet would make the second row begin below the words behind it. This sign is a part of the
  // line, so the row begins at 20.
  EXPECT_EQ(rows({.new_text = "\u00a9 2027 Old Garden House and all that stands around it, and "
                              "the clocks"})
                .at(1),
            "20 112 the clocks");
}

// The same words with the same extent of drawings around them, once as one closed shape and once
// as two small arrows. Only the shape has an inside where a second row can go.
TEST_F(EditPage, PartsOfAHeaderTakeNoSecondLine) {
  constexpr std::string_view icons =
      " 48 300 m 56 303 l 48 306 l f 147.4 303 m 155.4 300 l 155.4 "
      "306 l f";
  const std::string title = "BT /F 10 Tf 60 300 Td (Old Garden House) Tj ";
  constexpr std::string_view shape =
      " 48 303 m 56 320 l 147.4 320 l 155.4 303 l 147.4 286 l 56 286 l h S";
  open(title + "ET" + std::string(shape));
  // The shape goes from 48 to 155.4 and the words from 60 to 143.4, both around 101.7.
  ASSERT_EQ(texts->texts().at(0).alignment, Alignment::Center);
  EXPECT_EQ(rows({.new_text = "Old Garden Houses and more"}).size(), 2u);
  open(title + "ET" + std::string(icons));
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left) << "two signs are no shape";
  open(title + "120 0 Td (Part 1) Tj 60 0 Td (May) Tj ET" + std::string(icons));
  // With other parts in the same line, this is a header, and a text that does not fit in its place
  // is refused.
  EXPECT_FALSE(texts->set({.new_text = "Old Garden Houses and more"}));
}

// What stands inside of a shape has to stay inside when it changes, in its middle and without
// touching what is next to it.
TEST_F(EditPage, LabelsStayInTheirShapes) {
  open(
      "20 280 140 60 re S BT /F 10 Tf 34.69 312 Td (Do you want to configure) Tj 21.40 -12 Td "
      "(the client for it?) Tj ET");
  const auto rows =
      need(texts->set(
               {.new_text = "Do you really want to configure all of it in the client for it?"}))
          .rows;
  ASSERT_EQ(rows.size(), 3u);
  // The new row has to be as far from its neighbours as these were from each other, which shows
  // that all three rows were placed anew.
  EXPECT_NEAR(rows[1].baseline - rows[0].baseline, rows[2].baseline - rows[1].baseline, 0.1);
  // White letters below a band of colour could not be seen. Its edge is that of a clip.
  open(
      "q 0 320 300 80 re W n 0 0 0.6 rg 0 0 300 400 re f Q "
      "1 g BT /F 20 Tf 20 340 Td (Annual Report) Tj ET");
  // The clip cuts the blue area off at 320, and the baseline is at 340. One row stays on it; a
  // second one would be white on white, so the longer title is refused.
  EXPECT_TRUE(texts->set({.new_text = "Annual Report of us"}));
  EXPECT_FALSE(texts->set({.new_text = "Annual Report of our small garden house"}));
  // Names that fill their boxes nearly touch each other.
  open(
      "20 290 24.6 24 re S 44.6 290 24.6 24 re S BT /F 10 Tf 21.18 300 Td (hope) Tj 24.88 0 Td "
      "(hops) Tj ET");
  // The box goes from 44.6 to 69.2, around 56.9. "op" is 11.1 wide and begins at 51.3, in the
  // middle of its own box, though the names were only about three points apart.
  EXPECT_EQ(places("hops", "op"), "51 op");
  // So does the name of a slanted line.
  open(
      "40 290 30 24 re S BT /F 10 Tf 43.88 300 Td (hope) Tj 0.7 0.7 -0.7 0.7 28 290 Tm (map) Tj "
      "ET");
  // The slanted name comes near the box, but is no part of its line. "op" stays around 55, the
  // middle of the box from 40 to 70.
  EXPECT_EQ(places("hope", "op"), "49 op");
  // An arrow with names on both sides is no fraction, nor is the box that it leads to.
  open(
      "20 303 m 68 303 l S 70 260 40 80 re S BT /F 10 Tf 42 306 Td (a) Tj 0 -12 Td (b) Tj 36.88 6 "
      "Td (hope) Tj ET");
  // "a" and "b" stand above and below a line as the parts of a fraction would. The name in the box
  // keeps to the middle of it, 90, and so begins at 84.4.
  EXPECT_EQ(places("hope", "op"), "84 op");
  // A number keeps below its mark, however close a curve comes.
  open("100 310 m 100 316 l S 93.4 297 m 92.6 306 l S BT /F 10 Tf 97.22 300 Td (2) Tj ET");
  // The mark is at 100 and so is the middle of the number. "20" is twice as wide and begins at
  // 94.4, even with the curve right beside it.
  EXPECT_EQ(places("2", "20"), "94 20");
  // Nobody knows where a picture that a text just reaches is empty.
  open("q 60 0 0 140 60 250 cm /Im Do Q BT /F 10 Tf 45 300 Td (hope) Tj ET");
  // The name goes from 45 to 67.2, and the picture begins at 60. Longer words would cover more of
  // it, and as no one can tell what it shows there, the change is refused.
  EXPECT_FALSE(texts->set({.new_text = "hope garden"}));
}

// Lines may end alike without standing at the right, and a text close below need not belong to a
// heading or limit it.
TEST_F(EditPage, HeadingsBeginWhereTheyDid) {
  // Another line ends at the same place.
  open(
      "BT /F 20 Tf 20 300 Td (Users) Tj /F 10 Tf 21.1 -24 Td (Shyam) Tj 0 -36 Td (Navjot 2) Tj ET");
  // "Users" in 20 points and "Shyam" in 10 both end at 72.2. The heading still begins at the
  // margin, and one equal end does not outweigh that.
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
  // A term below an explanation.
  open(
      "BT /F 10 Tf 30 300 Td (What the first of them does.) Tj /M 10 Tf -10 -14 Td (next = 2) Tj "
      "ET");
  EXPECT_EQ(texts->texts().size(), 2u);
  // As long as the smaller line below it.
  open(
      "BT /F 16 Tf 20 300 Td (Old garden houses) Tj 0 -18 Td /F 10 Tf (The old garden houses of "
      "then) Tj ET");
  // The smaller line below is as long as the heading, which could be taken for the width of a
  // column. The longer heading has to stay in one row.
  EXPECT_THAT(rows({.new_text = "Old garden houses here"}),
              ElementsAre("20 100 Old garden houses here"));
  // What stands close below is no limit of a sum.
  open("BT /F 10 Tf 20 300 Td (Registration) Tj 0 -9 Td (\\(if known\\)) Tj ET");
  EXPECT_THAT(rows({.new_text = "Number"}), ElementsAre("20 100 Number"));
}

// Not all gaps of a full line are stretched. The one behind a marker puts the words below each
// other, and a narrow one in a formula belongs to its signs, so both stay when the rest is set
// again.
TEST_F(EditPage, GapsBehindMarkersAndInFormulasStayAsTheyAre) {
  // Both lines end at 180.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.907 Tw [(--) -500 (It was a bright cold sin) -160 (x day in)] "
      "TJ 11.66 -12 Td 1.819 Tw (was a bright cold It day in April) Tj T* 0 Tw (slipped in.) Tj "
      "ET");
  std::string text = texts->texts().at(0).text;
  text.replace(text.find("bright"), 6, "big");
  const auto letters = need(texts->set({.new_text = text})).rows[0].letters;
  // Finds the letter with which the given words begin in the new text. It has to be there, as the
  // end of the row is not checked.
  const auto letter = [&](std::string_view word) {
    return *std::ranges::find(letters, text.find(word), &EditablePage::Row::Letter::start);
  };
  // The second line begins at 31.66, and the first word behind the marker has to stay right above
  // it.
  EXPECT_NEAR(letter("It").x, 31.66, 0.1);
  // The kerning of 160 thousandths gives 1.6 points. The blank in this place must neither become
  // 2.8 nor be stretched.
  EXPECT_NEAR(letter("x day").x - letter("n x").right, 1.6, 0.1);
  // The numbers of a list grow to the left, but not out of the column.
  open("BT /F 10 Tf 20 330 Td (Do it so:) Tj 15 -40 Td (9.) Tj 13.3 0 Td (The house) Tj ET");
  // The number ends at 43.3 and grows to the left up to 29.4, while the words stay at 48.3. There
  // is room, as the column begins at 20.
  EXPECT_EQ(places("9. The house", "10. The house"), "29 10. 48 The 68 house");
  open("BT /F 10 Tf 20 315 Td (9.) Tj 13.3 0 Td (The house) Tj ET");
  // Here the number begins at the edge of the column itself. It cannot grow to the left and has to
  // begin at 20 again.
  EXPECT_THAT(places("9. The house", "10. The house"), ::testing::StartsWith("20 10. "));
  // Words that come in behind a marker or a bold name have a blank behind them.
  open("BT /F 10 Tf 20 300 Td (b\\)) Tj 13.9 0 Td (The house) Tj ET");
  // The new word takes the place of the first one behind the marker, at 33.9. Between it and "The"
  // there is a plain blank and not the gap of the marker.
  EXPECT_EQ(places("b) The house", "b) In The house"), "20 b) 34 In 45 The 65 house");
  open("BT /D 10 Tf 20 300 Td (Old) Tj /F 10 Tf 22 0 Td (house here) Tj ET");
  EXPECT_EQ(places("Old house here", "Old one house here"), "20 Old 39 one 59 house 89 here");
}

/// Nothing stretches the gaps of a line any more that is too loose to end with the others.
TEST_F(EditPage, RaggedLinesHaveNoWideGaps) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.59 Tw "
      "(the clocks were striking thirteen. He) Tj T* 0 Tw (was there.) Tj ET");
  // The very long word does not fit behind the four short ones and goes below. What is left is 54
  // points of words in a column of 171, so they keep plain blanks instead of being drawn apart.
  EXPECT_EQ(
      places(texts->texts().at(0).text,
             "Now it was a "
             "incomprehensibilitiesandothers the clocks were striking thirteen. He was there."),
      "20 Now 43 it 51 was 71 a");
}

// A change should disturb as little as it can: lines that still fit keep their words, and words
// that are held by something beside them keep their place.
TEST_F(EditPage, OnlyWhatHasToMoveMoves) {
  // Other lines have wider holes.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks were "
      "striking thirteen when a) Tj T* (man slipped quickly through) Tj T* (all-too-heavy doors "
      "of a house.) Tj ET");
  std::string text = texts->texts().at(0).text;
  text.replace(text.find("thirteen"), 8, "two");
  // The second row has more room now, but the next word stays below. The lines were uneven before,
  // and the hole is not wider than others in this text.
  EXPECT_THAT(
      rows({.new_text = text}),
      ElementsAre("20 100 It was a bright cold day in April, and the ",
                  "20 112 clocks were striking two when a ", "20 124 man slipped quickly through ",
                  "20 136 all-too-heavy doors of a house."));
  // Nor does a word leave its cell.
  open("BT /F 10 Tf 20 300 Td (one two three) Tj ET 38 295 m 38 315 l 56.4 295 m 56.4 315 l S");
  // The lines at 38 and 56.4 are the walls of the cell in which "two" stood. "three" is in the
  // next cell and stays at 57.8, with an empty cell before it.
  EXPECT_EQ(places("one two three", "one three"), "20 one 58 three");
  open("BT /F 10 Tf 20 300 Td [(-5.0) -400 (-2.5) -566 (0.0) -733 (2.5) -733 (5.0)] TJ ET");
  // The figures are marks of an axis with wide gaps between them. Without "0.0" the others must
  // not close up, so 2.5 still stands at 85.
  EXPECT_THAT(places("-5.0 -2.5 0.0 2.5 5.0", "-5.0 -2.5 2.5 5.0"),
              ::testing::EndsWith(" 85 2.5 107 5.0"));
  // What stands beside a word holds it there.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks "
      "which) Tj 90 0 Td (struck) Tj ET");
  // "struck" stands at 110, apart from its line. The words in front of it are kept where they are
  // and do not flow up, which would part them from it.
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
  // The paragraph above begins at 35 and goes on at 20. The single line at 35 has no second line
  // of its own, so it takes this form from its neighbour.
  EXPECT_THAT(rows({.text = static_cast<size_t>(found - texts->texts().begin()),
                    .new_text = indented + " some other place"}),
              ElementsAre(::testing::StartsWith("35 "), ::testing::StartsWith("20 ")));
  // But not those behind the next heading.
  open(
      "BT /F 10 Tf 20 360 Td (Nobody was there to see it, as all were in) Tj /F 12 Tf 0 -36 Td "
      "(Sources) Tj /F 10 Tf 0 -24 Td (It was a bright cold day in April, and the clocks) Tj "
      "15 -12 Td (were striking thirteen.) Tj ET");
  // Here the other paragraph stands behind a heading in a larger size. Its lines go the other way,
  // from 20 to 35, and must not be taken as a pattern.
  EXPECT_THAT(rows({.new_text = indented + " some other place and time"}),
              ElementsAre(::testing::StartsWith("20 "), ::testing::StartsWith("20 ")));
  // A sign that ends a sentence begins no line.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, was it ?) Tj T* (The clocks "
      "were striking thirteen when a) Tj T* (man slipped through the doors.) Tj ET");
  text = texts->texts()[0].text;
  // The question mark has a blank before it and could be parted from its word. It stays in one row
  // with "it" when the whole text moves on.
  EXPECT_THAT(rows({.new_text = "So " + text}),
              ::testing::Contains(::testing::HasSubstr(" it ? The clocks")));
  // The label of a box stays in the middle of it.
  open("BT /F 10 Tf 42.2 300 Td (9999 abc) Tj ET 35 285 55.9 37 re S");
  // The baseline was 100. Two rows at 94 and 106 have it in their middle, so the label grows
  // upwards as well as downwards and stays within the box.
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
  // The heading fills the page around its middle. The short rest that goes below has to stand in
  // the middle, too, thus far from the left edge.
  EXPECT_GT(std::stoi(heading[1]), 80) << heading[1];
  // The title of a chapter ends at the margin, beside the number of the page.
  open("BT /F 10 Tf 20 380 Td (42) Tj 113.2 0 Td (The House and Its Old Garden) Tj ET");
  // The new "s" is 5 points wide and the title begins 5 points further left, at 128. So it still
  // ends at the same margin, on the side away from the number of the page.
  EXPECT_THAT(places("The House and Its Old Garden", "The Houses and Its Old Garden"),
              ::testing::StartsWith("128 "));
  // Two lines that end at the very same place, but begin only nearly so.
  open(
      "BT /F 10 Tf 20 380 Td (The book of all the other ones) Tj 130 -50 Td (for the house) Tj "
      "1.66 -18 Td (12 July 2014) Tj ET");
  // The beginnings at 150 and 151.7 are nearly equal and the ends exactly, and the exact ones
  // count. With one digit less the date begins 5.6 further right.
  EXPECT_THAT(places("12 July 2014", "2 July 2014"), ::testing::StartsWith("157 "));
  // The line of a word that goes stays empty.
  open("BT /F 10 Tf 12 TL 20 300 Td (Call:) Tj T* (the second, longer line of it) Tj ET");
  // The word is deleted but its line break is kept, so the second line stays at 112 instead of
  // moving up.
  EXPECT_THAT(rows({.new_text = "\nthe second, longer line of it"}),
              ::testing::Contains("20 112 the second, longer line of it"));
}

// Without "a" the first row ends at 251, and "striking" would bring it to 285.6. The page number
// out there makes the page look wider than its text is, and the row must not use this room.
TEST_F(EditPage, TheNumberOfAPageInTheMarginMakesNoLineLonger) {
  open(
      "BT /F 10 Tf 12 TL 30 300 Td (It was a bright cold day in April, and the clocks were) Tj T* "
      "(striking thirteen.) Tj /F 6 Tf 1 0 0 1 285 8 Tm (1/2) Tj ET");
  EXPECT_THAT(
      rows({.new_text = "It was bright cold day in April, and the clocks were striking thirteen."}),
      ElementsAre("30 100 It was bright cold day in April, and the clocks were ",
                  "30 112 striking thirteen."));
}

// One line cannot show where its second row begins or how far it may go. Neighbours of the same
// kind, and what is drawn around, have to tell.
TEST_F(EditPage, NewRowsBeginAndEndAsThoseOfTheirNeighbours) {
  // The next item goes on below its number, not below its first word.
  open(
      "BT /F 10 Tf 12 TL 20 340 Td (3\\) The clocks in the house were striking) Tj 0 -36 Td (4\\) "
      "The "
      "clocks in the house and the garden were) Tj T* (striking as well.) Tj ET");
  // In item 4 the second line begins at 20, below the number. Item 3 gets its second row in the
  // same way, at 72.
  EXPECT_THAT(rows({.new_text = "3) The clocks in the house and in all of the other houses were "
                                "striking"}),
              ElementsAre(::testing::StartsWith("20 60 "), ::testing::StartsWith("20 72 ")));
  // Two short lines, and nothing tells how wide their column is.
  open(
      "BT /F 10 Tf 12 TL 20 340 Td (This is the left one of all) Tj T* (and this is the right) Tj "
      "ET");
  // The break between the two lines stays, as no edge is known to which the first row could be
  // filled.
  EXPECT_THAT(
      rows({.new_text = "This is the large left one of all and this is the right"}),
      ElementsAre("20 60 This is the large left one of all ", "20 72 and this is the right"));
  // A menu hides the edge of the area behind it.
  open(
      "0.9 g 95 0 200 400 re f 0 g 10 0 190 400 re f 1 g BT /F 10 Tf 20 300 Td (The version) Tj "
      "ET");
  // The grey area begins at 95, but the black one drawn over it goes from 10 to 200. The new text
  // is about 110 wide and crosses 95, where nothing can be seen, so it stays in one row.
  EXPECT_THAT(rows({.new_text = "The newest version of all"}),
              ElementsAre("20 100 The newest version of all"));
  // A sentence that leaves room at its right, with another one below, has no room for more.
  open(
      "BT /F 10 Tf 12 TL 20 340 Td (The protocol \\(words such) Tj T* (as this one\\).) Tj 0 -18 "
      "Td "
      "(The number of the port) Tj ET");
  // The first wish still has two rows. The second needs a third at 316, and the next text is at
  // 310, which leaves no room for letters of 10 points.
  EXPECT_TRUE(texts->set({.new_text = "The old protocol (words such as this one)."}));
  EXPECT_FALSE(texts->set({.new_text = "The protocol with all of its long names (words such as "
                                       "this one)."}));
  // A name in another font begins the next paragraph a little further in.
  open(
      "BT /F 10 Tf 12 TL 20 340 Td (The house and two gardens by the water were full) Tj T* (of "
      "clocks, which were striking by the water all) Tj /M 8 Tf 3 -25 Td (name) Tj /F 10 Tf 22 0 "
      "Td "
      "(is what others call the house and the) Tj -25 -12 Td (garden by the water.) Tj ET");
  // The name at 23 and the words behind it are the first line of the paragraph below. A third row
  // of the text above would come too close to it, so the change is refused.
  EXPECT_FALSE(texts->set({.new_text = "The house and two large gardens beside the mill and the "
                                       "house by the water were full of clocks, which were "
                                       "striking by the water all"}));
}

// "12." looks like the number of an item, which would make the second row begin below "Oktober".
// It belongs to a date, and the row begins at 180.
TEST_F(EditPage, ADateIsNoItem) {
  open("BT /F 10 Tf 180 300 Td (12. Oktober 2022) Tj ET");
  const auto all = rows({.new_text = "12. Oktober 2022 and the days behind it"});
  ASSERT_EQ(all.size(), 2u);
  EXPECT_TRUE(all[1].starts_with("180 ")) << all[1];
}

// Behind a bullet, a number or a label the words have a left edge of their own. New rows begin
// there, also where a line break was typed.
TEST_F(EditPage, LongerItemsGoOnBelowTheirFirstWord) {
  open(
      "BT /F 10 Tf 20 300 Td (\\225) Tj 10 0 Td (An item of a list that is nearly as long as a "
      "line) Tj ET");
  const auto changed = rows(
      {.new_text = "• An item of a list that is nearly as long as a line, and now much longer"});
  ASSERT_EQ(changed.size(), 2u);
  // The bullet is at 20 and its words begin at 30.
  EXPECT_THAT(changed[1], ::testing::StartsWith("30 "));
  EXPECT_THAT(rows({.new_text = "• An item of a list\nthat is nearly as long as a line"}),
              ElementsAre("20 100 • An item of a list", "30 112 that is nearly as long as a line"));
  open("BT /F 10 Tf 20 300 Td (label) Tj 50 0 Td (What it means, in nearly a line of text) Tj ET");
  const auto labelled =
      rows({.new_text = "label What it means, in nearly a line of text that is longer now"});
  ASSERT_EQ(labelled.size(), 2u);
  // A label without any sign counts as well when the white behind it sets it apart: the words
  // begin 50 points further right.
  EXPECT_THAT(labelled[1], ::testing::StartsWith("70 "));
  // A line above a list is no item.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Facts that may help in choosing one of the clocks:) Tj 0 -36 "
      "Td "
      "(\\225) Tj 10 0 Td (The clocks were striking thirteen, and all of) Tj T* (them were right, "
      "as they had been before.) Tj ET");
  const auto introduced =
      rows({.new_text = "Facts that nobody knew and that may help in choosing one of the clocks:"});
  ASSERT_EQ(introduced.size(), 2u);
  // The line introduces the list but has no marker, so its second row begins at 20 and not at the
  // 30 of the items.
  EXPECT_THAT(introduced[1], ::testing::StartsWith("20 "));
  // What comes in front of the number pushes on all of it.
  open(
      "BT /F 10 Tf 20 300 Td (2.) Tj 20 0 Td (It was a bright cold day in April, and) Tj "
      "0 -12 Td (the clocks were striking thirteen.) Tj ET");
  // The new word takes the place of the number at 20 and pushes it into the line. The further rows
  // still begin at 40, where the words of the item did.
  EXPECT_THAT(rows({.new_text = "Number " + texts->texts()[0].text}),
              ElementsAre("20 100 Number 2. It was a bright cold day in ",
                          "40 112 April, and the clocks were striking ", "40 124 thirteen."));
}

// These scripts have no blanks, so a row may end behind nearly any letter. Places in the string
// count bytes, three for each of these letters.
TEST_F(EditPage, EastAsianLinesEndBetweenLetters) {
  // Writes a line of letters with consecutive codes, each as four hexadecimal digits: 0x4e00 and a
  // count of 3 give <4e004e014e02>. The codes in the file are thus those of the letters
  // themselves.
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
  // Three lines of ten letters and one of four are 34 letters of 3 bytes. One blank at a line
  // break would make it longer.
  EXPECT_EQ(wish.new_text.size(), 34u * 3) << "no blanks between the lines";
  // Byte 15 is behind the fifth letter. Two letters and a comma come in, so three letters of the
  // ten in the first row have to go to the second.
  wish.new_text.insert(15, "的的，");
  const auto changed = rows(wish);
  ASSERT_EQ(changed.size(), 4u);
  EXPECT_EQ(changed[0], "20 100 一丁丂七丄的的，丅丆");
  EXPECT_THAT(changed[1], ::testing::StartsWith("20 112 万丈三"));
  // No comma begins a line, though it stands apart.
  wish.new_text = std::string(texts->texts()[0].text).insert(27, "的 ，");
  // The nine old letters and the new one would fill the first row, with the comma next in line. As
  // a comma may not begin a row, the letter before it goes down with it.
  EXPECT_THAT(rows(wish)[1], ::testing::StartsWith("20 112 的 ，"));
  // Blanks that are typed around a word stay.
  wish.new_text = std::string(texts->texts()[0].text).insert(15, " a ");
  const auto row = need(texts->set(wish)).rows[0];
  // Letter 5 is the "a" and letter 6 the one behind it. A typed blank has to stay as white between
  // them, though this script needs none.
  EXPECT_GT(row.letters[6].x, row.letters[5].right + 1.5);
  // A stop hangs out of the column, letters do not.
  open("BT /C 10 Tf 12 TL 20 300 Td " + line(0x4e00, 10) +
       "<500050015002500350045005500650075008500a3002> Tj T* " + line(0x5200, 10) +
       line(0x5400, 4) + "ET");
  wish.new_text = std::string(texts->texts().at(0).text).insert(15, "的");
  // The second row had ten letters and a stop as the eleventh. The column is ten letters of 10
  // points wide, so only the stop may pass 120; when a letter stands at the end it has to stop
  // there.
  EXPECT_NEAR(need(texts->set(wish)).rows[1].letters.back().right, 120, 1);
  // Two lines tell how wide their column is.
  open("BT /C 10 Tf 12 TL 20 300 Td " + line(0x4e00, 20) + line(0x5000, 14) + "ET");
  wish.new_text = std::string(texts->texts().at(0).text).erase(0, 6);
  // The column is 20 letters wide and so ends at 220. Without the first two letters the row takes
  // others from below, but not more than fit.
  EXPECT_LT(need(texts->set(wish)).rows[0].letters.back().right, 221);
}

// Thai has no blanks between words, but a row may not end in the middle of one. The words have to
// be found in the text itself, both to join the lines and to break the new rows.
TEST_F(EditPage, ThaiLinesEndBetweenWords) {
  const auto line = [](std::u32string_view text) {
    std::string hex;
    for (const char32_t c : text) hex += fmt::format("{:04x}", static_cast<int>(c));
    return "<" + hex + "> Tj T* ";
  };
  open("BT /C 10 Tf 18 TL 20 300 Td " + line(U"กรุณาส่งเอกสาร") + line(U"กลับมาภายในสองวัน") + "ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts()[0].text, "กรุณาส่งเอกสารกลับมาภายในสองวัน") << "no blanks between the lines";
  EXPECT_THAT(rows({.new_text = "กรุณาส่งราคารวมเอกสารกลับมาภายในสองวัน"}),
              ElementsAre("20 100 กรุณาส่งราคารวม", "20 118 เอกสารกลับมาภายใน", "20 136 สองวัน"));
}

// After the cut the row begins with "ab" and one letter, and the next ones come from the line
// below. The gap beside the Latin word must not be spread among them.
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
  // Letters 3 to 5 come from below and are 10 wide each, so the first and the third of them have
  // to begin 20 points apart.
  EXPECT_NEAR(row.letters[5].x - row.letters[3].x, 20, 2);
}

// Latin words are not as wide as a whole number of the other letters and leave a rest in the line.
// That rest must not make the rows hold fewer letters than the column has room for.
TEST_F(EditPage, EastAsianLettersFillTheirLinesWhateverLatinWordsDo) {
  const auto letters = [](int first, int count) {
    std::string hex;
    for (int i = 0; i < count; ++i) hex += fmt::format("{:04x}", first + i);
    return "/C 10 Tf <" + hex + "> Tj ";
  };
  // A little white parts a word from the letters in front of it.
  open("BT 20 300 Td " + letters(0x4e00, 20) + "0 -12 Td " + letters(0x5000, 9) +
       "/F 10 Tf 92 0 Td (ab ) Tj 13.9 0 Td " + letters(0x5100, 9) + "-105.9 -12 Td " +
       letters(0x5200, 20) + "0 -12 Td " + letters(0x5400, 6) + "ET");
  std::string text = texts->texts().at(0).text;
  // Twelve letters of three bytes are cut from the front, so the first row has to be filled from
  // the second line, in which the word stands.
  const auto row = need(texts->set({.new_text = text.substr(12 * 3)})).rows.at(0);
  const auto word =
      std::ranges::find(row.letters, text.find("ab") - 12 * 3, &EditablePage::Row::Letter::start);
  ASSERT_NE(word, row.letters.end());
  // Nine letters end 90 points behind the start of the line and the word begins at 92. These 2
  // points go with it into the other row.
  EXPECT_NEAR(word->x - std::prev(word)->right, 2, 0.5);

  open("BT 20 300 Td " + letters(0x4e00, 20) + "0 -12 Td 0.495 Tc " + letters(0x5000, 6) +
       "0 Tc /F 10 Tf 64.97 0 Td (house ) Tj 30.58 0 Td 0.495 Tc " + letters(0x5100, 10) +
       "0 Tc -95.55 -12 Td " + letters(0x5200, 20) + "0 -12 Td 0.241 Tc " + letters(0x5400, 3) +
       "0 Tc /F 10 Tf 32.72 0 Td (ab ) Tj 13.9 0 Td 0.241 Tc " + letters(0x5500, 15) +
       "0 Tc -46.62 -12 Td " + letters(0x5600, 5) + "ET");
  text = texts->texts().at(0).text;
  // In this page some lines have their letters spread by Tc to fill the column. The third row is
  // set anew and still has to hold at least 19 letters.
  EXPECT_GE(need(texts->set({.new_text = text.substr(4 * 3)})).rows.at(2).letters.size(), 19u);
}

// The sentence has two lines in the left cell, and the other cell has "a" and "b", each on the
// height of one of them. Three texts mean that the sentence was kept together and nothing from the
// next cell came into it.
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

// The first line is indented by 16.66, and the second has "mm", just as wide, in front of the same
// words. Both end at one place but begin at two, which is the form of a text at the right as well
// as of an indented paragraph.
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
  // The same with the indent in the second line: the longer line comes first here.
  EXPECT_NE(texts->texts().back().alignment, Alignment::Right) << "the second one is";
}

// A line that fills the page between equal margins has its middle in that of the page. This says
// nothing, in contrast to the short heading, 64.5 wide, which begins at 117.75 and so stands
// around 150.
TEST_F(EditPage, ALineFromMarginToMarginIsNotCentred) {
  open(
      "BT /F 10 Tf 20 300 Td 0.21 Tw (This line begins and ends where the page has its margins.) "
      "Tj ET");
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Left);
  open("BT /F 10 Tf 117.75 300 Td (Some heading) Tj ET");
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Center);
  open("BT /F 14 Tf 8 380 Td (Collisions here) Tj /F 6 Tf 44.5 -80 Td (^) Tj 0 -12 Td (^) Tj ET");
  // The small signs below stand near the middle of the title by accident and must not make it a
  // centred one.
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Left) << "bullets are below its middle";
}

// A heading that nearly fills its page may seem to be centred. Once it needs a second row, this
// has to begin at the left like the first.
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
  // The small header begins further left and the paragraph ends further right by nearly as much,
  // so the heading seems to have the middle of both. It still begins with its paragraph at 20.
  EXPECT_THAT(rows({.text = 1,
                    .new_text = "Minutes of the general meeting in April, 1984",
                    .may_overlap = true}),
              ElementsAre(::testing::StartsWith("20 "), ::testing::StartsWith("20 ")));
}

// "1 pc", "4 kilo" and "10 box" all end at 200, so the cell grows to the left. "a carrier" is 54
// wide and begins at 146; the line with the total is no cell of this column.
TEST_F(EditPage, CellsGoOnBelowThemselves) {
  // The last line begins where this cell does, but ends in the next column.
  open(
      "BT /M 10 Tf 176 300 Td (1 pc) Tj 74 0 Td (20.00) Tj -86 -40 Td (4 kilo) Tj 92 0 Td (9.00) "
      "Tj -92 -40 Td (10 box) Tj 80 0 Td (119.00) Tj -66 -40 Td (Total of all item) Tj ET");
  EXPECT_THAT(rows({.new_text = "1 piece, which was delivered by a carrier", .may_overlap = true}),
              ElementsAre(::testing::StartsWith("14 "), "146 112 a carrier"));
}

// With may_overlap the rows are given in any case, and the result has to tell whether they cover
// something. The two distances put the next text once right below the paragraph and once further
// down.
TEST_F(EditPage, KnowsWhenItRunsIntoTheTextBelow) {
  for (const auto& [distance, is_below] : std::map<int, bool>{{9, true}, {30, false}}) {
    open(fmt::format("{} BT /F 10 Tf 20 {} Td (Winston Smith slipped through the doors.) Tj ET",
                     paragraph, 276 - distance));
    const std::string longer = texts->texts()[0].text + " Winston hurried home to his old house.";
    const TextWish wish{.new_text = longer, .may_overlap = true};
    EXPECT_EQ(need(texts->set(wish)).covers_text_below, is_below) << distance;
  }
}

// In each of these pages a line has the middle, or the right end, of something else without being
// set that way. A wrong guess would show only after a change, when the line moves away from its
// left edge.
TEST_F(EditPage, LinesStandInTheMiddleByAccident) {
  const struct {
    std::string_view what, content, text;
  } cases[] = {
      {"a remark beside a program",
       "BT /M 8 Tf 20 300 Td (double ab;) Tj 115.6 0 Td (// one) Tj -115.6 -40 Td (this is a "
       "longer line of the program) Tj ET",
       "// one"},
      {"the title of a column, whose middle one line far away nearly has",
       "BT /F 12 Tf 150 300 Td (The old house) Tj /F 10 Tf 10 -20 Td (It was a day in April) Tj "
       "-130 -20 Td (clocks) Tj 129.67 -60 Td (of an old day) Tj ET",
       "The old house"},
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
      {"the name below the end of a letter",
       "BT /F 10 Tf 20 380 Td (It was a bright cold day in April, and the clocks) Tj 96.38 -50 Td "
       "(Yours truly,) Tj 0 -30 Td (Winston Smith) Tj ET",
       "Winston Smith"},
      {"the only item of an inner list, which ends where another text does",
       "BT /F 10 Tf 90 360 Td (2. Item) Tj 82 -14 Td (Item 3.1.1) Tj -82 -14 Td (3. Item) Tj 36 "
       "-14 Td (a. Item) Tj 38.22 -14 Td (i. Item 3.1.1) Tj -74.22 -14 Td (4. Item) Tj ET",
       "i. Item 3.1.1"},
      {"behind the bullet of an inner list",
       "BT /F 10 Tf 90 360 Td (2. Item) Tj /M 10 Tf 30 -14 Td (o) Tj /F 10 Tf 24 0 Td (Item 2.1) "
       "Tj -54 -14 Td (3. Item) Tj 42.88 -14 Td (a. Item 2.1) Tj 0 -14 Td (b. Item 2.2) Tj -42.88 "
       "-14 Td (4. Item) Tj ET",
       "Item 2.1"},
      {"a command among prose",
       "BT /F 10 Tf 20 314 Td (It was a bright cold day in April, and the) Tj /M 8 Tf 46.47 -14 Td "
       "(run it --with all) Tj 0 -60 Td (run) Tj /F 10 Tf -46.47 -30 Td (It was a bright cold day "
       "in April, and the) Tj 0 -30 Td (It was a bright cold day in April, and the clocks) Tj ET",
       "run it --with all"},
      {"a cell, above two figures that nearly touch",
       "BT /F 10 Tf 106.2 340 Td (Column 2) Tj 0 -15 Td (Cell2) Tj -23.6 -15 Td (3.14) Tj 30.2 0 "
       "Td (-56.3089) Tj ET",
       "Cell2"},
      {"at the margin, where the next line goes on",
       "BT /F 10 Tf 20 300 Td (A) Tj 251.66 0 Td (to) Tj -6.66 -12 Td (below) Tj ET", "to"},
  };
  for (const auto& it : cases) {
    open(it.content);
    // The text is looked up by all of its words, so a case also fails where lines were joined or
    // parted in another way. Without the check below, a missing text would be read behind the end
    // of the list.
    const auto text = std::ranges::find(texts->texts(), it.text, &EditablePage::Text::text);
    ASSERT_NE(text, texts->texts().end()) << it.what;
    // For instance, "Winston Smith" at 116.4 is 64.5 wide and so has its middle near that of the
    // page. It begins exactly where "Yours truly," does, and this has to win.
    EXPECT_EQ(text->alignment, Alignment::Left) << it.what;
  }
}

// Both dates end at 70.04: one is 50 points wide from 20, the other 44.5 from 25.56. Nothing else
// is on the page, and the right edge is in its left half.
TEST_F(EditPage, FiguresThatEndAtOnePlaceStandAtTheRight) {
  // Alone on a page, at its left.
  open("BT /F 10 Tf 20 300 Td (15/06/2009) Tj 5.56 -15 Td (4/19/2013) Tj ET");
  for (const auto& text : texts->texts()) EXPECT_EQ(text.alignment, Alignment::Right) << text.text;
}

// The numbers have the same width, so both their edges agree. Beside lines of a program they are
// line numbers, which end at one edge, and one with three digits would have to grow to the left.
TEST_F(EditPage, NumbersOfLinesStandAtTheRight) {
  // All are equally long.
  open(
      "BT /F 7 Tf 12 TL 20 300 Td (41) Tj T* (42) Tj T* (43) Tj /M 10 Tf 16 24 Td (if x) Tj T* "
      "(  go home) Tj T* (end) Tj ET");
  for (const auto& text : texts->texts())
    if (text.text.starts_with('4')) EXPECT_EQ(text.alignment, Alignment::Right) << text.text;
}

// Many things can speak for an alignment at once: a shape around a text, a mark above it, its
// neighbours, the page. These cases set one against another and name the one that has to win.
TEST_F(EditPage, LabelsOfShapesStandInTheirMiddleAndItemsAtTheLeft) {
  // In the first case the circle goes from 70 to 130 and the word has its middle at 100, though
  // another text begins where the word does. The title of a key is the opposite: it stands around
  // 67.1 as its box does, but begins at 56 with the squares of colour, and so is at the left.
  const Standing cases[] = {
      {"in a circle, where another begins at the same place",
       "70 303 m 70 340 130 340 130 303 c 130 266 70 266 70 303 c S "
       "BT /F 10 Tf 88.88 300 Td (hope) Tj 0 -200 Td (hope and more of it) Tj ET",
       "hope", Alignment::Center},
      {"a little beside the middle of a disc, right above lines that begin where it does",
       "1 g 124 303 m 124 307.4 120.4 311 116 311 c 111.6 311 108 307.4 108 303 c 108 298.6 111.6 "
       "295 116 295 c 120.4 295 124 298.6 124 303 c B 0 g BT /F 10 Tf 114.72 300 Td (5) Tj 0 -16 "
       "Td (5 and more of it) Tj 0 -12 Td (another text) Tj 0 -12 Td (5 and) Tj ET",
       "5", Alignment::Center},
      {"below a circle in the key of a chart, above a line that begins where it does",
       "124 303 m 124 307.4 120.4 311 116 311 c 111.6 311 108 307.4 108 303 c 108 298.6 111.6 295 "
       "116 295 c 120.4 295 124 298.6 124 303 c f BT /F 10 Tf 113.22 284 Td (5) Tj 0 -40 Td (5 and "
       "more of it) Tj ET",
       "5", Alignment::Center},
      {"the title of a key in the middle of its box, above the first colour",
       "40 250 54.24 70 re S 1 0 0 rg 56 283 12 12 re f 0 0 1 rg 56 270 12 12 re f 0 g BT /F 10 Tf "
       "56 300 Td (hope) Tj 16 -14 Td (one) Tj 0 -13 Td (two) Tj ET",
       "hope", Alignment::Left},
      {"two names in the middle, of which the first begins with a letter and a stop",
       "BT /F 10 Tf 103.875 300 Td (W. D. Smith, Garden) Tj 7.505 -12 Td (R. House, Clocks) Tj ET",
       "W. D. Smith, Garden\nR. House, Clocks", Alignment::Center},
      {"below a mark that is as short as a dot, and hardly in its middle",
       "0.4 w 20 312 m 150 312 l S 60 312 m 60 313 l S 100 312 m 100 313 l S BT /F 10 Tf 47.2 300 "
       "Td (1000) Tj 40 0 Td (2000) Tj 0 -40 Td (2000 and more of it) Tj ET",
       "2000", Alignment::Center},
      {"below the right end of a rule, a little in",
       "BT /F 12 Tf 20 333 Td (The old fonts) Tj /F 10 Tf 127.73 -20 Td (User Guide) Tj ET 20 328 "
       "m "
       "200 328 l S",
       "User Guide", Alignment::Right},
      {"a line of a form, to be filled in",
       "BT /M 10 Tf 80 324 Td (__________) Tj -60 -12 Td (Country: ___________) Tj 0 -12 Td "
       "(Signature: _________) Tj 0 -12 Td (Date: ______________) Tj ET",
       "Date: ______________", Alignment::Left},
      {"a program that goes on behind its prompt, and ends where the line above does",
       "BT /M 10 Tf 20 300 Td (> plot\\(one, two, three, four, five,) Tj 0 -12 Td (+) Tj 54 0 Td "
       "(six = 1, seven = 2, eight\\)) Tj ET",
       "six = 1, seven = 2, eight)", Alignment::Left},
      {"lines of nearly one length that end at one place",
       "BT /F 10 Tf 158.305 300 Td (individual) Tj 1.109 -12 Td (unit zone) Tj 2.788 -12 Td "
       "(modules) Tj ET",
       "individual unit zone modules", Alignment::Right},
      {"two long lines that end at one place, though nothing has stretched them",
       "BT /F 10 Tf 129.94 300 Td (It was a bright cold day in April, or) Tj -11.13 -12 Td (so "
       "the old clocks had told all of them) Tj 1 0 0 1 20 200 Tm (See it) Tj ET",
       "It was a bright cold day in April, or so the old clocks had told all of them",
       Alignment::Right},
      {"a title over the middle of a table, near the place where one of its columns begins",
       "20 310 240 -36 re S BT /F 14 Tf 95.641 330 Td (The old house) Tj /F 10 Tf 3 -29 Td (day) "
       "Tj 0 -12 Td (one) Tj 0 -12 Td (two) Tj 1 0 0 1 22 301 Tm (clocks) Tj ET",
       "The old house", Alignment::Center},
      {"two lines that are nearly as long as each other",
       "BT /F 10 Tf 117.48 300 Td (It is a house of) Tj 0.83 -12 Td (a house for us) Tj ET",
       "It is a house of a house for us", Alignment::Center},
      {"names below the marks of an axis",
       "100 310 m 100 316 l 200 310 m 200 316 l S BT /F 10 Tf 88.88 300 Td (hope) Tj "
       "101.4 0 Td (map) Tj -101.4 -200 Td (hope and more of it) Tj ET",
       "hope", Alignment::Center},
      {"the date below a text, between the margins, which are not those of the page",
       "BT /F 10 Tf 20 300 Td (It was a bright cold day in April, and) Tj 56.97 -200 Td (May 2024) "
       "Tj "
       "95.32 0 Td (1) Tj ET",
       "May 2024", Alignment::Center},
      {"the letter of a picture, as far right as anything",
       "q 60 0 0 40 200 320 cm /Im Do Q BT /F 10 Tf 60 306 Td (a) Tj 167.22 0 Td (b) Tj ET", "b",
       Alignment::Center},
      {"names that begin at one place, nearly in the middle of a box",
       "BT /F 10 Tf 12 TL 20 300 Td (logistic) Tj T* (power) Tj ET 10 280 48.9 35 re S",
       "logistic power", Alignment::Left},
      {"the name at the end of a line",
       "BT /F 10 Tf 20 300 Td (hope) Tj ET 31.12 312 m 31.12 350 l S", "hope", Alignment::Center},
      {"a name above the side of a box", "BT /F 10 Tf 20 300 Td (hope) Tj ET 31.12 250 80 45 re S",
       "hope", Alignment::Left},
      {"a title and the number of the page at its foot",
       "BT /F 10 Tf 20 300 Td (See it) Tj 0 -12 Td (or not) Tj 50 -80 Td (It was the day of the "
       "clocks and of the night | 13) Tj ET",
       "It was the day of the clocks and of the night | 13", Alignment::Right},
      {"a name that begins where another does that is hardly longer",
       "BT /F 10 Tf 100 350 Td (Mark No.7) Tj 0 -14 Td (Mark No.7') Tj -18.9 -40 Td (Another mark "
       "of all) Tj -60 -30 Td (See it here) Tj ET",
       "Mark No.7", Alignment::Left},
      {"a node of a tree, which two slanted lines lead to",
       "131.1 330 m 111.1 312 l S 111.1 294 m 101.1 270 l S BT /F 10 Tf 99.98 300 Td (hope) Tj 0 "
       "-200 Td (hope and more of it) Tj 0 -20 Td (hope) Tj ET",
       "hope", Alignment::Center},
      {"a sign in the corner of a table, where a slanted line ends",
       "100 310 m 70 340 l S 100 310 60 -40 re S BT /F 5 Tf 103.11 302 Td (0) Tj ET", "0",
       Alignment::Left},
      {"a name below a shape with slanted sides",
       "90 320 m 100 335 l 142.2 335 l 132.2 320 l h S BT /F 10 Tf 104.98 308 Td (hope) Tj -60 "
       "-100 "
       "Td (hope and more of it) Tj ET",
       "hope", Alignment::Center},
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
      {"below the same word of a line that ends at the same place",
       "BT /M 10 Tf 20 300 Td (Frame type: TREE --- 0x28 \\(40\\)) Tj 0 -20 Td (IE:) Tj 72 0 Td "
       "(TREE --- 0x36 \\(54\\)) Tj ET",
       "TREE --- 0x36 (54)", Alignment::Left},
      {"the head of entries that lead to their pages",
       "BT /F 10 Tf 17.5 330 Td (5 Menus) Tj 9.45 -15 Td (Men) Tj -6.95 -15 Td (5 Menu) Tj 249 0 "
       "Td (34) Tj -244 -12 Td (5.1 Clocks . . . . . . . . 35) Tj ET",
       "5 Menu", Alignment::Left},
  };
  expect_alignments(cases);
}

// The text is set without any change. The row has to end with a drawn hyphen that is no letter of
// the text.
TEST_F(EditPage, ShowsTheHyphenThatDividesAWord) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (A line of text that is long enough to be in-) Tj T* "
      "(cluded in a paragraph.) Tj ET");
  const auto rows = need(texts->set({.new_text = texts->texts().at(0).text})).rows;
  EXPECT_EQ(rows.at(0).drawn.back().text, U"-");
  // One sign more is drawn than there are letters. The hyphen has no place in the string, so
  // nothing can be typed behind it as if it were one.
  EXPECT_EQ(rows[0].letters.size() + 1, rows[0].drawn.size());
}

// Here two or more signs point to different alignments, and no single rule decides. A change of
// how much one of them counts is likely to be seen in this list first.
TEST_F(EditPage, LinesStandWhereMostSaysSo) {
  // Two examples: "neo" is as wide as the words above it, so its edges tell nothing, but the
  // longer line at the top has the same middle, 44.7. "#VALUE!" begins where its neighbour does,
  // but ends at 61.1 together with the narrow 9 below, which makes it a figure at the right.
  const Standing cases[] = {
      {"a column of equal words below a longer one in their middle",
       "BT /F 10 Tf 20 300 Td (Old garden) Tj 16.4 -30 Td (one) Tj 0 -12 Td (one) Tj 0 -12 Td "
       "(one) Tj 0 -12 Td (one) Tj 0 -12 Td (one) Tj 0 -12 Td (neo) Tj ET",
       "neo", Alignment::Center},
      {"at the left wall of its cell, and in the middle of what is above it",
       "20 290 100 22 re S BT /F 10 Tf 20 320 Td (wide garden) Tj 7.22 -20 Td (gardener) Tj ET",
       "gardener", Alignment::Left},
      {"the upper number of an axis, beside the frame of its chart",
       "20 200 260 120 re S BT /F 10 Tf 28.32 300 Td (600) Tj 0 -25 Td (300) Tj 11.12 -25 Td (0) "
       "Tj "
       "ET",
       "600", Alignment::Right},
      {"at the right wall of its cell, and in the middle of the page",
       "20 280 180 40 re S BT /F 10 Tf 101.1 300 Td (one and two garden) Tj ET",
       "one and two garden", Alignment::Right},
      {"an error that a sheet shows above a number",
       "BT /F 10 Tf 20 300 Td (#VALUE!) Tj 0 -12 Td (#VALUE!) Tj 35.57 -12 Td (9) Tj ET", "#VALUE!",
       Alignment::Right},
      {"a word far below another one that ends there",
       "BT /F 10 Tf 20 300 Td (Old garden) Tj 18.34 -60 Td (garden) Tj -18.34 -60 Td (Old house) "
       "Tj "
       "ET",
       "garden", Alignment::Left},
      {"below the last of three charts, as far from the edge as the first name",
       "BT /F 10 Tf 30 300 Td (Bartlett) Tj 108.47 0 Td (Parzen) Tj 117.08 0 Td (QS) Tj ET", "QS",
       Alignment::Center},
      {"at a mark that is drawn with the one at the upper edge of its chart",
       "60 210 m 60 216 l 60 300 m 60 294 l 60 190 m S 60 210 120 90 re S BT /F 10 Tf 54.44 198 Td "
       "(0.2) Tj ET",
       "0.2", Alignment::Center},
      {"the middle of a header that leaves more white at its right",
       "BT /F 10 Tf 20 380 Td (Old) Tj 94.44 0 Td (garden) Tj 110 0 Td (Old) Tj -204.44 -60 Td (It "
       "was a bright cold day) Tj 101.66 -80 Td (one) Tj ET",
       "garden", Alignment::Center},
      {"the first letter above the entries of an index, beside another column",
       "BT /F 10 Tf 59.46 300 Td (B) Tj 90.54 0 Td (garden . . . . . . 1) Tj -130 -12 Td (house . "
       ". "
       ". . . . . . . 1) Tj 130 0 Td (garden . . . . . . 1) Tj -130 -12 Td (house . . . . . . . . "
       ". "
       "1) Tj 0 -12 Td (house) Tj ET",
       "B", Alignment::Center},
      {"the last of several lines that end at one place, some with an icon",
       "BT /F 10 Tf 170.52 300 Td (Old garden) Tj /M 10 Tf 7.48 -18 Td (* 41 44) Tj /F 10 Tf "
       "-31.95 "
       "-13 Td (* and the garden) Tj ET",
       "* and the garden", Alignment::Right},
      {"an entry of a bibliography, in the middle of the dates above and below",
       "BT /F 10 Tf 20 340 Td ([6] Petra Able:) Tj 0 -38 Td ([7] Petra Able:) Tj 13.33 14 Td "
       "(2001-01) "
       "Tj 0 -28 Td (2002-02) Tj ET",
       "[7] Petra Able:", Alignment::Left},
      {"an entry whose reference ends where the others do, as the line does by accident",
       "BT /F 10 Tf 25.56 300 Td ([But] It was a bright cold day in April, all of it) Tj -5.56 -20 "
       "Td ([Buttt] It was a bright cold day in April, all of it) Tj 2.78 -20 Td ([Butt] It was a "
       "bright cold day in April, all of it) Tj 5.56 -20 Td ([Bu] It was a bright cold day in "
       "April, all of it) Tj ET",
       "[But] It was a bright cold day in April, all of it", Alignment::Left},
      {"a title that ends where the line below it does, above the place where a word begins",
       "100 292 m 200 292 l S BT /F 14 Tf 153.31 300 Td (Garden) Tj /F 10 Tf -53.31 -20 Td (Petra "
       "Able and all) Tj 53.31 -180 Td (one) Tj ET",
       "Garden", Alignment::Right},
      {"the number of a page behind a title that is not in the middle",
       "BT /F 10 Tf 120 380 Td (Old garden) Tj 130 0 Td (4) Tj -180 -60 Td (It was a bright cold "
       "day) Tj ET",
       "4", Alignment::Right},
      {"numbers of a list of contents, in a page whose own middle is elsewhere",
       "BT /F 10 Tf 20 300 Td (Apples) Tj 194.44 0 Td (2) Tj -194.44 -25 Td (Pears) Tj 194.44 0 Td "
       "(3) Tj -194.44 -25 Td (Plums) Tj 194.44 0 Td (4) Tj -97.22 -200 Td (1) Tj ET",
       "3", Alignment::Right},
      {"a title above a sentence that ends there by accident",
       "BT /F 10 Tf 125.27 300 Td (Old garden) Tj -88.92 -20 Td (It was a bright cold day in "
       "April.) Tj ET",
       "Old garden", Alignment::Center},
      {"an explanation below the first word behind its term, in its middle by accident",
       "BT /D 10 Tf 20 300 Td (Opening) Tj /F 10 Tf 44 0 Td (It was a bright cold day in April) Tj "
       "0 -12 Td -0.587 Tw (and the clocks struck) Tj ET",
       "Opening It was a bright cold day in April and the clocks struck", Alignment::Left},
      {"an item of an inner list",
       "BT /F 10 Tf 20 300 Td (1. The old garden) Tj 56.71 -12 Td (a. two) Tj ET", "a. two",
       Alignment::Left},
      {"numbers of one length, away from where the name of their column begins",
       "BT /F 10 Tf 20 300 Td (Old garden) Tj 48 -12 Td (1) Tj 0 -12 Td (2) Tj ET", "2",
       Alignment::Right},
      {"a closing line, nearly in the middle of the page",
       "BT /F 10 Tf 20 300 Td (It was a bright cold day in April) Tj 96 -40 Td (Kind regards) Tj "
       "ET",
       "Kind regards", Alignment::Center},
      {"above a rule that begins there, and in the middle of another text",
       "20 295 m 280 295 l S BT /F 10 Tf 20 300 Td (Old garden houses) Tj 26.68 -20 Td (garden) Tj "
       "ET",
       "Old garden houses", Alignment::Left},
      {"the date of a letter, as far from the edge as its text, but not as its address",
       "BT /F 10 Tf 20 350 Td (Petra Able) Tj 187.74 -40 Td (4 May 2026) Tj -167.74 -30 Td (Dear "
       "Sir,) Tj ET",
       "4 May 2026", Alignment::Right},
      {"names in the margin, far apart",
       "BT /M 10 Tf 58 350 Td (teorema) Tj 54 0 Td (One) Tj -42 -60 Td (legge) Tj 42 0 Td (Two) Tj "
       "-66 -60 Td (postulato) Tj 66 0 Td (Two) Tj -42 -60 Td (norma) Tj 42 0 Td (Two) Tj ET",
       "legge", Alignment::Right},
      {"names in the margin, above what they name",
       "BT /M 10 Tf 58 350 Td (teorema) Tj 54 -12 Td (One) Tj -42 -48 Td (legge) Tj 42 -12 Td "
       "(Two) Tj -66 -48 Td (postulato) Tj 66 -12 Td (Two) Tj -42 -48 Td (norma) Tj 42 -12 Td "
       "(Two) Tj ET",
       "legge", Alignment::Right},
      {"values of one length with their names, away from where a text begins",
       "BT /F 10 Tf 20 300 Td (Old garden) Tj 48 -12 Td (A:31) Tj 0 -12 Td (A:32) Tj ET", "A:32",
       Alignment::Left},
      {"in the middle of its column, above another one that is, where the text before them ends",
       "BT /F 10 Tf 12 TL 20 380 Td (It was a bright cold day in April, and the house was old) Tj "
       "0 -80 Td (It was a bright cold day in April, and) Tj T* (the clocks were striking) Tj "
       "53.94 -20 Td 1.61 Tw (the garden) Tj 3.03 -60 Td 0 Tw (old house) Tj ET",
       "the garden", Alignment::Center},
      {"a line of a program, full of signs",
       "BT /M 10 Tf 20 312 Td (if \\(a[10]\\)) Tj 6 -12 Td (a[1] = 2;) Tj ET", "a[1] = 2;",
       Alignment::Left},
      {"a sentence that has the middle of the program below it by accident",
       "BT /F 10 Tf 40 390 Td (It was a bright cold day in April and all) Tj 0 -200 Td (Then type) "
       "Tj /M 10 Tf -19.56 -20 Td (make all of it) Tj ET",
       "Then type", Alignment::Left},
  };
  expect_alignments(cases);
}

// The page is only 150 by 80, so a distance that would mean a margin or a header on a full page
// covers most of it. "Dm" stands over the bar from 112.5 to 137.5, and "Garden", 26.7 wide in 8
// points, has to keep the middle at 125.
TEST_F(EditPage, DrawingsHaveNeitherMarginsNorAHeader) {
  open_with("/F 5 0 R",
            "BT /F 8 Tf 22.1 40 Td (C) Tj 46.9 0 Td (Am) Tj 49.8 0 Td (Dm) Tj -96.7 -15 Td (E) Tj "
            "ET 112.5 50 25 28 re S 62.5 50 25 28 re S 12.5 50 25 28 re S",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>"}, "150 80");
  EXPECT_EQ(places("Dm", "Garden"), "112 Garden");
}

// By the widths of the font "leaves" has its middle at 63.3, and the lines below have theirs at
// 63.9. The slanted letters lean into the white behind them, so this small difference must not
// count against the middle.
TEST_F(EditPage, SlantedLettersHaveWhiteBehindThem) {
  open_with("/F 5 0 R /I 6 0 R",
            "BT /I 10 Tf 48.3 300 Td (leaves) Tj /F 10 Tf -8.3 -28 Td (the garden) Tj 12.8 -28 Td "
            "(trees) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
             "<< /Type /Font /Subtype /Type1 /BaseFont /CMTI10 /FirstChar 97 /Widths [500 500 500 "
             "500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500 500] >>"});
  ASSERT_EQ(texts->texts().at(0).text, "leaves");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Center);
}

// Three labels of two lines each, a number with a colon and a name below it, in one column around
// 100.
TEST_F(EditPage, NamesInAChartStandInTheMiddleOfTheirColumn) {
  std::string content = "BT /F 10 Tf ";
  const std::pair<std::string_view, double> labels[] = {{"10:", 13.9}, {"star", 16.67},
                                                        {"15:", 13.9}, {"bullet", 23.9},
                                                        {"25:", 13.9}, {"cross", 23.89}};
  int height = 350;
  // Each word begins half its width before 100. The height is lowered after it was written: by 14
  // from a number to its name and by 32 to the next pair, which keeps the pairs apart.
  for (const auto& [label, width] : labels)
    content += fmt::format("1 0 0 1 {:.3f} {} Tm ({}) Tj ", 100 - width / 2, height, label),
        height -= label.ends_with(':') ? 14 : 32;
  open(content + "ET");
  EXPECT_EQ(texts->texts().back().text, "25: cross");
  EXPECT_EQ(texts->texts().back().alignment, Alignment::Center);
}

// The axis goes from 40 to 160 and its middle is 100, while the frame goes from 30 to 230. The
// name is around 130, so it belongs to the frame and not to the axis above it.
TEST_F(EditPage, NamesOfAxesStandInTheMiddleOfTheFrameToo) {
  open(
      "40 100 m 160 100 l S 30 100 200 100 re S BT /F 10 Tf 118.88 54 Td (hope) Tj -98.88 -30 Td "
      "(hope and more of it) Tj ET");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Center);
}

// Sixteen bars of one point, five apart, reach from 60 to 136 and have their middle at 98, where
// that of the word is, too. No single bar tells this; they have to be taken together.
TEST_F(EditPage, NumbersOfBarCodesStandInTheirMiddle) {
  std::string bars;
  for (int i = 0; i < 16; ++i) bars += fmt::format("{} 300 1 30 re f ", 60 + 5 * i);
  // The bars stand between 300 and 330, so the word is once right below them and once right above.
  for (const int base : {290, 334}) {
    open(bars +
         fmt::format("BT /F 10 Tf 86.88 {} Td (hope) Tj 0 -60 Td (hope and more) Tj ET", base));
    EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Center) << base;
  }
  // They may be nearly as wide.
  open(bars + "BT /F 10 Tf 61.86 290 Td (1234567890123) Tj 0 -60 Td (hope and more) Tj ET");
  // Thirteen digits are 72.3 points wide, and the bars 76. The number begins less than 2 points
  // inside of them, but around the same middle.
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Center);
}

// The exponent is drawn smaller and higher, with a blank before it that could end a row. When the
// longer line is broken, "s" has to take its "-1" along.
TEST_F(EditPage, ExponentsStayWithTheirUnit) {
  // With a blank in front of them.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April at 9 m s) Tj /F 6 Tf 4 Ts "
      "( -1) Tj /F 10 Tf 0 Ts T* (and the clocks were striking thirteen then) Tj ET");
  std::string text = texts->texts()[0].text;
  text.insert(text.find("cold"), "er ");
  const auto set = rows({.new_text = text});
  ASSERT_GT(set.size(), 1u);
  EXPECT_THAT(set[1], ::testing::HasSubstr(" s -1 "));
}

// "7.2." looks like the start of an item, which would stand at the left. But both lines end at
// 253.95, and they are one title at the right.
TEST_F(EditPage, ANumberedTitleAtTheRightStaysThere) {
  open("BT /F 10 Tf 150 300 Td (7.2. Old garden houses) Tj 72.82 -12 Td (garden) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Right);
  // Also where the title of the chapter before stands at the left.
  open("BT /F 10 Tf 20 300 Td (6.4. The file) Tj 168.83 0 Td (6.6. The packages) Tj ET");
  // The other title on this line stands at the left margin. The second one is judged by itself and
  // ends at the right.
  EXPECT_EQ(texts->texts().at(1).alignment, Alignment::Right);
}

// The five numbers are 19.5 wide and end at 95, five points before the wall of their cell. Their
// equal left edge, and the text far below that begins there as well, must not turn them to the
// left.
TEST_F(EditPage, EqualNumbersStayAtTheEndOfTheirCells) {
  std::string content = "1 w 20 100 m 20 350 l 100 100 m 100 350 l S BT /F 10 Tf 75.5 320 Td ";
  for (int i = 0; i < 5; ++i) content += "(0.05) Tj 0 -12 Td ";
  open(content + "ET BT /F 10 Tf 75.5 60 Td (A text that begins there by accident) Tj ET");
  for (size_t i = 0; i < 5; ++i) EXPECT_EQ(texts->texts().at(i).alignment, Alignment::Right);
}

// When none of the old words is left, what was special about them goes, too: the gap of 11 points
// between two entries, and the font of a name.
TEST_F(EditPage, AnotherTextHasNoGapsNorNamesOfTheOldOne) {
  open("BT /F 10 Tf 20 300 Td [(Author: Somebody) -1100 (Date: May)] TJ ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  const auto row = need(texts->set({.new_text = "Quite another line of words for it"})).rows.at(0);
  // A plain blank is 2.8 wide, so no gap of the new line may come near the old one.
  for (size_t i = 1; i < row.letters.size(); ++i)
    EXPECT_LT(row.letters[i].x - row.letters[i - 1].right, 4);

  open(
      "BT /F 10 Tf 20 300 Td (Write into ) Tj /M 10 Tf (/usr/share/doc ) Tj /F 10 Tf (now.) Tj ET");
  const auto drawn = need(texts->set({.new_text = "Two or three new words"})).rows.at(0).drawn;
  // The old text is mostly in Helvetica with a path in a typewriter font. The new words take the
  // font of the text and not that of the name.
  EXPECT_EQ(drawn.at(0).font->name(), "Helvetica");
}

// The first line is longer than the others only because its last word cannot be divided. The lines
// below show the real column, and the new words have to keep to it and not to the end of the old
// long word.
TEST_F(EditPage, AWordThatGoesTooFarMakesNoColumn) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (See the long name /usr/share/doc/of/the/package/readme) Tj T* "
      "(for more of the same.) Tj 0 -20 Td (Others end where the column does.) Tj 0 -20 Td (Others "
      "end where "
      "the column does.) Tj 0 -20 Td (Others end where the column does.) Tj ET");
  const auto rows =
      need(texts->set({.new_text = "See other words that go on below, as the column ends."})).rows;
  ASSERT_EQ(rows.size(), 2u);
  EXPECT_LT(rows[0].right, 180);
}

// The typed break stands in front of a "the" that ended the first line before. The change has to
// be accepted, as the new line begins where the lines of this paragraph do anyway.
TEST_F(EditPage, ALineMayBeginWhereItBeganBefore) {
  open(paragraph);
  const std::string text = texts->texts().at(0).text;
  std::string broken = text;
  broken.replace(broken.find(" the clocks"), 1, "\n");
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = broken}}), "");
}

// The figures of the second column end at 128, in two lines. "44" is 12 wide and goes to 116,
// while the number in front of it does not move.
TEST_F(EditPage, NumbersOfAProgramKeepTheirColumns) {
  open("BT /M 10 Tf 74 300 Td (6915 44.7) Tj -6 -40 Td (15 7609.19) Tj 0 -40 Td (157609.19) Tj ET");
  EXPECT_EQ(places("6915 44.7", "6915 44"), "74 6915 116 44");
}

// The number in front could make this the first line of a section at the left. The heading is
// 166.7 wide and has its middle at 150, and the lines below it agree.
TEST_F(EditPage, TitlesInTheMiddleMayHaveANumber) {
  open(
      "BT /F 24 Tf 66.63 300 Td (1.1. Description) Tj -7.36 -28 Td (of all houses and) Tj 20.69 "
      "-28 Td (their gardens) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Center);
}

// Each of these changes fits on its page, but something nearby looks as if it were in the way.
// None of them may be refused.
TEST_F(EditPage, WhatHasRoomIsChanged) {
  const struct {
    std::string_view what, content, old, fresh;
  } cases[] = {
      {"two lines of the text end where it does, whatever stands below",
       "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* (It was "
       "a bright cold day in April, and) Tj T* 0 Tw (slipped in.) Tj 0 -24 Td (The house, 7) Tj T* "
       "(The house, 7) Tj T* (The house, 7) Tj T* (The house, 7) Tj T* (The house, 7) Tj T* (The "
       "house, 7) Tj ET",
       "and It", "all It"},
      {"a reference has no columns, although others end there",
       "BT /F 10 Tf 20 300 Td ([2]) Tj 16 0 Td (A. B. Bee and C. D. Dee, 525, 36.) Tj 105.62 -40 "
       "Td (of 12 a.m.) Tj ET",
       "36.", "536."},
      {"a sign over a letter in front of the new word stays there",
       "BT /F 10 Tf 12 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 2.49 Tw "
       "(the clocks were striking thirteen. He) Tj T* 0 Tw (slipped in.) Tj /F 5 Tf 33 30 Td (x) "
       "Tj ET",
       "cold day", "cold month,"},
      {"the frame of the row above reaches into the old text, too",
       "q 200 0 0 20 10 305.5 cm /Im Do Q q 200 0 0 15.5 10 290 cm /Im Do Q BT /F 10 Tf 20 300 "
       "Td (registered) Tj ET",
       "registered", "uid"},
      {"a letter more in a line that is full of words",
       "BT /F 10 Tf 12 TL 20 300 Td -0.6 Tw (It was a bright cold day in April, and) Tj T* (day "
       "was "
       "a bright cold It in April, and) Tj T* 0 Tw (extraordinary householders there.) Tj /D 10 Tf "
       "T* (The clocks were striking thirteen) Tj ET",
       "cold day", "coldt day"},
      {"a dot between a title at the right and the number of the page leads nowhere",
       "BT /F 10 Tf 40 300 Td (It was a bright cold day in April) Tj 142.17 80 Td (The old house "
       "\\267 7) Tj ET",
       "· 7", "· 777"},
      {"all parts of a header at the right go along",
       "BT /F 10 Tf 40 300 Td (It was a bright cold day in April) Tj 129.04 80 Td (The old house) "
       "Tj 73 0 Td (|) Tj 12.4 0 Td (7) Tj ET",
       "old house", "very old house"},
      {"the raised number of the next note is no exponent of this one",
       "BT /F 10 Tf 10 TL 20 300 Td 1.62 Tw (It was a bright cold day in April, and) Tj T* 0 Tw "
       "(the clocks were striking thirteen.) Tj /F 6 Tf 1 -6.4 Td (2) Tj /F 10 Tf 3.6 -3.6 Td "
       "(He slipped in by the door of the house) Tj ET",
       "day", "winter day"},
  };
  for (const auto& it : cases) {
    open(it.content);
    std::string text;
    size_t number = 0;
    // Keeps the words and the index together. Where several texts contain the old words, the last
    // one is taken.
    for (size_t i = 0; i < texts->texts().size(); ++i)
      if (texts->texts()[i].text.contains(it.old)) text = texts->texts()[number = i].text;
    ASSERT_FALSE(text.empty()) << it.what;
    text.replace(text.find(it.old), it.old.size(), it.fresh);
    // Only success is asked for here, not the rows: the refusal itself was the thing to avoid in
    // these cases.
    EXPECT_TRUE(texts->set({.text = number, .new_text = text})) << it.what;
  }
}

}  // namespace
}  // namespace pdf_editor::text_edit
