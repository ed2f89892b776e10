#pragma once

#include <algorithm>
#include <optional>

#include "framework/input.h"

namespace ui {

/// Which of `count` choices a key goes to: arrow keys, Home and End.
inline std::optional<size_t> choice_by_key(const framework::KeyStroke& stroke, size_t selected,
                                           size_t count) {
  if (count == 0 || stroke.modifiers.any()) return std::nullopt;
  if (stroke.key == "left" || stroke.key == "up") return selected ? selected - 1 : 0;
  if (stroke.key == "right" || stroke.key == "down") return std::min(selected + 1, count - 1);
  if (stroke.key == "home") return 0;
  if (stroke.key == "end") return count - 1;
  return std::nullopt;
}

}  // namespace ui
