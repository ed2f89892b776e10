/*
 * These tests change words in small PDF files that they build from content operators, and compare
 * what the page says afterwards. The fixture's replace() opens a file, applies one edit, then
 * undoes and redoes it, and hands back either the text of the page or the message of the refusal.
 * It leaves the document in its edited state, so that a test can go on to read links, marks or the
 * editable texts from it. Where a test needs another kind of edit, it opens the document and
 * applies the edit itself. The helpers stream() and page() number their objects by position, so
 * the order of what they are given matters. One test works without a document, on the list of
 * changes between two strings.
 */
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/engine/sample.h"
#include "pdf_engine/text_edit/edits.h"
#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {
namespace {

using namespace engine;

// Builds a stream object around the content. /Length is the size in bytes, so escapes such as
// \\022 count as the four characters that stand in the file, and the line break before endstream
// is not counted. The entries go into the dictionary as they are, for instance the /Subtype and
// /BBox of a form.
std::string stream(std::string_view content, std::string_view entries = "") {
  return fmt::format("<< {} /Length {} >>\nstream\n{}\nendstream", entries, content.size(),
                     content);
}

/// One page in Helvetica, /F, and Times, /T; more objects get the numbers from 7.
std::string page(std::string_view content, std::vector<std::string> more = {},
                 std::string_view entries = "") {
  // The position in this list gives the number of an object: 1 is the catalog, 4 the content, 5
  // and 6 the fonts. The resources name 7 as /Fm, so a test without a form passes "null" first,
  // and its annotation then is 8 0 R.
  std::vector<std::string> objects = {
      "<< /Type /Catalog /Pages 2 0 R >>",
      "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] /Resources << /Font << /F 5 "
      "0 R "
      "/T 6 0 R >> /XObject << /Fm 7 0 R >> >> >>",
      fmt::format("<< /Type /Page /Parent 2 0 R /Contents 4 0 R {} >>", entries),
      stream(content),
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
      "<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >>"};
  // These have to follow the six fixed objects, since the references to 1 to 7 are written into
  // the strings above.
  objects.insert(objects.end(), more.begin(), more.end());
  return pdf::small_pdf(objects);
}

// Holds the document of the running test. text() reads whichever document was opened last, so a
// test that does without replace() has to set the member itself before it asks for anything.
class Replace : public ::testing::Test {
 protected:
  // Reads the first page with plain line ends. A blank in front of a line break is dropped, and
  // the search starts again each time, so that several of them go one after the other. A blank at
  // the very end of the page has no line break behind it and stays.
  std::string text() {
    std::string text = need(engine.plain_text(document.document, uint32_t{0}).wait());
    for (size_t at; (at = text.find(" \r\n")) != text.npos;) text.erase(at, 1);
    std::erase(text, '\r');
    return text;
  }

  /// What the page says afterwards, or why not.
  std::string replace(const std::string& file, std::string old_text, std::string new_text,
                      bool anyway = false) {
    // A file is opened anew for each call, so several replacements of one string in a test do not
    // build on each other. The text is read before the edit, since both the refusal and the undo
    // below are compared with it.
    document = need(engine.open_bytes(file).wait());
    std::string before = text();
    auto edited = engine
                      .apply_edit(document.document, ReplaceWord{document.pages->front().key,
                                                                 old_text, new_text, anyway})
                      .wait();
    // An edit that is refused must not have changed the page. Its message becomes the result,
    // which lets a test compare a refusal in the same way as a text.
    if (!edited) {
      EXPECT_EQ(text(), before);
      return edited.error().message();
    }
    std::string after = text();
    // The text has to come back with undo and to be the new one again after redo, so each
    // successful replacement in this file checks both.
    need(engine.undo(document.document).wait());
    EXPECT_EQ(text(), before);
    // The snapshot comes from the redo, the last step. Tests that read links or marks after
    // replace() therefore see the edited page, not the one that was undone.
    document = need(engine.redo(document.document).wait());
    EXPECT_EQ(text(), after);
    return after;
  }

