/*
 * Checks that a fill chosen through a named colour space gains the colour the space's own
 * definition yields, and that the addition can be taken off again. with_look finds the space in
 * the page's resources, seen_colour reads the result back, and without_look must restore the
 * original operators. One set of ColourTables serves all the calls.
 */
#include "pdf_engine/text_edit/named_colour.h"

#include <gmock/gmock.h>

#include "pdf_engine/small_pdf.h"
#include "pdf_engine/text_edit/look.h"

namespace pdf_editor::text_edit {
namespace {

using content::marks::Colour;

TEST(NamedColours, LookAsTheirSpaceSays) {
  const auto file = pdf::open_pdf(pdf::small_pdf(
      {"<< /Type /Catalog >>",
       "<< /ColorSpace << "
       "/Ink [/Separation /Black /DeviceCMYK << /FunctionType 2 /Domain [0 1] /C0 [0 0 0 0] "
       "/C1 [0 0 0 1] /N 1 >>] "
       "/Spot [/Separation /Spot /DeviceRGB 3 0 R] "
       "/Sampled [/DeviceN [/Spot] /DeviceRGB 4 0 R] "
       "/Table [/Indexed /DeviceRGB 1 <000000FF8000>] /NoInk [/DeviceN [] /DeviceRGB 3 0 R] "
       "/Profile [/ICCBased 5 0 R] /Lab [/Lab << /WhitePoint [0.95 1 1.09] >>] >> >>",
       pdf::stream_object("/FunctionType 4 /Domain [0 1] /Range [0 1 0 1 0 1]",
                          "{dup 0.5 gt {pop 1 0 0} {dup dup 3 1 roll} ifelse}"),
       pdf::stream_object("/FunctionType 0 /Domain [0 1] /Range [0 1 0 1 0 1] /Size [2] "
                          "/BitsPerSample 8 /Filter /ASCIIHexDecode",
                          "FFFFFF0000FF>"),
       pdf::stream_object("/N 3", "")}));
  // Objects are numbered from 1 in the order of the list, so 2 is the dictionary of colour spaces
  // and 3 to 5 are the streams it refers to.
  const pdf::Dictionary resources = *file.resolve_dictionary(pdf::Object(pdf::Reference{2, 0}));
  ColourTables tables;
  const struct {
    std::string fill;
    Colour colour;
  } cases[] = {
      {"/Ink cs 1 scn", {35, 31, 32}},
      {"/Ink cs 0 scn", {255, 255, 255}},
      {"/Ink cs", {35, 31, 32}},
      {"/Spot cs 1 scn", {255, 0, 0}},
      {"/Spot cs 0.2 scn", {51, 51, 51}},
      {"/Sampled cs 1 scn", {0, 0, 255}},
      {"/Sampled cs 0 scn", {255, 255, 255}},
      {"/Table cs 1 sc", {255, 128, 0}},
      {"/Profile cs 0 1 0 scn", {0, 255, 0}},
      {"/Lab cs 100 0 0 scn", {255, 255, 255}},
      {"/DeviceCMYK cs 1 0 0 0 sc", {0, 174, 239}},
  };
  // For /Spot, 0.2 is not above 0.5, so it is copied to all three channels: 0.2 * 255 = 51. After
  // a bare "cs" a Separation starts at full tint, so /Ink looks as with "1 scn".
  for (const auto& it : cases) {
    const std::string fill = with_look(file, resources, it.fill, tables);
    EXPECT_EQ(seen_colour(fill), it.colour) << it.fill << ": " << fill;
    EXPECT_EQ(without_look(fill), it.fill);
  }
  // These come back unchanged: a pattern, a plain grey, a space the resources lack and one without
  // inks.
  for (const std::string fill : {"/Pattern cs /P scn", "0 g", "/Unknown cs 1 scn", "/NoInk cs"})
    EXPECT_EQ(with_look(file, resources, fill, tables), fill);
}

}  // namespace
}  // namespace pdf_editor::text_edit
