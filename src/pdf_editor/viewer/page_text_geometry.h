#pragma once

#include <span>
#include <vector>

#include "framework/geometry.h"
#include "pdf_engine/engine/requests.h"

// Finding characters on a page, by their boxes in points. Places in the text are indexes of its
// characters; a place lies before its character.

namespace pdf_editor::viewer {

using Characters = std::span<const engine::CharBox>;

framework::Bounds box_of(const engine::CharBox& character);

struct TextRange {
  size_t start = 0, end = 0;
};

/// The character at `at`, or the nearest one; 0 without any.
size_t character_at(Characters text, framework::Point at);
/// Where the caret goes for a press at `at`.
size_t place_at(Characters text, framework::Point at);
bool is_over_text(Characters text, framework::Point at);
/// The word at a place, or the one character there that is no part of a word.
TextRange word_at(Characters text, size_t place);
/// The line at a place, without its line break.
TextRange line_at(Characters text, size_t place);
struct TextArea : framework::Bounds {
  int turns = 0;  ///< see engine::LineBox
  engine::LineBox line() const { return {{left(), top(), size.width, size.height}, turns}; }
};
/// One for each run of characters that stand side by side, or one below the other.
std::vector<TextArea> text_areas(Characters text, TextRange range);

}  // namespace pdf_editor::viewer
