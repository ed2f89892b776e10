/*
 * Builds small PDF pages from content streams written by hand and checks into which texts, lines
 * and words the editor divides them. A test hands its stream to open, or to open_with where it
 * brings fonts of its own, and then reads texts->texts(), whose entries tell their words, number
 * of lines, lock, alignment and box. Every open puts another page in place of the last one, so
 * expectations have to follow the open that they belong to. Some tests go on to change words
 * through apply, set, rows or places, which shows what a wrong division would do to an edit.
 * KoreanWordsGoOnInTheNextLine needs no page: it hands lines made by hand to ParagraphText and
 * find_divided_korean.
 */
#include "pdf_engine/text_edit/edit_page.h"
#include "pdf_engine/text_edit/korean_words.h"
#include "pdf_engine/text_edit/paragraph_text.h"

namespace pdf_editor::text_edit {
namespace {

// A page is painted in the order of its stream, so a filled rectangle hides what came before it
// and leaves what comes after it on top. Words that are covered must neither be read together with
// those above them nor count as words that are seen. The four pages differ in how much the shape
// covers, in what is written on it, and in whether one can see through it.
TEST_F(EditPage, WordsBelowAFieldAreNotThoseOnTopOfIt) {
  // In Helvetica of size 10, "costs " takes 26.12, so the 100 stands from 46.12 to 62.8. The white
  // rectangle goes from 45 to 62.5 and the new number begins at 45.6. That covers the old digits
  // and leaves the words at both sides of them as they are, which is why the 999 can be read as
  // part of their sentence.
  const std::string old = "BT /F 10 Tf 20 300 Td (costs 100 euro) Tj ET ",
                    on_top = " 45 297 17.5 11 re f 0 g BT /F 10 Tf 45.6 300 Td (999) Tj ET";
  open(old + "1 g" + on_top);
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[0].text, "costs 999 euro");
  // The covered 100 stays in the list as a text of its own. Whoever goes through the list can
  // therefore meet words that nobody sees, and has to look at the lock to tell them from the
  // others.
  EXPECT_EQ(texts->texts()[1].lock, EditablePage::Text::Lock::Hidden);
  // Words that move on to the field are seen there.
  EXPECT_EQ(apply(ChangeText{key(), "costs 999 euro", {.new_text = "It costs 999 euro"}}), "");
  // The same letters above and below.
  open(old + "1 g 18 297 90 11 re f 0 g BT /F 10 Tf 20 300 Td (costs 200 euro) Tj ET");
  // Both sentences start at the same place and differ in one digit, with the white ground from 18
  // to 108 between them. Asking for index 1 needs two texts, so this fails when letters that agree
  // in place and shape are taken for one drawing.
  EXPECT_EQ(texts->texts().at(1).text, "costs 200 euro");
  // A bar at the side that leaves some letters.
  open(old + "1 g 10 297 25 11 re f");
  // From 10 to 35 the bar covers the beginning of a sentence that starts at 20. Most of it is
  // still seen, and then it stays whole: the letters below the bar are not cut off from the rest.
  EXPECT_EQ(texts->texts().at(0).text, "costs 100 euro");
  // A marker that is seen through.
  open(old + "q /P gs 1 1 0 rg 18 297 90 11 re f Q");
  // Place and size are those of the white ground on the page before, 18 to 108, and still nothing
  // is locked. The colour and the graphics state /P are what differs, so a rule that looked at the
  // box of a shape alone would fail here.
  EXPECT_EQ(texts->texts().at(0).lock, EditablePage::Text::Lock::None);
}

// A number with stops at the start of a line is the usual sign of an item in a list. Here it is a
// reference that the end of the line has parted from its word, and the paragraph has to go on
// through it.
TEST_F(EditPage, ANumberInASentenceBeginsNoItem) {
  // Both lines begin at 20 and are 12 apart, so the places say nothing about a new item. The words
  // have to tell: the line above ends with "section", without a stop, and what follows can only be
  // its number.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day, as told in section) Tj T* "
      "(4.11.  The clocks were striking thirteen.) Tj ET");
  // With "very" added, the paragraph is set anew. One row must then hold the number right behind
  // "section", which cannot be when the number is kept at the start of a line as that of an item
  // would be. The page has two blanks behind "4.11." and the new text has one; the row has to show
  // the one.
  EXPECT_THAT(rows({.new_text = "It was a very bright cold day, as told in section 4.11. The "
                                "clocks were striking thirteen."}),
              ::testing::Contains(::testing::HasSubstr("section 4.11. ")));
}

// The line ends with a stop, which would often end a sentence and let a number below it begin
// something new. Behind "art." the stop belongs to the abbreviation, so "441-10" goes on with it
// and the two lines are joined by a blank, not by a line break.
TEST_F(EditPage, ANumberBehindAnAbbreviationGoesOn) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Whoever pays late owes us interest, as said in art.) Tj "
      "T* (441-10 of the law of trade.) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text,
            "Whoever pays late owes us interest, as said in art. 441-10 of the law of trade.");
}

TEST_F(EditPage, AFullLineEndsAtTheFrameThatItTouches) {
  // The first line has 19 signs. At 6 for each it goes from 20 to 134, the frame begins at 134.2
  // and the remark at 134.4. The gap between the two texts is 0.4, far less than a blank, so what
  // parts them is the edge of the frame that runs through it.
  open(
      "BT /M 10 Tf 12 TL 20 300 Td (A line that is full) Tj T* (and one more below.) Tj ET "
      "0.2 w 134.2 270 80 50 re S BT /F 10 Tf 134.4 300 Td (Remark) Tj ET");
  // Looking for a text that is exactly "Remark" is enough here: if the full line ran on into the
  // frame, the word would be found only as a part of a longer text. How the two lines at the left
  // are divided is left open.
  EXPECT_NE(std::ranges::find(texts->texts(), "Remark", &EditablePage::Text::text),
            texts->texts().end());
}

// Two columns whose lines share their base lines are easily read straight across. The lines at the
// left are of different lengths, so the gap before the right column changes from row to row and is
// narrow at the longest ones. What stays the same is the left edge of each column, at 15 and at
// 152.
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
  // Each turn writes one row, first its left half and then its right one, as programs do that draw
  // line by line. The order of drawing therefore mixes the columns and cannot be used to part
  // them. {0} is the base line and is used for both halves; with seven rows it goes from 300 down
  // to 228.
  for (size_t i = 0; i < std::size(left); ++i)
    content += fmt::format("1 0 0 1 15 {0} Tm ({1}) Tj 1 0 0 1 152 {0} Tm ({2}) Tj ", 300 - 12 * i,
                           left[i], right[i]);
  open(content + "ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  // The first 30 letters reach past the end of the first line, which has 26 in the left column and
  // 24 in the right one. So the comparison also proves that the second line is that of the same
  // column, and that a blank joins the two.
  EXPECT_EQ(texts->texts()[0].text.substr(0, 30), "The house is open on every day");
  EXPECT_EQ(texts->texts()[1].text.substr(0, 30), "Members pay nothing, but they ");
}

// An edit can bring the words of a cell close to those of the next one. The page is read again
// after the change, and a reader that goes by gaps alone could then take both cells for one text,
// so that the next edit would move them together.
TEST_F(EditPage, ACellThatGrewStaysOne) {
  // In Helvetica "Kelt: 02" takes 33.91 and ends at 53.91, 44.09 before the other cell at 98.
  // "Amsterdam: 02" takes 67.8 and ends at 87.8, which leaves 10.2. Both cells have to be there
  // before and after, although the gap is less than a quarter of what it was.
  open("BT /F 10 Tf 20 300 Td (Kelt: 02) Tj 78 0 Td (Done: 27) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "Kelt: 02", {.new_text = "Amsterdam: 02"}}), "");
  EXPECT_EQ(texts->texts().size(), 2u);
  // Both drawn at once.
  open("BT /F 10 Tf 20 300 Td [(Kelt: 02) -4409 (Done: 27)] TJ ET");
  // A single TJ draws both cells this time. Its -4409 is in thousandths of the size and moves
  // 44.09 to the right, so the letters stand where they stood on the page before. The edit must
  // keep "Done: 27" apart even though no operator of its own places it.
  EXPECT_EQ(apply(ChangeText{key(), "Kelt: 02", {.new_text = "Amsterdam: 02"}}), "");
  EXPECT_EQ(texts->texts().size(), 2u);
}

// A text that was given one more sentence can grow down to the next one. The lines of both then
// stand closer than either text has them, and the reader must still find the place where the one
// ends.
TEST_F(EditPage, ATextWrittenOverTheNextOneLeavesItWhole) {
  // With 13.2 between lines, the first text stands at 300, 286.8 and 273.6. The second begins at
  // 265.8, only 7.8 below, and goes on at 252.6 and 239.4. Letters of size 10 on lines that are
  // 7.8 apart nearly touch, so the small step is the sign that another text begins and no sign of
  // a closer bond.
  open(
      "BT /F 10 Tf 13.2 TL 20 300 Td (The house is open on every day of the week, and on) Tj "
      "T* (Saturdays it stays open for those who come late. We) Tj "
      "T* (have added this sentence.) Tj "
      "1 0 0 1 20 265.8 Tm (Members pay nothing, but they bring a book each year.) Tj "
      "T* (Guests are welcome when they ask at the door and stay) Tj T* (until the evening.) Tj "
      "ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  // The end of the first text is what matters: it must have its short third line and nothing of
  // the members below it. The text is printed on failure because its end alone would not show what
  // was joined.
  EXPECT_TRUE(texts->texts()[0].text.ends_with("added this sentence.")) << texts->texts()[0].text;
}

// Dragging can leave two texts almost on the same base line. Their letters then lie among each
// other, and sorting them by place alone would mix the words. Each case draws such a pair and
// tells both texts as they have to come out.
TEST_F(EditPage, ATextDraggedOverAnotherStaysOne) {
  // The two lines stand at 300 and 286.8, as the leading of 13.2 is set in front of each case. The
  // other text of that case is drawn at 298, so it is 2 below the first line and well above the
  // second one.
  const std::string guests =
      "1 0 0 1 20 300 Tm (Guests are welcome when they ask at the door and stay) Tj "
      "T* (until the evening.) Tj ";
  // \225 is octal for the bullet, with its backslash doubled for C++. The Td behind a Tm counts
  // from the place that the Tm set, so the words begin at 28. Both items have their bullet at 20
  // and differ by 1 in height, which leaves the order of drawing to tell which bullet has which
  // words.
  const std::string items =
      "1 0 0 1 20 300 Tm (\\225) Tj 8 0 Td (Pick up the keys) Tj "
      "1 0 0 1 20 299 Tm (\\225) Tj 8 0 Td (Close all windows) Tj ";
  const struct {
    std::string content;
    std::vector<std::string> texts;
  } cases[] = {
      {"1 0 0 1 20 298 Tm (Dear members of our house,) Tj " + guests,
       {"Dear members of our house,",
        "Guests are welcome when they ask at the door and stay until the evening."}},
      {items, {"• Pick up the keys", "• Close all windows"}},
      {"1 0 0 1 20 300 Tm (\\225) Tj 12 0 Td (Pick up the keys) Tj "
       "1 0 0 1 27 299 Tm (Close all windows) Tj",
       {"• Pick up the keys", "Close all windows"}},
  };
  for (const auto& it : cases) {
    open("BT /F 10 Tf 13.2 TL " + it.content + " ET");
    std::vector<std::string> all;
    for (const auto& text : texts->texts()) all.push_back(text.text);
    // The order is left open, as two texts at nearly the same height have no natural first one.
    // Their number is not: a text too many fails as well as a missing one, so a bullet that was
    // left alone would be noticed.
    EXPECT_THAT(all, testing::UnorderedElementsAreArray(it.texts));
  }
}

// Two words at one place can be two things or one. Different words have to stay whole, even where
// some of their letters are the same and meet, while a word drawn twice to make it look bold
// counts once.
TEST_F(EditPage, WordsOverEachOtherKeepLettersThatMeet) {
  // Td counts from the start of the line and not from the end of the letters that were drawn, so
  // "0 0 Td" puts "between" right over "garden", and 16 over 17. In the numbers the digit 1 lies
  // exactly on its double; if it were dropped as drawn twice, one of them would read as a 6 or a 7
  // alone.
  open("BT /F 10 Tf 20 300 Td (garden) Tj 0 0 Td (between) Tj 0 -50 Td (17) Tj 0 0 Td (16) Tj ET");
  std::set<std::string> words;
  for (const auto& text : texts->texts()) words.insert(text.text);
  EXPECT_EQ(words, (std::set<std::string>{"garden", "between", "17", "16"}));
  // The second "bold" is 0.3 further to the right, a shift that thickens the strokes and nothing
  // else. Were both kept, an edit of one would leave the old word standing below the new one.
  open("BT /F 10 Tf 20 300 Td (bold) Tj 0.3 0 Td (bold) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u) << "the same word twice is one";
  EXPECT_EQ(texts->texts()[0].text, "bold");
}

// The closing line was moved up until it stands closer to the paragraph than the lines in it. With
// 13.2 TL the paragraph ends at 273.6 and "With kind regards" is at 263.4, a step of 10.2. A line
// that is nearer than usual must not be taken for a further line of the paragraph.
TEST_F(EditPage, ATextMovedRightBelowAnotherIsNoPartOfIt) {
  open(
      "BT /F 10 Tf 13.2 TL 20 300 Td (Members pay nothing, but they bring a book each year.) Tj "
      "T* (Guests are welcome when they ask at the door and stay) Tj T* (until the evening.) Tj "
      "1 0 0 1 20 263.4 Tm (With kind regards) Tj ET");
  EXPECT_EQ(texts->texts().size(), 2u);
}

// Word spacing stretches some lines of the left column, and the gaps in them grow as wide as one
// between columns. They must not split these lines, and the real column at 190 must not be joined
// to them either.
TEST_F(EditPage, StretchedLinesStayWholeBesideAnotherColumn) {
  // A blank of 2.78 with 6.4 Tw becomes 9.18 wide in the first and third line, while the second
  // and the last ones have none of it. Tw stays in force until it is set again, so the 0 Tw in
  // front of the ragged lines and the 3 Tw in front of the right column are needed to give each
  // its own blanks.
  open(
      "BT /F 10 Tf 12 TL 6.4 Tw 20 300 Td (The yearly rent is now x) Tj "
      "0 Tw T* (for rooms and 210 for their heat,) Tj 6.4 Tw T* (The rent yearly is now x) Tj "
      "0 Tw T* (as long as nobody has asked for) Tj T* (more than that.) Tj "
      "3 Tw 1 0 0 1 190 300 Tm (No one is to pay) Tj T* (more than that, or) Tj "
      "T* (less.) Tj ET");
  EXPECT_EQ(texts->texts().size(), 2u);
}

// "Many" and " thanks," are two pieces with a small extra gap, right above the name of a company
// with two words. Seen together, the gaps of these two short lines could pass for a narrow gutter,
// and an edit would then set the halves as columns.
TEST_F(EditPage, TheEndOfALetterIsNoColumn) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Please find below what each of them costs. Please pay) Tj "
      "T* (within a month.) Tj 1 0 0 1 20 260 Tm [(Many) -60 ( thanks,)] TJ T* (Azure Interior) Tj "
      "ET");
  // The text at index 1 is the closing one, and its second word is changed. Each row is told by
  // where it begins and what it says. The height is counted from the top here: 400 - 260 = 140 and
  // 400 - 248 = 152, so both rows stay where they were and "Hardware" follows "Azure" on its own
  // line.
  EXPECT_THAT(rows({.text = 1, .new_text = "Many thanks,\nAzure Hardware"}),
              ElementsAre("20 140 Many thanks,", "20 152 Azure Hardware"));
}

