/*
 * Checks which font, size, weight, colour and place letters get when a PDF text is changed or
 * added, and when the wish is refused instead. A test writes a small page as raw PDF content,
 * opens it and reads it back as texts. From there set() lays out a wish and hands back rows of
 * letters while the page stays as it is, whereas apply() writes the change and gives an empty
 * string on success. After apply() the texts and the model are asked for anew, and the next
 * ChangeText names the text as it then stands. In a row, letters and drawn leave out blanks, so
 * indices into them count visible signs only.
 */
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/fonts/liberation.h"
#include "pdf_engine/fonts/subset.h"
#include "pdf_engine/text_edit/edit_page.h"

namespace pdf_editor::text_edit {
namespace {

/// Two pages, each with a subset of one font that has only the letters of its text.
std::string pages_with_subsets(std::string_view first, std::string_view second) {
  // Objects are numbered by their place in this list, starting at 1. The page tree names its kids
  // before they exist: with two objects here and four for each page, the pages come out as 3 and
  // 7. Another object for each page would need other numbers in /Kids.
  std::vector<std::string> objects = {
      "<< /Type /Catalog /Pages 2 0 R >>",
      "<< /Type /Pages /Kids [3 0 R 7 0 R] /Count 2 /MediaBox [0 0 300 400] >>"};
  for (const std::string_view text : {first, second}) {
    // The number that the page object is about to get. Its content, font and font file follow as
    // page + 1, page + 2 and page + 3, so the order of the push_backs below must stay as it is.
    const size_t page = objects.size() + 1;
    pdf::fonts::CharacterMap characters;
    // Glyph 0 is what a TrueType font draws for letters that it lacks, so it is kept in each
    // subset. A missing letter is then drawn as something, and the code under test must tell that
    // from a real shape.
    pdf::fonts::GlyphSet glyphs{0};
    // The assignment stores the glyph under its letter and hands it on to the set, so the map and
    // the set name the same glyphs. A letter that comes twice changes neither.
    for (const char letter : text)
      glyphs.insert(characters[static_cast<char32_t>(letter)] =
                        pdf::fonts::load_builtin_font({})->glyph(static_cast<char32_t>(letter)));
    const auto program = pdf::fonts::build_font_subset(pdf::fonts::liberation_font_data({}), glyphs,
                                                       {"Own", "Regular", "Own"}, &characters);
    std::string widths;
    // All 26 letters get a width, also those that are not in the subset. The widths therefore
    // promise letters that the font file cannot draw.
    for (int code = 'a'; code <= 'z'; ++code) widths += "500 ";
    objects.push_back(
        fmt::format("<< /Type /Page /Parent 2 0 R /Contents {} 0 R /Resources << /Font << /F {} 0 "
                    "R >> >> >>",
                    page + 1, page + 2));
    objects.push_back(stream(fmt::format("BT /F 10 Tf 20 300 Td ({}) Tj ET", text)));
    // The tag in front of the plus sign tells the two fonts apart: SUBSEA+Own for the first page
    // and SUBSEB+Own for the second. Two equal texts would both get the A.
    objects.push_back(
        fmt::format("<< /Type /Font /Subtype /TrueType /BaseFont /SUBSE{0}+Own /Encoding "
                    "/WinAnsiEncoding /FirstChar 97 /LastChar 122 /Widths [{1}] /FontDescriptor << "
                    "/Type /FontDescriptor /FontName /SUBSE{0}+Own /Flags 32 /FontFile2 {2} 0 R >> "
                    ">>",
                    text == first ? 'A' : 'B', widths, page + 3));
    // If no subset could be built, the font file is an empty stream, and the tests fail later, at
    // what they expect of the letters.
    objects.push_back(stream(program.value_or("")));
  }
  return pdf::small_pdf(objects);
}

TEST_F(EditPage, LettersWithALineAroundThemLookBold) {
  // Text mode 2 fills letters and strokes them, here with a line of 0.5. The "r" at the end of
  // "Bolder" is new and must have the same line.
  open("0.5 w BT /F 10 Tf 2 Tr 20 300 Td (Bold) Tj ET");
  EXPECT_FLOAT_EQ(need(texts->set({.new_text = "Bolder"})).rows[0].drawn.back().outline, 0.5f);
  // A font that nobody has bold gets one, and loses it again. What follows stays as it is.
  open("2 w 1 0 0 rg BT /K 10 Tf 20 300 Td (ba) Tj 0 -50 Td (ab) Tj ET 0 0 m 9 9 l S");
  // It asks for the model at each call, because apply() changes the page between the calls.
  const auto outline = [&](size_t text) { return texts->model().page.shown.at(text).line_width; };
  // The text itself stays the same in both rounds, so only the look can change. The font stays
  // "Capitals" throughout: bold comes from a line of 0.3 around letters of 10, and goes when that
  // line goes.
  for (const bool bold : {true, false}) {
    const std::string text = texts->texts().at(0).text;
    EXPECT_EQ(apply(ChangeText{key(), text, {.new_text = text, .bold = bold}}), "");
    EXPECT_EQ(texts->texts().at(0).look.bold, bold);
    EXPECT_EQ(texts->model().page.shown.at(0).state.font->name(), "Capitals");
    EXPECT_NEAR(outline(0), bold ? 0.3 : 0, 0.01);
    EXPECT_EQ(outline(1), 0);
    // The line width of 2 was set before the first text and still holds for the second one and the
    // stroke at the end. The thin line of the bold letters must not leak out to them.
    EXPECT_EQ(texts->model().page.shown.at(1).drawn_width, 2);
  }
  const std::string more = texts->texts().at(0).text + texts->texts().at(0).text;
  for (const auto& letter : need(texts->set({.new_text = more, .bold = true})).rows[0].drawn)
    EXPECT_GT(letter.outline, 0) << "what is typed looks like the others";
}

TEST_F(EditPage, WhiteLettersOnAPaleGroundAreSeen) {
  // The ground is a grey of 0.94 and the letters are white, so only 0.06 lies between them. The
  // change must be accepted all the same.
  open("0.94 g 0 0 300 400 re f 1 g BT /F 40 Tf 20 300 Td (2/10) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "2/10", {.new_text = "3/10"}}), "");
}

TEST_F(EditPage, LettersDrawnTwiceAreShownTwice) {
  const std::string word = " Td (Bold) Tj ET ";
  // A grey copy lies 0.4 to the right of the black word and is drawn first, as a shadow is. Both
  // copies together are one text to edit.
  open("0.5 g BT /F 10 Tf 20.4 300" + word + "0 g BT /F 10 Tf 20 300" + word);
  const auto drawn = need(texts->set({.new_text = "Bolder"})).rows[0].drawn;
  ASSERT_EQ(drawn.size(), 12u);
  // Six letters drawn twice make twelve entries, in pairs: the grey one from below first, then the
  // black one. A grey of 0.5 is 127.5 of 255, which becomes 128.
  for (size_t i = 0; i < drawn.size(); i += 2) {
    EXPECT_NEAR(drawn[i].matrix[4] - drawn[i + 1].matrix[4], 0.4, 0.01) << i;
    EXPECT_EQ(drawn[i].colour, (Colour{128, 128, 128})) << i;
    EXPECT_EQ(drawn[i + 1].colour, Colour()) << i;
  }
}

TEST_F(EditPage, MostLettersTellHowATextLooks) {
  // One red letter stands in front of eleven black ones in another font. Family and colour of the
  // whole text follow the eleven.
  open("1 0 0 rg BT /M 10 Tf 20 300 Td (A) Tj 0 g /F 10 Tf 10 0 Td (word and more) Tj ET");
  EXPECT_EQ(texts->texts()[0].family, "Helvetica");
  EXPECT_EQ(texts->texts()[0].colour, Colour());
}

TEST_F(EditPage, LettersOnTopGiveTheirColour) {
  const std::string word = "BT /F 10 Tf 20 300 Td (Word) Tj ET ";
  // The same word is drawn twice at the same place, first black and then red. Only the red one can
  // be seen, so the text counts as red, and so does a letter that is added to it.
  open(word + "1 0 0 rg " + word);
  EXPECT_EQ(texts->texts()[0].colour, (Colour{255, 0, 0}));
  EXPECT_EQ(need(texts->set({.new_text = "Words"})).rows[0].drawn.back().colour,
            (Colour{255, 0, 0}));
  // The text is the same before and after, so this is a change of colour alone. It must reach the
  // word that lies on top, or the text would still read as red.
  EXPECT_EQ(apply(ChangeText{key(), "Word", {.new_text = "Word", .colour = Colour{0, 0, 255}}}),
            "");
  EXPECT_EQ(texts->texts()[0].colour, (Colour{0, 0, 255}));
}

TEST_F(EditPage, QuotedWordsKeepTheirFigures) {
  open("BT /F 10 Tf 20 300 Td (all of H) Tj /F 7 Tf -2 Ts (2) Tj /F 10 Tf 0 Ts (O, here) Tj ET");
  // The quotation marks are new and touch "H2O" on both sides, but the "2" between them must stay
  // small. Without blanks the row is a, l, l, o, f, the mark, H and then "2", which is number 7.
  const auto row = need(texts->set({.new_text = "all of “H2O”, here"})).rows.at(0);
  EXPECT_EQ(row.drawn[7].text, U"2");
  EXPECT_NEAR(row.drawn[7].size, 7, 0.1);
  // A circle and its letter are one sign.
  open("BT /F 8 Tf 23 300 Td (c) Tj /C 10 Tf -3.5 0 Td <25ef> Tj /F 10 Tf 13 0 Td (2004) Tj ET");
  EXPECT_EQ(texts->texts().size(), 1u);
}

TEST_F(EditPage, NewWordsLookLikeTheTextAndNotLikeTheNextWord) {
  // The name may have most letters.
  for (const std::string name : {"today", "today-and-tomorrow-and-later"}) {
    open("BT /F 10 Tf 20 300 Td (It is the command ) Tj /M 10 Tf (" + name + ") Tj ET");
    const auto row = need(texts->set({.new_text = "It is the command called " + name})).rows.at(0);
    // A letter's start is its place in the new text, blanks included. "It is the command called "
    // is 25 long, so the name starts there. Each letter is drawn once here, so letters[i] and
    // drawn[i] are the same one.
    for (size_t i = 0; i < row.letters.size(); ++i)
      EXPECT_EQ(row.drawn[i].look.generic == GenericClass::Monospace, row.letters[i].start >= 25)
          << row.letters[i].start;
  }
}

TEST_F(EditPage, NewWordsOfATitleDoNotLookLikeItsPageNumber) {
  // The number has four signs and the title three, so most of the text looks like the number. The
  // new word must follow "The" nevertheless.
  open("BT /M 10 Tf 20 300 Td (The) Tj /F 10 Tf 30 0 Td (1234) Tj ET");
  const auto row = need(texts->set({.new_text = "The day 1234"})).rows.at(0);
  // The "d" of "day" is at place 4 of the new text. Its index in the row is smaller, as the blank
  // in front of it is not counted, hence the search.
  const auto letter = std::ranges::find(row.letters, 4u, [](auto& it) { return it.start; });
  ASSERT_NE(letter, row.letters.end());
  EXPECT_EQ(row.drawn[static_cast<size_t>(letter - row.letters.begin())].look.generic,
            GenericClass::Monospace);
}

TEST_F(EditPage, NewWordsLookLikeOthersOfTheirScriptAndNotLikeASign) {
  // Each pair is a page and the text that replaces its own. In the first, a Latin word is added
  // behind East Asian letters and must look like "PDF". In the others, a word takes the place of a
  // sign or is put in front of it, and must look like the name behind. The octal 225 is a bullet
  // in WinAnsi encoding, and 210 is the circumflex "ˆ".
  for (const auto& [content, after] :
       {std::pair("BT /M 10 Tf 20 300 Td (PDF) Tj /C 10 Tf 20 0 Td <4E004E01> Tj ET",
                  "PDF 一丁 file"),
        std::pair("BT /F 10 Tf 20 300 Td (\\225) Tj /M 10 Tf 10 0 Td (name) Tj ET", "to name"),
        std::pair("BT /F 10 Tf 20 300 Td ({) Tj /M 10 Tf 4 0 Td (one,two) Tj ET", "to {one,two"),
        // This sign is a letter, and TeX's bullet.
        std::pair("BT /F 10 Tf 20 300 Td (\\210) Tj /M 10 Tf 10 0 Td (name) Tj ET", "to name")}) {
    open(content);
    const auto row = need(texts->set({.new_text = after})).rows.at(0);
    // Both ends are checked because the new word is last in the first case and first in the
    // others. The other end shows that the old letters kept their look.
    EXPECT_EQ(row.drawn.front().look.generic, GenericClass::Monospace) << after;
    EXPECT_EQ(row.drawn.back().look.generic, GenericClass::Monospace) << after;
  }
}

TEST_F(EditPage, FirstWordsOfAnItemDoNotLookLikeItsDash) {
  // The octal 226 is an en dash in WinAnsi encoding. It is the same sign as the one in the new
  // text, so it stays in its own font while "new" takes the look of "name".
  open("BT /F 10 Tf 20 300 Td (\\226) Tj /M 10 Tf 10 0 Td (name) Tj ET");
  const auto drawn = need(texts->set({.new_text = "– new name"})).rows.at(0).drawn;
  EXPECT_NE(drawn.at(0).look.generic, GenericClass::Monospace);
  EXPECT_EQ(drawn.at(1).look.generic, GenericClass::Monospace);
}

TEST_F(EditPage, BulletsStayWhenLettersAreTypedRightBehindThem) {
  open("BT /F 10 Tf 20 300 Td (\\210) Tj /M 10 Tf 10 0 Td (name) Tj ET");
  // There is no blank between the sign and the new "a", so both are in one word. The sign must
  // still keep the font that it has on the page, and the "a" must not take it over.
  const auto drawn = need(texts->set({.new_text = "ˆa name"})).rows.at(0).drawn;
  EXPECT_TRUE(drawn.at(0).font);
  EXPECT_EQ(drawn.at(1).look.generic, GenericClass::Monospace);
}

TEST_F(EditPage, NewWordsAreReadableWhateverTheFontSays) {
  open("BT /Y 10 Tf 20 300 Td (X) Tj ET");
  // An empty font in a drawn letter means that none of the document's fonts is used for it. The
  // font here draws signs under the names of letters, so "no" would be unreadable in it.
  EXPECT_FALSE(need(texts->set({.new_text = "no"})).rows.at(0).drawn[0].font);
}

TEST_F(EditPage, NewWordsAreNotWrittenInLettersOfAnotherScript) {
  // The letters are Latin by name, but capitals in the middle of words, as in "edKun", show that
  // the font draws another script under these names.
  open(
      "BT /F 10 Tf 14 TL 20 300 Td (edKun idik msAi, rAelTA aAmAr TAkAr) Tj T* (jAmATA mAiT kAer "
      "idel. kAdAY mAKAm) Tj T* (heY egeC ekbAer. clet jAen nA, GAeR) Tj ET");
  std::string text = texts->texts().at(0).text;
  // The place is searched in the text as it was read back, with its lines joined. If "clet" were
  // not there, replace() would throw and not change something else.
  text.replace(text.find("clet"), 4, "then");
  const auto drawn = need(texts->set({.new_text = text})).rows.at(2).drawn;
  const auto is_new = [](const auto& letter) { return !letter.font; };
  // Only the four letters of "then" are without a font of the document. All the others in the
  // third line keep theirs.
  EXPECT_EQ(std::ranges::count_if(drawn, is_new), 4);
}

TEST_F(EditPage, LettersThatJoinAreRefusedForThatReason) {
  open("BT /F 10 Tf 20 300 Td (Word) Tj ET");
  // Devanagari letters change their form when they join, which is another reason to refuse than a
  // sign that no font has. The two kinds must stay apart, both for changed texts and for new ones.
  for (const auto& [text, why] : {std::pair("हिन्दी", EngineError::Kind::JoinedLetters),
                                  {"\U0010fffd", EngineError::Kind::NoFontForText}}) {
    EXPECT_EQ(texts->set({.new_text = text}).error(), why) << text;
    EXPECT_EQ(texts->set(AddText{.page = key(), .text = text, .box = {50, 100}}).error(), why);
  }
}

TEST_F(EditPage, WordsBetweenEastAsianLettersLeaveThemAlone) {
  // The codes are "以" and the East Asian full stop. The words go in between them, and both must
  // still have their font from the page.
  open("BT /C 10 Tf 20 300 Td <4ee53002> Tj ET");
  const auto row = need(texts->set({.new_text = "以 – hope。"})).rows.at(0);
  EXPECT_TRUE(row.drawn.front().font);
  EXPECT_TRUE(row.drawn.back().font);
}

TEST_F(EditPage, NewWordsBehindAFormulaLookLikeTheWordsBeforeIt) {
  // The red "x" is the last letter in front of the new word, but it is only a formula. The words
  // around it are black, so "go" must be black too. Its "g" is number 4, after L, e, t and x.
  open("BT /F 10 Tf 20 300 Td (Let) Tj 1 0 0 rg 17 0 Td (x) Tj 0 g 5 0 Td (,) Tj ET");
  ASSERT_EQ(texts->texts()[0].text, "Let x,");
  EXPECT_EQ(need(texts->set({.new_text = "Let x go,"})).rows[0].drawn[4].colour, Colour());
}

TEST_F(EditPage, NewWordsBehindAnIndexAreAsLargeAsItsLetter) {
  // The index is at 7 and stands 2 below the line. Words typed behind it must go back to the size
  // 10 of its letter.
  open("BT /F 10 Tf 20 300 Td (x) Tj /F 7 Tf 5 -2 Td (2) Tj ET");
  EXPECT_FLOAT_EQ(need(texts->set({.new_text = "x2 of it"})).rows.at(0).drawn.back().size, 10);
  // Behind a comma that follows a raised figure, too.
  open("BT /F 10 Tf 20 300 Td (The names) Tj /F 7 Tf 4 Ts (2) Tj /F 10 Tf 0 Ts (, and more) Tj ET");
  EXPECT_FLOAT_EQ(
      need(texts->set({.new_text = "The names2,s are more"})).rows.at(0).drawn.at(9).size, 10);
}

TEST_F(EditPage, WordsInPlaceOfALoweredSignStandOnTheLine) {
  // The star is the last sign of the old text, stands 2 below the line and is replaced with all
  // the rest. The new words must not inherit its lower place: matrix[5] is the height, and it has
  // to be equal at both ends.
  open("BT /M 10 Tf 1 0 0 rg 20 300 Td (Package) Tj 0 g (: ) Tj -2 Ts (*) Tj ET");
  const auto row = need(texts->set({.new_text = "Between them"})).rows.at(0);
  EXPECT_NEAR(row.drawn.back().matrix[5], row.drawn.front().matrix[5], 0.1);
}

TEST_F(EditPage, WordsInFrontOfABoldDashLookLikeTheItem) {
  // Only the dash is in the bold font. "New" comes before it, at the very start of the text, where
  // the dash would be its nearest neighbour.
  open("BT /D 10 Tf 20 300 Td (-) Tj /F 10 Tf ( The item) Tj ET");
  const auto row = need(texts->set({.new_text = "New - The item"})).rows.at(0);
  EXPECT_FALSE(row.drawn.front().look.bold);
}

TEST_F(EditPage, DigitsTypedInFrontOfAnIndexBelongToIt) {
  open("BT /F 10 Tf 20 300 Td (y = x) Tj /F 7 Tf -2 Ts (2) Tj ET");
  // The "4" goes between a letter of size 10 and an index of size 7. As a digit next to a digit it
  // belongs to the index. It is number 3 in the row, after y, = and x.
  const auto set = texts->set({.new_text = "y = x42"});
  ASSERT_TRUE(set.has_value());
  EXPECT_FLOAT_EQ(set->rows.at(0).drawn.at(3).size, 7);
}

TEST_F(EditPage, NewLettersBehindTheBracketOfALinkHaveItsColour) {
  // The blue ends before the closing bracket, so the bracket and what follows are black. The new
  // "s" comes right behind the bracket or one blank later, and is black in both cases.
  open("BT /F 10 Tf 0 0 1 rg 20 300 Td (The home \\(link) Tj 0 g (\\) {) Tj ET");
  for (const std::string after : {"The home (link)s {", "The home (link) so"}) {
    const auto row = need(texts->set({.new_text = after})).rows[0];
    // Neither text has another "s" before the new one, so the first that is found is the right
    // one.
    const auto letter =
        std::ranges::find(row.letters, after.find('s'), [](auto& it) { return it.start; });
    ASSERT_NE(letter, row.letters.end());
    EXPECT_EQ(row.drawn[static_cast<size_t>(letter - row.letters.begin())].colour, Colour())
        << after;
  }
}

TEST_F(EditPage, APassageWrittenAnewLooksLikeMostOfTheOldOne) {
  // "Note" and "April" are monospaced, but the long part between them is not. The first new text
  // begins with "No" as the old one does, and still these two letters must not keep the font of
  // "Note".
  for (const std::string next : {"Nobody knows what the weather is going to be like",
                                 "Everybody knew how it went when a house burnt"}) {
    open(
        "BT 20 300 Td /M 10 Tf (Note) Tj /F 10 Tf ( that it was a bright day in ) Tj "
        "/M 10 Tf (April) Tj ET");
    ASSERT_EQ(texts->texts().size(), 1u);
    EXPECT_EQ(apply(ChangeText{key(), texts->texts()[0].text, {.new_text = next}}), "");
    EXPECT_EQ(texts->texts()[0].text, next);
    // Fonts are told apart by address, so two fonts with the same name would count as two. Each
    // glyph points to the piece of shown text that it came with, and that piece holds the font.
    std::set<const void*> fonts;
    const PageText& page = texts->model().page;
    for (const Glyph& glyph : page.glyphs) fonts.insert(page.shown[glyph.shown].state.font.get());
    EXPECT_EQ(fonts.size(), 1u) << next;
    EXPECT_EQ(texts->texts()[0].family, "Helvetica");
  }
}

TEST_F(EditPage, NewLettersAreSmallCapitalsAndSpreadOutAsTheOthers) {
  // In this font the codes of "A" and "a" both read as "a", so only the code tells which form is
  // drawn. The first text uses the capital codes throughout, and the changed letters must do so
  // too.
  open("BT /S 10 Tf 20 300 Td (ABBA) Tj 0 -50 Td (abba abba) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "abba", {.new_text = "baab"}}), "");
  // Blanks have codes below "a", too. The first text gives four and the blank in "abba abba" gives
  // the fifth.
  const auto capitals = std::ranges::count_if(texts->model().page.glyphs,
                                              [](const Glyph& it) { return it.code.value < 'a'; });
  EXPECT_EQ(capitals, 5) << "and a blank";
  // A letter that stays keeps the form that it has, though the font has another one for it.
  open("BT /S 10 Tf 20 300 Td (Abba) Tj ET");
  EXPECT_EQ(apply(ChangeText{key(), "abba", {.new_text = "abbab"}}), "");
  EXPECT_EQ(texts->model().page.glyphs.at(0).code.value, 'A');

  // Each letter is 5.56 wide but the next one starts 6.56 further on, so they are spread by 1.
  open(
      "BT /F 10 Tf 20 300 Td (o) Tj 6.56 0 Td (p) Tj 6.56 0 Td (e) Tj 6.56 0 Td (n) Tj 6.56 0 Td "
      "(e) Tj 6.56 0 Td (d) Tj ET");
  const auto row = need(texts->set({.new_text = "one"})).rows.at(0);
  EXPECT_NEAR(row.letters[1].x - row.letters[0].right, 1, 0.1);
  const auto words = need(texts->set({.new_text = "I opened"})).rows.at(0).letters;
  // A blank is 2.78 wide at this size, and a spread text has the extra 1 on both sides of it: 2.78
  // + 2 = 4.78 between "I" and "o".
  EXPECT_NEAR(words[1].x - words[0].right, 2.78 + 2, 0.1);

  // What the font lacks is a capital, as small as the others.
  open("BT /K 10 Tf 20 300 Td (abba) Tj ET");
  const auto capital = need(texts->set({.new_text = "abba cd"})).rows.at(0).drawn.back();
  EXPECT_EQ(capital.text, U"D");
  EXPECT_LT(capital.size, 8);

  // Words that begin in small capitals are as large as the rest.
  open("BT /F 7 Tf 20 300 Td (EXP) Tj /F 10 Tf (EYES are here) Tj ET");
  EXPECT_FLOAT_EQ(need(texts->set({.new_text = "They are here"})).rows.at(0).drawn[0].size, 10);

  // So are those in front of a small bullet.
  open(
      "BT /F 8 Tf 20 301 Td (\\225) Tj /F 10 Tf 10 -1 Td (Trees are here, and all of the "
      "houses) Tj 0 -12 Td (are there) Tj ET");
  const std::string item = "• Trees are here, and all of the houses are there";
  ASSERT_EQ(texts->texts().at(0).text, item);
  EXPECT_FLOAT_EQ(need(texts->set({.new_text = "Old " + item})).rows.at(0).drawn[0].size, 10);

  // Nor are there other small capitals than large ones in another size.
  open("BT /F 10 Tf 20 300 Td (O) Tj /F 8 Tf (LD ) Tj /F 10 Tf (H) Tj /F 8 Tf (OUSES) Tj ET");
  const auto scaled = need(texts->set({.new_text = "OLD Trees"})).rows.at(0).drawn;
  EXPECT_EQ(scaled.back().text, U"S");
  EXPECT_FLOAT_EQ(scaled.back().size, 8);

  // Whatever stands around such a name, another one looks like it.
  open("BT /F 10 Tf 20 300 Td (By J) Tj /F 8 Tf (IM) Tj /F 10 Tf ( and others) Tj ET");
  const auto name = need(texts->set({.new_text = "By PAUL and others"})).rows.at(0).drawn;
  for (const auto& [text, size] : {std::pair(U'P', 10), {U'U', 8}})
    EXPECT_TRUE(std::ranges::any_of(name, [&](const auto& it) {
      return it.text.front() == text && std::abs(it.size - size) < 0.01;
    })) << size;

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
  // The spread of 5 is taken back by 500 thousandths behind most letters. Behind the "s" only 2.5
  // is taken back, which leaves a gap of 2.5 for the blank. The dots keep their full 5, and must
  // not make the letters look spread.
  open(
      "BT /F 10 Tf 5 Tc 20 300 Td [(O)500(n)500(e)500(s)250(w)500(e)500(r)500(e)100(.......)] TJ "
      "ET");
  EXPECT_EQ(texts->texts()[0].text.substr(0, 9), "Ones were");

  // What stands close behind a word or a number stays there when that changes.
  open("BT /F 10 Tf 20 300 Td [(buffer 30)-160(>)-700(is used)] TJ ET");
  ASSERT_EQ(texts->texts()[0].text, "buffer 30 > is used");
  const auto close = need(texts->set({.new_text = "buffer 54 > is used"})).rows.at(0).letters;
  EXPECT_NEAR(close[8].x - close[7].right, 1.6, 0.1);

  // In the place of a sign, a word stands off from the one in front.
  open("BT /F 10 Tf 20 300 Td [(t)-700(log)-160(-dir)-600(and)] TJ ET");
  ASSERT_EQ(texts->texts()[0].text, "t log -dir and");
  const auto apart = need(texts->set({.new_text = "t log map and"})).rows.at(0).letters;
  EXPECT_GT(apart[4].x - apart[3].right, 2.5);

  // It stands off from the one behind it, too.
  open("BT /F 10 Tf 20 300 Td [(-)-200(and all of it)] TJ ET");
  ASSERT_EQ(texts->texts()[0].text, "- and all of it");
  const auto behind = need(texts->set({.new_text = "map and all of it"})).rows.at(0).letters;
  EXPECT_GT(behind[3].x - behind[2].right, 2.5);

  // A word has no wider gap behind it where a bullet had.
  open("BT /F 10 Tf 20 300 Td [(\\225)-700(and all of it)] TJ ET");
  const auto next = need(texts->set({.new_text = "map and all of it"})).rows.at(0).letters;
  EXPECT_NEAR(next[3].x - next[2].right, 2.78, 0.1);

  // The white behind a bold name stays there when its last word goes.
  open("BT /D 10 Tf 20 300 Td [(To be)-600] TJ /F 10 Tf (This is all) Tj ET");
  ASSERT_EQ(texts->texts()[0].text, "To be This is all");
  const auto named = need(texts->set({.new_text = "To This is all"})).rows.at(0).letters;
  EXPECT_NEAR(named[2].x - named[1].right, 6, 0.1);

  // A program that moved each letter had other widths in mind than the font.
  open("BT /F 10 Tf 20 300 Td [(n)-100(e)50(n)-100(e)50(n)-100(e)50(n)-100(e)] TJ ET");
  // The unchanged text gives the distances to compare with. The new text begins with "e", so its
  // first step is the second one of the old text, and its second step is the first.
  const auto old = need(texts->set({.new_text = "nenenene"})).rows.at(0).letters;
  const auto moved = need(texts->set({.new_text = "enen"})).rows.at(0).letters;
  EXPECT_NEAR(moved[1].x - moved[0].x, old[2].x - old[1].x, 0.01);
  EXPECT_NEAR(moved[2].x - moved[1].x, old[1].x - old[0].x, 0.01);

  // This file says that its letters are wider than they are. New ones are not.
  open("BT /F 10 Tf 20 300 Td [(n)350(u)350(m)350(b)350(e)350(r)] TJ ET");
  const auto wide = need(texts->set({.new_text = "number er"})).rows.at(0).letters;
  EXPECT_NEAR(wide.at(7).x - wide.at(6).right, 0, 0.1);

  // Letters stand as close as the same two elsewhere, unless a word ends between them.
  open("BT /F 10 Tf 20 300 Td [(T)80(o tame a li)-100(on, T)80(ell us)] TJ ET");
  const auto closer = need(texts->set({.new_text = "To tame a lion, Tom lions"})).rows.at(0);
  // In the new row "T" and "o" of "Tom" are letters 12 and 13, and they are as close as in the
  // first word.
  EXPECT_NEAR(closer.letters[13].x - closer.letters[12].right, -0.8, 0.05);
  // The "i" and "o" of "lions" are letters 16 and 17. They stand at their plain widths, without
  // the extra 1 of the old "lion".
  EXPECT_NEAR(closer.letters[17].x - closer.letters[16].right, 0, 0.05);

  // Only "To" stands closer.
  open("BT /F 10 Tf -0.8 Tc 20 300 Td (To c) Tj 0 Tc 17 0 Td (ustom houses) Tj ET");
  const auto word = need(texts->set({.new_text = "To cases houses"})).rows.at(0);
  EXPECT_NEAR(word.letters[5].x - word.letters[4].right, 0, 0.1);
}

/// A font that calls its letters something else.
std::vector<std::string> renamed_letters(std::string_view names) {
  // These become objects 5 to 8: the font, its descriptor, the font file and the ToUnicode map,
  // and they refer to each other by these numbers. Codes have two bytes and are glyph numbers of
  // the font file, as both maps are Identity. What a letter looks like thus depends on its code
  // alone, and what it says only on the names given.
  return {
      "<< /Type /Font /Subtype /Type0 /BaseFont /Own /Encoding /Identity-H /ToUnicode 8 0 R "
      "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Own /CIDSystemInfo "
      "<< /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> /CIDToGIDMap /Identity /DW "
      "556 /FontDescriptor 6 0 R >>] >>",
      "<< /Type /FontDescriptor /FontName /Own /Flags 4 /FontFile2 7 0 R >>",
      stream(pdf::fonts::liberation_font_data({}).view()),
      stream(fmt::format("1 begincodespacerange <0000> <ffff> endcodespacerange {}", names))};
}

TEST_F(EditPage, SmallCapitalsDoNotMixWithOtherLetters) {
  // Letters 0x64 to 0x67 are the small capitals, and most of "b", "c" and "d" on the page.
  const auto codes = [&](size_t text, const std::string& before, const std::string& after) {
    open_with(
        "/F 5 0 R",
        "BT /F 10 Tf 20 300 Td <00440044> Tj 0 -50 Td <006500640067> Tj 0 -50 Td "
        "<0065006600670065006600670044004500460047> Tj ET",
        renamed_letters("2 beginbfrange <0044> <0048> <0061> <0064> <0067> <0061> endbfrange"));
    EXPECT_EQ(apply(ChangeText{key(), before, {.text = text, .new_text = after}}), "");
    // The line is found by its height: text 0 stands at 300 and text 1 at 250. Blanks are skipped,
    // so a list shows only the letters.
    std::string list;
    for (const Glyph& glyph : texts->model().page.glyphs)
      if (std::abs(glyph.origin.y - (text == 0 ? 300 : 250)) < 1 && !glyph.is_blank())
        list += fmt::format("{:x} ", glyph.code.value);
    return list;
  };
  // The page has small capitals for "c", "b" and "d" more often, but the word that is replaced was
  // in ordinary letters.
  EXPECT_EQ(codes(0, "aa", "cbd"), "46 45 47 ");
  // Here 0x66, 0x64 and 0x65 are "c", "a" and "b" of the small capitals, since the old word had
  // these.
  EXPECT_EQ(codes(1, "bad", "cab"), "66 64 65 ");
  EXPECT_EQ(codes(1, "bad", "ebc"), "48 45 46 ") << "there is no such \"e\"";
  EXPECT_EQ(codes(1, "bad", "cab ebc"), "46 44 45 48 45 46 ") << "nor for half of the words";

  // Other small capitals say that they are large ones. Those that the page lacks are made so.
  open_with("/F 5 0 R", "BT /F 10 Tf 20 300 Td <0031005200560048> Tj ET",
            renamed_letters("1 beginbfrange <0024> <003d> <0041> endbfrange 8 beginbfchar <0044> "
                            "<0041> <0046> <0043> <0048> <0045> <0050> <004d> <0051> <004e> <0052> "
                            "<004f> <0055> <0052> <0056> <0053> endbfchar"));
  EXPECT_EQ(apply(ChangeText{key(), "NOSE", {.new_text = "MOTOR"}}), "");
  std::string list;
  for (const Glyph& glyph : texts->model().page.glyphs)
    list +=
        fmt::format("{:x}:{:.0f} ", glyph.code.value, texts->model().page.shown[glyph.shown].size);
  // "M" is large like the "N" it replaces: 0x24 + 12 = 0x30. Both "O" are the small ones of the
  // page. For "T" and "R" the page shows no small letter, so the large 0x37 and 0x35 are drawn at
  // 8, though the font names a small "R", 0x55.
  EXPECT_EQ(list, "30:10 52:10 37:8 52:10 35:8 ");

  // The bold ones of TeX are not those of its other bold letters, whatever both are called.
  const auto font = [](std::string_view name, int width_of_o) {
    return fmt::format(
        "<< /Type /Font /Subtype /Type1 /BaseFont /{} /Encoding /WinAnsiEncoding "
        "/FirstChar 110 /Widths [500 {}] >>",
        name, width_of_o);
  };
  // The first font gives its "o" no width, so it cannot supply the new letter. The second has one,
  // and its name differs little, but it must not be used.
  open_with("/F 5 0 R /G 6 0 R", "BT /F 10 Tf 20 300 Td (nn) Tj /G 10 Tf 0 -50 Td (on) Tj ET",
            {font("SFBX1200", 0), font("SFXC1200", 600)});
  EXPECT_EQ(apply(ChangeText{key(), "nn", {.new_text = "non"}}), "");
  // The new word stands at 300 and the other at 250. The height keeps the "o" of "on", which
  // rightly has the second font, out of the check.
  for (const Glyph& glyph : texts->model().page.glyphs)
    if (glyph.text == U"o" && glyph.origin.y > 299)
      EXPECT_NE(texts->model().page.shown[glyph.shown].state.font->name(), "SFXC1200");
}

TEST_F(EditPage, LettersNeedTheirOwnWidthNotThatOfAnotherEncoding) {
  // Where the widths have "ê", the encoding of the font has "Œ".
  const std::vector<int> widths(125, 556);
  open_with("/F 5 0 R", "BT /F 10 Tf 20 300 Td (nno) Tj ET",
            {fmt::format("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 110 "
                         "/Widths [{}] >>",
                         fmt::join(widths, " "))});
  const auto letters = need(texts->set({.new_text = "nŒo"})).rows.at(0).letters;
  // "Œ" is a full em wide in Helvetica, so 10 at this size. The width given for its code would
  // make it 5.56, and the next letter would be drawn over it.
  EXPECT_NEAR(letters.at(1).right - letters.at(1).x, 10, 0.1);
}

TEST_F(EditPage, JoinsCapitalsThatThePageHasInOnePiece) {
  // Two words are divided at the ends of lines. The first line also has "without" in one piece, so
  // "WITH-" and "OUT" are joined without the hyphen. Nothing on the page says that for
  // "HOME-MADE", which keeps its hyphen.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (It is given without any, and it comes WITH-) Tj T* (OUT A "
      "WARRANTY in any of its HOME-) Tj T* (MADE parts.) Tj ET");
  EXPECT_EQ(texts->texts().at(0).text,
            "It is given without any, and it comes WITHOUT A WARRANTY in any of its HOME-MADE "
            "parts.");
  // The dictionary of hyphen-en-us tells the others.
  open(
      "BT /F 10 Tf 12 TL 20 300 Td (IN NO EVENT SHALL THE HOLDERS OR CONSE-) Tj T* (QUENTIAL "
      "OWNERS OF HOUSES AND GARDENS BE LIABLE.) Tj ET");
  EXPECT_THAT(texts->texts().at(0).text, ::testing::HasSubstr("CONSEQUENTIAL"));
}

TEST_F(EditPage, TheNumberOfANoteIsNoPartOfADividedWord) {
  // A number follows the second half of the divided word without a blank, either raised and small
  // or with a raised figure of its own, the octal 271. If it counted as part of the word,
  // "strikingly" would not be found and the hyphen would stay.
  for (const char* note : {"4 Ts /F 6 Tf (12) Tj 0 Ts /F 10 Tf", "(1\\271) Tj"}) {
    open(
        fmt::format("BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day, and the clocks were "
                    "strik-) Tj T* (ingly) Tj {} ( late in all of the houses and gardens.) Tj ET",
                    note));
    EXPECT_THAT(texts->texts().at(0).text, ::testing::HasSubstr("strikingly"));
  }
}

TEST_F(EditPage, NewTextsCanHaveTheFontsOfThePage) {
  open("BT /F 10 Tf 20 300 Td (old) Tj ET");
  // The key is made from the family name that the page's text reports, so the new text can use the
  // font that is there already. Reading it back must give that same family.
  const std::string family = texts->family_key_of("Helvetica");
  EXPECT_EQ(apply(AddText{.page = key(), .text = "new", .box = {50, 200}, .family = family}), "");
  ASSERT_EQ(texts->texts().size(), 2u);
  EXPECT_EQ(texts->texts()[1].family, "Helvetica");
}

TEST_F(EditPage, ShowsTheCapitalsOfFontsThatCallThemSmall) {
  // The whole font file goes into each document, so what is tested depends only on the names and
  // widths that the font states.
  const std::string file(pdf::fonts::liberation_font_data({}).view());
  // The font becomes object 5 and its names object 8. Codes 1 to 9 draw C, D, E, H, K, O, a, b and
  // d, and the names say what each of them reads as. No widths are listed, so the descriptor's 500
  // holds for all.
  const auto show = [&](std::string_view content, std::string_view names) {
    open_with("/F 5 0 R", content,
              {"<< /Type /Font /Subtype /TrueType /BaseFont /Own /Encoding << /BaseEncoding "
               "/WinAnsiEncoding /Differences [1 /C /D /E /H /K /O /a /b /d] >> "
               "/FirstChar 0 /LastChar 255 /FontDescriptor 6 0 R /ToUnicode 8 0 R >>",
               "<< /Type /FontDescriptor /FontName /Own /Flags 32 /FontFile2 7 0 R "
               "/MissingWidth 500 >>",
               stream(file), stream(names)});
  };
  // The code of "L" is named "l", so the text reads "ll" although its first letter is drawn as a
  // capital. The unchanged wish must give two different shapes, each from its own code.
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
  // The wish repeats letters after the replaced word. All six, the "é" included, belong to a font
  // whose name ends with "Own", so the letter that was added counts as one of the text's own.
  const auto letters = need(texts->set({.new_text = "eaoéoe"})).rows.at(0).drawn;
  ASSERT_EQ(letters.size(), 6u);
  for (const EditablePage::Drawn& letter : letters)
    EXPECT_TRUE(letter.font && letter.font->name().ends_with("Own")) << "as if it had been there";
}

TEST_F(EditPage, FontsWithNothingButDigitsLookLikeTheirFamily) {
  const std::string serif(pdf::fonts::liberation_font_data(pdf::fonts::LiberationFont::for_look(
                                                               {.generic = GenericClass::Serif}))
                              .view());
  // The two fonts become objects 5 and 6 and share the font file 9. The second gives a width for
  // code 56 alone, which is "8", so its widths say nothing about serifs. Its family can only be
  // known from the other font, "Own".
  open_with("/F 5 0 R /N 6 0 R",
            "BT /F 10 Tf 20 300 Td (bright cold days) Tj /N 10 Tf 0 -50 Td (8) Tj ET",
            {"<< /Type /Font /Subtype /TrueType /BaseFont /Own /FirstChar 97 /Widths [444 500 444 "
             "500 444 333 500 500 278 278 500 278 778 500 500 500 500 333 389 278 500 500 722 500 "
             "500 444] /FontDescriptor 7 0 R >>",
             "<< /Type /Font /Subtype /TrueType /BaseFont /OwnExpert /FirstChar 56 /Widths [500] "
             "/FontDescriptor 8 0 R >>",
             "<< /Type /FontDescriptor /FontName /Own /Flags 32 /FontFile2 9 0 R >>",
             "<< /Type /FontDescriptor /FontName /OwnExpert /Flags 32 /FontFile2 9 0 R >>",
             stream(serif)});
  EXPECT_EQ(need(texts->set({.text = 1, .new_text = "Ő"})).rows.at(0).drawn.at(0).look.generic,
            GenericClass::Serif);
}

/// It leaves out the fractions of a thousandth that letters are wide.
TEST_F(EditPage, ShowsLettersWhereThePageRendererPutsThem) {
  open_with("/F 5 0 R", "BT /F 100 Tf 20 300 Td (aaa) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 97 /Widths [500.9] "
             ">>"});
  const auto row = need(texts->set({.new_text = "aaaa"})).rows.at(0);
  // The layout keeps the exact width: 20 + 3 * 50.09 = 170.27. What is drawn uses 500 in place of
  // 500.9: 20 + 3 * 50 = 170. At a size of 100 the difference is large enough to be measured.
  EXPECT_NEAR(row.letters.at(3).x, 170.27, 0.01);
  EXPECT_NEAR(row.drawn.at(3).matrix[4], 170, 0.01);
}

TEST_F(EditPage, TakesMissingLettersFromOtherPages) {
  // The document has two pages, so it is opened here from its bytes, and read() then has to fill
  // in the texts. The page to edit is the first one, with "abc".
  document = need(engine.open_bytes(pages_with_subsets("abc", "xyz")).wait());
  read();
  const auto set = need(texts->set({.new_text = "abz"}));
  ASSERT_EQ(set.rows.at(0).drawn.size(), 3u);
  // The "z" is taken from the subset of the second page. It needs a font and a shape: the font to
  // write it into the page, and the shape to show it before that.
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
  // The letters are joined in the order of the map, so the comparison holds only as long as that
  // goes from the lowest letter to the highest.
  for (const auto& [character, shape] : shapes) known += character;
  EXPECT_EQ(known, U"abcz");
}

TEST_F(EditPage, LatinWordsInAnotherScriptLookLikeTheOthers) {
  // The codes of "a" to "c" are named as three Armenian letters. A text of two words and a text of
  // a single letter are tried, as the latter says even less about its font.
  for (const auto& [shown, text] :
       {std::pair("[(abc)-300(cab)]", "աբգ գաբ"), std::pair("[(a)]", "ա")}) {
    open_with("/F 5 0 R /T << /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >>",
              fmt::format("BT /F 10 Tf 20 300 Td {} TJ /T 10 Tf 0 -40 Td (Words) Tj ET", shown),
              {"<< /Type /Font /Subtype /Type1 /BaseFont /Own /FirstChar 97 /Widths [500 "
               "500 500] "
               "/ToUnicode 6 0 R >>",
               stream("1 beginbfrange <61> <63> <0561> endbfrange")});
    ASSERT_EQ(texts->texts().at(0).text, text);
    // The new Latin word cannot follow its own line, where no letter is Latin. It goes by the
    // Latin word below, which is in a serif font.
    const auto row = need(texts->set({.new_text = "ա word"})).rows.at(0);
    EXPECT_EQ(row.drawn.back().look.generic, GenericClass::Serif);
  }
}

TEST_F(EditPage, OnlyLettersThatAWordLacksHaveAnotherFont) {
  // One Vietnamese letter comes from a serif font in the middle of a Helvetica word.
  open_with("/F 5 0 R /T 6 0 R", "BT /F 10 Tf 20 300 Td (hi) Tj /T 10 Tf (a) Tj /F 10 Tf (p) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
             "<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman /ToUnicode 7 0 R >>",
             stream("1 beginbfchar <61> <1ec7> endbfchar")});
  ASSERT_EQ(texts->texts().at(0).text, "hiệp");
  const auto drawn = need(texts->set({.new_text = "hinp"})).rows.at(0).drawn;
  // The "n" replaces just that letter. It must take the font of the "i" beside it and not that of
  // the letter that went.
  EXPECT_EQ(drawn.at(2).font, drawn.at(1).font);
  // Nor do the other words that come in with it.
  open_with("/F 5 0 R", "BT /F 10 Tf 20 300 Td (cab) Tj 18 0 Td (cab) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Own /Encoding /WinAnsiEncoding /FirstChar "
             "97 /LastChar 99 /Widths [556 556 500] /FontDescriptor 6 0 R >>",
             "<< /Type /FontDescriptor /FontName /Own /Flags 32 /FontFile3 7 0 R >>",
             stream("", "/Subtype /Type1C")});
  const auto words = need(texts->set({.new_text = "cab ab wax cab"})).rows.at(0).drawn;
  // The first "cab" takes up three places, so number 3 is the "a" of "ab". That word has all its
  // letters in the font and must use it, though "wax" comes in with the same change.
  EXPECT_EQ(words.at(3).font, words.at(0).font);
}