  Engine engine = need(Engine::global());
  DocumentSnapshot document;
};

// The link lies over "April, and the", whose letters go from 135.6 to 194.5 at this size. "now "
// is 21 points wide and pushes the end of the line down, so the one link has to get an area on
// each of two lines.
TEST_F(Replace, LinksHaveAnAreaOnEachLine) {
  const auto link = [](std::string_view area, int frame, std::string_view to) {
    return fmt::format(
        "<< /Type /Annot /Subtype /Link /Rect [{}] /Border [0 0 {}] /A << /S /URI /URI "
        "(https://{}) >> >>",
        area, frame, to);
  };
  // A link may stand in /Annots itself or be an object that is referred to, and it may have a
  // visible border or none. The four combinations have to give the same areas.
  for (const int frame : {0, 1})
    for (const bool is_object : {true, false}) {
      const std::string own = link("131 298 193 308", frame, "example.org");
      replace(
          pdf::small_pdf(
              {"<< /Type /Catalog /Pages 2 0 R >>",
               "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] >>",
               fmt::format("<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Annots [{} {}] "
                           "/Resources << /Font << /F 5 0 R >> >> >>",
                           is_object ? "6 0 R" : own, link("20 20 60 30", 0, "example.com")),
               stream("BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj "
                      "T* (clocks were striking thirteen when a) Tj T* (man slipped in.) Tj ET"),
               "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>", own}),
          "It was", "It now was");
      // Three areas: two for the link that was divided, and the untouched one in the corner of the
      // page. Lines are 12 apart, so one area over both of them would be higher than the 14 that
      // are allowed below.
      const auto links = need(engine.page_links(document.document, uint32_t{0}).wait());
      ASSERT_EQ(links.size(), 3u) << is_object;
      EXPECT_EQ(links[2].uri, "https://example.com") << "it is not lost";
      for (const PageLink& link : std::span(links).first(2)) {
        EXPECT_LT(link.box.height, 14);
        EXPECT_EQ(link.uri, "https://example.org");
      }
    }
}

// The first area covers "the" at the end of one line, the second "clocks" at the start of the
// next. When "the" moves down, both words stand side by side: 13.9 + 2.8 + 27.8 points make the 45
// that the one remaining area has to have.
TEST_F(Replace, BothLinesOfALinkGoWithTheirWords) {
  replace(
      page("BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks "
           "were striking thirteen when a) Tj T* (man slipped in.) Tj ET",
           {"null",
            "<< /Type /Annot /Subtype /Link /Rect [20 286 195 308] /QuadPoints [180 308 195 308 "
            "180 298 195 298 20 296 48 296 20 286 48 286] /A << /S /URI /URI (a) >> >>"},
           "/Annots [8 0 R]"),
      "It was", "It now was");
  const auto links = need(engine.page_links(document.document, uint32_t{0}).wait());
  ASSERT_EQ(links.size(), 1u) << "they stand on one line now";
  EXPECT_LT(links[0].box.height, 14);
  EXPECT_NEAR(links[0].box.width, 45, 3);
}

// One rectangle may cover more than the text that is edited, or only a part of it. What is left of
// the link has to follow the letters that it lay over, and it goes when none of these are left.
TEST_F(Replace, TheLinkOfTwoTextsStaysForTheOneThatIsLeft) {
  // Replaces a text under a single link and gives the area that the link has then. The links are
  // read after replace(), thus from the redone page.
  const auto link_after = [&](std::string_view content, std::string_view area,
                              const std::string& before, const std::string& after) {
    replace(pdf::small_pdf(
                {"<< /Type /Catalog /Pages 2 0 R >>",
                 "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] >>",
                 "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Annots [6 0 R] /Resources << /Font "
                 "<< /F 5 0 R >> >> >>",
                 stream(content), "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
                 fmt::format("<< /Type /Annot /Subtype /Link /Rect [{}] /Border [0 0 1] /A << /S "
                             "/URI /URI (https://example.org) >> >>",
                             area)}),
            before, after);
    const auto links = need(engine.page_links(document.document, uint32_t{0}).wait());
    // An empty rectangle stands for a link that is gone, so a width of 0 in the checks below means
    // that there is no link any more.
    return links.empty() ? engine::Rect() : links[0].box;
  };
  // The link goes from 19 to 128, over "2.4" and over "The clocks", which begins at 80. Without
  // the number it has to begin at 79, just in front of the words that are left.
  EXPECT_NEAR(link_after("BT /F 10 Tf 20 300 Td (2.4) Tj 60 0 Td (The clocks) Tj ET",
                         "19 298 128 308", "2.4", "")
                  .x,
              79, 1);
  // The comma behind the name, which reaches into its link, goes with it.
  EXPECT_EQ(link_after("BT /F 10 Tf 20 300 Td (See Smith, 2010.) Tj ET", "40 298 68 308",
                       "See Smith, 2010.", "Nobody knows that yet")
                .width,
            0);
  // The area is 34 high around letters of 10 points and only 14 wide. It still belongs to this
  // line, so it has to grow with "3.7 here", which is 36.7 points wide.
  EXPECT_GT(
      link_after("BT /F 10 Tf 20 300 Td (3.7) Tj ET", "20 286 34 320", "3.7", "3.7 here").width, 30)
      << "as high as a cell";
  // The small "1" ends at 20.3 and the area begins at 20, so they overlap by a third of a point.
  // That must not make the number a part of the link, which grows with "Clocks here" to about 53
  // points.
  EXPECT_GT(link_after("BT /F 6 Tf 17 305.2 Td (1) Tj /F 10 Tf 4 -5.2 Td (Clocks) Tj ET",
                       "20 295 52 311", "Clocks", "Clocks here")
                .width,
            50)
      << "the number of a note reaches into it";
  const char* lines =
      "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* (clocks were "
      "striking thirteen when a) Tj T* (man slipped in.) Tj ET";
  // The area lies over "the", from 180.6 to 194.5. Without "bright cold " this word moves to the
  // left and others may come to its old place, so the link has to be as wide as "the" again, 13.9
  // points and a little margin.
  EXPECT_NEAR(link_after(lines, "180 298 212 308", "bright cold ", "").width, 15, 2)
      << "other words stand there now";
  // Here one area of 36 points covers the three lines. Only the first line is left after the
  // deletion, and the area has to shrink to the height of that line.
  EXPECT_LT(link_after(lines, "20 274 196 310",
                       "and the clocks were striking thirteen when a man slipped in.", "")
                .height,
            15)
      << "it lies over all lines";
  // A new word has the link of most of the old one, whatever letters they share.
  for (const char* word : {"gardens", "abstracts"})
    EXPECT_GT(link_after("BT /F 10 Tf 20 300 Td (See myClocks now) Tj ET", "53 298 82 308",
                         "myClocks", word)
                  .width,
              35)
        << word;
  // In "Smith12" the link begins at 66, where the digits do, so it belongs to two of seven
  // letters. Another word in that place gets no link, while above the link over six of the eight
  // letters of "myClocks" passes to the whole new word.
  EXPECT_EQ(link_after("BT /F 10 Tf 20 300 Td (See Smith12 now) Tj ET", "66 298 80 308", "Smith12",
                       "gardens")
                .width,
            0)
      << "the number of a footnote";
}

// The link ends at 68, just behind "The clocks", which ends at 67.8. A word that is typed among
// the dots comes after it, so the width of 49 has to stay.
TEST_F(Replace, WordsAmongTheDotsOfAnEntryAreNoPartOfItsLink) {
  document =
      need(engine
               .open_bytes(page("BT /F 10 Tf 20 300 Td (The clocks . . . . . . . . . . 12) Tj ET",
                                {"null",
                                 "<< /Type /Annot /Subtype /Link /Rect [19 298 68 308] /A << /S "
                                 "/URI /URI (a) >> >>"},
                                "/Annots [8 0 R]"))
               .wait());
  // ChangeText is given the whole old text and the whole new one, unlike ReplaceWord, which names
  // just the words that change.
  need(engine
           .apply_edit(document.document,
                       ChangeText{document.pages->front().key,
                                  "The clocks . . . . . . . . . . 12",
                                  {.new_text = "The clocks . . . . here . . . . . . 12"}})
           .wait());
  const auto links = need(engine.page_links(document.document, uint32_t{0}).wait());
  EXPECT_NEAR(links.at(0).box.width, 49, 1);
}

// The one link covers "2.4" and "The clocks". Only the first text is moved, by 50, so the link has
// to become two: a narrow area for the number, which is 13.9 points wide, and one that still
// begins at 79.
TEST_F(Replace, ATextThatIsMovedTakesOnlyItsPartOfALinkAlong) {
  document =
      need(engine
               .open_bytes(page("BT /F 10 Tf 20 300 Td (2.4) Tj 60 0 Td (The clocks) Tj ET",
                                {"null",
                                 "<< /Type /Annot /Subtype /Link /Rect [19 298 128 308] /A << /S "
                                 "/URI /URI (a) >> >>"},
                                "/Annots [8 0 R]"))
               .wait());
  need(engine
           .apply_edit(document.document, ChangeText{document.pages->front().key,
                                                     "2.4",
                                                     {.new_text = "2.4", .moved = {0, 50}}})
           .wait());
  const auto links = need(engine.page_links(document.document, uint32_t{0}).wait());
  ASSERT_EQ(links.size(), 2u);
  EXPECT_NEAR(links[0].box.y - links[1].box.y, 50, 0.1);
  EXPECT_LT(links[0].box.width, 20);
  EXPECT_NEAR(links[1].box.x, 79, 1);
}

// The highlight lies over " euros". It moves when words in front of it grow, and it goes with its
// word unless somebody has written a comment into it, which would be lost.
TEST_F(Replace, MarksGoWithTheirTextUnlessTheySaySomething) {
  for (const bool is_object : {true, false})
    for (const std::string comment : {"", "why?"}) {
      const std::string mark = fmt::format(
          "<< /Type /Annot /Subtype /Highlight /Rect [51 298 78 308] /QuadPoints [51 308 78 308 51 "
          "298 78 298] /Contents ({}) >>",
          comment);
      // Gives the marks of the edited page. Mark and text are the same in each call, as replace()
      // opens the file again.
      const auto marks_after = [&](const std::string& before, const std::string& after) {
        replace(page("BT /F 10 Tf 20 300 Td (Pay 12 euros today) Tj ET", {"null", mark},
                     fmt::format("/Annots [{}]", is_object ? "8 0 R" : mark)),
                before, after);
        return need(content::marks::marks_of(engine, document.document).wait());
      };
      // "Please pay" is 32 points wider than "Pay", which brings the left edge from 51 to about
      // 83.
      const auto moved = marks_after("Pay", "Please pay");
      ASSERT_EQ(moved.size(), 1u);
      EXPECT_GT(moved[0].lines.at(0).x, 75);
      // The mark without a comment disappears together with "euros ". The one that says "why?"
      // stays, but with no width, since "today" now stands where it was.
      const auto left = marks_after("euros ", "");
      ASSERT_EQ(left.size(), comment.empty() ? 0u : 1u);
      if (!left.empty()) EXPECT_EQ(left[0].lines.at(0).width, 0) << "it lies over other words";
    }
}

// Such annotations hold something that cannot be typed again, so they follow their word to the
// right but are still there when the word, or the whole line, is deleted.
TEST_F(Replace, ButtonsAndAttachedFilesGoWithTheirWordsButNeverAway) {
  for (const char* kind : {"/FileAttachment", "/Widget /FT /Btn /Ff 65536"}) {
    // Gives the left edge of the first area on the edited page, or 0 when there is none. An
    // expected 51 therefore also proves that the annotation still exists.
    const auto left_after = [&](const std::string& before, const std::string& after) {
      replace(
          page("BT /F 10 Tf 20 300 Td (Pay 12 euros today) Tj ET",
               {"null", fmt::format("<< /Type /Annot /Subtype {} /Rect [51 298 79 308] >>", kind)},
               "/Annots [8 0 R]"),
          before, after);
      const auto text =
          need(editable_page(engine, document.document, document.pages->front().key).wait());
      const auto& areas = text->model().page.links;
      return areas.empty() ? 0 : areas.front().box.left;
    };
    EXPECT_NEAR(left_after("Pay", "Please pay"), 82, 3) << kind;
    EXPECT_NEAR(left_after("euros ", ""), 51, 0.1) << kind;
    EXPECT_NEAR(left_after("Pay 12 euros today", ""), 51, 0.1) << kind;
  }
}

// The same words in the same place, written with kerning, in pieces, by the operators ' and \",
// which go to the next line first, by positions without any blank, under /ActualText and on a
// turned page. With Tm at 12, "2 0 Td" moves by 24 points and "one" fills 20, which leaves a gap
// of 4 to be read as a blank.
TEST_F(Replace, FindsWordsHoweverTheyWereWritten) {
  for (const char* content :
       {"BT /F 12 Tf 20 300 Td (one two three) Tj ET",
        "BT /F 12 Tf 20 300 Td [(one t) -20 (w) 10 (o three)] TJ ET",
        "BT /F 12 Tf 20 300 Td (one ) Tj (t) Tj (wo) Tj ( three) Tj ET",
        "BT /F 12 Tf 14 TL 20 314 Td (one two three) ' ET",
        "BT /F 12 Tf 14 TL 20 314 Td 0 0 (one two three) \" ET",
        "BT /F 1 Tf 12 0 0 12 20 300 Tm (one) Tj 2 0 Td (two) Tj 2 0 Td (three) Tj ET",
        "/Span << /ActualText (one two three) >> BDC BT /F 12 Tf 20 300 Td (one two three) Tj ET "
        "EMC",
        "q 0 1 -1 0 300 0 cm BT /F 12 Tf 20 200 Td (one two three) Tj ET Q"}) {
    EXPECT_EQ(replace(page(content), "two", "seven"), "one seven three") << content;
  }
}

// Helvetica with WinAnsiEncoding has neither "ő" nor Chinese letters, so these have to come from
// another font while the rest of the line stays as it is.
TEST_F(Replace, TakesMissingLettersFromAnotherFont) {
  std::string file = page("BT /F 12 Tf 20 300 Td (one two three) Tj ET");
  EXPECT_EQ(replace(file, "two", "tőzß"), "one tőzß three");
  EXPECT_EQ(replace(file, "two", "t漢字o"), "one t漢字o three");
  EXPECT_EQ(replace(file, "two", "t 漢字 字"), "one t 漢字 字 three");
  // Accents by themselves, and signs that have no picture.
  EXPECT_EQ(replace(file, "two", "cafe\u0301s\u200b"), "one cafés three");
  // A sign without a picture leaves an empty word. This is then a deletion, and one of the two
  // blanks around the word has to go, too.
  EXPECT_EQ(replace(file, "two", "\u200b"), "one three");
  EXPECT_EQ(replace(file, "one", "\u200b 1"), "1 two three");
  EXPECT_EQ(replace(file, "two", "\u200et\u00ado\u200d"), "one to three");
  // A code from a private area of Unicode has no letter in the fonts, so the edit is refused
  // instead of writing an empty box.
  EXPECT_EQ(replace(file, "two", "t\xf3\xb0\x80\x80o"), "no font here can write this text");
  EXPECT_EQ(replace(file, "two", "שתיים"), "no font here can write this text");
  // "four" does not stand on the page. This gives another message than letters that no font has.
  EXPECT_EQ(replace(file, "four", "five"), "this text cannot be edited here");
}

// The font has no meaning for the code 022, but /ActualText says "h". Only with it do the pieces
// "one t", "h" and "ree five" contain the word "three".
TEST_F(Replace, KnowsLettersThatOnlyTheContentTells) {
  const std::string file = page(
      "BT /F 12 Tf 20 300 Td (one t) Tj /Span << /ActualText (h) >> BDC (\\022) Tj EMC "
      "(ree five) Tj ET");
  EXPECT_EQ(replace(file, "three", "four"), "one four five");
  // Its font calls a blank U+0001, as those of browsers do.
  const std::string blank = page(
      "/Fm Do",
      {stream("BT /F 12 Tf 20 300 Td (one) Tj /U 12 Tf /Span << /ActualText ( ) >> BDC (\\001) Tj "
              "EMC /F 12 Tf (two) Tj ET",
              "/Subtype /Form /BBox [0 0 300 400] /Resources << /Font << /F 5 0 R /U 8 0 R >> >>"),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 9 0 R /FirstChar 1 "
       "/LastChar 1 /Widths [278] /Encoding << /Differences [1 /g1] >> >>",
       stream("1 beginbfchar <01> <0001> endbfchar")});
  // The gap between "one" and "two" is a drawn blank that /ToUnicode maps to U+0001 and
  // /ActualText to a blank. The words are found across it, and the odd blank goes with them.
  EXPECT_EQ(replace(blank, "one two", "six"), "six");
}

// "cafe" and the new word begin with the same four letters, so the combining accent belongs to a
// letter that is already there. It has to become one "é" with it, whatever signs without a picture
// stand around it.
TEST_F(Replace, WritesAccentsWithTheirLetters) {
  const std::string file = page("BT /F 12 Tf 20 300 Td (one cafe three) Tj ET");
  EXPECT_EQ(replace(file, "cafe", "cafe\u0301s"), "one cafés three");
  EXPECT_EQ(replace(file, "cafe", "\u200eca\u200dfe\u0301\u200b"), "one café three");
}

// Code 2 gives U+FB00 and "i", three letters of "sufficient" in one drawn sign. Code 1 gives
// nothing and appears as U+FFFD in the text, which is what the bytes ef bf bd below are.
TEST_F(Replace, KeepsLettersThatNobodyCanRead) {
  // 1 has no meaning, 2 is "ﬀ" and "i".
  const std::string file = page(
      "/Fm Do", {stream("BT /U 12 Tf 20 300 Td (su\\2cient) Tj 0 -50 Td (a\\1b) Tj ET",
                        "/Subtype /Form /BBox [0 0 300 400] /Resources << /Font << /U 8 0 R >> >>"),
                 "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode 9 0 R /Encoding "
                 "<< /BaseEncoding /WinAnsiEncoding /Differences [1 /nobody /ffi] >> >>",
                 stream("1 beginbfchar <02> <FB000069> endbfchar")});
  EXPECT_THAT(replace(file, "sufficient", "enough"), ::testing::StartsWith("enough"));
  const std::string before = replace(file, "sufficient", "sufficiently");
  // The letter that cannot be read stands in the middle of the old and of the new text. Adding "c"
  // behind it must keep it, as nothing could write it again.
  const std::string after = replace(file,
                                    "a\xef\xbf\xbd"
                                    "b",
                                    "a\xef\xbf\xbd"
                                    "bc");
  // Only the second line is compared, since the earlier call has changed the first one in its own
  // copy of the file.
  EXPECT_EQ(after.substr(after.find('\n')), before.substr(before.find('\n')) + "c");
  // Where U+FFFD is new, there is no old letter to keep for it, so the edit is refused.
  EXPECT_EQ(replace(file, "b", "\xef\xbf\xbd"), "no font here can write this text");
}

// The text matrix and the /FontMatrix both turn the vertical axis round, which leaves the letters
// upright. The Type 3 font has just "a" and "b", so "new" has to be written with another font in
// this upside-down space.
TEST_F(Replace, WritesInSpacesThatStandOnTheirHead) {
  const std::string file =
      page("/Fm Do",
           {stream("BT /U 10 Tf 1 0 0 -1 20 300 Tm [(ab ) -400 (ba)] TJ ET",
                   "/Subtype /Form /BBox [0 0 300 400] /Resources << /Font << /U 8 0 R >> >>"),
            "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 10 10] /FontMatrix [0.1 0 0 -0.1 0 0] "
            "/FirstChar 97 /LastChar 98 /Widths [6 6] /Encoding << /Differences [97 /a /b] >> "
            "/CharProcs << /a 9 0 R /b 9 0 R >> /Resources << >> >>",
            stream("6 0 d0 0 0 5 5 re f")});
  EXPECT_EQ(replace(file, "ba", "new", true), "ab new");
}

// The page draws one form twice. Changing its stream would change both drawings, so the second one
// has to say "Form" still.
TEST_F(Replace, ChangesOnlyTheDrawingOfAFormThatIsMeant) {
  std::string form = stream("BT /F 12 Tf (Form) Tj ET", "/Subtype /Form /BBox [0 0 100 50]");
  EXPECT_EQ(replace(page("q 1 0 0 1 20 300 cm /Fm Do Q q 1 0 0 1 20 200 cm /Fm Do Q", {form}),
                    "Form", "Copy"),
            "Copy Form");
  // Its colour is that of the page around it.
  document = need(engine.open_bytes(page("1 0 0 rg /Fm Do", {form})).wait());
  // The stream of the form sets no colour. Red is set on the page before /Fm is drawn, and the
  // editable text has to report it.
  auto texts = need(editable_page(engine, document.document, document.pages->front().key).wait());
  EXPECT_EQ(texts->texts()[0].colour, (Colour{255, 0, 0}));
}

/// A paragraph of the width of 200 points, and a line below it.
constexpr std::string_view paragraph =
    "BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and the) Tj T* "
    "(clocks were striking thirteen. Winston) Tj T* (Smith slipped quickly through the doors) Tj "
    "T* "
    "(of Victory Mansions.) Tj ET BT /F 10 Tf 20 230 Td (below) Tj ET";

// A longer word in the first line moves words through all four lines, and a shorter text brings
// them up again. "below" stands 34 points under the last line and is a text of its own, which
// stays out of the paragraph in both cases.
TEST_F(Replace, WrapsAParagraph) {
  EXPECT_EQ(replace(page(paragraph), "bright", "extraordinarily bright"),
            "It was a extraordinarily bright cold day\nin April, and the clocks were striking\n"
            "thirteen. Winston Smith slipped quickly\nthrough the doors of Victory Mansions.\n"
            "below");
  EXPECT_EQ(replace(page(paragraph), "bright cold day in", "day in"),
            "It was a day in April, and the clocks\nwere striking thirteen. Winston Smith\n"
            "slipped quickly through the doors of\nVictory Mansions.\nbelow");
}

// The old words reach across the line break and the new ones lack "this", which stood right before
// it. The break has to stay between "one:" and "Second" instead of going with the word.
TEST_F(Replace, LeavesTheLineBreakBehindAWordThatGoes) {
  const std::string file =
      page("BT /F 12 Tf 14 TL 20 300 Td (First one: this) Tj T* (Second one: that) Tj ET");
  EXPECT_EQ(replace(file, "one: this Second", "one: Second"), "First one:\nSecond one: that");
}

// Words do not flow between the two lines of a title: each edit changes its own line, and the
// break stays where it was.
TEST_F(Replace, LinesOfATitleStayLines) {
  const std::string title = page(
      "BT /F 12 Tf 60 300 Td (A title in the middle that) Tj 41.7 -15 Td (has two lines) Tj ET");
  EXPECT_EQ(replace(title, "has", "now has"), "A title in the middle that\nnow has two lines");
  EXPECT_EQ(replace(title, "middle that", "very middle that"),
            "A title in the very middle that\nhas two lines");
}

// The grey copy lies two points to the right of and below the black one. The new title has a small
// "t", so a "Title" on the page could only be an old copy that was left behind.
TEST_F(Replace, ChangesShadowsButNoTracedLetters) {
  constexpr std::string_view title =
      "0.5 g BT /F 20 Tf 22 298 Td (Title) Tj ET 0 g BT /F 20 Tf 20 "
      "300 Td (Title) Tj ET ";
  EXPECT_THAT(replace(page(title), "Title", "Other title"),
              ::testing::Not(::testing::HasSubstr("Title")));
  // As a drawing, "H" has twelve sides.
  EXPECT_EQ(
      replace(page("BT /F 20 Tf 20 300 Td (H) Tj ET 21.6 300 m 21.6 314 l 23.5 314 l 23.5 308 "
                   "l 31 308 l 31 314 l 33 314 l 33 300 l 31 300 l 31 306 l 23.5 306 l 23.5 "
                   "300 l h S"),
              "H", "I"),
      "this text cannot be edited here");
  // Behind "To" it is a letter that the font did not have.
  EXPECT_EQ(
      replace(page("BT /F 20 Tf 20 300 Td (To) Tj ET 44 300 m 44 314 l 46 314 l 46 308 l 53 308 l "
                   "53 314 l 55 314 l 55 300 l 53 300 l 53 306 l 46 306 l 46 300 l h f"),
              "To", "T"),
      "this text cannot be edited here");
}

// The blank in front of the number stays with the dots; text() removes blanks only in front of a
// line break.
TEST_F(Replace, DeletesTheNumberBehindDots) {
  EXPECT_EQ(replace(page("BT /F 10 Tf 20 300 Td (Title . . . . . . . . . . 12) Tj ET"), "12", ""),
            "Title . . . . . . . . . . ");
}

// The first line ends at about 192, and the thin rectangle goes from 196 to 256 at its foot: a
// place to write something, between "the" and "in common". Longer words would run into it or part
// it from them, so the edit is refused.
TEST_F(Replace, KeepsBlanksBetweenTheirWords) {
  EXPECT_EQ(
      replace(page("BT /F 10 Tf 16 TL 20 300 Td (The sets that are named here have the) Tj T* "
                   "(in common, and nothing else at all.) Tj ET 196 299 60 0.5 re f"),
              "sets", "sets and others"),
      "changing this text would also move other text on the page");
}

// What is drawn later in the file may stand earlier in the line. The new words have to come into
// the text between their neighbours, also where the old ones are of two sizes, two heights or two
// colours.
TEST_F(Replace, ProgramsReadNewWordsInTheirOrder) {
  EXPECT_EQ(replace(page("BT /F 12 Tf 20 300 Td (U) Tj /F 8 Tf 9 -3 Td (t) Tj ET"), "Ut",
                    "Ut department"),
            "Ut department");
  EXPECT_EQ(replace(page("BT /F 12 Tf 20 300 Td (two, .) Tj 1 0 0 rg ( ~) Tj 0 g ( .) Tj ET"),
                    ", . ~", ", .data ~"),
            "two, .data ~ .");
  // Blanks in front of words go to the next line with them.
  EXPECT_THAT(replace(page("BT /F 10 Tf 20 300 Td (It was a bright cold day in) Tj 125 0 Td "
                           "( April, and) Tj 52 0 Td ( the) Tj -177 -12 Td (clocks were) Tj 54 0 "
                           "Td ( striking) Tj 38 0 Td ( thirteen) Tj ET"),
                      "bright", "extraordinarily bright"),
              ::testing::EndsWith("April, and the clocks were striking\nthirteen"));
}

// Most of these cases shorten the first line, so that the second half of a divided word comes up
// to the first. Then the program has to decide whether the sign at the old line end belongs to the
// word or only divided it.
TEST_F(Replace, KeepsDividedWordsDivided) {
  const std::string file = page(
      "BT /F 10 Tf 12 TL 20 300 Td (A line of text that is long enough to be in-) Tj T* "
      "(cluded in a paragraph.) Tj ET");
  // What reads the text knows that the hyphen only divides a word.
  EXPECT_EQ(replace(file, "cluded", "side"),
            "A line of text that is long enough to be inside in a paragraph.");
  // With nothing behind it, the first half stands alone, and no hyphen may stay at its end.
  EXPECT_EQ(replace(file, "cluded", ""),
            "A line of text that is long enough to be in\nin a paragraph.");
  const std::string own_hyphen = page(
      "BT /F 10 Tf 12 TL 20 300 Td (A long line of text and a name, Addison-) Tj T* (Wesley, which "
      "was divided.) Tj ET");
  EXPECT_THAT(replace(own_hyphen, "long line of text", "text"),
              ::testing::HasSubstr("Addison-Wesley,"));
  // An address that was divided behind a stop has no hyphen to drop. Its parts have to join
  // without a blank, although a stop at the end of a line often ends a sentence.
  const std::string address = page(
      "BT /F 10 Tf 12 TL 20 300 Td (A long line of text that names https://example.) Tj T* "
      "(org/pages and no other.) Tj ET");
  EXPECT_THAT(replace(address, "long line of text", "text"),
              ::testing::HasSubstr("https://example.org/pages"));
  const std::string colon = page(
      "BT /F 10 Tf 12 TL 20 300 Td (A long line of text that names an address, https:) Tj T* "
      "(//example.org and no other.) Tj ET");
  EXPECT_THAT(replace(colon, "long line of text that names", "text with"),
              ::testing::HasSubstr("https://example.org"));
  const std::string file_name = page(
      "BT /F 10 Tf 12 TL 20 300 Td (A long line of text about the file my-config.) Tj T* "
      "(txt and no other.) Tj ET");
  EXPECT_THAT(replace(file_name, "long line of text", "text"),
              ::testing::HasSubstr("my-config.txt"));
  // A lone hyphen in front of a letter is a sign of its own, here an option of a program, so "-p"
  // keeps it.
  const std::string option = page(
      "BT /F 10 Tf 12 TL 20 300 Td (A long line of text \\(or in its short form -) Tj T* (p\\) and "
      "no other.) Tj ET");
  EXPECT_THAT(replace(option, "long line of text", "text"), ::testing::HasSubstr("form -p)"));
  const std::string compound = page(
      "BT /F 10 Tf 12 TL 20 300 Td (A long line of text on a layer that is \\(100\\)-) Tj T* "
      "(oriented and no other.) Tj ET");
  EXPECT_THAT(replace(compound, "long line of text", "text"),
              ::testing::HasSubstr("(100)-oriented"));
  // Other words tell: here "like" and "photon", there "without".
  const auto divided = [&](std::string first, std::string second, std::string others) {
    // The first half ends one line and the second begins the next; the other words stand 50 points
    // below and may show how the word is written elsewhere. Cutting "line of " makes the room in
    // which the halves meet.
    const std::string file = page(fmt::format(
        "BT /F 10 Tf 12 TL 20 300 Td (A line of text that ends with a long word, {}-) Tj T* "
        "({} and no other at all.) Tj 0 -50 Td ({}) Tj ET",
        first, second, others));
    return replace(file, "line of text", "text");
  };
  EXPECT_THAT(divided("photon", "like", "I like a photon."), ::testing::HasSubstr("photon-like"));
  EXPECT_THAT(divided("Ober", "und", "Nobody knows."), ::testing::HasSubstr("Ober- und"));
  EXPECT_THAT(divided("fixed", "rate", "The rate is low."), ::testing::HasSubstr("fixed-rate"));
  EXPECT_THAT(divided("user", "aided", "Nobody knows."), ::testing::HasSubstr("user-aided"));
  EXPECT_THAT(divided("non", "free", "It is free."), ::testing::HasSubstr("non-free"));
  EXPECT_THAT(divided("before", "and", "Nobody knows."), ::testing::HasSubstr("before- and"));
  EXPECT_THAT(divided("non", "toxic", "The end."), ::testing::HasSubstr("non-toxic"));
  EXPECT_THAT(divided("low", "cost", "The end."), ::testing::HasSubstr("low-cost"));
  EXPECT_THAT(divided("end", "of-it", "Nobody."), ::testing::HasSubstr("end-of-it"));
  EXPECT_THAT(divided("sama", "sama", "Nobody."), ::testing::HasSubstr("sama-sama"));
  EXPECT_THAT(divided("two", "and three-sided", "A two."),
              ::testing::HasSubstr("two- and\nthree-sided"));
  // Neither "confed" nor "eration" is a word by itself, so the hyphen goes. "lineage" below
  // contains "line", but that says nothing about this word.
  EXPECT_THAT(divided("confed", "eration", "The lineage is long."),
              ::testing::HasSubstr("confederation"));
  EXPECT_THAT(divided("photon", "like", "It was photon-like."),
              ::testing::HasSubstr("photon-like\nand"));
  EXPECT_THAT(divided("some", "thing", "Something is some new thing."),
              ::testing::HasSubstr("something\nand"));
  EXPECT_THAT(divided("some", "thing", "Nobody knows."), ::testing::HasSubstr("something\nand"));
  EXPECT_THAT(divided("d'an", "nees", "Nobody knows."), ::testing::HasSubstr("d'annees"));
  EXPECT_THAT(divided("Schm", "idt", "Nobody knows."), ::testing::HasSubstr("Schmidt and"));
  EXPECT_THAT(divided("src:house", "rules", "The house is old."),
              ::testing::HasSubstr("house-rules"));
  EXPECT_THAT(divided("garden-im", "plements", "These are implements."),
              ::testing::HasSubstr("garden-implements"));
  // The same halves give two results. Without further evidence "TUG-boat" keeps its hyphen; with
  // "TUGboat" elsewhere on the page the hyphen only divided it.
  EXPECT_THAT(divided("TUG", "boat", "Nobody knows."), ::testing::HasSubstr("TUG-boat"));
  EXPECT_THAT(divided("TUG", "boat", "The TUGboat is a journal."),
              ::testing::HasSubstr("TUGboat\nand"));
  EXPECT_THAT(divided("Post", "Script", "PostScript files."), ::testing::HasSubstr("PostScript"));
  EXPECT_THAT(divided("openly", "led", "The old led it."), ::testing::HasSubstr("openly-led"));
  EXPECT_THAT(divided("get", "All\\(\\)", "Try getAll\\(x, y\\)."),
              ::testing::HasSubstr("getAll()"));
  EXPECT_THAT(divided("parame", "ter\\(1\\)", "A parameter."),
              ::testing::HasSubstr("parameter(1)"));
  // A name in a program, too, where it was divided.
  for (const auto& [first, second] : {std::pair{"os.ex", "ecute"}, {"testInde", "gree"}}) {
    const std::string code = page(fmt::format(
        "BT /F 10 Tf 12 TL 20 300 Td (A long line of text with a call of ) Tj /M 10 Tf ({}-) Tj T* "
        "({}) Tj /F 10 Tf ( and no other one.) Tj 0 -50 Td (They execute it.) Tj ET",
        first, second));
    EXPECT_THAT(replace(code, "long line of text", "text"),
                ::testing::HasSubstr(std::string(first) + second));
  }
}

// The four entries stand as closely as the lines of a paragraph. A shorter title must not draw
// words up from the entries below, and the number 2 has to stay at the end of its own line.
TEST_F(Replace, LeavesTheOtherLinesOfAContentsPageAlone) {
  std::string content = "BT /F 10 Tf 12 TL 20 300 Td ";
  for (const char* entry : {"One . . . . . . . . . 1", "Two . . . . . . . . . 2",
                            "Three . . . . . . . . 3", "Four . . . . . . . . . 4"})
    content += fmt::format("({}) Tj T* ", entry);
  // "A" is narrower than "Two", and more dots may fill the difference. So only the beginning of
  // the entry and what follows its number are compared.
  const std::string changed = replace(page(content + "ET"), "Two", "A");
  EXPECT_THAT(changed, ::testing::StartsWith("One . . . . . . . . . 1\nA"));
  EXPECT_THAT(changed, ::testing::HasSubstr("2\nThree . . . . . . . . 3\nFour"));
}

// Applies the list of changes to the old string and expects the new one. The string is taken by
// value, since it is rewritten here.
TEST(Changes, AreThoseWords) {
  auto changes = [](std::u32string before, const std::u32string& after) {
    auto list = changes_between(before, after);
    // From back to front, because start and end are places in the old string: a replacement of
    // another length would shift the places behind it, but not those in front of it.
    for (auto it = list.rbegin(); it != list.rend(); ++it)
      before.replace(it->start, it->end - it->start, it->text);
    EXPECT_EQ(before, after);
    return list.size();
  };
  EXPECT_EQ(changes(U"a b c", U"a b c"), 0u);
  // Two words differ with an equal one between them, so there are two changes and not one long
  // one.
  EXPECT_EQ(changes(U"one two three four", U"one 2 three 4"), 2u);
  EXPECT_EQ(changes(U"", U"new"), 1u);
  EXPECT_EQ(changes(U"old text", U""), 1u);
}

// S, f and B paint a path, but none has been begun here. Such pages exist, and reading them must
// not stop the edit of the text between these operators.
TEST_F(Replace, ReadsPagesThatPaintWithoutAPath) {
  EXPECT_THAT(replace(page("S f BT /F 20 Tf 20 300 Td (old) Tj ET B"), "old", "new"),
              ::testing::HasSubstr("new"));
}

}  // namespace
}  // namespace pdf_editor::text_edit