// Four kinds of neighbours share one page: labels at the left of a paragraph, the paragraph, two
// lines of a program and two short lines that look like entries. The whole list is compared, so a
// rule that helps one kind and harms another is noticed.
TEST_F(EditPage, LabelsProgramsAndShortLinesStayApart) {
  // The labels are set to the right: 5 signs of 4.8 from 27.2 and 8 signs from 12.8 both end at
  // 51.2. That is 3.8 before the paragraph at 55, little more than a blank, and their base lines
  // are those of its first two lines. In the stream four backslashes are two for the PDF and one
  // on the page.
  open(
      "BT /M 8 Tf 1 0 0 1 27.2 360 Tm (\\\\name) Tj 1 0 0 1 12.8 348 Tm (\\\\surname) Tj "
      "/F 10 Tf 12 TL 1 0 0 1 55 360 Tm (What people call somebody who has been) Tj "
      "T* (known for a long time by most of the) Tj T* (others around, and also by many other) Tj "
      "T* (people.) Tj "
      "/M 8 Tf 10 TL 1 0 0 1 55 280 Tm (name = names[first] + rest;) Tj T* (all = name;) Tj "
      "/F 10 Tf 12 TL 1 0 0 1 55 200 Tm (First use: one) Tj T* (Second use: two) Tj ET");
  std::vector<std::string> all;
  for (const auto& text : texts->texts()) all.push_back(text.text);
  // Lines of a program are texts of their own, but the two "use" lines stay in one text with a
  // line break between them. Both ways keep the lines from flowing into each other when they are
  // edited; which of them is expected differs with the kind of text.
  EXPECT_THAT(all,
              ::testing::UnorderedElementsAre(
                  "\\name", "\\surname",
                  "What people call somebody who has been known for a long time by most of the "
                  "others around, and also by many other people.",
                  "name = names[first] + rest;", "all = name;", "First use: one\nSecond use: two"));
}

// Numbers at the right of a cell come close to the words at the left of the next one. "47" begins
// at 88.88 and is 11.12 wide, so it ends at 100, and "Day" begins at 105.6. The same edges return
// in the next row, where "5" ends at 100 and "95" begins at 105.6, and that is what shows the
// columns.
TEST_F(EditPage, CellsThatAreNearlyFullAreTextsOfTheirOwn) {
  // Each at the right of its cell, and the next one at the left of its own.
  open(
      "BT /F 10 Tf 1 0 0 1 20 380 Tm (All of it) Tj 1 0 0 1 88.88 380 Tm (47) Tj "
      "1 0 0 1 105.6 380 Tm (Day) Tj 1 0 0 1 20 350 Tm (Some) Tj 1 0 0 1 94.44 350 Tm (5) Tj "
      "1 0 0 1 105.6 350 Tm (95) Tj 1 0 0 1 20 320 Tm (A word and more words) Tj ET");
  std::set<std::string> words;
  for (const auto& text : texts->texts()) words.insert(text.text);
  // A gap of 5.6 would be two blanks in a sentence, so the pair tends to be read as "47 Day". Just
  // these two cells are asked for; the rest of the page is there to give the columns their edges,
  // and its division may change.
  EXPECT_TRUE(words.contains("47") && words.contains("Day")) << words.size();
}

// Lines that end with the same words begin at the same place, too. Every second line here is "and
// old" at 137.2, which looks like a common left edge, though the texts are set to the right.
TEST_F(EditPage, TextsAtTheRightStandThereWhenTheyEndWithTheSameWords) {
  // In Helvetica "Big" takes 14.45 from 155.55, "Small" 25 from 145, "House" 28.9 from 141.1 and
  // "and old" 32.8 from 137.2. Each of them ends at 170. The lines of a pair are 12 apart and the
  // pairs 40, which gives three texts.
  open(
      "BT /F 10 Tf 1 0 0 1 155.55 380 Tm (Big) Tj 1 0 0 1 137.2 368 Tm (and old) Tj "
      "1 0 0 1 145 340 Tm (Small) Tj 1 0 0 1 137.2 328 Tm (and old) Tj "
      "1 0 0 1 141.1 300 Tm (House) Tj 1 0 0 1 137.2 288 Tm (and old) Tj ET");
  ASSERT_EQ(texts->texts().size(), 3u);
  // With a wrong alignment an edited line would keep its left edge and run over or fall short of
  // 170. All three are checked, since the repeated words could mislead any of them.
  for (const auto& text : texts->texts()) EXPECT_EQ(text.alignment, Alignment::Right) << text.text;
}

// In letters of one width the text of an item often hangs behind its number: "1. " is three signs
// of 6, so the further lines begin at 20 + 18 = 38. These lines are prose in a font that programs
// use as well, and have to be joined like prose.
TEST_F(EditPage, ItemsInTypewriterLettersGoOnBehindTheirNumber) {
  // The six lines follow at 11 each, from 380 down to 325, with no wider gap between the items.
  // Where the second one begins can be seen from its number and from the return to 20, not from
  // the distance.
  open(
      "BT /M 10 Tf 11 TL 1 0 0 1 20 380 Tm (1. Please send the copy back to) Tj "
      "1 0 0 1 38 369 Tm (within a week. Ask us if you) Tj T* (want to.) Tj "
      "1 0 0 1 20 347 Tm (2. All of our members order) Tj 1 0 0 1 38 336 Tm (by letter, but some "
      "still) Tj "
      "T* (prefer to call.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[0].text,
            "1. Please send the copy back to within a week. Ask us if you want to.");
}

// Short entries stand below each other like the lines of a paragraph but do not go on from one to
// the next. Three pages show them as names with their kinds, as rows of numbers and as a program
// in a font of mixed widths. Joining any of them would let an edit pull the next entry up.
TEST_F(EditPage, EntriesBelowEachOtherAreNoParagraph) {
  open(
      "BT /F 10 Tf 12 TL 1 0 0 1 20 380 Tm (linegrey) Tj T* (linethickness) Tj T* (magnify) Tj "
      "1 0 0 1 160 380 Tm (a name,) Tj T* (another name,) Tj T* (a number;) Tj T* (and a date) Tj "
      // Their bullets are something else to their font, and stand apart.
      "1 0 0 1 20 320 Tm (^) Tj 1 0 0 1 34 320 Tm (A very long item of a list) Tj "
      "1 0 0 1 20 302 Tm (^) Tj 1 0 0 1 34 302 Tm (and another that is as long) Tj "
      "1 0 0 1 20 284 Tm (^) Tj 1 0 0 1 34 284 Tm (and one more) Tj ET");
  // The first page has two columns with 12 between their rows, and three items with 18 between
  // theirs. One line for each text is all that is asked for, so a bullet may be read with its item
  // or alone.
  for (const auto& text : texts->texts()) EXPECT_EQ(text.lines, 1u) << text.text;
  open("BT /M 10 Tf 12 TL 20 300 Td (0 1.000 1.024) Tj T* (1 0.539 0.716) Tj ET");
  // "1.024 1" would be the end of one row run into the start of the next. A line break between
  // them passes, as does a text for each row; a blank does not.
  for (const auto& text : texts->texts())
    EXPECT_EQ(text.text.find("1.024 1"), std::string::npos) << "the rows of a table";
  // Tc adds space behind each letter, 0.4, 2 or 1.2 here, and "second" is in the same line as
  // "till" with another amount. Such spacing gives proportional letters the widths of a
  // typewriter. The first line must still come out as one text, in spite of its three pieces, and
  // each further line as one of its own.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td 1 Tw 0.4 Tc (Power ) Tj 2 Tc (till) Tj 0.4 Tc ( second) Tj T* "
      "0 Tw 2 Tc (rline 8 0) Tj T* 1.2 Tc (rmove 4 2) Tj T* (rmove 2 1) Tj ET");
  EXPECT_EQ(texts->texts().size(), 4u) << "a program whose words are as wide as in another font";
}

// Each entry has a date in another font and a first line beside it, at 67, while its second line
// goes back to 20, below the date. By its place the date could be a cell of its own and the second
// line another paragraph; both belong to the entry.
TEST_F(EditPage, EntriesOfALogGoOnBelowTheirDates) {
  std::string log = "BT 20 380 Td ";
  // One turn goes 47 to the right and back again, and 12 and then 24 down, so the next date is at
  // 20 again and 36 lower: 380, 344, 308 and 272. The month is written behind a fixed 0, which is
  // right for months of one digit. The 0 Tw at the start ends the stretching of the entry before.
  for (int month = 1; month < 5; ++month)
    log += fmt::format(
        "/D 10 Tf 0 Tw (1999-0{}) Tj /F 10 Tf 47 0 Td (It was a bright cold day in April, and the "
        "clock) "
        "Tj -47 -12 Td 2.9378 Tw (struck thirteen times, all of them as loud as before) Tj 0 -24 "
        "Td ",
        month);
  open(log + "ET");
  // Four texts for four entries means that no date, first line or second line stands alone. A date
  // that was cut off would make more, and two entries run together fewer.
  EXPECT_EQ(texts->texts().size(), 4u);
}

