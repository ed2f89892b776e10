/*
 * Turns trees of blocks and styled text into plain text or Markdown, and cuts wanted parts out of
 * them. For Markdown, to_markdown recurses through the blocks, while segments_of splits inline
 * content into stretches of one look, which write nests into signs. Offsets are bytes; as_words
 * and cut_out both take a picture's length from words_of, so an offset in the joined text means
 * the same place to both.
 */
#include "ui_base/text/document.h"

#include <fmt/format.h>

#include <algorithm>

namespace ui_base::text {

using Kind = Node::Kind;

namespace {

void trim_line_feeds(std::string& text) {
  while (text.ends_with('\n')) text.pop_back();
}

std::vector<std::string_view> lines_of(std::string_view text) {
  std::vector<std::string_view> lines;
  while (true) {
    size_t end = text.find('\n');
    lines.push_back(text.substr(0, end));
    if (end == text.npos) return lines;
    text.remove_prefix(end + 1);
  }
}

std::string prefixed(std::string text, std::string_view first, std::string_view others) {
  // Line feeds at the end would leave lines that hold only a prefix. Empty text still gives one
  // line, so an empty list item keeps its marker.
  trim_line_feeds(text);
  std::string result;
  for (std::string_view line : lines_of(text))
    result += fmt::format("{}{}\n", result.empty() ? first : others, line);
  return result;
}

/// A mark as a pair of signs around the text; one that is a plain flag.
struct Sign {
  bool TextMark::*flag;
  const char *open, *close;
};
// The order decides which sign lies outside when runs are equally long, as write takes a later one
// only if its run is longer. Bold and code over the same words thus put the code sign inside.
constexpr Sign kSigns[] = {{&TextMark::underline, "<u>", "</u>"},
                           {&TextMark::strikethrough, "~~", "~~"},
                           {&TextMark::bold, "**", "**"},
                           {&TextMark::italic, "*", "*"},
                           {&TextMark::code, "`", "`"}};

/// Text with all marks that hold for it.
struct Segment {
  std::string text;
  TextMark look;  ///< its range is not used
};

std::vector<Segment> segments_of(const InlineContent& content) {
  std::vector<Segment> segments;
  for (const InlineItem& item : content) {
    if (const auto& picture = item.picture) {
      std::string title =
          picture->title.empty() ? "" : fmt::format(" \"{}\"", picture->title.view());
      segments.push_back(
          {fmt::format("![{}]({}{})", picture->description.view(), picture->source.view(), title),
           {.link = picture->link}});
      continue;
    }
    // Cutting at both ends of each mark means that no mark starts or stops within a segment. Ten
    // bytes with bold over 0 to 6 and italic over 4 to 10 give the cuts 0, 4, 6, 10: bold, both,
    // italic.
    std::vector<size_t> cuts = {0, item.text.size()};
    for (const TextMark& mark : item.marks) cuts.insert(cuts.end(), {mark.start, mark.end});
    std::ranges::sort(cuts);
    for (size_t i = 1; i < cuts.size(); ++i) {
      if (cuts[i - 1] == cuts[i]) continue;
      Segment segment{std::string(item.text.view().substr(cuts[i - 1], cuts[i] - cuts[i - 1])), {}};
      for (const TextMark& mark : item.marks) {
        if (mark.start > cuts[i - 1] || mark.end < cuts[i]) continue;
        // Flags of overlapping marks add up, while of several links or highlights the last one in
        // the list holds.
        for (const Sign& sign : kSigns) segment.look.*sign.flag |= mark.*sign.flag;
        if (mark.link) segment.look.link = mark.link;
        if (mark.highlight) segment.look.highlight = mark.highlight;
      }
      segments.push_back(std::move(segment));
    }
  }
  return segments;
}

// Takes the mark that runs on longest from the front, clears it from that run and writes the run
// again between its signs, so each deeper call has one mark less to place. With segments that are
// bold, both and italic, bold encloses the first two, with italic inside, and a second italic pair
// follows.
std::string write(std::span<Segment> segments) {
  std::string result;
  while (!segments.empty()) {
    // The mark that goes on longest lies outside.
    size_t longest = 0;
    const Sign* sign = nullptr;
    bool is_highlight = false;
    auto run_of = [&](auto has) {
      return static_cast<size_t>(std::ranges::find_if_not(segments, has) - segments.begin());
    };
    // A copy, because the run's links are reset below before the address is written.
    const auto link = segments.front().look.link;
    if (link) longest = run_of([&](const Segment& it) { return it.look.link == link; });
    if (const auto color = segments.front().look.highlight)
      if (size_t run = run_of([&](const Segment& it) { return it.look.highlight == color; });
          run > longest)
        longest = run, is_highlight = true;
    for (const Sign& it : kSigns)
      if (size_t run = run_of([&](const Segment& part) { return part.look.*it.flag; });
          run > longest)
        longest = run, sign = &it;
    if (longest == 0) {
      result += segments.front().text;
      segments = segments.subspan(1);
      continue;
    }
    auto run = segments.first(longest);
    // A sign with a longer run may have replaced a highlight while is_highlight stayed true, so
    // the sign is asked first.
    for (Segment& part : run) {
      if (sign)
        part.look.*sign->flag = false;
      else if (is_highlight)
        part.look.highlight.reset();
      else
        part.look.link.reset();
    }
    std::string inner = write(run);
    if (sign) {
      result += sign->open + inner + sign->close;
    } else if (is_highlight) {
      result += "==" + inner + "==";
    } else {
      std::string title = link->title.empty() ? "" : fmt::format(" \"{}\"", link->title.view());
      result += fmt::format("[{}]({}{})", inner, link->url.view(), title);
    }
    segments = segments.subspan(longest);
  }
  return result;
}

std::string write_table(const Node& table) {
  std::string text;
  for (size_t row = 0; row < table.rows.size(); ++row) {
    text += "|";
    for (const InlineContent& cell : table.rows[row]) {
      std::string words = to_markdown(cell);
      std::ranges::replace(words, '\n', ' ');
      // Stepping by 2 passes the new backslash and the bar; a shorter step would find the same bar
      // again without end.
      for (size_t bar = 0; (bar = words.find('|', bar)) != words.npos; bar += 2)
        words.insert(bar, "\\");
      text += " " + words + " |";
    }
    text += "\n";
    if (row > 0) continue;
    text += "|";
    for (size_t column = 0; column < table.rows[0].size(); ++column) {
      ColumnAlign align = column < table.aligns.size() ? table.aligns[column] : ColumnAlign::None;
      text += align == ColumnAlign::Center  ? " :-: |"
              : align == ColumnAlign::Right ? " --: |"
                                            : " :-- |";
    }
    text += "\n";
  }
  return text;
}

std::string write_list(const Node& list) {
  std::string text;
  uint32_t number = list.first_number;
  for (const Node& item : list.children) {
    std::string marker = list.is_ordered ? fmt::format("{}. ", number) : "- ";
    // Stays at the largest number instead of wrapping to 0.
    if (number < UINT32_MAX) ++number;
    // Measured before the checkbox is added, because further lines of the item line up behind the
    // marker alone: four blanks for "10. ".
    std::string indent(marker.size(), ' ');
    if (item.checked) marker += *item.checked ? "[x] " : "[ ] ";
    std::string inner;
    for (const Node& child : item.children) inner += to_markdown(child);
    text += prefixed(std::move(inner), marker, indent);
  }
  return text;
}

}  // namespace

bool Node::is_blank() const {
  if (kind == Kind::Group) return std::ranges::all_of(children, &Node::is_blank);
  if (kind != Kind::Paragraph) return false;
  return std::ranges::all_of(content, [](const InlineItem& item) {
    return !item.picture && item.text.view().find_first_not_of(" \t\r\n") == std::string_view::npos;
  });
}

std::string plain_text(const InlineContent& content) {
  std::string text;
  // Leaves out picture descriptions, so offsets in this text can differ from those in as_words.
  for (const InlineItem& item : content) text += item.text.view();
  return text;
}

// Needs start < text.size() and moves on by at least one byte, on which loops over words rely.
// Blanks and one line feed go with the word before them: from 0, "ab  cd" gives 4 and "ab\ncd"
// gives 3.
size_t end_of_word(std::string_view text, size_t start) {
  // U+3000 to U+9FFF: three bytes each.
  auto is_sign = [&](size_t at) {
    auto lead = static_cast<unsigned char>(text[at]);
    return lead >= 0xE3 && lead <= 0xE9;
  };
  size_t at = start;
  if (is_sign(at))
    at = std::min(at + 3, text.size());
  else
    while (at < text.size() && text[at] != ' ' && text[at] != '\n' && !is_sign(at)) ++at;
  while (at < text.size() && text[at] == ' ') ++at;
  return at < text.size() && text[at] == '\n' ? at + 1 : at;
}

SharedString words_of(const InlineItem& item) {
  if (!item.picture) return item.text;
  // A picture needs at least one byte; with a length of 0, cut_out could not select it.
  return item.picture->description.empty() ? SharedString(" ") : item.picture->description;
}

InlineItem as_words(const InlineContent& content) {
  if (content.size() == 1 && !content[0].picture) return content[0];
  std::string text;
  InlineItem all;
  for (const InlineItem& item : content) {
    SharedString words = words_of(item);
    for (TextMark mark : item.marks) {
      // Marks count from their own item, so they move by the text gathered so far; text may grow
      // only afterwards.
      mark.start += text.size(), mark.end += text.size();
      all.marks.push_back(std::move(mark));
    }
    if (item.picture && item.picture->link)
      all.marks.push_back(
          {.start = text.size(), .end = text.size() + words.size(), .link = item.picture->link});
    text += words.view();
  }
  all.text = SharedString(std::move(text));
  return all;
}

static InlineContent cut_out(const InlineContent& content, std::pair<size_t, size_t> part) {
  InlineContent left;
  size_t at = 0;
  for (const InlineItem& item : content) {
    size_t length = words_of(item).size();
    // With items of 6 and 5 bytes, the part 4 to 8 takes bytes 4 to 6 of the first and 0 to 2 of
    // the second. A picture touched by one byte stays whole.
    size_t start = std::max(part.first, at), end = std::min(part.second, at + length);
    if (start < end) {
      InlineItem cut = item;
      start -= at, end -= at;
      if (!item.picture) cut.text = SharedString(item.text.view().substr(start, end - start));
      for (TextMark& mark : cut.marks) {
        // A mark over 3 to 5 in a cut from 4 to 6 becomes 0 to 1; one outside the cut becomes
        // empty, which segments_of passes over.
        mark.start = std::clamp(mark.start, start, end) - start;
        mark.end = std::clamp(mark.end, start, end) - start;
      }
      left.push_back(std::move(cut));
    }
    at += length;
  }
  return left;
}

// The kind does not count: a thematic break without content is nothing too, and cut_out drops it
// by the same test.
static bool is_nothing(const Node& node) {
  return node.content.empty() && node.children.empty() && node.code.empty() && node.rows.empty();
}

static Node cut_out(const Node& node, const PartOf& part) {
  Node left = node;
  // Asks about node, not about its copy, whose contents have other addresses.
  left.content = cut_out(node.content, part(&node.content));
  left.children = cut_out(node.children, part);
  if (node.is_ordered)
    for (const Node& item : node.children) {
      // Items cut off at the front still count: a list from 1 that loses two begins at 3. Items
      // are cut a second time here, so part has to give the same answer whenever it is asked.
      if (!is_nothing(cut_out(item, part))) break;
      ++left.first_number;
    }
  auto [start, end] = part(&node.code);
  left.code = SharedString(start < end ? node.code.view().substr(start, end - start) : "");
  size_t cells = 0;
  for (size_t row = 0; row < node.rows.size(); ++row)
    for (size_t i = 0; i < node.rows[row].size(); ++i) {
      left.rows[row][i] = cut_out(node.rows[row][i], part(&node.rows[row][i]));
      // The first cell that keeps something also goes into content, in case it stays the only one.
      if (!left.rows[row][i].empty() && ++cells == 1) left.content = left.rows[row][i];
    }
  // One cell is no table.
  if (node.kind == Kind::Table && cells <= 1) left.kind = Kind::Paragraph, left.rows.clear();
  // The rows keep their shape, with empty cells where nothing was wanted, and the copy of the
  // first cell has to go again.
  if (node.kind == Kind::Table && cells > 1) left.content.clear();
  return left;
}

Blocks cut_out(const Blocks& blocks, const PartOf& part) {
  Blocks left;
  for (const Node& node : blocks)
    if (Node cut = cut_out(node, part);
        !cut.content.empty() || !cut.children.empty() || !cut.code.empty() || !cut.rows.empty())
      left.push_back(std::move(cut));
  return left;
}

std::string plain_text(const Node& node) {
  std::string text;
  for (const Node& child : node.children) text += plain_text(child);
  for (const auto& row : node.rows) {
    for (size_t i = 0; i < row.size(); ++i) text += (i ? " " : "") + plain_text(row[i]);
    text += "\n";
  }
  std::string own = plain_text(node.content) + node.code.str();
  return own.empty() ? text : text + own + "\n";
}

std::string to_markdown(const InlineContent& content) {
  auto segments = segments_of(content);
  return write(segments);
}

std::string to_markdown(const Node& node) {
  std::string inner;
  // write_list goes through the children itself, to give each its marker.
  if (node.kind != Kind::List)
    for (const Node& child : node.children) inner += to_markdown(child);
  switch (node.kind) {
    case Kind::Group:
    case Kind::ListItem:
      return inner;
    case Kind::Paragraph:
      return to_markdown(node.content) + "\n";
    case Kind::Heading:
      return fmt::format("{} {}\n", std::string(node.level, '#'), to_markdown(node.content));
    case Kind::BlockQuote:
      return prefixed(std::move(inner), "> ", "> ");
    case Kind::Element:
      return fmt::format("> [!{}]\n", node.name.view()) + prefixed(std::move(inner), "> ", "> ");
    case Kind::List:
      return write_list(node);
    case Kind::CodeBlock: {
      std::string code = node.code.str();
      trim_line_feeds(code);
      return fmt::format("```{}\n{}\n```\n", node.name.view(), code);
    }
    case Kind::Table:
      return write_table(node);
    case Kind::ThematicBreak:
      return "---\n";
    case Kind::Custom:
      return node.code.str() + "\n";
  }
  return {};
}

std::string to_markdown(const Blocks& blocks) {
  std::string text;
  // A paragraph ends with one line feed, so another leaves an empty line between blocks; without
  // it two paragraphs would be read as one.
  for (const Node& node : blocks) text += (text.empty() ? "" : "\n") + to_markdown(node);
  return text;
}

}  // namespace ui_base::text
