#include "pdf_engine/conversion/convert.h"
#include "pdf_engine/conversion/readers.h"
#include "pdf_engine/conversion/set_paragraph.h"
#include "pdf_engine/conversion/signs.h"
#include "pdf_engine/engine/sample.h"
#include "support/test_files.h"

namespace pdf_editor::convert {
namespace {

/// Blocks in short: "h1:Title", "iii.:x", "<b>bold</b>", "[a|b][c:2]" where c is two columns wide,
/// "---" for a new page.
std::string outline(const std::vector<Block>& blocks) {
  std::string text;
  for (const Block& block : blocks) {
    if (!text.empty()) text += " ";
    if (const auto* paragraph = std::get_if<Paragraph>(&block)) {
      if (paragraph->kind == ParagraphKind::Heading) text += fmt::format("h{}:", paragraph->level);
      if (paragraph->marker) text += *paragraph->marker + ":";
      for (const TextRun& run : paragraph->runs)
        text += run.style.bold ? "<b>" + run.text + "</b>" : run.text;
    }
    if (std::holds_alternative<PageBreak>(block)) text += "---";
    if (std::holds_alternative<Rule>(block)) text += "===";
    if (const auto* table = std::get_if<std::shared_ptr<Table>>(&block))
      for (const TableRow& row : (*table)->rows) {
        text += row.is_header ? "[!" : "[";
        for (size_t i = 0; i < row.cells.size(); ++i) {
          text += (i ? "|" : "") + outline(row.cells[i].blocks);
          if (const auto columns = row.cells[i].columns; columns > 1)
            text += ":" + std::to_string(columns);
        }
        text += "]";
      }
  }
  return text;
}

TEST(Conversion, ReadsWebPages) {
  for (const auto& [page, expected] : std::vector<std::pair<std::string, std::string>>{
           {"<h2>A</h2><p>a <b>b</b> c", "h2:A a <b>b</b> c"},
           {"<ol start=3 type=i><li>x<li>y</ol><ul><li>a<ul><li>b</ul></ul>",
            "iii.:x iv.:y •:a ◦:b"},
           {"<ol start=0><li>x<li value=99999999999>y</ol>", "0.:x 1.:y"},
           {"a<p style='break-before: avoid-page'>b", "a b"},
           {"<table><tr><th>a<th>b<tr><td>c</table>", "[!<b>a</b>|<b>b</b>][c]"},
           {"<table><tr><td rowspan=2>a<td>b<td rowspan=3>c<tr><td>d<tr><td>e<td>f</table>",
            "[a|b|c][|d|][e|f|]"},
           {"<table><tr><td>a<td>b<tr><td colspan=100>c<tr><td>d<td colspan=9>e</table>",
            "[a|b][c:2][d|e]"},
           {"<table><tr style='font-weight: bold'><td>a<tr><td>b</table>", "[<b>a</b>][b]"},
           {"10<sup>-2 m</sup>, H<sub>2</sub>O", "10⁻² m, H₂O"},
           {"<p>1<p>2<script>if (a<b) {}</SCRIPT>3", "1 23"},
           {"a<span hidden>b<span>c</span>d</span>e<ul><li style='display: none'>f<li>g</ul>",
            "ae •:g"},
           {"<table><tr><td>a<tr hidden><td>b</table><table hidden><tr><td>c</table>d", "[a] d"},
           {"a &lt; b &amp;&#65;&euro &unknown;", "a < b &A€ &unknown;"},
           {"<head><title>t</title><!--><p>body", "body"},
           {"<p title='a>b' class='x''>c<p id=it's>d", "c d"},
       })
    EXPECT_EQ(outline(read_html(page, ".")->blocks), expected) << page;
}

TEST(Conversion, ReadsRichText) {
  for (
      const auto& [text, expected] : std::vector<std::pair<std::string, std::string>>{
          {R"({\rtf1\ansi\ansicpg1250 a\'f5\u369?b\par c})", "aőűb c"},
          {R"({\rtf1{\fonttbl{\f0 Arial;}}{\*\unknown x}{\b b}\page n})", "<b>b</b> --- n"},
          {R"({\rtf1\trowd\cellx9\cellx18\intbl a\cell b\cell\row\pard c\par})", "[a|b] c"},
          {R"({\rtf1\trowd\intbl\b a\cell\row\intbl\b0 b\cell\row\pard\page c})",
           "[!<b>a</b>][b] --- c"},
          {R"({\rtf1\trowd a\cell\row b\par\trowd\intbl c\cell\row d\par\pard e})",
           "[a] b [c] d e"},
          {R"({\rtf1\trowd\intbl a\cell b)", "[a|b]"},
          {R"({\rtf1\trowd\intbl a\par\pard\intbl\itap2 b\nestcell c\nestcell)"
           R"({\*\nesttableprops\trowd\cellx9\nestrow}{\nonesttables\par}d\nestcell\nestrow)"
           R"(\pard\intbl e\cell f\cell\row g})",
           "[a [b|c][d] e|f] g"},
          {R"({\rtf1{\fonttbl{\f3 Symbol;}{\f4 Wingdings;}}{\f3 a\u-3999?}{\f4\'fe})", "αα☑"},
          {R"({\rtf1{\listtext 2.3\tab}\ls1\outlinelevel0 h\par})", "h1:2.3 h"},
          {R"({\rtf1 x{\super 2} H\sub 2\nosupersub 2 10{\up8 6} 1\dn6 2\dn0 3})",
           "x² H₂2 10⁶ 1₂3"},
          {R"({\rtf1\trowd\cellx500\cellx2000\intbl a\cell b\cell\row\trowd\cellx510\cellx900)"
           R"(\cellx2000\intbl c\cell d\cell e\cell\row\pard\pagebb f\par\pard g})",
           "[a|b:2][c|d|e] --- f g"},
          {R"({\rtf1 a{\footnote\b n\par}b\par})", "a¹b === ¹ <b>n</b>"},
          {R"({\rtf1 a{\footnote n)", "a¹ === ¹ n"},
          {R"({\rtf1 a{\deleted b}{\v c}d})", "ad"},
          {R"({\rtf1 Dear {\field{\*\fldinst MACROBUTTON None Your name}},})", "Dear Your name,"},
          {R"({\rtf1 a{\shp{\*\shpinst\shpleft9{\sp{\sn x}{\sv 2}}{\shptxt box\par}}}b\par c})",
           "ab box c"},
          {R"({\rtf1{\*\pgdsctbl{\header{\shp{\*\shpinst{\shptxt b\par}}}}}{\headerl{\shptxt c}}a})",
           "a"},
      })
    EXPECT_EQ(outline(read_rtf(text)->blocks), expected) << text;
  EXPECT_EQ(read_rtf("<html>").error(), Failure::Damaged);
}

TEST(Conversion, ReadsSignsAndFormulas) {
  for (const auto& [font, code, sign] :
       std::vector<std::tuple<std::string, uint32_t, std::string>>{{"Symbol", 0xf061, "α"},
                                                                   {"Wingdings", 0xfe, "☑"},
                                                                   {"Wingdings", 0xf0a8, "☐"},
                                                                   {"Symbol", 0xf0b7, "•"},
                                                                   {"Symbol", 0xf0e6, "•"},
                                                                   {"Webdings", 0x61, "•"}})
    EXPECT_EQ(sign_of(font, code), sign) << font << code;
  for (const auto& [formula, text] : std::vector<std::pair<std::string, std::string>>{
           {"<f><num><r><t>a+b</t></r></num><den><r><t>2</t></r></den></f>", "(a+b)/2"},
           {"<sSup><e><r><t>x</t></r></e><sup><r><t>2</t></r></sup></sSup>", "x²"},
           {"<sSup><e><r><t>x</t></r></e><sup><r><t>n+1</t></r></sup></sSup>", "x^(n+1)"},
           {"<rad><deg/><e><r><t>2</t></r></e></rad>", "√2"},
           {"<d><dPr><begChr val='['/></dPr><e><r><t>a</t></r></e></d>", "[a)"}}) {
    pugi::xml_document document;
    document.load_string(("<oMath>" + formula + "</oMath>").c_str());
    EXPECT_EQ(formula_text(document.first_child()), text);
  }
}

TEST(Conversion, ReadsWhatWordKeepsBesideTheText) {
  const auto document = read_word(engine::read_file(test_file("notes.docx")));
  ASSERT_TRUE(document);
  EXPECT_EQ(outline(document->blocks), "See¹ the page😊 [cell] Title 1 === ¹ a note");
  EXPECT_EQ(std::get<Paragraph>(document->blocks[0]).runs[1].link, "https://example.org");
  EXPECT_FALSE(std::get<Paragraph>(document->blocks[2]).runs[0].style.underline) << "contents";
  EXPECT_EQ(outline(document->frame.footer), std::string("Page ") + page_number);
}

TEST(Conversion, TurnsPicturesOfOldDrawings) {
  const auto document = read_word(engine::read_file(test_file("old-pictures.docx")));
  ASSERT_TRUE(document);
  std::string seen;
  for (const Block& block : document->blocks)
    if (const auto* image = std::get_if<Image>(&block)) {
      EXPECT_EQ(image->size, std::pair(60.f, 30.f)) << "before they are turned";
      seen += fmt::format("{}{} ", image->degrees.value_or(0), image->mirrored ? " mirrored" : "");
    }
  EXPECT_EQ(seen, "0 90 -90 mirrored 180 mirrored ");
}

TEST(Conversion, RefusesWordFilesThatAreNestedWithoutEnd) {
  EXPECT_EQ(read_word(engine::read_file(test_file("deep-styles.docx"))).error(), Failure::TooLarge);
}

TEST(Conversion, RefusesHeadersThatWouldFillTheMemory) {
  const Paragraph line{.runs = {{.text = "a"}}};
  Document document;
  document.frame.header.assign(10'000, line);
  for (int page = 0; page < 200; ++page)
    document.blocks.insert(document.blocks.end(), {line, PageBreak()});
  EXPECT_EQ(write_converted(document).error(), Failure::TooLarge);
}

TEST(Conversion, FindsOutWhatATextIsWrittenIn) {
  EXPECT_EQ(decode_text(std::string("A\0B\0C\0", 6)), "ABC");
  EXPECT_EQ(decode_text("\xef\xbb\xbfő"), "ő");
  EXPECT_EQ(decode_text("n\xe9gy sz\xe9p t\xf5zeg s\xfbr\xfb"), "négy szép tőzeg sűrű");
  for (const auto& [bytes, text] : std::vector<std::pair<std::string, std::string>>{
           {"Gr\xf6\xdf"
            "e 42",
            "Größe 42"},
           {"Gr\xf6\xdf"
            "e 423",
            "Größe 423"},
           {"Les co\xfbts d'ao\xfbt, \xe0 la maison", "Les coûts d'août, à la maison"},
           {"\xc8\xedslo \xfa\xe8tu", "Číslo účtu"},
           {"\x8elt\xfd k\xf4\xf2", "Žltý kôň"},
           {"A\xf1o nuevo, ma\xf1"
            "ana",
            "Año nuevo, mañana"},
           {"na\xefve caf\xe9", "naïve café"},
           {"Le 15 ao\xfbt, la f\xeate \xe9tait tr\xe8s r\xe9ussie",
            "Le 15 août, la fête était très réussie"},
           {"Foaie alb\xe3", "Foaie albă"},
           {"Op\xfeiuni \xbai pagini", "Opţiuni şi pagini"},
           {"El\xf5z\xf5 oldal", "Előző oldal"},
           {"Hlavi\xe8ka", "Hlavička"},
           {"Ve\xb5kos\xbb", "Veľkosť"},
       })
    EXPECT_EQ(decode_text(bytes), text);
  EXPECT_EQ(outline(read_text("a\r\n\r\nb\fc\n\n", ParagraphKind::PlainLine)->blocks),
            "a  b --- c");
  EXPECT_EQ(outline(read_text("a\rb\r", ParagraphKind::PlainLine)->blocks), "a b");
}

TEST(Conversion, LongTextsAndTablesRunOverPages) {
  engine::TestFolder folder;
  std::string page = "<title>Long</title><table><thead><tr><th>Head</thead>";
  for (int i = 0; i < 100; ++i) page += fmt::format("<tr><td>row {}", i);
  engine::write_file(folder / "a.html", page + "</table><p><a href='https://example.org'>last</a>");
  auto pdf = convert_to_pdf(folder / "a.html");
  ASSERT_TRUE(pdf);
  auto engine = engine::test_engine();
  auto document = engine::need(engine.open_bytes(std::string(pdf->view())).wait());
  ASSERT_GE(document.pages->size(), 3u);
  for (uint32_t i = 0; i < document.pages->size(); ++i)
    EXPECT_THAT(engine::need(engine.plain_text(document.document, i).wait()),
                ::testing::HasSubstr("Head"));
  const auto last = static_cast<uint32_t>(document.pages->size() - 1);
  auto links = engine::need(engine.page_links(document.document, last).wait());
  ASSERT_EQ(links.size(), 1u);
  EXPECT_EQ(links[0].uri, "https://example.org");
}

TEST(Conversion, NumbersStayWholeInNarrowColumns) {
  const auto cell = [](std::string text) {
    return TableCell{.blocks = {Paragraph{.runs = {{.text = std::move(text)}}}}};
  };
  const auto long_word = cell(std::string(99, 'x'));
  auto engine = engine::test_engine();
  for (const Table& table :
       {Table{.rows = {{.cells = {cell("1,200.50"), cell("A note")}}}, .column_widths = {1, 12}},
        Table{.rows = {{.cells = {cell("1,200.50"), long_word, long_word, long_word}}}}}) {
    Document written;
    written.blocks.emplace_back(std::make_shared<Table>(table));
    auto pdf = write_converted(written);
    ASSERT_TRUE(pdf);
    auto document = engine::need(engine.open_bytes(std::string(pdf->view())).wait());
    EXPECT_THAT(engine::need(engine.plain_text(document.document, 0u).wait()),
                ::testing::HasSubstr("1,200.50"));
  }
}

TEST(Conversion, LongNumbersOfListsStandBesideTheirText) {
  Fonts fonts;
  for (const char* number : {"9.", "100.", "MCMLXXXVII.", "Article 12."})
    for (const float width : {471.f, 60.f}) {
      const Paragraph item{.runs = {{.text = "Text"}}, .marker = number};
      float end = 62;
      set_paragraph(fonts, item, end, width, false, [&](const Piece& line) {
        for (const Item& it : line.items) {
          const auto& text = std::get<TextItem>(it);
          EXPECT_GE(text.x, end) << number << " in " << width;
          end = text.x + fonts.width(text.text, text.font, text.size);
        }
        end = 62;
        return true;
      });
    }
}

TEST(Conversion, TablesInCellsKeepTheirParagraphs) {
  const auto page = read_html(
      "<table><tr><td align=center><table align=center><tr><td>x<td>y<tr><td>Menu<ul><li>One<li>Two"
      "</ul><td>Text<tr><td><h1>Title</h1></table></table>",
      ".");
  ASSERT_TRUE(page);
  const auto& outer = *std::get<std::shared_ptr<Table>>(page->blocks[0]);
  const auto& inner = *std::get<std::shared_ptr<Table>>(outer.rows[0].cells[0].blocks[0]);
  EXPECT_EQ(std::get<Paragraph>(inner.rows[0].cells[0].blocks[0]).align, Align::Left);

  auto pdf = write_converted(*page);
  ASSERT_TRUE(pdf);
  auto engine = engine::test_engine();
  auto document = engine::need(engine.open_bytes(std::string(pdf->view())).wait());
  EXPECT_EQ(engine::need(engine.plain_text(document.document, 0u).wait()),
            "x y\r\nMenu\r\n• One\r\n• Two\r\nText\r\nTitle");
}

TEST(Conversion, PicturesAreTurnedAndCutAsWordShowsThem) {
  // Red and green above blue and white, twice as wide as high; the camera says "turn me clockwise".
  const auto photo = [](char orientation) {
    std::string file = engine::read_file(test_file("pictures/turned.jpg"));
    file[file.find(std::string_view("\x12\x01\x03\0", 4)) + 8] = orientation;
    return Image{std::make_shared<const std::string>(file), std::pair(320.f, 160.f)};
  };
  const Image turned = photo(6);
  Image cut = turned;
  cut.size = {80.f, 160.f};
  cut.crop = {0, 0, 0, 0.5f};  // without blue and white
  // By hand, and once more although the camera said so, too.
  Image by_hand = photo(1), by_both = turned;
  by_hand.degrees = by_both.degrees = 90;
  auto pdf = write_converted({.blocks = {turned, cut, PageBreak(), by_hand, PageBreak(), by_both}});
  ASSERT_TRUE(pdf);
  auto engine = engine::test_engine();
  auto document = engine::need(engine.open_bytes(std::string(pdf->view())).wait());
  engine::PageBitmap page;
  auto color_at = [&](uint32_t x, uint32_t y) {
    const uint8_t* bgr = &page.pixels[4 * (size_t{y} * page.width + x)];
    return std::string(bgr[2] > 128 ? "r" : "") + (bgr[1] > 128 ? "g" : "") +
           (bgr[0] > 128 ? "b" : "");
  };
  const uint32_t left = 62, top = 70, second = top + 320 + 16;
  for (uint32_t number : {2u, 1u, 0u}) {
    page =
        engine::need(engine
                         .render_page(document.document,
                                      {.page = number, .target_width = 595, .target_height = 842})
                         .wait());
    std::string colors;
    for (const auto& [x, y] : {std::pair(40u, 80u), {120u, 80u}, {40u, 240u}, {120u, 240u}})
      colors += color_at(left + x, top + y) + " ";
    EXPECT_EQ(colors, "b r rgb g ") << number;
  }
  EXPECT_EQ(color_at(left + 40, second + 40) + color_at(left + 40, second + 120), "rg");
}

TEST(Conversion, TextIsCopiedAsItWasWritten) {
  engine::TestFolder folder;
  // No font has the last one.
  const std::string text = "אבג 123 דה\nend \ue123\n";
  engine::write_file(folder / "a.txt", text);
  auto pdf = convert_to_pdf(folder / "a.txt");
  ASSERT_TRUE(pdf);
  auto engine = engine::test_engine();
  auto document = engine::need(engine.open_bytes(std::string(pdf->view())).wait());
  const std::string copied = engine::need(engine.plain_text(document.document, 0u).wait());
  EXPECT_THAT(copied, ::testing::HasSubstr("אבג 123 דה"));
  EXPECT_THAT(copied, ::testing::HasSubstr("end \ue123"));
}

}  // namespace
}  // namespace pdf_editor::convert