TEST_F(EditPage, NamesSayMoreOfAFontThanDigits) {
  // The widths of these look like those of a font without serifs, as does the text around.
  for (const char* shown : {"[(12)-300(7,-)]", "[(12)-300(ab)]"}) {
    open_with("/F 5 0 R /H << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
              fmt::format("BT /F 10 Tf 20 300 Td {} TJ /H 10 Tf 0 -40 Td (Words) Tj ET", shown),
              {"<< /Type /Font /Subtype /Type1 /BaseFont /LinuxLibertineO /FirstChar 44 /Widths "
               "[278 333 278 278 556 556 556 556 556 556 556 556 556 556] /ToUnicode 6 0 R >>",
               stream("1 beginbfrange <61> <63> <0430> endbfrange 1 beginbfrange <2c> <39> <002c> "
                      "endbfrange")});
    const auto row = need(texts->set({.new_text = "word"})).rows.at(0);
    EXPECT_EQ(row.drawn.back().look.generic, GenericClass::Serif) << shown;
  }
  // And more than the widths of a few letters.
  open_with("/F 5 0 R", "BT /F 10 Tf 20 300 Td (page) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /CMSS12 /FirstChar 97 /Widths [469 502 435 "
             "502 435 299 490 502 230 258 475 230 774 502 490 502] >>"});
  EXPECT_EQ(texts->texts().at(0).look.generic, GenericClass::Sans);
}

