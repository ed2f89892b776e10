#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "framework/geometry.h"

namespace framework {

/// Offsets count UTF-16 units, as input methods do; ranges are clamped, never refused.
struct Utf16Range {
  size_t start = 0, end = 0;
  bool operator==(const Utf16Range&) const = default;
};

enum class InputPurpose { Text, Multiline, Number, Email, Url, Password };

/// What an element that takes text offers to the keyboard, dead keys and input methods. It is
/// installed while painting, for that frame: `window.handle_text_input(focus, handler)`.
class TextInputHandler {
 public:
  virtual ~TextInputHandler() = default;

  struct Selection {
    Utf16Range range;
    bool reversed = false;
  };
  virtual Selection selected_range() = 0;
  virtual std::optional<Utf16Range> marked_range() = 0;
  /// The text, and the range that was really served.
  virtual std::pair<std::string, Utf16Range> text_for(Utf16Range range) = 0;

  /// Typing and commit. Without a range: the marked text, else the selection. Ends marking.
  virtual void replace(std::optional<Utf16Range> range, std::string_view text) = 0;
  /// Composition: the new text becomes the marked text. Empty text deletes it and ends marking.
  virtual void replace_and_mark(std::optional<Utf16Range> range, std::string_view text,
                                std::optional<Utf16Range> selection_in_text) = 0;
  virtual void unmark() = 0;

  /// In the window: at least 1 pixel wide, one line high. None before the first layout.
  virtual std::optional<Bounds> bounds_for(Utf16Range range) = 0;
  virtual std::optional<size_t> index_for(Point position) = 0;
  virtual void select(Utf16Range range) = 0;
  virtual size_t text_length() = 0;
  virtual Bounds element_bounds() = 0;
  virtual InputPurpose purpose() { return InputPurpose::Text; }
  virtual void insert_files(const std::vector<std::filesystem::path>&) {}
};

}  // namespace framework
