#include <gmock/gmock.h>

#include "foundation/utf8.h"
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/fonts/compact_font.h"
#include "pdf_engine/fonts/compact_type1.h"
#include "pdf_engine/fonts/composed_text.h"
#include "pdf_engine/fonts/hinted_letters.h"
#include "pdf_engine/fonts/letters.h"
#include "pdf_engine/fonts/likeness.h"
#include "pdf_engine/fonts/line_breaks.h"
#include "pdf_engine/fonts/outlines.h"
#include "pdf_engine/fonts/shown_font.h"
#include "pdf_engine/fonts/strangeness.h"
#include "pdf_engine/fonts/subset.h"
#include "pdf_engine/fonts/trim_type1.h"
#include "pdf_engine/fonts/type1.h"
#include "pdf_engine/fonts/win_ansi.h"
#include "pdf_engine/small_pdf.h"

namespace pdf_editor::pdf::fonts {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Pair;
using enum GenericClass;
using namespace std::string_literals;

// The key serves for comparing and the shown name for reading, so they may disagree: "Times-Roman"
// and "TimesNewRomanPS-BoldMT" share the key "timesnew" but are shown as "Times" and "Times New".
// A name that is nothing but a style word, such as "Bold", has an empty key and is still shown as
// it stands.
TEST(FontNames, OfOneFamilyAgree) {
  struct Case {
    std::string_view name, key, shown;
  };
  for (const Case& each :
       {Case{"TimesNewRomanPS-BoldMT", "timesnew", "Times New"},
        Case{"Times-Roman", "timesnew", "Times"}, Case{"Arial,Bold", "arial", "Arial"},
        Case{"Helvetica-BoldOblique", "arial", "Helvetica"},
        Case{"ArialBoldItalicMT", "arial", "Arial"},
        Case{"CourierNewPSMT", "courier", "Courier New"},
        Case{"BookAntiqua", "bookantiqua", "Book Antiqua"}, Case{"PDFSans", "pdfsans", "PDF Sans"},
        Case{"ÉcoleNormale", "colenormale", "École Normale"}, Case{"Bold", "", "Bold"},
        Case{"DejaVuSans-Bold", "dejavusans", "DejaVu Sans"},
        Case{"NotoSerifCJKjp-Bold", "notoserifcjkjp", "Noto Serif CJK JP"},
        Case{"BookAntiqua-Bold-Identity-H", "bookantiqua", "Book Antiqua"},
        Case{"BookAntiqua-Bold-Ideographs", "bookantiqua", "Book Antiqua"}, Case{"", "", ""}}) {
    // The key is asked for with a subset tag in front, which must not get into it; the shown name
    // is asked for without one.
    EXPECT_EQ(family_key("ABCDEF+" + std::string(each.name)), each.key) << each.name;
    EXPECT_EQ(display_family_name(each.name), each.shown) << each.name;
  }
}

// The first part goes round in a circle: each of the twelve looks is turned into a standard font,
// and both names of that font must classify back to the same look. The rest weighs names against
// the numbers of a font descriptor.
TEST(FontNames, TellTheLook) {
  for (GenericClass generic : {Sans, Serif, Monospace})
    for (bool bold : {false, true})
      for (bool italic : {false, true}) {
        StandardFont font{{bold, italic, generic}};
        EXPECT_EQ(classify_font_name(font.short_name()), font.look) << font.short_name();
        EXPECT_EQ(classify_font_name(font.base_font_name()), font.look) << font.base_font_name();
      }
  EXPECT_EQ(classify_font_name("LiberationSerif-BoldItalic"), (FontLook{true, true, Serif}));
  // Flag 2 is the serif bit of a PDF font descriptor, and the name outweighs it here.
  EXPECT_EQ(generic_look({.base_name = "ArialMT", .flags = 2}), (FontLook{false, false, Sans}));
  // Nothing in this name says bold or italic, so the weight of 700 and the angle of -12 have to.
  EXPECT_EQ(generic_look({.base_name = "Georgia", .weight = 700, .italic_angle = -12}),
            (FontLook{true, true, Serif}));
  // 34 is serif (2) plus nonsymbolic (32). The italic bit, 64, is not set, so the slant can be
  // told from the end of the name alone.
  EXPECT_EQ(generic_look({.base_name = "ABCDEF+NimbusRomNo9L-ReguItal", .flags = 34}),
            (FontLook{false, true, Serif}));
  // A name that tells nothing leaves the choice to the flags, where 1 means a fixed pitch.
  EXPECT_EQ(generic_look({.base_name = "Xyz", .flags = 1}).generic, Monospace);
  EXPECT_EQ(generic_look({.base_name = "CenturyGothic", .flags = 32}).generic, Sans);
  // Flag 4 says just that the font is symbolic. The serif bit is missing, so the answer has to
  // come from the names.
  for (const char* name :
       {"ABCDEF+SFRM1000", "ABCDEF+CMMI10", "AdobeSongStd-Light", "IPAexMincho", "EzraSIL"})
    EXPECT_EQ(generic_look({.base_name = name, .flags = 4}).generic, Serif) << name;
  EXPECT_EQ(generic_look({.base_name = "ABCDEF+SFST1000", .flags = 4}),
            (FontLook{false, true, Monospace}));
  EXPECT_EQ(generic_look({.base_name = "ABCDEF+CMBX12", .flags = 4}),
            (FontLook{true, false, Serif}));
}

// A name leads to a TeX design, to a twin family or to neither, and no case here has both. Where a
// design is found, digits in the name may give its size: 1095 becomes 10.95 and 1000 becomes 10,
// while 8 stays 8. Without a usable number the size is 10, and the 9 in "NimbusRomNo9L-Medi" is
// not taken for one.
TEST(FontNames, LeadToFontsOfTheSameLook) {
  struct Case {
    std::string_view name, design;
    double size;
    std::string_view twin;
  };
  for (const Case& each :
       {Case{"SFTI1095", "LMRoman-Italic", 10.95, ""}, Case{"CMBX12~f", "LMRoman-Bold", 12, ""},
        Case{"LMSans8-Regular-Identity-H", "LMSans-Regular", 8, ""},
        Case{"LMTypewriter10-LightCondensed", "LMMonoLtCond-Regular", 10, ""},
        Case{"grxn1000", "LMRoman-Bold", 10, ""}, Case{"csti8", "LMRoman-Italic", 8, ""},
        Case{"NewCM08-BookItalic-Identity-H", "LMRoman-Italic", 8, ""},
        Case{"LMMathItalic7-Regular", "LMRoman-Italic", 7, ""},
        Case{"CMUSansSerif", "LMSans-Regular", 10, ""},
        Case{"CMUTypewriter-Bold", "LMMonoLt-Bold", 10, ""},
        Case{"NimbusRomNo9L-Medi", "", 10, "Nimbus Roman"},
        Case{"Calibri-Light", "", 10, "Carlito"},
        Case{"BitstreamVeraSansMono-Bold", "", 10, "DejaVu Sans Mono"},
        Case{"Helvetica-Narrow", "", 10, "Nimbus Sans Narrow"},
        Case{"HelveticaNeue-MediumCond", "", 10, "Nimbus Sans Narrow"},
        Case{"TimesNewRomanPSMT", "", 10, ""}}) {
    const std::string name = "ABCDEF+" + std::string(each.name);
    EXPECT_EQ(tex_design(name).name, each.design) << name;
    EXPECT_DOUBLE_EQ(tex_design(name).size, each.size) << name;
    EXPECT_EQ(twin_family(name), each.twin) << name;
  }
}

// Letters of a known font are shrunk to 0.8 of their size, outlines and advances alike. The search
// then has to name that very font and to report the shrinking as its scale, so size must not be
// mistaken for another look.
TEST(StandIn, LooksLikeTheLettersThatAreThere) {
  for (const LiberationFont& font : all_liberation_fonts()) {
    const auto outlines = Outlines::open(liberation_font_data(font));
    ASSERT_TRUE(outlines);
    DrawnLetters letters;
    for (const char32_t letter : U"Hamburg") {
      LetterShape& shape = letters[letter] = outlines->letter(letter);
      for (auto& step : shape.steps)
        for (auto& point : step.points) point.x *= 0.8f, point.y *= 0.8f;
      // The advance shrinks with the outline; otherwise the letters would seem to be widely spaced
      // ones of another design.
      shape.advance *= 0.8f;
    }
    // The callback gives 0 for whatever look it is asked about, so none is ruled out or preferred
    // and the shapes have to decide.
    const auto found = stand_ins(letters, [](FontLook) { return 0.; });
    ASSERT_EQ(found.size(), 1u);
    // Going back from the look to a font compares weight, slant and class in one step.
    EXPECT_EQ(LiberationFont::for_look(found[0].look), font);
    EXPECT_NEAR(found[0].scale, 0.8, 0.01);
  }
}

TEST(StandIn, IsAsNarrowAndSlantedAsTheLetters) {
  const auto outlines = Outlines::open(liberation_font_data({}));
  ASSERT_TRUE(outlines);
  // The first pair narrows the letters without leaning them, and the second leans them without
  // narrowing them, so an error in one measure can't hide behind the other.
  for (const auto& [stretch, slant] : {std::pair(0.75f, 0.f), {1.f, 0.2f}}) {
    DrawnLetters letters;
    for (const char32_t letter : U"Hamburg") {
      LetterShape& shape = letters[letter] = outlines->letter(letter);
      // This shears each point by its height. With a slant of 0.2, a point at (0.4, 0.5) moves to
      // x = 0.4 + 0.1 = 0.5, while points on the baseline stay where they are. With a stretch of
      // 0.75 and no slant it moves to x = 0.3.
      for (auto& step : shape.steps)
        for (auto& point : step.points) point.x = stretch * point.x + slant * point.y;
      shape.advance *= stretch;
    }
    const auto found = stand_ins(letters, [](FontLook) { return 0.; });
    ASSERT_FALSE(found.empty());
    // Leaning letters of the upright font must lead to the italic look, not to an upright one with
    // a correction.
    EXPECT_EQ(found.back().look, FontLook{.italic = slant > 0});
    EXPECT_NEAR(found.back().scale, 1, 0.01);
    EXPECT_NEAR(found.back().stretch, stretch, 0.01);
  }
}

// Capitals are made a tenth taller while small letters keep their height, so one common scale
// can't fit both. The small letters must settle scale, and the capitals high_scale.
TEST(StandIn, HasCapitalsOfTheirHeight) {
  const auto outlines = Outlines::open(liberation_font_data({}));
  ASSERT_TRUE(outlines);
  DrawnLetters letters;
  for (const char32_t letter : U"HELPmoreans") {
    // Capitals come before U'a' in Unicode, so the comparison picks them out of the mixed string.
    const float height = letter < U'a' ? 1.1f : 1;
    for (auto& step : (letters[letter] = outlines->letter(letter)).steps)
      for (auto& point : step.points) point.y *= height;
  }
  // Returning nothing rules a look out, which leaves the default look as the one candidate. The
  // test is then about the two heights and not about the choice of a font.
  const auto found = stand_ins(letters, [](const FontLook& look) {
    return look == FontLook{} ? std::optional(0.) : std::nullopt;
  });
  ASSERT_FALSE(found.empty());
  EXPECT_NEAR(found.back().scale, 1, 0.01);
  EXPECT_NEAR(found.back().high_scale, 1.1, 0.01);
}

// Each letter gets a mirrored copy of itself laid over it, so that a thin rim is left of its solid
// strokes. Such letters must count as fully different from the default look.
TEST(StandIn, IsSeenBesideHollowLetters) {
  const auto outlines = Outlines::open(liberation_font_data({.bold = true}));
  ASSERT_TRUE(outlines);
  DrawnLetters letters;
  // These are the same in a mirror, which takes away what lies below it.
  for (const char32_t letter : std::u32string_view(U"HIMOTUVXY")) {
    LetterShape& shape = letters[letter] = outlines->letter(letter);
    auto inside = shape.steps;
    // Mirroring reverses the direction in which an outline runs, so the copy cancels what it
    // covers. The extra 0.04 shifts it sideways: with an advance of 0.7, x = 0.1 goes to 0.64
    // instead of 0.6. Without the shift, a symmetric letter would cancel itself altogether.
    for (auto& step : inside)
      for (auto& point : step.points) point.x = shape.advance + 0.04f - point.x;
    shape.steps.insert(shape.steps.end(), inside.begin(), inside.end());
  }
  EXPECT_EQ(seen_difference(letters, {}), 1);
}

// Strangeness measures how badly shapes fit the characters they are filed under. It has to stay
// low for a font with the right names and exceed 0.3 for the same font with its names mixed up.
TEST(DrawnLetters, AreStrangeUnderOtherNames) {
  const auto font =
      Outlines::open(liberation_font_data({.bold = true, .family = LiberationFamily::Serif}));
  ASSERT_TRUE(font);
  for (const uint32_t other : {0, 4, 13}) {
    DrawnLetters letters;
    // This turns the alphabet by a fixed number of places. With 4, the name a gets the shape of e,
    // and z gets that of d, since (25 + 4) % 26 is 3. With 0 the names are right.
    for (char32_t i = 0; i < 26; ++i) letters[U'a' + i] = font->letter(U'a' + (i + other) % 26);
    // Comparing two truth values checks both directions in one line. No answer counts as -1, thus
    // as not strange.
    EXPECT_EQ(strangeness(letters).value_or(-1) > 0.3, other > 0) << other;
  }
  EXPECT_FALSE(strangeness({{U'a', font->letter(U'b')}})) << "one letter tells nothing";
  // Greek letters look much like the Latin ones that some fonts call them by.
  DrawnLetters greek;
  for (const auto& [name, letter] : {std::pair(U'a', U'α'),
                                     {U'b', U'β'},
                                     {U'e', U'ε'},
                                     {U'i', U'ι'},
                                     {U'k', U'κ'},
                                     {U'n', U'ν'},
                                     {U'p', U'π'}})
    greek[name] = font->letter(letter);
  EXPECT_GT(strangeness(greek).value_or(-1), 0.3);
}

// Code 0x41 is named A by the encoding, while the ToUnicode table calls it v. The text has to
// follow the table and the drawing has to follow the encoding, so the entry for v holds the shape
// of A.
TEST(DrawnLetters, AreThoseThatTheEncodingNames) {
  const std::string_view program = liberation_font_data({});
  // The references inside the objects depend on their order: 2 is the font, 3 its descriptor, 4
  // the font program and 5 the ToUnicode table. The two spaces at the end of the table bring its
  // stream to the 35 bytes that it declares.
  const auto file = open_pdf(
      small_pdf({"<< /Type /Catalog >>",
                 "<< /Type /Font /Subtype /TrueType /BaseFont /Own /FontDescriptor 3 0 R "
                 "/Encoding /MacRomanEncoding /ToUnicode 5 0 R >>",
                 "<< /Type /FontDescriptor /FontName /Own /FontFile2 4 0 R >>",
                 fmt::format("<< /Length {} >>\nstream\n{}\nendstream", program.size(), program),
                 "<< /Length 35 >>\nstream\n1 beginbfchar <41> <76> endbfchar  \nendstream"}));
  const auto font = ShownFont::read(file, Object(Reference{2, 0}));
  ASSERT_TRUE(font);
  ASSERT_EQ(font->text('A'), U"v");
  // The shape is looked up under the text v, not under the code. Counting steps is enough to
  // compare it with the A of the same font.
  EXPECT_EQ(drawn_letters(file, *font, {{U'v', 'A'}}).at(U'v').steps.size(),
            Outlines::open(liberation_font_data({}))->letter(U'A').steps.size());
}

TEST(DrawnLetters, AreAsLargeAsTheirFontSays) {
  // One letter to (100, 100), in units of 0.0005.
  const std::string font =
      "\x01\x00\x04\x01"
      "\x00\x01\x01\x01\x02\x41"
      "\x00\x01\x01\x01\x13\x1e\xa0\x00\x5f\x8b\x8b\x1e\xa0\x00\x5f\x8b\x8b\x0c\x07\x1c\x00\x25\x11"
      "\x00\x00\x00\x00"
      "\x00\x02\x01\x01\x02\x0a\x0e\x8b\x8b\x15\xef\xef\x05\x8b\xef\x0e"s;
  const auto letter = Outlines::open(SourceBytes::own(std::string(font)))->glyph(1);
  ASSERT_GE(letter.steps.size(), 2);
  // 100 units of 0.0005 make 0.05. Reading them as thousandths would give 0.1.
  EXPECT_NEAR(letter.steps[1].points[0].x, 0.05, 1e-6);

  std::string narrow = font;
  // These three bytes occur twice, and rfind finds the second place, so just one of the two equal
  // scales changes. The replacement has the same length, which keeps the positions of all later
  // bytes.
  narrow.replace(narrow.rfind("\xa0\x00\x5f"s), 3, "\xa0\x01\xff");
  const auto program = FontProgram::read(narrow);
  ASSERT_TRUE(program);
  EXPECT_NEAR(program->height, 2, 1e-6);
}

// Builds a Type 1 font by hand, with one letter that draws part of itself by calling a shared
// part, and follows the letter's numbers through to the finished shape.
TEST(Type1Letters, AreDrawnByTheirPrograms) {
  // Type 1 encryption covers each byte with the upper half of a running key, and the key goes on
  // from the encrypted byte, so an error would spoil what follows. Four filler bytes lead, which a
  // reader throws away. With key 4330 the first zero becomes 16, and the next key is (16 + 4330) *
  // 52845 + 22719 modulo 65536, or 48945. The product stays below 2^32, so nothing is lost before
  // the mask.
  const auto cipher = [](std::string_view clear, uint32_t key) {
    std::string bytes;
    for (const char byte : "\0\0\0\0"s + std::string(clear)) {
      bytes += static_cast<char>(static_cast<uint8_t>(byte) ^ (key >> 8));
      key = ((static_cast<uint8_t>(bytes.back()) + key) * 52845 + 22719) & 0xffff;
    }
    return bytes;
  };
  // 100 500 hsbw, 20 30 rmoveto, part 0, closepath, endchar; the part is 50 hlineto.
  const std::string part = cipher("\xbd\x06\x0b", 4330);
  const std::string letter = cipher("\xef\xf8\x88\x0d\x9f\xa9\x15\x8b\x0a\x09\x0e", 4330);
  // There are two layers: the programs are already encrypted with 4330, and the section after
  // eexec is encrypted once more, as a whole, with 55665. The font matrix has to stand before it
  // in clear text.
  const std::string font =
      "%!PS /FontMatrix [0.001 0 0 0.001 0 0] def eexec " +
      cipher(fmt::format("/Subrs 1 array dup 0 {} RD {} NP /CharStrings 1 dict dup begin /A {} RD "
                         "{} ND end",
                         part.size(), part, letter.size(), letter),
             55665);
  const auto letters = Type1Letters::read(font);
  ASSERT_TRUE(letters);
  const LetterShape shape = letters->letter("A");
  // The three steps are the move, the line from the shared part and the closing of the path.
  ASSERT_EQ(shape.steps.size(), 3u);
  EXPECT_FLOAT_EQ(shape.advance, 0.5f);
  // The side bearing counts: 100 + 20 = 120 units, which is 0.12. The part adds 50 to the right
  // and leaves the height at 30, hence (0.17, 0.03) for the next step.
  EXPECT_FLOAT_EQ(shape.steps[0].points[0].x, 0.12f);
  EXPECT_FLOAT_EQ(shape.steps[1].points[0].x, 0.17f);
  EXPECT_FLOAT_EQ(shape.steps[1].points[0].y, 0.03f);
  EXPECT_TRUE(letters->letter("B").steps.empty());
  // Cuts the font at each possible length. Whether such a font can still be read is left open, so
  // the loop fails only if reading or drawing goes down.
  for (size_t size = 0; size < font.size(); ++size)
    if (const auto damaged = Type1Letters::read(std::string_view(font).substr(0, size)))
      damaged->letter("A");
}

TEST(WinAnsi, HoldsWesternText) {
  // Line breaks are allowed in a text but not in a single line, which is what separates the two
  // functions.
  EXPECT_TRUE(content::fits_win_ansi("Grüße – 5 €\n„Œuvre“ Š"));
  EXPECT_FALSE(content::fits_win_ansi_line("a\nb"));
  // The last two show that a character is judged and not its number: U+0080 doesn't fit, although
  // the code 0x80 is in use, for the euro sign.
  for (const char* other : {"ő", "λ", "\t", "\x7f", "\xc2\x80"})
    EXPECT_FALSE(content::fits_win_ansi(other)) << other;
  EXPECT_EQ(content::winansi_code(U'€'), 0x80);
  EXPECT_EQ(content::winansi_code(U'Ÿ'), 0x9f);
}

// A subset keeps as many glyph slots as the whole font and empties those it doesn't need, so text
// that is already written with glyph numbers stays right.
TEST(FontSubset, KeepsTheNumbersOfItsGlyphs) {
  for (const LiberationFont& font : all_liberation_fonts()) {
    const SourceBytes& whole = liberation_font_data(font);
    const LoadedFont* measures = load_builtin_font(font);
    ASSERT_TRUE(measures) << liberation_postscript_name(font);
    // The accented letter may be built from other glyphs, its base letter among them, and these
    // have to be kept although nobody asks for them by number.
    uint16_t accented = measures->glyph(U'ő'), base = measures->glyph(U'o');
    CharacterMap characters{{U'ő', accented}, {U'\U0001F600', 3}};
    auto subset =
        build_font_subset(whole, {0, accented}, {"Liberation", "Regular", "L-R"}, &characters);
    ASSERT_TRUE(subset);
    EXPECT_LT(subset->size(), whole.size() / 4);
    auto all = glyph_slices(whole), kept = glyph_slices(*subset);
    ASSERT_TRUE(all && kept);
    ASSERT_EQ(kept->size(), all->size());
    size_t filled = 0;
    for (size_t i = 0; i < all->size(); ++i) {
      if ((*kept)[i].empty()) continue;
      ++filled;
      // A kept glyph has to begin with its old bytes. It is not compared for equality, so extra
      // bytes at the end are accepted.
      EXPECT_TRUE((*kept)[i].starts_with((*all)[i]));
    }
    // Fonts may build the letter from different parts. Either the plain o is kept, or at least
    // three glyphs are: number 0, the letter itself and something that it uses.
    EXPECT_FALSE((*kept)[base].empty() && filled < 3) << "what the letter is made of";
    EXPECT_LT(filled, 8u);
    auto plain = build_font_subset(whole, {0, accented}, {"", "", ""}, &characters, Hints::Drop);
    auto outlines = plain ? glyph_slices(*plain) : std::nullopt;
    ASSERT_TRUE(outlines);
    // A TrueType glyph starts with ten bytes for its number of contours and its bounding box.
    // Dropping the hints changes what comes later, so just these are compared.
    EXPECT_TRUE((*outlines)[accented].starts_with((*all)[accented].substr(0, 10)));
    EXPECT_LT(plain->size(), subset->size());
  }
  // Damaged fonts give nothing.
  std::string_view whole = liberation_font_data({});
  // A TrueType file starts with a header of 12 bytes, so 11 cuts into it, while the longer pieces
  // lose data further on.
  for (size_t size : {size_t{0}, size_t{11}, size_t{200}, whole.size() / 2})
    EXPECT_FALSE(build_font_subset(whole.substr(0, size), {0}, {"", "", ""})) << size;
}

TEST(AppearanceFont, UsesAFontOfTheFile) {
  const std::string_view program = liberation_font_data({});
  const auto file = open_pdf(
      small_pdf({"<< /Type /Catalog >>",
                 "<< /Type /Font /Subtype /TrueType /BaseFont /Own /FontDescriptor 3 0 R >>",
                 "<< /Type /FontDescriptor /FontName /Own /FontFile2 4 0 R >>",
                 fmt::format("<< /Length {} >>\nstream\n{}\nendstream", program.size(), program)}));
  // The font is turned down as a whole if it lacks a character of the text, so the caller can
  // choose another one.
  EXPECT_FALSE(AppearanceFont::of_file(file, Object(Reference{2, 0}), "漢"));
  auto font = AppearanceFont::of_file(file, Object(Reference{2, 0}), "Ω");
  ASSERT_TRUE(font);
  // Two angle brackets and four hexadecimal digits make six characters, so one glyph number takes
  // two bytes.
  EXPECT_EQ(font->encode("Ω").size(), 6u) << "glyph numbers";
  auto update = update::IncrementalUpdate::open(file).value();
  ASSERT_TRUE(font->write(update));
  std::string written;
  // Joining all the written objects spares the test from knowing which one holds the font. The new
  // font has to point to the descriptor that the file already has.
  for (const auto& [id, text] : update.written_objects()) written += text.to_string();
  EXPECT_THAT(written, ::testing::HasSubstr("/FontDescriptor 3 0 R"));
}

TEST(AppearanceFont, MeasuresAndBreaksLines) {
  AppearanceFont font = AppearanceFont::choose({}, "plain");
  EXPECT_FALSE(font.is_embedded());
  // Widths are in thousandths of the font size, here those of the standard fonts, so no font has
  // to be embedded.
  EXPECT_NEAR(font.char_width('A'), 667, 1);
  EXPECT_NEAR(AppearanceFont::choose({.bold = true}, "").char_width('A'), 722, 1);
  EXPECT_NEAR(AppearanceFont::choose({.generic = Monospace}, "").char_width('i'), 600, 1);

  // At size 10 the whole text is about 35 wide and "one" about 17, so the limit of 30 breaks it at
  // the space, which then disappears.
  EXPECT_THAT(font.wrap("one two", 10, 30), ElementsAre("one", "two"));
  // An empty line in the middle is kept, but breaks at the end add no lines.
  EXPECT_THAT(font.wrap("a\n\nb\r\r", 10, 30), ElementsAre("a", "", "b"));
  // A word that is too long is cut between letters. A W is 9.44 wide at this size, so two fit into
  // 20 and three don't.
  EXPECT_THAT(font.wrap("WWWWW", 10, 20), ElementsAre("WW", "WW", "W"));
  // A line takes at least one letter even if it is too narrow for it; otherwise wrapping would
  // never get on.
  EXPECT_THAT(font.wrap("W", 10, 1), ElementsAre("W"));
  // The line break is written as a space, 20, and the euro sign as its WinAnsi code, 80.
  EXPECT_EQ(font.encode("A€\n"), "<418020>");

  // What is pasted from a table has tabs: nobody wants to see a sign for them.
  EXPECT_FALSE(AppearanceFont::choose({}, "1\t2").is_embedded());
  EXPECT_THAT(font.wrap("one\ttwo", 10, 100), ElementsAre("one two"));
  // The letter ő is outside WinAnsi and forces an embedded font, so tabs are checked for both
  // kinds of font.
  AppearanceFont embedded = AppearanceFont::choose({}, "ő\t");
  EXPECT_EQ(embedded.encode("\t"), embedded.encode(" "));
  EXPECT_EQ(embedded.char_width('\t'), embedded.char_width(' '));
  // Nor for what only says how to set a text; accents of their own belong to the letter before.
  EXPECT_EQ(font.encode("a\u00ad\u200d\u200eb"), font.encode("ab"));
  // The accent arrives as a character of its own and has to be joined with the e before encoding.
  EXPECT_EQ(font.encode("cafe\u0301"), font.encode("café"));
  EXPECT_FALSE(AppearanceFont::choose({}, "\u200ecafe\u0301").is_embedded());
}

TEST(AppearanceFont, TellsTheCharactersOfItsGlyphs) {
  EXPECT_TRUE(AppearanceFont::choose({}, "ő").is_embedded());
  // Glyph 0 is left out of the table, so three entries give two lines. 36 is written as 0024 and
  // 1234 as 04D2, and the character beyond U+FFFF becomes the surrogate pair D83D DE00.
  GlyphTexts used{{0, U"x"}, {36, U"A"}, {1234, U"\U0001F600"}};
  EXPECT_THAT(to_unicode_cmap(used),
              HasSubstr("2 beginbfchar\n<0024> <0041>\n<04D2> <D83DDE00>\nendbfchar\nendcmap"));
  // Glyph 36 is among the new ones, so 101 of them and 1234 make 102 entries. A block holds at
  // most 100, which leaves two for the second.
  for (uint16_t i = 1; i <= 101; ++i) used[i] = U"a";
  EXPECT_THAT(to_unicode_cmap(used), HasSubstr("endbfchar\n2 beginbfchar\n"));
  // The dot in the pattern stands for the plus sign after the tag of six capitals.
  EXPECT_THAT(styled_base_font_name({false, true, LiberationFamily::Serif}, used),
              ::testing::MatchesRegex("[A-Z]{6}.LiberationSerif-Italic"));
}

// The font is made for one text and has the letters of that text and no others. Its codes are
// handed out by take, which also moves the text past what it has encoded.
TEST(DrawnFont, HasLettersThatNoOtherFontHasTogether) {
  const auto font = DrawnFont::for_text("aЖa", {});
  ASSERT_TRUE(font);
  EXPECT_TRUE(font->has(U'Ж'));
  EXPECT_FALSE(font->has(U'b'));
  std::string_view text = "aЖ";
  // Both calls shorten the same view, and the declarators run from left to right, so the first
  // gets a and the second Ж.
  const DrawnFont::Code a = font->take(text), other = font->take(text);
  EXPECT_TRUE(text.empty());
  EXPECT_NE(a.bytes, other.bytes);
  EXPECT_GT(other.width, 300);
  // The last four bytes are U+F0000, which is for private use. One character without a letter
  // makes the whole call fail, rather than leaving a gap in the text.
  EXPECT_FALSE(DrawnFont::for_text("a\xf3\xb0\x80\x80", {}));
}

TEST(DrawnFont, JoinsSyllables) {
  const auto font = DrawnFont::for_text("a हिन्दी", {});
  // This depends on the fonts of the machine, so a missing one skips the test instead of failing
  // it.
  if (!font) GTEST_SKIP() << "no font for Hindi here";
  std::string_view text = "हिन्दी a";
  // One call takes the consonant together with its vowel sign and gives a single byte for both.
  EXPECT_EQ(font->take(text).bytes.size(), 1u);
  EXPECT_EQ(text, "न्दी a") << "the sign that is drawn first belongs to its letter";

  // 37 letters with 15 signs each make 555 syllables, more than a byte can number. The font must
  // still come about, with letters and signs kept apart.
  std::u32string many = U"a ";
  for (char32_t letter = U'क'; letter <= U'ह'; ++letter)
    for (char32_t sign = U'ा'; sign <= U'ौ'; ++sign) many += {letter, sign};
  EXPECT_TRUE(DrawnFont::for_text(foundation::to_utf8(many), {})) << "one by one";
}

/// A Type 1 font with one letter, whose program may call the parts 0 to 7. Only the last one draws.
std::string type1_secret(std::string_view letter) {
  // Encrypts one program with its four filler bytes and writes its length in front. The length has
  // to count the encrypted bytes, filler included.
  const auto program = [](std::string_view code) {
    const std::string bytes = type1_encipher("0000" + std::string(code), 4330);
    return fmt::format("{} RD {} ", bytes.size(), bytes);
  };
  // The 400 letters are ballast that no glyph needs. They make it easy to see whether trimming has
  // removed the procedures.
  std::string text =
      "0000/OtherSubrs % " + std::string(400, 'x') + "\n[{}{}{}{}] ND /Subrs 8 array\n";
  for (int part = 0; part < 8; ++part)
    text += fmt::format("dup {} {}NP\n", part, program(part == 7 ? "\xef\x06\x0b" : "\x0b"));
  text += "ND 2 index /CharStrings 1 dict dup begin\n/A " + program(letter) + "ND\nend";
  return type1_encipher(text, 55665);
}

// Trimming takes the encrypted half and gives back a smaller one that draws the same. The clear
// half is passed along and stays valid for both.
TEST(Type1, LosesWhatNoLetterUses) {
  const std::string clear = "/FontMatrix [0.001 0 0 0.001 0 0] currentfile eexec\n";
  const std::string old = type1_secret("\x8b\xef\x0d\x8b\x8b\x15\x92\x0a\x09\x0e");
  const auto trimmed = trim_type1(clear, old);
  ASSERT_TRUE(trimmed);
  const std::string text = type1_decipher(*trimmed, 55665);
  // Five parts have the numbers 0 to 4, yet the letter called part 7. Its program must therefore
  // have been rewritten too, which the comparison of the steps below confirms.
  EXPECT_TRUE(text.contains("/Subrs 5 array")) << text;
  EXPECT_FALSE(text.contains("xxx"));
  const auto letter = Type1Letters::read(clear + *trimmed)->letter("A");
  EXPECT_EQ(letter.steps.size(), 3);
  EXPECT_EQ(letter.steps, Type1Letters::read(clear + old)->letter("A").steps);
  // When the number of a part is worked out while the program runs, it can't be told which parts
  // are needed, so trimming declines.
  EXPECT_FALSE(trim_type1(clear, type1_secret("\x92\x8c\x0c\x0c\x0a\x0e")))
      << "which part it calls is computed";
}

// Turns a Type 1 font into a compact one and reads it back in two ways: FontProgram for names,
// encoding and slant, and Outlines for the shapes.
TEST(Type1, BecomesCompact) {
  const std::string clear =
      "%!PS /FontName /Test def /Encoding 256 array dup 65 /A put dup 66 /A put def "
      "/FontMatrix [0.001 0 0.0002 0.001 0 0] /FontBBox{0 0 1001.5 100}def currentfile eexec\n";
  // To the right by part 7, then up, while another stem counts.
  const std::string old = clear + type1_secret(
                                      "\x8b\xef\x0d\x8b\xef\x01\x8b\x8b\x15\x92\x0a"
                                      "\x90\x8c\x8e\x0c\x10\x0c\x11\x0a"
                                      "\x8b\x95\x01\xef\x07\x09\x0e");
  const auto compact = compact_type1(old);
  ASSERT_TRUE(compact);
  const auto program = FontProgram::read(*compact);
  ASSERT_TRUE(program);
  // The glyph .notdef is added in front, which makes A glyph 1 below.
  EXPECT_THAT(program->names, ElementsAre(".notdef", "A"));
  // The slant is the third number of the font matrix divided by the first, 0.0002 / 0.001. Both
  // codes of the encoding have to survive although they share one letter.
  EXPECT_NEAR(program->slant, 0.2, 1e-6);
  EXPECT_THAT(program->encoding, ElementsAre(Pair(65, "A"), Pair(66, "A")));
  const auto outlines = Outlines::open(SourceBytes::own(std::string(*compact)));
  EXPECT_EQ(outlines->advance(1), 0);  // the font dictionary has the widths
  const auto letter = outlines->glyph(1);
  ASSERT_GE(letter.steps.size(), 3);
  // The outline stays upright and the slant is reported apart from it: applied here, it would move
  // x from 0.1 to 0.12.
  EXPECT_NEAR(letter.steps[2].points[0].x, 0.1, 1e-6);
  EXPECT_NEAR(letter.steps[2].points[0].y, 0.1, 1e-6);
  EXPECT_FALSE(compact_type1(clear + type1_secret("\x8b\xef\x0d\x8b\x8b\x8b\x8b\x8b\x0c\x06")))
      << "made of two other letters";

  // The optional is read without a check, so this is for calls that are expected to succeed.
  const auto open = [](std::optional<std::string> font) {
    return Outlines::open(SourceBytes::own(std::move(*font)));
  };
  EXPECT_EQ(open(keep_glyphs(*compact, {0, 1}))->glyph(1).steps, letter.steps);
  // Glyph 1 can still be asked for after it has been dropped, and is then empty.
  EXPECT_TRUE(open(keep_glyphs(*compact, {0}))->glyph(1).steps.empty());
  EXPECT_FALSE(keep_glyphs(compact->substr(0, 40), {0}));
}

// Puts several fonts into one file, each with another gap or oddity in what it says about its
// text, and checks which source wins: the table, the encoding, the font program or the name of the
// font.
TEST(ShownFont, KnowsWhatItsTablesLeaveOut) {
  const std::string program =
      "%!PS /Encoding 256 array dup 102 /braceleft put readonly def eexec " +
      type1_encipher("0000/CharStrings 1 dict dup begin /braceleft 1 RD x ND end", 55665);
  const std::string table = "1 beginbfchar <69> <27E9> endbfchar";
  const std::string ornament = "1 beginbfchar <61> <275B> endbfchar";
  const std::string line_end = "1 beginbfchar <21> <000A> endbfchar";
  // In this table each letter is either the one of the encoding or its small form, which suggests
  // small letters drawn as capitals. In the next one C stands for x, which breaks the pattern, so
  // that table is believed.
  const std::string title = "4 beginbfchar <41> <61> <42> <62> <43> <43> <C9> <E9> endbfchar";
  const std::string numbers = "3 beginbfchar <41> <61> <42> <62> <43> <78> endbfchar";
  // A place in this list is an object number that the fonts and the checks below refer to, so new
  // objects belong at the end.
  const Reader reader = open_pdf(small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [] /Count 0 >>",
       "<< /Type /Font /Subtype /Type1 /BaseFont /CMSY10 /FirstChar 102 /LastChar 105 "
       "/ToUnicode 4 0 R /FontDescriptor << /FontFile 5 0 R >> >>",
       fmt::format("<< /Length {} >>\nstream\n{}\nendstream", table.size(), table),
       fmt::format("<< /Length {} >>\nstream\n{}\nendstream", program.size(), program),
       // Its letters are signs, whatever the encoding says.
       "<< /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats /Encoding /WinAnsiEncoding >>",
       "<< /Type /Font /Subtype /Type3 /Encoding << /Differences [0 /0 /1] >> >>",
       "<< /Type /Font /Subtype /Type3 /Encoding << /Differences [28 /a28 97 /a97] >> /ToUnicode 9 "
       "0 R >>",
       fmt::format("<< /Length {} >>\nstream\n{}\nendstream", ornament.size(), ornament),
       "<< /Type /Font /Subtype /TrueType /Encoding /WinAnsiEncoding /ToUnicode 11 0 R >>",
       fmt::format("<< /Length {} >>\nstream\n{}\nendstream", line_end.size(), line_end),
       "<< /Type /Font /Subtype /TrueType /Encoding /WinAnsiEncoding /ToUnicode 13 0 R >>",
       fmt::format("<< /Length {} >>\nstream\n{}\nendstream", title.size(), title),
       "<< /Type /Font /Subtype /TrueType /Encoding /WinAnsiEncoding /ToUnicode 15 0 R >>",
       fmt::format("<< /Length {} >>\nstream\n{}\nendstream", numbers.size(), numbers),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Symbol /Encoding << /Differences [1 /alpha] >> "
       ">>"}));
  const auto signs = ShownFont::read(reader, Object(Reference{3, 0}));
  // Code 102 isn't in the table, so the encoding inside the font program gives its name. Code 105
  // is 69 in hexadecimal, where the table does help.
  EXPECT_EQ(signs->text(102), U"{");
  EXPECT_EQ(signs->text(105), U"\u27e9");
  EXPECT_EQ(ShownFont::read(reader, Object(Reference{6, 0}))->text('l'), U"\u25cf");
  const auto pieces = ShownFont::read(reader, Object(Reference{7, 0}));
  EXPECT_NE(pieces->text(1), U"1") << "a piece of a pattern";
  EXPECT_TRUE(pieces->guesses_texts()) << "nobody can type them";
  const auto numbered = ShownFont::read(reader, Object(Reference{8, 0}));
  // The glyph names merely repeat the codes. Code 97 is read as the letter a although the table
  // calls it an ornament, and 28 as the two letters fi.
  EXPECT_EQ(numbered->text(97) + numbered->text(28), U"afi") << "no ornaments";
  // A line break from the table would tear the text apart, so it is read as a space.
  EXPECT_EQ(ShownFont::read(reader, Object(Reference{10, 0}))->text('!'), U" ");
  const auto capitals = ShownFont::read(reader, Object(Reference{12, 0}));
  EXPECT_EQ(capitals->text('B') + capitals->text(0xc9), U"B\u00c9") << "shown in capitals";
  EXPECT_EQ(ShownFont::read(reader, Object(Reference{14, 0}))->text('B'), U"b");
  // The file gives no widths for this font, so the one for alpha comes from the built-in measures,
  // 631 thousandths.
  EXPECT_NEAR(ShownFont::read(reader, Object(Reference{16, 0}))->width(1), 0.631, 1e-9);
}

