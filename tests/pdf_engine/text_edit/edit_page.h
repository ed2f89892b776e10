#pragma once

#include "pdf_engine/engine/sample.h"
#include "pdf_engine/text_edit/backdrop.h"
#include "pdf_engine/text_edit/edits.h"

namespace pdf_editor::text_edit {

using namespace engine;
using pdf::fonts::GenericClass;
using ::testing::ElementsAre;

inline std::string stream(std::string_view content, std::string_view entries = "") {
  return fmt::format("<< {} /Length {} >>\nstream\n{}\nendstream", entries, content.size(),
                     content);
}

inline std::string page(std::string_view content, int rotate = 0) {
  return pdf::small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>",
       fmt::format("<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 400] /Rotate {} "
                   "/Resources << /Font << /F 5 0 R /C 7 0 R /M 8 0 R /S 9 0 R /Q 11 0 R /T 13 0 R "
                   "/K 15 0 R /Y 16 0 R /X 17 0 R /W 18 0 R /E 19 0 R /A 20 0 R /D 21 0 R >> "
                   "/XObject << /Im "
                   "6 0 R >> "
                   "/ExtGState << /P << /ca 0.05 >> /B << /SMask << /S /Alpha >> >> /N << /SMask "
                   "/None >> >> >> >>",
                   rotate),
       "<< /Type /Page /Parent 2 0 R /Contents 4 0 R >>", stream(content),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
       stream("\xff",
              "/Type /XObject /Subtype /Image /Width 1 /Height 1 /ColorSpace /DeviceGray "
              "/BitsPerComponent 8"),
       "<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H "
       "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light "
       "/CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 0 >> /DW 1000 >>] >>",
       "<< /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding /WinAnsiEncoding >>",
       // Its small capitals are small letters, too, "#" says that a blank belongs to it, and "-" is
       // all signs that look like it.
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding << /BaseEncoding "
       "/WinAnsiEncoding /Differences [65 /a.sc /b.sc] >> /ToUnicode 10 0 R >>",
       stream("1 begincodespacerange <00> <ff> endcodespacerange 2 beginbfrange <41> <5a> <0061> "
              "<61> <7a> <0061> endbfrange 2 beginbfchar <23> <00780020> <2d> <002d00ad2010> "
              "endbfchar"),
       // Nothing but a quotation mark.
       "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix [0.001 0 0 0.001 0 0] "
       "/FirstChar 39 /LastChar 39 /Widths [600] /Resources << >> /Encoding << /Differences [39 "
       "/quotesingle] >> /CharProcs << /quotesingle 12 0 R >> >>",
       stream("600 0 d0 250 400 100 300 re f"),
       // The names of its letters are in its file only.
       "<< /Type /Font /Subtype /Type1 /BaseFont /CMR10 /FontDescriptor << /Type /FontDescriptor "
       "/FontName /CMR10 /Flags 4 /FontFile 14 0 R >> >>",
       stream("%!"),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Capitals /Encoding << /Differences [97 /a.sc "
       "/b.sc] >> /FontDescriptor << /Type /FontDescriptor /FontName /Capitals /Flags 4 /FontFile "
       "14 0 R >> >>",
       // Says Latin letters where it has Greek ones.
       "<< /Type /Font /Subtype /Type1 /BaseFont /OpenSymbol /Encoding /WinAnsiEncoding >>",
       // Large signs, which hang down from their place.
       "<< /Type /Font /Subtype /Type1 /BaseFont /CMEX10 /FirstChar 80 /Widths [1050 400] "
       "/Encoding << /Differences [80 /summationdisplay /bracketleftBig] >> >>",
       // Its bullet is called a blank.
       "<< /Type /Font /Subtype /Type1 /BaseFont /Wingdings /Encoding /WinAnsiEncoding >>",
       // Only its widths tell that it is a typewriter's.
       fmt::format("<< /Type /Font /Subtype /Type1 /BaseFont /Even /FirstChar 32 /Widths [{}] >>",
                   fmt::join(std::vector(95, 600), " ")),
       // Its bullet has a number for a name, and the code of an accent.
       "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 600 700] /FontMatrix [0.001 0 0 0.001 0 0] "
       "/FirstChar 136 /LastChar 136 /Widths [600] /Resources << >> /Encoding << /Differences [136 "
       "/a136] >> /CharProcs << /a136 12 0 R >> >>",
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold /Encoding /WinAnsiEncoding >>"});
}

/// A page with text to be changed, and fonts of all kinds.
class EditPage : public ::testing::Test {
 protected:
  void open(std::string_view content, int rotate = 0) {
    document = need(engine.open_bytes(page(content, rotate)).wait());
    read();
  }
  /// A page with fonts of its own, such as "/F 5 0 R"; 5 is the first of the other objects.
  void open_with(std::string_view fonts, std::string_view content,
                 std::vector<std::string> others = {}, std::string_view size = "300 400") {
    others.insert(
        others.begin(),
        {"<< /Type /Catalog /Pages 2 0 R >>",
         fmt::format("<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 {}] >>", size),
         fmt::format("<< /Type /Page /Parent 2 0 R /Contents 4 0 R /Resources << /Font "
                     "<< {} >> >> >>",
                     fonts),
         stream(content)});
    document = need(engine.open_bytes(pdf::small_pdf(others)).wait());
    read();
  }
  void read() {
    texts = need(editable_page(engine, document.document, document.pages->front().key).wait());
  }
  std::string apply(DocumentEdit edit) {
    auto result = engine.apply_edit(document.document, std::move(edit)).wait();
    if (!result) return result.error().message();
    document = std::move(*result);
    read();
    return "";
  }
  PageKey key() const { return document.pages->front().key; }
  /// "left baseline words" for each row.
  std::vector<std::string> rows(const TextWish& wish) {
    std::vector<std::string> list;
    for (const auto& row : need(texts->set(wish)).rows)
      list.push_back(fmt::format("{:.0f} {:.0f} {}", row.letters.empty() ? 0 : row.letters[0].x,
                                 row.baseline,
                                 wish.new_text.substr(row.start, row.end - row.start)));
    return list;
  }

  /// "left word" for each word of a line after a change.
  std::string places(std::string_view before, const std::string& after) {
    const auto& all = texts->texts();
    const auto text = std::ranges::find(all, before, &EditablePage::Text::text);
    if (text == all.end()) return "there is no such text";
    const auto set =
        texts->set({.text = static_cast<size_t>(text - all.begin()), .new_text = after});
    if (!set) return set.error().message();
    std::string list;
    for (const auto& letter : set->rows.front().letters) {
      const bool begins = letter.start == 0 || after[letter.start - 1] == ' ';
      if (begins) list += fmt::format("{}{:.0f} ", list.empty() ? "" : " ", letter.x);
      list += after[letter.start];
    }
    return list;
  }

  struct Standing {
    std::string_view what, content, text;
    Alignment alignment;
  };
  void expect_alignments(std::span<const Standing> cases) {
    for (const auto& it : cases) {
      open(it.content);
      const auto text = std::ranges::find(texts->texts(), it.text, &EditablePage::Text::text);
      ASSERT_NE(text, texts->texts().end()) << it.what;
      EXPECT_EQ(text->alignment, it.alignment) << it.what;
    }
  }

  Engine engine = test_engine();
  DocumentSnapshot document;
  std::shared_ptr<EditablePage> texts;
};

inline constexpr std::string_view paragraph =
    "1 0 0 rg BT /F 10 Tf 12 TL 20 300 Td (It was a bright cold day in April, and) Tj T* "
    "(the clocks were striking thirteen.) Tj ET";

}  // namespace pdf_editor::text_edit
