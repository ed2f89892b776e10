/*
 * Turns Markdown into blocks with cmark-gfm. read_markdown takes front matter off, hides formulas
 * and expressions from the parser, builds a tree and lets a Reader walk it: block() makes the
 * nodes and phrasing() the items of a line, with HTML handed on to the HTML reader. The Reader
 * holds the text as it was given, so its source ranges count bytes of that text, while strings
 * from the tree have to go through written(). join_all comes last and merges neighbouring pieces
 * of text. Without the library the text becomes one paragraph.
 */
#include <cmark-gfm-core-extensions.h>
#include <cmark-gfm-extension_api.h>
#include <cmark-gfm.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>

#include "foundation/utf8.h"
#include "platform/late_library.h"
#include "ui_base/text/markdown_signs.h"
#include "ui_base/text/readers.h"

namespace ui_base::text {

using Kind = Node::Kind;

namespace {

const platform::LateLibrary& library() {
  static const platform::LateLibrary markdown("libcmark-gfm-extensions.so.0.29.0.gfm.6",
                                              "libcmark-gfm-extensions0.29.0.gfm.6");
  return markdown;
}
// Takes the type from the header's declaration and the function from the library loaded at run
// time, so read_markdown asks is_there() before it parses.
#define CMARK(name) library().function<decltype(name)>(#name)

struct FreeTree {
  // Frees the children along with the root; node pointers that a Reader holds are valid just as
  // long as the Tree.
  void operator()(cmark_node* node) const { CMARK(cmark_node_free)(node); }
};
using Tree = std::unique_ptr<cmark_node, FreeTree>;

Tree parse(std::string_view text) {
  // The static initializer registers the extensions once per process; before that
  // cmark_find_syntax_extension does not know their names.
  static const bool registered = (CMARK(cmark_gfm_core_extensions_ensure_registered)(), true);
  (void)registered;
  int flags = CMARK_OPT_DEFAULT | CMARK_OPT_FOOTNOTES | CMARK_OPT_VALIDATE_UTF8;
  cmark_parser* parser = CMARK(cmark_parser_new)(flags);
  for (const char* name : {"table", "strikethrough", "autolink", "tasklist"})
    if (auto* extension = CMARK(cmark_find_syntax_extension)(name))
      CMARK(cmark_parser_attach_syntax_extension)(parser, extension);
  CMARK(cmark_parser_feed)(parser, text.data(), text.size());
  Tree tree(CMARK(cmark_parser_finish)(parser));
  CMARK(cmark_parser_free)(parser);
  return tree;
}

/// Two prices in a sentence are no formula: then the signs between them mean what they always do.
bool is_formula(std::string_view text, const ReadOptions& options) {
  if (options.custom && (*options.custom)({"inline_formula", text, {}})) return true;
  Tree tree = parse(text);
  // "$5 and *not* $" holds emphasis and is no formula; "$a_b$" comes out as text alone and is one.
  cmark_node* paragraph = tree ? CMARK(cmark_node_first_child)(tree.get()) : nullptr;
  if (!paragraph || CMARK(cmark_node_next)(paragraph)) return false;
  for (cmark_node* it = CMARK(cmark_node_first_child)(paragraph); it;
       it = CMARK(cmark_node_next)(it))
    if (CMARK(cmark_node_get_type)(it) != CMARK_NODE_TEXT) return false;
  return true;
}

/// Names the two sides of a tag: "<b>" and "</b>".
struct Tag {
  std::string name;
  bool closes = false;
};
std::optional<Tag> read_tag(std::string_view html) {
  // A tag that closes itself has no other side. Attributes do not matter, as the name ends at the
  // first sign that is no letter or digit.
  if (html.size() < 3 || html.front() != '<' || html.back() != '>' || html.ends_with("/>"))
    return std::nullopt;
  html = html.substr(1, html.size() - 2);
  Tag tag;
  if (html.starts_with('/')) tag.closes = true, html.remove_prefix(1);
  for (unsigned char c : html) {
    if (!std::isalnum(c)) break;
    tag.name += static_cast<char>(std::tolower(c));
  }
  return tag.name.empty() ? std::nullopt : std::optional(tag);
}

class Reader {
 public:
  Reader(std::string_view source, const ReadOptions& options, size_t offset)
      : source_(source), options_(options), offset_(offset) {
    // `at` jumps to the line end and the loop steps behind it: "a\nb" gives 0 and 2. A text that
    // ends in a line end gets one more line, which begins at its size.
    for (size_t at = 0; at <= source.size(); ++at) {
      lines_.push_back(at);
      at = std::min(source.find('\n', at), source.size());
    }
  }

