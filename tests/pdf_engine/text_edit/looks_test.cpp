/*
 * Checks what happens to a text that gets another size, weight, family, colour, width or alignment
 * while its words mostly stay the same. A test opens a page, asks `texts->set` for the rows a wish
 * would give and, where the file itself matters, sends the wish through `apply` and reads the text
 * again. The recurring rule is that gaps, indents, lines and accents go along with their letters,
 * while neighbours stay put. A wish that cannot keep to this has no value or gives a message.
 */
#include "pdf_engine/text_edit/edit_page.h"

namespace pdf_editor::text_edit {
namespace {

TEST_F(EditPage, ALongerNumberInAnotherLookPushesItsTitle) {
  // The number and its title are two pieces with a gap between them but one text. In bold,
  // "5.4unal" is about 34 wide and ends near 54, beyond the title's old place at 45.
  open("BT /F 10 Tf 20 300 Td (5.4) Tj 25 0 Td (The title of it) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  const auto row =
      need(texts->set({.new_text = "5.4unal The title of it", .bold = true})).rows.at(0);
  // `start` is an offset into the new text. "5.4unal " has 8 bytes, so this is the "T" of the
  // title.
  const auto title = std::ranges::find(row.letters, 8u, &EditablePage::Row::Letter::start);
  ASSERT_NE(title, row.letters.end());
  EXPECT_GT(title->x, std::prev(title)->right);
}

TEST_F(EditPage, SmallerDotsStandWhereTheOthersDo) {
  open("BT /F 10 Tf 20 300 Td (7. Trees) Tj 45 0 Td (. . . . . . . . . . . . 17) Tj ET");
  const std::string text = texts->texts().at(0).text;
  // Counts the dots of the leader and checks their places on the way. Those left of 40 are
  // skipped, as the one behind the "7" is no part of it.
  const auto count_dots = [&](float size) {
    size_t count = 0;
    for (const auto& drawn : need(texts->set({.new_text = text, .size = size})).rows.at(0).drawn)
      if (drawn.text == U"." && drawn.matrix[4] > 40) {
        // A dot and a blank are 5.56 wide at size 10, and the first dot was at 65. The remainder
        // is the distance to the nearest place of that grid, so dots of several entries stay below
        // each other even if this entry has another size.
        EXPECT_NEAR(std::remainder(drawn.matrix[4] - 65, 5.56f), 0, 0.1) << size;
        ++count;
      }
    return count;
  };
  // There were 12 dots. A smaller title leaves room for more of them, a larger one takes some
  // away.
  EXPECT_GT(count_dots(6), 12u) << "more of them, as the title is shorter";
  EXPECT_LT(count_dots(14), 12u);
}

TEST_F(EditPage, SmallerWordsOfAnItemBeginWhereItsOthersDo) {
  open_with("/F 5 0 R",
            "BT /F 12 Tf 20 300 Td (2.) Tj 14 0 Td (The words of an item) Tj 0 -14 Td "
            "(that has two lines) Tj ET");
  const std::string& text = texts->texts().at(0).text;
  // The words began at 34, and so did the second line. The smaller size has to keep this exactly,
  // while the larger number may push them by up to 1.
  for (const float size : {8.f, 13.f})
    EXPECT_NEAR(need(texts->set({.new_text = text, .size = size})).rows.at(0).letters.at(2).x, 34,
                size > 12 ? 1 : 0.1)
        << text;
}

TEST_F(EditPage, AccentsThatAreDrawnByThemselvesGoWithTheirLetter) {
  // The accent is drawn on its own before its letter: "CAF" ends at 40, the accent stands at 41.67
  // and the "E" goes back to 40.
  open("BT /F 10 Tf 20 300 Td (CAF) Tj 21.67 2 Td <b4> Tj -1.67 -2 Td (E here) Tj ET");
  const std::string text = texts->texts().at(0).text;
  // When the letters are set anew, accent and letter become the one letter U+00C9, the fourth
  // drawn one.
  for (const TextWish& wish :
       {TextWish{.new_text = text, .size = 16}, TextWish{.new_text = text, .bold = true}})
    EXPECT_EQ(need(texts->set(wish)).rows.at(0).drawn.at(3).text, U"\u00c9");

  // No letter takes in this one.
  open("BT /F 10 Tf 20 300 Td (q) Tj 1.1 2 Td <88> Tj 4.5 -2 Td (s) Tj ET");
  for (const TextWish& wish : {TextWish{.new_text = texts->texts().at(0).text, .size = 20},
                               TextWish{.new_text = texts->texts().at(0).text, .bold = true}}) {
    const auto drawn = need(texts->set(wish)).rows.at(0).drawn;
    // There is no single letter for "q" with this accent, so it stays a sign of its own, right of
    // where the "q" begins and clearly before the "s".
    EXPECT_EQ(drawn.at(1).text, U"\u02c6");
    EXPECT_GT(drawn[1].matrix[4], drawn[0].matrix[4]);
    EXPECT_GT(drawn.at(2).matrix[4], drawn[1].matrix[4] + 2);
  }
}

TEST_F(EditPage, WhiteWithoutABlankGrowsWithItsLetters) {
  // At size 12 the number ends at 43.35 and the word begins at 44.5. A gap of 1.15 is too small to
  // be read as a blank.
  open("BT /F 12 Tf 20 300 Td (2.10) Tj 24.5 0 Td (Beaconing) Tj ET");
  ASSERT_EQ(texts->texts().at(0).text, "2.10Beaconing");
  // Letter 4 is the "B". Doubling the size doubles the 24.5 before it, so it comes to stand at 20
  // + 49 = 69.
  EXPECT_NEAR(
      need(texts->set({.new_text = "2.10Beaconing", .size = 24})).rows.at(0).letters.at(4).x, 69,
      0.1);
}

TEST_F(EditPage, MirroredLettersGoWithTheirWord) {
  // The reversed "E" between "X" and "TEX" is a text of its own, so it does not appear in these
  // words.
  const std::string text = "Set in X TEX today";
  // Opens the page afresh for each wish, applies it and tells the left edge and the width of the
  // reversed "E", or "gone" when there is none afterwards.
  const auto place_after = [&](TextWish wish) {
    open(
        "BT /F 10 Tf 20 300 Td (Set in X) Tj 43 0 Td (TEX today) Tj ET BT /F 10 Tf -1 0 0 1 62.5 "
        "298 Tm (E) Tj ET");
    EXPECT_EQ(texts->texts().at(0).text, text);
    // A wish without words means the same words in another look.
    if (wish.new_text.empty()) wish.new_text = text;
    EXPECT_EQ(apply(ChangeText{key(), text, std::move(wish)}), "");
    for (const auto& it : texts->texts())
      if (it.text == "E") return fmt::format("{:.0f} {:.0f}", it.box.x, it.box.width);
    return std::string("gone");
  };
  // The letter is mirrored at 62.5 and 6.67 wide, so it reaches from 55.83 to 62.5. This wish
  // changes nothing one can see and gives the place to compare the others with.
  EXPECT_EQ(place_after({.bold = false}), "56 7");
  EXPECT_EQ(place_after({.moved = {50, 30}}), "106 7");
  // The distance of 35.83 from the start of the line doubles to 71.66, which gives 91.66, and the
  // letter is twice as wide.
  EXPECT_EQ(place_after({.size = 20}), "92 13");
  // "again " is 27.24 wide and pushes the letter from 55.83 to 83.07.
  EXPECT_EQ(place_after({.new_text = "Set again in X TEX today"}), "83 7");
  // The words around it are replaced, so the letter has nothing left to stand in and goes with
  // them.
  EXPECT_EQ(place_after({.new_text = "Set in ink today"}), "gone");
}

TEST_F(EditPage, LargerWordsKeepOffTheNextText) {
  open("BT /F 10 Tf 20 300 Td (a cell) Tj 40 0 Td (the next cell) Tj ET");
  // "a cell" is 23.34 wide at size 10. At 14 it ends near 52.7 and leaves 7 before the next cell
  // at 60; at 16 it ends near 57.3 and leaves less than a blank would take.
  EXPECT_TRUE(texts->set({.new_text = "a cell", .size = 14}));
  EXPECT_FALSE(texts->set({.new_text = "a cell", .size = 16})) << "they would be one text";
}

TEST_F(EditPage, ANarrowerLabelDoesNotGoOnRightBesideAnotherText) {
  // Opens the page with the other text 12 lower and `place` further right, and tells whether the
  // label may become 34 wide.
  const auto fits = [&](int place) {
    open(fmt::format("BT /F 10 Tf 20 300 Td (Return values) Tj {} -12 Td (On success, zero) Tj ET",
                     place));
    EXPECT_EQ(texts->texts().at(0).text, "Return values");
    return texts->set({.new_text = "Return values", .width = 34.f}).has_value();
  };
  // The narrow label wraps, and "values" comes onto the line of the other text, ending near 49.
  // Text at 100 is far enough away, text at 56 would be read as its continuation.
  EXPECT_TRUE(fits(80));
  EXPECT_FALSE(fits(36)) << "one line would say \"values On success\"";
}

TEST_F(EditPage, WordsOfSeveralColoursKeepThemInAnotherLook) {
  open("BT /F 10 Tf 20 300 Td 1 0 0 rg (ab) Tj 0 g (cd) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "abcd", {.new_text = "abcd", .bold = true}}), "");
  const auto drawn = need(texts->set({.new_text = "abcd"})).rows.at(0).drawn;
  // The second letter belongs to the red part and the third to the black one. The wish named no
  // colour, so both keep theirs.
  EXPECT_EQ(drawn.at(1).colour, (Colour{255, 0, 0}));
  EXPECT_EQ(drawn.at(2).colour, Colour());

  open("BT /F 12 Tf 20 300 Td (C) Tj /F 9 Tf (OMMON) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "COMMON", {.new_text = "COMMON", .italic = true}}), "");
  const auto capitals = need(texts->set({.new_text = "COMMON"})).rows.at(0).drawn;
  // The same goes for sizes: a wish for italics must not level the 12 of the first letter and the
  // 9 of the others.
  EXPECT_FLOAT_EQ(capitals.at(0).size, 12);
  EXPECT_FLOAT_EQ(capitals.at(1).size, 9) << "small capitals stay small";
}

TEST_F(EditPage, NewWordsLookLikeTheOtherWords) {
  const struct {
    std::string_view what, content, before, after;
    size_t letter;  // of the new text, without its blanks
  } cases[] = {
      {"in place of a lowered letter and a word",
       "(A 2) Tj /F 7 Tf -2 Ts (e) Tj 0 Ts /F 10 Tf (words) Tj", "A 2ewords", "A 2for", 2},
      {"before small capitals", "/F 7 Tf (EX) Tj /F 10 Tf (AMPLE is it) Tj", "EXAMPLE is it",
       "Little EXAMPLE is it", 0},
  };
  for (const auto& it : cases) {
    open(fmt::format("BT /F 10 Tf 20 300 Td {} ET", it.content));
    ASSERT_EQ(texts->texts().at(0).text, it.before) << it.what;
    const auto letter =
        need(texts->set({.new_text = std::string(it.after)})).rows.at(0).drawn.at(it.letter);
    EXPECT_FLOAT_EQ(letter.size, 10) << it.what;
    // Place 5 of the matrix is the height of the baseline, counted from the top. A letter that had
    // taken over the lowering would be at 102.
    EXPECT_NEAR(letter.matrix[5], 100, 0.1) << it.what;
  }
}

TEST_F(EditPage, AlignsOnlyWhatCanBeSeenToMove) {
  // Wishes for the words as they are with another alignment and returns the message, if there is
  // one.
  const auto align = [&](size_t text, Alignment alignment) {
    const std::string words = texts->texts().at(text).text;
    return apply(
        ChangeText{key(), words, {.text = text, .new_text = words, .alignment = alignment}});
  };
  // The text stands at the right of another one on the same line, so centring it would need room
  // that is taken.
  open("BT /F 10 Tf 20 380 Td (Names of all) Tj 210 0 Td (Chapter 2) Tj ET");
  EXPECT_EQ(align(1, Alignment::Center),
            "changing this text would also move other text on the page")
      << "it has no room";
  // White letters on white paper cannot be seen to move, so the change is refused instead of
  // seeming to do nothing.
  open("1 g BT /F 10 Tf 20 300 Td (White on white) Tj ET");
  EXPECT_EQ(align(0, Alignment::Right),
            "something lies over the text, so the change would not be seen");
}

TEST_F(EditPage, SetsATextInAnotherLook) {
  open(paragraph);
  std::string text = texts->texts()[0].text;
  // Nearly all wishes at once, to see that they do not get in each other's way.
  TextWish wish{.new_text = text,
                .bold = true,
                .generic = GenericClass::Serif,
                .size = 12,
                .colour = Colour{0, 0, 255},
                .alignment = Alignment::Right,
                .width = 240.f,
                .moved = {5, 10}};
  // The preview is taken before the change. Afterwards the plain text must give the same rows.
  auto shown = rows(wish);
  EXPECT_EQ(apply(ChangeText{key(), text, wish}), "");
  const auto& changed = texts->texts()[0];
  EXPECT_EQ(changed.text, text);
  EXPECT_TRUE(changed.look.bold);
  EXPECT_EQ(changed.look.generic, GenericClass::Serif);
  EXPECT_NEAR(changed.size, 12, 0.01);
  EXPECT_EQ(changed.colour, (Colour{0, 0, 255}));
  // The text began at 20, is moved by 5 and is 240 wide, so its right edge is at 265.
  EXPECT_NEAR(changed.box.x + changed.box.width, 265, 0.5);
  EXPECT_EQ(rows({.new_text = text}), shown);
  // Others tell words by their blanks.
  const auto& glyphs = texts->model().page.glyphs;
  // A blank has to begin exactly where the letter before it ends. Words placed by jumps without
  // real blanks would run together in programs that look for them.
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
  // The lines are of uneven length, and the next word might fit on some of them. An alignment
  // moves lines and must not fill them anew, so three rows stay three.
  for (Alignment alignment : {Alignment::Center, Alignment::Right})
    EXPECT_EQ(need(texts->set({.new_text = text, .alignment = alignment})).rows.size(), 3u);
}

TEST_F(EditPage, AlignsInItsCell) {
  // 100 wide, between texts in other cells.
  const std::string table =
      "20 290 260 0.5 re 20 310 260 0.5 re 20 290 0.5 20 re 120 290 0.5 20 re 200 290 0.5 20 re "
      "280 290 0.5 20 re f BT /F 10 Tf 1 0 0 1 {} 297 Tm (Word) Tj 1 0 0 1 150 297 Tm (Next one) "
      "Tj 1 0 0 1 206 297 Tm (Last one) Tj ET";
  // The word starts at the left, in the middle and at the right of its cell. From each of these
  // places, each alignment must lead to the same result.
  for (double from : {23., 58., 94.})
    for (const auto& [alignment, place] :
         {std::pair{Alignment::Left, 23.f}, {Alignment::Center, 58.f}, {Alignment::Right, 94.f}}) {
      // "Word" is 23.89 wide in a cell from 20 to 120. Centred it begins at 58, and at the right
      // it begins at 94 and ends near 118, a little before the line.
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
  // The uneven gaps must be the same as before. Setting the text anew for a mere colour would lose
  // them.
  EXPECT_EQ(rows({.new_text = text}), places);
  EXPECT_EQ(now.rows.at(0).drawn.back().colour, red);
  // The line below is a drawing and not a part of the text, and still has to change with the word.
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
  // The "a" doubles its width and ends near 31, so the line has to move behind it from its old
  // place at 26.
  EXPECT_GT(larger.rules[0].box.x, larger.rows.at(0).letters.at(0).right - 0.5f);

  // Gaps are as wide as the blanks of the new letters.
  open("BT /M 10 Tf 20 300 Td (a b c) Tj ET");
  const auto serif = need(texts->set({.new_text = "a b c", .generic = GenericClass::Serif}));
  const auto& letters = serif.rows.at(0).letters;
  // Blanks have no entry in `letters`, so 1 is the "b". The blank between is a quarter of the size
  // in the serif font: 2.5 at 10.
  EXPECT_NEAR(letters.at(1).x - letters.at(0).right, 2.5, 0.1);
}

TEST_F(EditPage, AlignsLinesAndEntriesWithoutACell) {
  open(
      "BT /F 10 Tf 1 0 0 1 200 300 Tm (Scalable Library) Tj 1 0 0 1 184.4 288 Tm (for Large "
      "Problems) Tj 1 0 0 1 216.7 276 Tm (of Any Kind) Tj ET");
  // The three lines begin at different places and end at the same one, which is how the alignment
  // is recognised without a cell around them.
  ASSERT_EQ(texts->texts().at(0).alignment, Alignment::Right);
  const std::string lines = texts->texts()[0].text;
  const auto rows = need(texts->set({.new_text = lines, .alignment = Alignment::Left})).rows;
  // After the change the first two lines must begin at the same place.
  EXPECT_NEAR(rows.at(0).letters.at(0).x, rows.at(1).letters.at(0).x, 0.1);

  // As far as the others of its column, not up to the one beside it.
  open(
      "BT /F 10 Tf 1 0 0 1 20 300 Tm (Oats) Tj 1 0 0 1 154.44 300 Tm (9) Tj 1 0 0 1 20 280 Tm "
      "(Wheat) Tj 1 0 0 1 132.2 280 Tm (12345) Tj 1 0 0 1 20 260 Tm (Rye) Tj 1 0 0 1 148.88 260 "
      "Tm (17) Tj ET");
  const auto& all = texts->texts();
  const auto nine = std::ranges::find(all, "9", &EditablePage::Text::text);
  ASSERT_NE(nine, all.end());
  const auto number = need(texts->set({.text = static_cast<size_t>(nine - all.begin()),
                                       .new_text = "9",
                                       .alignment = Alignment::Left}));
  // The column ends at 160 and its widest entry is 27.8 wide, so the left edge of the column is
  // 132.2. The "9" moves there from 154.44 and stays well away from "Oats".
  EXPECT_NEAR(number.rows.at(0).letters.at(0).x, 132.2, 0.1);
}

TEST_F(EditPage, ALineThatNeedsMoreRoomGoesOnBelow) {
  open("BT /F 10 Tf 20 300 Td (There is no room for more than these words on one line here) Tj ET");
  const std::string text = texts->texts().at(0).text;
  // A larger size and bold letters both make the line wider than its room. It is allowed to wrap
  // since nothing stands below it.
  for (const TextWish& wish :
       {TextWish{.new_text = text, .size = 12}, TextWish{.new_text = text, .bold = true}})
    EXPECT_EQ(need(texts->set(wish)).rows.size(), 2u);
}

TEST_F(EditPage, LettersThatNobodyCanReadGoWithTheOthers) {
  open_with("/F 5 0 R /S 6 0 R", "BT /F 10 Tf 20 300 Td (a ) Tj /S 10 Tf (AB) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
             "<< /Type /Font /Subtype /Type1 /BaseFont /Signs /FirstChar 65 /Widths [600 600] "
             "/Encoding << /Differences [65 /nobody.knows /nor.this] >> >>"});
  const std::string text = texts->texts().at(0).text;
  // The names of the two signs mean nothing, so each is read as U+FFFD, which is EF BF BD in
  // UTF-8.
  ASSERT_EQ(text, "a \xef\xbf\xbd\xef\xbf\xbd");
  // Such signs cannot be written with another font. They have to be scaled in their own, or the
  // line would have two sizes.
  for (const auto& letter : need(texts->set({.new_text = text, .size = 20})).rows.at(0).drawn)
    EXPECT_FLOAT_EQ(letter.size, 20);
  const auto bold = need(texts->set({.new_text = text, .bold = true})).rows.at(0).drawn;
  // Their own font has no bold letters either, so an outline around them makes them thicker.
  EXPECT_GT(bold.back().outline, 0) << "no font has them bold";
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = text, .bold = true, .size = 20}}), "");
  EXPECT_EQ(texts->texts().at(0).text, text);
}

TEST_F(EditPage, ScriptsWithoutSlantedLettersKeepTheirFont) {
  open("BT /C 10 Tf 20 300 Td <4e2d6587> Tj ET");
  const std::string text = texts->texts().at(0).text;
  const auto before = need(texts->set({.new_text = text})).rows.at(0).drawn;
  const auto after = need(texts->set({.new_text = text, .italic = true})).rows.at(0).drawn;
  ASSERT_EQ(after.size(), before.size());
  // A wish for italics finds no slanted font for these letters, and the one they have is better
  // kept than replaced.
  EXPECT_EQ(after[0].font, before[0].font);
}

TEST_F(EditPage, BulletsStayWhateverTheirFontCallsThem) {
  open("BT /A 10 Tf 20 300 Td <88> Tj /F 10 Tf 12 0 Td (An item) Tj ET");
  const std::string text = texts->texts().at(0).text;
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = text, .size = 14}}), "");
  const PageText& now = texts->model().page;
  // The same code in the same Type 3 font shows that the bullet was scaled and not written anew
  // with another font.
  EXPECT_EQ(now.glyphs.at(0).code.value, 0x88u);
  EXPECT_EQ(now.shown.at(now.glyphs[0].shown).state.font->kind(),
            pdf::fonts::ShownFont::Kind::Type3);
}

