/*
 * Mends the blanks in text that PDFium has read from a page: it adds those that are missing, drops
 * those that are needless and joins lines that were torn apart. mend_blanks hands the letters to a
 * BlankMender, which joins lines first, then collects places in missing_ and needless_, and
 * applies both in one pass at the end. The places are indices into the joined list, so letters_
 * must not change between collecting and rewriting. The member functions measure with PDFium;
 * missing_blanks, needless_blanks and blanks_in_spread_text decide on plain numbers and need no
 * page.
 */
#include "pdf_engine/engine/word_gaps.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::engine {
namespace {

/// Other scripts are written without blanks, or from the right. Accents stand anywhere.
bool has_blanks(char32_t code) {
  // The two ranges are combining accents, Latin and Cyrillic. Below 0x590, where Hebrew begins,
  // are Latin, Greek, Cyrillic and Armenian; from 0x1e00 to 0x20ff come further Latin and Greek
  // letters and punctuation.
  const bool is_accent = (code >= 0x300 && code < 0x370) || (code >= 0x483 && code < 0x48a);
  return !is_accent && (code < 0x590 || (code >= 0x1e00 && code < 0x2100));
}

bool is_digit(char32_t code) {
  return code >= '0' && code <= '9';
}

/// "(see" and "end." are whole in typewriter fonts as well.
bool are_one(char32_t code, char32_t next) {
  return std::u32string_view(U"([{").contains(code) ||
         std::u32string_view(U".,;:!?)]}").contains(next);
}

constexpr float usual_height = 1.25f;  // of the size of a font

/// Where the letters of two words touch, less room than usual stands for a blank: "Jane Doe".
bool is_narrow_blank(std::span<const GapLetter> word, size_t place) {
  // The gap behind letter i as a part of its size, so the limits hold for small and large print.
  const auto room = [&](size_t i) { return (word[i + 1].start - word[i].end) / word[i].size; };
  const auto is_letter = [&](size_t i) {
    return u_isalpha(static_cast<UChar32>(word[i].code)) && has_blanks(word[i].code);
  };
  // Each of the words has several letters.
  if (place == 0 || place + 3 > word.size() || room(place) < 0.1f || !is_letter(place) ||
      !is_letter(place + 1))
    return false;
  // The other gaps must be closed, up to 0.02, or be as wide as a blank themselves and not next to
  // this one. In "JaneDoe" with 0.01 everywhere and 0.12 behind the "e", the place counts; a
  // single gap of 0.05 shows loose spacing and rules it out.
  for (size_t i = 0; i + 1 < word.size(); ++i)
    if (room(i) > 0.02f && (room(i) < 0.1f || i + 1 == place || i == place + 1)) return false;
  return true;
}

bool is_wide(const GapLetter& letter, const GapLetter& next) {
  // Digits of one number may stand further apart than others.
  const float least = is_digit(letter.code) && is_digit(next.code) ? 0.3f : 0.14f;
  // At a size of 10, a gap has to exceed 1.4 between letters and 3 between two digits. The larger
  // of the two sizes counts, so a small raised letter does not lower the limit.
  return next.start - letter.end > least * std::max(letter.size, next.size) &&
         has_blanks(letter.code) && has_blanks(next.code) && !are_one(letter.code, next.code);
}

struct Origin {
  double x = 0, y = 0;

  double distance(const Origin& other) const { return std::hypot(other.x - x, other.y - y); }
};

Origin origin(FPDF_TEXTPAGE text, int index) {
  Origin at;
  pdfium.FPDFText_GetCharOrigin(text, index, &at.x, &at.y);
  return at;
}

// Files often set a font size of 1 and let the matrix scale it: 1 with a matrix of 12 gives 12.
// The length of (c, d) stays right for turned text, and the sign of a negative size is dropped.
float size_of(FPDF_TEXTPAGE text, int index) {
  FS_MATRIX matrix{};
  pdfium.FPDFText_GetMatrix(text, index, &matrix);
  const double size = pdfium.FPDFText_GetFontSize(text, index);
  return static_cast<float>(std::abs(size) * std::hypot(matrix.c, matrix.d));
}

/// What was drawn of a letter, which PDFium tells at once.
struct Ink {
  double left = 0, right = 0, bottom = 0, top = 0;