  Blocks blocks(cmark_node* parent) {
    Blocks all;
    // depth_ is shared with phrasing() and between_tags(); what lies deeper than kDeepest is left
    // out.
    if (depth_ == kDeepest) return all;
    ++depth_;
    for (cmark_node* it = first(parent); it; it = CMARK(cmark_node_next)(it))
      if (auto node = block(it)) all.push_back(std::move(*node));
    --depth_;
    return all;
  }

 private:
  static cmark_node* first(cmark_node* node) { return CMARK(cmark_node_first_child)(node); }
  static cmark_node* last(cmark_node* node) { return CMARK(cmark_node_last_child)(node); }
  static std::string literal(cmark_node* node) {
    return written(CMARK(cmark_node_get_literal)(node));
  }
  static std::string_view type_name(cmark_node* node) {
    return CMARK(cmark_node_get_type_string)(node);
  }

  std::optional<SourceRange> range(cmark_node* node) const {
    int line = CMARK(cmark_node_get_start_line)(node), end = CMARK(cmark_node_get_end_line)(node);
    // A node without usable lines gets no range; the checks also keep the indexes into lines_
    // valid.
    if (line < 1 || end < line || static_cast<size_t>(end) > lines_.size()) return std::nullopt;
    auto place = [&](int on_line, int column) {
      auto line = static_cast<size_t>(on_line);
      size_t at = lines_[line - 1] + static_cast<size_t>(column);
      // Clamped to the start of the next line, as the parsed text can be wider than source_: two
      // dollar signs became a fence of eight tildes.
      return std::min(at, line < lines_.size() ? lines_[line] : source_.size());
    };
    // The parser counts lines and columns from 1 and its end column is the last byte itself, so
    // the start loses 1 and the end does not. Columns 1 to 2 in the second line of "ab\ncd" give 3
    // to 5.
    size_t start = place(line, std::max(CMARK(cmark_node_get_start_column)(node) - 1, 0));
    size_t last = place(end, std::max(CMARK(cmark_node_get_end_column)(node), 0));
    return SourceRange{offset_ + start, offset_ + std::max(start, last)};
  }

