/*
 * Turns the bytes of an HTML page into a Document. read_html() decodes them and feeds the tokens
 * to a Builder, which keeps stacks of open elements, lists and tables beside one open paragraph.
 * Text joins that paragraph in the style of the topmost element; end_paragraph() hands it to
 * place(), which puts it into the innermost open cell or else into the document. Tables are
 * gathered on their own stack and placed when they end. Since pages leave out end tags, a new
 * block, cell or row also ends what came before it.
 */
#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <set>

#include "foundation/lower_case.h"
#include "foundation/read_number.h"
#include "foundation/split.h"
#include "foundation/trim.h"
#include "pdf_engine/conversion/html_text.h"
#include "pdf_engine/conversion/readers.h"
#include "pdf_engine/pdf/source_bytes.h"
#include "pdf_engine/picture/picture.h"

namespace pdf_editor::convert {
namespace {

using foundation::trimmed;
using html::Token;

// take() checks these after each token, and a page that goes beyond them is refused as TooLarge.
constexpr size_t most_elements = 1024, most_tables = 256;

// The name is sought with a space on both sides, so a list must begin and end with one: "h" is not
// found in " h1 h2 ", but "h2" is.
bool is_any(std::string_view name, std::string_view list) {
  return list.find(fmt::format(" {} ", name)) != list.npos;
}

constexpr std::string_view blocks_of_html =
    " p div section article header footer main nav aside address blockquote figure figcaption form "
    "fieldset legend details summary center dl dt dd ul ol li h1 h2 h3 h4 h5 h6 pre table caption "
    "thead tbody tfoot tr td th hr body html title textarea option menu hgroup listing ";

// Takes "12px" as 12. Zero, negative and infinite values give nothing, so that callers use their
// default: a colspan of 0 counts as 1.
std::optional<float> number(std::string_view text) {
  text = trimmed(text);
  if (text.ends_with("px")) text.remove_suffix(2);
  const auto value = foundation::read_number<float>(text);
  return value && *value > 0 && std::isfinite(*value) ? value : std::nullopt;
}

/// Of an item in a list, which may be the zeroth.
std::optional<uint32_t> item_number(std::string_view text) {
  return foundation::read_number<uint32_t>(trimmed(text));
}

/// The value of a declaration in a style attribute, in small letters.
std::string declaration(const Token& token, std::string_view name) {
  // The first declaration of that name wins, and a missing one gives an empty string. The name
  // must be passed in small letters: "display" finds "none" in "Color: red; Display : None".
  for (std::string_view part : foundation::split(token.attribute("style"), ';')) {
    const size_t colon = part.find(':');
    if (colon != part.npos && foundation::lower_case(trimmed(part.substr(0, colon))) == name)
      return foundation::lower_case(trimmed(part.substr(colon + 1)));
  }
  return "";
}

/// Some pages only show themselves once their scripts run: the whole page is never hidden.
bool hides(const Token& token) {
  return token.name != "html" && token.name != "body" &&
         (token.has("hidden") || declaration(token, "display") == "none");
}

// An open tag with all that its content inherits. push() starts it as a copy of the element below,
// so top() alone tells how text looks.
struct Element {
  std::string name, link;
  std::optional<ParagraphKind> kind;
  uint8_t level = 0;
  RunStyle style;
  Height height = Height::OnLine;
  bool is_preformatted = false;
  std::optional<Align> align;
  // Tells an align attribute or a center tag from a text-align style, because only the latter
  // passes into a table.
  bool is_aligned_by_attribute = false;
  uint8_t indent = 0;
  std::optional<bool> leftwards;
  bool is_hidden = false;
};

// The counter is the number that the next item gets, unless the item brings its own.
struct List {
  std::string type = "1";
  uint32_t counter = 1;
  bool is_ordered = false;
};

/// Columns in which no cell begins are none: colspan=100 only means the rest of the row.
void drop_empty_columns(Table& table) {
  // First gather the columns at which cells begin. With a cell of 64 columns in one row and three
  // single cells in another, these are 0, 1 and 2.
  std::set<size_t> columns;
  for (const TableRow& row : table.rows) {
    size_t at = 0;
    for (const TableCell& cell : row.cells) columns.insert(std::exchange(at, at + cell.columns));
  }
  for (TableRow& row : table.rows) {
    // Then each cell shrinks to the number of those columns that it covers. The cell of 64 reaches
    // past the last of them, so lower_bound gives the end and it becomes 3 wide.
    auto first = columns.begin();
    size_t at = 0;
    for (TableCell& cell : row.cells) {
      const auto end = columns.lower_bound(at += cell.columns);
      cell.columns = static_cast<uint16_t>(std::distance(std::exchange(first, end), end));
    }
  }
}

// A table between its start and end tags. The row and the cell are set only while they are open.
struct OpenTable {
  Table table;
  std::optional<TableRow> row;
  std::optional<TableCell> cell;
  uint32_t cell_rows = 1;
  // all_headers holds until the row meets a td. is_row_hidden makes end_row() drop the row, and
  // is_hidden makes end() drop the whole table.
  bool in_head = false, all_headers = true, is_row_hidden = false, is_hidden = false;
  size_t elements = 0;  ///< that were open when it began

