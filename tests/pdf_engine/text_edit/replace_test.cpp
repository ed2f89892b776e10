#include "pdf_engine/engine/sample.h"
#include "pdf_engine/text_edit/edits.h"
#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {
namespace {

using namespace engine;

std::string stream(std::string_view content, std::string_view entries = "") {
  return fmt::format("<< {} /Length {} >>\nstream\n{}\nendstream", entries, content.size(),
                     content);
}

/// One page in Helvetica, /F, and Times, /T; more objects get the numbers from 7.
std::string page(std::string_view content, std::vector<std::string> more = {}) {
  std::vector<std::string> objects = {
      "<< /Type /Catalog /Pages 2 0 R >>",
      "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] /Resources << /Font << /F 5 "
      "0 R "
      "/T 6 0 R >> /XObject << /Fm 7 0 R >> >> >>",
      "<< /Type /Page /Parent 2 0 R /Contents 4 0 R >>",
      stream(content),
      "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
      "<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >>"};
  objects.insert(objects.end(), more.begin(), more.end());
  return pdf::small_pdf(objects);
}

class Replace : public ::testing::Test {
 protected:
  std::string text() { return need(engine.plain_text(document.document, uint32_t{0}).wait()); }

  /// What the page says afterwards, or why not.
  std::string replace(const std::string& file, std::string old_text, std::string new_text) {
    document = need(engine.open_bytes(file).wait());
    std::string before = text();
    auto edited = engine
                      .apply_edit(document.document,
                                  ReplaceWord{document.pages->front().key, old_text, new_text})
                      .wait();
    if (!edited) {
      EXPECT_EQ(text(), before);
      return edited.error().message();
    }
    std::string after = text();
    need(engine.undo(document.document).wait());
    EXPECT_EQ(text(), before);
    need(engine.redo(document.document).wait());
    EXPECT_EQ(text(), after);
    return after;
  }

  Engine engine = need(Engine::global());
  DocumentSnapshot document;
};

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

TEST_F(Replace, TakesMissingLettersFromAnotherFont) {
  std::string file = page("BT /F 12 Tf 20 300 Td (one two three) Tj ET");
  EXPECT_EQ(replace(file, "two", "tőzß"), "one tőzß three");
  EXPECT_EQ(replace(file, "two", "t\xf0\x9f\x90\xb1o"), "this text cannot be edited here");
  EXPECT_EQ(replace(file, "four", "five"), "this text cannot be edited here");
}

TEST_F(Replace, ChangesOnlyTheDrawingOfAFormThatIsMeant) {
  std::string form = stream("BT /F 12 Tf (Form) Tj ET", "/Subtype /Form /BBox [0 0 100 50]");
  EXPECT_EQ(replace(page("q 1 0 0 1 20 300 cm /Fm Do Q q 1 0 0 1 20 200 cm /Fm Do Q", {form}),
                    "Form", "Copy"),
            "Copy Form");
}

}  // namespace
}  // namespace pdf_editor::text_edit
