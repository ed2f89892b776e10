#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/shared_string.h"
#include "framework/color.h"

// Rich text as its readers give it and `TextView` shows it: blocks that hold blocks or styled text.

namespace ui_base::text {

using framework::Hsla;

/// Bytes of the text that was read.
struct SourceRange {
  size_t start = 0, end = 0;
  bool operator==(const SourceRange&) const = default;
};

struct LinkTarget {
  SharedString url;
  SharedString title = {};
  bool operator==(const LinkTarget&) const = default;
};

/// How a part of a text looks.
struct TextMark {
  size_t start = 0, end = 0;
  bool bold = false, italic = false, strikethrough = false, underline = false, code = false;
  std::optional<Hsla> highlight = {};
  std::optional<LinkTarget> link = {};
  bool operator==(const TextMark&) const = default;
};

/// A side of a picture: in pixels, or a part of the room there is.
struct PictureSide {
  float value = 0;
  bool is_percent = false;
  bool operator==(const PictureSide&) const = default;
};
struct InlinePicture {
  SharedString source;
  SharedString description;
  SharedString title = {};
  std::optional<PictureSide> width = {}, height = {};
  std::optional<LinkTarget> link = {};
  bool operator==(const InlinePicture&) const = default;
};

/// Text, or a picture that stands between words.
struct InlineItem {
  SharedString text = {};
  std::vector<TextMark> marks = {};
  std::optional<InlinePicture> picture = {};
};
using InlineContent = std::vector<InlineItem>;

enum class ColumnAlign : uint8_t { None, Left, Center, Right };

struct Node {
  enum class Kind : uint8_t {
    Group,
    Paragraph,
    Heading,
    BlockQuote,
    Element,  ///< drawn by whoever registered its name: notes, warnings
    List,
    ListItem,
    CodeBlock,
    Table,
    ThematicBreak,
    Custom,  ///< what the owner's reader made of it, see `ReadOptions::custom`
  };
  Kind kind = Kind::Group;
  std::optional<SourceRange> source = {};
  std::vector<Node> children = {};  ///< of everything that holds blocks

  InlineContent content = {};                ///< Paragraph, Heading
  uint8_t level = 0;                         ///< Heading: 1 to 6
  SharedString name = {};                    ///< Element, Custom; a CodeBlock's language
  SharedString code = {};                    ///< CodeBlock; of a Custom node what it says
  std::shared_ptr<const void> payload = {};  ///< Custom

  bool is_ordered = false;              ///< List
  uint32_t first_number = 1;            ///< List
  std::optional<bool> checked = {};     ///< ListItem: only tasks have it
  std::optional<SourceRange> box = {};  ///< ListItem: the "[x]" of a task

  std::vector<std::vector<InlineContent>> rows = {};  ///< Table; the first is its header
  std::vector<ColumnAlign> aligns = {};               ///< Table; of the columns that say so

  /// Whether nothing of it would be seen.
  bool is_blank() const;
};

using Blocks = std::vector<Node>;

std::string plain_text(const InlineContent& content);
/// One text with its marks, in which pictures are what describes them: so it is read and copied.
InlineItem as_words(const InlineContent& content);
SharedString words_of(const InlineItem& item);
/// Where a word with the blanks behind it ends. Signs of scripts without blanks stand alone.
size_t end_of_word(std::string_view text, size_t start);
/// What copying a whole block gives.
std::string plain_text(const Node& node);
/// The same as Markdown, which the reader would read the same way.
std::string to_markdown(const InlineContent& content);
std::string to_markdown(const Node& node);
std::string to_markdown(const Blocks& blocks);

/// The part of a text that somebody wants; none of it if empty.
using PartOf = std::function<std::pair<size_t, size_t>(const void* content)>;
/// What is left of the blocks: `part` is asked for each content, cell and code, by its address.
Blocks cut_out(const Blocks& blocks, const PartOf& part);

}  // namespace ui_base::text