  /// Cells that reach down into other rows, by their first column.
  struct TallCell {
    uint16_t columns;
    uint32_t rows;  ///< with the present one
  };
  // Each row that ends counts the entries down, and at 0 they go. A cell with a rowspan of 3
  // enters with 3 and so leaves an empty cell in each of the next two rows.
  std::map<size_t, TallCell> tall_cells;
  size_t column = 0;  ///< of the next cell
};

class Builder {
 public:
  explicit Builder(const std::filesystem::path& folder) : folder_(folder) {}

  // A text token carries its text in the name. False means that a limit is passed.
  bool take(const Token& token) {
    if (token.kind == Token::Kind::Start)
      start(token);
    else if (token.kind == Token::Kind::End)
      end(token.name);
    else
      text(token.name);
    return !is_too_large();
  }
  bool is_too_large() const {
    return budget_.is_spent() || elements_.size() > most_elements ||
           lists_.size() > most_elements || tables_.size() > most_tables;
  }
  // Open tables end from the innermost outwards, so that each lands in the cell around it. The
  // document is moved out, so this is for one call at the very end.
  Document finish() {
    while (!tables_.empty()) end("table");
    end_paragraph();
    Paragraph title;
    for (size_t i = 0; i < title_.size(); ++i)
      if (!std::isspace(static_cast<unsigned char>(title_[i])))
        push_run(title, title_.substr(i, 1));
      else if (!title.runs.empty() && !title.runs[0].text.ends_with(' '))
        push_run(title, " ");
    trim(title);
    document_.title = plain_text(title);
    return std::move(document_);
  }

 private:
  // With nothing open, the defaults of a fresh Element apply. The reference may point into
  // elements_, so it must not be used after a push or a resize.
  const Element& top() const {
    static const Element root;
    return elements_.empty() ? root : elements_.back();
  }

  /// End tags that a page may leave out.
  void close_implied(std::string_view name) {
    // The index of the table's own element: what is open outside the innermost table stays open.
    const size_t floor = tables_.empty() ? 0 : tables_.back().elements;
    auto close = [&](std::string_view wanted, std::string_view barriers) {
      // Goes outwards from the innermost element and closes the wanted one with everything inside
      // it, unless a barrier comes first. A new li in a nested list meets the inner ul and so
      // leaves the outer li open.
      for (size_t i = elements_.size(); i-- > floor;) {
        if (elements_[i].name == wanted) {
          elements_.resize(i);
          return;
        }
        if (is_any(elements_[i].name, barriers)) return;
      }
    };
    if (is_any(name, blocks_of_html)) close("p", " td th li dd dt table ");
    if (name == "li") close("li", " ul ol menu td th ");
    if (name == "dt" || name == "dd") close("dt", " dl td th "), close("dd", " dl td th ");
    if (name == "option") close("option", " td th ");
  }