  // The limit is a fifth of the mean height: 1.2 for inks 7 and 5 high. The next letter may be to
  // the right, above or below; one that lies to the left does not count here.
  bool may_be_apart(const Ink& next) const {
    const double least = 0.1 * (top - bottom + next.top - next.bottom);
    return next.left - right > least || next.bottom - top > least || bottom - next.top > least;
  }
};

// Works on the caller's list, which it replaces when something is to be mended.
class BlankMender {
 public:
  BlankMender(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters)
      : text_(text), letters_(letters) {}

  void run() {
    // Comes first, because joining moves the letters and would make indices collected before it
    // wrong.
    join_torn_lines();
    for (size_t start = 0; start < letters_.size();) {
      start = behind_long_text(start);
      const size_t end = end_of_word(start);
      if (may_lack_blank(start, end)) {
        const auto word = std::span(letters_).subspan(start, end - start);
        // Steps to another line go first. Where there are some, the letters do not stand in one
        // row, and their gaps along it would say nothing. When places() finds no common line it
        // gives an empty list, and missing_blanks then finds nothing.
        std::vector<size_t> gaps = steps_aside(word);
        if (gaps.empty()) gaps = missing_blanks(places(word));
        for (const size_t place : gaps) missing_.push_back(start + place);
      }
      // A blank that PDFium added is tested as one behind a sign, and one that the file wrote as a
      // squeezed one.
      if (end < letters_.size() &&
          (letters_[end].separates ? is_behind_sign(end)
                                   : is_squeezed_blank(text_, letters_[end].first)))
        needless_.push_back(end);
      start = end + 1;
    }
    find_spread_words();
    find_blanks_in_spread_text();
    if (!missing_.empty() || !needless_.empty()) rewrite();
  }

 private:
  bool is_blank(size_t i) const { return letters_[i].separates || letters_[i].code == ' '; }
  // The index of the next blank, or the size of the list. If a blank stands at `start`, the word
  // is empty.
  size_t end_of_word(size_t start) const {
    while (start < letters_.size() && !is_blank(start)) ++start;
    return start;
  }

  /// Where each letter of a formula was drawn by itself, PDFium puts it on a line of its own.
  void join_torn_lines() {
    // A break is the pair "\r\n" at i and i + 1, so the letters around it are i - 1 and i + 2.
    const auto breaks = [&](size_t i) {
      return i + 1 < letters_.size() && letters_[i].separates && letters_[i].code == '\r' &&
             letters_[i + 1].code == '\n';
    };
    std::vector<ReadLetter> joined;
    size_t kept = 0;  // what stands before it is in `joined`
    for (size_t i = 1; i + 2 < letters_.size(); ++i) {
      if (!breaks(i) || is_blank(i - 1) || is_blank(i + 2)) continue;
      // Whether one of the two letters stands alone, with a blank, a break or the end of the text
      // on its other side. Being side by side is enough to join only then; a raised step joins
      // longer words as well.
      const bool is_single = i == 1 || is_blank(i - 2) || i + 3 == letters_.size() || breaks(i + 3);
      const int letter = letters_[i - 1].last, next = letters_[i + 2].first;
      const auto step = room_before_step(letter, next);
      if (!step && (!is_single || !are_side_by_side(letter, next))) continue;
      joined.insert(joined.end(), letters_.begin() + static_cast<ptrdiff_t>(kept),
                    letters_.begin() + static_cast<ptrdiff_t>(i));
      // Without the break, the words would run together. A gap over 0.12 of the larger size
      // therefore leaves a blank in its place.
      if (step && *step > 0.12f) {
        joined.push_back({.code = ' ', .first = letter, .last = letter, .separates = true});
        joined.back().is_missing = true;
      }
      kept = i + 2;
      letters_[kept].is_behind_other = true;
    }
    if (kept == 0) return;
    joined.insert(joined.end(), letters_.begin() + static_cast<ptrdiff_t>(kept), letters_.end());
    letters_ = std::move(joined);
  }

