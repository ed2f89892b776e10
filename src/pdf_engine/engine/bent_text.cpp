#include "pdf_engine/engine/bent_text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "pdf_engine/engine/askew.h"
#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::engine {
namespace {

constexpr size_t none = SIZE_MAX;
constexpr double word_gap = 0.15, widest_gap = 0.9;  // of the size
constexpr double least_size = 0.55;                  // beside a letter of size 1

struct Letter {
  size_t place, end;          ///< among those of the page; a ligature is several
  double x, y, end_x, end_y;  ///< on the base line
  double along, up;           ///< its direction, of length 1
  double size, height;        ///< along the line and across it: mirrors on a floor are flat
  bool is_askew;
  FPDF_PAGEOBJECT writer;
  size_t next = none, previous = none;
  double gap = INFINITY, gap_before = INFINITY;  ///< to the nearest one that may be next

  /// On a narrow curve the next letter also stands beside the end of this one.
  double blank_before(const Letter& other) const {
    return (other.x - end_x) * along + (other.y - end_y) * up;
  }
  /// How far from the end of this one another begins. Infinite when they are not of one line.
  double gap_to(const Letter& other) const {
    constexpr double least_turn = 0.7, least_step = 0.1, widest_overlap = 0.45;
    const double most = std::max(size, other.size), far = blank_before(other);
    const double x_gap = other.x - end_x, y_gap = other.y - end_y;
    const double step = (other.x - x) * along + (other.y - y) * up;
    const double turn = along * other.along + up * other.up;
    const double most_beside = turn > 0.999 ? 0.2 : 0.35;  // the lines of a block stay apart
    const bool is_of_line =
        turn > least_turn && std::min(size, other.size) > least_size * most &&
        std::abs(x_gap * up - y_gap * along) < most_beside * std::max(height, other.height);
    return is_of_line && step > least_step * size && far > -widest_overlap * most &&
                   far < widest_gap * most
               ? std::hypot(x_gap, y_gap)
               : INFINITY;
  }
  /// Written by the same operator, with no room between them.
  bool goes_on_with(const Letter& other) const {
    return writer == other.writer && blank_before(other) < word_gap * size &&
           std::isfinite(gap_to(other));
  }
};

class Curves {
 public:
  Curves(FPDF_TEXTPAGE text, const std::vector<ReadLetter>& letters) : letters_(letters) {
    FPDF_PAGEOBJECT writer = nullptr;
    FS_MATRIX matrix{1, 0, 0, 1, 0, 0};
    double size = 0, height = 0;
    for (size_t i = 0; i < letters.size(); ++i) {
      const int first = letters[i].first;
      if (letters[i].separates || is_white_space(letters[i].code)) continue;
      if (const FPDF_PAGEOBJECT object = pdfium.FPDFText_GetTextObject(text, first);
          object != writer || !writer) {
        writer = object;
        pdfium.FPDFText_GetMatrix(text, first, &matrix);
        size = std::hypot(matrix.a, matrix.b) * pdfium.FPDFText_GetFontSize(text, first);
        const double area = std::abs(matrix.a * matrix.d - matrix.b * matrix.c);
        height = std::min(1., area / (matrix.a * matrix.a + matrix.b * matrix.b)) * size;
      }
      double x, y, left, right, bottom, top;
      const double scale = std::hypot(matrix.a, matrix.b);
      if (!(size > 0 && height > 0 && std::isfinite(size)) ||
          !pdfium.FPDFText_GetCharOrigin(text, first, &x, &y) || !std::isfinite(x) ||
          !pdfium.FPDFText_GetCharBox(text, first, &left, &right, &bottom, &top))
        continue;
      if (!found_.empty() && found_.back().end == i && found_.back().x == x &&
          found_.back().y == y) {
        found_.back().end = i + 1;
        continue;
      }
      const double along = matrix.a / scale, up = matrix.b / scale;
      // There is about as much room behind a letter as in front of it. What goes up need not stand
      // at right angles to the line.
      const double to_right = (left + right) / 2 - x, to_top = (bottom + top) / 2 - y;
      const double width = 2 * std::max(0., (to_right * matrix.d - to_top * matrix.c) /
                                                (along * matrix.d - up * matrix.c));
      found_.push_back({i, i + 1, x, y, x + width * along, y + width * up, along, up, size, height,
                        is_askew(along, up), writer});
    }
  }

  /// False when all are in order.
  bool find() {
    connect();
    bool has_found = false;
    std::vector<bool> is_seen(found_.size());
    const auto follow = [&](size_t first) {
      std::vector<size_t> line;
      for (size_t i = first; i != none && !is_seen[i]; i = found_[i].next)
        is_seen[i] = true, line.push_back(i);
      if (!is_mixed_up(line)) return;
      has_found = true;
      const size_t start = std::ranges::min(line, {}, [&](size_t i) { return found_[i].place; });
      for (const size_t i : line)
        for (size_t place = found_[i].place; place < found_[i].end; ++place)
          is_taken_.insert(place);
      lines_.emplace(found_[start].place, std::move(line));
    };
    for (size_t i = 0; i < found_.size(); ++i)
      if (found_[i].previous == none) follow(i);
    for (size_t i = 0; i < found_.size(); ++i) follow(i);  // closed circles
    return has_found;
  }

