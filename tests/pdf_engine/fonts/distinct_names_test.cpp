#include "pdf_engine/fonts/distinct_names.h"

#include <gmock/gmock.h>

#include "pdf_engine/small_pdf.h"

namespace pdf_editor::pdf::fonts {
namespace {

using ::testing::ElementsAre;

constexpr std::string_view embedded = "/FontDescriptor << /FontFile2 4 0 R >>";

/// The names of the fonts after the pass, object by object.
std::vector<std::string> names_of(const std::vector<std::string>& fonts, bool compressed) {
  std::vector<std::string> objects = {
      "<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
      "<< /Type /Page /Parent 2 0 R >>", "<< /Differences [1 /a] >>"};
  for (const std::string& font : fonts)
    objects.push_back("<< /Type /Font /Subtype /TrueType /BaseFont /" + font + " >>");
  const std::string file = compressed ? small_compressed_pdf(objects) : small_pdf(objects);
  const auto changed = make_font_names_distinct(SourceBytes::borrow(file));
  const Reader reader = open_pdf(changed ? std::string(changed->view()) : file);
  std::vector<std::string> names;
  for (uint32_t i = 0; i < fonts.size(); ++i)
    names.push_back(*reader.get_object({i + 5, 0})->dictionary()->get("BaseFont")->name());
  return names;
}

TEST(DistinctFontNames, GiveEachFontANameOfItsOwn) {
  for (bool compressed : {false, true}) {
    EXPECT_THAT(names_of({fmt::format("AAAAAA+Calibri {}", embedded),
                          fmt::format("BBBBBB+Calibri {}", embedded),
                          fmt::format("CCCCCC+Calibri,S2 {}", embedded),
                          fmt::format("DDDDDD+Calibri {}", embedded)},
                         compressed),
                ElementsAre("AAAAAA+Calibri", "BBBBBB+Calibri,S3", "CCCCCC+Calibri,S2",
                            "DDDDDD+Calibri,S4"));
    EXPECT_THAT(names_of({"Helvetica /Encoding /WinAnsiEncoding",
                          "Helvetica /Encoding /WinAnsiEncoding", "Helvetica /Encoding 4 0 R",
                          "Helvetica /Encoding 4 0 R", "Symbol", "Symbol /Encoding 4 0 R"},
                         compressed),
                ElementsAre("Helvetica", "Helvetica", "Arial", "ArialMT", "Symbol", "Symbol"));
  }
}

}  // namespace
}  // namespace pdf_editor::pdf::fonts