TEST(ShownFont, ReadsLettersWhoseBytesWereMixedUp) {
  // "а" (04 30) has become "4", as "4" itself; "о" and "’" are the same for other letters.
  const std::pair<char32_t, char32_t> letters[] = {{U'а', 0x34}, {U'4', 0x34}, {U'о', 0x3e},
                                                   {U'’', 0x39}, {U'ł', 0x43}, {U'C', 0x43},
                                                   {U'é', 0xe9}, {U'щ', 0x449}};
  const auto glyph = [](char32_t letter) { return load_builtin_font({})->glyph(letter); };
  std::string table = "/CMapName/R8 def 1 begincodespacerange <0000> <ffff> endcodespacerange\n" +
                      fmt::format("{} beginbfchar\n", std::size(letters));
  std::string widths;
  // The codes are glyph numbers, so one loop can write both the table and the widths, each as a
  // glyph with its own list.
  for (const auto& [letter, said] : letters) {
    table += fmt::format("<{:04x}> <{:04x}>\n", glyph(letter), uint32_t{said});
    widths += fmt::format("{} [{}] ", glyph(letter), load_builtin_font({})->advance(glyph(letter)));
  }
  table += "endbfchar";
  const std::string_view program = liberation_font_data({});
  const Reader reader = open_pdf(small_pdf(
      {"<< /Type /Catalog >>",
       "<< /Type /Font /Subtype /Type0 /BaseFont /Own /Encoding /Identity-H /ToUnicode 4 0 R "
       "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Own /W [" +
           widths + "] /FontDescriptor << /FontFile2 3 0 R >> >>] >>",
       fmt::format("<< /Length {} >>\nstream\n{}\nendstream", program.size(), program),
       fmt::format("<< /Length {} >>\nstream\n{}\nendstream", table.size(), table)}));
  const auto font = ShownFont::read(reader, Object(Reference{2, 0}));
  ASSERT_TRUE(font);
  for (const auto& [letter, said] : letters)
    EXPECT_EQ(font->text(glyph(letter)), std::u32string{letter}) << uint32_t{said};
}

