/*
 * Edits a UTF-8 text while keeping the start of each line beside it, and turns offsets into lines,
 * characters, words and the units in which others count. Text::replace changes the bytes and the
 * line starts together, so finding the line of an offset is a binary search. Steps to the next or
 * previous character or word first clip the offset to the edge of a code point, then ask ICU
 * through a short-lived Breaks, which points an iterator shared by its kind at the text in hand.
 */
#include "ui_base/input/text.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>
#include <unicode/utf8.h>

#include <algorithm>

#include "foundation/fatal.h"
#include "foundation/utf8.h"
#include "platform/secret.h"

namespace ui_base::input {
namespace {

UChar32 code_point_at(std::string_view text, size_t offset) {
  UChar32 found = U_SENTINEL;
  if (offset < text.size()) {
    auto i = static_cast<int64_t>(offset);
    U8_NEXT(text.data(), i, static_cast<int64_t>(text.size()), found);
  }
  return found;
}

// Reads backwards: `start` becomes the beginning of the code point that ends at `offset`. At the
// front of the text it is 0 and the result is U_SENTINEL, which ends the search in word_at.
UChar32 code_point_before(std::string_view text, size_t offset, size_t& start) {
  UChar32 found = U_SENTINEL;
  auto i = static_cast<int32_t>(offset);
  if (i > 0) U8_PREV(text.data(), 0, i, found);
  start = static_cast<size_t>(i);
  return found;
}

/// Looks for the breaks of a text without copying it. The rules are read once.
class Breaks {
 public:
  Breaks(UBreakIteratorType kind, std::string_view text) : iterator_(iterator(kind)) {
    UErrorCode status = U_ZERO_ERROR;
    utext_openUTF8(&text_, text.data(), static_cast<int64_t>(text.size()), &status);
    ubrk_setUText(iterator_, &text_, &status);
    expect(U_SUCCESS(status), "the rules for text breaks are missing");
  }
  ~Breaks() { utext_close(&text_); }
  Breaks(const Breaks&) = delete;

  // The break lies strictly behind `offset`, so a loop that feeds the result back in moves on
  // until there is none.
  std::optional<size_t> after(size_t offset) {
    return found(ubrk_following(iterator_, static_cast<int32_t>(offset)));
  }
  /// Whether letters stand before the break that was found last.
  bool is_word() const {
    // The status belongs to the break found last, so ask before looking for the next. Numbers,
    // kana and ideographs have values outside these limits.
    int32_t kind = ubrk_getRuleStatus(iterator_);
    return kind >= UBRK_WORD_LETTER && kind < UBRK_WORD_LETTER_LIMIT;
  }
  std::optional<size_t> before(size_t offset) {
    return found(ubrk_preceding(iterator_, static_cast<int32_t>(offset)));
  }

 private:
  static UBreakIterator* iterator(UBreakIteratorType kind) {
    // All Breaks of one kind share an iterator. Making a second one points it at another text, so
    // the first must not be used after that.
    static UBreakIterator* const made[] = {open(UBRK_CHARACTER), open(UBRK_WORD)};
    return made[kind == UBRK_WORD];
  }
  static UBreakIterator* open(UBreakIteratorType kind) {
    UErrorCode status = U_ZERO_ERROR;
    return ubrk_open(kind, "", nullptr, 0, &status);
  }
  static std::optional<size_t> found(int32_t place) {
    return place == UBRK_DONE ? std::nullopt : std::optional(static_cast<size_t>(place));
  }