/// A font that counts in 2048 units, written as if these were thousandths.
TEST_F(EditPage, LatinWordsInEastAsianTextLookLikeThoseBesideIt) {
  open(
      "BT /C 10 Tf 20 300 Td <4E004E01> Tj /F 11 Tf 23 0 Td (names) Tj /C 10 Tf 35 0 Td "
      "<4E024E03> Tj ET");
  // The new word follows East Asian letters of size 10, but must look like "names", which has 11.
  // Number 3 in the row is the "a" of "names", and the last is the "n" of "men".
  const auto drawn = need(texts->set({.new_text = "一丁 names 丂七 men"})).rows.at(0).drawn;
  EXPECT_EQ(drawn.back().text, U"n");
  EXPECT_FLOAT_EQ(drawn.back().size, 11);
  EXPECT_EQ(drawn.back().font, drawn[3].font);
}

TEST_F(EditPage, LettersMayBeTwiceAsLargeAsTheirFontSays) {
  // A letter of 1139 units in 2048 is 0.556 em, but as thousandths it is 1.139 em. At a size of 5
  // the letters are thus drawn as large as at 5 * 2.048 = 10.24.
  open_with("/F 5 0 R /C << /Type /Font /Subtype /Type1 /BaseFont /Courier >>",
            "BT /F 5 Tf 20 300 Td (cab) Tj /C 10 Tf 20 0 Td (code) Tj ET",
            {"<< /Type /Font /Subtype /Type1 /BaseFont /Own /Encoding /WinAnsiEncoding "
             "/FirstChar "
             "97 /LastChar 99 /Widths [1139 1139 1024] /FontDescriptor 6 0 R >>",
             "<< /Type /FontDescriptor /FontName /Own /Flags 32 /Ascent 1490 /FontFile3 7 0 R >>",
             stream("", "/Subtype /Type1C")});
  ASSERT_EQ(texts->texts().at(0).text, "cab code") << "one size, one line";
  const auto row = need(texts->set({.new_text = "cabs code"})).rows.at(0);
  // The true size is reported, not the 5 of the page. An "s" from another font must have it too,
  // or it would be half as large as its neighbours.
  EXPECT_FLOAT_EQ(row.drawn.at(0).size, 10.24f);
  EXPECT_FLOAT_EQ(row.drawn.at(3).size, 10.24f) << "from another font";
}