TEST(HintedLetters, StandOnWholeDots) {
  const SourceBytes file = liberation_font_data({});
  const auto hinted = HintedLetters::open(file);
  ASSERT_TRUE(hinted);
  const uint16_t x = load_builtin_font({})->glyph('x');
  // Gives the height of the highest first point of a step in 64ths of an em, the grid that hinting
  // has to meet: 0.53125 becomes 34 exactly.
  const auto top = [](const LetterShape& shape) {
    float top = 0;
    for (const auto& step : shape.steps) top = std::max(top, step.points[0].y);
    return 64 * top;
  };
  EXPECT_FLOAT_EQ(top(hinted->glyph(x)), std::round(top(hinted->glyph(x))));
  // Hinting may move the top to a neighbouring line of the grid, but by no more than one dot.
  EXPECT_NEAR(top(hinted->glyph(x)), top(Outlines::open(file)->glyph(x)), 1);
}

// Two fonts claim to have both A and B but carry only the A. Letters has to look at what the font
// can draw and not at what its table promises.
TEST(Letters, AreThoseThatTheFileHas) {
  const auto stream = [](std::string_view content) {
    return fmt::format("<< /Length {} >>\nstream\n{}\nendstream", content.size(), content);
  };
  // The map has two bytes for each code, the high one first. A is 65, so its low byte is at 131
  // and leads to glyph 36. All other codes, B among them, lead to glyph 0.
  std::string glyphs(256, '\0');
  glyphs[2 * 'A' + 1] = 36;
  const std::string flower =
      type1_encipher("0000\xef\xf8\x88\x0d\x9f\xa9\x15\xbd\x06\x09\x0e", 4330);
  const Reader reader = open_pdf(small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [] /Count 0 >>",
       stream(liberation_font_data({})), stream(glyphs),
       stream("1 begincodespacerange <0000> <ffff> endcodespacerange 1 beginbfrange <0041> <0042> "
              "<0041> endbfrange"),
       "<< /Type /Font /Subtype /Type0 /BaseFont /Cut /Encoding /Identity-H /ToUnicode 5 0 R "
       "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Cut /DW 500 "
       "/CIDToGIDMap 4 0 R /FontDescriptor << /FontFile2 3 0 R >> >>] >>",
       // It counts its letters.
       stream("%!PS /Encoding 256 array dup 65 /g1 put dup 66 /g2 put dup 59 /comma put "
              "dup 60 /flower put readonly def eexec " +
              type1_encipher("0000/CharStrings 3 dict dup begin /g1 1 RD x ND /comma 1 RD x ND "
                             "/flower " +
                                 std::to_string(flower.size()) + " RD " + flower + " ND end",
                             55665)),
       stream("1 beginbfrange <41> <42> <0041> endbfrange 2 beginbfchar <3b> <002c> <3c> <0020> "
              "endbfchar"),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Counted /FirstChar 59 /LastChar 66 /Widths [500 "
       "500 500 500 500 500 500 500] /ToUnicode 8 0 R /FontDescriptor << /FontFile 7 0 R >> >>"}));
  // Object 6 is the font with the glyph map. Object 9 is the Type 1 font, which names g2 for code
  // 66 but has no program for it.
  for (const uint32_t number : {6u, 9u}) {
    const auto font = ShownFont::read(reader, Object(Reference{number, 0}));
    ASSERT_TRUE(font);
    const Letters letters = Letters::read(reader, *font);
    EXPECT_TRUE(letters.find('A')) << number;
    EXPECT_FALSE(letters.find('B')) << number << ": a box would stand for it";
    if (number == 9) {
      ASSERT_TRUE(letters.find(','));
      // A comma usually has code 44. This font has it at 59, and writing 44 would miss it.
      EXPECT_EQ(letters.find(',')->value, 59u) << "not where others have it";
      EXPECT_FALSE(letters.find(' ')) << "a flower has its code";
    }
  }
}