  /// "1st" with small raised letters is one line to readers, also where the next word goes on
  /// lower. Answers the room in front of such a step, as a part of the larger size; none for other
  /// letters.
  std::optional<float> room_before_step(int letter, int next) const {
    // A next letter that begins left of this one's middle has gone back, as at the start of a new
    // line, and is no step.
    FS_RECTF a{}, b{};
    if (!pdfium.FPDFText_GetLooseCharBox(text_, letter, &a) ||
        !pdfium.FPDFText_GetLooseCharBox(text_, next, &b) || b.left < (a.left + a.right) / 2)
      return std::nullopt;
    const auto [small, large] = std::minmax({size_of(text_, letter), size_of(text_, next)});
    const double up = std::abs(origin(text_, next).y - origin(text_, letter).y);
    const float room = (b.left - a.right) / large;
    // At sizes 12 and 7, the smaller is 0.58 of the larger, which fits; the baselines may then
    // differ by less than 6.6, and the room has to lie between -1.8 and 7.2.
    const bool is_step = small > 0.5f * large && small < 0.9f * large && up < 0.55 * large &&
                         room > -0.15f && room < 0.6f;
    return is_step ? std::optional(room) : std::nullopt;
  }

  bool are_side_by_side(int letter, int next) const {
    FS_MATRIX matrix{};
    FS_RECTF box{};
    pdfium.FPDFText_GetMatrix(text_, letter, &matrix);
    const double length = std::hypot(matrix.a, matrix.b);
    if (length == 0 || !pdfium.FPDFText_GetLooseCharBox(text_, letter, &box)) return false;
    const Origin at = origin(text_, letter), to = origin(text_, next);
    // The vector (a, b) is the direction of writing. With x and y divided by its length, the first
    // product below is the way along the line and the second the way off it, for turned text too.
    const double x = (to.x - at.x) / length, y = (to.y - at.y) / length;
    const double size = std::max(size_of(text_, letter), size_of(text_, next));
    const double width =
        std::abs(matrix.a) > std::abs(matrix.b) ? box.right - box.left : box.top - box.bottom;
    // What is left of the way to the next letter after this one's own width. At a size of 10, up
    // to 3 of gap or overlap pass, but less than 1 off the line.
    const double gap = x * matrix.a + y * matrix.b - width;
    return std::abs(gap) < 0.3 * size && std::abs(y * matrix.a - x * matrix.b) < 0.1 * size;
  }

  void find_spread_words() {
    // Finds words set as "s p r e a d", where PDFium took the wide spacing for blanks. The run
    // goes on while letters stand alone and the blanks between them are added ones; a blank from
    // the file ends it.
    const auto is_single = [&](size_t i) {
      return i < letters_.size() && !is_blank(i) && (i + 1 == letters_.size() || is_blank(i + 1));
    };
    const auto is_added = [&](size_t i) {
      return i < letters_.size() && letters_[i].separates && letters_[i].code == ' ';
    };
    std::vector<ReadLetter> spread;
    for (size_t start = 0; start < letters_.size(); start = end_of_word(start) + 1) {
      spread.clear();
      size_t i = start;
      for (; is_single(i); i += 2) {
        spread.push_back(letters_[i]);
        if (!is_added(i + 1)) break;
      }
      if (spread.size() < 3) continue;
      // Letters of the run are at start, start + 2 and so on, so the blank behind letter `place`
      // is at start + 2 * place + 1. For a start of 10 and a place of 1 that is 13.
      for (const size_t place : needless_blanks(places(spread)))
        needless_.push_back(start + 2 * place + 1);
      // Moves to the last letter of the run, so that the loop goes on behind it and does not judge
      // its tail again as a shorter run.
      start += 2 * (spread.size() - 1);
    }
  }

  void find_blanks_in_spread_text() {
    const auto is_added_blank = [](const ReadLetter& it) {
      return it.separates && it.code == ' ' && !it.is_missing;
    };
    // Most files write their blanks.
    if (std::ranges::any_of(letters_, is_added_blank)) {
      const auto needless = blanks_in_spread_text(
          letters_.size(), [&](size_t i) { return is_added_blank(letters_[i]); },
          [&](size_t i) { return letters_[i].separates ? U' ' : letters_[i].code; },
          [&](size_t letter, size_t next) { return gap_between(letter, next); });
      needless_.insert(needless_.end(), needless.begin(), needless.end());
    }
    // Several searches may name the same blank, and not in order. rewrite() goes through the list
    // once beside the letters, so it needs ascending indices without repeats.
    std::ranges::sort(needless_);
    const auto [first, last] = std::ranges::unique(needless_);
    needless_.erase(first, last);
  }

