#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "ui_base/text/document.h"

namespace ui_base::text {

/// A block as it stands in the text, before anything is made of it. Of an "inline_formula", which
/// is no block, only whether there is an answer counts: with one it stays as it is written.
struct MarkdownBlock {
  std::string_view kind;  ///< "paragraph", "code_block", "table" and so on
  std::string_view source;
  std::string_view info;  ///< what stands behind the fence of code
};
/// What an owner's reader makes of a block: `name` for whoever draws it, and what it says.
struct CustomBlock {
  SharedString name;
  SharedString text;
  std::shared_ptr<const void> payload = {};
};
using CustomReader = std::function<std::optional<CustomBlock>(const MarkdownBlock&)>;

struct ReadOptions {
  bool reads_html = true;     ///< tags inside Markdown; else they stand as they are
  bool front_matter = false;  ///< "---" and "+++" at the start enclose facts about the text
  bool mdx = false;           ///< "{...}" is a value, "<Name>" a component, and nothing else a tag
  std::set<std::string>
      elements;  ///< quotations that begin with "[!NOTE]" and the like, in capitals
  std::shared_ptr<const CustomReader> custom = {};  ///< asked first, on any thread
  bool operator==(const ReadOptions&) const = default;
};

/// CommonMark with the tables, tasks and strikethrough that people know from the web. Text that it
/// cannot make sense of stands as it is. `offset` is where `text` begins in the whole.
Blocks read_markdown(std::string_view text, const ReadOptions& options = {}, size_t offset = 0);

/// What a web page says, without its scripts and looks.
Blocks read_html(std::string_view text);
/// The inline part of it: tags between the words of a Markdown paragraph.
InlineContent read_inline_html(std::string_view text);

/// "#fe0", "rgb(...)" is not read; "yellow" is.
std::optional<Hsla> read_color(std::string_view text);
inline constexpr Hsla kMarker{0.14655173f, 0.98305082f, 0.76862746f, 1};

/// Lays a mark over all of `content`, as a tag around it does.
void mark_all(InlineContent& content, const TextMark& look);

}  // namespace ui_base::text