// The star was drawn after the whole line and raised by 3.6. "Petra Able" takes 46.69 and ends at
// 66.69; the star is at 67, so it lies over the comma. By place alone it would come behind the
// comma or be lost between the two. It is a note to the name and has to be read in front.
TEST_F(EditPage, TheStarOfANoteStandsOverTheCommaBehindItsName) {
  open("BT /F 10 Tf 20 300 Td (Petra Able, and others) Tj /F 7 Tf 47 3.6 Td (*) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text, "Petra Able*, and others");
}

// The keys are in a font of their own and the explanations stand behind them, but not in a column:
// the first begins at 68 and the second at 56. So there are no cells, and the lines make up one
// text with a break where a new key begins.
TEST_F(EditPage, EachKeyBeginsItsExplanation) {
  open(
      "BT /M 8 Tf 20 300 Td (C-h key) Tj /F 10 Tf 48 0 Td (tell what this key does and how) Tj /M "
      "8 "
      "Tf -48 -12 Td (C-h b) Tj /F 10 Tf 36 0 Td (list all of the keys that are here) Tj -36 -12 "
      "Td (there) Tj ET");
  // The break stands before "C-h b" because that line starts with a key. "there" begins at the
  // same 20 without one and is the rest of the second explanation, so a blank joins it.
  EXPECT_EQ(texts->texts().at(0).text,
            "C-h key tell what this key does and how\nC-h b list all of the keys that are here "
            "there");
}

// A margin with the numbers of lines gives each line a neighbour at the left, as in the rows of a
// table. The sentence must be joined over two of these rows all the same.
TEST_F(EditPage, NumbersOfLinesMakeNoCellsOfThem) {
  // The numbers stand at 320, 300, 288 and 268, and so do the lines at the right. The second line
  // of the sentence begins at 51.12, which is 40 and the 11.12 that "1. " takes: it hangs behind
  // the number of its item. The -11.12 goes back to 40 for "House".
  open(
      "BT /M 8 Tf 10 320 Td (5) Tj 0 -20 Td (6) Tj 0 -12 Td (7) Tj 0 -20 Td (8) Tj /F 10 Tf 30 52 "
      "Td (Time) Tj 0 -20 Td (1. It was a bright cold day in April, and the) Tj 11.12 -12 Td "
      "(clocks "
      "struck.) Tj -11.12 -20 Td (House) Tj ET");
  EXPECT_NE(std::ranges::find(texts->texts(),
                              "1. It was a bright cold day in April, and the clocks struck.",
                              &EditablePage::Text::text),
            texts->texts().end());
}

// The frame goes from 16 to 82 and the lines in it are names, one of them with underscores. Its
// width is close to that of the longer name, so it looks as if "user" had been moved down for want
// of room. A name is not continued by another one, and the two keep their line break.
TEST_F(EditPage, NamesInATableOfADiagramStayApart) {
  open("16 280 66 32 re S BT /F 10 Tf 12 TL 20 300 Td (user_map_id) Tj T* (user) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text, "user_map_id\nuser");
}

// When even the last line of a paragraph is full, its end cannot be seen from its length. The
// lines also start with words that other lines start with, as entries of a list do. What is left
// to tell the paragraphs is the indent of their first lines.
TEST_F(EditPage, ParagraphsWhoseLastLinesAreFullAreNoEntries) {
  // With the same letters in all lines, and an indent as wide as "by ".
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (The house and two gardens by the water) Tj T* (and two gardens "
      "by the house the water) Tj T* (by the water the house and two gardens.) Tj 13.34 -12 Td "
      "(Two gardens and the house the water) Tj -13.34 -12 Td (the water by the house and two "
      "gardens) Tj T* (two gardens by the water and the house.) Tj 13.34 -12 Td (The water and the "
      "house two gardens) Tj -13.34 -12 Td (two gardens and the house by the water) Tj T* (the "
      "house by the water and two gardens.) Tj ET");
  // Nine lines follow each other at 12, and the fourth and the seventh begin at 33.34 instead of
  // 20. That makes three texts of three lines each. The indent of 13.34 is just what "by " takes
  // in Helvetica, so it could be mistaken for room that a short word left.
  ASSERT_EQ(texts->texts().size(), 3u);
  for (const auto& text : texts->texts()) EXPECT_EQ(text.lines, 3u) << text.text;
  // One word over and over begins each line by accident.
  open(
      "BT /F 10 Tf 56 300 Td (It was a bright cold day in April, and) Tj -36 -12 Td (blah blah "
      "blah blah blah blah blah blah) Tj 0 -12 Td (blah blah blah blah) Tj ET");
  // The second and third line both begin with "blah", which is also how entries of one kind look.
  // Since the word comes over and over within the lines, too, it is no label, and no break may be
  // put between them.
  EXPECT_FALSE(texts->texts().at(0).text.contains('\n'));
}

// The paragraph below the list begins at 32, only 1 to the left of the bullets at 33, and goes on
// at 20. Its indent must not make it a further item, nor may its later lines be cut off because
// they begin further left than the list.
TEST_F(EditPage, ParagraphsGoOnBelowAList) {
  open(
      "BT /F 10 Tf 12 TL 33 300 Td (\\225 an item) Tj T* (\\225 another one) Tj -1 -12 Td (The "
      "house and two gardens by the) Tj -12 -12 Td (water and two gardens by the house) Tj T* (and "
      "the house by the water.) Tj 12 -12 Td (The water and the house and two) Tj -12 -12 Td "
      "(gardens by the house.) Tj ET");
  std::vector<size_t> lines;
  for (const auto& text : texts->texts()) lines.push_back(text.lines);
  // In this order come the two items, the first paragraph with its lines at 32, 20 and 20, and the
  // second one with lines at 32 and 20. All lines are 12 apart, so the counts also show that the
  // second indent begins a paragraph.
  EXPECT_EQ(lines, (std::vector<size_t>{1, 1, 3, 2}));
}

// Short pages, each for one way in which texts can be parted or joined. Many stand close to
// another case that goes the other way, so a rule that is loosened for one of them is held back by
// its neighbour. A change to the reader has to pass the whole table; a new case should be as small
// as these and differ from the nearest old one in the one thing that matters.
TEST_F(EditPage, RowsAndItemsAreTextsOfTheirOwn) {
  // In the streams Tm sets a place, Td moves from the start of the last line and T* goes down by
  // the TL in force. Numbers in a TJ are thousandths of the size, and negative ones widen the gap.
  // Brackets that belong to the words, octal codes and line breaks in them carry a doubled
  // backslash, one for C++ and one for the PDF. Strings between < and > give the codes of the
  // letters in hexadecimal digits.
  const struct {
    // An example for how close two cases are: "9999" takes 22.24 and ends at 42.24, and -450 moves
    // 4.5 on, so "a year" begins at 46.74. Where a line of a table stands at 45.5, in the gap, "a
    // year" is a text of its own. Where a frame from 45 to 75 surrounds the same words, "9999 a
    // year" stays one. The letters have not moved; it is what was drawn around them that decides.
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
      {"a full line of a word processor, stretched at both sides of its blanks",
       "BT /F 10 Tf 20 300 Td [(Gardens) -900 ( ) -900 (in) -900 ( ) -900 (1984.)] TJ ET",
       "Gardens in 1984."},
      {"a full line of a few words, some of which stand a little closer to their blanks",
       "BT /F 10 Tf 20 300 Td (he ) Tj 41.34 0 Td (all ) Tj 39.8 0 Td (thirteen ) Tj 63.37 0 Td "
       "(us) Tj -144.51 -12 Td (nobody river letters thirteen garden) Tj 0 -12 Td (and more.) Tj "
       "ET",
       "he all thirteen us nobody river letters thirteen garden and more."},
      {"sentences below each other, in letters without case",
       "BT /C 10 Tf 15 TL 20 300 Td "
       "<C704C6D0D68CB2940020B0B4B144B3C40020C608C0B0ACFC0020C0ACC5C50020ACC4D68DC7440020C2B9C778D5"
       "88B2E4002E> Tj T* "
       "<AD82C7400020B0A0C528C5D0B3C40020AC1CB9C9C2DDC5D0B2940020C0ACB78CC7740020B9CEC7740020C654B2"
       "E4002E> Tj T* "
       "<C790C138D55C0020B0B4C6A9C7400020C0ACBB34C2E4B85C0020BB38C758D5740020C8FCC2EDC2DCC624002E> "
       "Tj T* <AC10C0ACD569B2C8B2E4> Tj ET",
       "위원회는 내년도 예산과 사업 계획을 승인했다."},
      {"two short columns, written one after the other",
       "BT /F 10 Tf 20 300 Td (The house has a garden, and all) Tj 0 -12 Td (of its trees are "
       "older "
       "than it) Tj 1 0 0 1 181 300 Tm (Nobody saw the letters) Tj ET",
       "The house has a garden, and all of its trees are older than it"},
      {"boxes side by side, whose lines all begin in upper case",
       "20 254 80 60 re 110 254 80 60 re 200 254 80 60 re S BT /F 10 Tf 12 TL 24 300 Td (All the "
       "Clocks) Tj T* (Struck Thirteen) Tj T* (Times in April) Tj T* (Everywhere.) Tj 1 0 0 1 114 "
       "300 Tm (Nobody From) Tj T* (Gardens That) Tj T* (Lie There Saw) Tj T* (Anything.) Tj 1 0 0 "
       "1 204 300 Tm (Others Were) Tj T* (Told by Letters) Tj T* (From London.) Tj ET",
       "Nobody From Gardens That Lie There Saw Anything."},
      {"columns with wide spacing, whose lines stand side by side",
       "BT /F 8 Tf 15 TL 20 300 Td (The house has a garden, and even) Tj T* (each of its trees is "
       "older than many) Tj T* (of all of those who came there in) Tj T* (1984.) Tj 1 0 0 1 170 "
       "300 "
       "Tm (Nobody saw the letters that all) Tj T* (were sent from there, though it is) Tj T* "
       "(said "
       "that some of them came in) Tj T* (winter.) Tj ET",
       "The house has a garden, and even each of its trees is older than many of all of those who "
       "came there in 1984."},
      {"a word in a frame", "45 301 30 14 re S BT /F 10 Tf 20 305 Td [(9999) -450 (a year)] TJ ET",
       "9999 a year"},
      {"cells at the right edge of their columns, one of which goes on below",
       "BT /F 10 Tf 70.11 300 Td (Array) Tj 39.26 0 Td (All of the modes that are availa-) Tj "
       "70.02 -12 Td (ble in the house) Tj -109.28 -38 Td (Array) Tj 117.07 0 Td (Another mode) Tj "
       "-117.07 -50 Td (Array) Tj 134.87 0 Td (The mode) Tj ET",
       "All of the modes that are available in the house"},
      {"a name in a drawing that stands a little higher than the next one",
       "BT /F 10 Tf 20 300 Td (the-first.tex) Tj 60 1 Td (the-second.tex) Tj ET", "the-second.tex"},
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
      {"names of functions beside a text",
       "BT /F 10 Tf 21.6 TL 20 300 Td (get_modified) Tj T* (retrieve_secret) Tj T* "
       "(retrieve_secret_finish) Tj T* (retrieve_secret_sync) Tj 120 57.8 Td (Get the date of it) "
       "Tj 0 -25 Td (The return value is the) Tj 0 -16 Td (number of all) Tj ET",
       "get_modified"},
      {"two sentences with an indent, the first of which fills its line",
       "BT /F 8 Tf 10 TL 20 340 Td (Some words of a text that goes up to its edge, which is near "
       "here, "
       "as all) Tj T* (all the others tell, or nearly so, as ragged lines of a text can do it now, "
       "or) "
       "Tj T* (wherever the next word has no room at the end of one of its lines, and so) Tj T* "
       "(then "
       "go on below as this one does it here, which ends where others do it) Tj T* (and as long.) "
       "Tj "
       "15 -20 Td (The next one has an indent, and it ends in a full line at that very place.) Tj "
       "0 "
       "-10 Td (This is another sentence of it.) Tj ET",
       "The next one has an indent, and it ends in a full line at that very place. This is another "
       "sentence of it."},
      {"a folder at the end of a sentence",
       "BT /F 10 Tf 12 TL 20 300 Td (All of the houses have a garden, and all of them are) Tj T* "
       "(in "
       "one of the folders beside the others, instead of) Tj T* /M 10 Tf (/usr.) Tj ET",
       "All of the houses have a garden, and all of them are in one of the folders beside the "
       "others, instead of /usr."},
      {"labels with a colon",
       "BT /F 10 Tf 12 TL 20 300 Td (Result value: the sum of the arguments) Tj T* (Result type: a "
       "number) Tj ET",
       "Result value: the sum of the arguments\nResult type: a number"},
      {"a colon in brackets that began above",
       "BT /F 10 Tf 12 TL 35 300 Td (Languages: French \\(code: fr\\), Dutch \\(no country;) Tj "
       "-15 -12 "
       "Td (code: nl\\).) Tj ET",
       "Languages: French (code: fr), Dutch (no country; code: nl)."},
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
      {"a sentence whose lines all begin with capitals",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright day in April, at a very old house in town.) "
       "Tj "
       "T* (However, some of the clocks there were striking in) Tj T* (London.) Tj ET",
       "It was a bright day in April, at a very old house in town. However, some of the clocks "
       "there "
       "were striking in London."},
      {"full lines of Hangul that are far apart",
       "BT /C 10 Tf 20 300 Td "
       "<AC00AC00AC000020AC00AC00AC000020AC00AC00AC000020AC00AC00AC000020AC00AC00AC000020AC00AC00AC"
       "00> Tj 0 -21.7 Td <B098B0980020B098B098> Tj ET",
       "가가가 가가가 가가가 가가가 가가가 가가가 나나 나나"},
      {"lines closer than their letters are high, below a gap",
       "BT /F 10 Tf 9.4 TL 20 300 Td (It was a bright cold day in April, and all the) Tj T* "
       "(clocks "
       "were striking thirteen by the big) Tj T* (water.) Tj 0 -15 Td (The house and the two "
       "gardens by the water) Tj T* (were full of clocks, which were striking at) Tj T* (one.) Tj "
       "ET",
       "The house and the two gardens by the water were full of clocks, which were striking at "
       "one."},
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
      {"two lines that differ in their colour",
       "BT 0.5 g /F 10 Tf 12 TL 20 300 Td (The house should be seen under the garden there) Tj 0 g "
       "T* (This should be black) Tj ET",
       "The house should be seen under the garden there\nThis should be black"},
      {"lines whose blanks are all fixed ones",
       "BT /F 10 Tf 12 TL 20 300 Td (It\\240was\\240a\\240bright) Tj T* "
       "(cold\\240day\\240in\\240April,\\240and\\240all\\240the\\240clocks\\240were\\240there,) Tj "
       "T* "
       "(and\\240they\\240were\\240striking) Tj ET",
       "It was a bright\ncold day in April, and all the clocks were there, and they were striking"},
      {"entries among shorter ones",
       "BT /F 6 Tf 7 TL 20 300 Td (Houses) Tj T* (Integer scaling of houses; includes the last "
       "row and column.) Tj T* (New gardens: depth conversion on files in a directory.) Tj T* "
       "(Testing programs in prog:) Tj T* (Open it) Tj ET",
       "Houses\nInteger scaling of houses; includes the last row and column.\nNew gardens: depth "
       "conversion on files in a directory.\nTesting programs in prog:\nOpen it"},
      {"entries behind their years",
       "BT /F 10 Tf 12 TL 20 300 Td (2002) Tj T* (since 2009) Tj 1 0 0 1 100 300 Tm (Award for the "
       "best gardens in 2001) Tj T* (Leader of a group of houses, Town) Tj ET",
       "Award for the best gardens in 2001\nLeader of a group of houses, Town"},
      {"names and what they are, with blanks around the colon",
       "BT /F 10 Tf 12 TL 20 300 Td (a : first matrix of all) Tj T* (b : second matrix of it) Tj "
       "T* "
       "(c : matrix) Tj ET",
       "b : second matrix of it"},
      {"the key of a chart, behind its arrows",
       "10 303 m 16 303 l S 10 289 m 16 289 l S BT /F 10 Tf 14 TL 28 300 Td (calls of the houses) "
       "Tj T* (garden data) Tj ET",
       "calls of the houses\ngarden data"},
      {"an address at the right",
       "BT /F 10 Tf 185.5 300 Td (Houses and Gardens) Tj -18.3 -12 Td (Care of Mr Arthur Garden) "
       "Tj 38.9 -12 Td (4, Garden Street) Tj 26.1 -12 Td (1020 Wien) Tj ET",
       "Houses and Gardens\nCare of Mr Arthur Garden\n4, Garden Street\n1020 Wien"},
      {"an author below a title that is shorter than the lines of the page",
       "BT /F 10 Tf 70.79 300 Td (All of the Houses and their Gardens) Tj 25.02 -12 Td (Arthur "
       "Able, Garden City) Tj -92 -30 Td (The house is open on every day of the week, and the "
       "clocks strike) Tj 3.33 -12 Td (thirteen there on every day of the week, as they do in the "
       "garden) Tj ET",
       "All of the Houses and their Gardens\nArthur Able, Garden City"},
      {"a heading above a column that is narrower than others",
       "BT /F 10 Tf 12 TL 20 300 Td (The old house and garden) Tj T* (The garden is older than all "
       "of the) Tj T* (books in it, and the trees that are) Tj T* (there are older than all of the "
       "garden,) Tj T* (though not as old as the water that) Tj T* (runs below them in the "
       "morning, "
       "and) Tj T* (that nobody has ever seen.) Tj 0 -30 Td (The clocks were striking thirteen on "
       "this day, as on all others) Tj ET",
       "The old house and garden\nThe garden is older than all of the books in it, and the trees "
       "that are there are older than all of the garden, though not as old as the water that runs "
       "below them in the morning, and that nobody has ever seen."},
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
      {"full lines that begin with a name by accident",
       "BT /F 10 Tf 12 TL 1.729 Tw 20 300 Td (Peter: It was a bright cold day in) Tj T* 1.2 Tw "
       "(April: the clocks were striking one) Tj T* 0 Tw (in the morning of that day.) Tj ET",
       "Peter: It was a bright cold day in April: the clocks were striking one in the morning of "
       "that day."},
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
      {"a name with a hyphen in a sentence",
       "BT /F 10 Tf 12 TL 20 340 Td 0.300 Tw (It was a bright cold day, and the clocks were thir-) "
       "Tj T* 1.971 Tw (teen minutes late in all of the modern Garden-) Tj T* 0.720 Tw "
       "(distributions, and on the others, as they were of-) Tj T* 0 Tw (ten before.) Tj 0 -30 Td "
       "(The Garden is a modern distribution.) Tj ET",
       "It was a bright cold day, and the clocks were thirteen minutes late in all of the modern "
       "Garden-distributions, and on the others, as they were often before."},
      {"half of a word that stands before another hyphen, too",
       "BT /F 10 Tf 12 TL 4.209 Tw 20 300 Td (All that is involved in excitation-) Tj T* 6.902 Tw "
       "(contraction, and excitation-things) Tj T* 1.1 Tw (are all of them in it, and others too) "
       "Tj T* 0 Tw (as well.) Tj ET",
       "All that is involved in excitation-contraction, and excitation-things are all of them in "
       "it, and others too as well."},
      {"half of a name that is no syllable",
       "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day, with the minim-) Tj T* (xmp package "
       "and all of the others.) Tj ET",
       "It was a bright cold day, with the minim-xmp package and all of the others."},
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
      {"an entry of a menu, each with a line below it",
       "BT /F 10 Tf 22 TL 20 340 Td (Free Tools) Tj T* (Icon API) Tj T* (vectormaker) Tj T* (Font "
       "Repo) Tj 100 59 Td (Free Tools and) Tj T* (Icon API and) Tj T* (vectormaker and) Tj T* "
       "(Font Repo and) Tj 80 66 Td (Free Tools of) Tj T* (Icon API of) Tj T* (vectormaker of) Tj "
       "T* (Font Repo of) Tj ET 20 336.5 47 .7 re f 20 314.5 40 .7 re f 20 292.5 56 .7 re f 20 "
       "270.5 46 .7 re f",
       "Icon API"},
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
      {"an item behind a letter that stands for its bullet",
       "BT /F 10 Tf 12 TL 20 340 Td (The clocks of all houses in the garden are old \\(as one\\)) "
       "Tj "
       "T* (o All of the lamps in the house burn in the night, as) Tj T* (they did when all of the "
       "town had seen them, house by) Tj T* (house.) Tj ET",
       "The clocks of all houses in the garden are old (as one)\no All of the lamps in the house "
       "burn in the night, as they did when all of the town had seen them, house by house."},
      {"below a rule that was typed",
       "BT /F 10 Tf 12 TL 20 340 Td (~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~) Tj T* (The clocks of "
       "all the houses in the garden of) Tj T* (the old town strike.) Tj ET",
       "The clocks of all the houses in the garden of the old town strike."},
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
      {"references that count on, the first of which fills its line",
       "BT /F 10 Tf 12 TL 20 300 Td ([1] The house in the garden by the river) Tj T* "
       "([2] The mill on the hill, with a door of) Tj T* (old wood) Tj ET",
       "[1] The house in the garden by the river"},
      {"references whose numbers end at one place",
       "BT /F 10 Tf 12 TL 25.6 300 Td ([8] The house in the garden by the) Tj 15 -12 Td (river of "
       "old) Tj -15 -12 Td ([9] The mill on the hill, with a door) Tj 15 -12 Td (of wood) Tj "
       "-20.6 -12 Td ([10] The road.) Tj T* ([11] The garden behind the mill and) Tj 20.6 -12 Td "
       "(its door) Tj ET",
       "[10] The road."},
      {"between a label and a number",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (ab cd) Tj 1 0 0 1 80 300 Tm (the house by the river and) Tj "
       "1 0 0 1 240 300 Tm (32) Tj 1 0 0 1 20 288 Tm (ab ef) Tj 1 0 0 1 80 288 Tm (the road to the "
       "garden, the) Tj 1 0 0 1 240 288 Tm (33) Tj 1 0 0 1 20 276 Tm (ab gh) Tj 1 0 0 1 80 276 Tm "
       "(water of all the mountains) Tj 1 0 0 1 240 276 Tm (35) Tj 1 0 0 1 20 264 Tm (ab ij) Tj "
       "1 0 0 1 80 264 Tm (the letters of the morning) Tj 1 0 0 1 240 264 Tm (36) Tj "
       "1 0 0 1 20 252 Tm (ab kl) Tj 1 0 0 1 80 252 Tm (a number of large answers) Tj "
       "1 0 0 1 240 252 Tm (37) Tj ET",
       "the road to the garden, the"},
      {"a cell that goes on below, written before what stands beside it",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (The first test we) Tj 1 0 0 1 20 288 Tm (ran) Tj "
       "1 0 0 1 120 300 Tm (12) Tj 1 0 0 1 20 274 Tm (Another test) Tj "
       "1 0 0 1 120 274 Tm (14) Tj ET",
       "The first test we ran"},
      {"the last cell of a row, which goes on with an indent",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (12) Tj 1 0 0 1 60 300 Tm (The first test we) Tj "
       "1 0 0 1 70 288 Tm (ran) Tj 1 0 0 1 20 274 Tm (14) Tj 1 0 0 1 60 274 Tm (Another test) Tj "
       "ET",
       "The first test we ran"},
      {"a name that goes on below in the cell of a table",
       "18 282 200 30 re S 80 282 m 80 312 l S BT /F 10 Tf 1 0 0 1 20 300 Tm (Anna of the) Tj "
       "1 0 0 1 20 288 Tm (Mountains) Tj 1 0 0 1 84 300 Tm (12) Tj ET",
       "Anna of the Mountains"},
      {"an item with a wide gap, whose first line has a text beside it",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (4 x) Tj 1 0 0 1 100 300 Tm [(1. Put ) -4669 (all)] TJ "
       "1 0 0 1 111.12 288 Tm (of the clocks into) Tj 1 0 0 1 111.12 276 Tm [(the ) -2667 "
       "(garden)] TJ 1 0 0 1 111.12 264 Tm (and wait.) Tj ET",
       "1. Put all of the clocks into the garden and wait."},
      {"names of functions in a box",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (residuals\\(\\)) Tj 1 0 0 1 20 288 Tm (weights\\(\\)) Tj "
       "1 0 0 1 120 300 Tm (12) Tj 1 0 0 1 20 274 Tm (plot) Tj 1 0 0 1 120 274 Tm (14) Tj ET",
       "residuals()"},
      {"a full line with a ground of its own",
       "0.8 0.9 1 rg 15 297 100 12 re f 15 285 100 12 re f 0 g BT /F 10 Tf 20 300 Td (The first "
       "test "
       "that we) Tj 0 -12 Td (ran today) Tj ET",
       "The first test that we ran today"},
      {"a name with a blank of its own and one of the sentence at each side",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (Go to ) Tj /M 10 Tf 1 0 0 1 46.68 300 Tm ( park ) Tj "
       "/F 10 Tf 1 0 0 1 82.68 300 Tm ( and call) Tj 1 0 0 1 20 280 Tm (See) Tj "
       "1 0 0 1 85.46 280 Tm (and) Tj 1 0 0 1 85.46 270 Tm (or) Tj ET",
       "Go to park and call"},
      {"the names of two rows, each written before its text",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (scale) Tj 1 0 0 1 80 300 Tm (a number, only for them) Tj "
       "1 0 0 1 20 288 Tm (opaque) Tj 1 0 0 1 80 288 Tm (true or false, only for them) Tj ET",
       "scale"},
      {"a name that nearly reaches the next column",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (red ) Tj 1 0 0 1 49.6 300 Tm (0.64, 0.33) Tj "
       "1 0 0 1 20 282 Tm (green ) Tj 1 0 0 1 49.6 282 Tm (0.30, 0.60) Tj "
       "1 0 0 1 20 264 Tm (all ) Tj 1 0 0 1 49.6 264 Tm (0.15, 0.06) Tj ET",
       "green"},
      {"what each number means",
       "BT /F 10 Tf 12 TL 40 300 Td (do not send any of the other amounts) Tj T* (only send the Y "
       "amount) Tj T* (only send the X amount) Tj T* (send both the X and Y amounts) Tj "
       "1 0 0 1 20 300 Tm (0) Tj 1 0 0 1 20 288 Tm (1) Tj 1 0 0 1 20 276 Tm (2) Tj "
       "1 0 0 1 20 264 Tm (3) Tj ET",
       "do not send any of the other amounts"},
      {"a cell whose line ended although the next word had room",
       "BT /F 10 Tf 1 0 0 1 20 300 Tm (get: no) Tj 1 0 0 1 20 288 Tm (put: yes) Tj "
       "1 0 0 1 120 300 Tm (12) Tj 1 0 0 1 20 274 Tm (another long test) Tj "
       "1 0 0 1 120 274 Tm (14) Tj ET",
       "get: no"},
      {"a cell of a sheet that is cut at its edge",
       "q 18 0 80 400 re W n BT /F 10 Tf 20 300 Td (All of the clocks struck) Tj ET Q "
       "q 18 0 80 400 re W n BT /F 10 Tf 20 288 Td (as the house was empty) Tj ET Q",
       "as the house was empty"},
      {"a piece of a long text in a program",
       "BT /M 8 Tf 10 TL 20 340 Td (\"The clocks in the house were striking \") Tj T* (\"thirteen "
       "when "
       "a man slipped quickly \") Tj T* (\"through the doors.\") Tj ET",
       "\"thirteen when a man slipped quickly \""},
      {"an item below a full line, numbered as others are",
       "BT /F 10 Tf 12 TL 20 340 Td (3. Maybe somebody) Tj 0 -36 Td (The list goes on here with "
       "another number) Tj T* (4. Because it can.) Tj ET",
       "4. Because it can."},
      {"a function with white beside it, above what it does",
       "BT /F 8 Tf 20 300 Td (Strike the clocks \\(all, house=HOUSE\\)) Tj 18 -12 Td (All of them "
       "strike) Tj ET",
       "All of them strike"},
      {"a row of names, above a sentence about them",
       "BT /M 6 Tf 8 TL 20 340 Td (CLOCK HOUSE GARDEN RIVER MOUNTAIN MORNING WATER LETTER YELLOW) "
       "Tj /F 6 Tf T* (These names are also in the ) Tj /M 6 Tf (HOUSE) Tj /F 6 Tf ( of the "
       "garden.) Tj ET",
       "These names are also in the HOUSE of the garden."},
      {"a cell with its border close to the letters",
       "20 298.1 200 0.5 re f BT /F 12 Tf 14 TL 30 301.2 Td (the clocks of the) Tj T* (garden were "
       "striking) Tj ET 20 320 200 0.5 re f 20 280 200 0.5 re f",
       "the clocks of the"},
      {"a command, above what came of it",
       "BT /M 6 Tf 7.2 TL 20 340 Td ($ strike -t thirteen -- -d rr -k \"CLOCKS,HOUSES\") Tj T* "
       "(STRIKE TEST from 0.0.0.0 port 0 AF_INET to the house in the garden : demo of a long line) "
       "Tj T* (CLOCKS=59092.65) Tj ET",
       "$ strike -t thirteen -- -d rr -k \"CLOCKS,HOUSES\""},
      {"two entries that begin with their names, below another one",
       "BT 20 340 Td /M 8 Tf (purl\\(\\)) Tj /F 8 Tf ( take the clocks out of the house.) Tj /M 8 "
       "Tf "
       "0 -20 Td (stitch\\(\\)) Tj /F 8 Tf ( put the clocks into the garden and strike) Tj 0 -10 "
       "Td "
       "/M 8 Tf (knit\\(\\)) Tj /F 8 Tf ( set all of the other clocks) Tj ET",
       "knit() set all of the other clocks"},
      {"what functions do, in front of their names",
       "BT /F 8 Tf 9.6 TL 20 340 Td (upper triangular Hermite Normal Form) Tj T* (HNF of x where d "
       "is a multiple of it) Tj /M 8 Tf 1 0 0 1 180 340 Tm (mathnf\\(x\\)) Tj 1 0 0 1 180 330.4 Tm "
       "(mathnfmod\\(x, d\\)) Tj ET",
       "upper triangular Hermite Normal Form\nHNF of x where d is a multiple of it"},
      {"arguments below each other, in any font",
       "BT /F 8 Tf 12 TL 20 340 Td (void strike \\(int clocks,) Tj 50 -12 Td (int houses,) Tj T* "
       "(int "
       "gardens\\);) Tj ET",
       "int houses,\nint gardens);"},
      {"two names in a box, one of which is none of a language",
       "10 320 80 30 re S BT /F 8 Tf 9 TL 20 340 Td (clock_house_id) Tj T* (garden) Tj ET",
       "clock_house_id\ngarden"},
      {"names as programs have them, one below the other",
       "BT /F 8 Tf 10 TL 20 340 Td (houseClockRegister) Tj T* (houseGarden) Tj ET",
       "houseClockRegister\nhouseGarden"},
      {"values in a program, in any font",
       "BT /F 7 Tf 9 TL 20 340 Td (rows <- clocks or house numbers) Tj T* (columns <- time of the "
       "garden) Tj 1 0 0 1 160 340 Tm (12) Tj 1 0 0 1 160 322 Tm (14) Tj ET",
       "rows <- clocks or house numbers\ncolumns <- time of the garden"},
      {"the rows of a grammar",
       "BT /F 8 Tf 1 0 0 1 20 340 Tm (house ::=) Tj 1 0 0 1 70 340 Tm (garden [river] mountain "
       "{letter} water number) Tj 1 0 0 1 56 330 Tm (|) Tj 1 0 0 1 70 330 Tm (garden [clock] "
       "small) Tj ET",
       "garden [river] mountain {letter} water number\ngarden [clock] small"},
      {"notes in a program",
       "BT /F 5 Tf 1 0 0 1 20 306 Tm (string house;) Tj 1 0 0 1 70 306 Tm (// file to save the "
       "last "
       "one) Tj 1 0 0 1 20 300 Tm (int house;) Tj 1 0 0 1 70 300 Tm (// number of times that the "
       "primal clock will be) Tj 1 0 0 1 70 294 Tm (// run after the end of the volume) Tj ET",
       "// number of times that the primal clock will be\n// run after the end of the volume"},
  };
  // Divided words are tried in several ways. "thir-" and "teen" become thirteen, and "gar-" and
  // "den" garden. The hyphen stays in "custom-name", which is set as a command, in "minim-xmp",
  // whose second half is no syllable, and in "Garden-distributions", where another sentence of the
  // page has both words by themselves. Joining without the hyphen in all cases, or in none, would
  // fail a part of the table.
  for (const auto& it : cases) {
    // A case has its own page, so fonts, spacing and colours that one stream leaves set cannot
    // reach the next. The streams also name everything they rely on, which lets cases be moved or
    // taken out one by one.
    open(it.content);
    std::vector<std::string> all;
    // The words are copied into a plain list so that a failure prints all texts of the page. With
    // the list one can see at once whether the expected text was cut, run into its neighbour or
    // given a wrong blank.
    for (const auto& text : texts->texts()) all.push_back(text.text);
    // The expected text has to be equal to a whole entry, so one word too many or too few fails.
    // The other texts of the page are not checked, and neither are their number and order. A line
    // break in the expected words means lines that are kept within one text; where lines are to be
    // separate texts, the case names one of them alone.
    EXPECT_THAT(all, ::testing::Contains(it.text)) << it.what;
  }
}

// A PDF may draw the dots of an "ü" as a sign by itself, before the letter and at another height.
// They have to be put behind the letter as a combining mark, or the word could not be found and an
// edit would leave the dots standing.
TEST_F(EditPage, AccentsAreOneWithTheirLetters) {
  // Drawn first, as many programs do.
  open("BT /F 10 Tf 20 300 Td [(all f\\250) 333 (ur it)] TJ ET");
  // \250 is the dieresis. It takes 3.33, and the 333 in the TJ goes back by as much, so "u" is
  // drawn right below it. The stream has the dots first; the text has U+0308 after the "u", as
  // Unicode wants it.
  EXPECT_EQ(texts->texts().at(0).text, "all fu\u0308r it");
  // An answer that is not empty is a refusal here, while an empty one means that the change was
  // made. Without its mark "fu" would end in the middle of a letter, so it must not count as a
  // match; the whole word in the next call does.
  EXPECT_NE(apply(ReplaceWord{key(), "fu", "of"}), "") << "no part of the word";
  EXPECT_EQ(apply(ReplaceWord{key(), "für", "of"}), "");
  EXPECT_EQ(texts->texts().at(0).text, "all of it");
  // A wide gap leaves a short word by itself.
  open("BT /F 10 Tf 20 300 Td (all f) Tj 17 -0.5 Td (\\250) Tj -1 0.5 Td [(ur) -600 (it)] TJ ET");
  // This time the dots are placed by a Td of their own, at 37 and 0.5 lower than the line, and
  // "ur" goes back to 36. Behind it is a gap of 6. The mark has to find its "u" in another string,
  // and the wide gap must not tear "f" and "ur" apart, though they were drawn as two pieces.
  EXPECT_EQ(texts->texts().at(0).text, "all fu\u0308r it");
}

// The font has no low quotation mark, so the stream draws the closing one, \224, lowered by 5.9.
// By its height it could be taken for a sign of another line, or be read behind the word. It has
// to come out as the low mark in front.
TEST_F(EditPage, LoweredQuotesStandInFrontOfTheirWord) {
  open(
      "BT /F 10 Tf 20 300 Td (There is) Tj 43 -5.9 Td (\\224) Tj 3.3 5.9 Td (more\\223) Tj "
      "-46.3 -12 Td 0 -5.9 Td (\\224) Tj 3.3 5.9 Td (here\\223 than anywhere) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  // Both raised marks, \223, stay as they are, and just the lowered ones are read as another sign.
  // The second line starts with such a mark 5.9 below its base line of 288; the line break is
  // still found there and the mark stays with "here".
  EXPECT_EQ(texts->texts()[0].text, "There is „more“\n„here“ than anywhere");
}

// In some scripts the signs of a syllable are drawn in another order and place than one letter
// after the other. The sign above is drawn before its consonant and over the end of it, so sorting
// by left edges or looking for gaps would tear the syllable apart.
TEST_F(EditPage, SyllablesStayWholeWhereverTheirSignsWereDrawn) {
  // The vowel, a sign above the end of the consonant, and then this.
  constexpr std::string_view syllable = "[(i)-580(r)] TJ 4.6 0 Td (k) Tj 13 0 Td";
  // In size 20 the first sign takes 4.8 and the TJ moves 11.6 on, so the second one, which has no
  // width, stands at 16.4. The consonant is drawn from 4.6 to 17.6, below both. The objects in the
  // list are numbered from 5, so 5 0 R is the font and 6 0 R the stream that maps its three codes
  // to Unicode.
  open_with(
      "/F 5 0 R",
      fmt::format("BT /F 20 Tf 20 300 Td {} ( ) Tj 4.3 0 Td {} ( ) Tj ET", syllable, syllable),
      {"<< /Type /Font /Subtype /Type1 /BaseFont /Own /FirstChar 105 /Widths [240 0 650 0 "
       "0 "
       "0 0 0 0 0] /ToUnicode 6 0 R >>",
       stream("3 beginbfchar <69> <0abf> <72> <0acd> <6b> <0a95> endbfchar")});
  // The signs are expected in the order in which they are drawn, twice, with one blank between the
  // syllables. A blank inside of a syllable, from the jump of 11.6, would be the mistake to look
  // for.
  EXPECT_EQ(texts->texts().at(0).text, "િ્ક િ્ક");
}

// The total begins at 132.8 and the sentence 12 below it at 20. That could be a paragraph with a
// very deep indent, as the distance is the same as between its other lines. Such a short line at
// the right must remain a text by itself.
TEST_F(EditPage, ATotalAtTheRightIsNotTheFirstLineOfWhatFollows) {
  open(
      "BT /F 10 Tf 12 TL 132.8 300 Td (Total: 12 euro) Tj -112.8 -12 Td (It was a bright cold day "
      "in "
      "April, and the) Tj T* (clocks were striking thirteen.) Tj ET");
  EXPECT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[0].text, "Total: 12 euro");
}

// "Price" is on the base line of the first sentence line but was drawn after the second one: from
// 20 and 288 the Td goes 143 to the right and 12 up, to 163 and 300. The order of drawing shows
// that the sentence was already complete.
TEST_F(EditPage, ACellThatWasWrittenAfterTheWholeOneBesideItIsNoPartOfItsLine) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a very bright cold day in ) Tj T* (April, and that.) Tj "
      "143 12 Td (Price) Tj ET");
  EXPECT_EQ(texts->texts().size(), 2u);
  // The first line has a blank at its end, and the join must not add another. Were "Price" read as
  // a part of that line, it would stand between "in" and "April".
  EXPECT_EQ(texts->texts()[0].text, "It was a very bright cold day in April, and that.");
}