  std::optional<Node> block(cmark_node* node) {
    Node result{.source = range(node)};
    // The custom reader is asked before the kind of node is looked at; a node it takes is not read
    // any further, nor are its children.
    if (options_.custom && read_custom(node, result)) return result;
    switch (CMARK(cmark_node_get_type)(node)) {
      case CMARK_NODE_BLOCK_QUOTE:
        result.kind = Kind::BlockQuote;
        result.children = blocks(node);
        find_element(result);
        return result;
      case CMARK_NODE_LIST:
        result.kind = Kind::List;
        result.is_ordered = CMARK(cmark_node_get_list_type)(node) == CMARK_ORDERED_LIST;
        result.first_number =
            static_cast<uint32_t>(std::max(CMARK(cmark_node_get_list_start)(node), 0));
        result.children = blocks(node);
        return result;
      case CMARK_NODE_ITEM:
        result.kind = Kind::ListItem;
        result.children = blocks(node);
        if (type_name(node) == "tasklist")
          read_task(node, result);
        else
          find_task(result);
        return result;
      case CMARK_NODE_CODE_BLOCK: {
        result.kind = Kind::CodeBlock;
        std::string info = written(CMARK(cmark_node_get_fence_info)(node));
        // with_fenced_formulas left "$$" as the info of its fences: such a block gets no name.
        // Otherwise the first word counts, "cpp" of "cpp numbers".
        if (info != kFormula) result.name = SharedString(info.substr(0, info.find(' ')));
        std::string code = literal(node);
        if (code.ends_with('\n')) code.pop_back();
        result.code = SharedString(code);
        return result;
      }
      case CMARK_NODE_HTML_BLOCK: {
        // Three ways: with mdx the words inside a component, without HTML reading the source
        // itself as words, else the blocks from read_html. In the last case a block that shows
        // nothing, such as a comment, leaves no node.
        if (options_.mdx) return component(literal(node), std::move(result));
        if (!options_.reads_html) {
          result.kind = Kind::Paragraph;
          result.content = {{.text = SharedString(literal(node))}};
          return result;
        }
        result.children = read_html(literal(node));
        return result.children.empty() ? std::nullopt : std::optional(std::move(result));
      }
      case CMARK_NODE_PARAGRAPH:
      case CMARK_NODE_FOOTNOTE_DEFINITION:
        if (is_formula(result) || (options_.mdx && is_expression(result))) return result;
        result.kind = Kind::Paragraph;
        // A footnote holds paragraphs, and the first one gives the content. With mdx, tags around
        // the whole paragraph are left out and what stands between them is read; phrasing(node)
        // would skip the pair along with its words.
        if (first(node) && CMARK(cmark_node_get_type)(first(node)) == CMARK_NODE_PARAGRAPH)
          result.content = phrasing(first(node));
        else if (options_.mdx && first(node) && closing(first(node)) == last(node))
          result.content = phrasing(CMARK(cmark_node_next)(first(node)), last(node));
        else
          result.content = phrasing(node);
        return result;
      case CMARK_NODE_HEADING:
        result.kind = Kind::Heading;
        result.level = static_cast<uint8_t>(CMARK(cmark_node_get_heading_level)(node));
        result.content = phrasing(node);
        return result;
      case CMARK_NODE_THEMATIC_BREAK:
        result.kind = Kind::ThematicBreak;
        return result;
      default:
        break;
    }
    if (type_name(node) == "table") return table(node, std::move(result));
    if (type_name(node) == "tasklist") {
      result.kind = Kind::ListItem;
      result.children = blocks(node);
      read_task(node, result);
      return result;
    }
    return std::nullopt;
  }

  void read_task(cmark_node* node, Node& item) const {
    item.checked = CMARK(cmark_gfm_extensions_get_tasklist_item_checked)(node);
    if (!item.source) return;
    // Ranges count from the start of the whole text, source_ from offset_. "- [x] a" gives open 2
    // and close 4, so the box spans 2 to 5, brackets included.
    std::string_view own = source_.substr(item.source->start - offset_);
    size_t open = own.find('['), close = own.find(']');
    if (open < close && close != own.npos)
      item.box = SourceRange{item.source->start + open, item.source->start + close + 1};
  }

  /// A task that is the first thing in another item is none to the parser.
  void find_task(Node& item) const {
    if (!item.source || item.children.empty() || item.children[0].content.empty()) return;
    InlineItem& first = item.children[0].content[0];
    // The words must begin with a box and a blank, "[ ] " or "[x] ", hence the four bytes that are
    // cut off at the end. A backslash before the bracket in the source makes it plain words.
    std::string_view text = first.text.view();
    std::string_view own = source_.substr(item.source->start - offset_);
    size_t open = own.find('[');
    if (text.size() < 4 || text[0] != '[' || text[2] != ']' || text[3] != ' ' ||
        std::string_view(" xX").find(text[1]) == text.npos || open == own.npos ||
        (open > 0 && own[open - 1] == '\\'))
      return;
    item.checked = text[1] != ' ';
    item.box = SourceRange{item.source->start + open, item.source->start + open + 3};
    first.text = SharedString(text.substr(4));
  }

  /// A line of its own between "$$" is one, too.
  bool is_formula(Node& node) const {
    if (!node.source) return false;
    std::string_view own =
        source_.substr(node.source->start - offset_, node.source->end - node.source->start);
    while (own.ends_with('\n')) own.remove_suffix(1);
    // The second "$$" has to be the one at the end: "$$a+b$$" becomes "a+b", while "$$a$$ and
    // $$b$$" stays a paragraph. Less than five bytes leave no room for a formula.
    if (own.size() < 5 || !own.starts_with(kFormula) || own.find(kFormula, 2) != own.size() - 2)
      return false;
    node.kind = Kind::CodeBlock;
    node.code = SharedString(own.substr(2, own.size() - 4));
    return true;
  }