  void start(const Token& token) {
    const std::string& name = token.name;
    if (name == "head") return void(in_head_ = true);
    if (name == "title") return void(in_title_ = true);
    // Whatever belongs on the page ends a head that nobody closed.
    if (in_head_ && (is_any(name, blocks_of_html) || name == "img" || name == "a"))
      in_head_ = false;
    if (name == "html") return push(token);
    if (in_head_ || name == "meta" || name == "link" || name == "base") return;
    close_implied(name);
    if (is_any(name, blocks_of_html)) end_paragraph();
    std::string broken = declaration(token, "page-break-before");
    if (broken.empty()) broken = declaration(token, "break-before");
    // The test for "avoid" is needed because "avoid-page" contains "page" as well. Breaks inside
    // tables are ignored.
    if (tables_.empty() && !broken.starts_with("avoid") &&
        (broken.find("always") != broken.npos || broken.find("page") != broken.npos))
      place(PageBreak{});

    const bool is_hidden = top().is_hidden || hides(token);
    // Other hidden tags go on, so that the stacks still match their end tags.
    if (is_hidden && is_any(name, " br hr img ")) return;
    if (name == "br") {
      open_paragraph();
      push_run(*paragraph_, "\n", top().style);
      return;
    }
    if (name == "hr") return place(Rule{});
    if (name == "img") return picture(token);
    if (name == "table") {
      // Counted before push() adds the table itself, so that end() can cut the stack back to what
      // was open before.
      tables_.push_back({.is_hidden = is_hidden, .elements = elements_.size()});
      const std::string direction = foundation::lower_case(token.attribute("dir"));
      tables_.back().table.leftwards =
          direction.empty() ? top().leftwards.value_or(false) : direction == "rtl";
    } else if (name == "thead" && !tables_.empty()) {
      tables_.back().in_head = true;
    } else if ((name == "tbody" || name == "tfoot") && !tables_.empty()) {
      end_row();
      tables_.back().in_head = false;
    } else if (name == "tr" && !tables_.empty()) {
      end_row();
      tables_.back().row = TableRow();
      tables_.back().all_headers = true;
      tables_.back().is_row_hidden = is_hidden;
    } else if ((name == "td" || name == "th") && !tables_.empty()) {
      end_cell();
      OpenTable& table = tables_.back();
      // A cell without a tr opens a row, which the cells after it join.
      if (!table.row) table.row = TableRow(), table.all_headers = true;
      if (name == "td") table.all_headers = false;
      const auto span = number(token.attribute("colspan")),
                 rows = number(token.attribute("rowspan"));
      // A colspan of 1000 becomes 64, and a missing one 1.
      table.cell = TableCell{{}, static_cast<uint16_t>(std::clamp(span.value_or(1), 1.f, 64.f))};
      table.cell_rows = static_cast<uint32_t>(std::clamp(rows.value_or(1), 1.f, 65534.f));
    } else if (name == "ul" || name == "ol" || name == "menu") {
      List list{.is_ordered = name == "ol"};
      const std::string_view type = token.attribute("type");
      if (type.size() == 1 && std::string_view("AIai").find(type) != std::string_view::npos)
        list.type = type;
      list.counter = item_number(token.attribute("start")).value_or(1);
      lists_.push_back(std::move(list));
    } else if (name == "li" && !is_hidden) {
      constexpr std::string_view bullets[] = {"•", "◦", "▪"};
      const size_t depth = lists_.empty() ? 0 : lists_.size() - 1;
      // The marker only waits here; open_paragraph() attaches it to the next paragraph. The
      // bullets repeat from the fourth level on.
      marker_ = bullets[depth % 3];
      if (!lists_.empty() && lists_.back().is_ordered) {
        // The items after it count on from there: 10 is followed by 11.
        if (auto value = item_number(token.attribute("value"))) lists_.back().counter = *value;
        marker_ = format_list_number(lists_.back().counter++, lists_.back().type);
      }
      marker_level_ = static_cast<uint8_t>(std::min<size_t>(depth, 255));
    }
    // A cell goes on the stack even when written as self-closing, since it has already been opened
    // in the table.
    if (!token.self_closing || name == "td" || name == "th") push(token);
  }

