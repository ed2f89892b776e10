#pragma once

#include <map>
#include <memory>
#include <unordered_map>

#include "framework/list.h"
#include "ui_base/input/languages.h"
#include "ui_base/text/marked_parts.h"
#include "ui_base/text/readers.h"
#include "ui_base/text_selection.h"

namespace ui_base::text {

/// What a view keeps of its text from frame to frame.
class TextViewState final : public framework::Model {
 public:
  using Passages = text_selection::Passages;

  void set_text(const SharedString& text, bool is_html, const ReadOptions& options, bool fades_in);
  const Blocks& blocks() const { return *blocks_; }
  const framework::ListState& list() const { return list_; }

  /// All that can be read, in its order. Contents, cells and code have a passage each.
  const std::shared_ptr<const Passages>& passages() const { return passages_; }
  uint64_t passage_of(const void* content) const;
  /// Another one for each text that does not go on with the one before.
  uint64_t version() const { return version_; }

  /// The selected part as Markdown, which the reader would read the same way.
  std::string selected_markdown(framework::Window& window) const;

  /// Marks parts of the text. They stay where they are when it changes elsewhere.
  void mark(std::vector<MarkedPart> parts);
  const std::vector<MarkedPart>& marked() const { return marked_; }
  /// The parts that are selected now, to be marked.
  std::vector<MarkedPart> selected(framework::Window& window, const Hsla& color) const;

  /// Brings the block that holds a byte of the source into view.
  void show_source(size_t offset);
  /// Once: whether it is the one to bring into view.
  bool take_wanted(const Node& block) const;

  /// How much of the new words of a text is there yet: 0 to 1, by where they stand.
  struct Fade {
    size_t start, end;
    Instant begins;
  };
  const std::vector<Fade>* fades_of(uint64_t passage) const;
  /// False once all is there.
  bool fade(Instant now);

  /// Those that have colours.
  const std::vector<input::CodeWord>& words_of(const Node& code) const;

 private:
  using BlocksPtr = std::shared_ptr<const Blocks>;
  struct Result {
    BlocksPtr blocks;
    size_t same = 0;  ///< blocks at the start that are as they were
    bool grows = false;
  };
  static Result read(BlocksPtr old, std::string text, bool grows, bool is_html,
                     const ReadOptions& options);
  Task<void> read_in_background(bool grows);
  void apply(Result result, SharedString text);
  void list_passages();
  void begin_fades(const Passages& before);

  SharedString text_, text_of_blocks_;
  bool is_html_ = false;
  ReadOptions options_;
  bool fades_in_ = false, has_read_ = false;
  BlocksPtr blocks_ = std::make_shared<Blocks>();
  std::shared_ptr<const Passages> passages_ = std::make_shared<Passages>();
  std::unordered_map<const void*, uint64_t> places_;
  uint64_t version_ = 0;
  framework::ListState list_{0};
  std::map<uint64_t, std::vector<Fade>> fades_;  ///< by passage
  std::vector<MarkedPart> marked_;
  mutable const Node* wanted_ = nullptr;

  mutable std::map<std::pair<SharedString, SharedString>, std::vector<input::CodeWord>> code_words_;
  Task<void> reading_;
};

}  // namespace ui_base::text