/// Only its East Asian letters are one em wide, but it says nothing of the others.
TEST_F(EditPage, UnknownWidthsTellNothingAboutTheSizeOfLetters) {
  // Every letter falls back to the default width of 1000. For a Latin letter that looks like a
  // font drawn nearly twice too large, and the size must not be corrected for it.
  open_with("/F 5 0 R", "BT /F 10 Tf 20 300 Td <0001> Tj ET",
            {"<< /Type /Font /Subtype /Type0 /BaseFont /Own /Encoding /Identity-H /ToUnicode 8 0 "
             "R /DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 /BaseFont /Own "
             "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> /DW 1000 "
             "/FontDescriptor 6 0 R >>] >>",
             "<< /Type /FontDescriptor /FontName /Own /Flags 4 /FontFile3 7 0 R >>",
             stream("", "/Subtype /CIDFontType0C"),
             stream("1 begincodespacerange <0000> <ffff> endcodespacerange 2 beginbfrange <0001> "
                    "<0001> <3042> <0002> <0005> <0061> endbfrange")});
  const auto row = need(texts->set({.new_text = "word"})).rows.at(0);
  EXPECT_FLOAT_EQ(row.drawn.at(0).size, 10);

  // Nor does the width of all that a font lacks.
  open_with(
      "/F 5 0 R", "BT /F 10 Tf 20 300 Td (1) Tj ET",
      {"<< /Type /Font /Subtype /Type1 /BaseFont /Own /Encoding /WinAnsiEncoding /FirstChar "
       "49 /LastChar 49 /Widths [500] /FontDescriptor 6 0 R >>",
       "<< /Type /FontDescriptor /FontName /Own /Flags 32 /MissingWidth 1131 /FontFile3 7 0 R "
       ">>",
       stream("", "/Subtype /Type1C")});
  EXPECT_FLOAT_EQ(need(texts->set({.new_text = "9"})).rows.at(0).drawn.at(0).size, 10);
}

