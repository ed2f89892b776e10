#include "ui_component/label.h"

#include <unicode/uchar.h>

#include "foundation/utf8.h"
#include "framework/elements.h"
#include "ui_component/theme/theme.h"

namespace ui_component {

using namespace framework;

namespace {

struct Character {
  UChar32 folded;
  size_t start;
};

std::vector<Character> characters_of(std::string_view text) {
  std::vector<Character> all;
  for (std::string_view rest = text; !rest.empty();) {
    const size_t start = text.size() - rest.size();
    const auto letter = static_cast<UChar32>(take_character(rest));
    all.push_back({u_foldCase(letter, U_FOLD_CASE_DEFAULT), start});
  }
  return all;
}

}  // namespace

std::vector<std::pair<size_t, size_t>> places_of(std::string_view words, std::string_view text,
                                                 bool at_start_only) {
  std::vector<std::pair<size_t, size_t>> places;
  auto wanted = characters_of(words), all = characters_of(text);
  if (wanted.empty()) return places;
  for (size_t i = 0; i + wanted.size() <= all.size() && (i == 0 || !at_start_only); ++i) {
    size_t same = 0;
    while (same < wanted.size() && all[i + same].folded == wanted[same].folded) ++same;
    if (same < wanted.size()) continue;
    places.emplace_back(all[i].start, i + same < all.size() ? all[i + same].start : text.size());
  }
  return places;
}

Container label(const LabelText& label) {
  const auto& colors = theme::Theme::global().colors;
  std::string all = label.text.str();
  if (!label.secondary.empty()) all += " " + label.secondary.str();

  std::vector<Highlight> looks;
  if (label.is_secret) {
    std::string dots;
    for (size_t i = foundation::count_characters(all); i > 0; --i) dots += "•";
    all = std::move(dots);
  } else {
    if (!label.secondary.empty())
      looks.push_back(
          {.start = label.text.size(), .end = all.size(), .color = colors.muted_foreground});
    for (auto [start, end] : places_of(label.marks, all, label.marks_start_only))
      looks.push_back({.start = start, .end = end, .color = colors.base_blue});
  }
  auto box = div().line_height(20).text_color(colors.foreground);
  if (!label.id.empty()) box.id(label.id);
  return box.child(text(SharedString(std::move(all))).highlights(std::move(looks)));
}

}  // namespace ui_component