  /// Between neighbours on an upright line, as a part of their height; else none.
  float gap_between(size_t letter, size_t next) const {
    FS_RECTF a{}, b{};
    pdfium.FPDFText_GetLooseCharBox(text_, letters_[letter].last, &a);
    pdfium.FPDFText_GetLooseCharBox(text_, letters_[next].first, &b);
    // The boxes have to share more than half of the larger height to count as one line. The 0 for
    // others lies below the least gap of blanks_in_spread_text, so such pairs neither lose a blank
    // nor vouch for one.
    const float height = std::max(a.top - a.bottom, b.top - b.bottom);
    return std::min(a.top, b.top) - std::max(a.bottom, b.bottom) > height / 2
               ? (b.left - a.right) / height
               : 0;
  }

  /// Only short pieces of text are moved like that. Answers where the first word begins that may
  /// have some, or a blank before it.
  size_t behind_long_text(size_t start) const {
    constexpr size_t longest = 16;
    if (start >= letters_.size() || is_blank(start)) return start;
    // Separators have no text object of their own here, so the object of the letter before them
    // stands for them.
    const auto object = [&](size_t i) {
      while (letters_[i].separates) --i;
      return pdfium.FPDFText_GetTextObject(text_, letters_[i].first);
    };
    const FPDF_PAGEOBJECT piece = object(start);
    if (!piece) return start;
    size_t last = start;
    // Finds the last letter of the piece without asking for each one: steps of 16 as long as they
    // stay in the same object, then 8, 4, 2 and 1. From 100 in a piece that ends at 139, it goes
    // to 116, 132, 136, 138 and 139. If the first step of 16 already leaves the piece, the text is
    // short and is looked at from `start`.
    for (size_t step = longest; step > 0; step /= 2) {
      while (last + step < letters_.size() && object(last + step) == piece) last += step;
      if (last == start) return start;
    }
    while (last > start && !is_blank(last) && !is_blank(last - 1)) --last;
    // The walk back to the start of the last word matters because that word may go on in the next
    // object, with a gap between the two.
    return last;
  }

  // A quick look at the ink comes first, and are_apart measures only the pairs that pass it. One
  // such pair is enough to examine the word in full.
  bool may_lack_blank(size_t start, size_t end) const {
    Ink last;
    for (size_t i = start; i < end; ++i) {
      Ink ink;
      pdfium.FPDFText_GetCharBox(text_, letters_[i].first, &ink.left, &ink.right, &ink.bottom,
                                 &ink.top);
      if (i > start && last.may_be_apart(ink) &&
          are_apart(letters_[i - 1].first, letters_[i].first))
        return true;
      last = ink;
    }
    return false;
  }

  /// Letters whose next one stands on another line, as the numbers along the upright axis of a
  /// chart do. PDFium takes them for one word.
  std::vector<size_t> steps_aside(std::span<const ReadLetter> word) const {
    std::vector<size_t> steps;
    if (!std::ranges::all_of(word, has_blanks, &ReadLetter::code)) return steps;
    for (size_t i = 0; i + 1 < word.size(); ++i) {
      if (word[i].code == line_hyphen || word[i].code == '-') continue;  // it runs over two lines
      FS_MATRIX matrix{};
      pdfium.FPDFText_GetMatrix(text_, word[i].first, &matrix);
      const double length = std::hypot(matrix.a, matrix.b);
      const Origin at = origin(text_, word[i].first), next = origin(text_, word[i + 1].first);
      // The distance at right angles to the direction of writing, so it works for turned text.
      const double aside = ((next.y - at.y) * matrix.a - (next.x - at.x) * matrix.b) / length;
      // At a size of 10, a digit more than 9 off the line of the digit before it begins a new
      // number; other letters need more than 16.
      const float least = is_digit(word[i].code) && is_digit(word[i + 1].code) ? 0.9f : 1.6f;
      if (std::abs(aside) > least * size_of(text_, word[i].first)) steps.push_back(i);
    }
    return steps;
  }

