#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/export/table_text.h"

// Text that runs on for lines beside a table stands at heights of its own. Read as one with the
// table, each of its lines would be a cell.

namespace pdf_editor::exports {
namespace {

/// A line, or what stands of it between wide gaps.
struct Piece {
  size_t first = 0, end = 0;  ///< its letters
  float left, right, top, base, size;
  float first_word = 0;       ///< how wide it is
  size_t words = 0;           ///< that begin with a letter
  bool begins_small = false;  ///< with a lower-case letter, as the middle of a sentence does
  size_t next = 0;            ///< the piece below that may go on with it; 0: none
  bool has_piece_above = false;
  bool is_taken = false;
};

std::vector<Piece> pieces_of(const Letters& letters) {
  constexpr float widest_blank = 1.2f;  // in justified lines
  std::vector<Piece> pieces;
  bool in_first_word = true;
  for (size_t i = 0; i < letters.size(); ++i) {
    const Letter& letter = *letters[i];
    const Letter* last = i > 0 ? letters[i - 1] : nullptr;
    const float gap = last ? letter.x - last->right() : 0;
    const auto code = static_cast<UChar32>(letter.code);
    const bool begins = !last || std::abs(letter.middle() - last->middle()) > 0.5f * letter.size ||
                        gap < -0.5f * letter.size || gap > widest_blank * letter.size;
    if (begins)
      pieces.push_back({.first = i,
                        .left = letter.x,
                        .right = letter.right(),
                        .top = letter.top,
                        .base = letter.base,
                        .size = letter.size,
                        .begins_small = u_isULowercase(code) != 0});
    Piece& piece = pieces.back();
    const bool begins_word = begins || letter.is_apart(*last);
    if (begins_word) piece.words += u_isalpha(code) != 0, in_first_word = begins;
    piece.end = i + 1, piece.right = std::max(piece.right, letter.right());
    if (in_first_word) piece.first_word = piece.right - piece.left;
  }
  std::ranges::stable_sort(pieces, {}, &Piece::top);
  return pieces;
}

/// Pages of drawings have thousands of pieces at one height: looking further would take for ever.
constexpr size_t reach = 300;

void find_next(std::vector<Piece>& pieces) {
  for (size_t i = 0; i < pieces.size(); ++i) {
    Piece& piece = pieces[i];
    for (size_t k = i + 1; k < std::min(pieces.size(), i + reach); ++k) {
      Piece& below = pieces[k];
      const float way = below.top - piece.top;
      if (way > 2.2f * piece.size) break;
      if (way < 0.7f * piece.size || below.has_piece_above ||
          std::abs(below.left - piece.left) > 0.5f * piece.size ||
          std::abs(below.size - piece.size) > 0.1f * piece.size)
        continue;
      piece.next = k, below.has_piece_above = true;
      break;
    }
  }
}

/// The lines of a paragraph, each of which ends where the next word had no more room.
struct Paragraph {
  std::vector<size_t> lines;
  float left, right;
};

std::vector<Paragraph> paragraphs_of(const std::vector<Piece>& pieces) {
  std::vector<Paragraph> found;
  for (size_t i = 0; i < pieces.size(); ++i) {
    if (pieces[i].has_piece_above || pieces[i].next == 0) continue;
    float right = 0;
    for (size_t k = i;; k = pieces[k].next) {
      right = std::max(right, pieces[k].right);
      if (pieces[k].next == 0) break;
    }
    Paragraph paragraph{{}, pieces[i].left, right};
    for (size_t k = i;; k = pieces[k].next) {
      paragraph.lines.push_back(k);
      const size_t next = pieces[k].next;
      const bool has_room =
          next != 0 &&
          pieces[k].right + 0.25f * pieces[k].size + pieces[next].first_word < right - 1;
      if (next != 0 && !has_room) continue;
      found.push_back(paragraph);
      paragraph.lines.clear();
      if (next == 0) break;
    }
  }
  return found;
}

/// What stands at the heights of some lines, but beside them.
template <class Visit>
void each_beside(const std::vector<Piece>& pieces, float left, float right, float top, float bottom,
                 float size, Visit visit) {
  auto piece = std::ranges::lower_bound(pieces, top - 0.5f * size, {}, &Piece::top);
  for (; piece != pieces.end() && piece->top < bottom + 0.5f * size; ++piece)
    if (piece->right < left || piece->left > right) visit(*piece);
}

bool stands_in_row(const Piece& piece, float left, float right, const std::vector<Piece>& pieces) {
  bool found = false;
  each_beside(pieces, left, right, piece.top, piece.top, piece.size, [&](const Piece& it) {
    found |= !it.is_taken && std::abs(it.base - piece.base) < 0.05f * piece.size;
  });
  return found;
}

/// The lines of a text have heights of their own, or by chance those of the table.
bool has_heights_of_table(const Paragraph& paragraph, const std::vector<Piece>& pieces) {
  const auto in_rows = std::ranges::count_if(paragraph.lines, [&](size_t line) {
    return stands_in_row(pieces[line], paragraph.left, paragraph.right, pieces);
  });
  return 2 * static_cast<size_t>(in_rows) > paragraph.lines.size();
}

/// Whether it is no column of a table, with cells of about the same width.
bool runs_on(const Paragraph& paragraph, const std::vector<Piece>& pieces) {
  constexpr size_t fewest_lines = 5;
  const size_t lines = paragraph.lines.size();
  if (lines < fewest_lines) return false;
  size_t words = 0, small = 0;
  for (const size_t line : paragraph.lines)
    words += pieces[line].words, small += pieces[line].begins_small;
  if (words < 3 * lines || 3 * small < lines) return false;
  return !has_heights_of_table(paragraph, pieces) || (words >= 5 * lines && 5 * small >= 3 * lines);
}

/// Whether other things stand beside the middle of a paragraph. What belongs to it, such as the
/// numbers of a row whose text takes several lines, stands beside one of them.
bool has_rows_beside(const Paragraph& paragraph, const std::vector<Piece>& pieces) {
  constexpr int fewest_rows = 3;
  const Piece &first = pieces[paragraph.lines.front()], &last = pieces[paragraph.lines.back()];
  int rows = 0;
  float top = -INFINITY;
  each_beside(pieces, paragraph.left, paragraph.right, first.top, last.top, first.size,
              [&](const Piece& piece) {
                if (piece.top - top > 0.7f * piece.size) ++rows, top = piece.top;
              });
  return rows >= fewest_rows;
}

/// The column that a paragraph stands in.
class Column {
 public:
  Column(const Paragraph& paragraph, std::vector<Piece>& pieces)
      : pieces_(pieces),
        has_heights_of_table_(has_heights_of_table(paragraph, pieces)),
        left_(paragraph.left),
        right_(paragraph.right),
        size_(pieces[paragraph.lines.front()].size),
        top_(pieces[paragraph.lines.front()].top),
        bottom_(pieces[paragraph.lines.back()].top) {
    for (const size_t line : paragraph.lines) pieces[line].is_taken = true;
    lines_ = paragraph.lines;
    // Its other paragraphs, whose lines may be few and short.
    for (size_t i = paragraph.lines.back() + 1; i < pieces.size(); ++i) {
      if (pieces[i].top - bottom_ > farthest * size_) break;
      if (take(i)) bottom_ = std::max(bottom_, pieces[i].top);
    }
    for (size_t i = paragraph.lines.front(); i-- > 0;) {
      if (top_ - pieces[i].top > farthest * size_) break;
      if (take(i)) top_ = std::min(top_, pieces[i].top);
    }
    std::ranges::sort(lines_);
  }