// The table has rules above and below but no lines between its columns. How wide a column is can
// be learned from the titles that stand in the middle of theirs, and this decides whether two
// short lines are one cell that ran out of room.
TEST_F(EditPage, TitlesInTheMiddleOfTheirColumnsTellHowWideTheseAre) {
  // "Name" takes 26.67 from 46.66 and has its middle at 60, "Price of it" at 140 and "Remarks" at
  // 230. With the rules from 20 to 280 this gives columns from 20 to 100, 180 and 280. "the wooden
  // " begins at 22 and ends near 76; "garden" needs 31 more and would pass 100, so it went to the
  // next line.
  open(
      "20 296 260 0.5 re f 20 240 260 0.5 re f BT /F 10 Tf 46.66 300 Td (Name) Tj 72.50 0 Td "
      "(Price of "
      "it) Tj 90.84 0 Td (Remarks) Tj -188.00 -18 Td (the wooden ) Tj 0 -12 Td (garden gate) Tj "
      "ET");
  ASSERT_EQ(texts->texts().size(), 4u) << "two lines fill the first column";
  // The titles have to be known as centred, or a longer one would grow to the right alone after an
  // edit and leave the middle of its column.
  EXPECT_EQ(texts->texts()[0].alignment, Alignment::Center);
  EXPECT_EQ(texts->texts()[1].alignment, Alignment::Center);
}

