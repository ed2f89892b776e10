#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The text of an input, and the places in it. Offsets are bytes of UTF-8; those that fall inside a
// character are moved to its edge, those past the end to the end.

namespace ui_base::input {

struct TextRange {
  size_t start = 0, end = 0;
  size_t length() const { return end - start; }
  bool empty() const { return start == end; }
  bool operator==(const TextRange&) const = default;
};

enum class Bias : uint8_t { Left, Right };

class Text {
 public:
  Text() = default;
  explicit Text(std::string text) { replace({}, text); }

  const std::string& str() const { return text_; }
  size_t size() const { return text_.size(); }
  bool empty() const { return text_.empty(); }
  std::string_view slice(TextRange range) const {
    return std::string_view(text_).substr(range.start, range.length());
  }
  void replace(TextRange range, std::string_view with);
  /// Empties it and overwrites its memory, which is large enough from then on that most texts never
  /// leave copies elsewhere.
  void wipe();

  size_t clip(size_t offset, Bias bias = Bias::Left) const;
  TextRange clip(TextRange range) const {
    return {clip(range.start), clip(std::max(range.start, range.end), Bias::Right)};
  }

  // Lines are parted by line feeds, which belong to none of them.
  size_t line_count() const { return starts_.size(); }
  size_t line_at(size_t offset) const;
  TextRange line(size_t number) const;
  TextRange line_around(size_t offset) const { return line(line_at(offset)); }

  // Characters as users see them: letters with their accents, emoji of several parts, CR LF
  size_t next_character(size_t offset) const;
  size_t previous_character(size_t offset) const;

  // Words; spaces between them are passed over.
  size_t next_word_end(size_t offset) const;
  size_t previous_word_start(size_t offset) const;
  /// What a double click selects: a word, a run of spaces, or one other character.
  std::optional<TextRange> word_at(size_t offset) const;
  bool has_letter_at(size_t offset) const;  ///< or a digit, or "_"

  // The units of others: code points, and those of UTF-16, in which input methods count.
  size_t code_points_before(size_t offset) const;
  size_t offset_of_code_point(size_t number) const;
  size_t utf16_before(size_t offset) const;
  size_t offset_of_utf16(size_t units) const;

 private:
  std::string text_;
  std::vector<size_t> starts_{0};  ///< of the lines
};

/// Everything in a text that has letters; numbers, addresses and the like are none.
std::vector<TextRange> words_in(std::string_view text);
/// Whether the first letter with a direction is written from right to left.
bool is_right_to_left(std::string_view text);
inline bool has_line_break(std::string_view text) {
  return text.find_first_of("\r\n") != text.npos;
}

}  // namespace ui_base::input
