#include "pdf_engine/export/word.h"

#include <fmt/format.h>

#include "foundation/utf8.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/export/office_package.h"
#include "pdf_engine/export/reading_order.h"

namespace pdf_editor::exports {
namespace {

constexpr std::string_view content_types =
    "<Types xmlns=\"http://schemas.openxmlformats.org/package/2006/content-types\">"
    "<Default Extension=\"rels\" "
    "ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
    "<Default Extension=\"xml\" ContentType=\"application/xml\"/>"
    "<Override PartName=\"/word/document.xml\" ContentType=\"application/"
    "vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml\"/>"
    "<Override PartName=\"/word/styles.xml\" ContentType=\"application/"
    "vnd.openxmlformats-officedocument.wordprocessingml.styles+xml\"/>"
    "<Override PartName=\"/docProps/core.xml\" "
    "ContentType=\"application/vnd.openxmlformats-package.core-properties+xml\"/></Types>";

constexpr std::string_view package_relations =
    "<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\">"
    "<Relationship Id=\"rId1\" Type=\"http://schemas.openxmlformats.org/officeDocument/2006/"
    "relationships/officeDocument\" Target=\"word/document.xml\"/>"
    "<Relationship Id=\"rId2\" Type=\"http://schemas.openxmlformats.org/package/2006/"
    "relationships/metadata/core-properties\" Target=\"docProps/core.xml\"/></Relationships>";

constexpr std::string_view document_relations =
    "<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\">"
    "<Relationship Id=\"rId1\" Type=\"http://schemas.openxmlformats.org/officeDocument/2006/"
    "relationships/styles\" Target=\"styles.xml\"/></Relationships>";

constexpr std::string_view namespace_w =
    "xmlns:w=\"http://schemas.openxmlformats.org/wordprocessingml/2006/main\"";

constexpr std::string_view page_break = "<w:r><w:br w:type=\"page\"/></w:r>";

std::string styles() {
  std::string xml = fmt::format(
      "<w:styles {}><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii=\"Arial\" "
      "w:hAnsi=\"Arial\" w:cs=\"Arial\" w:eastAsia=\"Arial\"/><w:sz w:val=\"22\"/><w:lang "
      "w:val=\"en-US\"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr><w:spacing w:after=\"120\" "
      "w:line=\"276\" w:lineRule=\"auto\"/></w:pPr></w:pPrDefault></w:docDefaults><w:style "
      "w:type=\"paragraph\" w:default=\"1\" w:styleId=\"Normal\"><w:name w:val=\"Normal\"/>"
      "<w:qFormat/></w:style>",
      namespace_w);
  constexpr int half_points[] = {40, 32, 26};
  for (int level = 1; level <= 3; ++level)
    xml += fmt::format(
        "<w:style w:type=\"paragraph\" w:styleId=\"Heading{0}\"><w:name w:val=\"heading {0}\"/>"
        "<w:basedOn w:val=\"Normal\"/><w:next w:val=\"Normal\"/><w:qFormat/><w:pPr><w:keepNext/>"
        "<w:spacing w:before=\"240\" w:after=\"80\"/><w:outlineLvl w:val=\"{1}\"/></w:pPr><w:rPr>"
        "<w:b/><w:sz w:val=\"{2}\"/></w:rPr></w:style>",
        level, level - 1, half_points[level - 1]);
  return xml + "</w:styles>";
}

bool has_leftward_letters(std::string_view text) {
  while (!text.empty())
    if (runs_leftwards(take_character(text))) return true;
  return false;
}

void write(std::string& xml, const Paragraph& paragraph, bool on_new_page) {
  xml += "<w:p>";
  if (paragraph.level > 0 || paragraph.leftwards || paragraph.is_close) {
    xml += "<w:pPr>";
    if (paragraph.level > 0) xml += fmt::format("<w:pStyle w:val=\"Heading{}\"/>", paragraph.level);
    if (paragraph.leftwards) xml += "<w:bidi/>";
    if (paragraph.is_close) xml += "<w:spacing w:after=\"0\"/>";
    xml += "</w:pPr>";
  }
  if (on_new_page) xml += page_break;
  for (const TextRun& run : paragraph.runs) {
    xml += "<w:r>";
    const bool leftwards = paragraph.leftwards && has_leftward_letters(run.text);
    if (run.bold || run.italic || leftwards) {
      xml += "<w:rPr>";
      if (run.bold) xml += "<w:b/>";
      if (run.italic) xml += "<w:i/>";
      if (leftwards) xml += "<w:rtl/>";
      xml += "</w:rPr>";
    }
    xml += "<w:t xml:space=\"preserve\">" + escaped(run.text) + "</w:t></w:r>";
  }
  xml += "</w:p>";
}

}  // namespace

void WordWriter::add(PageContent page) {
  std::vector<PackedLine> lines;
  for (const TextLine& line : reading_order(std::move(page.lines)))
    lines.push_back(PackedLine::of(line));
  pages_.push_back(std::move(lines));
}

Result<std::string, std::string> WordWriter::finish(std::string_view title) {
  ParagraphFinder finder(body_size(pages_));
  std::vector<bool> is_blank;
  for (auto& lines : pages_) {
    finder.add_page(lines);
    is_blank.push_back(lines.empty());
    lines = {};
  }
  std::string xml = fmt::format("<w:document {}><w:body>", namespace_w);
  uint32_t page = 0;
  const auto pass_blank_pages = [&](uint32_t end) {
    for (; page < end; ++page)
      if (is_blank[page]) xml.append("<w:p>").append(page_break).append("</w:p>");
  };
  for (const Paragraph& paragraph : finder.finish()) {
    const bool on_new_page = paragraph.page > page && !is_blank[page];
    pass_blank_pages(paragraph.page);
    write(xml, paragraph, on_new_page);
  }
  xml +=
      "<w:sectPr><w:pgSz w:w=\"11906\" w:h=\"16838\"/><w:pgMar w:top=\"1418\" w:right=\"1418\" "
      "w:bottom=\"1418\" w:left=\"1418\" w:header=\"709\" w:footer=\"709\" w:gutter=\"0\"/>"
      "</w:sectPr></w:body></w:document>";

  OfficePackage package;
  package.add_xml("[Content_Types].xml", content_types);
  package.add_xml("_rels/.rels", package_relations);
  package.add_xml("word/_rels/document.xml.rels", document_relations);
  package.add_xml("word/document.xml", xml);
  xml = {};
  package.add_xml("word/styles.xml", styles());
  package.add_xml("docProps/core.xml", core_properties(title));
  return package.pack();
}

}  // namespace pdf_editor::exports