// In a sheet without lines the columns can only be seen from the edges that rows have in common.
// Amounts end at 50, names begin at 52 and notes at 95. The gap between an amount and a name is
// less than a blank, so words on one row must not be joined by distance alone.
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
    // A digit takes 5.56 and the point 2.78, so 14.80 is 4 * 5.56 + 2.78 = 25.02 wide and begins
    // at 24.98, and 114.00 is 30.58 wide and begins at 19.42. Both end at 50. The sum holds for an
    // amount with one point and digits otherwise; a sign or a comma for thousands would need its
    // own share.
    const double digits = 5.56 * static_cast<double>(rows[i][0].size() - 1) + 2.78;
    // Five rows bring this from 300 to 252. It is unsigned, so from the 27th row on it would wrap
    // round to a huge number instead of leaving the page at the bottom.
    const size_t y = 300 - 12 * i;
    content += fmt::format("1 0 0 1 {:.2f} {} Tm ({}) Tj ", 50 - digits, y, rows[i][0]);
    content += fmt::format("1 0 0 1 52 {} Tm ({}) Tj ", y, rows[i][1]);
    content += fmt::format("1 0 0 1 95 {} Tm ({}) Tj ", y, rows[i][2]);
    // The expected list is filled from the same rows as the page, so a row that is added needs no
    // second entry. All 15 cells have to be found with nothing beside them, in whatever order.
    cells.insert(cells.end(), std::begin(rows[i]), std::end(rows[i]));
  }
  open(content + "ET");
  std::vector<std::string> all;
  for (const auto& text : texts->texts()) all.push_back(text.text);
  EXPECT_THAT(all, ::testing::UnorderedElementsAreArray(cells));
}