  /// A value that stands by itself is shown as code.
  bool is_expression(Node& node) const {
    if (!node.source) return false;
    std::string_view own =
        source_.substr(node.source->start - offset_, node.source->end - node.source->start);
    // "{a}" is one, "{a} b" and "{a}{b}" are not, since the first brace must close at the very
    // end.
    if (!own.starts_with('{') || end_of_expression(own, 0) != own.size()) return false;
    node.kind = Kind::CodeBlock;
    node.name = "mdx";
    node.code = SharedString(own.substr(1, own.size() - 2));
    return true;
  }

  /// Of a component only the text inside shows.
  std::optional<Node> component(std::string_view whole, Node result) const {
    // From the first ">" to the last "</". A component that closes itself has no "</" and leaves
    // nothing, as does one whose words stand in nested blocks alone: the loop takes the content of
    // the top blocks, not their children.
    size_t start = whole.find('>'), end = whole.rfind("</");
    if (end == whole.npos || start > end) return std::nullopt;
    result.kind = Kind::Paragraph;
    for (Node& inner : read_markdown(whole.substr(start + 1, end - start - 1), options_))
      std::ranges::move(inner.content, std::back_inserter(result.content));
    return result.content.empty() ? std::nullopt : std::optional(std::move(result));
  }

  bool read_custom(cmark_node* node, Node& result) const {
    // Without a range there is no source to hand over. What goes out below is the source as given,
    // not as the parser saw it.
    if (!result.source) return false;
    std::string info;
    if (CMARK(cmark_node_get_type)(node) == CMARK_NODE_CODE_BLOCK)
      info = written(CMARK(cmark_node_get_fence_info)(node));
    auto [start, end] = *result.source;
    auto made =
        (*options_.custom)({type_name(node), source_.substr(start - offset_, end - start), info});
    if (!made) return false;
    result.kind = Kind::Custom;
    result.name = made->name, result.code = made->text, result.payload = made->payload;
    return true;
  }

  /// A quotation whose first line is "[!NOTE]" is what somebody draws under that name.
  void find_element(Node& quote) const {
    if (quote.children.empty() || quote.children.front().content.empty()) return;
    Node& paragraph = quote.children.front();
    std::string text = plain_text(paragraph.content);
    size_t end = text.find(']');
    if (!text.starts_with("[!") || end == text.npos) return;
    std::string name = text.substr(2, end - 2);
    // Names are looked up in capitals, so "[!note]" finds NOTE. An unknown name leaves the
    // quotation as it is, that line included.
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::toupper(c); });
    if (!options_.elements.contains(name)) return;
    quote.kind = Kind::Element;
    quote.name = SharedString(name);
    // The name's line goes; it may lie in several items.
    size_t drop = std::min(text.find_first_not_of(" \n", end + 1), text.size());
    // "[!NOTE]", " " and "Hello" give drop 8: the first item loses 7 bytes, the second 1, and the
    // third stays. Marks move by what their own item lost.
    for (InlineItem& item : paragraph.content) {
      size_t cut = std::min(drop, item.text.size());
      drop -= cut;
      item.text = SharedString(item.text.view().substr(cut));
      for (TextMark& mark : item.marks)
        mark.start -= std::min(cut, mark.start), mark.end -= std::min(cut, mark.end);
    }
    std::erase_if(paragraph.content, [](auto& it) { return it.text.empty() && !it.picture; });
    if (paragraph.content.empty()) quote.children.erase(quote.children.begin());
  }