/// All count as squares, and the page puts each at its place.
TEST_F(EditPage, LettersAreAsWideAsTheyLookWhereTheFontDoesNotSay) {
  // Without a default width the format sets 1000, so each letter would be 10 wide. The page puts
  // the next one 5.56 further on, which is the width of these letters in the font file.
  open_with("/F 5 0 R",
            "BT /F 10 Tf 20 300 Td <0044> Tj 5.56 0 Td <0045> Tj 5.56 0 Td <0044> Tj ET",
            {"<< /Type /Font /Subtype /Type0 /BaseFont /Own /Encoding /Identity-H /ToUnicode 8 0 "
             "R /DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Own "
             "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> "
             "/CIDToGIDMap /Identity /FontDescriptor 6 0 R >>] >>",
             "<< /Type /FontDescriptor /FontName /Own /Flags 4 /FontFile2 7 0 R >>",
             stream(pdf::fonts::liberation_font_data({}).view()),
             stream("1 begincodespacerange <0000> <ffff> endcodespacerange 1 beginbfrange <0044> "
                    "<0045> <0061> endbfrange")});
  ASSERT_EQ(texts->texts().at(0).text, "aba");
  // Three letters of 5.56 make 16.7, whereas the stated widths would give far more. The fourth
  // letter of the new text starts at 20 + 3 * 5.56 = 36.7 for the same reason.
  EXPECT_NEAR(texts->texts()[0].box.width, 16.7, 0.5);
  EXPECT_NEAR(need(texts->set({.new_text = "abba"})).rows.at(0).letters.at(3).x, 36.7, 0.1);
}