  void push(const Token& token) {
    Element element = top();
    const std::string& name = element.name = token.name;
    // Holds what this tag adds by itself, apart from the inherited style. Comparing it with an
    // empty RunStyle then shows whether the tag changes the look.
    RunStyle own;
    element.is_hidden |= hides(token);
    bool matters = element.is_hidden || is_any(name, blocks_of_html);
    if (name.size() == 2 && name[0] == 'h' && name[1] >= '1' && name[1] <= '6') {
      element.kind = ParagraphKind::Heading;
      // The levels h4 to h6 are treated as 3.
      element.level = static_cast<uint8_t>(std::min(name[1] - '0', 3));
    }
    // Bold body text even inside a heading, as this replaces the inherited kind.
    if (is_any(name, " dt legend caption summary "))
      element.kind = ParagraphKind::Body, own.bold = true;
    own.bold |= is_any(name, " b strong th ");
    own.italic = is_any(name, " i em var dfn cite blockquote figcaption ");
    own.underline = is_any(name, " u ins ");
    own.strike = is_any(name, " s strike del ");
    own.mono = is_any(name, " tt kbd code samp ");
    if (is_any(name, " pre listing textarea ")) element.is_preformatted = true;
    // At 255 the uint8_t would wrap to 0. open_paragraph() relies on each list adding one step.
    if (is_any(name, " dd ul ol menu blockquote ") && element.indent < 255) ++element.indent;
    if (name == "center") element.align = Align::Centre, element.is_aligned_by_attribute = true;
    // These say where a table stands, not its text.
    if (name == "table" && element.is_aligned_by_attribute) element.align.reset();
    if (name == "sup" || name == "sub") {
      element.height = name == "sup" ? Height::Raised : Height::Lowered;
      matters = true;
    }
    if (name == "a")
      if (std::string_view address = trimmed(token.attribute("href")); is_link_target(address))
        element.link = address, matters = true;

    const std::string weight = declaration(token, "font-weight"),
                      slant = declaration(token, "font-style"),
                      family = declaration(token, "font-family");
    std::string lines = declaration(token, "text-decoration");
    if (lines.empty()) lines = declaration(token, "text-decoration-line");
    // This finds "bolder" too. Of the numbers, "700" is bold and "500" is not; a word gives no
    // number and counts as 0.
    own.bold |= weight.find("bold") != weight.npos || number(weight).value_or(0) >= 600;
    own.italic |= slant.find("italic") != slant.npos || slant.find("oblique") != slant.npos;
    own.underline |= lines.find("underline") != lines.npos;
    own.strike |= lines.find("line-through") != lines.npos;
    own.mono |= family.find("mono") != family.npos || family.find("courier") != family.npos ||
                family.find("consolas") != family.npos;
    std::string align = declaration(token, "text-align");
    // The attribute is only asked when there is no text-align, so the style goes first.
    const bool by_attribute = align.empty() && name != "table";
    if (by_attribute) align = foundation::lower_case(token.attribute("align"));
    if (!align.empty()) {
      element.is_aligned_by_attribute = by_attribute;
      // Whatever is not known here, such as "start", is Left.
      element.align = align == "right" || align == "end"       ? Align::Right
                      : align == "center" || align == "middle" ? Align::Centre
                      : align == "justify"                     ? Align::Justified
                                                               : Align::Left;
      matters = true;
    }
    if (const std::string direction = foundation::lower_case(token.attribute("dir"));
        direction == "rtl" || direction == "ltr")
      element.leftwards = direction == "rtl", matters = true;
    matters |= own != RunStyle();
    RunStyle& style = element.style;
    style.bold |= own.bold, style.italic |= own.italic, style.underline |= own.underline;
    style.strike |= own.strike, style.mono |= own.mono;
    if (matters) elements_.push_back(std::move(element));
  }

  void end(std::string_view name) {
    if (name == "title") return void(in_title_ = false);
    if (name == "head") return void(in_head_ = false);
    if (name == "tr") end_row();
    if (name == "td" || name == "th") end_cell();
    if ((name == "ul" || name == "ol" || name == "menu") && !lists_.empty()) {
      end_paragraph();
      lists_.pop_back();
    }
    if (name == "thead" && !tables_.empty()) {
      end_row();
      tables_.back().in_head = false;
    }
    if (name == "table" && !tables_.empty()) {
      // The last cell must get its text while the table is still on the stack. The table must then
      // leave the stack before place(), which would otherwise put it into itself instead of the
      // cell around it.
      end_row();
      end_paragraph();
      OpenTable table = std::move(tables_.back());
      tables_.pop_back();
      // The minimum keeps resize() from ever adding elements.
      elements_.resize(std::min(elements_.size(), table.elements));
      drop_empty_columns(table.table);
      if (!table.table.rows.empty() && !table.is_hidden)
        place(std::make_shared<Table>(std::move(table.table)));
      return;
    }
    if (is_any(name, blocks_of_html)) end_paragraph();
    // An end tag inside a table closes no element outside it.
    const size_t floor = tables_.empty() ? 0 : tables_.back().elements;
    for (size_t i = elements_.size(); i-- > floor;)
      if (elements_[i].name == name) return elements_.resize(i);
  }