TEST_F(EditPage, ItemsThatWrapInAnotherSizeGoOnBesideTheirBullet) {
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (\\225) Tj 12 0 Td (You must tell all others that you have "
      "changed "
      "the) Tj 1 0 0 1 20 250 Tm (The house is open on every day of the week, and it stays) Tj T* "
      "(open on Sundays, too.) Tj ET");
  // The leading grows with the size, from 12 to 14.4. The wrapped word begins at 32, below the
  // words of the item, and not at 20 below the bullet.
  EXPECT_THAT(rows({.new_text = texts->texts().at(0).text, .size = 12}),
              testing::ElementsAre("20 100 • You must tell all others that you have changed ",
                                   "32 114 the"));
}

TEST_F(EditPage, LettersThatStandCloserDoSoInAnotherSize) {
  open("BT /F 10 Tf 20 300 Td [(L) 300 (aTeX)] TJ ET");
  const auto row = need(texts->set({.new_text = texts->texts().at(0).text, .size = 20})).rows.at(0);
  // The 300 in the array pulls the "a" back by 3 at size 10. At size 20 the overlap has to be 6,
  // or the letters would look loosely set.
  EXPECT_NEAR(row.letters.at(1).x - row.letters.at(0).right, -6, 0.1);
}

TEST_F(EditPage, LettersThatNoFontWritesOneByOneGrowAsTheyStand) {
  // In Khmer, the sign below the first letter comes behind the second one.
  open_with("/F 5 0 R", "BT /F 10 Tf 20 300 Td (AB) Tj 2 -1 Td (C) Tj 10 1 Td (A) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Khmer /FirstChar 65 /Widths [600 600 0] "
             "/Encoding << /Differences [65 /uni1780 /uni17B6 /uni17BB] >> >>"});
  const std::string text = texts->texts().at(0).text;
  // Collects where the letters of the first row stand, across and down.
  const auto drawn = [&](const TextWish& wish) {
    std::vector<std::array<float, 2>> places;
    for (const auto& letter : need(texts->set(wish)).rows.at(0).drawn)
      places.push_back({letter.matrix[4], letter.matrix[5]});
    return places;
  };
  const auto before = drawn({.new_text = text}), after = drawn({.new_text = text, .size = 20});
  ASSERT_EQ(before.size(), 4u);
  ASSERT_EQ(after.size(), 4u);
  // Measured from the first letter, each distance doubles in both directions, so the group grows
  // like a picture and keeps its shape.
  for (size_t i = 0; i < after.size(); ++i)
    for (size_t axis : {0, 1})
      EXPECT_NEAR(after[i][axis] - after[0][axis], 2 * (before[i][axis] - before[0][axis]), 0.1);
  EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = text, .size = 20}}), "");
  EXPECT_EQ(texts->texts().at(0).text, text);
}