TEST_F(EditPage, LettersOfAnotherLookMustBeWished) {
  open_with("/B 5 0 R", "BT /B 20 Tf 20 300 Td (cab) Tj ET",
            {// All its letters are blocks.
             "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix "
             "[0.001 0 0 0.001 0 0] /FirstChar 97 /LastChar 99 /Widths [600 600 600] "
             "/Resources << >> /Encoding << /Differences [97 /a /b /c] >> /CharProcs "
             "<< /a 6 0 R /b 6 0 R /c 6 0 R >> >>",
             stream("600 0 d0 0 0 600 700 re f")});
  // These letters are all in the font, so nobody has to agree to another look.
  EXPECT_TRUE(texts->set({.new_text = "abba"}));
  // "c" is there, but "o" and "w" are not. The error lists just these two, so that the user can be
  // told which letters would look different.
  const auto refused = texts->set({.new_text = "cow!"});
  ASSERT_FALSE(refused);
  EXPECT_EQ(refused.error(), EngineError::Kind::NoLikeFont);
  EXPECT_EQ(refused.error().text, "ow") << "nobody minds the other sign";
  EXPECT_NE(apply(ReplaceWord{key(), "cab", "cow"}), "");
  // The last argument agrees to another font. The same replacement that was refused one line above
  // now goes through.
  EXPECT_EQ(apply(ReplaceWord{key(), "cab", "cow", true}), "");
  EXPECT_EQ(texts->texts().at(0).text, "cow");

  // What is called "a" to "j" here are signs, from "#" on: no word can be written in them.
  std::string signs = "BT /F 20 Tf 20 380 Td ";
  // Ten signs, each on a line of its own. They are glyphs 6 to 15 of the font file, named "a" to
  // "j".
  for (int sign = 6; sign < 16; ++sign) signs += fmt::format("<{:04x}> Tj 0 -30 Td ", sign);
  open_with("/F 5 0 R", signs + "ET",
            renamed_letters("1 beginbfrange <0006> <000f> <0061> endbfrange"));
  const auto head = texts->set({.new_text = "head"});
  // Either answer is right: the wish is refused, or the word is written in another font. Only
  // letters from the font of the signs would be wrong.
  EXPECT_TRUE(!head ||
              head->rows.at(0).drawn.at(0).font != texts->model().page.shown[0].state.font);
}