  void text(std::string_view text) {
    if (in_title_) return void(title_ += text);
    // Blank text between the tags of a head means nothing, but any other text ends a head that was
    // left open.
    if (in_head_ && trimmed(text).empty()) return;
    in_head_ = false;
    if (top().is_hidden) return;
    budget_.text(text.size(), top().link.size());
    // In a preformatted table, the blanks between cells would otherwise open a paragraph, for
    // which place() makes a cell in an open row.
    if (!tables_.empty() && !tables_.back().cell && trimmed(text).empty()) return;
    std::string plain;
    if (top().is_preformatted) {
      for (char c : text)
        if (c != '\r') plain += c;
    } else {
      for (char c : text)
        if (!std::isspace(static_cast<unsigned char>(c)))
          plain += c;
        else if (!plain.ends_with(' '))
          plain += ' ';
      // Blanks between two blocks must not open a paragraph, which would also use up a waiting
      // list marker.
      if (plain == " " && !paragraph_) return;
      // A space is dropped at the start of a paragraph and after a space or line break, so "one "
      // and " two" from separate tags give "one two".
      const bool begins = !paragraph_ || paragraph_->runs.empty() ||
                          paragraph_->runs.back().text.ends_with(' ') ||
                          paragraph_->runs.back().text.ends_with('\n');
      if (begins && plain.starts_with(' ')) plain.erase(0, 1);
    }
    if (plain.empty()) return;
    open_paragraph();
    push_run(*paragraph_, at_height(plain, top().height), top().style, top().link);
  }

  // Kind, level, alignment and indent come from the element that is on top when the first content
  // arrives, and stay fixed for the whole paragraph.
  void open_paragraph() {
    if (paragraph_) return;
    const Element& element = top();
    Paragraph paragraph{.kind = element.is_preformatted
                                    ? ParagraphKind::Preformatted
                                    : element.kind.value_or(ParagraphKind::Body),
                        .level = element.level,
                        .align = element.align.value_or(Align::Left),
                        .indent = element.indent,
                        .leftwards = element.leftwards};
    if (marker_) {
      // Each open list has added one step, which a marked paragraph gives back, as list_level
      // tells its depth. Two lists in a blockquote make an indent of 3, of which 1 remains.
      // Further paragraphs of the item have no marker and keep all 3.
      paragraph.indent -= std::min<size_t>(paragraph.indent, lists_.size());
      paragraph.marker = std::exchange(marker_, std::nullopt);
      paragraph.list_level = marker_level_;
    }
    paragraph_ = std::move(paragraph);
  }

  void end_paragraph() {
    if (!paragraph_) return;
    Paragraph paragraph = std::move(*paragraph_);
    // This must come before place(), which calls end_paragraph() again and would never return.
    paragraph_.reset();
    if (paragraph.kind == ParagraphKind::Preformatted) {
      // All line breaks at the end go, and runs that become empty with them, but only one at the
      // start: further blank lines there belong to the text.
      while (!paragraph.runs.empty() && paragraph.runs.back().text.ends_with('\n')) {
        paragraph.runs.back().text.pop_back();
        if (paragraph.runs.back().text.empty()) paragraph.runs.pop_back();
      }
      if (!paragraph.runs.empty() && paragraph.runs.front().text.starts_with('\n'))
        remove_front(paragraph, 1);
    } else {
      trim(paragraph);
    }
    // A list item without text still shows its marker once its paragraph was opened.
    if (!paragraph.runs.empty() || paragraph.marker) place(std::move(paragraph));
  }

  void place(Block block) {
    // Text gathered so far stands in front of the block.
    end_paragraph();
    budget_.block();
    if (tables_.empty()) return document_.blocks.push_back(std::move(block));
    OpenTable& table = tables_.back();
    // A block in a row but outside its cells gets a cell of its own.
    if (table.row && !table.cell) table.cell = TableCell();
    if (table.cell) return table.cell->blocks.push_back(std::move(block));
    // A caption, or what stands between the rows by mistake: in front of the table.
    OpenTable inner = std::move(tables_.back());
    // With the table off the stack for a moment, the block goes to whatever is around it. The
    // table itself follows only when it ends, and so comes after the block.
    tables_.pop_back();
    place(std::move(block));
    tables_.push_back(std::move(inner));
  }

