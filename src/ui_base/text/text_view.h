#pragma once

#include <functional>
#include <map>
#include <memory>

#include "framework/container.h"
#include "framework/list.h"
#include "ui_base/text/readers.h"
#include "ui_base/text_selection.h"

namespace ui_base::text {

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
  ReadOptions options = {};

  /// Without it links are plain text: where they lead is the writer's choice, not the user's.
  std::function<void(const Link&, framework::Window&)> on_link = {};
  /// Somebody ticks a task; `box` is the place of its "[ ]" in the text.
  std::function<void(bool checked, SourceRange box)> on_task = {};
  /// Loads a picture that the text names; without it, or without an answer, its description shows.
  std::function<framework::ImagePtr(const SharedString& source)> picture = {};
  /// Draws quotations that begin with "[!NAME]", see `ReadOptions::elements`.
  std::function<framework::Element(const SharedString& name,
                                   std::vector<framework::Element> inside)>
      element = {};
  /// Colours for code, by its language.
  std::function<std::vector<framework::Highlight>(const SharedString& code,
                                                  const SharedString& language)>
      highlight_code = {};
  /// Stands at the upper right corner of each table: a button that copies it, for example.
  std::function<framework::Element(const Node& table)> table_actions = {};

  framework::Element render(framework::Window& window) const;
};

/// What a view keeps of its text from frame to frame.
class TextViewState final : public framework::Model {
 public:
  void set_text(const SharedString& text, TextView::Format format, const ReadOptions& options,
                bool fades_in);
  const Blocks& blocks() const { return *blocks_; }
  const framework::ListState& list() const { return list_; }

  /// How much of the new words of a block is there yet: 0 to 1, by where they stand.
  struct Fade {
    size_t start, end;
    Instant begins;
  };
  const std::vector<Fade>* fades_of(const Node& block) const;
  /// False once all is there.
  bool fade(Instant now);

 private:
  using BlocksPtr = std::shared_ptr<const Blocks>;
  struct Result {
    BlocksPtr blocks;
    size_t same = 0;  ///< blocks at the start that are as they were
  };
  static Result read(BlocksPtr old, std::string text, bool grows, TextView::Format format,
                     const ReadOptions& options);
  Task<void> read_in_background(bool grows);
  void apply(Result result, SharedString text);

  SharedString text_, text_of_blocks_;
  TextView::Format format_ = TextView::Format::Markdown;
  ReadOptions options_;
  bool fades_in_ = false, has_read_ = false;
  BlocksPtr blocks_ = std::make_shared<Blocks>();
  framework::ListState list_{0};
  std::map<size_t, std::vector<Fade>> fades_;  ///< by where the block begins
  Task<void> reading_;
};

}  // namespace ui_base::text
