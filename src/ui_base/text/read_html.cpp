/*
 * Turns HTML into blocks or inline content, by way of a tree from gumbo. with_tree thins out deep
 * nesting, parses, hands the root to a Reader and destroys the tree once the result is made. The
 * Reader sends block elements to a list of nodes and gathers loose words in pending_, which must
 * be flushed before a block is added, or the order of words and blocks would change. When the
 * library is not there, the results are empty.
 */
#include <gumbo.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstring>
#include <utility>

#include "foundation/lower_case.h"
#include "foundation/split.h"
#include "foundation/trim.h"
#include "framework/color.h"
#include "platform/late_library.h"
#include "ui_base/text/readers.h"

namespace ui_base::text {

using foundation::trimmed;
using Kind = Node::Kind;

namespace {

const platform::LateLibrary& library() {
  static const platform::LateLibrary html("libgumbo.so.1", "libgumbo1");
  return html;
}
#define GUMBO(name) library().function<decltype(name)>(#name)

bool is_any(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

std::string_view tag_name(const GumboNode* node) {
  const auto& element = node->v.element;
  if (element.tag != GUMBO_TAG_UNKNOWN) return GUMBO(gumbo_normalized_tagname)(element.tag);
  // Gumbo has no name for this tag, so it is cut from the source, in the case it was written in.
  // The view points into the text that with_tree holds.
  GumboStringPiece name = element.original_tag;
  GUMBO(gumbo_tag_from_original_text)(&name);
  return {name.data, name.length};
}

std::string_view attribute(const GumboNode* node, const char* name) {
  const GumboAttribute* found = GUMBO(gumbo_get_attribute)(&node->v.element.attributes, name);
  return found ? std::string_view(found->value) : std::string_view();
}

// Takes a document or an element; for a text node this would read the wrong member of the union.
std::span<GumboNode* const> children_of(const GumboNode* node) {
  const GumboVector& all =
      node->type == GUMBO_NODE_DOCUMENT ? node->v.document.children : node->v.element.children;
  return {reinterpret_cast<GumboNode**>(all.data), all.length};
}

/// "background-color" of "color: red; background-color: yellow".
std::string_view declaration(std::string_view style, std::string_view name) {
  for (std::string_view part : foundation::split(style, ';')) {
    size_t colon = part.find(':');
    if (colon != part.npos && trimmed(part.substr(0, colon)) == name)
      return trimmed(part.substr(colon + 1));
  }
  return {};
}

// The attribute wins over the style. "12pt" gives 12 * 96 / 72 = 16 pixels and "50%" gives 0.5 as
// a share; "12 px" gives nothing, because the blank becomes part of the unit.
std::optional<PictureSide> side_of(const GumboNode* node, const char* name) {
  std::string_view text = attribute(node, name);
  if (text.empty()) text = declaration(attribute(node, "style"), name);
  float value = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // The negated test also turns away NaN, which from_chars accepts.
  if (error != std::errc() || !(value > 0)) return std::nullopt;
  std::string_view unit(end, text.data() + text.size() - end);
  constexpr std::pair<std::string_view, float> units[] = {
      {"", 1}, {"px", 1}, {"pt", 96 / 72.f}, {"pc", 16}, {"mm", 96 / 25.4f}, {"cm", 96 / 2.54f}};
  if (unit == "%") return PictureSide{value / 100, true};
  for (auto [its_name, pixels] : units)
    if (unit == its_name) return PictureSide{value * pixels};
  return std::nullopt;
}

class Reader {
 public:
  Blocks blocks(const GumboNode* node) {
    Blocks all;
    read_children(node, all);
    flush(all);
    return all;
  }
  /// As a part of a line: what stands at its ends is meant.
  InlineContent inlines(const GumboNode* node) {
    InlineContent content;
    for (const GumboNode* child : children_of(node)) read_inline(child, content);
    return content;
  }

 private:
  void read_children(const GumboNode* node, Blocks& to) {
    for (const GumboNode* child : children_of(node)) read(child, to);
  }

  /// Words that stand between blocks are a paragraph.
  void flush(Blocks& to) {
    tidy(pending_);
    if (!pending_.empty()) to.push_back({.kind = Kind::Paragraph, .content = std::move(pending_)});
    // A moved vector may still hold something; the next paragraph has to start empty.
    pending_.clear();
  }

  void add(Node node, Blocks& to) {
    flush(to);
    to.push_back(std::move(node));
  }

  /// A page may nest as deep as it likes; nobody writes so deep on purpose.
  struct Depth {
    // read and read_inline share the count, and the destructor takes it back on their early
    // returns as well.
    explicit Depth(int& depth) : depth(depth) { ++depth; }
    ~Depth() { --depth; }
    int& depth;
  };

  void read(const GumboNode* node, Blocks& to) {
    Depth depth(depth_);
    if (depth_ > kDeepest) return;
    // Text joins pending_, so words and inline tags side by side end up in one paragraph.
    if (node->type != GUMBO_NODE_ELEMENT) return read_inline(node, pending_);
    std::string_view name = tag_name(node);
    if (is_any(name, {"style", "script", "title", "template"})) return;
    if (name.size() == 2 && name[0] == 'h' && name[1] >= '1' && name[1] <= '6') {
      flush(to);
      add({.kind = Kind::Heading,
           .content = content_of(node),
           .level = static_cast<uint8_t>(name[1] - '0')},
          to);
    } else if (is_any(name, {"ul", "ol", "blockquote", "li"})) {
      // Words before the block belong to `to`, words inside it to its children, yet both gather in
      // pending_: hence one flush before reading and one after.
      flush(to);
      Node block{.kind = name == "li"           ? Kind::ListItem
                         : name == "blockquote" ? Kind::BlockQuote
                                                : Kind::List,
                 .is_ordered = name == "ol"};
      read_children(node, block.children);
      // A list then loses what is no item, such as a paragraph made of stray words between two
      // items.
      flush(block.children);
      if (block.kind == Kind::List)
        std::erase_if(block.children, [](const Node& it) { return it.kind != Kind::ListItem; });
      to.push_back(std::move(block));
    } else if (name == "pre") {
      read_code(node, to);
    } else if (name == "table") {
      read_table(node, to);
    } else if (name == "hr") {
      add({.kind = Kind::ThematicBreak}, to);
    } else if (is_any(name,
                      {"html",    "body",     "head",       "address", "article", "aside",
                       "details", "summary",  "dialog",     "div",     "dl",      "dt",
                       "dd",      "fieldset", "figcaption", "figure",  "footer",  "form",
                       "header",  "main",     "nav",        "p",       "section", "center"})) {
      // The element itself leaves no node: its children go into the same list, and the two flushes
      // keep its words apart from those of its neighbours.
      flush(to);
      read_children(node, to);
      flush(to);
    } else {
      read_inline(node, pending_);
    }
  }

  InlineContent content_of(const GumboNode* node) {
    InlineContent content;
    for (const GumboNode* child : children_of(node)) read_inline(child, content);
    tidy(content);
    return content;
  }

  void read_code(const GumboNode* node, Blocks& to) {
    // add_text and read_inline look at keeps_blanks_, so it is set just while the children are
    // read and then put back.
    bool was_code = std::exchange(keeps_blanks_, true);
    InlineContent content;
    for (const GumboNode* child : children_of(node)) read_inline(child, content);
    keeps_blanks_ = was_code;
    std::string code = plain_text(content);
    if (code.ends_with('\n')) code.pop_back();
    if (code.empty()) return;
    std::string_view language = language_of(attribute(node, "class"));
    // The class may stand on an element inside instead; the first child that names a language
    // wins.
    for (const GumboNode* child : children_of(node))
      if (language.empty() && child->type == GUMBO_NODE_ELEMENT)
        language = language_of(attribute(child, "class"));
    add({.kind = Kind::CodeBlock, .name = SharedString(language), .code = SharedString(code)}, to);
  }

  // "hljs language-cpp wide" gives "cpp". The byte before must be a blank or the start, so that
  // "mylang-x" does not count.
  static std::string_view language_of(std::string_view classes) {
    for (std::string_view start : {"language-", "lang-"})
      for (size_t at = classes.find(start); at != classes.npos; at = classes.find(start, at + 1))
        if (at == 0 || classes[at - 1] == ' ') {
          classes.remove_prefix(at + start.size());
          return classes.substr(0, classes.find(' '));
        }
    return {};
  }

  void read_table(const GumboNode* node, Blocks& to) {
    flush(to);
    Node table{.kind = Kind::Table};
    // The lambda gets itself as a parameter in order to descend into the row groups. Other
    // children, such as a caption, are passed over, and a row without cells leaves nothing.
    auto read_rows = [&](const GumboNode* parent, auto& again) -> void {
      for (const GumboNode* row : children_of(parent)) {
        if (row->type != GUMBO_NODE_ELEMENT) continue;
        if (is_any(tag_name(row), {"thead", "tbody", "tfoot"})) again(row, again);
        if (tag_name(row) != "tr") continue;
        std::vector<InlineContent> cells;
        for (const GumboNode* cell : children_of(row))
          if (cell->type == GUMBO_NODE_ELEMENT && is_any(tag_name(cell), {"td", "th"}))
            cells.push_back(content_of(cell));
        if (!cells.empty()) table.rows.push_back(std::move(cells));
      }
    };
    read_rows(node, read_rows);
    if (!table.rows.empty()) to.push_back(std::move(table));
  }

  void read_inline(const GumboNode* node, InlineContent& to) {
    Depth depth(depth_);
    if (depth_ > kDeepest) return;
    if (is_any_text(node)) return add_text(node->v.text.text, to);
    if (node->type != GUMBO_NODE_ELEMENT) return;
    std::string_view name = tag_name(node);
    if (is_any(name, {"style", "script", "template"})) return;
    if (name == "br") return to.push_back({.text = "\n"});
    if (name == "img") {
      if (attribute(node, "src").empty()) return;
      return to.push_back(
          {.picture = InlinePicture{.source = SharedString(attribute(node, "src")),
                                    .description = SharedString(attribute(node, "alt")),
                                    .title = SharedString(attribute(node, "title")),
                                    .width = side_of(node, "width"),
                                    .height = side_of(node, "height")}});
    }
    InlineContent inside;
    // Children come first, so that the mark of this element covers their text and mark_all puts it
    // in front of their own marks.
    for (const GumboNode* child : children_of(node)) read_inline(child, inside);
    TextMark look{.bold = is_any(name, {"b", "strong"}),
                  .italic = is_any(name, {"i", "em"}),
                  .strikethrough = is_any(name, {"s", "del", "strike"}),
                  .underline = name == "u",
                  .code = name == "code"};
    if (name == "a")
      look.link =
          LinkTarget{SharedString(attribute(node, "href")), SharedString(attribute(node, "title"))};
    if (name == "mark") {
      // A color attribute comes before the style, and kMarker is used when neither can be read.
      look.highlight = read_color(attribute(node, "color"));
      if (!look.highlight)
        look.highlight = read_color(declaration(attribute(node, "style"), "background-color"));
      if (!look.highlight) look.highlight = kMarker;
    }
    if (look != TextMark()) mark_all(inside, look);
    const bool is_block =
        !keeps_blanks_ && is_any(name, {"p", "div", "li", "dt", "dd", "tr", "pre", "blockquote",
                                        "h1", "h2", "h3", "h4", "h5", "h6"});
    // Two such elements in a cell with "a" and "b" give "a", "\n", "b", "\n"; tidy takes the last
    // one away.
    if (is_block) end_line(to);
    std::ranges::move(inside, std::back_inserter(to));
    if (is_block) end_line(to);
  }

  /// Paragraphs in a cell of a table stand below each other.
  static void end_line(InlineContent& content) {
    while (!content.empty() && content.back().text == " ") content.pop_back();
    if (!content.empty() && !content.back().text.view().ends_with('\n'))
      content.push_back({.text = "\n"});
  }

  static bool is_any_text(const GumboNode* node) {
    return node->type == GUMBO_NODE_TEXT || node->type == GUMBO_NODE_WHITESPACE ||
           node->type == GUMBO_NODE_CDATA;
  }

  void add_text(std::string_view text, InlineContent& to) const {
    std::string shown;
    for (char c : text) {
      // strchr also finds the zero at the end of its list, so c != 0 has to be asked separately.
      // "a \n b" becomes "a b".
      bool is_blank = !keeps_blanks_ && std::strchr(" \t\r\n\f", c) && c != 0;
      if (!is_blank)
        shown += c;
      else if (!shown.ends_with(' '))
        shown += ' ';
    }
    if (!shown.empty()) to.push_back({.text = SharedString(shown)});
  }

  /// Blanks at the ends of lines, and doubled ones where tags meet, are not meant.
  static void tidy(InlineContent& content) {
    auto cut = [](InlineItem& item, size_t start, size_t end) {
      item.text = SharedString(item.text.view().substr(start, end - start));
      for (TextMark& mark : item.marks) {
        // The inner min keeps the subtraction from going below zero: after a cut of 1, a mark from
        // 0 to 5 covers 0 to 4.
        mark.start = std::min(mark.start - std::min(mark.start, start), item.text.size());
        mark.end = std::min(mark.end - std::min(mark.end, start), item.text.size());
      }
      std::erase_if(item.marks, [](const TextMark& it) { return it.start >= it.end; });
    };
    // Starts true, so a blank at the very beginning goes. Cutting one byte is enough, as add_text
    // has made one blank of each run.
    bool after_blank = true;
    for (InlineItem& item : content) {
      if (item.picture) {
        after_blank = false;
        continue;
      }
      std::string_view text = item.text.view();
      if (after_blank && text.starts_with(' ')) cut(item, 1, text.size());
      // An item that the cut left empty does not change after_blank; the next one is judged by
      // what stood before.
      if (!item.text.empty()) after_blank = item.text.view().ends_with(' ') || item.text == "\n";
    }
    auto is_gone = [](const InlineItem& it) { return it.text.empty() && !it.picture; };
    std::erase_if(content, is_gone);
    // Several items at the end may be blank: each emptied one goes, until a picture or some text
    // is last.
    while (!content.empty() && !content.back().picture) {
      std::string_view text = content.back().text.view();
      size_t end = text.find_last_not_of(" \n");
      cut(content.back(), 0, end == text.npos ? 0 : end + 1);
      if (!is_gone(content.back())) break;
      content.pop_back();
    }
  }

  static constexpr int kDeepest = 300;
  InlineContent pending_;
  bool keeps_blanks_ = false;
  int depth_ = 0;
};

/// Without the tags that open inside so many others: the parser looks through all of these for each
/// new one, which takes minutes for some ten thousand.
std::string without_deepest_tags(std::string_view text) {
  constexpr int deepest = 1000;
  // These have no end tag or may go without it, so counting them would let the depth grow though
  // nothing nests.
  constexpr std::string_view never_nested =
      " area base br col dd dt embed hr img input li link meta option p param source td th tr wbr ";
  std::string kept;
  int depth = 0;
  while (!text.empty()) {
    const size_t tag = std::min(text.find('<'), text.size());
    kept += text.substr(0, tag);
    text.remove_prefix(tag);
    // Without a ">" the rest of the text counts as the tag. For an empty rest size() - 1 wraps
    // around, the + 1 brings it back to 0 and the loop ends.
    const std::string_view whole = text.substr(0, std::min(text.find('>'), text.size() - 1) + 1);
    if (whole.empty()) break;
    text.remove_prefix(whole.size());
    // The search begins at 2, so the slash of a closing tag stays in the name and can be
    // recognized.
    std::string_view name = whole.substr(1, whole.find_first_of(" \t\r\n/>", 2) - 1);
    const bool ends = name.starts_with('/');
    if (ends) name.remove_prefix(1);
    if (!name.empty() && std::isalpha(static_cast<unsigned char>(name.front())) &&
        !whole.ends_with("/>") &&
        never_nested.find(" " + foundation::lower_case(name) + " ") == text.npos) {
      // The depth goes on counting in dropped tags. The tag that opens level 1001 is dropped at
      // depth 1000 and its end at depth 1001, so the pairs left over still match; the words
      // between them stay.
      const bool is_too_deep = ends ? depth > deepest : depth >= deepest;
      depth = std::max(depth + (ends ? -1 : 1), 0);
      if (is_too_deep) continue;
    }
    kept += whole;
  }
  return kept;
}

// `f` has to return something that does not point into the tree, which is gone at the end. `text`
// must outlive the tree, since the nodes of gumbo point into it.
template <class F>
auto with_tree(std::string_view given, F f) {
  decltype(f(static_cast<const GumboNode*>(nullptr))) result;
  if (!library().is_there()) return result;
  const std::string text = without_deepest_tags(given);
  GumboOptions options = *static_cast<const GumboOptions*>(library().data("kGumboDefaultOptions"));
  options.max_errors = 0;
  GumboOutput* tree = GUMBO(gumbo_parse_with_options)(&options, text.data(), text.size());
  result = f(tree->root);
  GUMBO(gumbo_destroy_output)(&options, tree);
  return result;
}

}  // namespace

Blocks read_html(std::string_view text) {
  return with_tree(text, [](const GumboNode* root) { return Reader().blocks(root); });
}

InlineContent read_inline_html(std::string_view text) {
  return with_tree(text, [](const GumboNode* root) { return Reader().inlines(root); });
}

std::optional<Hsla> read_color(std::string_view text) {
  constexpr std::pair<std::string_view, Hsla> names[] = {
      {"blue", {0.60338682f, 0.91219515f, 0.5980392f, 1}},
      {"black", {0, 0, 0, 1}},
      {"white", {0, 0, 1, 1}},
      {"yellow", {0.13318777f, 0.95815897f, 0.53137255f, 1}}};
  std::string name = foundation::lower_case(trimmed(text));
  for (const auto& [known, color] : names)
    if (name == known) return color;
  // Other names and forms such as rgb(...) are not read and give nothing.
  if (!name.starts_with('#')) return std::nullopt;
  return framework::parse_color(name);
}

}  // namespace ui_base::text