  /// Rows and cells end without their end tags as well.
  void close_in_table(std::string_view names) {
    // Needs an open table, which both callers check. Closes the innermost match and all that is
    // inside it.
    for (size_t i = elements_.size(); i-- > tables_.back().elements;)
      if (is_any(elements_[i].name, names)) return elements_.resize(i);
  }
  void end_cell() {
    // Comes first, while the cell is still open, so that its last text lands in it.
    end_paragraph();
    if (tables_.empty()) return;
    close_in_table(" td th ");
    OpenTable& table = tables_.back();
    if (table.cell && table.row) {
      // Moves the column past cells from above before this cell is recorded there. If the first
      // cell of the row above has a rowspan of 2, the first cell here gets an empty one in front
      // and stands in column 1.
      pass_tall_cells(table);
      const uint16_t columns = table.cell->columns;
      if (table.cell_rows > 1) table.tall_cells[table.column] = {columns, table.cell_rows};
      table.row->cells.push_back(std::move(*table.cell));
      table.column += columns;
    }
    table.cell.reset();
    table.cell_rows = 1;
    budget_.block();
  }
  /// Where a cell of a row above reaches down, the row has an empty one.
  void pass_tall_cells(OpenTable& table) {
    // Repeated because several such cells may stand side by side. Only one that begins exactly at
    // this column is found.
    for (auto tall = table.tall_cells.find(table.column); tall != table.tall_cells.end();
         tall = table.tall_cells.find(table.column)) {
      table.row->cells.push_back({{}, tall->second.columns});
      table.column += tall->second.columns;
      budget_.block();
    }
  }
  void end_row() {
    end_cell();
    if (tables_.empty()) return;
    close_in_table(" tr ");
    OpenTable& table = tables_.back();
    // A hidden or empty row is not kept, yet it still counts below for the cells that reach down
    // through it.
    if (table.row && !table.row->cells.empty() && !table.is_row_hidden) {
      pass_tall_cells(table);
      table.row->is_header = table.in_head || table.all_headers;
      table.table.rows.push_back(std::move(*table.row));
    }
    // The row is unset when end_row() runs again, as at a tr that follows an end tag. Without this
    // check one row would be counted twice.
    if (table.row) {
      for (auto& [column, tall] : table.tall_cells) --tall.rows;
      std::erase_if(table.tall_cells, [](const auto& it) { return it.second.rows == 0; });
    }
    table.row.reset();
    table.column = 0;
  }

  void picture(const Token& token) {
    const std::string_view source = trimmed(token.attribute("src"));
    auto data = foundation::lower_case(source.substr(0, 5)) == "data:" ? from_address(source)
                                                                       : from_file(source);
    if (!data) return;
    Image image{data};
    std::string width = std::string(token.attribute("width")),
                height = std::string(token.attribute("height"));
    if (!number(width)) width = declaration(token, "width");
    if (!number(height)) height = declaration(token, "height");
    // Without a width the size stays unset, even if there is a height. A missing height follows
    // from the picture: a width of 200 for 400 by 300 dots with a dot_height of 1 gives 150, and
    // the size becomes 150 by 112.5.
    if (auto w = number(width)) {
      auto h = number(height);
      if (!h)
        if (auto facts = picture::read_facts(*data); facts && facts->width > 0)
          h = *w * facts->dot_height * static_cast<float>(facts->height) /
              static_cast<float>(facts->width);
      if (h) image.size = {*w * 0.75f, *h * 0.75f};
    }
    place(std::move(image));
  }

  std::shared_ptr<const std::string> from_address(std::string_view source) {
    const size_t comma = source.find(',');
    if (comma == source.npos || source.substr(0, comma).find("base64") == source.npos)
      return nullptr;
    std::string bytes;
    uint32_t bits = 0;
    int count = 0;
    for (char c : source.substr(comma + 1)) {
      constexpr std::string_view alphabet =
          "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
      if (std::isspace(static_cast<unsigned char>(c))) continue;
      if (c == '=') break;
      const size_t value = alphabet.find(c);
      if (value == alphabet.npos) return nullptr;
      bits = bits << 6 | static_cast<uint32_t>(value);
      // Each letter adds 6 bits, and count tells how many are not written yet. "TW" gives 19 and
      // 22, thus 12 bits with the value 1238; shifted right by 4 that is 77, an "M", and 4 bits
      // remain. Higher bits that were already written fall away in the cast.
      if ((count += 6) >= 8) bytes += static_cast<char>(bits >> (count -= 8));
    }
    budget_.picture(bytes.size());
    return std::make_shared<const std::string>(std::move(bytes));
  }

