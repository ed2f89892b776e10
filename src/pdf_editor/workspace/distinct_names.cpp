#include "pdf_editor/workspace/distinct_names.h"

#include <algorithm>

#include "foundation/utf8.h"

namespace pdf_editor::workspace {

namespace {

constexpr size_t kSharedAtLeast = 24;  // characters; what is shorter can be seen whole
constexpr size_t kBeginning = 8;
constexpr size_t kLongestWord = 16;

size_t shared_beginning(std::string_view name, std::string_view other) {
  if (name == other) return 0;
  const auto end = std::ranges::mismatch(name, other).in1;
  return foundation::character_start(name, static_cast<size_t>(end - name.begin()));
}

/// The word in which names differ is told whole, unless it is very long.
size_t word_start(std::string_view name, size_t place) {
  const size_t before = name.substr(0, place).find_last_of(" _-,.");
  if (before == name.npos) return place;
  const std::string_view word = name.substr(before + 1, place - before - 1);
  return foundation::count_characters(word) > kLongestWord ? place : before + 1;
}

}  // namespace

std::vector<SharedString> distinct_names(std::vector<SharedString> names) {
  std::vector<SharedString> distinct;
  for (const SharedString& name : names) {
    size_t shared = 0;
    for (const SharedString& other : names)
      shared = std::max(shared, shared_beginning(name.view(), other.view()));
    if (foundation::count_characters(name.view().substr(0, shared)) < kSharedAtLeast) {
      distinct.push_back(name);
      continue;
    }
    std::string shown(foundation::first_characters(name.view(), kBeginning));
    while (shown.ends_with(' ')) shown.pop_back();
    shown += "…";
    shown += name.view().substr(word_start(name.view(), shared));
    distinct.emplace_back(std::move(shown));
  }
  return distinct;
}

}  // namespace pdf_editor::workspace