// Dots that lead to the number of a page stand at the same places in each row and so look like
// narrow columns. So do the words behind the repeated "Example". The line has to be read as one
// entry.
TEST_F(EditPage, DotsOfAContentsPageMakeNoCells) {
  std::string content = "BT /F 10 Tf 20 300 Td ";
  // A row goes 41.9, 58.1 and six times 5 to the right, 130 in all, and the last Td takes just
  // that back and goes 12 down. Changing the number of dots needs another way back, or the rows
  // would drift sideways.
  for (const std::string_view word : {"mode", "house", "clock"}) {
    content += fmt::format("(Example) Tj 41.9 0 Td ({}) Tj 58.1 0 Td ", word);
    for (int dot = 0; dot < 6; ++dot) content += "(.) Tj 5 0 Td ";
    content += "-130 -12 Td ";
  }
  open(content + "ET");
  // The dots were drawn one by one, 5 apart, and are read with blanks between them. The word and
  // the first dot are joined as well, though the word ends long before 120 where the dots begin.
  EXPECT_EQ(texts->texts().at(0).text, "Example mode . . . . . .");
  // Nor does the number of an appendix.
  open(
      "BT /F 10 Tf 20 312 Td (Houses......5) Tj 0 -12 Td (A.1) Tj 24 0 Td (Sources......7) Tj -24 "
      "-12 Td (A.2) Tj 24 0 Td (Clocks......12) Tj -24 -12 Td (Gardens......14) Tj ET");
  // "A.1" stands in front of two of the four lines, at 20, with its title at 44, which again looks
  // like a column. Here the dots are in one string with the words; they stay together and get a
  // blank at each side, which is how a title is told from its dots and page.
  EXPECT_EQ(texts->texts().at(1).text, "A.1 Sources ...... 7");
}

