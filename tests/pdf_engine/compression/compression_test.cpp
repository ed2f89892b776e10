/*
 * Checks that PDF files get smaller without a visible loss. The tests write small documents in
 * memory, where an object's number is its place in the list, starting at 1. Two of them ask
 * survey_usage and picture_scale directly; the others send a document through make_smaller, open
 * the result again and look at the same object numbers. They therefore rely on those objects
 * keeping their numbers, and inserting an object into a list means renumbering the references and
 * the expectations.
 */
#include <gmock/gmock.h>

#include "pdf_engine/compression/make_smaller.h"
#include "pdf_engine/compression/shrink_font.h"
#include "pdf_engine/compression/shrink_picture.h"
#include "pdf_engine/fonts/liberation.h"
#include "pdf_engine/fonts/type1.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/picture/jpeg.h"
#include "pdf_engine/small_pdf.h"

namespace pdf_editor::compression {
namespace {

using pdf::Reader;
using pdf::Reference;
using pdf::small_pdf;
using pdf::stream_object;
using ::testing::ElementsAre;
using ::testing::Pair;
using ::testing::UnorderedElementsAre;

/// A photograph, more or less: soft shapes and a little noise.
std::string photograph(int width, int height, int colors) {
  std::string samples;
  // A fixed seed gives the same picture in every run, so the expectations can't waver.
  uint32_t noise = 1;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      for (int color = 0; color < colors; ++color) {
        // Unsigned arithmetic wraps at 32 bits, as intended here. Only the top three bits are
        // used, which adds 0 to 7 to a sample. At 400 by 300 with three colors the highest sum is
        // 179 + 59 + 7 = 245, still within a byte.
        noise = noise * 1664525 + 1013904223;
        samples +=
            static_cast<char>((x + color * 40) * 150 / width + y * 60 / height + (noise >> 29));
      }
  return samples;
}

// The data is stored as it is given. If it is compressed, the entries must name the matching
// filter.
std::string picture(int width, int height, std::string_view entries, std::string_view data) {
  return stream_object(fmt::format("/Type /XObject /Subtype /Image /Width {} /Height {} "
                                   "/BitsPerComponent 8 {}",
                                   width, height, entries),
                       data);
}

// Throws when shrinking fails, which fails the calling test. Opening the result again also proves
// that it can still be read as a PDF.
Reader smaller(const std::string& file, Level level = Level::Medium) {
  auto result = make_smaller(pdf::open_pdf(file), level);
  if (!result) throw std::runtime_error(result.error().message());
  return pdf::open_pdf(result->bytes.to_string());
}

// Gives -1 if the key is missing or holds no integer, which lets a test check that an entry has
// gone. The object itself must exist, as it is dereferenced unchecked.
int64_t number(const Reader& reader, uint32_t object, std::string_view key) {
  return reader.resolve(*reader.get_object({object, 0})->dictionary(), key).integer().value_or(-1);
}

TEST(Usage, KnowsEverythingThatIsDrawn) {
  // Used for four separate objects, 10, 11, 14 and 15, so that each can be found under its own
  // number.
  const std::string picture_text = picture(1, 1, "/ColorSpace /DeviceGray", "x");
  const Reader reader = pdf::open_pdf(small_pdf({
      "<< /Type /Catalog /Pages 2 0 R /Spare 13 0 R >>",
      "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
      "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /UserUnit 2 /Annots [8 0 R] /Resources << "
      "/XObject << /Form 5 0 R /Picture 6 0 R >> /Font << /F 7 0 R >> /Pattern << /P 12 0 R >> >> "
      ">>",
      stream_object("",
                    "q 10 0 0 20 0 0 cm /Picture Do Q 2 0 0 2 0 0 cm /Form Do "
                    "BT /F 12 Tf (ABBA) Tj ET /Pattern cs /P scn 0 0 9 9 re f"),
      stream_object(
          "/Type /XObject /Subtype /Form /BBox [0 0 9 9] /Resources << /XObject << /P 6 0 R >> >>",
          "0 30 -40 0 0 0 cm /P Do"),
      picture(1, 1, "/ColorSpace /DeviceGray /SMask 11 0 R", "x"),
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>",
      "<< /Type /Annot /Rect [0 0 50 10] /AP << /N << /On 9 0 R >> >> >>",
      stream_object("/Subtype /Form /BBox [0 0 5 5] /Resources << /XObject << /P 10 0 R >> /Font "
                    "<< /F 7 0 R >> >>",
                    "/P Do BT /F 1 Tf (C) Tj ET"),
      picture_text,
      picture_text,
      stream_object("/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 9 9] /XStep 9 /YStep 9 "
                    "/Resources << /XObject << /P 14 0 R >> >>",
                    "7 0 0 7 0 0 cm /P Do"),
      stream_object("/Subtype /Form /BBox [0 0 9 9] /Resources << /XObject << /P 15 0 R >> >>",
                    "/P Do"),
      picture_text,
      picture_text,
  }));
  const Usage usage = survey_usage(reader);
  EXPECT_TRUE(usage.complete);
  // A picture missing from the survey gives 0 by 0, which can't be mistaken for the infinite size
  // of one that is never drawn.
  const auto drawn = [&](uint32_t number) {
    const auto found = usage.pictures.find({number, 0});
    return found == usage.pictures.end() ? std::pair(0., 0.)
                                         : std::pair(found->second.width, found->second.height);
  };
  // Drawn directly it is 10 by 20, doubled by /UserUnit to 20 by 40. Through the form it is 30 by
  // 40, doubled by the page's matrix and again by /UserUnit: 120 by 160. The larger use counts.
  EXPECT_EQ(drawn(6), std::pair(120., 160.));  // through the form, turned
  EXPECT_EQ(drawn(11), drawn(6));              // its mask
  // The box of 5 by 5 is stretched to the rectangle of 50 by 10, so by 10 and 2. /UserUnit doubles
  // both.
  EXPECT_EQ(drawn(10), std::pair(20., 4.));    // the note's look, stretched
  // 7 times /UserUnit 2. The page's own scaling by 2 is in force at this point but does not count,
  // since a pattern is laid out in the page's initial space; otherwise this would be 28.
  EXPECT_EQ(drawn(14), std::pair(14., 14.));
  EXPECT_EQ(drawn(15), std::pair(double{INFINITY}, double{INFINITY}));  // nobody draws it yet
  // A and B come from the page, C from the annotation. Repeated letters count once.
  EXPECT_THAT(usage.codes, UnorderedElementsAre(Pair(Reference{7, 0}, ElementsAre('A', 'B', 'C'))));
}

TEST(Pictures, AreScaledToWhatIsSeen) {
  const struct {
    Picture picture;
    Level level;
    double scale;
  } cases[] = {
      {{4400, 1000, 3, {}}, Level::Light, 0.5},
      {{1000, 800, 3, {}}, Level::Strong, 1},
      {{1000, 800, 3, Usage::Drawn{360, 288}}, Level::Strong, 0.5},
      {{1000, 800, 3, Usage::Drawn{720, 576}}, Level::Strong, 1},
      {{1000, 800, 3, Usage::Drawn{600, 400}}, Level::Strong, 1},  // 0.83 is not worth it
      {{3200, 100, 3, Usage::Drawn{INFINITY, INFINITY}}, Level::Medium, 0.5},
  };
  // Drawn sizes are in points, 72 to the inch. 1000 pixels across 360 points are 200 per inch, and
  // half of them leaves 100; across 720 points there are only 100 to begin with. For 600 by 400
  // the sides have 120 and 144 per inch, and the side with fewer decides: 100 / 120 = 0.83. An
  // infinite size still has a limit: 3200 pixels become 1600.
  for (const auto& [picture, level, scale] : cases)
    EXPECT_DOUBLE_EQ(picture_scale(picture, level), scale) << picture.width;
}

TEST(Pictures, LoseOnlyWhatNobodySees) {
  const std::string gray = photograph(400, 300, 1), color = photograph(400, 300, 3);
  const std::string inks = *picture::encode_jpeg(
      {{400, 300, 4, photograph(400, 300, 4)}, /*has_adobe_marker=*/true, true}, 95);
  // Each picture is drawn one inch wide and three quarters high, so all of them have 400 pixels
  // per inch, far more than needed. What stays whole below does so for another reason.
  std::string page = "q 72 0 0 54 0 0 cm";
  for (int i = 4; i <= 10; ++i) page += fmt::format(" /P{} Do", i);
  std::string names;
  for (int i = 4; i <= 10; ++i) names += fmt::format("/P{0} {0} 0 R ", i);
  const Reader result = smaller(small_pdf({
      "<< /Type /Catalog /Pages 2 0 R >>",
      "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
      fmt::format(
          "<< /Type /Page /Parent 2 0 R /Contents 12 0 R /Resources << /XObject << {} >> >> >>",
          names),
      picture(400, 300, "/ColorSpace /DeviceGray", gray),
      picture(400, 300, "/ColorSpace /DeviceRGB", color),
      picture(400, 300, "/ColorSpace /DeviceCMYK /Filter /DCTDecode", inks),
      picture(400, 300, "/ColorSpace [/Indexed /DeviceGray 255 11 0 R]", gray),
      picture(400, 300, "/ColorSpace /DeviceRGB /Mask [0 0 0 0 0 0]", color),
      picture(400, 300, "/ColorSpace /DeviceRGB /SMask 10 0 R", color + "x"),
      picture(400, 300, "/ColorSpace /DeviceGray /Matte [0 0 0]", gray + "x"),
      stream_object("", std::string(256, 'x')),
      stream_object("", page),
  }));
  for (uint32_t scaled : {4, 5, 6}) {
    // 150 pixels for the one inch at the medium level. The height follows: 300 * 0.375 = 112.5,
    // rounded to 113.
    EXPECT_EQ(number(result, scaled, "Width"), 150) << scaled;
    // The raw stream is decoded without undoing a filter first, so this also checks that the
    // picture is now stored as JPEG.
    const auto decoded = picture::decode_jpeg(*result.raw_stream(*result.get_object({scaled, 0})));
    ASSERT_TRUE(decoded) << scaled;
    EXPECT_EQ(decoded->samples.height, 113);
    EXPECT_EQ(decoded->has_adobe_marker, scaled == 6);
    // Far from the edges, the mean of what was there.
    const std::string& before = scaled == 4 ? gray : color;
    // Compares pixel (75, 56) with (200, 150), the middle of both pictures, in the first color.
    // The one in four inks is left out because the samples in before are not its own.
    if (scaled != 6)
      EXPECT_NEAR(
          static_cast<uint8_t>(decoded->samples.bytes[(56 * 150 + 75) * decoded->samples.colors]),
          static_cast<uint8_t>(before[(150 * 400 + 200) * decoded->samples.colors]), 6);
  }
  // Averaging would harm these. Samples of 7 are palette indexes, so a mean would be an unrelated
  // color. In 8 exact sample values decide what is transparent. The mask of 9 has a /Matte, which
  // requires picture and mask to keep the same size.
  for (uint32_t whole : {7, 8, 9, 10}) {
    EXPECT_EQ(number(result, whole, "Width"), 400) << whole;
    EXPECT_TRUE(result.stream_data(*result.get_object({whole, 0})).has_value()) << whole;
  }
}

TEST(Pictures, OfScannedTextStaySharp) {
  // Black and white, without a single gray pixel
  std::string text(1200 * 900, '\xff');
  // Makes black blocks 5 pixels wide and 9 high, repeated every 13 columns and 20 rows, as rough
  // lines of letters.
  for (size_t i = 0; i < text.size(); ++i)
    if (i / 1200 % 20 < 9 && i % 1200 % 13 < 5) text[i] = '\0';
  const Reader result = smaller(small_pdf({
      "<< /Type /Catalog /Pages 2 0 R >>",
      "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
      "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << /XObject << /P 5 0 R >> >> >>",
      stream_object("", "q 260 0 0 195 0 0 cm /P Do Q"),
      picture(1200, 900, "/ColorSpace /DeviceGray /Filter /FlateDecode", pdf::deflate(text)),
  }));
  // At 260 points wide the picture has about 332 pixels per inch, so by its resolution alone it
  // would be scaled. The original has to stay when the new version is not smaller.
  EXPECT_EQ(number(result, 5, "Width"), 1200) << "fewer pixels would take more room";
}

TEST(Fonts, BecomeCompact) {
  // Enciphers one letter's program. The four leading characters are the filler that a Type 1
  // reader drops after deciphering, and the size written before RD has to include them.
  const auto program = [](std::string_view code) {
    const std::string bytes = pdf::fonts::type1_encipher("0000" + std::string(code), 4330);
    return fmt::format("{} RD {} ND\n", bytes.size(), bytes);
  };
  const std::string clear =
      "%!PS /FontName /Test def /FontMatrix [0.001 0 0 0.001 0 0] currentfile eexec\n";
  std::string letters = "0000" + std::string(300, ' ') + "/CharStrings 1 dict dup begin\n/A " +
                        program("\x8b\xef\x0d\x8b\x8b\x15\xef\x06\xef\x07\x09\x0e") + "end";
  // The second layer: the whole private part, with the letter programs already enciphered, is
  // enciphered again under a different key. The order matters, as a reader undoes this layer
  // first.
  letters = pdf::fonts::type1_encipher(letters, 55665);
  const Reader result = smaller(small_pdf({
      "<< /Type /Catalog /Pages 2 0 R /Font 3 0 R >>",
      "<< /Type /Pages /Kids [] /Count 0 >>",
      "<< /Type /Font /Subtype /Type1 /FontDescriptor << /FontFile 4 0 R >> >>",
      stream_object(fmt::format("/Length1 {} /Length2 {} /Length3 0", clear.size(), letters.size()),
                    clear + letters),
  }));
  // The program keeps its object number, but the descriptor must now refer to it as /FontFile3,
  // the entry for compact fonts.
  EXPECT_EQ(pdf::text_of(result, {3, 0}),
            "<</Type/Font/Subtype/Type1/FontDescriptor<</FontFile3 4 0 R>>>>");
  EXPECT_TRUE(result.get_object({4, 0})->dictionary()->has_name("Subtype", "Type1C"));
  // Describes the clear part of the old program and must not outlive it; -1 means that it is gone.
  EXPECT_EQ(number(result, 4, "Length1"), -1);
}

TEST(Fonts, KeepTheLettersThatAreShown) {
  const auto& font = pdf::fonts::liberation_font_data({});
  ASSERT_FALSE(font.empty());
  // Finishes the font dictionary that the document below opens, hence the closing brackets without
  // opening ones.
  constexpr std::string_view composite = "/Type0 /Encoding /Identity-H /DescendantFonts [8 0 R] >>";
  const auto document = [&](std::string_view form, std::string_view shown, std::string_view kind) {
    return small_pdf({
        fmt::format("<< /Type /Catalog /Pages 2 0 R {} >>", form),
        "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
        "<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << /Font << /F 5 0 R >> >> >>",
        stream_object("", fmt::format("BT /F 12 Tf {} Tj ET", shown)),
        fmt::format("<< /Type /Font /Subtype {}", kind),
        stream_object(fmt::format("/Length1 {}", font.size()), font),
        "<< /Type /FontDescriptor /FontFile2 6 0 R >>",
        "<< /Type /Font /Subtype /CIDFontType2 /FontDescriptor 7 0 R /CIDToGIDMap /Identity >>",
    });
  };
  // Four ways to the same two glyphs, 0x24 and 0x25: two-byte codes with the descendant font as an
  // object of its own or written in place, the standard encoding, and /Differences, where x is 120
  // and becomes A, and y becomes B.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"<00240025>", composite},
      {"<00240025>",
       "/Type0 /Encoding /Identity-H /DescendantFonts [<< /Subtype /CIDFontType2 /FontDescriptor "
       "<< "
       "/FontFile2 6 0 R >> >>] >>"},
      {"(AB)", "/TrueType /Encoding /WinAnsiEncoding /FontDescriptor 7 0 R >>"},
      {"(xy)", "/TrueType /Encoding << /Differences [120 /A /B] >> /FontDescriptor 7 0 R >>"},
  };
  const auto before = pdf::fonts::glyph_slices(font);
  for (const auto& [shown, kind] : cases) {
    const Reader result = smaller(document("", shown, kind));
    const auto subset = result.stream_data(*result.get_object({6, 0}));
    ASSERT_TRUE(subset) << kind;
    // /Length1 is the size of the unpacked font program and has to follow when that shrinks.
    EXPECT_EQ(number(result, 6, "Length1"), static_cast<int64_t>(subset->size()));
    const auto after = pdf::fonts::glyph_slices(*subset);
    ASSERT_TRUE(after) << kind;
    // Glyphs must keep their numbers, because codes in the page refer to them directly. Only the
    // start of each slice is compared, so a kept glyph may be followed by padding.
    for (size_t kept : {0x24, 0x25})
      EXPECT_EQ((*after)[kept].substr(0, (*before)[kept].size()), (*before)[kept]) << kind;
    // The next glyph is shown nowhere, so its outline is emptied while its number remains.
    EXPECT_TRUE((*after)[0x26].empty()) << kind;
    EXPECT_LT(result.data().size(), 30'000) << kind;
  }

  // Fields may be filled with any letter.
  const Reader form =
      smaller(document("/AcroForm << /DR << /Font << /F 5 0 R >> >> >>", "<00240025>", composite));
  // The page shows the same two letters as before, but the form's resources name the font too, so
  // it stays complete. The unpacked data is compared, so the stream may still be packed
  // differently.
  EXPECT_EQ(form.stream_data(*form.get_object({6, 0}))->view(), font.view());
}

}  // namespace
}  // namespace pdf_editor::compression
