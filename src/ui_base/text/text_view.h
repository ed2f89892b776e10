#pragma once

#include <functional>
#include <memory>

#include "framework/container.h"
#include "framework/list.h"
#include "ui_base/text/readers.h"
#include "ui_base/text/text_view_state.h"
#include "ui_base/text_selection.h"

namespace ui_base::text {

/// Colours of a view's own. Those that are missing come from the theme, or from the text where the
/// view stands on a ground that the theme does not know.
struct TextLooks {
  std::optional<Hsla> muted = {};  ///< quotations, small headings, markers
  std::optional<Hsla> border = {};
  std::optional<Hsla> link = {}, link_hover = {};
  std::optional<Hsla> code_background = {};
  float gap = 0.75f;  ///< between blocks, of the text size
  /// Changes what a heading looks like.
  std::function<void(framework::Container& heading, int level)> heading = {};
};

/// Shows Markdown or a web page's text, which can be selected and copied:
///   TextView{.id = "answer", .text = answer_, .on_link = follow}
/// Text that only grows at its end is read on from its last block; what is new may fade in.
struct TextView {
  enum class Format : uint8_t { Markdown, Html };
  using Link = text_selection::Link;

  framework::ElementId id;
  SharedString text;
  Format format = Format::Markdown;
  bool scrolls = false;  ///< by itself, in all the room there is; only what is in view is made
  bool fades_in = false;
  bool selectable = true;
  size_t max_lines = 0;  ///< higher texts scroll; 0: any number
  ReadOptions options = {};
  TextLooks looks = {};
  /// For owners that mark places or bring them into view; else the view keeps its own.
  framework::Entity<TextViewState> state = {};

  /// Without it links are plain text: where they lead is the writer's choice, not the user's.
  std::function<void(const Link&, framework::Window&)> on_link = {};
  /// Where a link really leads; none: it is plain text.
  std::function<std::optional<LinkTarget>(const LinkTarget&)> resolve_link = {};
  /// Draws a link between the words in a way of its own; an empty element leaves it as text.
  std::function<framework::Element(const LinkTarget&, const SharedString& text)> draw_link = {};
  /// Shown while the pointer rests on a link that has a title.
  std::function<framework::Element(const Link&, framework::Window&)> link_tip = {};
  /// Somebody ticks a task; `box` is the place of its "[ ]" in the text.
  std::function<void(bool checked, SourceRange box)> on_task = {};
  /// Loads a picture that the text names; without it, or without an answer, its description shows.
  std::function<framework::ImagePtr(const SharedString& source)> picture = {};
  /// Draws quotations that begin with "[!NAME]", see `ReadOptions::elements`.
  std::function<framework::Element(const SharedString& name,
                                   std::vector<framework::Element> inside)>
      element = {};
  /// Draws what `ReadOptions::custom` made; an empty element leaves it as text.
  std::function<framework::Element(const Node& node)> custom = {};
  bool shows_language = true;  ///< of code
  /// Stands at the upper right corner of each code or table: a button that copies it, for example.
  std::function<framework::Element(const Node& code)> code_actions = {};
  std::function<framework::Element(const Node& table)> table_actions = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui_base::text