  Node table(cmark_node* node, Node result) {
    result.kind = Kind::Table;
    // The array has one letter for each column, or 0 where no side was given; without an array no
    // aligns are stored.
    const uint8_t* aligns = CMARK(cmark_gfm_extensions_get_table_alignments)(node);
    for (uint16_t i = 0; aligns && i < CMARK(cmark_gfm_extensions_get_table_columns)(node); ++i)
      result.aligns.push_back(aligns[i] == 'c'   ? ColumnAlign::Center
                              : aligns[i] == 'r' ? ColumnAlign::Right
                              : aligns[i] == 'l' ? ColumnAlign::Left
                                                 : ColumnAlign::None);
    for (cmark_node* row = first(node); row; row = CMARK(cmark_node_next)(row)) {
      auto& cells = result.rows.emplace_back();
      for (cmark_node* cell = first(row); cell; cell = CMARK(cmark_node_next)(cell))
        cells.push_back(phrasing(cell));
    }
    return result;
  }

  // --- Between words -----------------------------------------------------------------------------

  InlineContent phrasing(cmark_node* parent) {
    if (depth_ == kDeepest) return {};
    ++depth_;
    InlineContent content = phrasing(first(parent), nullptr);
    --depth_;
    return content;
  }

  /// From `node` to its last sibling, or to `end`.
  InlineContent phrasing(cmark_node* node, cmark_node* end) {
    InlineContent all;
    auto append = [&](InlineContent more) { std::ranges::move(more, std::back_inserter(all)); };
    for (; node && node != end; node = CMARK(cmark_node_next)(node)) {
      switch (CMARK(cmark_node_get_type)(node)) {
        case CMARK_NODE_TEXT:
          all.push_back({.text = with_single_blanks(literal(node))});
          break;
        case CMARK_NODE_SOFTBREAK:
          if (!is_between_signs(node)) all.push_back({.text = " "});
          break;
        case CMARK_NODE_LINEBREAK:
          all.push_back({.text = "\n"});
          break;
        case CMARK_NODE_CODE: {
          InlineContent code = {{.text = SharedString(literal(node))}};
          mark_all(code, {.code = true});
          append(std::move(code));
          break;
        }
        case CMARK_NODE_EMPH:
          append(marked(node, {.italic = true}));
          break;
        case CMARK_NODE_STRONG:
          append(marked(node, {.bold = true}));
          break;
        case CMARK_NODE_LINK:
          append(marked(node, {.link = LinkTarget{
                                   SharedString(written(CMARK(cmark_node_get_url)(node))),
                                   SharedString(written(CMARK(cmark_node_get_title)(node)))}}));
          break;
        case CMARK_NODE_IMAGE:
          all.push_back(
              {.picture = InlinePicture{SharedString(written(CMARK(cmark_node_get_url)(node))),
                                        SharedString(plain_text(phrasing(node))),
                                        SharedString(written(CMARK(cmark_node_get_title)(node)))}});
          break;
        case CMARK_NODE_FOOTNOTE_REFERENCE: {
          InlineContent number = {{.text = SharedString("[" + literal(node) + "]")}};
          mark_all(number, {.italic = true});
          append(std::move(number));
          break;
        }
        case CMARK_NODE_HTML_INLINE:
          // For a pair `node` jumps to the closing tag, as between_tags has read what lies up to
          // there; with mdx the pair and its words are dropped. A single tag such as br is given
          // to the HTML reader, which makes a line end of it.
          if (options_.mdx)
            node = closing(node) ? closing(node) : node;  // components have no place in a line
          else if (!options_.reads_html)
            all.push_back({.text = SharedString(literal(node))});
          else if (cmark_node* close = closing(node))
            append(between_tags(node, close)), node = close;
          else
            append(read_inline_html(literal(node)));
          break;
        default:
          if (type_name(node) == "strikethrough") append(marked(node, {.strikethrough = true}));
      }
    }
    return all;
  }

  static SharedString with_single_blanks(std::string_view text) {
    std::string result;
    for (char c : text) {
      if (c == '\t') c = ' ';
      if (c != ' ' || !result.ends_with(' ')) result += c;
    }
    return SharedString(std::move(result));
  }

