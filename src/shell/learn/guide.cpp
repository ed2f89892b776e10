#include "shell/learn/guide.h"

#include <algorithm>
#include <sstream>

#include "framework/keymap.h"
#include "shell/identity.h"
#include "shell/search.h"

namespace shell::learn {
namespace {

// Keeps the name of a key off the words around it, and in one piece.
constexpr std::string_view kNarrowSpace = "\u202f";

std::string key_name(std::string_view key) {
  auto stroke = framework::KeyStroke::parse(key);
  return stroke ? stroke->display() : std::string(key);
}

/// What lies between `open` and `close` at the start of `text`, if both are there.
std::optional<std::string_view> enclosed(std::string_view text, std::string_view open, char close) {
  if (!text.starts_with(open)) return std::nullopt;
  size_t end = text.find(close, open.size());
  if (end == text.npos) return std::nullopt;
  return text.substr(open.size(), end - open.size());
}

template <class F>
void each_text(const Guide& guide, F f) {
  for (const Guide::Block& block : guide.blocks)
    for (const SharedString& text : block.texts) f(text);
}

}  // namespace

MarkedText parse_markup(std::string_view text) {
  using Kind = MarkedText::Range::Kind;
  constexpr std::string_view kKey = "{key:", kApp = "{app}";
  MarkedText result;
  std::string& out = result.text;
  while (!text.empty()) {
    size_t start = out.size();
    if (auto control = enclosed(text, "[", ']')) {
      out += *control;
      result.ranges.push_back({start, out.size(), Kind::Control});
      text.remove_prefix(control->size() + 2);
    } else if (auto key = enclosed(text, kKey, '}')) {
      out.append(kNarrowSpace).append(key_name(*key)).append(kNarrowSpace);
      result.ranges.push_back({start, out.size(), Kind::Key});
      text.remove_prefix(kKey.size() + key->size() + 1);
    } else if (text.starts_with(kApp)) {
      out += app().display_name;
      text.remove_prefix(kApp.size());
    } else {
      size_t next = std::min(text.find_first_of("[{", 1), text.size());
      out += text.substr(0, next);
      text.remove_prefix(next);
    }
  }
  return result;
}

std::vector<Guide> by_topic(std::vector<Guide> guides) {
  std::vector<SharedString> topics = {{}};
  for (const Guide& guide : guides)
    if (std::ranges::find(topics, guide.topic) == topics.end()) topics.push_back(guide.topic);
  std::ranges::stable_sort(guides, {}, [&](const Guide& guide) {
    return std::ranges::find(topics, guide.topic) - topics.begin();
  });
  return guides;
}

std::vector<Guide> find_guides(const std::vector<Guide>& guides, std::string_view query) {
  std::vector<std::pair<uint32_t, const Guide*>> hits;
  for (const Guide& guide : guides) {
    std::string text = guide.summary.str() + " " + guide.keywords.str();
    each_text(guide, [&](const SharedString& it) { text += " " + parse_markup(it.view()).text; });
    if (auto score = search::score(query, guide.title.view(), text))
      hits.emplace_back(*score, &guide);
  }
  std::ranges::stable_sort(hits, std::ranges::greater(), [](const auto& hit) { return hit.first; });
  std::vector<Guide> found;
  for (const auto& [score, guide] : hits) found.push_back(*guide);
  return found;
}

size_t step_count(const Guide& guide) {
  size_t count = 0;
  for (const Guide::Block& block : guide.blocks)
    if (block.kind == Guide::Block::Kind::Steps) count += block.texts.size();
  return count;
}

size_t reading_minutes(const Guide& guide) {
  constexpr size_t kWordsPerMinute = 160;
  size_t words = 0;
  auto count = [&](const SharedString& text) {
    std::istringstream stream(text.str());
    for (std::string word; stream >> word;) ++words;
  };
  count(guide.summary);
  each_text(guide, count);
  return std::max<size_t>(1, (words + kWordsPerMinute - 1) / kWordsPerMinute);
}

}  // namespace shell::learn
