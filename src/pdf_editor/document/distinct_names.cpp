#include "pdf_editor/document/distinct_names.h"

#include <algorithm>

#include "foundation/utf8.h"

namespace pdf_editor::document {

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

/// The last `count` steps of the way to a folder.
std::string last_steps(const std::filesystem::path& folder, size_t count) {
  std::string last;
  for (auto step = folder.end(); count > 0 && step != folder.begin(); --count) {
    --step;
    last.insert(0, last.empty() ? step->string() : step->string() + "/");
  }
  return last;
}

}  // namespace

std::vector<SharedString> names_with_folders(std::vector<SharedString> names,
                                             const std::vector<std::filesystem::path>& folders) {
  std::vector<std::filesystem::path> ways;
  for (const auto& folder : folders) ways.push_back(folder.relative_path());
  std::vector<SharedString> all = names;
  for (size_t i = 0; i < names.size(); ++i) {
    size_t steps = 0;
    for (size_t other = 0; other < names.size(); ++other) {
      if (names[other] != names[i] || ways[other] == ways[i]) continue;
      while (last_steps(ways[i], steps) == last_steps(ways[other], steps)) ++steps;
    }
    if (const std::string way = last_steps(ways[i], steps); !way.empty())
      all[i] = SharedString(way + "/" + names[i].str());
  }
  return all;
}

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

}  // namespace pdf_editor::document
