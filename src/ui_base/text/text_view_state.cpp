#include <algorithm>

#include "foundation/lanes.h"
#include "framework/app.h"
#include "ui_base/text/text_view.h"

namespace ui_base::text {

using foundation::Lane;
using foundation::lanes;

namespace {

constexpr size_t kReadAtOnce = 4096;  // bytes: short texts show in the same frame
constexpr Duration kFade = 280ms, kStagger = 10ms;

}  // namespace

void TextViewState::set_text(const SharedString& text, TextView::Format format,
                             const ReadOptions& options, bool fades_in) {
  fades_in_ = fades_in;
  bool same_way = format == format_ && options.reads_html == options_.reads_html &&
                  options.elements == options_.elements;
  if (has_read_ && same_way && text == text_) return;
  // What was read last may be older than the last text: work on that one stops here.
  bool grows = has_read_ && same_way && format == TextView::Format::Markdown &&
               !text_of_blocks_.empty() && text.view().starts_with(text_of_blocks_.view());
  text_ = text;
  format_ = format;
  options_ = options;
  has_read_ = true;
  reading_ = {};
  size_t known = grows && !blocks_->empty() && blocks_->back().source
                     ? std::min(blocks_->back().source->start, text.size())
                     : 0;
  if (text.size() - known <= kReadAtOnce)
    return apply(read(blocks_, text.str(), grows, format, options), text);
  reading_ = spawn(read_in_background(grows));
}

Task<void> TextViewState::read_in_background(bool grows) {
  auto result = co_await lanes.run(
      Lane::Compute, [old = blocks_, text = text_.str(), grows, format = format_,
                      options = options_] { return read(old, text, grows, format, options); });
  apply(std::move(result), text_);
  notify();
}

TextViewState::Result TextViewState::read(BlocksPtr old, std::string text, bool grows,
                                          TextView::Format format, const ReadOptions& options) {
  if (format == TextView::Format::Html) return {std::make_shared<Blocks>(read_html(text)), 0};
  // The last block may go on in what is new; those before it are finished.
  if (!grows || old->empty() || !old->back().source)
    return {std::make_shared<Blocks>(read_markdown(text, options)), 0};
  size_t start = std::min(old->back().source->start, text.size());
  auto blocks = std::make_shared<Blocks>(old->begin(), old->end() - 1);
  size_t same = blocks->size();
  std::ranges::move(read_markdown(std::string_view(text).substr(start), options, start),
                    std::back_inserter(*blocks));
  return {std::move(blocks), same};
}

void TextViewState::apply(Result result, SharedString text) {
  text_of_blocks_ = std::move(text);
  if (!fades_in_ || result.same == 0) fades_.clear();
  if (fades_in_ && !blocks_->empty()) {
    Instant now = app().now();
    for (size_t i = result.same; i < result.blocks->size(); ++i) {
      const Node& block = (*result.blocks)[i];
      if (!block.source || block.content.empty()) continue;
      std::string text = plain_text(block.content);
      size_t known = 0;
      if (i < blocks_->size()) {
        std::string before = plain_text((*blocks_)[i].content);
        known = static_cast<size_t>(std::ranges::mismatch(before, text).in2 - text.begin());
      }
      // Word after word, unless that would take too long.
      auto& fades = fades_[block.source->start];
      std::erase_if(fades, [&](const Fade& it) { return it.start >= known; });
      auto words = std::ranges::count(text.substr(known), ' ') + 1;
      Duration step = kStagger * (words - 1) > kFade ? Duration(0) : Duration(kStagger);
      for (Instant begins = now; known < text.size(); begins += step) {
        size_t end = std::min(text.find(' ', known), text.size() - 1) + 1;
        fades.push_back({known, end, begins});
        known = end;
      }
    }
  }
  size_t count = result.blocks->size();
  list_.splice(std::min(result.same, list_.count()), list_.count(),
               count - std::min(result.same, list_.count()));
  blocks_ = std::move(result.blocks);
}

const std::vector<TextViewState::Fade>* TextViewState::fades_of(const Node& block) const {
  auto found = block.source ? fades_.find(block.source->start) : fades_.end();
  return found == fades_.end() ? nullptr : &found->second;
}

bool TextViewState::fade(Instant now) {
  if (app().reduced_motion()) fades_.clear();
  for (auto& [start, fades] : fades_)
    std::erase_if(fades, [&](const Fade& it) { return now - it.begins >= kFade; });
  std::erase_if(fades_, [](const auto& it) { return it.second.empty(); });
  return !fades_.empty();
}

}  // namespace ui_base::text