TEST_F(EditPage, CentredLinesInAnotherLookKeepTheirMiddle) {
  // That of a greeting and a name is not the middle of the letter above them.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the clocks were) Tj T* "
      "(striking thirteen. Nobody had seen it coming, or wanted) Tj T* (to say so.) Tj "
      "1 0 0 1 22 260 Tm (In the hope of an answer) Tj 1 0 0 1 65.09 230 Tm (Peter) Tj ET");
  const auto& all = texts->texts();
  const auto text = std::ranges::find(all, "In the hope of an answer", &EditablePage::Text::text);
  ASSERT_NE(text, all.end());
  // The greeting is 110 wide from 22 and the name 24 wide from 65.09, so both have their middle at
  // 77.
  ASSERT_EQ(text->alignment, Alignment::Center);
  const float middle = text->box.x + text->box.width / 2;
  // Smaller letters make the line shorter and bold ones make it longer. In both cases the two ends
  // have to move by the same amount.
  for (TextWish wish : {TextWish{.size = 8}, TextWish{.bold = true}}) {
    wish.text = static_cast<size_t>(text - all.begin()), wish.new_text = text->text;
    const auto letters = need(texts->set(wish)).rows.at(0).letters;
    EXPECT_NEAR((letters.front().x + letters.back().right) / 2, middle, 0.5);
  }
}