TEST_F(EditPage, LettersOfAnotherScriptStayInAChangedWord) {
  // Each of them is called as the one thirteen places on.
  open_with("/F 5 0 R", "BT /F 10 Tf 20 300 Td <004400450046004700480049> Tj ET",
            renamed_letters("1 beginbfrange <0044> <0050> <006e> endbfrange"));
  ASSERT_EQ(texts->texts().at(0).text, "nopqrs");
  // Only the "r" goes, which is code 0x48. All other letters must keep their codes, although the
  // shapes do not fit their names: no letter that stays may be exchanged for one that looks like
  // its name.
  EXPECT_EQ(apply(ChangeText{key(), "nopqrs", {.new_text = "nopqs"}}), "");
  std::string codes;
  for (const Glyph& glyph : texts->model().page.glyphs)
    codes += fmt::format("{:x} ", glyph.code.value);
  EXPECT_EQ(codes, "44 45 46 47 49 ");
}

TEST_F(EditPage, TextsThatSayOtherLettersThanTheyShowAreLocked) {
  // The font draws the same block for each letter in both rounds. The only difference is a
  // ToUnicode map that repeats the names of the encoding, and with it the text must be locked.
  for (const bool has_texts : {false, true}) {
    open_with("/F 5 0 R", "BT /F 10 Tf 20 300 Td (filter) Tj ET",
              {// All its letters are blocks.
               "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix [0.001 0 0 "
               "0.001 0 0] /FirstChar 101 /LastChar 116 /Widths [600 600 600 600 600 600 600 600 "
               "600 600 600 600 600 600 600 600] /Resources << >> /Encoding << /Differences [101 "
               "/e /f /g /h /i /j /k /l /m /n /o /p /q /r /s /t] >> /CharProcs << /e 6 0 R /f 6 0 "
               "R /i 6 0 R /l 6 0 R /r 6 0 R /t 6 0 R >> " +
                   std::string(has_texts ? "/ToUnicode 7 0 R >>" : ">>"),
               stream("600 0 d0 0 0 600 700 re f"),
               stream("1 beginbfrange <65> <74> <0065> endbfrange")});
    using enum EditablePage::Text::Lock;
    EXPECT_EQ(texts->texts().at(0).lock, has_texts ? Unreadable : None);
  }
}