  bool are_apart(int letter, int next) const {
    FS_RECTF a{}, b{};
    pdfium.FPDFText_GetLooseCharBox(text_, letter, &a);
    pdfium.FPDFText_GetLooseCharBox(text_, next, &b);
    // The larger of the gaps across and upwards; it is negative when the boxes overlap both ways.
    // Letters on one line overlap in height, so a right edge at 50 and a left edge at 52 give 2.
    const float gap = std::max(std::max(a.left, b.left) - std::min(a.right, b.right),
                               std::max(a.bottom, b.bottom) - std::min(a.top, b.top));
    // Some fonts have room for two lines.
    const float height = std::max(b.top - b.bottom, b.right - b.left);
    // Passing one of the limits is enough. In a font whose boxes are two lines high, the first
    // would be too strict; the second asks for 1.25 at a size of 10, whatever the box.
    return gap > 0.1f * height || gap > 0.1f * usual_height * size_of(text_, next);
  }

  /// Along the line; none when a letter stands higher than another one.
  std::vector<GapLetter> places(std::span<const ReadLetter> letters) const {
    std::vector<GapLetter> places;
    // Reads the first and last letter, so the span must not be empty.
    const Origin first = origin(text_, letters.front().first),
                 last = origin(text_, letters.back().first);
    const double right = last.x - first.x, up = last.y - first.y;
    // The way from the first to the last letter tells whether the text runs across the page or
    // upwards.
    const bool is_across = std::abs(right) >= std::abs(up);
    const float sign = (is_across ? right : up) < 0 ? -1 : 1;
    for (const ReadLetter& letter : letters) {
      FS_RECTF box{};
      const Origin at = origin(text_, letter.first);
      if (!pdfium.FPDFText_GetLooseCharBox(text_, letter.first, &box)) return {};
      // A letter may stand for several characters, such as a base and its accent. The box then
      // covers both the first and the last of them.
      if (FS_RECTF accent; letter.last != letter.first &&
                           pdfium.FPDFText_GetLooseCharBox(text_, letter.last, &accent))
        box = {std::min(box.left, accent.left), std::max(box.top, accent.top),
               std::max(box.right, accent.right), std::min(box.bottom, accent.bottom)};
      const auto [from, to] = std::minmax(sign * (is_across ? box.left : box.bottom),
                                          sign * (is_across ? box.right : box.top));
      const float height = std::abs(is_across ? box.top - box.bottom : box.right - box.left);
      // One letter off the line by more than a tenth of its height empties the whole answer, since
      // gaps along the line would mean nothing for the others either.
      if (std::abs(is_across ? at.y - first.y : at.x - first.x) > 0.1 * height) return {};
      places.push_back({letter.code, from, to, height, size_of(text_, letter.first)});
    }
    return places;
  }

  /// PDFium sees a blank where a sign of Hindi ends before its letter does.
  bool is_behind_sign(size_t blank) const {
    size_t letter = blank;
    while (letter > 0 && is_sign(letters_[letter - 1].code)) --letter;
    // There has to be a sign in front of the blank, a letter before that sign and another one
    // behind the blank.
    if (letter == blank || letter == 0 || letters_[blank].code != ' ' ||
        blank + 1 == letters_.size() || is_blank(letter - 1) || is_blank(blank + 1))
      return false;
    // Measured from the letter that carries the signs, not from the sign, because the letter may
    // reach further than its sign. If the next letter follows it closely, the blank is needless.
    return !are_apart(letters_[letter - 1].first, letters_[blank + 1].first);
  }

  // needless_ holds the blanks to drop, missing_ the letters behind which one is to be added. Both
  // are in ascending order, so one pass with two iterators is enough.
  void rewrite() {
    std::vector<ReadLetter> mended;
    mended.reserve(letters_.size() + missing_.size());
    auto missing = missing_.begin();
    auto needless = needless_.begin();
    for (size_t i = 0; i < letters_.size(); ++i) {
      if (needless != needless_.end() && *needless == i) {
        ++needless;
        // The mark is set in the old list, before the next round copies that letter.
        if (i + 1 < letters_.size()) letters_[i + 1].is_behind_needless = true;
        continue;
      }
      mended.push_back(letters_[i]);
      if (missing == missing_.end() || *missing != i) continue;
      ++missing;
      // The new blank has no character of its own in PDFium, so it points to the last one of the
      // letter before it.
      const int place = letters_[i].last;
      mended.push_back({.code = ' ', .first = place, .last = place, .separates = true});
      mended.back().is_missing = true;
    }
    letters_ = std::move(mended);
  }