  /// Nothing is fetched from a network, and nothing from outside the page's folder.
  std::shared_ptr<const std::string> from_file(std::string_view source) {
    const std::string start = foundation::lower_case(source.substr(0, 7));
    if (source.empty() || start.starts_with("http:") || start.starts_with("https:") ||
        start.starts_with("//"))
      return nullptr;
    if (start == "file://") source.remove_prefix(7);
    // Cut off before the escapes are decoded, so that "%3F" can still put a question mark into the
    // name.
    source = source.substr(0, source.find_first_of("?#"));
    std::string name;
    for (size_t i = 0; i < source.size(); ++i) {
      unsigned value = 0;
      // Both digits must be read: "%20" becomes a space, while "%2g" stays as it is.
      if (source[i] == '%' && i + 2 < source.size() &&
          std::from_chars(source.data() + i + 1, source.data() + i + 3, value, 16).ptr ==
              source.data() + i + 3) {
        name += static_cast<char>(value);
        i += 2;
      } else {
        name += source[i];
      }
    }
    std::error_code error;
    const auto folder = std::filesystem::canonical(folder_, error);
    const auto linked = folder / name;
    // Asked before canonical(), which follows links and would hide that the file is one.
    if (error || std::filesystem::is_symlink(linked, error)) return nullptr;
    const auto file = std::filesystem::canonical(linked, error);
    // Paths are compared part by part, so "/a/bc/x.png" is not taken to be inside "/a/b". An
    // absolute name replaces the folder when joined and has to pass here too. If file_size()
    // fails, it returns the largest value, which is refused like a file above 52,428,800 bytes.
    if (error || !std::filesystem::is_regular_file(file, error) ||
        std::mismatch(folder.begin(), folder.end(), file.begin(), file.end()).first !=
            folder.end() ||
        std::filesystem::file_size(file, error) > uintmax_t{50} << 20)
      return nullptr;
    // A picture that the page shows many times is read and charged to the budget once, and its
    // bytes are shared. After a failed read the entry stays null, so the next use tries again.
    auto& known = pictures_[file];
    if (!known) {
      auto bytes = pdf::SourceBytes::read_file(file);
      if (!bytes) return nullptr;
      known = std::make_shared<const std::string>(bytes->view());
      budget_.picture(known->size());
    }
    return known;
  }

  std::filesystem::path folder_;
  Document document_;
  Budget budget_;
  bool in_head_ = false, in_title_ = false;
  std::string title_;
  std::vector<Element> elements_;
  std::vector<List> lists_;
  std::vector<OpenTable> tables_;
  std::optional<Paragraph> paragraph_;
  // Set by an li and taken by the next paragraph that opens.
  std::optional<std::string> marker_;
  uint8_t marker_level_ = 0;
  std::map<std::filesystem::path, std::shared_ptr<const std::string>> pictures_;
};

/// What the page says that it is written in.
std::string declared_encoding(std::string_view bytes) {
  // Only the first 4096 bytes are searched. Both charset="UTF-8" and a charset inside a content
  // attribute are found, as quotes in front are skipped and the name ends at the first other sign:
  // the result here is "utf-8".
  const std::string start = foundation::lower_case(bytes.substr(0, 4096));
  size_t at = start.find("charset=");
  if (at == start.npos) return "";
  at = start.find_first_not_of("\"'", at + 8);
  if (at == start.npos) return "";
  size_t end = at;
  while (end < start.size() && (std::isalnum(static_cast<unsigned char>(start[end])) ||
                                start[end] == '-' || start[end] == '_'))
    ++end;
  return start.substr(at, end - at);
}

}  // namespace

Result<Document, Failure> read_html(std::string_view bytes, const std::filesystem::path& folder) {
  const std::string page = decode_text(bytes, declared_encoding(bytes));
  Builder builder(folder);
  html::each_token(page, [&](const Token& token) { return builder.take(token); });
  // The loop ends in the same way for a finished page and a refused one, so the builder is asked
  // which it was.
  if (builder.is_too_large()) return Err(Failure::TooLarge);
  return builder.finish();
}

}  // namespace pdf_editor::convert
