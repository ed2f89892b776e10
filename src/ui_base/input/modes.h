#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "ui_base/input/mask_pattern.h"

namespace ui_base::input {

/// A single line.
struct InputMode {
  MaskPattern mask = {};
  /// Refuses edits: it is asked about the whole text as it would be. Nothing is always right.
  std::function<bool(std::string_view text)> validate = {};
  /// Numbers outside are moved inside when the focus leaves.
  std::optional<double> minimum = {}, maximum = {};
};

/// Several lines, wrapped to the width.
struct TextareaMode {
  size_t rows = 3;
  size_t max_rows = 0;            ///< it grows with its text up to these; 0: it does not grow
  bool submit_on_enter = false;   ///< Shift+Enter begins a line then
  bool indents_with_tab = false;  ///< else Tab moves on to the next field
  size_t indent_size = 2;
  bool indent_with_tabs = false;

  /// What an empty one shows.
  size_t least_rows() const {
    const size_t least = std::max<size_t>(rows, 1);
    return max_rows > 0 ? std::min(least, max_rows) : least;
  }
};

/// Source text, see `CodeEditor`.
struct EditorMode {
  std::string language = {};  ///< "json", "python": see languages.h
  TextareaMode area = {.indents_with_tab = true};
  bool auto_indent = true;  ///< new lines stand as far in as the ones before
  bool auto_pairs = true;   ///< brackets and quotes close themselves
  bool wraps = false;
  bool line_numbers = true, folding = true, indent_guides = true;
  bool show_whitespace = false;
  bool gutter_at_end = false;  ///< the numbers stand behind the text
};

/// What kind of input it is, with what only that kind has.
using Mode = std::variant<InputMode, TextareaMode, EditorMode>;

/// What text areas and code editors have in common; none for a single line.
inline const TextareaMode* area_of(const Mode& mode) {
  if (auto* editor = std::get_if<EditorMode>(&mode)) return &editor->area;
  return std::get_if<TextareaMode>(&mode);
}

}  // namespace ui_base::input