  FPDF_TEXTPAGE text_;
  std::vector<ReadLetter>& letters_;
  std::vector<size_t> missing_, needless_;
};

// At a size of 10, a gap from -2 to 0.6 counts as touching, so slight overlaps by kerning are
// included.
bool touch(const GapLetter& letter, const GapLetter& next) {
  const float gap = next.start - letter.end, size = std::max(letter.size, next.size);
  return gap < 0.06f * size && gap > -0.2f * size;
}

}  // namespace

bool is_sign(char32_t code) {
  // Unicode has no marks below 0x300, so common letters are answered without a lookup.
  return code >= 0x300 && (U_GET_GC_MASK(static_cast<UChar32>(code)) & U_GC_M_MASK) != 0;
}

bool is_squeezed_blank(FPDF_TEXTPAGE text, int index) {
  // Characters that PDFium made up have no place in the file, so the letters on both sides of the
  // blank must be written ones.
  const auto is_written = [&](int i) { return pdfium.FPDFText_IsGenerated(text, i) == 0; };
  const Origin blank = origin(text, index);
  // One blank may be several characters.
  constexpr int most = 8;
  int next = index + 1;
  while (next < index + most && is_white_space(pdfium.FPDFText_GetUnicode(text, next))) ++next;
  // How far the text moves on from the blank to the letter behind it. A blank that takes up room
  // leaves about its own width here, a squeezed one almost nothing.
  const double room = blank.distance(origin(text, next));
  if (index == 0 || room > 1 || !is_written(index - 1) || !is_written(next)) return false;
  const float size = size_of(text, index);
  const Origin last = origin(text, index - 1);
  const bool is_across = std::abs(blank.x - last.x) >= std::abs(blank.y - last.y);
  const auto width = [&](int letter) {
    FS_RECTF box{};
    pdfium.FPDFText_GetLooseCharBox(text, letter, &box);
    return is_across ? box.right - box.left : box.top - box.bottom;
  };
  // All letters of a text that stands for a drawing are at the same place, and some fonts have no
  // room for any blank. Behind a bullet, the blank may stand where the text begins.
  const double way = last.distance(blank);
  // At a size of 10, take a blank 0.3 before the next letter and 5.2 behind the start of a letter
  // 5 wide, with a width of 2.8 of its own. 0.3 is below 0.6, 5.2 lies between 0.3 and 6, and 2.8
  // is above 1: the text was moved back over the blank.
  return room < 0.06 * size && way > room && way < width(index - 1) + 0.1 * size &&
         width(index) > 0.1f * size;
}

std::vector<size_t> missing_blanks(std::span<const GapLetter> word) {
  // Drawn letters are as high as their ink, and may have a size that says nothing. All letters of
  // other fonts are as high as the highest of them, which may have two accents.
  const auto is_as_high = [&](const GapLetter& it) {
    return std::abs(it.height - word.front().height) < 0.01f * it.height;
  };
  // Equal heights, within a hundredth, point to boxes that come from the font and not from the ink
  // of the single letters. Such boxes may be higher in proportion to the size.
  const bool are_as_high = std::ranges::all_of(word, is_as_high);
  const float highest = are_as_high ? 2.6f : 1.7f;
  const bool has_odd_size = std::ranges::any_of(word, [&](const GapLetter& it) {
    return it.height < 0.85f * it.size || it.height > highest * it.size;
  });
  std::vector<size_t> wide, far;
  size_t touching = 0;
  for (size_t i = 0; i + 1 < word.size(); ++i) {
    GapLetter letter = word[i], next = word[i + 1];
    // An odd size is replaced by one taken from the height: a height of 10 gives 8.
    if (has_odd_size) letter.size = next.size = word.front().height / usual_height;
    if (!is_wide(letter, next) && !(are_as_high && !has_odd_size && is_narrow_blank(word, i))) {
      // Closed gaps are counted, because the choice at the end depends on how many of the gaps are
      // closed.
      touching += touch(letter, next);
      continue;
    }
    // However far the letters of a word are spread, they are nearer than that.
    if (next.start - letter.end > 1.5f * std::max(letter.height, next.height)) far.push_back(i);
    wide.push_back(i);
  }
  // True when fewer than half of the gaps are closed. Of the 7 gaps in a word of 8 letters, 3
  // closed ones still make it spread, 4 do not. In spread text a wide gap is no sign of a blank,
  // so only the far ones count.
  const bool is_spread = 2 * touching + 1 < word.size();
  return is_spread || (has_odd_size && !are_as_high) ? far : wide;
}