TEST(Outlines, AreReadFromFontsWhosePartsTellHowTheyAreUnderlined) {
  using namespace std::string_literals;
  // Lengths and positions are part of these bytes, so adding or removing one means adjusting
  // others. The string is joined from parts with the s suffix because it is full of zeros.
  const std::string font =
      "\1\0\4\1"  // then lists: names, the font, strings, programs, its letters
      "\0\1\1\1\2F"
      "\0\1\1\1\x18\x8b\x8b\x8b\x0c\x1e\x1c\0\x2a\x11\x1c\0\x3c\x0c\x24\x1c\0\x39\x0c\x25\x1c\0\x4b"
      "\x0f"
      "\0\0"
      "\0\0"
      "\0\2\1\1\2\x0a\x0e\xef\xef\x15\xef\6\xef\7\x0e"
      "\0\0\0"  // both belong to the first part, which is underlined
      "\0\1\1\1\x09\x8b\x0c\3\x8d\x1c\0\x49\x12"
      "\x8b\x14\0\0\1"s +
      std::string(20, '\0');
  const auto outlines = Outlines::open(SourceBytes::own(std::string(font)));
  ASSERT_TRUE(outlines);
  // It is enough that something is drawn: the entries about underlining must not keep the letter
  // from being found.
  EXPECT_FALSE(outlines->glyph(1).steps.empty());
}

TEST(Thai, IsReadAsItIsTyped) {
  // Thai has no spaces between words, so the end has to be found from the words themselves. The
  // result counts characters: the vowel written in two parts makes the second word six long as
  // well.
  EXPECT_EQ(end_of_first_word(U"เอกสารราคา"), 6u);
  EXPECT_EQ(end_of_first_word(U"ส\u0e4d\u0e32เนาราคา"), 6u) << "a vowel in two parts";
  // Some fonts keep raised or shifted marks in the private range. Such a code is turned into the
  // real mark only after a Thai letter.
  EXPECT_EQ(thai_mark(U'ท', 0xf70a), U'\u0e48');
  EXPECT_EQ(thai_mark(U'a', 0xf70a), 0xf70au) << "a sign of another font";
}

}  // namespace
}  // namespace pdf_editor::pdf::fonts
