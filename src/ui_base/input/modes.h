#pragma once

#include <functional>
#include <optional>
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
};

/// What kind of input it is, with what only that kind has. A code editor will be a third one.
using Mode = std::variant<InputMode, TextareaMode>;

}  // namespace ui_base::input
