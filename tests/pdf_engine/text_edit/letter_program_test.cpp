/*
 * Checks which outline is derived from a Type 3 font, whose letters are little drawing programs
 * and not stored curves. A small file is built with one font of five letters, each made in another
 * way, and `program_shape` turns each program into steps whose corners are compared as text. The
 * font matrix divides by 10, so 4 in a program becomes 0.4 in a shape.
 */
#include "pdf_engine/text_edit/letter_program.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "pdf_engine/small_pdf.h"

namespace pdf_editor::text_edit {
namespace {

TEST(LetterProgram, SaysWhatTheLetterLooksLike) {
  // The length is given because the data has a zero byte in it, which would end the string
  // otherwise.
  const std::string packed("\x5c\0\x40\4", 4);  // black at the right
  // References count the objects from 1: the font is 3, its letters are 4 to 8 and the picture
  // used by the last letter is 9.
  const std::string file = pdf::small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [] /Count 0 >>",
       "<< /Type /Font /Subtype /Type3 /FontMatrix [.1 0 0 .1 0 0] /FontBBox [0 0 9 9] "
       "/CharProcs << /a 4 0 R /b 5 0 R /c 6 0 R /d 7 0 R /e 8 0 R >> /Resources << /XObject << /I "
       "9 0 R >> >> /FirstChar 97 /Widths [5 5 5 5 5] "
       "/Encoding "
       "<< /Differences [97 /a /b /c /d /e] >> >>",
       pdf::stream_object("", "5 0 0 0 5 5 d1 1 0 m 4 0 l 4 5 l h f"),
       // Two dots above each other, and one at the right of the lower one.
       pdf::stream_object(
           "", "5 0 0 0 4 4 d1 4 0 0 4 0 0 cm BI /W 2 /H 2 /IM true /D [1 0] ID \x80\xc0 EI"),
       pdf::stream_object("", "5 0 0 0 5 5 d1 0 0 m 5 5 l S"),
       pdf::stream_object("",
                          "5 0 0 0 4 4 d1 4 0 0 4 0 0 cm BI /W 2 /H 2 /IM true /D [1 0] /F /CCF "
                          "/DP << /K -1 /Columns 2 >> ID " +
                              packed + " EI"),
       pdf::stream_object("", "5 0 0 0 4 4 d1 4 0 0 4 0 0 cm /I Do"),
       pdf::stream_object("/Subtype /Image /Width 1 /Height 1 /ImageMask true",
                          std::string(1, '\0'))});
  auto reader = pdf::open_pdf(file);
  const auto font = pdf::fonts::ShownFont::read(reader, pdf::Object(pdf::Reference{3, 0}));
  // Writes down the first point of each step with one digit behind the point. Steps that close an
  // outline are left out.
  const auto corners = [&](uint32_t code) {
    std::string all;
    for (const auto& step : program_shape(reader, *font, code).steps)
      if (step.kind != pdf::fonts::LetterShape::Step::Kind::Close)
        all += fmt::format("{:.1f},{:.1f} ", step.points[0].x, step.points[0].y);
    return all;
  };
  EXPECT_EQ(corners('a'), "0.1,0.0 0.4,0.0 0.4,0.5 ");
  // Each dot is 0.2 wide and high. The upper row gives one box at the left, the two dots of the
  // lower row are joined into one box of 0.4.
  EXPECT_EQ(corners('b'), "0.0,0.4 0.2,0.4 0.2,0.2 0.0,0.2 0.0,0.2 0.4,0.2 0.4,0.0 0.0,0.0 ");
  EXPECT_EQ(corners('c'), "") << "a line is no area";
  // Here both rows are alike, so they become a single box over the full height of 0.4.
  EXPECT_EQ(corners('d'), "0.0,0.4 0.2,0.4 0.2,0.0 0.0,0.0 ") << "packed as by a fax machine";
  EXPECT_EQ(corners('e'), "0.0,0.4 0.4,0.4 0.4,0.0 0.0,0.0 ") << "a picture of its own";
}

}  // namespace
}  // namespace pdf_editor::text_edit