  /// Scripts that write no blanks between words need none where a line goes on.
  static bool is_between_signs(cmark_node* softbreak) {
    auto literal_at = [](cmark_node* it, auto inside) {
      while (it && CMARK(cmark_node_first_child)(it)) it = inside(it);
      return it ? literal(it) : std::string();
    };
    // Goes down to the leaf nearest to the break on either side, since the words there may stand
    // in emphasis or a link.
    const std::string before = literal_at(CMARK(cmark_node_previous)(softbreak),
                                          [](auto it) { return CMARK(cmark_node_last_child)(it); });
    const std::string after = literal_at(CMARK(cmark_node_next)(softbreak),
                                         [](auto it) { return CMARK(cmark_node_first_child)(it); });
    if (before.empty()) return false;
    const size_t last = foundation::character_start(before, before.size() - 1);
    return is_sign(std::string_view(before).substr(last)) && is_sign(after);
  }
  /// Chinese, Japanese and wide signs; Korean has blanks.
  static bool is_sign(std::string_view text) {
    if (text.empty()) return false;
    auto lead = static_cast<unsigned char>(text[0]);
    auto next = text.size() > 1 ? static_cast<unsigned char>(text[1]) : 0;
    // Two bytes of UTF-8 are enough to tell: U+4E2D is E4 B8 AD and counts, the Korean U+D55C is
    // ED 95 9C and does not. Korean syllables begin at EA B0, past the 0x93 asked for below.
    if (lead == 0xE2) return next >= 0xBA;                  // U+2E80 and on
    if (lead == 0xEF) return next >= 0xA4 && next <= 0xBF;  // U+F900 and on
    return (lead >= 0xE3 && lead <= 0xE9) || (lead == 0xEA && next <= 0x93) ||
           (lead == 0xF0 && next >= 0xA0);
  }

  InlineContent marked(cmark_node* node, const TextMark& look) {
    InlineContent content = phrasing(node);
    mark_all(content, look);
    return content;
  }

  /// The tag that ends what `node` begins, if both are simple ones.
  cmark_node* closing(cmark_node* node) {
    cmark_node* parent = CMARK(cmark_node_parent)(node);
    // The tags among one parent's children are paired on the first question; later ones are
    // answered from closing_.
    if (paired_.insert(parent).second) pair_tags(parent);
    auto found = closing_.find(node);
    return found == closing_.end() ? nullptr : found->second;
  }
  void pair_tags(cmark_node* parent) {
    std::map<std::string, std::vector<cmark_node*>> open;
    for (cmark_node* it = first(parent); it; it = CMARK(cmark_node_next)(it)) {
      if (CMARK(cmark_node_get_type)(it) != CMARK_NODE_HTML_INLINE) continue;
      auto tag = read_tag(literal(it));
      if (!tag) continue;
      // One stack per name: an end takes the latest tag still open, so of two nested bold pairs
      // the inner ones meet first. A tag without its other side stays out of closing_.
      auto& same = open[tag->name];
      if (!tag->closes) {
        same.push_back(it);
      } else if (!same.empty()) {
        closing_[same.back()] = it;
        same.pop_back();
      }
    }
  }

  InlineContent between_tags(cmark_node* open, cmark_node* close) {
    if (depth_ == kDeepest) return {};
    ++depth_;
    InlineContent content = phrasing(CMARK(cmark_node_next)(open), close);
    --depth_;
    // What the tags do to a letter, they do to all that stands between them.
    std::string sample = literal(open) + "x" + literal(close);
    // The sample for a bold pair gives the item "x" with one bold mark, which mark_all stretches
    // over each item of the content. Tags that change no look give no marks, and neither does a
    // missing HTML library.
    for (const InlineItem& item : read_inline_html(sample))
      for (const TextMark& mark : item.marks) mark_all(content, mark);
    return content;
  }

  /// Nobody nests so deep on purpose.
  static constexpr int kDeepest = 100;
  int depth_ = 0;
  std::string_view source_;
  const ReadOptions& options_;
  size_t offset_;
  std::vector<size_t> lines_;  ///< where each begins
  std::unordered_map<cmark_node*, cmark_node*> closing_;
  std::set<cmark_node*> paired_;  ///< whose tags are in `closing_`
};