  /// Each line where PDFium has its first letter.
  std::vector<ReadLetter> sorted() const {
    std::vector<ReadLetter> sorted;
    bool is_behind_line = false;
    const auto separate = [&](char32_t code, const ReadLetter& at) {
      if (!sorted.empty() && !sorted.back().separates)
        sorted.push_back({code, at.first, at.first, true});
    };
    for (size_t i = 0; i < letters_.size(); ++i) {
      if (const auto line = lines_.find(i); line != lines_.end()) {
        separate('\n', letters_[i]);
        const Letter* last = nullptr;
        for (const size_t index : line->second) {
          const Letter& letter = found_[index];
          if (last && last->blank_before(letter) > word_gap * last->size)
            separate(' ', letters_[letter.place]);
          const size_t start = sorted.size();
          sorted.insert(sorted.end(), letters_.begin() + static_cast<ptrdiff_t>(letter.place),
                        letters_.begin() + static_cast<ptrdiff_t>(letter.end));
          sorted[start].is_behind_other |=
              last && letters_[last->place].last + 1 != letters_[letter.place].first;
          last = &letter;
        }
      }
      const bool is_blank = letters_[i].separates || is_white_space(letters_[i].code);
      if (is_taken_.contains(i)) {
        is_behind_line = true;
      } else if (!is_blank) {
        if (is_behind_line) separate('\n', letters_[i]);
        is_behind_line = false;
        sorted.push_back(letters_[i]);
      } else if (!is_behind_line) {
        sorted.push_back(letters_[i]);
      }
    }
    return sorted;
  }

 private:
  /// Each with the nearest one behind it, when that has no nearer one in front.
  void connect() {
    struct Start {
      double x, y;
      size_t letter;
    };
    std::vector<Start> starts;
    for (size_t i = 0; i < found_.size(); ++i) starts.push_back({found_[i].x, found_[i].y, i});
    std::ranges::stable_sort(starts, {}, &Start::x);
    std::vector<size_t> nearest(found_.size(), none);
    for (size_t i = 0; i < found_.size(); ++i) {
      Letter& letter = found_[i];
      if (i + 1 < found_.size() && letter.goes_on_with(found_[i + 1])) {
        nearest[i] = i + 1, letter.gap = 0;
        continue;
      }
      const double reach = letter.size / least_size;
      for (auto it = std::ranges::lower_bound(starts, letter.end_x - reach, {}, &Start::x);
           it != starts.end() && it->x < letter.end_x + reach; ++it) {
        // Maps have ten thousands of letters.
        if (std::abs(it->y - letter.end_y) > reach || it->letter == i) continue;
        const double gap = letter.gap_to(found_[it->letter]);
        if (gap < letter.gap) letter.gap = gap, nearest[i] = it->letter;
      }
    }
    for (size_t i = 0; i < found_.size(); ++i)
      if (nearest[i] != none)
        if (Letter& other = found_[nearest[i]]; found_[i].gap < other.gap_before) {
          if (other.previous != none) found_[other.previous].next = none;
          other.previous = i, other.gap_before = found_[i].gap;
          found_[i].next = nearest[i];
        }
  }

  /// Logos lift some of their letters.
  bool is_near(const Letter& letter, size_t place) const {
    const auto other = std::ranges::lower_bound(found_, place, {}, &Letter::place);
    return other == found_.end() || other->place != place ||
           std::hypot(other->x - letter.end_x, other->y - letter.end_y) < letter.size;
  }

  bool is_mixed_up(const std::vector<size_t>& line) const {
    constexpr size_t fewest = 3;
    const auto is_letter = [&](size_t i) {
      const uint32_t code = letters_[found_[i].place].code;
      return u_isalnum(static_cast<UChar32>(code)) && !is_read_leftwards(code);
    };
    // Some fonts have the pieces of drawings, and PDFium turns Arabic lines around.
    if (line.size() < fewest ||
        std::ranges::count_if(line, is_letter) * 4 < static_cast<ptrdiff_t>(line.size()) * 3 ||
        std::ranges::none_of(line, [&](size_t i) { return found_[i].is_askew; }))
      return false;
    for (size_t i = 1; i < line.size(); ++i) {
      const Letter &last = found_[line[i - 1]], &letter = found_[line[i]];
      if (letter.place < last.place) return true;
      const double gap = last.blank_before(letter);
      for (size_t between = last.end; between < letter.place; ++between) {
        const ReadLetter& it = letters_[between];
        const bool ends_line = it.code == '\n' || it.code == '\r';
        if (it.separates ? gap < (ends_line ? word_gap * last.size : 0) : !is_near(last, between))
          return true;
      }
    }
    return false;
  }

  const std::vector<ReadLetter>& letters_;
  std::vector<Letter> found_;
  std::map<size_t, std::vector<size_t>> lines_;  // by the place of their first letter
  std::set<size_t> is_taken_;                    // places
};

}  // namespace

void read_along_curves(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters) {
  Curves curves(text, letters);
  if (curves.find()) letters = curves.sorted();
}

}  // namespace pdf_editor::engine