TEST_F(EditPage, BothLinesUnderAWordGoWithIt) {
  open("20 297.4 30 0.4 re f 20 295.6 30 0.4 re f BT /F 10 Tf 20 300 Td (Known issues) Tj ET");
  // The two bars, 1.8 apart, are a double underline. If one were missed, it would stay behind when
  // the text moves.
  EXPECT_EQ(texts->underlining(0).rules.size(), 2u);
}

TEST_F(EditPage, LinesInAnotherLookBreakWhereTheyDid) {
  // Larger ones at the right have room at their left.
  open(
      "BT /F 10 Tf 1 0 0 1 200 300 Tm (Scalable Library) Tj 1 0 0 1 184.4 288 Tm (for Large "
      "Problems) Tj 1 0 0 1 216.7 276 Tm (of Any Kind) Tj ET");
  ASSERT_EQ(texts->texts().size(), 1u);
  ASSERT_EQ(texts->texts()[0].alignment, Alignment::Right);
  const std::string text = texts->texts()[0].text;
  // The lines have to keep their breaks and grow to the left, as their right edge is fixed.
  EXPECT_EQ(need(texts->set({.new_text = text, .size = 13})).rows.size(), 3u);

  // An item that becomes narrower goes on below its text, as the one above.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (1. The first item of this list is long enough to go on in) Tj "
      "11 -12 Td (a second line below it.) Tj -11 -18 Td (2. The second item is shorter than it) "
      "Tj "
      "ET");
  const auto item =
      need(texts->set({.text = 1, .new_text = texts->texts().at(1).text, .width = 120.f}));
  ASSERT_EQ(item.rows.size(), 2u);
  // The first item goes on at 31, which is 11 right of its number. The second one had no further
  // line yet, so it takes this indent from the first.
  EXPECT_NEAR(item.rows[1].letters.at(0).x, 31, 0.5);
}

