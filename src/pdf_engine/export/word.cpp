#include "pdf_engine/export/word.h"

#include <fmt/format.h>

#include <algorithm>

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

// Word has sizes and weights of their own for Arabic, Hebrew, Hindi and Thai, named "Cs".
std::string styles() {
  std::string xml = fmt::format(
      "<w:styles {}><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii=\"Arial\" "
      "w:hAnsi=\"Arial\" w:cs=\"Arial\" w:eastAsia=\"Arial\"/><w:sz w:val=\"22\"/><w:szCs "
      "w:val=\"22\"/><w:lang "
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
        "<w:b/><w:bCs/><w:sz w:val=\"{2}\"/><w:szCs w:val=\"{2}\"/></w:rPr></w:style>",
        level, level - 1, half_points[level - 1]);
  return xml + "</w:styles>";
}

bool has_leftward_letters(std::string_view text) {
  while (!text.empty())
    if (runs_leftwards(take_character(text))) return true;
  return false;
}

/// The dots between a text and its page number, as tables of contents have them. Both 0: none.
struct Leader {
  size_t start = 0, end = 0;
};

Leader leader_of(const Paragraph& paragraph) {
  constexpr size_t fewest = 8, longest_number = 12;
  std::string text;
  for (const TextRun& run : paragraph.runs) text += run.text;
  const size_t last = text.rfind('.');
  if (last == text.npos || paragraph.leftwards) return {};
  const size_t before = text.find_last_not_of(". ", last),
               end = text.find_first_not_of(' ', last + 1);
  if (before == text.npos || end == text.npos || text.size() - end > longest_number) return {};
  const auto dots = std::count(text.begin() + static_cast<ptrdiff_t>(before),
                               text.begin() + static_cast<ptrdiff_t>(end), '.');
  return dots < static_cast<ptrdiff_t>(fewest) ? Leader() : Leader{before + 1, end};
}

void write_text(std::string& xml, std::string_view text) {
  if (!text.empty()) xml += "<w:t xml:space=\"preserve\">" + escaped(text) + "</w:t>";
}

void write(std::string& xml, const Paragraph& paragraph, bool on_new_page) {
  // The dots of the page would be too many or too few in another font: Word adds them.
  const Leader leader = leader_of(paragraph);
  xml += "<w:p>";
  if (paragraph.level > 0 || paragraph.leftwards || paragraph.is_close || leader.end > 0) {
    xml += "<w:pPr>";
    if (paragraph.level > 0) xml += fmt::format("<w:pStyle w:val=\"Heading{}\"/>", paragraph.level);
    if (leader.end > 0)
      xml += "<w:tabs><w:tab w:val=\"right\" w:leader=\"dot\" w:pos=\"9070\"/></w:tabs>";
    if (paragraph.leftwards) xml += "<w:bidi/>";
    if (paragraph.is_close) xml += "<w:spacing w:after=\"0\"/>";
    xml += "</w:pPr>";
  }
  if (on_new_page) xml += page_break;
  size_t start = 0;  // of the run
  for (const TextRun& run : paragraph.runs) {
    const std::string_view text = run.text;
    const size_t from = std::clamp(leader.start, start, start + text.size()) - start;
    const size_t to = std::clamp(leader.end, start, start + text.size()) - start;
    const bool has_tab = from < to && leader.start >= start;
    start += text.size();
    xml += "<w:r>";
    const bool leftwards = paragraph.leftwards && has_leftward_letters(run.text);
    if (run.bold || run.italic || leftwards) {
      xml += "<w:rPr>";
      if (run.bold) xml += "<w:b/><w:bCs/>";
      if (run.italic) xml += "<w:i/><w:iCs/>";
      if (leftwards) xml += "<w:rtl/>";
      xml += "</w:rPr>";
    }
    write_text(xml, text.substr(0, from));
    if (has_tab) xml += "<w:tab/>";
    write_text(xml, text.substr(to));
    xml += "</w:r>";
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