  UBreakIterator* iterator_;
  UText text_ = UTEXT_INITIALIZER;
};

// An empty text counts as blank; malformed bytes do not.
bool is_blank(std::string_view text) {
  for (int64_t i = 0, size = static_cast<int64_t>(text.size()); i < size;) {
    UChar32 c;
    U8_NEXT(text.data(), i, size, c);
    if (!u_isUWhiteSpace(c)) return false;
  }
  return true;
}

enum class CharacterClass { Word, Blank, LineBreak, Other };

CharacterClass class_of(UChar32 c) {
  // Line feeds are white space to Unicode as well, so they have to be picked out first.
  if (c == '\n' || c == '\r') return CharacterClass::LineBreak;
  if (u_isUWhiteSpace(c)) return CharacterClass::Blank;
  // Accents may follow their letter as code points of their own; counting them as Word keeps them
  // from splitting it.
  bool is_mark = (U_GET_GC_MASK(c) & U_GC_M_MASK) != 0;
  return c == '_' || u_isalnum(c) || is_mark ? CharacterClass::Word : CharacterClass::Other;
}

/// Chinese, Japanese, Thai and others write words without spaces between them.
bool needs_dictionary(UChar32 c) {
  int32_t kind = u_getIntPropertyValue(c, UCHAR_LINE_BREAK);
  return kind == U_LB_IDEOGRAPHIC || kind == U_LB_COMPLEX_CONTEXT;
}

/// A double click looks no further than this, however long the word.
constexpr int kLongestHalfWord = 128;

}  // namespace

void Text::replace(TextRange range, std::string_view with) {
  expect(range.start <= range.end && range.end <= text_.size(), "a text is replaced outside of it");
  std::vector<size_t> fresh;
  for (size_t i = with.find('\n'); i != std::string_view::npos; i = with.find('\n', i + 1))
    fresh.push_back(range.start + i + 1);
  // Starts behind range.start and up to range.end follow a line feed that goes away; later ones
  // shift. Replacing 1 to 3 of "a\nb\nc" with "X\nY" turns the starts {0, 2, 4} into {0, 3, 5}: 2
  // is dropped, 3 is fresh, and 4 - 2 + 3 is 5. The leading 0 is never behind range.start, so it
  // stays.
  auto first = std::ranges::upper_bound(starts_, range.start);
  auto last = std::ranges::upper_bound(starts_, range.end);
  for (auto start = last; start != starts_.end(); ++start)
    *start = *start - range.length() + with.size();
  starts_.insert(starts_.erase(first, last), fresh.begin(), fresh.end());
  text_.replace(range.start, range.length(), with);
}

void Text::wipe() {
  platform::wipe(text_);
  text_.reserve(1024);
  starts_ = {0};
}

size_t Text::clip(size_t offset, Bias bias) const {
  return bias == Bias::Left ? foundation::character_start(text_, offset)
                            : foundation::character_end(text_, offset);
}

size_t Text::line_at(size_t offset) const {
  return static_cast<size_t>(std::ranges::upper_bound(starts_, offset) - starts_.begin()) - 1;
}

// A number past the last line gives an empty range at the end. The start of the next line less one
// leaves out the line feed, but a carriage return before it stays in the line.
TextRange Text::line(size_t number) const {
  if (number >= starts_.size()) return {text_.size(), text_.size()};
  return {starts_[number], number + 1 < starts_.size() ? starts_[number + 1] - 1 : text_.size()};
}

size_t Text::next_character(size_t offset) const {
  offset = clip(offset);
  return Breaks(UBRK_CHARACTER, text_).after(offset).value_or(text_.size());
}

size_t Text::previous_character(size_t offset) const {
  // Clipping to the right makes an offset inside a character lead to the start of that character,
  // not of the one before.
  offset = clip(offset, Bias::Right);
  return Breaks(UBRK_CHARACTER, text_).before(offset).value_or(0);
}

size_t Text::next_word_end(size_t offset) const {
  Breaks words(UBRK_WORD, text_);
  size_t start = clip(offset);
  // Pieces between breaks include spaces and punctuation, and only blank ones are skipped. In "ab
  // cd" from 2, the piece up to 3 is blank and the next ends at 5.
  while (auto end = words.after(start)) {
    if (!is_blank(slice({start, *end}))) return *end;
    start = *end;
  }
  return text_.size();
}

size_t Text::previous_word_start(size_t offset) const {
  Breaks words(UBRK_WORD, text_);
  size_t end = clip(offset);
  while (auto start = words.before(end)) {
    if (!is_blank(slice({*start, end}))) return *start;
    end = *start;
  }
  return 0;
}

bool Text::has_letter_at(size_t offset) const {
  return offset < text_.size() &&
         class_of(code_point_at(text_, clip(offset))) == CharacterClass::Word;
}

std::optional<TextRange> Text::word_at(size_t offset) const {
  offset = clip(offset);
  if (offset == text_.size()) return std::nullopt;
  UChar32 here = code_point_at(text_, offset);
  auto kind = class_of(here);
  if (kind == CharacterClass::Word && needs_dictionary(here)) {
    Breaks words(UBRK_WORD, text_);
    // Letters of such scripts all look alike to class_of, so the breaks decide. Going back from
    // the end that was found gives the start, even when `offset` is in the middle of the word.
    size_t end = words.after(offset).value_or(text_.size());
    return TextRange{words.before(end).value_or(0), end};
  }
  if (kind != CharacterClass::Word && kind != CharacterClass::Blank) {
    // Forward, then back from there: this covers the whole character even if `offset` is at one of
    // its later code points.
    size_t end = next_character(offset);
    return TextRange{previous_character(end), end};
  }
  // Stopping at letters that need a dictionary keeps a Latin word apart from Chinese right beside
  // it.
  auto goes_on = [&](UChar32 c) {
    return c != U_SENTINEL && class_of(c) == kind && !needs_dictionary(c);
  };
  TextRange found{offset, offset};
  for (int i = 0; i < kLongestHalfWord; ++i) {
    size_t before = 0;
    if (!goes_on(code_point_before(text_, found.start, before))) break;
    found.start = before;
  }
  // One turn more than to the left, because the first takes the code point at `offset` itself.
  for (int i = 0; i <= kLongestHalfWord; ++i) {
    UChar32 next = code_point_at(text_, found.end);
    if (!goes_on(next)) break;
    found.end += static_cast<size_t>(U8_LENGTH(next));
  }
  return found;
}

std::vector<TextRange> words_in(std::string_view text) {
  std::vector<TextRange> found;
  Breaks breaks(UBRK_WORD, text);
  size_t start = 0;
  while (auto end = breaks.after(start)) {
    if (breaks.is_word()) found.push_back({start, *end});
    start = *end;
  }
  // Parts of addresses and names of files touch each other.
  auto joins = [&](size_t at, size_t next) {
    return std::string_view("@/:\\").find(text[at]) != std::string_view::npos &&
           !is_blank(text.substr(next, 1));
  };
  // Drops "file.txt" and "v2" for what is inside them, and both halves of "src/main" for the slash
  // between them. In "note: this" a space follows the colon, so "note" stays. The bounds come
  // first, so that neither index leaves the text.
  auto is_part = [&](TextRange word) {
    std::string_view inside = text.substr(word.start, word.length());
    return inside.find_first_of("._0123456789") != std::string_view::npos ||
           (word.end + 1 < text.size() && joins(word.end, word.end + 1)) ||
           (word.start > 1 && joins(word.start - 1, word.start - 2));
  };
  std::erase_if(found, is_part);
  return found;
}

// A code point that `offset` falls into is counted whole.
size_t Text::code_points_before(size_t offset) const {
  return foundation::count_characters(slice({0, clip(offset, Bias::Right)}));
}

size_t Text::offset_of_code_point(size_t number) const {
  size_t offset = 0;
  while (number-- > 0 && offset < text_.size()) offset = clip(offset + 1, Bias::Right);
  return offset;
}

size_t Text::utf16_before(size_t offset) const {
  std::string_view before = slice({0, clip(offset)});
  // Characters of four bytes are two units.
  auto pairs =
      std::ranges::count_if(before, [](char c) { return static_cast<uint8_t>(c) >= 0xF0; });
  return foundation::count_characters(before) + static_cast<size_t>(pairs);
}

// Stops before a character whose pair would be cut: one unit into an emoji of four bytes gives the
// offset in front of it.
size_t Text::offset_of_utf16(size_t units) const {
  size_t offset = 0;
  while (units > 0 && offset < text_.size()) {
    size_t width = static_cast<uint8_t>(text_[offset]) >= 0xF0 ? 2 : 1;
    if (width > units) break;
    units -= width;
    offset = clip(offset + 1, Bias::Right);
  }
  return offset;
}

bool is_right_to_left(std::string_view text) {
  int isolated = 0;  // what is marked as foreign does not count
  for (int64_t i = 0, size = static_cast<int64_t>(text.size()); i < size;) {
    UChar32 c;
    U8_NEXT(text.data(), i, size, c);
    UCharDirection direction = u_charDirection(c);
    bool begins = direction == U_LEFT_TO_RIGHT_ISOLATE || direction == U_RIGHT_TO_LEFT_ISOLATE ||
                  direction == U_FIRST_STRONG_ISOLATE;
    // Isolates nest, so they are counted; one that is never closed hides the rest. A text in which
    // nothing decides, such as digits alone, is taken as left to right.
    if (begins) ++isolated;
    if (direction == U_POP_DIRECTIONAL_ISOLATE && isolated > 0) --isolated;
    if (isolated > 0) continue;
    if (direction == U_LEFT_TO_RIGHT) return false;
    if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC) return true;
  }
  return false;
}

}  // namespace ui_base::input
