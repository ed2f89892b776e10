/*
 * Turns a text into blocks and keeps what drawing and selection need from them: numbered passages,
 * list items, marks, fades and coloured code words. set_text reads a short remainder at once and a
 * long one in a task; both ways end in apply, which swaps the blocks in and rebuilds what hangs on
 * them. For Markdown that only grew, finished_part finds how many blocks can stay, and read parses
 * the rest. text_ is the latest text asked for, while text_of_blocks_ is the one that blocks_ came
 * from and may lag behind it.
 */
#include "ui_base/text/text_view_state.h"

#include <algorithm>

#include "foundation/lanes.h"
#include "framework/app.h"
#include "ui_base/text/markdown_signs.h"

namespace ui_base::text {

using foundation::Lane;
using foundation::lanes;
using text_selection::Passage;

namespace {

constexpr size_t kReadAtOnce = 4096;  // bytes: short texts show in the same frame
constexpr Duration kFade = 280ms, kStagger = 10ms;

/// The innermost block around a byte of the source.
const Node* block_at(const Blocks& blocks, size_t offset) {
  const Node* found = nullptr;
  for (const Node& node : blocks)
    if (node.source && node.source->start <= offset) found = &node;
  if (!found || found->children.empty()) return found;
  const Node* inner = block_at(found->children, offset);
  return inner ? inner : found;
}

/// What a text that grew leaves as it was.
struct Finished {
  size_t blocks = 0, bytes = 0;
};
// Walks back from the last block to one that can be read afresh without its predecessors. In
// "One\n\nTwo" that is the block at byte 5, so the result is {1, 5}: one block stays and reading
// begins at 5. An empty result means that all is read again.
Finished finished_part(const Blocks& blocks, std::string_view text, const ReadOptions& options) {
  // Facts at the very start are known by their end, and what a link means may be said anywhere.
  bool may_be_facts =
      options.front_matter && !blocks.empty() && blocks.front().kind != Node::Kind::CodeBlock;
  if (may_be_facts || text.find("]:") != text.npos) return {};
  auto line_before = [&](size_t at) { return at == 0 ? 0 : text.rfind('\n', at - 1) + 1; };
  // Stops at index 1, because the first block has no predecessor to keep; a text of one block is
  // read whole each time.
  for (size_t i = blocks.size(); i-- > 1;) {
    if (!blocks[i].source) continue;
    // Its indentation belongs to it.
    size_t start = line_before(std::min(blocks[i].source->start, text.size()));
    // "2" may become the next item of a list, "|" the next row of a table.
    bool stands_alone = start > 0 && trimmed_line(text, line_before(start - 1)).empty();
    // A paragraph whose last line became a table has no place of its own.
    const Node& before = blocks[i - 1];
    if (stands_alone && before.source && before.kind != Node::Kind::List) return {i, start};
  }
  return {};
}

}  // namespace

void TextViewState::set_text(const SharedString& text, bool is_html, const ReadOptions& options,
                             bool fades_in) {
  // Set before the early return, so that a change of this alone counts for the next growth.
  fades_in_ = fades_in;
  bool same_way = is_html == is_html_ && options == options_;
  // With nothing new, the blocks and their addresses stay, and so do the places and list items
  // that rest on them.
  if (has_read_ && same_way && text == text_) return;
  // What was read last may be older than the last text: work on that one stops here.
  bool grows = has_read_ && same_way && !is_html && !text_of_blocks_.empty() &&
               text.view().starts_with(text_of_blocks_.view());
  // A text that grows faster than it is read shows what was read so far.
  bool reads_on = has_read_ && same_way && !is_html && reading_ && !reading_.is_finished() &&
                  text.view().starts_with(text_.view());
  text_ = text;
  // The running task compares its text with text_ after each pass and takes another round by
  // itself.
  if (reads_on) return;
  is_html_ = is_html;
  options_ = options;
  has_read_ = true;
  // Dropped before anything new is applied, so that a late result cannot replace newer blocks.
  reading_ = {};
  // Only the part still to be parsed counts against the limit: a text of 100,000 bytes whose last
  // block begins at 99,000 is read in this frame.
  size_t known = grows ? finished_part(*blocks_, text, options).bytes : 0;
  if (text.size() - known <= kReadAtOnce)
    return apply(read(blocks_, text.str(), grows, is_html, options), text);
  reading_ = spawn(read_in_background(grows));
}

// Each round reads the latest text and shows it, until none came in the meantime. From the second
// round on the text is sure to have grown, because set_text leaves the task running only for a
// text that continues text_.
Task<void> TextViewState::read_in_background(bool grows) {
  for (SharedString text; text != text_; grows = true) {
    text = text_;
    // The work gets copies, and a shared hold on the old blocks, so that set_text may change the
    // members while it runs.
    auto result = co_await lanes.run(
        Lane::Compute, [old = blocks_, text = text.str(), grows, is_html = is_html_,
                        options = options_] { return read(old, text, grows, is_html, options); });
    apply(std::move(result), text);
    notify();
  }
}

// Static, so that it can run on another lane without touching the state. HTML leaves `same` at 0
// and `grows` false, and therefore replaces everything. The kept blocks are copied, which gives
// them new addresses.
TextViewState::Result TextViewState::read(BlocksPtr old, std::string text, bool grows, bool is_html,
                                          const ReadOptions& options) {
  if (is_html) return {std::make_shared<Blocks>(read_html(text))};
  auto [same, start] = grows ? finished_part(*old, text, options) : Finished();
  auto blocks = std::make_shared<Blocks>(old->begin(), old->begin() + static_cast<long>(same));
  // The parser sees only the tail; it gets `start` as well, since places in the source count from
  // the beginning of the whole text.
  std::ranges::move(read_markdown(std::string_view(text).substr(start), options, start),
                    std::back_inserter(*blocks));
  return {std::move(blocks), same, grows};
}

// The order matters: the old passages are held until marks and fades have been compared with the
// new ones, and list_passages reads blocks_, which must be the new ones by then.
void TextViewState::apply(Result result, SharedString text) {
  text_of_blocks_ = std::move(text);
  size_t count = result.blocks->size();
  // Items of unchanged blocks are left alone. With 5 items, 4 of them the same, and 7 new blocks,
  // item 4 is replaced by 3 others.
  list_.splice(std::min(result.same, list_.count()), list_.count(),
               count - std::min(result.same, list_.count()));
  auto before = passages_;
  blocks_ = std::move(result.blocks);
  // Points into the old blocks, which may be gone now.
  wanted_ = nullptr;
  list_passages();
  marked_ = carry_over(marked_, *before, *passages_);
  if (!result.grows) ++version_;
  if (result.grows && fades_in_)
    begin_fades(*before);
  else
    fades_.clear();
  // Colours are kept only for code that is still a passage; otherwise each step of a growing code
  // block would leave an entry behind.
  std::erase_if(code_words_, [&](const auto& it) {
    return std::ranges::none_of(*passages_,
                                [&](const Passage& one) { return one.text == it.first.first; });
  });
}

// --- What can be read ----------------------------------------------------------------------------

void TextViewState::list_passages() {
  auto all = std::make_shared<Passages>();
  places_.clear();
  auto add = [&](const void* content, SharedString text, SharedString separator) {
    all->push_back({all->size() + 1, std::move(text), std::move(separator)});
    places_[content] = all->size();
  };
  auto list = [&](const auto& self, const Node& node) -> void {
    if (node.kind == Node::Kind::Paragraph || node.kind == Node::Kind::Heading)
      add(&node.content, as_words(node.content).text, "\n");
    if (node.kind == Node::Kind::CodeBlock || node.kind == Node::Kind::Custom)
      add(&node.code, node.code, "\n");
    for (const auto& row : node.rows)
      for (const InlineContent& cell : row)
        if (!cell.empty()) add(&cell, as_words(cell).text, &cell == &row.front() ? "\n" : "\t");
    for (const Node& child : node.children) self(self, child);
  };
  for (const Node& block : *blocks_) {
    size_t first = all->size();
    list(list, block);
    if (first < all->size()) (*all)[first].separator = "\n\n";
  }
  passages_ = std::move(all);
}

uint64_t TextViewState::passage_of(const void* content) const {
  auto found = places_.find(content);
  return found == places_.end() ? 0 : found->second;
}

std::string TextViewState::selected_markdown(framework::Window& window) const {
  auto parts = text_selection::selected_parts(*passages_, window);
  return to_markdown(cut_out(*blocks_, [&](const void* content) -> std::pair<size_t, size_t> {
    uint64_t passage = passage_of(content);
    auto part = std::ranges::find(parts, passage, &text_selection::SelectedPart::passage);
    // An empty range tells cut_out that nothing of this content is selected.
    if (passage == 0 || part == parts.end()) return {};
    return {part->start, part->end};
  }));
}

void TextViewState::mark(std::vector<MarkedPart> parts) {
  marked_ = std::move(parts);
  notify();
}

std::vector<MarkedPart> TextViewState::selected(framework::Window& window,
                                                const Hsla& color) const {
  std::vector<MarkedPart> parts;
  for (const auto& part : text_selection::selected_parts(*passages_, window))
    parts.push_back({part.passage, part.start, part.end, color});
  return parts;
}

void TextViewState::show_source(size_t offset) {
  const Node* block = block_at(*blocks_, offset);
  if (!block) return;
  for (size_t i = 0; i < blocks_->size(); ++i)
    if (const auto& source = (*blocks_)[i].source; source && source->start <= offset)
      list_.show_item(i);
  wanted_ = block;
  notify();
}

// Asking clears the wish, but only for the block that is meant; others leave it for the right one.
bool TextViewState::take_wanted(const Node& block) const {
  return wanted_ == &block && std::exchange(wanted_, nullptr);
}

// --- How it looks --------------------------------------------------------------------------------

void TextViewState::begin_fades(const Passages& before) {
  Instant now = app().now();
  for (const Passage& passage : *passages_) {
    std::string_view text = passage.text.view();
    std::string_view old =
        passage.key <= before.size() ? before[passage.key - 1].text.view() : std::string_view();
    if (text == old) continue;
    auto known = static_cast<size_t>(std::ranges::mismatch(old, text).in2 - text.begin());
    auto& fades = fades_[passage.key];
    // Words from the first difference on get new fades below, and must not have two.
    std::erase_if(fades, [&](const Fade& it) { return it.start >= known; });
    std::vector<Fade> words;
    for (size_t end = 0; known < text.size(); known = end) {
      end = end_of_word(text, known);
      words.push_back({known, end, now});
    }
    // Word after word, unless that would take too long.
    if (!words.empty() && kStagger * (words.size() - 1) <= kFade)
      for (size_t i = 0; i < words.size(); ++i) words[i].begins += kStagger * i;
    fades.insert(fades.end(), words.begin(), words.end());
  }
}

const std::vector<TextViewState::Fade>* TextViewState::fades_of(uint64_t passage) const {
  auto found = fades_.find(passage);
  return found == fades_.end() ? nullptr : &found->second;
}

// Drops fades that have run their time; words whose turn is still to come have a negative age and
// stay. Passages left without any are removed, so that fades_of gives null for them.
bool TextViewState::fade(Instant now) {
  if (app().reduced_motion()) fades_.clear();
  for (auto& [passage, fades] : fades_)
    std::erase_if(fades, [&](const Fade& it) { return now - it.begins >= kFade; });
  std::erase_if(fades_, [](const auto& it) { return it.second.empty(); });
  return !fades_.empty();
}

// Worked out once for each pair of code and name. Entries of a std::map do not move, so the
// reference holds until apply erases that entry.
const std::vector<input::CodeWord>& TextViewState::words_of(const Node& code) const {
  auto [known, is_new] = code_words_.try_emplace({code.code, code.name});
  if (is_new) known->second = input::code_words(code.code, code.name);
  return known->second;
}

}  // namespace ui_base::text
