/*
 * Opens small pages from content streams, asks what an edit would look like, applies edits and
 * checks what is read back afterwards. A wish goes through `texts->set` (or `rows`) for the
 * preview and through `apply` for the change itself; `apply` gives an empty string when it worked
 * and the message of the refusal otherwise. After a change `texts` shows the new state of the
 * page, so later lines of a test build on the earlier ones. Content streams count y upwards,
 * results count it downwards from the top of a page that is 400 high, so a baseline at 300 is
 * expected at 100.
 */
#include "pdf_engine/content/marks/edits.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/text_edit/edit_page.h"

namespace pdf_editor::text_edit {
namespace {

// The preview has to agree with the page as it is read again after the change. If the two came
// apart, the user would see other line breaks on the screen than in the file.
TEST_F(EditPage, ShowsBeforehandWhatTheFileWillSay) {
  open(paragraph);
  ASSERT_EQ(texts->texts().size(), 1u);
  const auto& text = texts->texts()[0];
  EXPECT_EQ(text.text, "It was a bright cold day in April, and the clocks were striking thirteen.");
  EXPECT_EQ(text.colour, (Colour{255, 0, 0}));
  EXPECT_EQ(text.family, "Helvetica");

  TextWish wish{.new_text = text.text};
  // "bright" begins at byte 9, behind "It was a ", and has 6 bytes. The longer words push the end
  // of the text onto a third row.
  wish.new_text.replace(9, 6, "very, very bright");
  auto shown = rows(wish);
  EXPECT_THAT(shown,
              ElementsAre("20 100 It was a very, very bright cold day in ",
                          "20 112 April, and the clocks were striking ", "20 124 thirteen."));
  EXPECT_EQ(apply(ChangeText{key(), text.text, wish}), "");
  EXPECT_EQ(texts->texts()[0].text, wish.new_text);
  // Wishing for the text that is there already gives the rows as they stand now, which must be
  // those of the preview.
  EXPECT_EQ(rows({.new_text = wish.new_text}), shown);
  // A change names the text it expects to find. Here that differs from what is on the page, so the
  // change is refused instead of landing on the wrong text.
  EXPECT_EQ(apply(ChangeText{key(), "another text", wish}),
            EngineError(EngineError::Kind::PageChanged).message());
}

TEST_F(EditPage, TakesNewTexts) {
  for (int rotate : {0, 90, 180, 270}) {
    // The content leaves a doubled matrix, a `q` and a text object open. A new text that was
    // simply appended would take over the scale and stand in the wrong place.
    open("2 0 0 2 0 0 cm q BT /F 5 Tf (old) Tj", rotate);
    EXPECT_EQ(apply(AddText{key(), "A new to\u030bxt, wrapped", {50, 60, 60, 0}}), "");
    ASSERT_EQ(texts->texts().size(), 2u) << rotate;
    // The order of the old and the new text may differ with the rotation, so the new one is found
    // by its neighbour's words.
    const auto& text = texts->texts()[texts->texts()[0].text == "old" ? 1 : 0];
    EXPECT_EQ(text.lock, EditablePage::Text::Lock::None);
    // The letter o and the combining accent come back as one letter, U+0151, which is C5 91 in
    // UTF-8.
    EXPECT_EQ(text.text, "A new t\xc5\x91xt, wrapped");
    EXPECT_NEAR(text.box.x, 50, 0.1);
    EXPECT_NEAR(text.box.y, 60, 1);
  }
  // Each of these ends in the middle of something: a string, an array, a dictionary or the data of
  // an inline picture. Whatever is appended must not be swallowed as a part of it.
  for (const char* end : {"(never ends", "BT [(a (b) c", "[(a) Tj ET", "/P << /A (b)",
                          "BI /W 90 /H 90 /BPC 8 /CS /G ID abc"}) {
    open(std::string("BT /F 5 Tf 20 200 Td (old) Tj ET ") + end);
    EXPECT_EQ(apply(AddText{key(), "new", {50, 60}}), "");
    // The plain text comes from the engine and not from `texts`, so it is a second reading of the
    // new content.
    EXPECT_THAT(need(engine.plain_text(document.document, 0u).wait()), ::testing::HasSubstr("new"))
        << end;
  }
  open("BT ET");
  // The accent joins its letter, and the two invisible signs behind it, a zero width space and a
  // direction mark, are dropped.
  EXPECT_EQ(apply(AddText{key(), "cafe\u0301\u200b\u200e", {50, 60}}), "");
  EXPECT_EQ(texts->texts().at(0).text, "café");
  // A text of mere blanks is refused, and so is one that begins at 390 on a page 300 wide.
  EXPECT_NE(apply(AddText{key(), " \n", {50, 60}}), "");
  EXPECT_NE(apply(AddText{key(), "far out", {390, 60}}), "");
  EXPECT_EQ(apply(AddText{key(), "שלום", {50, 60}}), "no font here can write this text");
}

TEST_F(EditPage, NothingDrawnBeforeBelongsToANewText) {
  // A line right below it, and a drawing that has the shape of its letter.
  open(
      "20 297 14 0.5 re f 21.6 300 m 21.6 314 l 23.5 314 l 23.5 308 l 31 308 l 31 314 l 33 314 l "
      "33 "
      "300 l 31 300 l 31 306 l 23.5 306 l 23.5 300 l h S");
  // The new letter comes to stand just where the drawn one is, with the thin bar right below it.
  // Neither may be taken for its outline or its underline.
  EXPECT_EQ(apply(AddText{.page = key(), .text = "H", .box = {20, 82, 0, 0}, .size = 20}), "");
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_FALSE(texts->underlining(0).most);
  // The move succeeds because the letter owns nothing but itself. Were the bar or the shape
  // counted as its own, they would have to come along.
  EXPECT_EQ(apply(ChangeText{key(), "H", {.new_text = "H", .moved = {60, 40}}}), "");
}

TEST_F(EditPage, NewTextsOfSeveralLinesStayOneText) {
  using enum Alignment;
  // A width of 0 leaves the breaks to the text itself, while 60 makes longer lines wrap. Either
  // way the text must be read back as it was typed, with its empty lines, its list signs and
  // without breaks where it merely wrapped.
  for (const auto& [text, width, alignment] :
       {std::tuple{"Anna M.\nMain Street 5\n12345 Town", 0.f, Left},
        {"Yours\n\n\nBob", 0.f, Center},
        {"- one\n- two and more of it\n- three", 60.f, Left},
        {"It goes on below until it ends.\nTotal: 5", 60.f, Right},
        {"Text that fills its lines from here to there, and then some.", 60.f, Justify}}) {
    open("BT /F 10 Tf 20 300 Td (old) Tj ET");
    EXPECT_EQ(apply(AddText{
                  .page = key(), .text = text, .box = {50, 200, width, 0}, .alignment = alignment}),
              "");
    ASSERT_EQ(texts->texts().size(), 2u) << text;
    EXPECT_EQ(texts->texts()[1].text, text);
    EXPECT_EQ(texts->texts()[1].alignment, alignment) << text;
    // Another line is added at the end, to see that the text is still one after a change and has
    // not fallen apart into its lines.
    const std::string longer = text + std::string("\nnew");
    // The old text is number 0 and the new one number 1, and a wish means number 0 unless it says
    // otherwise.
    EXPECT_EQ(apply(ChangeText{key(), text, {.text = 1, .new_text = longer}}), "");
    ASSERT_EQ(texts->texts().size(), 2u) << text;
    EXPECT_EQ(texts->texts()[1].text, longer);
  }
}

// A line by itself gives few hints about its alignment, yet it matters once more lines are added.
// One test word must not count as centred, the other must stay aligned to the right as it was
// asked for.
TEST_F(EditPage, NewLinesGrowAsTheyWereAligned) {
  open("BT ET");
  // It has the middle of the page by accident.
  EXPECT_EQ(apply(AddText{key(), "new", {139, 60}}), "");
  EXPECT_EQ(texts->texts().at(0).alignment, Alignment::Left);
  EXPECT_EQ(
      apply(AddText{
          .page = key(), .text = "sum", .box = {50, 200, 60, 0}, .alignment = Alignment::Right}),
      "");
  EXPECT_EQ(texts->texts().at(1).alignment, Alignment::Right);
}

TEST_F(EditPage, TheBackdropLacksOneCellOfARowThatIsDrawnAtOnce) {
  // A number in the array moves back by thousandths of the size, so -15000 at size 10 leaves a gap
  // of 150. That splits one operator into two texts.
  open("BT /F 10 Tf 20 300 Td [(left) -15000 (right)] TJ ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  const Rect cell = texts->texts()[1].box;
  const auto shown = need(backdrop(engine, document.document, {key(), cell, {cell}}).wait());
  // White in all bytes means that nothing of the word is left in its cell, although the operator
  // that draws it also draws the other word.
  EXPECT_TRUE(std::ranges::all_of(shown.picture.pixels, [](uint8_t it) { return it == 0xff; }));
}

TEST_F(EditPage, TheBackdropKeepsTextsThatAreDrawnWithThisOneEvenWhereItIs) {
  // The places are a plain one, one of double scale with letters at half their width, and one
  // turned by a quarter. The parts of the operator must be told apart in each of them.
  for (const char* place :
       {"1 0 0 1 20 300 cm", "2 0 0 2 20 300 cm 50 Tz", "0 1 -1 0 200 100 cm"}) {
    open(fmt::format("{} BT /F 10 Tf [(one) -4000 (two)] TJ ET", place));
    ASSERT_EQ(texts->texts().size(), 2u) << place;
    const Rect page{0, 0, 300, 400};
    // `hidden` says where things are to be left out and `own` which drawn pieces belong to the
    // edited text, so one request can be tried with and without them.
    const auto pixels = [&](const Rect& area, std::vector<Rect> hidden,
                            std::vector<DrawnText> own) {
      const BackdropRequest request{
          .page = key(), .area = area, .hidden = std::move(hidden), .own = std::move(own)};
      return need(backdrop(engine, document.document, request).wait()).picture.pixels;
    };
    for (const size_t text : {0, 1}) {
      const Rect own = texts->texts()[text].box, other = texts->texts()[1 - text].box;
      // The whole page is given as hidden, which puts the other word into the hidden area as well.
      // Its pixels must still equal those of a page with nothing hidden.
      const auto left = pixels(own, {page}, texts->drawn_texts(text));
      EXPECT_TRUE(std::ranges::all_of(left, [](uint8_t it) { return it == 0xff; })) << place;
      EXPECT_EQ(pixels(other, {page}, texts->drawn_texts(text)), pixels(other, {}, {})) << place;
    }
  }
}

TEST_F(EditPage, TheBackdropKeepsOtherTextsThatRunIntoThisOne) {
  // The second text begins 30 further right and 3 lower, in the middle of the first one's letters,
  // so a box around the first also holds parts of the second.
  open("BT /F 10 Tf 20 300 Td (It was a bright cold day) Tj 30 -3 Td (others) Tj ET");
  ASSERT_EQ(texts->texts().size(), 2u);
  const Rect box = texts->texts()[0].box;
  // Hides the first text in its own box and tells whether the box is white then. `box` stays that
  // of the first page, which also fits the later ones as they begin at the same point.
  const auto is_empty = [&](std::vector<DrawnText> others) {
    const BackdropRequest request{.page = key(),
                                  .area = box,
                                  .hidden = {box},
                                  .own = texts->drawn_texts(0),
                                  .others = std::move(others)};
    const auto shown = need(backdrop(engine, document.document, request).wait());
    return std::ranges::all_of(shown.picture.pixels, [](uint8_t it) { return it == 0xff; });
  };
  // Without a list of the others, their parts inside the box vanish too. With it, they stay
  // visible.
  EXPECT_TRUE(is_empty({}));
  EXPECT_FALSE(is_empty(texts->drawn_texts_of_others(0)));

  // A blank is drawn first and the words begin 0.05 behind it, so nearly the same place holds two
  // pieces of one text.
  open("BT /F 10 Tf 20 300 Td ( ) Tj 0.05 0 Td (It was a bright cold day) Tj ET");
  EXPECT_TRUE(is_empty(texts->drawn_texts_of_others(0))) << "the blank is no other text";
  EXPECT_TRUE(texts->drawn_texts_of_others(0).empty()) << "nor where the sign over a letter begins";

  // Now two different texts begin 0.05 apart. The place alone cannot tell them from each other,
  // and the second must still be kept.
  open("BT /F 10 Tf 20 300 Td (a bright cold day) Tj 0 0.05 Td (others) Tj ET");
  EXPECT_FALSE(is_empty(texts->drawn_texts_of_others(0))) << "they begin in the same place";
}

// The font maps its second code to U+0020 although its procedure fills a rectangle. Dropping it as
// a blank would make a visible part of the letter disappear, so both codes must be among the drawn
// ones.
TEST_F(EditPage, ShowsThePartsOfALetterThatAreCalledBlanks) {
  open_with(
      "/F 5 0 R", "BT /F 10 Tf 20 300 Td (ab) Tj ET",
      {"<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix [0.001 0 0 0.001 0 "
       "0] /FirstChar 97 /LastChar 98 /Widths [600 600] /Resources << >> /Encoding << "
       "/Differences [97 /a /b] >> /CharProcs << /a 6 0 R /b 6 0 R >> /ToUnicode 7 0 R >>",
       stream("600 0 d0 0 0 500 700 re f"),
       stream("1 begincodespacerange <00> <ff> endcodespacerange 2 beginbfchar <61> <0915> "
              "<62> <0020> endbfchar")});
  ASSERT_EQ(texts->texts().size(), 1u);
  EXPECT_EQ(need(texts->set({.new_text = texts->texts()[0].text})).rows[0].drawn.size(), 2u);
}

TEST_F(EditPage, RowsThatEndEarlyAreNoLines) {
  // The first line ends long before the margin and has no blank at its end. The two lines are
  // still one sentence, so the wish joins them with a blank and only "End" begins after a real
  // break.
  open("BT /F 12 Tf 14.4 TL 20 300 Td (A new text here) Tj T* (with two lines) Tj ET");
  const TextWish wish{.new_text = "A new text here with two lines\nEnd"};
  // The leading of 14.4 gives baselines at 100, 114.4 and 128.8, which are shown rounded.
  EXPECT_THAT(rows(wish),
              ElementsAre("20 100 A new text here ", "20 114 with two lines", "20 129 End"));
  EXPECT_TRUE(need(texts->set(wish)).rows.at(0).wraps) << "a blank ends it, which stays behind";
}

/// Where the file has no font, one with letters of other widths stands in for it.
TEST_F(EditPage, TheLettersOfAStandInFitTheirPlaces) {
  // One width is far narrower than an m usually is and the other wider, so the letter has to be
  // fitted in both directions.
  for (const int width : {300, 1200}) {
    open_with("/F 5 0 R", "BT /F 10 Tf 20 300 Td (m) Tj ET",
              {fmt::format("<< /Type /Font /Subtype /Type1 /BaseFont /Garamond /FirstChar 109 "
                           "/Widths [{}] /FontDescriptor << /Type /FontDescriptor /FontName "
                           "/Garamond /Flags 34 >> >>",
                           width)});
    const auto shown =
        need(backdrop(engine, document.document,
                      {.page = key(), .area = {0, 0, 9, 9}, .letters = {{"Garamond", U"m"}}})
                 .wait());
    // Start values that the first point replaces, whatever it is. Points of straight lines are
    // enough here, as they reach both sides of an m.
    float left = INFINITY, right = 0;
    for (const auto& step : shown.fonts.at("Garamond").at(U'm').steps)
      if (step.kind == pdf::fonts::LetterShape::Step::Kind::Line)
        left = std::min(left, step.points[0].x), right = std::max(right, step.points[0].x);
    // A letter in the middle of its place has as much room at the left as at the right, so its two
    // edges add up to the width. For 300 that is 0.3, for 1200 it is 1.2.
    EXPECT_NEAR(left + right, static_cast<float>(width) / 1000, 0.03) << "in the middle";
  }
}

TEST_F(EditPage, TellsThatATextWasDraggedOverAnother) {
  // The second text is 100 below the first. A move by 50 ends between them, one by 95 to 105 ends
  // on the second.
  open("BT /F 10 Tf 20 300 Td (above) Tj 0 -100 Td (below) Tj ET");
  const std::string text = texts->texts()[0].text;
  EXPECT_TRUE(texts->set({.new_text = text, .moved = {0, 50}}));
  for (const float onto : {95, 100, 105})
    EXPECT_FALSE(texts->set({.new_text = text, .moved = {0, onto}})) << onto;
  // The same move is accepted once the wish says that texts may overlap.
  EXPECT_TRUE(texts->set({.new_text = text, .moved = {0, 100}, .may_overlap = true}));

  open("BT /F 10 Tf 20 300 Td (a text of some words) Tj /F 16 Tf 0 -20 Td (below) Tj ET");
  const std::string words = texts->texts()[0].text;
  // At a width of 40 the words wrap and run down into the large text 20 below. Moved up by 80 they
  // have free space under them.
  EXPECT_FALSE(texts->set({.new_text = words, .width = 40}));
  EXPECT_TRUE(texts->set({.new_text = words, .width = 40, .moved = {0, -80}}))
      << "nothing is there";

  // Where it stands, the cell has a neighbour at its right. The room has to be measured at the new
  // place, where the longer text fits on one row.
  open("BT /F 10 Tf 20 300 Td (a cell) Tj 40 0 Td (the next cell) Tj ET");
  const auto set = texts->set({.new_text = "a cell with more in it", .moved = {0, -80}});
  EXPECT_TRUE(set && set->rows.size() == 1) << "none is beside it there";
}

TEST_F(EditPage, MovesPicturesOutOfTheirClip) {
  // The picture fills its clip exactly, so at the new place nothing of it would show unless the
  // clip changed too.
  open("q 20 20 40 40 re W n q 40 0 0 40 20 20 cm /Im Do Q Q 0 g 0 0 1 1 re f");
  Rect old = texts->pictures().at(0).box, wanted{100, 50, 80, 60};
  // From 20 to 60 counted upwards is 340 to 380 counted from the top.
  EXPECT_EQ(old, (Rect{20, 340, 40, 40}));
  EXPECT_EQ(apply(ChangePicture{.page = key(), .old_box = old, .new_box = wanted}), "");
  Rect moved = texts->pictures().at(0).box;
  EXPECT_EQ(moved, wanted);
  EXPECT_GT(texts->model().page.pictures[0].clip.width(), 100);

  auto image = std::make_shared<content::marks::Image>();
  image->rgba = {1, 2, 3, 255, 1, 2, 3, 255};
  // Two dots side by side, each twice as high as wide, make a square. The box of 80 by 60 then
  // holds one of 60 by 60, with 10 left over at either side, so it begins at 110.
  image->width = 2, image->height = 1, image->dot_height = 2;
  EXPECT_EQ(apply(ChangePicture{.page = key(), .old_box = moved, .image = image}), "");
  const Rect square{110, 50, 60, 60};
  EXPECT_EQ(texts->pictures().at(0).box, square) << "it keeps its proportions";
  EXPECT_EQ(apply(ChangePicture{.page = key(), .old_box = square, .remove = true}), "");
  EXPECT_TRUE(texts->pictures().empty());
  // Undoing takes back the last change, the removal. `read` must follow, since `texts` still
  // describes the page before it.
  document = need(engine.undo(document.document).wait());
  read();
  EXPECT_EQ(texts->pictures().size(), 1u);
}

TEST_F(EditPage, MovedPicturesStayCropped) {
  // The clip shows the middle 20 by 20 of a picture of 40 by 40. Both frames, the box and the
  // diamond, have these bounds.
  const Rect old{30, 340, 20, 20}, wanted{100, 50, 40, 20};
  for (const char* frame : {"30 40 20 20 re W n", "40 40 m 50 50 l 40 60 l 30 50 l h W* n"}) {
    open(std::string("q ") + frame + " q /Pale gs 40 0 0 40 20 20 cm /Im Do Q Q 0 g 0 0 1 1 re f");
    EXPECT_EQ(texts->pictures().at(0).box, old);
    EXPECT_EQ(apply(ChangePicture{.page = key(), .old_box = old, .new_box = wanted}), "");
    EXPECT_EQ(texts->pictures().at(0).box, wanted);
    const ShownPicture& picture = texts->model().page.pictures[0];
    // The visible part grows from 20 to 40 wide, so the whole picture doubles from 40 to 80 and
    // the crop keeps its share.
    EXPECT_EQ(picture.box().width(), 80);
    EXPECT_LT(picture.setting, texts->model().page.settings.size()) << "as transparent as before";
    // The frame that begins with "3" is the rectangle. The diamond must stay a path and not become
    // its bounding box.
    EXPECT_EQ(texts->model().page.clips[picture.inside].is_box, frame[0] == '3');
  }
}

TEST_F(EditPage, MovedPicturesLieOnLaterFields) {
  // The field is drawn later and reaches from 90 to 190 across and from 0 to 100 down, so it would
  // cover the picture at its new place.
  const Rect old{20, 340, 40, 40}, wanted{100, 50, 40, 40};
  const std::string picture = "q 40 0 0 40 20 20 cm /Im Do Q ";
  const std::string field = "1 g 90 300 100 100 re f ",
                    words = "BT /F 10 Tf 110 320 Td (on it) Tj ET";
  // Once the field comes last, once words are written on it. The picture must end up above the
  // field but below the words.
  for (const std::string& content : {picture + field, picture + field + "0 g " + words}) {
    open(content);
    EXPECT_EQ(apply(ChangePicture{.page = key(), .old_box = old, .new_box = wanted}), "");
    EXPECT_EQ(texts->pictures().at(0).box, wanted);
    const PageText& page = texts->model().page;
    const Cover& last = page.covers.back();
    // Covers are in the order of drawing, and the last one is the picture with its width of 40,
    // not the field with 100.
    EXPECT_EQ(last.box.width(), 40) << content;
    // Zero means that no shown text comes before this cover, so the words are drawn over it.
    if (!page.shown.empty()) EXPECT_EQ(last.after, 0u) << "words stay above it";
  }
}

}  // namespace
}  // namespace pdf_editor::text_edit