// The bullet is of size 15, the words are of 9.8 and one letter among them is of 8.9. If the size
// of the first sign stood for the line, the words would look too small to belong to it and the
// usual gaps too narrow. \210 is read as U+02C6, and one blank follows it.
TEST_F(EditPage, ALargeBulletSaysNothingAboutTheWordsBehindIt) {
  open(
      "BT /F 15 Tf 20 300 Td (\\210) Tj /F 9.8 Tf 10 0 Td (Embedded) Tj /F 8.9 Tf 50.7 0 Td (R) Tj "
      "/F 9.8 Tf 9.6 0 Td (house of it) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text, "\u02c6 Embedded R house of it");
}

// "effects" ends at 49.46 and "on" begins at 59, a gap of 9.54 where a blank takes 2.78. Words in
// two other columns stand at nearly the same height, 2.9 lower and 1.5 higher. Neither these nor
// the wide gap may make "on" a cell of its own.
TEST_F(EditPage, WordsOnOneLineBelongTogetherWhateverStandsInOtherColumns) {
  open(
      "BT /F 10 Tf 1 0 0 1 20 300 Tm (effects) Tj 1 0 0 1 59 300 Tm (on) Tj "
      "1 0 0 1 110 297.1 Tm (a long line of another column) Tj 1 0 0 1 265 301.5 Tm (third) Tj "
      "ET");
  // Adding a word must leave the old ones in place, so "on" stays at 59 with its wide gap in
  // front. It takes 11.12 and the blank 2.78, which puts "it" at 72.9, told as 73.
  EXPECT_EQ(places("effects on", "effects on it"), "20 effects 59 on 73 it");
}

// These lines were ended by their writer, and setting them as a paragraph would destroy a verse or
// an address. Most are shorter than the line above had room for, or begin in a way that goes on
// from nothing. Here each line is to be a text.
TEST_F(EditPage, VersesAddressesAndFormulasKeepTheirLines) {
  const auto lines = [](std::string all) {
    constexpr std::string_view next = ") Tj T* (";
    // Turns the sample into a stream: "x + 1", a break and "x - 1" become "(x + 1) Tj T* (x - 1)
    // Tj". The search goes on behind what was put in, not at its start. The samples go in as they
    // are, so one with a backslash or a single bracket would have to be escaped first.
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
    // There is one line more than there are breaks, and so as many texts. The samples show
    // different signs: lower case in every line, capitals with rhymes, two formulas, and addresses
    // where one line is much longer than the next.
    EXPECT_EQ(texts->texts().size(), std::ranges::count(text, '\n') + 1) << text;
  }
}

// A word at the left and its explanation at 90 are two cells, and the rows follow closely at 12.
// The explanations begin alike and could be read as one paragraph; four rows have to give eight
// texts.
TEST_F(EditPage, ExplanationsBesideWordsAreOneForEach) {
  std::string content = "BT /F 10 Tf ";
  int y = 300;
  // Each entry holds the end of the first string, the move to 90 and the start of the second one,
  // with {} for the base line. The same y has to go into both parts of a row, so it is lowered
  // only after the comma, when the row is complete. fmt::runtime is needed because the format
  // comes from a variable and cannot be checked when compiling.
  for (const std::string_view row :
       {"det) Tj 1 0 0 1 90 {} Tm (compute the determinant",
        "eigenvalue) Tj 1 0 0 1 90 {} Tm (eigenvalues and eigenvectors",
        "exp) Tj 1 0 0 1 90 {} Tm (compute the exponential", "inv) Tj 1 0 0 1 90 {} Tm (invert it"})
    content += fmt::format("1 0 0 1 20 {} Tm (", y) + fmt::format(fmt::runtime(row), y) + ") Tj ",
        y -= 12;
  open(content + "ET");
  EXPECT_EQ(texts->texts().size(), 8u);
}

// Equations below each other are lined up at their equals signs, not at their left edges.
// Whichever side of one grows, its sign must stay where it is, or it would no longer stand below
// or above the other.
TEST_F(EditPage, EquationsStayBelowEachOther) {
  open("BT /F 10 Tf 50 300 Td (a + b = c) Tj 16.96 -14 Td (a = c + d) Tj ET");
  // "a + b " takes 25.3 from 50 and "a " takes 8.34 from 66.96, so both equals signs stand at
  // 75.3. The lower equation gets "+ b" on its left side. The sign stays at 75 and the first
  // letter moves left, from 67 to 50.
  EXPECT_EQ(places("a = c + d", "a + b = c + d"), "50 a 58 + 67 b 75 = 84 c 92 + 100 d");
  open("BT /F 10 Tf 50 300 Td (0 = c + d) Tj 8.34 -14 Td (= c) Tj ET");
  // The upper one has its sign at 58.34, where the lower line begins with its own. "a0 " is 13.9
  // wide, and 58.34 - 13.9 = 44.44, so the letters now begin at 44 and all that follows the sign
  // keeps its place.
  EXPECT_EQ(places("0 = c + d", "a0 = c + d"), "44 a0 58 = 67 c 75 + 83 d");
  // However close below each other they are, and whatever their signs.
  open(
      "BT /F 10 Tf 66.68 300 Td (house = yellow garden, and) Tj -16.68 -12 Td (the house = to) Tj "
      "ET");
  // "house " takes 30.02 from 66.68 and "the house " 46.7 from 50, and both lead to 96.7. Words
  // instead of letters and the usual 12 between the lines make the pair look like a sentence; the
  // common place of the signs says that it is none.
  EXPECT_EQ(texts->texts().size(), 2u);
  // Those of a program are there by accident.
  open("BT /E 10 Tf 44 300 Td (ab = ccccccc) Tj 6 -30 Td (d = e) Tj ET");
  // With 6 for each sign, "ab " from 44 and "d " from 50 both put the equals sign at 62, just
  // because all letters are equally wide. So here the left edge has to hold: "dgh" begins at 50 as
  // "d" did, and the sign moves on to 74.
  EXPECT_EQ(places("d = e", "dgh = e"), "50 dgh 74 = 86 e");
}

// The indent is 36, from 20 to 56, which is half an inch at 72 to the inch and far more than the
// few letters of other tests. The second and third line begin at 20 and go on with the sentence,
// so all three are one text.
TEST_F(EditPage, AFirstLineMayBeginHalfAnInchFurtherIn) {
  open(
      "BT /F 9 Tf 11 TL 56 300 Td (To begin with it, open the window and click on the) Tj -36 -11 "
      "Td "
      "(icon at the left, which shows all of the tools that there are in) Tj T* (this program.) Tj "
      "ET");
  EXPECT_EQ(texts->texts().size(), 1u);
}

// The title is in the font /D, and so are the first words of the paragraph below, which begins 4
// further in. Looking at the font where the two lines meet would show no change. The title has to
// end by itself before "The tool", which then goes on in /F.
TEST_F(EditPage, ABoldTitleIsNoPartOfTheTextBelowIt) {
  open(
      "BT /D 10 Tf 12 TL 20 300 Td (Sequences) Tj 4 -12 Td (The tool) Tj /F 10 Tf ( is driven by a "
      "series of filters, which) Tj T* (are called a sequence.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[0].text, "Sequences");
}

TEST_F(EditPage, LinesThatTheirWriterEndedStayApart) {
  // True when a text begins with the words or has them right behind a line break, so it does not
  // matter whether the line became a text of its own or was kept as a line. It looks at the page
  // that is open when it is called.
  const auto begins = [&](std::string_view text) {
    return std::ranges::any_of(texts->texts(), [&](const EditablePage::Text& it) {
      return it.text.starts_with(text) || it.text.contains("\n" + std::string(text));
    });
  };
  // Names, a place and a box number follow each other in an address. No line ends with a stop, and
  // the last one begins with "The", which could well go on with what stands above.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (Dr. Antal Bosch) Tj T* (University Press) Tj T* (Box 9103, "
      "6500 HD Nijmegen) Tj T* (The Netherlands) Tj ET");
  EXPECT_TRUE(begins("The Netherlands"));
  // The box had room for the next word.
  open(
      "0.2 0.4 0.6 rg 150 240 140 80 re f 1 g BT /F 10 Tf 14 TL 158 300 Td (4 guests, 2 rooms) Tj "
      "T* (3 minutes to the sea) Tj T* (Dogs welcome) Tj ET");
  // The words begin at 158 in a box that ends at 290. "4 guests, 2 rooms" takes about 79.5 and
  // ends near 237, so the "3" of the next line would have had room behind it. That it stands below
  // shows that somebody ended the line, even though it begins with a digit and has no capital.
  EXPECT_TRUE(begins("3 minutes"));
  // Rows that end at the right, others of which begin where the last one does.
  open(
      "BT /F 10 Tf 12 TL 251.1 324 Td (11) Tj -112.83 -12 Td (it was a bright cold day then) Tj "
      "112.83 -12 Td (13) Tj 0 -12 Td (14) Tj ET");
  // "11" ends at 251.1 + 11.12 = 262.22, and the sentence of 123.95 from 138.27 ends there, too.
  // The rows are set to the right. "13" and "14" share their left edge because both have two
  // digits, and this must not tie "13" to the sentence above.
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
  // The line above ends with a bracket and is long, so "(a)" could be taken for a further remark
  // in brackets. It is the letter of an item and has to begin a line.
  EXPECT_TRUE(begins("(a) Tape"));
  // What two colours stand for.
  open(
      "1 0 0 rg 20 298 40 10 re f 0 1 0 rg 20 286 40 10 re f 0 g BT /F 8 Tf 12 TL 64 300 Td (made "
      "in the old house of them) Tj T* (Confidential, so do not copy) Tj ET");
  // The two coloured fields from 20 to 60 stand beside the two lines at 64, one for each. They are
  // what shows that these are entries of a key; the words by themselves could be two lines of a
  // sentence.
  EXPECT_TRUE(begins("Confidential"));
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (void strike all\\(Clock first\\)) Tj T* ({ strike it \\(first, "
      "false\\);) Tj ET");
  // An opening brace begins the body of a function. The line above ends with the closing bracket
  // of its arguments, and joining the two would change how the program is laid out when it is
  // edited.
  EXPECT_TRUE(begins("{ strike"));
  // All begin anew, and the first one had room.
  open(
      "BT /F 10 Tf 12 TL 20 340 Td (Needs of House, Garden, Hall) Tj T* (Rooms vs. their doors "
      "\\(e.g. those of old houses\\)) Tj T* (Gardenware, automation, and room for a Hall) Tj T* "
      "(Reuse by downstream users \\(e.g. adding trees\\)) Tj 0 -60 Td (Reuse by users downstream "
      "\\(e.g. adding trees\\)) Tj 0 -60 Td (Reuse downstream by users \\(e.g. adding trees\\)) Tj "
      "ET");
  // The first four lines are 12 apart and of different lengths, each with a capital at its start.
  // The last two stand 60 apart and repeat the words of the fourth in another order. "Gardenware"
  // follows the longest of the lines above it, where a break for want of room is most likely to be
  // assumed.
  EXPECT_TRUE(begins("Gardenware"));
}

// Each letter is drawn with 1.6 behind it, and the gap between the words is 4.4. There is no blank
// in the stream. The space between letters is to be taken as their usual one in this line, so that
// just the wider gap becomes a blank.
TEST_F(EditPage, TitlesWithSpreadLettersAreWords) {
  open(
      "BT /F 10 Tf 20 300 Td [(T) -160 (H) -160 (E) -440 (G) -160 (A) -160 (R) -160 (D) -160 (E) "
      "-160 (N) -160 (S)] TJ ET");
  EXPECT_EQ(texts->texts().at(0).text, "THE GARDENS");
}

// Pairs of lines that must not flow together: terms with their meanings, functions, remarks in
// programs, items and what follows them. The first part is often long enough to look like a full
// line. The two strings of a case are pieces of a stream, and what stands in "first" may set
// another font that "second" then inherits.
TEST_F(EditPage, EntriesAndRemarksEndWithTheirLines) {
  const struct {
    std::string_view what, first, second;
  } cases[] = {
      {"bold terms", "/D 10 Tf (clock ) Tj /F 10 Tf (strikes thirteen in April) Tj",
       "/D 10 Tf (gardens ) Tj /F 10 Tf (by the house) Tj"},
      {"functions",
       "/M 10 Tf (strike\\(\\) ) Tj /F 10 Tf (makes all of the clocks in a house strike) Tj",
       "/M 10 Tf (trees$set\\(\\) ) Tj /F 10 Tf (plants them in the garden) Tj"},
      {"terms with a dash", "(clock - a thing that strikes) Tj", "(old garden - a place) Tj"},
      {"a remark in a program", "(// get the house and the garden) Tj", "(house.garden) Tj"},
      {"one in spread letters", "(/ / g e t t h e h o u s e) Tj", "(house.garden) Tj"},
      {"a remark behind a line of it", "(clock house; /* it strikes */) Tj",
       "(clock garden; /* and this */) Tj"},
      {"calls of functions",
       "(\\(strike-all clocks at first-house now\\)) Tj T* (\\(strike-one clock of the "
       "first-house\\)) Tj T* (\\(strike-the clocks at this house now\\)) Tj",
       "(\\(strike-one clock\\)) Tj"},
      {"what a program writes", "/M 8 Tf (Curve for scores from  -4.935784  to  2.888259) Tj",
       "(\\( can be plotted with plot\\(x\\) \\)) Tj"},
      {"a remark in brackets", "(\\(* All of the house as a list *\\)) Tj", "(house of trees) Tj"},
      {"the end of a condition",
       "/M 10 Tf 24 0 Td (draw title \"grey gardens, all of them\") Tj -24 0 Td", "(end if) Tj"},
      {"short names", "(a: A house beside the first one) Tj", "(b: A house beside this) Tj"},
      {"an item above a sentence",
       "11 0 Td (2\\) striking only the clocks of the house) Tj -11 0 Td",
       "(The second way is better.) Tj"},
  };
  for (const auto& it : cases) {
    // Both pieces go in as values and not as part of the format, so braces in them would do no
    // harm. T* goes down from the start of the last line: a case that moves to the right with a Td
    // has to move back by as much at its end, as those with 24 and 11 do, or the second line would
    // be indented, too.
    open(fmt::format("BT /F 10 Tf 12 TL 20 300 Td {} T* {} ET", it.first, it.second));
    // A text with several lines and no line break in it is one whose lines were joined by blanks,
    // and that is the mistake here. Either way of keeping them apart will do: texts of one line,
    // or one text with breaks.
    for (const auto& text : texts->texts())
      EXPECT_TRUE(text.lines == 1 || text.text.contains('\n')) << it.what << ": " << text.text;
  }
  // An address is none.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (//example.org/clocks. The clocks of the house) Tj T* (were all "
      "striking thirteen.) Tj ET");
  // A line that begins with two slashes is a remark in the cases above, but here they belong to an
  // address and a sentence follows. The text has to flow over both lines, so the slashes alone
  // cannot decide.
  EXPECT_FALSE(texts->texts().at(0).text.contains('\n'));
}

// Beside a picture the lines of a paragraph are short and begin further in, and below it they have
// the full width. Neither the new left edge nor the new length may end the paragraph there.
TEST_F(EditPage, AParagraphGoesRoundAPicture) {
  std::string content = "BT /F 10 Tf 12 TL 150 340 Td ";
  // Six lines at 150 go from 340 down to 280. The T* behind the last of them leads to 268, and
  // -130 goes back to 20, so the wide lines stand at 268 and 256 and the rest at 244. The steps
  // are 12 throughout, which is what holds the two parts together.
  for (int i = 0; i < 6; ++i) content += "(and two gardens by the house) Tj T* ";
  content += "-130 0 Td ";
  for (int i = 0; i < 2; ++i)
    content += "(the water by the house and two gardens by the water of the) Tj T* ";
  open(content + "(house.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  // Six lines beside the picture, two below it and the last word make 9. The count would also tell
  // if a line were lost or one of them read twice.
  EXPECT_EQ(texts->texts()[0].lines, 9u);
}

// The font /J has one sign, "a", with no width, and maps it to U+200C, which is not drawn and only
// keeps letters from joining. It stands 40 or so behind "word" and would otherwise be offered as
// an empty-looking text.
TEST_F(EditPage, SignsThatNobodySeesAreNoTextToEdit) {
  open_with(
      "/F 5 0 R /J << /Type /Font /Subtype /Type1 /BaseFont /Own /FirstChar 97 /Widths [0] "
      "/ToUnicode 6 0 R >>",
      "BT /F 10 Tf 20 300 Td (word) Tj /J 1 Tf 60 0 Td (a) Tj ET",
      {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
       stream("1 beginbfchar <61> <200c> endbfchar")});
  // Compares two truths, so it works in both directions: "word" must be free of any lock, and
  // whatever else is listed must have one. It is not required that the sign be listed at all.
  for (const auto& text : texts->texts())
    EXPECT_EQ(text.lock == EditablePage::Text::Lock::None, text.text == "word") << text.text;
}

// Some fonts hold strokes instead of letters, and their codes are those of ordinary letters. The
// "aaa" is three strokes of 10 each, from 56 to 86 and 2 below the line, and draws a rule under
// the words behind it. Reading it as text would put three letters into the sentence.
TEST_F(EditPage, LinesDrawnWithTheLettersOfAFontAreNoText) {
  open_with(
      "/F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> /L << /Type /Font /Subtype "
      "/Type1 /BaseFont /ABCDEF+LINE10 /FirstChar 97 /Widths [1000] >>",
      "BT /F 10 Tf 20 300 Td (wrong:) Tj /L 10 Tf 36 -2 Td (aaa) Tj /F 10 Tf 0 2 Td (x + 1) "
      "Tj ET",
      {});
  ASSERT_EQ(texts->texts().size(), 1u);
  // The rule starts at the same 56 as "x + 1" and is drawn between the two pieces. They have to be
  // joined as if it were not there, with one blank for the gap behind "wrong:".
  EXPECT_EQ(texts->texts()[0].text, "wrong: x + 1");
}

// A raster made of full stops can fill a field with thousands of signs. Reading them as words
// would give useless texts and take long, and the one real word on the page should still be found.
TEST_F(EditPage, TheDotsOfAPatternAreNoText) {
  std::string dots;
  // 2500 dots are set in 50 rows of 50, each 1 from the next: the rest of the division gives the
  // column and the quotient the row. The font draws its dot as a square of 1, which its matrix and
  // the size of 5 make 0.5 wide, and gives it no width of its own.
  for (int i = 0; i < 2500; ++i) dots += fmt::format("1 0 0 1 {} {} Tm (.) Tj ", i % 50, i / 50);
  open_with("/F 5 0 R /D 6 0 R", "BT /D 5 Tf " + dots + "/F 10 Tf 1 0 0 1 20 300 Tm (clocks) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
             "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 9 9] /FontMatrix [0.1 0 0 0.1 0 0] "
             "/FirstChar 46 /LastChar 46 /Widths [0] /Resources << >> /Encoding << /Differences "
             "[46 /period] >> /CharProcs << /period 7 0 R >> >>",
             stream("0 0 d0 0 0 1 1 re f")});
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(texts->texts()[0].text, "clocks");
}

// A large first letter takes the place of two lines. Those begin at 52, the further ones at 20,
// and the letter shares its base line of 289 with the second of them. Each line has its own word
// spacing, as all of them were stretched to one width.
TEST_F(EditPage, AParagraphGoesRoundItsLargeInitial) {
  open(
      "BT /F 40 Tf 20 289 Td (D) Tj /F 10 Tf 1 0 0 1 52 301 Tm 1.59 Tw (espite all of it, they "
      "came) Tj 1 0 0 1 52 289 Tm 2.14 Tw (to that house on the day) Tj 1 0 0 1 20 277 Tm 1.544 Tw "
      "(before. The clocks struck one or) Tj 1 0 0 1 20 265 Tm 1.838 Tw (two, and so they told the "
      "others) Tj 1 0 0 1 20 253 Tm 0 Tw (what had been seen by them.) Tj 1 0 0 1 200 301 Tm (All "
      "are free) Tj ET");
  ASSERT_EQ(texts->texts().size(), 3u);
  // Two lines beside the letter and three below it make five, so the step from 52 back to 20 has
  // not ended the paragraph. Three texts in all also mean that "All are free", at 200 and on the
  // base line of the first line, was not read as its end.
  EXPECT_EQ(texts->texts()[0].lines, 5u);
}

// Entries of an index end with the number of a page, and the last two with an address. Such an
// ending closes the line, although the entries have no stop, begin in lower case and stand as
// close as the lines of a paragraph.
TEST_F(EditPage, EntriesWithPagesOrAddressesEndByThemselves) {
  open(
      "BT /F 10 Tf 12 TL 20 380 Td (titles, fonts for 10) Tj T* (title numbering, specifying 8) Tj "
      "T* (title page template 23) Tj T* (typesetting features 26) Tj 0 -30 Td "
      "(More about it: https://example.org/striking) Tj T* "
      "(To reach us go to https://example.org/us) Tj ET");
  for (const auto& text : texts->texts())
    for (std::string_view joined : {"8 title", "striking To"})
      EXPECT_EQ(text.text.find(joined), std::string::npos) << text.text;
}

// In the font /S the code "#" is read as "x", and it belongs to the word in front of it. The two
// equal lines are 12 apart and stay lines of one text with a break between them.
TEST_F(EditPage, ReadsLettersWithBlanks) {
  open("BT /S 10 Tf 12 TL 20 300 Td (man#) Tj T* (man#) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text, "manx\nmanx");
}

// Fonts give different codes to a sign that looks the same: the hyphen of the keyboard, the soft
// one and U+2010. Whatever /S says, the text shows the plain one, so that a search for the word as
// it is typed finds it.
TEST_F(EditPage, AHyphenIsOneSignWhateverItsFontSays) {
  open("BT /S 10 Tf 20 300 Td (may-one) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text, "may-one");
  // The word to replace has all three kinds in a row where the page has one sign. It still has to
  // match, so the comparison must treat such a run as a single hyphen. The new word is written
  // with the plain one and is read back like that.
  EXPECT_EQ(apply(ReplaceWord{key(), "may-\u00ad\u2010one", "may-two"}), "");
  EXPECT_EQ(texts->texts().at(0).text, "may-two");
}

// When few words are stretched to a full line, the gaps get as wide as those between cells. The
// lines above or below show that it is a paragraph. After an edit such a line has to be stretched
// again to the same edge.
TEST_F(EditPage, FullLinesOfFewWordsAreNoTable) {
  // In the first line the words are 16 apart, in the second one a blank has 2.78 and 6.16 more,
  // and the last one is not stretched. The stream has no blanks in the first line at all, so the
  // gaps are all there is to part its words.
  open(
      "BT /F 10 Tf 20 300 Td [(It) -1600 (was) -1600 (wonderful) -1600 (weather) -1600 (in)] TJ "
      "0 -12 Td 6.16 Tw (the whole country, as far as we) Tj 0 Tw 0 -12 Td (for weeks.) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  const std::string text = texts->texts()[0].text;
  // Takes out "weather" and its blank, 8 signs, on a copy. The word has to be there: if the text
  // were read without it, find would give npos and replace would throw instead of failing an
  // expectation.
  const std::string shorter = std::string(text).replace(text.find("weather "), 8, "");
  const auto end_with = [&](const std::string& words) {
    // Sets the new words and gives the right edge of the last letter in the first row. It expects
    // that there is a row and that it has letters. need takes the result out of what set returns.
    return need(texts->set({.new_text = words})).rows.at(0).letters.back().right;
  };
  // With one word less the others have to be spread further, or a word from the next line comes
  // up; either way the first row must still end within 1 of where it did. A row that is just set
  // from the left would fall short.
  EXPECT_NEAR(end_with(shorter), end_with(text), 1);

  // Behind a stop, there is most room.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (As a further change that is made here the filter becomes con-) "
      "Tj T* [(verted) -1300 (to) -1300 (the) -1300 (filter) -1300 (now.) -3300 (For) -1300 (it, "
      "see)] TJ T* (what follows.) Tj ET");
  // The gap behind "now." is 33 and the others are 13. So much room at one place looks like the
  // border of two columns, but it stands behind the end of a sentence, and the lines above and
  // below run through it without a gap.
  EXPECT_EQ(texts->texts().size(), 1u);
}

// A click can hit several texts, as a watermark and a large letter lie below small words. The one
// that is meant has to be found, and a slanted word should be hit on its letters and not all over
// the upright box around it.
TEST_F(EditPage, FindsTheTextBelowAWatermark) {
  open(
      "BT /F 80 Tf 0.7 0.7 -0.7 0.7 90 150 Tm (DRAFT) Tj /F 150 Tf 1 0 0 1 100 240 Tm (A) Tj "
      "/F 10 Tf 1 0 0 1 140 250 Tm (Total) Tj ET");
  // text_at gives an index or nothing. Nothing becomes an empty string here, so that a miss can be
  // compared like a hit. Heights count from the top of the page, 400 less those in the stream.
  const auto text_at = [&](float x, float y) {
    const auto found = texts->text_at({x, y});
    return found ? texts->texts()[*found].text : "";
  };
  // The point is at 400 - 147 = 253 in the stream, just above the base line of "Total" at 250. The
  // large "A" of size 150 surrounds that place as well, and the smaller text has to win.
  EXPECT_EQ(text_at(150, 147), "Total");
  EXPECT_EQ(text_at(150, 100), "A");
  EXPECT_EQ(text_at(95, 240), "DRAFT");
  // 240 from the top is 160 in the stream, near the lower edge of the slanted word. There its
  // letters are at the left, where 95 finds them, and at 250 they have long risen above the point.
  EXPECT_EQ(text_at(250, 240), "") << "in its box, but beside it";
}

// The numbers at 20 are of size 7 and the lines at 26 of size 9, with the same base lines at 300,
// 288 and 276. The gap between them is about as narrow as that between two words. Finding a text
// that is just "8", and only one, shows that the number was not read as the first word of
// "middle".
TEST_F(EditPage, NumbersOfLinesAreNoPartOfTheProgram) {
  open(
      "BT /F 7 Tf 20 300 Td (7) Tj 0 -12 Td (8) Tj 0 -12 Td (9) Tj ET "
      "BT /F 9 Tf 26 300 Td (begin) Tj 0 -12 Td (middle) Tj 0 -12 Td (end) Tj ET");
  EXPECT_EQ(std::ranges::count(texts->texts(), "8", &EditablePage::Text::text), 1);
}

// A single line in the next column, level with the last line of this one, could be read as its
// end. Nothing stands above or below it to show that another column begins there.
TEST_F(EditPage, ColumnsEndBesideTheLastLineOfTheNextOne) {
  std::string column = "BT /F 10 Tf 12 TL 20 300 Td ";
  for (int i = 0; i < 4; ++i) column += "(the old house beside the river) Tj T* ";
  open(column + "ET");
  // The column is opened alone first, to measure where it ends. The box is copied, because the
  // page it belongs to is gone once the next one is opened.
  const Rect box = texts->texts()[0].box;
  // Puts the other words 25 behind the right edge that was measured and at 264, which is 300 - 3 *
  // 12, the base line of the fourth line. By measuring, the gap stays 25 even if the words of the
  // column are changed.
  open(column +
       fmt::format("ET BT /F 10 Tf {} 264 Td (Taken from a book) Tj ET", box.x + box.width + 25));
  EXPECT_EQ(texts->texts().back().text, "Taken from a book");
}

// The inner item begins at 26.3, near the words of the outer one, and its sign is a hollow square
// from another font. The outer line ends with a colon and the inner one begins in lower case, so
// they read on well; the sign has to part them.
TEST_F(EditPage, ItemsInsideOfItemsAreTextsOfTheirOwn) {
  open(
      "BT /F 10 Tf 20 300 Td (\\225 Books that are open or lost:) Tj 6.3 -12 Td /C 10 Tf <25a1> Tj "
      "/F 10 Tf 12 0 Td (the old ones and the new) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  // The square and the words 12 behind it are drawn in two fonts and belong to one text, with a
  // blank between them. The sign must not stay with the item above or stand alone.
  EXPECT_EQ(texts->texts()[1].text, "□ the old ones and the new");
}

// A full line can also be squeezed. The gaps between these words are 1.3, less than half of the
// 2.78 that a blank has in Helvetica, and the stream has no blank in them. They are still far
// wider than those between the letters of a word. "right here" has a real blank, so both kinds
// occur in one line.
TEST_F(EditPage, NarrowBlanksOfFullLinesPartWords) {
  open(
      "BT /F 10 Tf 20 300 Td [(We) -130 (can) -130 (use) -130 (the) -130 (combination) -130 (of) "
      "-130 (both) -130 (filters) -130 (right here)] TJ ET");
  EXPECT_EQ(texts->texts().at(0).text, "We can use the combination of both filters right here");
}

// A colour that changes slowly is often painted as many thin stripes. Each has the shape of a rule
// that could part two cells, and their edges run between the lines of the sentence and through
// them. They must not cut it in two.
TEST_F(EditPage, StripesOfAGroundAreNoLines) {
  std::string content;
  // 100 stripes of 1.5 cover the page from 200 to 350, where the sentence stands at 300 and 286.
  // The colour changes by 0.001 from one to the next, so no edge between two of them can be seen.
  for (int i = 0; i < 100; ++i)
    content += fmt::format("0.9 0.9 {} rg 0 {} 300 1.5 re f ", 0.9 + i * 0.001, 200 + i * 1.5);
  open(content +
       "0 g BT /F 10 Tf 20 300 Td (A sentence that goes on below itself, as it is) Tj 0 -14 Td "
       "(longer than the line.) Tj ET");
  EXPECT_EQ(texts->texts().size(), 1u);
  // Others draw each as a shape of its own.
  content.clear();
  // These stripes are 3.4 high and go from 200 to 336. They are drawn as paths with a fifth point
  // at 299 on their lower edge, so they are not the plain rectangles of the page before, and a
  // test for four corners would miss them.
  for (int i = 0; i < 40; ++i)
    content +=
        fmt::format("0.8 0.8 {} rg 0 {} m 0 {} l 300 {} l 300 {} l 299 {} l f ", 0.9 + i * 0.001,
                    200 + i * 3.4, 203.4 + i * 3.4, 203.4 + i * 3.4, 200 + i * 3.4, 200 + i * 3.4);
  open(content +
       "0 g BT /F 10 Tf 20 300 Td (A sentence that goes on below itself, as it is) Tj 0 -12 Td "
       "(longer than the line.) Tj ET");
  EXPECT_EQ(texts->texts().size(), 1u);
}

// Korean is divided at the end of a line without a hyphen, in the middle of a word, so a line
// break may stand for a blank or for nothing. The three parts show what can tell: the ending that
// begins the next line, another line of the same page, and words from other pages.
TEST(ParagraphText, KoreanWordsGoOnInTheNextLine) {
  std::vector<Line> lines(3);
  lines[0].text = U"한글폰트", lines[1].text = U"가 글자를", lines[2].text = U"찾아";
  // A line carries one source for each of its letters, and the sizes have to agree. This is
  // repeated whenever the texts have been replaced, as the new ones are of other lengths.
  for (Line& line : lines) line.sources.resize(line.text.size());
  // The paragraph names its lines by their index and says of each whether it ended before it was
  // full. The first two did not, so a word may go on behind them; the last one ends the paragraph.
  const Paragraph paragraph{.lines = {0, 1, 2}, .ends_early = {false, false, true}};
  // The second line begins with an ending that cannot stand alone and belongs to the word above,
  // so no blank is put there. Between the second and third line both words are complete and a
  // blank is.
  EXPECT_EQ(ParagraphText::read(lines, paragraph).text, U"한글폰트가 글자를 찾아");
  // Another line tells that "리눅스" is one word.
  lines[0].text = U"새 리눅", lines[1].text = U"스 설치", lines[2].text = U"(리눅스)";
  for (Line& line : lines) line.sources.resize(line.text.size());
  // The first break lies inside the word that the third line has whole, in brackets, and so it is
  // closed without a blank. The second break gets one.
  EXPECT_EQ(ParagraphText::read(lines, paragraph).text, U"새 리눅스 설치 (리눅스)");
  // Other pages tell how words begin and end.
  const std::u32string others =
      U"프로그램을 설치하는 사람은 먼저 문서를 읽는 것이 좋다 문서에 나오는 그림이 작으면 크게 볼 "
      U"수 있고 글자를 바꾸는 방법도 실제 예제로 설명한다 설정을 바꾸면 프로그램이 다시 시작하는데 "
      U"이때 저장하지 않은 내용은 사라진다 그러므로 자주 저장하는 습관이 필요하다 설명서를 모두 "
      U"읽은 사람은 많지 않다";
  lines[0].text = U"문서에 실제", lines[1].text = U"그림이 나오는 프로그",
  lines[2].text = U"램을 본다";
  for (Line& line : lines) line.sources.resize(line.text.size());
  // Has to run after the lines are filled and before they are read, as it finds out which of their
  // words are divided. The words of other pages come from a function, here made from one long line
  // that has the divided word whole with its endings. It also has the last word of the first line
  // by itself, which speaks for a blank there.
  find_divided_korean(lines, {paragraph}, [&] {
    Words words;
    Line line;
    line.text = others;
    add_words({line}, words);
    return words;
  });
  // Both answers are needed in one paragraph: the first break stays a blank and the second is
  // closed. A rule that always joins, or never does, gets one of them wrong.
  EXPECT_EQ(ParagraphText::read(lines, paragraph).text,
            U"문서에 실제 그림이 나오는 프로그램을 본다");
}

// The same font is used for a program, whose letters were spread to a fixed width, and for a plain
// sentence. What was learned from the spread letters about the width of a blank must not be used
// for the sentence, or its gaps would look too narrow to part words.
TEST_F(EditPage, ProseKeepsItsBlanksInTheFontOfAProgram) {
  // The program's letters are spread over columns of one width.
  std::string content = "BT /F 10 Tf ";
  // Each letter is given 6 in the mean. "while" takes 22.78 in Helvetica, and 5 * 6 - 22.78 = 7.22
  // shared by five letters is the 1.44 of its entry. With a blank of 6 behind it the word fills
  // 36, so the next one begins at 20 + 36 = 56. A word that is added needs its spread worked out
  // like this.
  for (const auto& [x, y, spread, word] : {std::tuple{20, 340, 1.44, "while"},
                                           {56, 340, 0.3, "more"},
                                           {86, 340, 2.53, "will"},
                                           {116, 340, 2.25, "mill"},
                                           {146, 340, 2.81, "tell"},
                                           {176, 340, 3.11, "still"},
                                           {32, 328, 3.04, "little"},
                                           {74, 328, 0.35, "number"},
                                           {116, 328, 2.89, "title"},
                                           {152, 328, 3.64, "fill"},
                                           {182, 328, 2.33, "until"},
                                           {218, 328, 1.55, "with"}})
    content += fmt::format("{} Tc 1 0 0 1 {} {} Tm ({}) Tj ", spread, x, y, word);
  // The sentence is tried with its letters at their own widths and drawn together by 0.4. Tc stays
  // in force from the last word of the program, so it has to be set even where it is 0.
  for (const double spread : {0., -0.4}) {
    open(content + fmt::format("{} Tc 1 0 0 1 20 280 Tm ", spread) +
         "[(It)-278(was)-278(a)-278(cold)-278(day)] TJ ET");
    // The gaps of 278 thousandths are 2.78, the blank of Helvetica, and less with the narrow
    // letters. The sentence is the last text on the page, as it stands at 280 below both lines of
    // the program.
    EXPECT_EQ(texts->texts().back().text, "It was a cold day") << spread;
  }
}

}  // namespace
}  // namespace pdf_editor::text_edit