std::vector<size_t> needless_blanks(std::span<const GapLetter> letters) {
  // The digits of a row may be as many numbers.
  if (letters.size() < 3 ||
      std::ranges::all_of(letters, [](const GapLetter& it) { return is_digit(it.code); }))
    return {};
  float width = 0;
  std::vector<float> gaps;
  for (size_t i = 0; i < letters.size(); ++i) {
    // Adds up to the mean width of the letters, the measure for the gaps below.
    width += (letters[i].end - letters[i].start) / static_cast<float>(letters.size());
    if (i > 0) gaps.push_back(letters[i].start - letters[i - 1].end);
  }
  // Works on a copy, since nth_element changes the order and `gaps` has to keep its places for the
  // loop below.
  std::vector<float> sorted = gaps;
  const auto middle = sorted.begin() + static_cast<ptrdiff_t>(sorted.size() / 2);
  std::ranges::nth_element(sorted, middle);
  // When even the middle gap is this wide, the blanks are likely to be real ones between single
  // letters.
  if (*middle > 0.24f * width) return {};
  std::vector<size_t> needless;
  // A gap well above the middle one still parts two words. With a width of 6 and gaps of 1, 1, 4
  // and 1, the middle is 1 and the limit 2.8: places 0, 1 and 3 lose their blank, and place 2
  // keeps it.
  for (size_t i = 0; i < gaps.size(); ++i)
    if (gaps[i] < *middle + 0.3f * width) needless.push_back(i);
  // One narrow gap alone is too little to call the text spread.
  return needless.size() < 2 ? std::vector<size_t>() : needless;
}

std::vector<size_t> blanks_in_spread_text(size_t count,
                                          foundation::FunctionRef<bool(size_t)> is_added_blank,
                                          foundation::FunctionRef<char32_t(size_t)> code,
                                          foundation::FunctionRef<float(size_t, size_t)> gap) {
  // As parts of the height: below the first, a gap does not tell of spacing; above the second, it
  // is taken for a real blank.
  constexpr float least = 0.03f, most = 0.12f;
  const auto is_letter = [&](size_t i) {
    return i < count && u_isalpha(static_cast<UChar32>(code(i))) && has_blanks(code(i));
  };
  std::vector<size_t> needless;
  for (size_t i = 1; i + 1 < count; ++i) {
    if (!is_added_blank(i) || !is_letter(i - 1) || !is_letter(i + 1)) continue;
    const float here = gap(i - 1, i + 1);
    if (here < least || here > most) continue;
    // Letters that stand together tell how far apart they are.
    const auto is_as_wide = [&](size_t left, size_t right) {
      // For a blank with a gap of 0.05, the gap between two neighbouring letters has to be over
      // 0.04 and below 0.12. The blank is then no wider than the spacing of the text itself.
      const float other = gap(left, right);
      return other > 0.8f * here && other < most;
    };
    // If the blank two places before was needless, the letters on both sides of it belong to one
    // word, and their gap may serve as the measure. This lets the finding run on through single
    // letters.
    const bool follows_other = i > 2 && !needless.empty() && needless.back() == i - 2;
    if ((i > 1 && is_letter(i - 2) && is_as_wide(i - 2, i - 1)) ||
        (follows_other && is_as_wide(i - 3, i - 1)) ||
        (is_letter(i + 2) && is_as_wide(i + 1, i + 2)))
      needless.push_back(i);
  }
  return needless;
}

void mend_blanks(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters) {
  BlankMender(text, letters).run();
}

}  // namespace pdf_editor::engine