/// One item for all text between pictures: it is shaped and selected as a whole.
void join(InlineContent& content) {
  InlineContent joined;
  for (InlineItem& item : content) {
    if (item.picture || joined.empty() || joined.back().picture) {
      joined.push_back(std::move(item));
      continue;
    }
    InlineItem& last = joined.back();
    size_t shift = last.text.size();
    for (TextMark mark : item.marks) {
      mark.start += shift, mark.end += shift;
      // Neighbours that look the same are one.
      TextMark longer = mark;
      // Takes over the places of the last mark so that == compares the looks alone. Two bold items
      // "a" and "b", each marked 0 to 1, become one text with a single mark from 0 to 2.
      if (!last.marks.empty())
        longer.start = last.marks.back().start, longer.end = last.marks.back().end;
      if (!last.marks.empty() && longer == last.marks.back() && last.marks.back().end == mark.start)
        last.marks.back().end = mark.end;
      else
        last.marks.push_back(mark);
    }
    last.text = SharedString(last.text.str() + item.text.str());
  }
  content = std::move(joined);
}

void join_all(Blocks& blocks) {
  for (Node& node : blocks) {
    join(node.content);
    for (auto& row : node.rows)
      for (InlineContent& cell : row) join(cell);
    join_all(node.children);
  }
}

}  // namespace

void mark_all(InlineContent& content, const TextMark& look) {
  for (InlineItem& item : content) {
    // A picture has no text to mark, so of a look it takes just the link.
    if (item.picture && look.link) item.picture->link = look.link;
    if (item.text.empty()) continue;
    TextMark mark = look;
    mark.start = 0, mark.end = item.text.size();
    // Callers mark from the inside out, so an insert at the front leaves the outer look before the
    // inner ones.
    item.marks.insert(item.marks.begin(), std::move(mark));
  }
}

/// What stands between two lines of "---" or "+++" at the very start.
static std::optional<Node> read_front_matter(std::string_view text) {
  std::string_view fence = text.substr(0, 3);
  if ((fence != "---" && fence != "+++") || trimmed_line(text, 0) != fence) return std::nullopt;
  size_t first = text.find('\n');
  // `at` is the line end before the line under test. For "---\na: 1\n---\n" it stops at 8: the
  // code is 4 to 8 and the range 0 to 12, without the last line end. When the second fence follows
  // at once, min() makes the length 0.
  for (size_t at = first; at != text.npos; at = text.find('\n', at + 1)) {
    if (trimmed_line(text, at + 1) != fence) continue;
    size_t end = std::min(text.find('\n', at + 1), text.size());
    return Node{.kind = Kind::CodeBlock,
                .source = SourceRange{0, end},
                .name = fence == "---" ? SharedString("yml") : SharedString("toml"),
                .code = SharedString(text.substr(first + 1, at - std::min(at, first + 1)))};
  }
  return std::nullopt;
}

Blocks read_markdown(std::string_view text, const ReadOptions& options, size_t offset) {
  if (options.front_matter && offset == 0)
    if (auto facts = read_front_matter(text)) {
      // The rest is read with its real offset, so that its ranges fit the whole text; as that is
      // not 0, front matter is not looked for again.
      size_t end = facts->source->end;
      Blocks blocks = read_markdown(text.substr(end), options, end);
      blocks.insert(blocks.begin(), std::move(*facts));
      return blocks;
    }
  // The parser sees the altered text, the Reader below the given one; the lines match in both,
  // which range() relies on.
  Tree tree;
  if (library().is_there())
    tree = parse(
        with_kept_signs(with_fenced_formulas(text), options.mdx,
                        [&](std::string_view formula) { return is_formula(formula, options); }));
  Blocks blocks;
  // Without a tree the text still shows, unformatted; blanks alone give no block.
  if (tree)
    blocks = Reader(text, options, offset).blocks(tree.get());
  else if (text.find_first_not_of(" \t\r\n") != text.npos)
    blocks = {{.kind = Kind::Paragraph,
               .source = SourceRange{offset, offset + text.size()},
               .content = {{.text = SharedString(text)}}}};
  join_all(blocks);
  return blocks;
}

}  // namespace ui_base::text