TEST_F(EditPage, AnotherFamilyOfThePageKeepsTheStyle) {
  open_with(
      "/B << /Type /Font /Subtype /Type1 /BaseFont /Times-Bold >> /F << /Type /Font /Subtype "
      "/Type1 /BaseFont /Helvetica >>",
      "BT /B 10 Tf 20 300 Td (Title) Tj /F 10 Tf 0 -40 Td (Words) Tj ET");
  // The page has Helvetica only as a regular font and the title is bold. The new family must not
  // cost it its weight.
  const auto row = need(texts->set({.new_text = "Title", .family = "Helvetica"})).rows.at(0);
  for (const EditablePage::Drawn& letter : row.drawn) {
    EXPECT_TRUE(letter.look.bold);
    EXPECT_EQ(letter.look.generic, GenericClass::Sans);
  }
}

TEST_F(EditPage, NewWordsOfALinkLookLikeThoseBeforeASign) {
  document = need(engine
                      .open_bytes(pdf::small_pdf(
                          {"<< /Type /Catalog /Pages 2 0 R >>",
                           "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] >>",
                           "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Annots [6 0 R] "
                           "/Resources << /Font << "
                           "/F 5 0 R >> >> >>",
                           stream("BT /F 10 Tf 20 300 Td (Clocks ) Tj 0.5 g (#) Tj ET"),
                           "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
                           "<< /Type /Annot /Subtype /Link /Rect [19 298 63 310] >>"}))
                      .wait());
  // The page was opened directly, since it needs a link annotation, so `texts` has to be read by
  // hand.
  read();
  const auto drawn = need(texts->set({.new_text = "Clocks, mills #"})).rows.at(0).drawn;
  // Without blanks, letter 9 is the first "l" of "mills". It stands between the black words and
  // the grey "#" and must be black like the words.
  EXPECT_EQ(drawn.at(9).colour, Colour());
  EXPECT_NE(drawn.back().colour, Colour());
}

}  // namespace
}  // namespace pdf_editor::text_edit