  TextBeside text(const Letters& letters) const {
    Letters own;
    for (const size_t line : lines_)
      own.insert(own.end(), letters.begin() + static_cast<ptrdiff_t>(pieces_[line].first),
                 letters.begin() + static_cast<ptrdiff_t>(pieces_[line].end));
    TextBeside text{top_, {}};
    for (const Row& row : rows_of(own)) text.lines.push_back(text_of(row.letters));
    return text;
  }

 private:
  static constexpr float farthest = 2.6f;  ///< from line to line

  bool take(size_t i) {
    Piece& piece = pieces_[i];
    if (piece.is_taken || piece.left < left_ - 0.5f * size_ ||
        piece.right > right_ + 0.5f * size_ ||
        (has_heights_of_table_ ? piece.words < 2 : stands_in_row(piece, left_, right_, pieces_)))
      return false;
    piece.is_taken = true;
    lines_.push_back(i);
    return true;
  }

  std::vector<Piece>& pieces_;
  bool has_heights_of_table_;
  std::vector<size_t> lines_;
  float left_, right_, size_, top_, bottom_;
};

}  // namespace

std::vector<TextBeside> take_text_beside(Letters& letters) {
  std::vector<Piece> pieces = pieces_of(letters);
  find_next(pieces);
  std::vector<TextBeside> found;
  for (const Paragraph& paragraph : paragraphs_of(pieces))
    if (!pieces[paragraph.lines.front()].is_taken && runs_on(paragraph, pieces) &&
        has_rows_beside(paragraph, pieces))
      found.push_back(Column(paragraph, pieces).text(letters));
  if (found.empty()) return found;
  for (const Piece& piece : pieces)
    if (piece.is_taken)
      std::fill(letters.begin() + static_cast<ptrdiff_t>(piece.first),
                letters.begin() + static_cast<ptrdiff_t>(piece.end), nullptr);
  std::erase(letters, nullptr);
  return found;
}

}  // namespace pdf_editor::exports
