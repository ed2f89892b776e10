/*
 * Runs Walk over small documents and compares what it reports with a list of notes. page() builds
 * the file and notes() opens it and sends the walk through page object 3, with a Visitor that
 * writes one line for each letter, path and picture. Positions in the notes are those on the page,
 * after all matrices. The lists also fix the order, which is that of drawing. The outcome is
 * checked too: Doubtful means that something was bad, but what could be read has still been
 * reported.
 */
#include "pdf_engine/walk/walk.h"

#include <gmock/gmock.h>

#include "pdf_engine/small_pdf.h"

namespace pdf_editor::content::walk {
namespace {

using ::testing::ElementsAre;

std::string stream(std::string_view content, std::string_view entries = "") {
  return pdf::stream_object(entries, content);
}

/// A page with this content, whose resources are `resources`; more objects get the numbers from 5.
std::string page(std::string_view content, std::string_view resources,
                 std::vector<std::string> more = {}) {
  // The first four objects take the numbers 1 to 4, which is why further ones start at 5. The
  // resources belong to the page tree node, so the page itself has to inherit them.
  std::vector<std::string> objects = {
      "<< /Type /Catalog /Pages 2 0 R >>",
      fmt::format("<< /Type /Pages /Kids [3 0 R] /Count 1 /Resources << {} >> >>", resources),
      "<< /Type /Page /Parent 2 0 R /Contents [4 0 R] >>", stream(content)};
  objects.insert(objects.end(), more.begin(), more.end());
  return pdf::small_pdf(objects);
}

/// Writes down what it meets.
struct Notes : Visitor {
  std::vector<std::string> all;
  bool everywhere = false;

