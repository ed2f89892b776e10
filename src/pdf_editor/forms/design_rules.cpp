#include "pdf_editor/forms/design_rules.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "foundation/lower_case.h"
#include "foundation/trim.h"
#include "pdf_engine/engine/boxes.h"

namespace pdf_editor::forms::design {

using engine::Rect;
using framework::Point;

Rect resized(Rect box, Corner corner, Point by) {
  static constexpr float smallest = 8;
  auto move = [](float& start, float& size, bool moves_start, float distance) {
    const float end = start + size;
    if (moves_start) start = std::min(start + distance, end - smallest);
    size = moves_start ? end - start : std::max(size + distance, smallest);
  };
  move(box.x, box.width, corner == Corner::TopLeft || corner == Corner::BottomLeft, by.x);
  move(box.y, box.height, corner == Corner::TopLeft || corner == Corner::TopRight, by.y);
  return box;
}

std::optional<Rect> drawn_box(Pen pen, Point from, Point to) {
  const Rect drawn = engine::box_between(from, to);
  auto at_least = [&](float width, float height, float lowest) {
    constexpr float shortest = 20;
    const bool is_click = drawn.width < shortest;
    return Rect{drawn.x, drawn.y, is_click ? width : drawn.width,
                is_click ? height : std::max(drawn.height, lowest)};
  };
  switch (pen) {
    case Pen::Select:
      return std::nullopt;
    case Pen::TextField:
      return at_least(180, 20, 18);
    case Pen::TextBox:
      return at_least(220, 60, 30);
    case Pen::DropDownList:
      return at_least(160, 20, 18);
    case Pen::CheckBox:
    case Pen::OptionButton: {
      const float side =
          std::min(drawn.width, drawn.height) < 8 ? 14 : std::min(drawn.width, drawn.height);
      return Rect{drawn.x + (drawn.width - side) / 2, drawn.y + (drawn.height - side) / 2, side,
                  side};
    }
    case Pen::Link:
      if (drawn.width < 8 || drawn.height < 6) return std::nullopt;
      return drawn;
  }
  return std::nullopt;
}

std::string new_name(foundation::TextKey pattern, const Names& taken) {
  for (int n = 1;; ++n)
    if (std::string name(foundation::tr(pattern, {{"n", n}}).view()); !taken.contains(name))
      return name;
}

std::string name_of_copy(std::string_view name, const Names& taken) {
  // A point would put the copy into another group.
  std::string base(name);
  std::ranges::replace(base, '.', '_');
  const size_t end = base.find_last_not_of("0123456789") + 1;
  uint64_t next = 2, number = 0;
  const char* digits = base.data() + end;
  auto [stop, error] = std::from_chars(digits, base.data() + base.size(), number);
  if (end < base.size() && error == std::errc() && number < UINT64_MAX) {
    next = number + 1;
    base.resize(end);
  } else {
    base += ' ';
  }
  while (taken.contains(base + std::to_string(next))) ++next;
  return base + std::to_string(next);
}

Rect box_of_copy(const Rect& box, framework::Size page) {
  constexpr float gap = 8;
  if (page.height >= box.y + 2 * box.height + gap)
    return {box.x, box.y + box.height + gap, box.width, box.height};
  return {std::min(box.x + gap, std::max(page.width - box.width, 0.0f)),
          std::min(box.y + gap, std::max(page.height - box.height, 0.0f)), box.width, box.height};
}

// --- Links ---------------------------------------------------------------------------------------

namespace {

bool is_address(std::string_view address) {
  if (size_t scheme = address.find("://"); scheme != address.npos)
    address.remove_prefix(scheme + 3);
  while (foundation::lower_case(address).starts_with("mailto:")) address.remove_prefix(7);
  return !address.empty() && address.find_first_of(" \t\r\n") == address.npos &&
         address.find_first_of("@.") != address.npos;
}

}  // namespace

Result<LinkTarget, foundation::TextKey> read_target(std::string_view text,
                                                    const engine::PageTable& pages) {
  text = foundation::trimmed(text);
  std::string_view digits = text.starts_with('+') ? text.substr(1) : text;
  int64_t page = 0;
  auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), page);
  if (!digits.empty() && end == digits.data() + digits.size()) {
    if (error != std::errc() || page < 1 || page > static_cast<int64_t>(pages->size()))
      return Err("forms.no_such_page"_text);
    return LinkTarget((*pages)[static_cast<size_t>(page - 1)].key.id);
  }
  std::string address(text);
  if (text.find("://") == text.npos && !foundation::lower_case(text).starts_with("mailto:")) {
    // Behind "https://" a browser would take somebody's name for that of a login.
    const bool is_mail = text.contains('@') && text.find_first_of(":/") == text.npos;
    address = (is_mail ? "mailto:" : "https://") + address;
  }
  if (!is_address(address)) return Err("forms.no_address"_text);
  return LinkTarget(std::move(address));
}

std::string target_text(const LinkTarget& target, const engine::PageTable& pages) {
  if (const auto* address = std::get_if<std::string>(&target)) return *address;
  const auto* id = std::get_if<uint64_t>(&target);
  for (size_t i = 0; id && i < pages->size(); ++i)
    if ((*pages)[i].key.id == *id) return std::to_string(i + 1);
  return "";
}

}  // namespace pdf_editor::forms::design