TEST_F(EditPage, TitlesStaySpreadWhereTheirLettersAreOfTwoFonts) {
  const std::string blocks =
      "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix [0.001 0 0 0.001 0 0] "
      "/FirstChar 97 /LastChar 98 /Widths [600 600] /Resources << >> /Encoding << /Differences [97 "
      "/a /b] >> /CharProcs << /a 7 0 R /b 7 0 R >> >>";
  std::string content = "BT ";
  // Tm sets each place from the page's corner, not from the last letter. A block is 12 wide at
  // this size and the steps are 13.2, so the gap is 1.2. The fonts alternate, so no two neighbours
  // share one.
  for (int i = 0; i < 8; ++i)
    content += fmt::format("/{} 20 Tf 1 0 0 1 {} 300 Tm ({}) Tj ", i % 2 ? "G" : "F", 20 + i * 13.2,
                           i % 2 ? "b" : "a");
  open_with("/F 5 0 R /G 6 0 R", content + "ET",
            {blocks, blocks, stream("600 0 d0 0 0 600 700 re f")});
  ASSERT_EQ(texts->texts().at(0).text, "abababab");
  // The blocks have no "o" and no "w", so another font has to be allowed before spacing can be
  // checked at all. These two are letters 8 and 9 and must keep the gap of 1.2.
  const auto letters =
      need(texts->set({.new_text = "ababababow", .any_font = true})).rows.at(0).letters;
  EXPECT_NEAR(letters.at(9).x - letters.at(8).right, 1.2, 0.1);
}

TEST_F(EditPage, NewTextsOfLettersThatTheFontLacksMustBeWished) {
  // The three letters that it has are blocks.
  open_with(
      "/F 5 0 R", "BT /F 20 Tf 20 300 Td (cab) Tj ET",
      {"<< /Type /Font /Subtype /TrueType /BaseFont /Own /Encoding << /Differences [97 /block "
       "/block /block] >> /FirstChar 97 /LastChar 99 /Widths [708 708 708] "
       "/FontDescriptor 6 0 R /ToUnicode 8 0 R >>",
       "<< /Type /FontDescriptor /FontName /Own /Flags 32 /FontFile2 7 0 R >>",
       stream(pdf::fonts::liberation_font_data({}).view()),
       stream("1 beginbfrange <61> <63> <0061> endbfrange")});
  // A new text has no old letters to compare with, so the family decides. It is the one of the
  // text on the page, which lacks "o" and "w", and the wish is refused just as a change would be.
  AddText wish{.page = key(),
               .text = "cow!",
               .box = {50, 100},
               .family = texts->family_key_of(texts->texts().at(0).family)};
  const auto refused = texts->set(wish);
  ASSERT_FALSE(refused);
  EXPECT_EQ(refused.error(), EngineError::Kind::NoLikeFont);
  EXPECT_EQ(refused.error().text, "ow");
  // The same wish is used again, so that only the consent differs between being refused and being
  // written.
  wish.any_font = true;
  EXPECT_EQ(apply(wish), "");
}

TEST_F(EditPage, NoWordsAreWrittenLikeTheCirclesOfAChart) {
  // In ZapfDingbats the code of "l" is a filled circle. Filled, it can be a bullet with words
  // behind it. With only its outline drawn it gives no look for words, so these are refused.
  for (const auto& [drawing, is_refused] : {std::pair{"0 Tr", false}, {"1 Tr", true}}) {
    open_with("/F 5 0 R", fmt::format("BT {} /F 10 Tf 20 300 Td (l) Tj ET", drawing),
              {"<< /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >>"});
    const std::string text = texts->texts().at(0).text;
    const auto set = texts->set({.new_text = text + " Books"});
    EXPECT_EQ(!set && set.error() == EngineError::Kind::NoLikeFont, is_refused) << drawing;
  }
}

TEST_F(EditPage, SignsThatAreCalledLettersStaySigns) {
  open("BT /Y 10 Tf 20 300 Td (q) Tj /F 10 Tf 12 0 Td (Books) Tj ET");
  const std::string text = texts->texts().at(0).text;
  // Neither wish changes the text, only its size or its weight. The sign must stay in its own
  // font, since a letter of the same name elsewhere would be a plain "q".
  for (const TextWish& wish :
       {TextWish{.new_text = text, .size = 20}, TextWish{.new_text = text, .bold = true}}) {
    const auto row = need(texts->set(wish)).rows.at(0);
    ASSERT_TRUE(row.drawn.at(0).font);
    EXPECT_EQ(row.drawn[0].font->name(), "OpenSymbol");
  }
}

TEST_F(EditPage, FontsGoWithTheLettersTheyCameFor) {
  // The first change needs another font for "十", and the second removes that sign again. After it,
  // only the page's own font may be left in the list.
  open("BT /F 10 Tf 20 300 Td (one clock) Tj ET");
  ASSERT_EQ(apply(ChangeText{key(), "one clock", {.new_text = "十 clock"}}), "");
  ASSERT_EQ(apply(ChangeText{key(), "十 clock", {.new_text = "one clock"}}), "");
  for (const NewFont& font : texts->letters().fonts()) EXPECT_EQ(font.name, "F");
  // What stood in for the text's font does not stay for words that this one has.
  open("BT /E 10 Tf 20 300 Td (one clock) Tj ET");
  ASSERT_EQ(apply(ChangeText{key(), "one clock", {.new_text = "жук clock"}}), "");
  ASSERT_EQ(apply(ChangeText{key(), "жук clock", {.new_text = "red clock"}}), "");
  // "жук" needed a font that "red" does not, since the text's own font has these letters. A loop
  // over an empty list would pass as well, so what is checked is that no foreign font remains.
  for (const NewFont& font : texts->letters().fonts()) EXPECT_EQ(font.name, "E");
}

}  // namespace
}  // namespace pdf_editor::text_edit