  // By default the base class decides which streams are entered; `everywhere` overrides that, so
  // that pattern tiles are walked as well.
  bool enter(const Stream& stream) override { return everywhere || Visitor::enter(stream); }
  void text(const ShownText& text) override {
    for (const Glyph& glyph : text.glyphs) {
      Place at = text.origin(glyph);
      std::string letter;
      // One glyph can stand for several characters, as "fi" does, so they are gathered into one
      // note. What is not ASCII is written as its code point.
      for (char32_t c : text.operation.state.text.font->text(glyph.code.value))
        letter +=
            c < 0x80 ? std::string(1, static_cast<char>(c)) : fmt::format("U+{:04X}", uint32_t{c});
      all.push_back(fmt::format("{} {:.1f} {:.1f}", letter, at.x, at.y));
    }
  }
  void path(const Path& path) override {
    auto box = path.box();
    all.push_back(fmt::format("{} {} {} {} {}{}", path.operation.name, box.left, box.bottom,
                              box.right, box.top, path.clips ? " clips" : ""));
  }
  void picture(const Picture& picture) override {
    const Matrix& m = picture.operation.state.matrix;
    // A picture written inline has no object, so it is noted with the number 0.
    all.push_back(fmt::format("picture {} {:.0f} {:.0f} {:.0f} {:.0f}",
                              picture.object ? picture.object->number : 0, m.a, m.d, m.e, m.f));
  }
};

std::vector<std::string> notes(const std::string& file, bool everywhere = false,
                               Outcome expected = Outcome::Complete) {
  auto reader = pdf::open_pdf(file);
  Notes notes;
  notes.everywhere = everywhere;
  EXPECT_EQ(Walk(reader).page({3, 0}, notes), expected);
  return notes.all;
}

TEST(Walk, ReadsNumbersAsOtherReadersDo) {
  // "--10" reads as -10, "1-2" as 12, and "1.5.7" ends at the second point as 1.5. The m has three
  // operands and takes the last two, so the 7 is dropped.
  EXPECT_THAT(notes(page("7 --10 1-2 m 1.5.7 +20 l S", "")), ElementsAre("S -10 12 1.5 20"));
}

TEST(Walk, PlacesEachLetter) {
  std::string fonts =
      "/Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding << /Differences "
      "[1 /Aogonek /f_i] >> >> >>";
  // The first letter stands at 2 * 5 + 10 = 20. A Courier letter is 6 wide, so with Tc each step
  // is 7, doubled to 14: 34. The blank also gets Tw: (6 + 1 + 4) * 2 = 22, hence 56. The -1000
  // adds 10 before the next letter: 70 + 14 + 20 = 104. The last line is 14 lower: 2 * (5 - 14) +
  // 10 = -8.
  EXPECT_THAT(notes(page("2 0 0 2 10 10 cm BT /F1 10 Tf 1 Tc 4 Tw 1 0 0 1 5 5 Tm (a b) Tj "
                         "[(c) -1000 <01>] TJ 50 Tz 14 TL (\\002) ' ET",
                         fonts)),
              ElementsAre("a 20.0 20.0", "  34.0 20.0", "b 56.0 20.0", "c 70.0 20.0",
                          "U+0104 104.0 20.0", "fi 20.0 -8.0"));
}

TEST(Walk, ReadsOddTextAsOtherReadersDo) {
  const std::string fonts =
      "/Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding << /Differences "
      "[10 /a 13 /b] >> >> /F2 << /Type /Font /Subtype /Type3 /FontMatrix [.1 0 0 .1 0 0] "
      "/FontBBox [0 0 9 9] /CharProcs << >> /FirstChar 1 /Widths [5 5] /Encoding << /Differences "
      "[1 /. /2] >> >> >>";
  // A bare carriage return in a string stays code 13 and gives "b", while the escape \n is 10 and
  // gives "a". A Tm with only four operands still takes its place from the last two. The Type 3
  // widths go through the font's own matrix: 5 * 0.1 * 10 = 5.
  EXPECT_THAT(notes(page("BT /F1 10 Tf (\r\\n) Tj 0 1 20 5 Tm (\\r) Tj /F2 10 Tf 1 0 0 1 0 20 Tm "
                         "(\\001\\002) Tj ET",
                         fonts)),
              ElementsAre("b 0.0 0.0", "a 6.0 0.0", "b 20.0 5.0", ". 0.0 20.0", "2 5.0 20.0"));
}

TEST(Walk, EntersWhatIsDrawn) {
  std::string resources = "/XObject << /Fm 5 0 R /Im 6 0 R >> /Pattern << /P 7 0 R >>";
  std::vector<std::string> more = {
      stream("q 3 0 0 3 0 0 cm /Im Do Q 0 0 9 9 re W n /Fm Do",
             "/Type /XObject /Subtype /Form /BBox [0 0 50 50] /Matrix [1 0 0 1 100 0]"),
      stream("x", "/Type /XObject /Subtype /Image /Width 1 /Height 1"),
      stream("/Im Do",
             "/Type /Pattern /PatternType 1 /Matrix [5 0 0 5 0 0] /Resources << /XObject "
             "<< /Im 6 0 R >> >>")};
  std::string file = page("2 0 0 2 0 0 cm /Fm Do /Pattern cs /P scn 1 1 2 3 re f BI /W 1 ID x EI",
                          resources, more);
  // The form is moved by 100 under a scale of 2, hence 200, and its picture is scaled by 2 * 3 =
  // 6. The clip comes after Q, so it has the scale 2 again: 200 + 9 * 2 = 218.
  EXPECT_THAT(notes(file), ElementsAre("picture 6 6 6 200 0", "n 200 0 218 18 clips", "f 2 2 6 8",
                                       "picture 0 2 2 0 0"));
  // The tile's matrix counts from the page and not from the scale in force when the pattern is
  // used, so the picture is 5 wide and not 10.
  EXPECT_THAT(notes(file, true), testing::Contains("picture 6 5 5 0 0"));
}

TEST(Walk, GoesOnBehindBadSpots) {
  EXPECT_THAT(notes(page("1 2 3 4 re ) f", ""), false, Outcome::Doubtful),
              ElementsAre("f 1 2 4 6"));
  // The bad digit is skipped, so <4x1> is 41, an "A". A lone operand of Td counts as the second
  // one: 0 across and 7 up. The open string swallows all that follows, so the last rectangle is
  // never drawn.
  EXPECT_THAT(notes(page("1 2 3 4 re f BT /F 1 Tf <4x1> Tj 7 Td (B) Tj (open Tj ET 1 2 3 4 re f",
                         "/Font << /F << /Subtype /Type1 /BaseFont /Helvetica >> >>"),
                    false, Outcome::Doubtful),
              ElementsAre("f 1 2 4 6", "A 0.0 0.0", "B 0.0 7.0"));
  // A stream with an unknown filter is read as it stands, which here gives proper content.
  EXPECT_THAT(notes(page("/X Do", "/XObject << /X 5 0 R >>",
                         {stream("1 2 3 4 re f", "/Subtype /Form /Filter /Unheard")}),
                    false, Outcome::Doubtful),
              ElementsAre("f 1 2 4 6"));
}

}  // namespace
}  // namespace pdf_editor::content::walk
